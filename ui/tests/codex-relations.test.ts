import { expect, test } from "vitest";
import type { CodexEdge, CodexItemDetail, MapPin } from "../src/bridge/codex";
import { sortLoot } from "../src/pages/codex/loot";
import { relationTabs } from "../src/pages/codex/relation-rows";
import { gatherSpawns, pinsByZone, wayMacro } from "../src/pages/codex/ways";

const edge = (rel: string, entityId: number, facts: Partial<CodexEdge> = {}): CodexEdge => ({
  direction: "in",
  rel,
  entityType: "npc",
  entityId,
  name: `${entityId}`,
  icon: "",
  quality: 0,
  zoneName: "",
  samples: 0,
  count: 0,
  meta: null,
  ...facts,
});

test("an item's own record tells more than the web of relations, and each entry is told once", () => {
  const dropper = {
    npcId: 1,
    npcName: "Herod",
    rank: 3,
    zoneName: "Armory",
    x: 3,
    y: 0,
    minLevel: 0,
    maxLevel: 40,
  };
  const counted = { dropPct: 12.5, dropCount: 9, killSamples: 99, isQuestOnly: true, questKillSamples: 24 };
  const item = { id: 5, droppedBy: [{ ...dropper, ...counted }] } as unknown as CodexItemDetail;
  const tabs = relationTabs(
    [
      edge("used_in", 7),
      edge("used_in", 7, { direction: "out" }),
      edge("constructor", 8),
      edge("starts", 2),
      edge("drops", 1, { samples: 2, count: 3 }),
      edge("drops", 4, { samples: 2, count: 3 }),
      edge("grants", 6, { count: 3, meta: { price_copper: -1, profession: 4 } }),
    ],
    item,
  );
  expect(tabs.map(({ label }) => label)).toEqual([
    "Dropped By",
    "Started By",
    "Granted By Set",
    "Constructor (From)",
    "Used In",
    "Used In (From)",
  ]);
  const [[herod, other], , [set]] = tabs.map(({ rows }) => rows) as any;
  expect(herod).toMatchObject({
    name: "Herod",
    dropPct: 12.5,
    sampleText: "9/24",
    coords: "",
    levelText: "40",
  });
  expect(other).toMatchObject({ entityId: 4, dropPct: 100, sampleText: "3/2" });
  expect(set).toMatchObject({ thresholdText: "3 pc", priceCopper: undefined, profession: undefined });
});

const pin = (id: number, x: number, y = 50): MapPin => ({
  kind: "npc",
  id,
  name: "",
  subName: "",
  category: "npc",
  rank: 0,
  faction: "",
  minLevel: 0,
  maxLevel: 0,
  seenCount: 1,
  x,
  y,
});

test("sightings of one thing at one place are one pin, and a zone is one whatever its letters", () => {
  const zones = gatherSpawns([
    { zoneName: "Durotar", areaId: 0, pins: [pin(1, 10), pin(1, 10.2), pin(1, 10.5), pin(2, 10), pin(1, 0)] },
    { zoneName: " ", areaId: 1, pins: [pin(1, 3)] },
    { zoneName: "Ashenvale", areaId: 2, pins: [pin(1, 3)] },
    { zoneName: " DUROTAR ", areaId: 14, pins: [pin(1, 10.1), pin(1, 90)] },
  ]);
  expect(zones.map(({ zoneName, areaId, pins }) => [zoneName, areaId, pins.map(({ x }) => x)])).toEqual([
    ["Durotar", 14, [10, 10.5, 10, 90]],
    ["Ashenvale", 2, [3]],
  ]);
});

test("six places at most are copied, each with its own zone", () => {
  const spots = Array.from({ length: 8 }, (_, n) => ({
    zoneName: n ? "" : "Mulgore",
    x: n === 1 ? 0 : n + 1,
    y: 5,
  }));
  const lines = wayMacro("Ore", "Durotar", spots).split("\n");
  expect([lines.length, lines[0], lines[1]]).toEqual([
    6,
    "/way Mulgore 1.0 5.0 Ore",
    "/way Durotar 3.0 5.0 Ore",
  ]);
  expect(wayMacro("Ore", "", [{ x: 1, y: 2 }])).toBe("/way 1.0 2.0 Ore");
  const thing = { kind: "object", id: 1, name: "Ore" };
  expect(pinsByZone([{ thing, spots }]).map(({ zoneName, pins }) => [zoneName, pins.length])).toEqual([
    ["Mulgore", 1],
    ["", 6],
  ]);
});

test("loot without a percentage comes last", () => {
  const loot = [
    { itemName: "b", dropPct: null, dropCount: 90, quality: 4, marketCopper: null, sellCopper: 7 },
    { itemName: "C", dropPct: 2, dropCount: 1, quality: 1, marketCopper: 5, sellCopper: 9 },
    { itemName: "a", dropPct: 2, dropCount: 8, quality: 1, marketCopper: 0, sellCopper: 6 },
  ] as any[];
  const order = (by: any) =>
    sortLoot(loot, by)
      .map(({ itemName }) => itemName)
      .join("");
  expect(["drop", "value", "quality", "name"].map(order)).toEqual(["aCb", "baC", "bCa", "abC"]);
});
