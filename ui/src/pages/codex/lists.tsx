import { useSignal } from "@preact/signals";
import marketItems from "../../../../data/game/market-items.tsv?raw";
import type { CodexItemDetail } from "../../bridge/codex";
import { flavorInfo, flavorSlug, gameOf } from "../../bridge/flavors";
import { tableByGame } from "../../bridge/game-table";
import { countLabel } from "../../format";
import { hasCloud } from "../../state/account";
import { serviceFlavor as flavor } from "../../state/clients";
import { createCodexList, lists, longestName, openListId, toggleItemInList } from "../../state/codex/lists";
import { draftIn } from "../../state/drafts";
import { raidItems } from "../../state/market/raid-shopping";
import { typedInto } from "../../widgets/field";
import { FolderPlusIcon, TrendIcon } from "../../widgets/icons";
import { SiteLink } from "../../widgets/links";
import { Section } from "../../widgets/views";

interface NameFormProps {
  placeholder: string;
  save: string;
  /** Returns whether the list was saved. */
  onSave: (name: string) => boolean;
  onCancel?: () => void;
}

function NameForm({ placeholder, save, onSave, onCancel }: NameFormProps) {
  const draft = draftIn("codex list", { name: "" });
  const { name } = draft.fields;
  const submit = (event: Event) => {
    event.preventDefault();
    if (name.trim() && onSave(name)) draft.discard();
  };
  const cancel = () => {
    draft.discard();
    onCancel?.();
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
        {...typedInto(draft, "name")}
      />
      <button class="primary" disabled={!name.trim()}>
        {save}
      </button>
      {onCancel && (
        <button type="button" onClick={cancel}>
          Cancel
        </button>
      )}
    </form>
  );
}

const cooldownMats = tableByGame(marketItems, (cell) => ({
  id: Number(cell("itemId")),
  isWanted: cell("staple") === "yes" && cell("category") === "Cooldowns & Mats",
}));

/**
 * Lists that many players make, with useful items. A list for gear starts empty, because every player needs other
 * items.
 */
const suggestions = (flavor: string): Record<string, number[]> => ({
  "Raid Consumables": raidItems(flavor),
  "Crafting & Trade Mats": cooldownMats(gameOf(flavor)).flatMap(({ id, isWanted }) => (isWanted ? [id] : [])),
  "Pre-Raid BiS": [],
});

/** The overview of the player's lists, shown if there is no search. */
export function CodexListsPanel() {
  const isCreating = useSignal(false);
  const { shortLabel } = flavorInfo(flavor.value);
  const create = (name: string, itemIds: number[] = []) => {
    const list = createCodexList(name, itemIds);
    if (list) openListId.value = list.id;
    return list !== null;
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
          {hasCloud.value && <SiteLink path={`/${flavorSlug(flavor.value)}/lists`}>Manage Lists</SiteLink>}
        </span>
      }
    >
      <p class="codex-note">
        Your {shortLabel} items with their Auction House prices.
        {hasCloud.value && " Use the search bar above to look up any item, spell, quest, NPC, or zone."}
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
            {Object.entries(suggestions(flavor.value)).map(([name, itemIds]) => (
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

/** On an item's page: the lists that contain it. */
export function MyListsBox({ item: { id, name } }: { item: CodexItemDetail }) {
  const isCreating = useSignal(false);
  const save = (listName: string) => {
    const told = `Added ${name} to "${listName.trim()}"`;
    const isThere = createCodexList(listName, [id], told) !== null;
    if (isThere) isCreating.value = false;
    return isThere;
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
