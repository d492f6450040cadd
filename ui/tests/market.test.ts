import { h, render } from "preact";
import { act } from "preact/test-utils";
import { expect, test, vi } from "vitest";
import type { LootEntry } from "../src/bridge/codex";
import type { MarketSnapshot, MarketTrendItem } from "../src/bridge/records";
import { flavors } from "../src/bridge/flavors";
import { shoppingRows } from "../src/pages/market/shopping";
import { raidItems, raidPresets } from "../src/state/market/raid-shopping";
import { rowsOf, stapleCategories } from "../src/state/market/rows";
import { defaultConfig, FakeCore } from "./fake-core";
import { freshStores, later, settled } from "./interface";

const trend = (
  itemId: number,
  category: string,
  changes: Partial<MarketTrendItem> = {},
): MarketTrendItem => ({
  itemId,
  name: `Thing ${itemId}`,
  category,
  currentCopper: 100,
  avg7dCopper: 100,
  avg30dCopper: 100,
  min30dCopper: 90,
  max30dCopper: 110,
  pctVsAvg: 0,
  signal: "fair",
  availableQty: null,
  history: [],
  seenAt: null,
  isOld: false,
  isMixed: false,
  ...changes,
});

const snapshotOf = (activeRealm: string, items: MarketTrendItem[] = []): MarketSnapshot => ({
  hasData: true,
  hasLocalScan: true,
  source: "local",
  realms: ["A", "B"],
  activeRealm,
  activeRuleset: "default",
  lastScannedAt: 5,
  lastAutoUploadedAt: null,
  totalScannedItems: items.length,
  items,
  cooldownProfits: [],
});

async function marketStores(core = new FakeCore()) {
  const stores = await freshStores(core);
  const prices = await import("../src/state/market/prices");
  const lists = await import("../src/state/market/lists");
  return { ...stores, prices, lists };
}

test("the sidebar counts the dips of the chosen list, whatever is searched in it", async () => {
  const core = new FakeCore();
  const cheap = { signal: "buy" };
  core.answers.read_market_snapshot = () =>
    snapshotOf("A", [
      trend(1, "Consumables", cheap),
      trend(2, "Consumables", cheap),
      trend(3, "Raid", cheap), // an item that is only on the shopping list
      trend(4, "Watchlist", cheap),
      trend(5, "Consumables"),
    ]);
  core.config.hiddenStapleIds = [2];
  const { clients, config, lists, prices } = await marketStores(core);
  await config.reloadConfig();
  clients.open(core.clients);
  prices.watch(4, true);
  await settled();
  const dips = () => lists.dips.value.map(({ itemId }) => itemId);
  expect(dips()).toEqual([1]);
  lists.category.value = "Herbs & Flasks";
  lists.filter.value = "no such thing";
  expect([dips(), lists.rows.value]).toEqual([[1], []]);
  lists.shownList.value = "watchlist";
  expect(dips()).toEqual([4]);
  lists.shownList.value = "all_ah"; // this list is not counted
  expect(dips()).toEqual([1]);
});

test("an item that is looked up closes no dialog that was opened since, and is what was entered", async () => {
  const core = new FakeCore();
  const found = later<object>();
  core.answers.resolve_market_item = () => found.promise;
  const { lists, overlays } = await marketStores(core);
  lists.openAddDialog();
  lists.itemInput.value = "2589";
  const lookup = lists.lookUpItem();
  lists.itemInput.value = "2589 and mo";
  await settled();
  overlays.close("marketAddItem");
  lists.openAddDialog();
  found.answer({ itemId: 2589, name: "Linen Cloth", category: null });
  await lookup;
  expect([core.called("resolve_market_item")[0]!.input, overlays.isOpen("marketAddItem")]).toEqual([
    "2589",
    true,
  ]);
});

test("an item that another page names is shown whatever signal was looked for before", async () => {
  await marketStores();
  const everything = await import("../src/state/market/everything");
  const { jumpToMarket } = await import("../src/state/page");
  everything.signalFilter.value = "buy";
  jumpToMarket("Black Lotus");
  everything.openPage();
  expect([everything.signalFilter.value, JSON.parse(everything.question.value)[2]]).toEqual([
    "all",
    "Black Lotus",
  ]);
});

