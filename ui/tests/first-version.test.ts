import { expect, test } from "vitest";
import { loadStatWeights } from "../src/state/armory/weights";
import { statSet } from "../src/state/item-stats";
import { FakeCore } from "./fake-core";

test("what the first version's page has stored is there again", async () => {
  localStorage.setItem("tw:marketWatchlist", "[13510,774]");
  localStorage.setItem("tw_armory_stat_weights_v1", JSON.stringify({ mage_dps: statSet({ intellect: 3 }) }));
  const list = { id: "list-1", name: "Raid", itemIds: [13510], createdAt: 1700000000000 };
  localStorage.setItem("tw_market_lists_v1:classic_era", JSON.stringify([list]));
  document.cookie = "tw_market_days=30; path=/";
  window.__TALLOWICK_SHELL__ = new FakeCore();
  const { watched } = await import("../src/state/market/prices");
  const { readCodexLists } = await import("../src/state/codex/lists");
  const { marketDays } = await import("../src/state/codex/market-days");
  expect(watched.value).toEqual([13510, 774]);
  expect(loadStatWeights("mage_dps")).toEqual(statSet({ intellect: 3 }));
  expect(readCodexLists("classic_era")).toEqual([list]);
  expect(marketDays.value).toBe(30);
});
