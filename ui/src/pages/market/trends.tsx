import { useEffect } from "preact/hooks";
import type { MarketSnapshot } from "../../bridge/records";
import { ageOfPrice, countLabel, formatNumber } from "../../format";
import { hasCloud } from "../../state/account";
import { selected } from "../../state/clients";
import { now } from "../../state/clock";
import { config } from "../../state/config";
import { openCandles } from "../../state/market/candles";
import * as everything from "../../state/market/everything";
import * as lists from "../../state/market/lists";
import { isUnnamed, nameShown } from "../../state/market/names";
import { isForeign, watch, watched } from "../../state/market/prices";
import type { MarketRow } from "../../state/market/rows";
import { openInCodex } from "../../state/page";
import { SearchInput } from "../../widgets/field";
import { SignalPill } from "../../widgets/game/badges";
import { ItemLink } from "../../widgets/game/item";
import { CopperPrice, Sparkline } from "../../widgets/game/price";
import { EmptyCard } from "../../widgets/stage";
import { DataTable, KindPills } from "../../widgets/views";

const counted = (name: string, count: number) => (count > 0 ? `${name} (${formatNumber(count)})` : name);

export function Trends({ market }: { market: MarketSnapshot }) {
  useEffect(everything.searchSoon, [everything.question.value]);
  const isEverything = lists.shownList.value === "all_ah";
  const rows = isEverything ? everything.foundRows.value : lists.rows.value;
  // If a name could not be downloaded, it is asked for again after a while.
  useEffect(() => void nameShown(rows), [rows, now.value]);
  return (
    <>
      <Toolbar market={market} />
      <SubFilters market={market} />
      <div class="market-line">
        {isEverything ? <FoundSummary market={market} /> : <ListSummary market={market} rows={rows} />}
        <ListActions />
      </div>
      {rows.length > 0 ? <TrendTable rows={rows} /> : <NothingListed />}
    </>
  );
}

function Toolbar({ market }: { market: MarketSnapshot }) {
  const options = [
    ["staples", "Staples"],
    ["watchlist", counted("Watchlist", watched.value.length)],
    ["all_ah", counted("All AH", market.totalScannedItems)],
    ...lists.customLists.value.map(({ id, name, items }) => [id, counted(name, items.length)] as const),
  ] as const;
  return (
    <div class="market-line">
      <KindPills
        label="Lists"
        options={options}
        chosen={lists.shownList.value}
        onChoose={(id) => (lists.shownList.value = id)}
      />
      <button class="ghost" title="Create a custom market list" onClick={() => lists.openListDialog()}>
        + New List
      </button>
      <div class="market-search">
        <SearchInput
          text={lists.filter}
          label="Filter items"
          placeholder="Filter items..."
          clearTitle="Clear filter"
        />
        <button class="primary" onClick={lists.openAddDialog}>
          + Add Item
        </button>
      </div>
    </div>
  );
}

const signals = [
  ["all", "All Signals"],
  ["buy", "Buy Dips"],
  ["sell", "Sell Spikes"],
] as const;
const sorts = {
  dip: "Biggest Dip",
  spike: "Biggest Spike",
  price: "Highest Price",
  qty: "Most Posted",
};

function SubFilters({ market }: { market: MarketSnapshot }) {
  if (lists.shownList.value === "staples") {
    return (
      <KindPills
        label="Categories"
        options={lists.categories.value.map((name) => [name, name] as const)}
        chosen={lists.category.value}
        onChoose={(name) => (lists.category.value = name)}
      />
    );
  }
  if (lists.shownList.value !== "all_ah") return null;
  return (
    <div class="market-line">
      {!isForeign(market) && (
        <KindPills
          label="Signals"
          options={signals}
          chosen={everything.signalFilter.value}
          onChoose={(id) => (everything.signalFilter.value = id)}
        />
      )}
      <select
        aria-label="Sort"
        value={everything.sort}
        onChange={(event) => (everything.sort.value = event.currentTarget.value)}
      >
        {Object.entries(sorts).map(([id, name]) => (
          <option key={id} value={id}>
            Sort: {name}
          </option>
        ))}
      </select>
    </div>
  );
}

