import type { ComponentChildren, JSX } from "preact";
import { useEffect } from "preact/hooks";
import type { CommunityPackSummary } from "../../bridge/records";
import { countLabel } from "../../format";
import { battletag, hasCloud, loggedIn, openAccountModal } from "../../state/account";
import { selected } from "../../state/clients";
import type { Directory, Order, Scope } from "../../state/packs/directory";
import { SearchInput } from "../../widgets/field";
import { RefreshIcon, TrashIcon } from "../../widgets/icons";
import { EmptyCard, NoCloud } from "../../widgets/stage";
import "./packs.css";

/** The name of the signed-in player, or the button for signing in. */
export const AccountButton = ({ invitation }: { invitation: string }) =>
  hasCloud.value ? (
    <button
      title={loggedIn.value ? `Signed in as ${battletag.value}` : invitation}
      onClick={() => openAccountModal()}
    >
      {loggedIn.value ? battletag.value : "Battle.net Sign In"}
    </button>
  ) : null;

/** The search starts so many milliseconds after the last key. */
const patienceMs = 180;

const orders = [
  ["popular", "Most Popular"],
  ["recent", "Recently Updated"],
  ["name", "Name (A–Z)"],
] as const;

interface FiltersProps {
  directory: Directory;
  placeholder: string;
  /** Filters that only exist for one kind of pack. */
  children?: ComponentChildren;
}

/** The filters of a directory. The server is asked again when one of them changes. */
export function DirectoryFilters({ directory, placeholder, children }: FiltersProps) {
  const { query, scope, faction, order, mineOnly, found, search } = directory;
  const asked = [query, scope, faction, order, mineOnly].map(({ value }) => value);
  useEffect(() => {
    const timer = setTimeout(search, patienceMs);
    return () => clearTimeout(timer);
  }, [...asked, selected.value?.flavor, loggedIn.value]);
  return (
    <>
      <SearchInput
        text={query}
        label="Search community packs"
        placeholder={placeholder}
        clearTitle="Clear search"
      />
      {children}
      <select
        title="Filter by WoW flavor"
        value={scope.value}
        onChange={(event) => (scope.value = event.currentTarget.value as Scope)}
      >
        <option value="client">{selected.value?.name} Only</option>
        <option value="all">All WoW Flavors</option>
      </select>
      <select
        title="Sort community packs"
        value={order.value}
        onChange={(event) => (order.value = event.currentTarget.value as Order)}
      >
        {orders.map(([id, name]) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </select>
      {loggedIn.value && (
        <button
          class={mineOnly.value ? "active" : ""}
          aria-pressed={mineOnly.value}
          onClick={() => (mineOnly.value = !mineOnly.value)}
        >
          My Uploads
        </button>
      )}
      <button
        class="icon-btn"
        title="Refresh community directory"
        aria-label="Refresh community directory"
        disabled={found.loading.value}
        onClick={() => void search()}
      >
        <RefreshIcon />
      </button>
    </>
  );
}

interface ListProps {
  directory: Directory;
  /** A name such as "community addon pack". */
  what: string;
  /** Shown beside the number of packs. */
  hint: ComponentChildren;
  /** The text if there are no packs: they are being loaded, none fits the search, or nobody has published any. */
  words: Record<"loading" | "unfitting" | "none" | "noCloud", string>;
  /** The button that leads to the player's own packs. */
  action: JSX.Element;
  children: (pack: CommunityPackSummary) => JSX.Element;
}

export function DirectoryList({ directory, what, hint, words, action, children }: ListProps) {
  const { found, query, mineOnly, faction } = directory;
  const { packs, total } = found.value;
  if (!hasCloud.value) return <NoCloud text={words.noCloud}>{action}</NoCloud>;
  if (packs.length > 0) {
    return (
      <>
        <p class="packs-summary">
          <b>
            Showing {packs.length} of {countLabel(total, what)}
          </b>
          <span class="meta">{hint}</span>
        </p>
        <ul class="pack-grid" aria-label="Community packs">
          {packs.map(children)}
        </ul>
      </>
    );
  }
  if (found.problem.value)
    return <EmptyCard title="The community directory is out of reach" text={found.problem.value} />;
  if (found.loading.value || !found.isKnown.value)
    return <EmptyCard title={`Loading ${what}s...`} text={words.loading} />;
  const isFiltered = query.value.trim() !== "" || mineOnly.value || faction.value !== "all";
  return (
    <EmptyCard title={`No ${what}s found`} text={isFiltered ? words.unfitting : words.none}>
      {action}
    </EmptyCard>
  );
}

export const PackTags = ({ tags }: { tags: string[] }) =>
  tags.map((tag) => (
    <span key={tag} class="pill">
      #{tag}
    </span>
  ));

interface UnpublishProps {
  pack: CommunityPackSummary;
  isBusy: boolean;
  onClick: () => void;
}

/** Only the player who published a pack can delete it. */
export const UnpublishButton = ({ pack, isBusy, onClick }: UnpublishProps) =>
  pack.isOwner ? (
    <button
      class="ghost icon-btn"
      title="Delete your pack from Tallowick Cloud"
      aria-label={`Delete ${pack.name} from Tallowick Cloud`}
      disabled={isBusy}
      onClick={onClick}
    >
      <TrashIcon />
    </button>
  ) : null;
