import { useSignal } from "@preact/signals";
import type { CodexItemDetail } from "../../bridge/codex";
import { flavorInfo, flavorSlug } from "../../bridge/flavors";
import { countLabel } from "../../format";
import { serviceFlavor as flavor } from "../../state/clients";
import { createCodexList, lists, longestName, openListId, toggleItemInList } from "../../state/codex/lists";
import { FolderPlusIcon, TrendIcon } from "../../widgets/icons";
import { SiteLink } from "../../widgets/links";
import { Section } from "../../widgets/views";
import { raidPresets } from "../market/presets";

interface NameFormProps {
  placeholder: string;
  save: string;
  onSave: (name: string) => void;
  onCancel?: () => void;
}

function NameForm({ placeholder, save, onSave, onCancel }: NameFormProps) {
  const name = useSignal("");
  const submit = (event: Event) => {
    event.preventDefault();
    if (name.value.trim()) onSave(name.value);
  };
  return (
    <form class="codex-name-form" onSubmit={submit}>
      <input
        type="text"
        autofocus
        ref={(field) => void (document.activeElement === document.body && field?.focus())}
        maxLength={longestName}
        aria-label="List name"
        placeholder={placeholder}
        value={name}
        onInput={(event) => (name.value = event.currentTarget.value)}
      />
      <button class="primary" disabled={!name.value.trim()}>
        {save}
      </button>
      {onCancel && (
        <button type="button" onClick={onCancel}>
          Cancel
        </button>
      )}
    </form>
  );
}

/** Lists that many players keep, with what belongs into them on the classic clients; gear is another for everybody. */
const suggestions: [name: string, itemIds: readonly number[]][] = [
  ["Raid Consumables", [...new Set(raidPresets.flatMap(({ items }) => items.map(([id]) => id)))]],
  [
    "Crafting & Trade Mats",
    [12360, 12363, 12359, 14342, 14256, 15407, 12811, 14344, 16203, 7076, 7078, 7080, 7082, 12808, 12803],
  ],
  ["Pre-Raid BiS", []],
];

/** The player's lists, while nothing is looked for. */
export function CodexListsPanel() {
  const isCreating = useSignal(false);
  const { shortLabel } = flavorInfo(flavor.value);
  const create = (name: string, itemIds: readonly number[] = []) => {
    const isClassic = ["forever", "classic_era", "classic_anniversary"].includes(flavor.value);
    const list = createCodexList(name, isClassic ? [...itemIds] : []);
    if (list) openListId.value = list.id;
  };
  return (
    <Section
      title="Your Lists"
      aside={
        <span class="codex-line">
          <button onClick={() => (isCreating.value = !isCreating.value)}>
            <FolderPlusIcon />
            New List
          </button>
          <SiteLink path={`/${flavorSlug(flavor.value)}/lists`}>Manage Lists</SiteLink>
        </span>
      }
    >
      <p class="codex-note">
        Saved {shortLabel} item filters with live Auction House prices & history. Use the search bar above to
        look up any item, spell, quest, NPC, or zone.
      </p>
      {isCreating.value && (
        <NameForm
          placeholder="List name (e.g. Raid Consumables, Trade Mats, Pre-BiS)..."
          save="Create & Open"
          onSave={create}
          onCancel={() => (isCreating.value = false)}
        />
      )}
      {lists.value.length > 0 ? (
        <ListCards />
      ) : (
        <div class="empty-card">
          <h2>No {shortLabel} lists yet</h2>
          <p>
            Create a list to track consumables, crafting mats, or gear upgrades with live Auction House
            buyouts directly inside Codex.
          </p>
          <div class="codex-line">
            {suggestions.map(([name, itemIds]) => (
              <button key={name} onClick={() => create(name, itemIds)}>
                + {name}
              </button>
            ))}
          </div>
        </div>
      )}
    </Section>
  );
}

const ListCards = () => (
  <div class="codex-cards small">
    {lists.value.map(({ id, name, itemIds }) => (
      <SiteLink
        key={id}
        class="codex-card"
        path={`/${flavorSlug(flavor.value)}/codex?list=${encodeURIComponent(id)}`}
        open={() => (openListId.value = id)}
      >
        <b>{name}</b>
        <small class="codex-line">
          <TrendIcon />
          {countLabel(itemIds.length, "item")} · Live AH Prices
        </small>
      </SiteLink>
    ))}
  </div>
);

/** On an item's page: which lists hold it. */
export function MyListsBox({ item: { id, name } }: { item: CodexItemDetail }) {
  const isCreating = useSignal(false);
  const save = (listName: string) => {
    const told = `Added ${name} to "${listName.trim()}"`;
    if (createCodexList(listName, [id], told)) isCreating.value = false;
  };
  return (
    <Section
      title="My Lists"
      aside={
        <button class="ghost" onClick={() => (isCreating.value = !isCreating.value)}>
          + New
        </button>
      }
    >
      {isCreating.value && <NameForm placeholder="List name..." save="Save" onSave={save} />}
      {lists.value.length === 0 && (
        <p class="codex-note">Save this item to a custom list to track its Auction House prices in Codex.</p>
      )}
      <div class="codex-line">
        {lists.value.map((list) => {
          const isIn = list.itemIds.includes(id);
          return (
            <button
              key={list.id}
              class={`tw-kind-pill ${isIn ? "active" : ""}`}
              aria-pressed={isIn}
              onClick={() => toggleItemInList(list, id, name)}
            >
              {isIn ? "✓" : "+"} {list.name}
            </button>
          );
        })}
      </div>
    </Section>
  );
}