function FoundSummary({ market }: { market: MarketSnapshot }) {
  const found = everything.found.value;
  return (
    <p>
      Showing <b>{found?.items.length ?? 0}</b> of <b>{formatNumber(found?.totalMatched ?? 0)}</b> matched (
      <b>{formatNumber(market.totalScannedItems)}</b> cached items on <b>{market.activeRealm}</b>)
    </p>
  );
}

function ListSummary({ market, rows }: { market: MarketSnapshot; rows: readonly MarketRow[] }) {
  const count = (signal: string) => lists.withSignal(signal, rows).length;
  return (
    <p>
      <Count of={rows.length} word="item" /> in <b>{lists.listName}</b> on <b>{market.activeRealm}</b>
      {!isForeign(market) && (
        <>
          {" "}
          • <Count of={count("buy")} word="buy dip" look="market-low" /> •{" "}
          <Count of={count("sell")} word="high sell window" look="market-high" />
        </>
      )}
    </p>
  );
}

const Count = ({ of, word, look }: { of: number; word: string; look?: string }) => (
  <>
    <b class={look}>{formatNumber(of)}</b> {of === 1 ? word : `${word}s`}
  </>
);

function ListActions() {
  const list = lists.customList.value;
  if (list) {
    return (
      <span class="market-line">
        <button onClick={() => lists.openListDialog(list.id)}>Rename</button>
        <button onClick={() => lists.askToDeleteList(list)}>Delete List</button>
      </span>
    );
  }
  const { hiddenStapleIds = [], extraStapleItems = [] } = config.value ?? {};
  const isChanged = hiddenStapleIds.length + extraStapleItems.length > 0;
  if (lists.shownList.value !== "staples" || !isChanged) return null;
  return (
    <button class="ghost" onClick={lists.askToResetStaples}>
      Reset Staples
    </button>
  );
}

function NothingListed() {
  if (lists.shownList.value === "all_ah" && !everything.found.isKnown.value) {
    return <p class="stage-loading">Searching the auction house…</p>;
  }
  const elsewhere = everything.foundElsewhere.value;
  if (elsewhere > 0) {
    const isOneCategory = lists.shownList.value === "staples" && lists.category.value !== "All";
    return (
      <EmptyCard
        title={`Not in ${isOneCategory ? lists.category.value : lists.listName.value}`}
        text={`The auction house has ${countLabel(elsewhere, "item")} for "${lists.filter.value.trim()}".`}
      >
        <button class="primary" onClick={everything.showEverywhere}>
          Show in All AH
        </button>
      </EmptyCard>
    );
  }
  const list = lists.customList.value;
  const [title, text] =
    list?.items.length === 0
      ? [`"${list.name}" is empty`, "Add any item by name, Item ID, or Wowhead link."]
      : lists.shownList.value === "watchlist" && watched.value.length === 0
        ? ["Your Watchlist is empty", "Click the star icon next to any item or use + Add Item."]
        : ["No items match your filter", whyNothing()];
  return (
    <EmptyCard title={title} text={text}>
      <button class="primary" onClick={lists.openAddDialog}>
        + Add Item
      </button>
    </EmptyCard>
  );
}

function whyNothing(): string {
  const count = everything.unnamed.value;
  if (count === 0) return "Try clearing your search or switching categories.";
  return `Tallowick does not know the names of ${countLabel(count, "item")} for sale yet. Search for the Item ID instead.`;
}