test("an item that the codex names is searched by its number, until the player types something else", async () => {
  vi.useFakeTimers();
  const { core, lists } = await marketStores();
  const everything = await import("../src/state/market/everything");
  const { jumpToMarket } = await import("../src/state/page");
  const search = async () => {
    everything.searchSoon();
    await vi.advanceTimersByTimeAsync(200);
    return core.called("search_all_market_items").at(-1)!.itemId;
  };
  jumpToMarket("Copper Ore", 2770);
  everything.openPage();
  expect(await search()).toBe(2770);
  lists.filter.value = "Copper";
  expect(await search()).toBe(null);
  vi.useRealTimers();
});

test("all items that are shown get their names, 30 at a time, and none is asked for twice at once", async () => {
  const core = new FakeCore();
  core.answers.resolve_market_item_names = ({ itemIds }) =>
    Object.fromEntries((itemIds as number[]).filter((id) => id !== 7).map((id) => [id, `Thing ${id}`]));
  await marketStores(core);
  const { nameShown, withName } = await import("../src/state/market/names");
  const rows = Array.from({ length: 80 }, (_, itemId) => ({ itemId, name: `Item #${itemId}` }));
  await Promise.all([nameShown(rows), nameShown(rows)]);
  const asked = core.called("resolve_market_item_names").map(({ itemIds }) => (itemIds as number[]).length);
  expect(asked).toEqual([30, 30, 20]);
  const unnamed = rows.map(withName).filter(({ name }) => name.startsWith("Item #"));
  expect(unnamed.map(({ itemId }) => itemId)).toEqual([7]);
});

test("a list that stays open gets the names that could not be had at first", async () => {
  const core = new FakeCore();
  core.answers.read_market_snapshot = () => snapshotOf("A", [trend(7, "Consumables", { name: "Item #7" })]);
  core.answers.resolve_market_item_names = () => ({});
  const { clients, prices } = await marketStores(core);
  clients.open(core.clients);
  await prices.loadMarket();
  const { now } = await import("../src/state/clock");
  const { MarketPage } = await import("../src/pages/market/page");
  const place = document.body.appendChild(document.createElement("div"));
  const drawnAfter = async (change: () => void) => {
    await act(change);
    for (let i = 0; i < 3; i++) await act(settled); // the page asks, and is drawn again with the answer
  };
  await drawnAfter(() => render(h(MarketPage, {}), place));
  expect(place.textContent).toContain("Item #7");
  core.answers.resolve_market_item_names = () => ({ 7: "Black Lotus" });
  await drawnAfter(() => void now.value++);
  expect(place.textContent).toContain("Black Lotus");
  render(null, place);
});

test("a list is filtered by the game's names and by English ones", async () => {
  const core = new FakeCore();
  core.answers.read_market_snapshot = () =>
    snapshotOf("A", [trend(1, "Consumables", { name: "Elixier der Stärke" })]);
  core.answers.get_market_catalog = () => [{ itemId: 1, name: "Elixir of Giants", category: "Consumables" }];
  const { clients, lists } = await marketStores(core);
  clients.open(core.clients);
  lists.openClient();
  await settled();
  const found = (text: string) => ((lists.filter.value = text), lists.rows.value.length);
  expect(["stärke", "giants", "lotus"].map(found)).toEqual([1, 1, 0]);
});

test("each list shows its own items, seen for sale or not", () => {
  const items = [trend(1, "Consumables"), trend(2, "AH"), trend(3, "Herbs & Flasks")];
  const config = {
    ...defaultConfig,
    hiddenStapleIds: [3],
    extraStapleItems: [
      { itemId: 2, name: "Two", category: null },
      { itemId: 9, name: "Nine", category: null },
    ],
    customMarketLists: [{ id: "ml-1", name: "Mine", items: [{ itemId: 7, name: "", category: null }] }],
  };
  const catalogue = [{ itemId: 8, name: "Eight", category: "BoE & Gear" }];
  const show = (list: string, shown = items) =>
    rowsOf({
      list,
      items: shown,
      config,
      watched: [8, 1, 6],
      catalogue,
      stapleCategories: stapleCategories.forever,
    }).map(({ itemId, name, category, trend }) => `${itemId} ${name} (${category})${trend ? "" : " unseen"}`);
  expect(show("staples")).toEqual(["1 Thing 1 (Consumables)", "2 Thing 2 (AH)", "9 Nine (Custom) unseen"]);
  expect(show("staples", [trend(5, "AH")])[0]).toBe("5 Thing 5 (AH)");
  expect(show("watchlist")).toEqual([
    "8 Eight (BoE & Gear) unseen",
    "1 Thing 1 (Consumables)",
    "6 Item #6 (Watchlist) unseen",
  ]);
  expect(show("ml-1")).toEqual(["7 Item #7 (Custom) unseen"]);
});

