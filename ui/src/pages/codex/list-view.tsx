import { useSignal } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useEffect } from "preact/hooks";
import type { CodexSearchResult } from "../../bridge/codex";
import { flavorInfo } from "../../bridge/flavors";
import { countLabel, formatNumber } from "../../format";
import { serviceFlavor as flavor } from "../../state/clients";
import { cachedCodexItem, loadCodexItem } from "../../state/codex/entries";
import {
  addItemToList,
  deleteCodexList,
  lists,
  openListId,
  removeItemFromList,
  type CodexList,
} from "../../state/codex/lists";
import { marketDays } from "../../state/codex/market-days";
import {
  chosenRealm,
  readPrices,
  readRealms,
  realmKey,
  type Realm,
  type RealmItem,
} from "../../state/codex/realm-prices";
import { select } from "../../state/codex/route";
import { viewMode } from "../../state/codex/search";
import { CopperPrice, Sparkline } from "../../widgets/game/price";
import { TrashIcon } from "../../widgets/icons";
import { useAnswer } from "../../widgets/use-answer";
import { ViewToggle } from "../../widgets/view-toggle";
import { DataTable, type Column } from "../../widgets/views";
import { CodexItemPicker } from "./item-picker";
import { ThingLink } from "./links";
import { MarketPeriods } from "./parts";

const leave = () => (openListId.value = null);

/** One of the player's lists with what its items cost on a realm. */
export function CodexListView({ id }: { id: string }) {
  const list = lists.value.find((one) => one.id === id);
  if (list) return <OpenList list={list} />;
  return (
    <div class="card empty-card">
      <p>
        This saved list was not found in your browser for <b>{flavorInfo(flavor.value).shortLabel}</b>.
      </p>
      <button onClick={leave}>← Back to Codex Lists</button>
    </div>
  );
}

/** What a row shows, from whoever knows it. */
interface Row {
  id: number;
  name: string;
  quality: number;
  icon: string;
  itemLevel: number;
  typeLabel: string;
  copper: number;
  posted: number | undefined;
  trend: { copper: number }[];
}

type Picked = Pick<CodexSearchResult, "name" | "quality" | "icon" | "level" | "subtitle">;

function rowOf(id: number, price: RealmItem | undefined, picked: Picked | undefined): Row {
  const item = cachedCodexItem(id, flavor.value);
  const known =
    item ?? (picked && { ...picked, itemLevel: picked.level, typeLabel: picked.subtitle, subtypeLabel: "" });
  const { quality = 1, icon = "", itemLevel = 0 } = known ?? price ?? {};
  const type = known ?? price;
  return {
    id,
    name: known?.name || price?.name || `Item #${id}`,
    quality,
    icon,
    itemLevel,
    typeLabel: type?.subtypeLabel || type?.typeLabel || "",
    copper: price?.c ?? 0,
    posted: price?.q,
    trend: (price?.candles ?? []).map(([, , , copper]) => ({ copper })).filter(({ copper }) => copper > 0),
  };
}

function OpenList({ list }: { list: CodexList }) {
  const { itemIds } = list;
  const realms = useAnswer<Realm[]>([], () => readRealms(), [flavor.value]);
  const picked = useSignal<ReadonlyMap<number, Picked>>(new Map());
  const realm = realms.value.find((one) => realmKey(one) === chosenRealm.value) ?? realms.value[0];
  const prices = useAnswer<Map<number, RealmItem>>(
    new Map(),
    async () => (realm ? readPrices(realm, itemIds, marketDays.value) : new Map()),
    [realm && realmKey(realm), realm?.flavor, marketDays.value, itemIds.join()],
  );
  useEffect(() => {
    for (const id of itemIds) void loadCodexItem(id, flavor.value);
  }, [itemIds.join(), flavor.value]);
  const add = (item: CodexSearchResult) => {
    picked.value = new Map([...picked.value, [item.id, item]]);
    addItemToList(list, item.id, item.name);
  };
  const rows = itemIds.map((id) => rowOf(id, prices.value.get(id), picked.value.get(id)));
  const isLoading = prices.loading.value || realms.loading.value;
  return (
    <>
      <Head list={list} realms={realms.value} realm={realm} />
      <CodexItemPicker placeholder={`Add an item to "${list.name}"...`} onPick={add} />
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
  realms: Realm[];
  /** Whose prices are shown. */
  realm: Realm | undefined;
}

const Head = ({ list, realms, realm }: HeadProps) => (
  <header class="codex-line">
    <button onClick={leave}>← All Lists</button>
    <h2>{list.name}</h2>
    <small>
      ({countLabel(list.itemIds.length, "item")} · {(realm?.region || "us").toUpperCase()})
    </small>
    <span class="codex-line codex-end">
      <MarketPeriods />
      {realm && <RealmChoice realms={realms} chosen={realm} />}
      <ViewToggle mode={viewMode} />
      <button
        class="icon-btn"
        title="Delete list"
        aria-label={`Delete list ${list.name}`}
        onClick={() => deleteCodexList(list) && leave()}
      >
        <TrashIcon />
      </button>
    </span>
  </header>
);

const RealmChoice = ({ realms, chosen }: { realms: Realm[]; chosen: Realm }) => (
  <select
    class="tw-select codex-realm"
    aria-label="Auction House Realm"
    value={realmKey(chosen)}
    onChange={(event) => (chosenRealm.value = event.currentTarget.value)}
  >
    {realms.map((realm) => (
      <option key={realmKey(realm)} value={realmKey(realm)}>
        {realm.realm}
        {realm.ruleset && realm.ruleset !== "normal" && ` (${realm.ruleset})`}
      </option>
    ))}
  </select>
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
  const { id, typeLabel, itemLevel, copper, posted, trend } = row;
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
          <CopperPrice copper={copper} />
        ) : isLoading ? (
          "Loading..."
        ) : (
          <small>No recent AH data</small>
        )}
        {posted !== undefined && <small>{formatNumber(posted)} listed</small>}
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
    cell: ({ copper }) => (copper > 0 ? <CopperPrice copper={copper} /> : "—"),
  },
  { label: `${marketDays.value}d Trend`, right: true, cell: (row) => <Trend {...row} /> },
  { label: "Supply", right: true, cell: ({ posted }) => (posted === undefined ? "—" : formatNumber(posted)) },
  { label: "", width: 40, cell: (row) => <Remove row={row} list={list} /> },
];