const TrendTable = ({ rows }: { rows: readonly MarketRow[] }) => (
  <DataTable
    label="Prices"
    rows={rows}
    keyOf={({ itemId }) => itemId}
    onOpen={openCandles}
    columns={[
      { label: "", width: 34, cell: (row) => <Star {...row} /> },
      { label: "Item", cell: (row) => <Item row={row} /> },
      { label: "Current", right: true, cell: ({ trend }) => <Price copper={trend?.currentCopper} /> },
      {
        label: "30d Trend",
        cell: ({ trend }) => (trend ? <Sparkline points={trend.history} signal={trend.signal} /> : "—"),
      },
      { label: "7d / 30d Avg", cell: ({ trend }) => <Averages trend={trend} /> },
      { label: "vs 30d", right: true, cell: ({ trend }) => <Difference trend={trend} /> },
      {
        label: "Signal",
        cell: ({ trend }) => (trend?.signal ? <SignalPill signal={trend.signal} /> : "—"),
      },
      { label: " ", width: 34, cell: (row) => <ListButton row={row} /> },
    ]}
  />
);

function Star({ itemId, name }: MarketRow) {
  const isWatched = watched.value.includes(itemId);
  const title = isWatched ? "Remove from Watchlist" : "Pin to Watchlist";
  return (
    <button
      class={`icon-btn ghost market-star ${isWatched ? "active" : ""}`}
      title={title}
      aria-label={`${title}: ${name}`}
      onClick={() => watch(itemId, !isWatched)}
    >
      {isWatched ? "★" : "☆"}
    </button>
  );
}

function Item({ row: { itemId, name, category, trend } }: { row: MarketRow }) {
  return (
    <ItemLink
      itemId={itemId}
      flavor={selected.value?.flavor ?? "forever"}
      seed={{ name, marketCopper: trend?.currentCopper }}
      showIcon
      iconSize={34}
      label={isUnnamed(name) ? undefined : name}
      below={
        <small>
          {category}
          {!trend && " • Not in recent AH scan"}
          {trend?.isOld && ` • Seen ${ageOfPrice(trend)}`}
          {trend?.isMixed && " • Cheapest level or suffix"}
          {typeof trend?.availableQty === "number" && ` • ${formatNumber(trend.availableQty)} posted`}
          <CodexLink itemId={itemId} />
        </small>
      }
    />
  );
}

export const CodexLink = ({ itemId }: { itemId: number }) =>
  hasCloud.value && (
    <>
      {" • "}
      <button class="tw-text-link" onClick={() => openInCodex({ kind: "item", id: itemId })}>
        Codex →
      </button>
    </>
  );

const Price = ({ copper }: { copper: number | undefined }) =>
  copper === undefined ? <>—</> : <CopperPrice copper={copper} />;

const Averages = ({ trend }: { trend: MarketRow["trend"] }) =>
  trend ? (
    <small class="market-averages">
      7d: <CopperPrice copper={trend.avg7dCopper} />
      <br />
      30d: <CopperPrice copper={trend.avg30dCopper} />
    </small>
  ) : (
    <>—</>
  );

function Difference({ trend }: { trend: MarketRow["trend"] }) {
  if (!trend || trend.isMixed) return <>—</>;
  const { pctVsAvg: percent, signal } = trend;
  const look = !signal ? "" : percent <= -10 ? "market-low" : percent >= 12 ? "market-high" : "";
  return (
    <span class={look}>
      {percent > 0 && "+"}
      {percent.toFixed(1)}%
    </span>
  );
}

function ListButton({ row }: { row: MarketRow }) {
  const isEverything = lists.shownList.value === "all_ah";
  const title = isEverything
    ? "Add item to Staples"
    : `Remove from ${lists.shownList.value === "staples" ? "Staples" : "list"}`;
  const press = () => {
    if (!isEverything) return lists.removeItem(row.itemId);
    lists.shownList.value = "staples";
    void lists.addItem(row);
  };
  return (
    <button class="icon-btn ghost" title={title} aria-label={`${title}: ${row.name}`} onClick={press}>
      {isEverything ? "+" : "✕"}
    </button>
  );
}