test("lists that are renamed, created and deleted on a slow disk stay apart", async () => {
  const core = new FakeCore();
  core.config.customMarketLists = [{ id: "ml-1", name: "Mine", items: [] }];
  const { config, lists, overlays } = await marketStores(core);
  await config.reloadConfig();
  const disk = later<void>();
  const save = core.answers.change_config!;
  core.answers.change_config = async (args) => {
    await disk.promise;
    return save(args);
  };
  const name = (id: string | null, text: string) => {
    lists.openListDialog(id);
    lists.listDraft().write({ name: text });
    return lists.saveListName();
  };
  const saved = [name("ml-1", "Herbs"), name(null, "Ore")];
  lists.openListDialog("ml-1");
  lists.listDraft().write({ name: "Herbs & Flasks" });
  disk.answer();
  await Promise.all(saved);
  expect(lists.customLists.value.map((list) => list.name)).toEqual(["Herbs", "Ore"]);
  expect([overlays.isOpen("marketList"), lists.listDraft().fields.name]).toEqual([true, "Herbs & Flasks"]);
  lists.askToDeleteList(lists.customLists.value[0]!);
  await settled();
  expect(lists.customLists.value.map((list) => list.name)).toEqual(["Ore"]);
});

test("a raid's costs follow quantities and prices", () => {
  const melee = raidPresets("classic_era")[0]!;
  const [elixir, firewater] = shoppingRows(melee, { "melee:12820": 0 }, [
    trend(13452, "Consumables", { pctVsAvg: -10 }),
    trend(12820, "Consumables", { pctVsAvg: -40 }),
  ]);
  expect([elixir!.subtotal, elixir!.isDip]).toEqual([400, true]);
  expect([firewater!.subtotal, firewater!.isDip]).toEqual([0, false]);
});

test("each client has its own shopping list, and one without any has none", () => {
  const first = (flavor: string) =>
    raidPresets(flavor).map(({ id, items }) => `${id}: ${items[0]!.quantity} ${items[0]!.name}`);
  expect(first("classic_era")).toEqual([
    "melee: 4 Elixir of the Mongoose",
    "ranged: 4 Elixir of the Mongoose",
    "caster: 1 Flask of Supreme Power",
    "healer: 1 Flask of Distilled Wisdom",
    "tank: 1 Flask of the Titans",
  ]);
  expect(first("retail_ptr")[0]).toBe("melee: 3 Flask of the Magisters");
  expect(first("unknown")).toEqual([]);
  const juju = [12451, 12460]; // these items cannot be sold
  expect(flavors.flatMap(({ id }) => raidItems(id)).filter((id) => juju.includes(id))).toEqual([]);
  const tank = raidPresets("forever")
    .at(-1)!
    .items.map(({ name }) => name);
  expect(tank).toContain("Elixir of the Grizzly");
  expect(tank).not.toContain("Winterfall Firewater");
});

test("prices of one realm are never shown under another", async () => {
  const core = new FakeCore();
  const slow = later<MarketSnapshot>();
  core.answers.check_market_auto_sync = () => null;
  core.answers.read_market_snapshot = ({ realm }) => (realm === "A" ? slow.promise : snapshotOf(realm));
  const { prices, config } = await marketStores(core);
  void prices.chooseRealm("A");
  await settled();
  await prices.chooseRealm("B");
  slow.answer(snapshotOf("A"));
  await settled();
  expect(prices.snapshot.value?.activeRealm).toBe("B");
  expect(config.config.value?.marketSelectedRealms[core.clients[0]!.id]).toBe("B");
});

