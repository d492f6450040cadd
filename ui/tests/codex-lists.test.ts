import { expect, test, vi } from "vitest";
import { matchGuides } from "../src/state/codex/guides";
import { parseMarketDays } from "../src/state/codex/market-days";
import { freshStores } from "./interface";

const key = "tw_market_lists_v1:retail";

test("stored lists are read as far as they make sense", async () => {
  await freshStores();
  const { readCodexLists } = await import("../src/state/codex/lists");
  const stored = [
    { id: "a", name: ` ${"x".repeat(60)}`, itemIds: [3, 0, 3, "4", 2, null, -1], createdAt: "then" },
    { id: "b", name: " ", itemIds: [], createdAt: 5 },
    null,
    { id: 1, name: "", itemIds: [] },
    { id: "c", name: "c" },
  ];
  localStorage.setItem(key, JSON.stringify(stored));
  expect(readCodexLists("retail")).toEqual([
    { id: "a", name: "x".repeat(48), itemIds: [3, 2] },
    { id: "b", name: "Untitled List", itemIds: [], createdAt: 5 },
  ]);
  for (const nonsense of ["{}", "[", "null"]) {
    localStorage.setItem(key, nonsense);
    expect(readCodexLists("retail")).toEqual([]);
  }
});

test("a game has lists of its own: none of another one stays open", async () => {
  const { clients, core } = await freshStores();
  const lists = await import("../src/state/codex/lists");
  lists.openListId.value = lists.createCodexList("Potions", [7])!.id;
  expect(lists.openList.value?.name).toBe("Potions");
  clients.select(core.clients[1]!.id);
  expect(lists.openList.value).toBeUndefined();
});

test("a change is seen everywhere and told once it is stored", async () => {
  const { toast } = await freshStores();
  const lists = await import("../src/state/codex/lists");
  const list = lists.createCodexList(" Potions ", [7])!;
  expect([lists.lists.value, toast.info.value]).toEqual([[list], 'Created list "Potions"']);
  lists.toggleItemInList(list, 9, "Flask");
  expect([lists.lists.value[0]!.itemIds, toast.info.value]).toEqual([[9, 7], 'Added Flask to "Potions"']);
  lists.toggleItemInList(lists.lists.value[0]!, 9, "Flask");
  expect([lists.lists.value[0]!.itemIds, toast.info.value]).toEqual([[7], 'Removed Flask from "Potions"']);

  const full = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new Error("QuotaExceededError");
  });
  toast.dismiss();
  expect(lists.createCodexList("More")).toBeNull();
  expect([lists.lists.value.length, toast.info.value, toast.error.value !== ""]).toEqual([1, "", true]);
  full.mockRestore();
});

test("periods of prices", () => {
  expect(["14d", " 30D ", "7", "21", "", "d"].map(parseMarketDays)).toEqual([
    14,
    30,
    7,
    ...Array(3).fill(undefined),
  ]);
});

test("guides are found by item, boss, zone, class and ability", () => {
  const found = (kind: string, id: number, name: string, more = {}) =>
    matchGuides({ kind, id, name, ...more }, "classic_era").map(
      ({ title, subtitle }) => `${title}: ${subtitle}`,
    );
  expect(found("item", 12640, "Lionheart Helm")[0]).toBe(
    "Warrior · Fury Dual-Wield DPS BiS: Phase 1 BiS (Head)",
  );
  expect(found("item", 13404, "Mask")).toContain("Warrior · Fury Dual-Wield DPS BiS: Pre-Raid Alt (Head)");
  expect(found("npc", 3975, "Herod")).toEqual(["Scarlet Monastery Guide: 28–44 · Herod"]);
  expect(found("spell", 1, "Stratholme")).toEqual([]);
  expect(found("quest", 1, "Stratholme")).toEqual(["Stratholme Guide: 58–60 · Eastern Plaguelands"]);
  expect(found("quest", 1, "Any", { zoneNames: ["tanaris "] })).toEqual([
    "Zul'Farrak Guide: 42–50 · Tanaris",
  ]);
  expect(found("spell", 1, "Fade")).toEqual([
    "Priest · Shadow Wand & Spirit Tap (1–60): Situational — Skip to save gold",
  ]);
  expect(found("spell", 116, "Frostbolt")).toEqual([
    "Mage · Frost Shatter & AoE (1–60): Core ability — Train",
  ]);
  expect(found("spell", 1, "Fad")).toEqual([]);
  expect(found("item", 5, "")).toEqual([]);
  expect(found("spell", 1, "", { classHint: "Druid" })).toHaveLength(3);
  expect(matchGuides({ kind: "npc", id: 1, name: "Onyxia" }, "classic_era")[0]!.href).toBe(
    "/classic/guides?tab=encounters&instance=onyxia",
  );
  for (const later of ["classic_anniversary", "classic", "retail"])
    expect(matchGuides({ kind: "spell", id: 116, name: "Frostbolt" }, later), later).toEqual([]);
});
