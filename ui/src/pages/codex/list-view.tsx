import { useSignal } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useEffect } from "preact/hooks";
import type { CodexSearchResult } from "../../bridge/codex";
import type { MarketTrendItem } from "../../bridge/records";
import { countLabel, formatNumber } from "../../format";
import { hasCloud } from "../../state/account";
import { serviceFlavor as flavor } from "../../state/clients";
import { cachedCodexItem, loadCodexItem } from "../../state/codex/entries";
import {
  addItemToList,
  askToDelete,
  openListId,
  removeItemFromList,
  type CodexList,
} from "../../state/codex/lists";
import { marketDays } from "../../state/codex/market-days";
import { select } from "../../state/codex/route";
import { viewMode } from "../../state/codex/search";
import { isUnnamed, nameShown, withName } from "../../state/market/names";
import { chooseRealm, realm } from "../../state/market/prices";
import { SeenPrice, Sparkline } from "../../widgets/game/price";
import { TrashIcon } from "../../widgets/icons";
import { ViewToggle } from "../../widgets/view-toggle";
import { DataTable, type Column } from "../../widgets/views";
import { CodexItemPicker } from "./item-picker";
import { ThingLink } from "./links";
import { MarketPeriods } from "./parts";
import { useMarket } from "./use-market";

const leave = () => (openListId.value = null);

/** The data of a row. They come from the market, the codex or the list itself. */
interface Row {
  id: number;
  name: string;
  quality: number;
  icon: string;
  itemLevel: number;
  typeLabel: string;
  copper: number;
  old: MarketTrendItem | null;
  posted: number | null | undefined;
  trend: MarketTrendItem["history"];
}

type Picked = Pick<CodexSearchResult, "name" | "quality" | "icon" | "level" | "subtitle">;

function rowOf(id: number, price: MarketTrendItem | undefined, picked: Picked | undefined): Row {
  const item = cachedCodexItem(id, flavor.value);
  const known =
    item ?? (picked && { ...picked, itemLevel: picked.level, typeLabel: picked.subtitle, subtypeLabel: "" });
  const { quality = 1, icon = "", itemLevel = 0 } = known ?? {};
  const history = price?.history ?? [];
  const newest = history.at(-1)?.day ?? 0;
  return {
    id,
    name: known?.name || withName({ itemId: id, name: price?.name ?? `Item #${id}` }).name,
    quality,
    icon,
    itemLevel,
    typeLabel: known?.subtypeLabel || known?.typeLabel || "",
    copper: price?.currentCopper ?? 0,
    old: price?.isOld ? price : null,
    posted: price?.availableQty,
    trend: history.filter(({ day }) => day > newest - marketDays.value),
  };
}

/** One of the player's lists, with the prices of its items on a realm. */
export function CodexListView({ list }: { list: CodexList }) {
  const { itemIds } = list;
  const picked = useSignal<ReadonlyMap<number, Picked>>(new Map());
  const { market, realms, region, isLoading } = useMarket(itemIds);
  const prices = new Map(market?.items.map((item) => [item.itemId, item]));
  useEffect(() => {
    for (const id of itemIds) void loadCodexItem(id, flavor.value);
  }, [itemIds.join(), flavor.value]);
  const add = (item: CodexSearchResult) => {
    picked.value = new Map([...picked.value, [item.id, item]]);
    addItemToList(list, item.id, item.name);
  };
  const rows = itemIds.map((id) => rowOf(id, prices.get(id), picked.value.get(id)));
  // Items of which the codex knows nothing, or all if there is none.
  const unnamed = rows.filter(
    ({ id, name }) => isUnnamed(name) && cachedCodexItem(id, flavor.value) === null,
  );
  useEffect(
    () => void nameShown(unnamed.map(({ id, name }) => ({ itemId: id, name }))),
    [unnamed.map(({ id }) => id).join()],
  );
  return (
    <>
      <Head list={list} region={region} realms={realms} shown={market?.activeRealm ?? realm.value ?? ""} />
      <CodexItemPicker
        placeholder={
          hasCloud.value
            ? `Add an item to "${list.name}"...`
            : "Add an item by its name, Item ID or Wowhead link..."
        }
        onPick={add}
      />
      {rows.length > 0 ? (
        <Items list={list} rows={rows} isLoading={isLoading} />
      ) : (
        <p class="codex-note">
          This list has no items yet. Use the picker above to add items and track their {marketDays.value}d
          Auction House prices.
        </p>
      )}
    </>
  );
}