test("without an answer yet a chosen realm has no prices, not the old one's", async () => {
  const core = new FakeCore();
  const slow = later<MarketSnapshot>();
  core.answers.check_market_auto_sync = () => null;
  core.answers.read_market_snapshot = ({ realm }) =>
    realm === "B" ? slow.promise : snapshotOf("A", [trend(1, "Consumables")]);
  const { prices } = await marketStores(core);
  await prices.loadMarket();
  const chosen = prices.chooseRealm("B");
  expect(prices.snapshot.value).toMatchObject({
    activeRealm: "B",
    realms: ["A", "B"],
    hasData: false,
    items: [],
  });
  slow.answer(snapshotOf("B", [trend(1, "Consumables")]));
  await chosen;
  expect(prices.snapshot.value?.items).toHaveLength(1);
});

test("a search tells of what the list lacks and the auction house has", async () => {
  const core = new FakeCore();
  core.answers.read_market_snapshot = () => snapshotOf("A", [trend(1, "Consumables")]);
  core.answers.search_all_market_items = ({ query }) => ({
    totalScannedItems: 9,
    totalMatched: query === "lotus" ? 2 : 0,
    activeRealm: "A",
    items: [],
  });
  const { prices, lists } = await marketStores(core);
  const everything = await import("../src/state/market/everything");
  await prices.loadMarket();
  everything.signalFilter.value = "sell";
  lists.filter.value = "lotus";
  vi.useFakeTimers();
  everything.searchSoon();
  await vi.advanceTimersByTimeAsync(1000);
  vi.useRealTimers();
  const asked = core.calls.findLast(({ name }) => name === "search_all_market_items")!;
  expect([
    everything.foundElsewhere.value,
    asked.args.search?.signalFilter ?? asked.args.signalFilter,
  ]).toEqual([2, "all"]);
  everything.showEverywhere();
  expect([lists.shownList.value, everything.signalFilter.value]).toEqual(["all_ah", "all"]);
  lists.shownList.value = "staples";
  lists.filter.value = "thing";
  expect(everything.foundElsewhere.value).toBe(0);
});

test("a search and the dialog for new items know the same names", async () => {
  const core = new FakeCore();
  core.answers.read_market_snapshot = () => snapshotOf("A", [trend(1, "Consumables")]);
  core.answers.get_market_catalog = () => [{ itemId: 1, name: "Thing 1", category: "Consumables" }];
  const forSale = [
    trend(2447, "AH", { name: "Friedensblume" }),
    trend(1, "Consumables", { name: "Ding mit Blume" }), // the catalogue only has the English name
  ];
  core.answers.search_all_market_items = ({ query }) => ({
    totalScannedItems: 9,
    totalMatched: query === "blume" ? 2 : 0,
    activeRealm: "A",
    items: query === "blume" ? forSale : [],
    unnamed: query === "blume" ? 0 : 7,
  });
  const { clients, prices, lists, toast } = await marketStores(core);
  clients.open(core.clients);
  lists.openClient();
  await prices.loadMarket();
  const { MarketPage } = await import("../src/pages/market/page");
  const { AddItemModal } = await import("../src/pages/market/dialogs");
  const place = document.body.appendChild(document.createElement("div"));
  lists.shownList.value = "all_ah";
  lists.filter.value = "earthroot";
  await act(() => render(h(MarketPage, {}), place));
  await vi.waitFor(() => expect(place.textContent).toContain("the names of 7 items for sale"));
  lists.itemInput.value = "blume";
  await act(() => render(h(AddItemModal, {}), place));
  await vi.waitFor(() => expect(place.textContent).toMatch(/Friedensblume.*Ding mit Blume/));
  lists.shownList.value = "staples";
  await lists.addItem({ itemId: 1, name: "Thing 1", category: null });
  expect(toast.text.value).toBe("Thing 1 is already in Staples");
  render(null, place);
});

