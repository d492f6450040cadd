import { expect, test } from "vitest";
import type { MarketSnapshot, MarketTrendItem } from "../src/bridge/records";
import { raidPresets } from "../src/pages/market/presets";
import { shoppingRows } from "../src/pages/market/shopping";
import { rowsOf } from "../src/state/market/rows";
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

test("a staple that was removed is no dip any more, unless it is followed elsewhere", async () => {
  const core = new FakeCore();
  const cheap = [1, 2, 3].map((id) => trend(id, "Consumables", { signal: "buy" }));
  core.answers.read_market_snapshot = () => snapshotOf("A", cheap);
  core.config.hiddenStapleIds = [2, 3];
  const { clients, config, prices } = await marketStores(core);
  await config.reloadConfig();
  clients.open(core.clients);
  prices.watch(3, true);
  await settled();
  expect(prices.dips.value.map(({ itemId }) => itemId)).toEqual([1, 3]);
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
    rowsOf({ list, items: shown, config, watched: [8, 1, 6], catalogue }).map(
      ({ itemId, name, category, trend }) => `${itemId} ${name} (${category})${trend ? "" : " unseen"}`,
    );
  expect(show("staples")).toEqual(["1 Thing 1 (Consumables)", "2 Thing 2 (AH)", "9 Nine (Custom) unseen"]);
  expect(show("staples", [trend(5, "AH")])[0]).toBe("5 Thing 5 (AH)");
  expect(show("watchlist")).toEqual([
    "8 Eight (BoE & Gear) unseen",
    "1 Thing 1 (Consumables)",
    "6 Item #6 (Watchlist) unseen",
  ]);
  expect(show("ml-1")).toEqual(["7 Item #7 (Custom) unseen"]);
});

test("a raid's costs follow quantities and prices", () => {
  const melee = raidPresets[0]!;
  const [elixir, power] = shoppingRows(melee, { "melee:12451": 0 }, [
    trend(13452, "Consumables", { pctVsAvg: -10 }),
    trend(12451, "Consumables", { pctVsAvg: -40 }),
  ]);
  expect([elixir!.subtotal, elixir!.isDip]).toEqual([400, true]);
  expect([power!.subtotal, power!.isDip]).toEqual([0, false]);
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

test("what could not be saved is not told as saved", async () => {
  const core = new FakeCore();
  core.answers.read_market_snapshot = () => snapshotOf("A");
  const { lists, toast, config } = await marketStores(core);
  core.answers.save_config = () => Promise.reject("Failed to write config: disk full");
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
  expect(asked.args.extraItems).toEqual([
    { itemId: 5, name: "Five", category: null },
    { itemId: 6, name: "", category: "Watchlist" },
  ]);
  expect(JSON.parse(localStorage.getItem("tw:marketWatchlist")!)).toEqual([5, 6]);
});