interface HeadProps {
  list: CodexList;
  region: string;
  realms: readonly string[];
  /** The realm whose prices are shown. */
  shown: string;
}

const Head = ({ list, region, realms, shown }: HeadProps) => (
  <header class="codex-line">
    <button onClick={leave}>← All Lists</button>
    <h2>{list.name}</h2>
    <small>
      ({[countLabel(list.itemIds.length, "item"), region.toUpperCase()].filter(Boolean).join(" · ")})
    </small>
    <span class="codex-line codex-end">
      <MarketPeriods />
      {realms.length > 0 && (
        <select
          class="tw-select codex-realm"
          aria-label="Auction House Realm"
          value={shown}
          onChange={(event) => chooseRealm(event.currentTarget.value)}
        >
          {realms.map((name) => (
            <option key={name}>{name}</option>
          ))}
        </select>
      )}
      <ViewToggle mode={viewMode} />
      <button
        class="icon-btn"
        title="Delete list"
        aria-label={`Delete list ${list.name}`}
        onClick={() => askToDelete(list)}
      >
        <TrashIcon />
      </button>
    </span>
  </header>
);

interface ItemsProps {
  list: CodexList;
  rows: Row[];
  isLoading: boolean;
}

const Items = ({ list, rows, isLoading }: ItemsProps) =>
  viewMode.value === "cards" ? (
    <div class="codex-cards">
      {rows.map((row) => (
        <ItemCard key={row.id} row={row} list={list} isLoading={isLoading} />
      ))}
    </div>
  ) : (
    <div class="tw-section-card codex-wide">
      <DataTable
        label={list.name}
        columns={columnsFor(list)}
        rows={rows}
        keyOf={({ id }) => id}
        onOpen={({ id }) => select({ kind: "item", id })}
      />
    </div>
  );

const Item = ({ row, size, children }: { row: Row; size: number; children?: ComponentChildren }) => {
  const { id, name, icon, quality, itemLevel, typeLabel, copper } = row;
  const seed = { quality, itemLevel, typeLabel, marketCopper: copper > 0 ? copper : undefined };
  return (
    <ThingLink kind="item" id={id} name={name} icon={icon} seed={seed} size={size}>
      {children}
    </ThingLink>
  );
};

const Remove = ({ row: { id, name }, list }: { row: Row; list: CodexList }) => (
  <button class="ghost" aria-label={`Remove ${name}`} onClick={() => removeItemFromList(list, id, name)}>
    ×
  </button>
);

const Trend = ({ trend }: Row) => <Sparkline points={trend} signal="hold" />;

function ItemCard({ row, list, isLoading }: { row: Row; list: CodexList; isLoading: boolean }) {
  const { id, typeLabel, itemLevel, copper, old, posted, trend } = row;
  return (
    <article class="codex-card quiet">
      <header>
        <Item row={row} size={34}>
          <small>
            {typeLabel || `Item #${id}`}
            {itemLevel > 0 && ` · iLvl ${itemLevel}`}
          </small>
        </Item>
        <Remove row={row} list={list} />
      </header>
      <footer>
        {copper > 0 ? (
          <SeenPrice copper={copper} old={old} />
        ) : isLoading ? (
          "Loading..."
        ) : (
          <small>No recent AH data</small>
        )}
        {typeof posted === "number" && <small>{formatNumber(posted)} listed</small>}
        {trend.length >= 2 && <Trend {...row} />}
      </footer>
    </article>
  );
}

const columnsFor = (list: CodexList): Column<Row>[] => [
  { label: "Item", cell: (row) => <Item row={row} size={26} /> },
  { label: "Type", cell: ({ typeLabel }) => typeLabel || "Item" },
  {
    label: "Buyout",
    right: true,
    cell: ({ copper, old }) => (copper > 0 ? <SeenPrice copper={copper} old={old} /> : "—"),
  },
  { label: `${marketDays.value}d Trend`, right: true, cell: (row) => <Trend {...row} /> },
  {
    label: "Supply",
    right: true,
    cell: ({ posted }) => (typeof posted === "number" ? formatNumber(posted) : "—"),
  },
  { label: "", width: 40, cell: (row) => <Remove row={row} list={list} /> },
];