test("what could not be saved is not told as saved", async () => {
  const core = new FakeCore();
  core.answers.read_market_snapshot = () => snapshotOf("A");
  const { lists, toast, config } = await marketStores(core);
  core.answers.change_config = () => Promise.reject("Failed to write config: disk full");
  await lists.addItem({ itemId: 5, name: "Five", category: null });
  expect(toast.text.value).toBe("Failed to write config: disk full");
  expect(config.config.value?.extraStapleItems).toEqual([]);
});

test("followed items are asked for once, the player's own words first", async () => {
  const { prices, lists, core } = await marketStores();
  core.answers.read_market_snapshot = () => snapshotOf("A");
  await lists.addItem({ itemId: 5, name: "Five", category: null });
  prices.watch(5, true);
  prices.watch(6, true);
  await prices.loadMarket();
  const asked = core.calls.findLast(({ name }) => name === "read_market_snapshot")!;
  expect(asked.args.extraItems.slice(0, 2)).toEqual([
    { itemId: 5, name: "Five", category: null },
    { itemId: 6, name: "", category: "Watchlist" },
  ]);
  expect(JSON.parse(localStorage.getItem("tw:marketWatchlist")!)).toEqual([5, 6]);
});

test("whoever refreshes prices does not wait until his own scan is uploaded", async () => {
  const core = new FakeCore();
  core.answers.read_market_snapshot = () => snapshotOf("A");
  const upload = later<null>();
  core.answers.check_market_auto_sync = () => upload.promise;
  const { prices } = await marketStores(core);
  const refreshing = prices.refresh();
  await settled();
  expect([prices.snapshot.value?.activeRealm, prices.refreshing.value]).toEqual(["A", true]);
  upload.answer(null);
  await refreshing;
  expect(prices.refreshing.value).toBe(false);
});

test("the codex prices what it shows on the market that is played, all of it at once", async () => {
  const core = new FakeCore();
  core.answers.read_market_snapshot = ({ realm }) => snapshotOf(realm ?? "A");
  core.answers.check_market_auto_sync = () => null;
  const seenAt = Date.now() / 1000 - 5 * 86_400;
  core.answers.read_market_prices = ({ realm }) =>
    realm === "B"
      ? { 1: { copper: 900, seenAt, isOld: true } }
      : { 1: { copper: 500, seenAt, isOld: false } };
  const { prices } = await marketStores(core);
  const { oldPriceOf, priceOf } = await import("../src/state/market/price-of");
  const look = () => [priceOf(1, 77), priceOf(2, 88)];
  expect(look(), "without a market, what the codex says").toEqual([77, 88]);
  await prices.loadMarket();
  look();
  await settled();
  expect([...look(), oldPriceOf(1)]).toEqual([500, 0, null]);
  expect(core.called("read_market_prices").map(({ itemIds }) => itemIds)).toEqual([[1, 2]]);
  const slow = later<MarketSnapshot>();
  core.answers.read_market_snapshot = () => slow.promise;
  const choosing = prices.chooseRealm("B");
  expect(look(), "none of any other market while its own is on the way").toEqual([0, 0]);
  slow.answer(snapshotOf("B"));
  await choosing;
  expect(look()).toEqual([0, 0]);
  await settled();
  expect([...look(), oldPriceOf(1)?.seenAt]).toEqual([900, 0, seenAt]);

  const { sortLoot } = await import("../src/pages/codex/loot");
  const loot = [{ itemId: 2, marketCopper: 5000 }, { itemId: 1, marketCopper: 10 }] as LootEntry[]; // prettier-ignore
  expect(sortLoot(loot, "value").map(({ itemId }) => itemId)).toEqual([1, 2]);
});

test("another realm's prices come with a sentence, without advice, and can be chosen", async () => {
  const core = new FakeCore();
  const foreign = {
    ...snapshotOf("A", [trend(13452, "Consumables", { signal: "", pctVsAvg: -40 })]),
    missingRealm: "B",
    cooldownProfits: [{ name: "Mooncloth", reagentsSummary: "", profitCopper: 8, oldPrices: [] }],
  };
  core.answers.read_market_snapshot = () => foreign;
  core.answers.check_market_auto_sync = () => null;
  const { clients, prices, lists } = await marketStores(core);
  clients.open(core.clients);
  await prices.loadMarket();
  const { MarketPage } = await import("../src/pages/market/page");
  const place = document.body.appendChild(document.createElement("div"));
  render(h(MarketPage, {}), place);
  for (const tab of ["trends", "cooldowns", "raid"] as const) {
    lists.tab.value = tab;
    await settled();
    expect(place.textContent, tab).toContain("No prices of B yet. These are A's.");
    expect(place.textContent, tab).not.toMatch(/dip|sell|best/i);
  }
  expect(place.querySelector<HTMLSelectElement>(".market-realm select")!.value).toBe("B");
  render(null, place);
});

test("old prices are no advice, and their age stands beside each sum", async () => {
  const core = new FakeCore();
  const seenAt = Date.now() / 1000 - 5 * 86_400;
  const { itemId } = raidPresets(core.clients[0]!.flavor)[0]!.items.find(({ quantity }) => quantity > 0)!;
  const craft = { profession: "Alchemy", outputCopper: 9, reagentCopper: 1, reagentsSummary: "Ore" };
  const profit = (name: string, oldPrices: object[]) =>
    ({ ...craft, name, matchKey: name, profitCopper: 8, oldPrices }) as MarketSnapshot["cooldownProfits"][0];
  core.answers.read_market_snapshot = () => ({
    ...snapshotOf("A", [trend(itemId, "Consumables", { signal: "", pctVsAvg: -40, seenAt, isOld: true })]),
    cooldownProfits: [profit("Arcanite", [{ name: "Ore", seenAt }]), profit("Mooncloth", [])],
  });
  const { clients, prices, lists } = await marketStores(core);
  clients.open(core.clients);
  await prices.loadMarket();
  const { MarketPage } = await import("../src/pages/market/page");
  const place = document.body.appendChild(document.createElement("div"));
  render(h(MarketPage, {}), place);
  const read = async (tab: "trends" | "cooldowns" | "raid", selector: string) => {
    lists.tab.value = tab;
    await settled();
    return [...place.querySelectorAll(selector)].map(({ textContent }) => textContent).join();
  };
  expect(await read("trends", "tbody small")).toContain("Seen 5d ago");
  const [arcanite, mooncloth] = (await read("cooldowns", ".market-profit")).split(",");
  expect(arcanite).toMatch(/^(?!.*Best).*Old prices: Ore seen 5d ago/);
  expect(mooncloth).toContain("Best Profit");
  expect(await read("raid", ".market-total")).toMatch(/With 1 old price, seen 5d ago$/);
  render(null, place);
});

test("what a raid's consumables cost comes with the age of old prices", async () => {
  const core = new FakeCore();
  const seen = (id: number, daysAgo: number) => {
    const day = new Date(Date.now() - daysAgo * 86_400_000).toISOString().slice(0, 10);
    return { id, c: 100, candles: [[day, 100, 100, 100]] };
  };
  core.answers.codex_fetch_json = ({ relPathAndQuery }) =>
    String(relPathAndQuery).startsWith("/api/v1/realms")
      ? [{ region: "eu", ruleset: "default", realm: "Sylvanas-Horde" }]
      : { items: [seen(13452, 6), seen(13454, 1)] };
  core.answers.get_market_catalog = () => [];
  await freshStores(core);
  const { Buffs } = await import("../src/pages/logs/buffs");
  const raider = (guid: string, className: string, ...consumables: string[]) =>
    ({ guid, name: guid, className, role: "dps", consumables, worldBuffs: [], buffs: [] }) as object;
  const players = [
    raider("A", "Rogue", "Elixir of the Mongoose"),
    raider("B", "Rogue"),
    raider("C", "Mage", "Greater Arcane Elixir"),
    raider("D", "Mage"),
  ];
  const place = document.body.appendChild(document.createElement("div"));
  const report = { flavor: "classic_era", game: "era", realm: "Sylvanas-EU" };
  render(h(Buffs, { report, fight: { players } } as never), place);
  await vi.waitFor(() => expect(place.textContent).toContain("prices from"));
  expect(place.textContent).toMatch(/Est. Restock: 2s.*With 1 old price, seen 6d ago/);
  render(null, place);
});
