import { expect, test, vi } from "vitest";
import { iconUrls, pictureFrame, zoneMapImageUrls } from "../src/bridge/pictures";
import { formatCopper } from "../src/format";
import { candleChart, narrowChart, trendLine, type CandleBar } from "../src/widgets/game/chart";
import { parseColor } from "../src/widgets/game/colors";
import * as pinning from "../src/widgets/game/pins";
import { cleanTooltipLines, tooltipPosition, tooltipRow } from "../src/widgets/game/tooltip-lines";
import { FakeCore } from "./fake-core";

test("money is told in the coins that matter", () => {
  const cases: [amount: number, text: string, withSign?: string][] = [
    [1_234_567, "123g 45s"],
    [12_345_678, "1,234g 56s"],
    [10_001, "1g"],
    [99, "99c"],
    [100, "1s"],
    [250, "2s 50c", "+2s 50c"],
    [-250, "-2s 50c", "-2s 50c"],
    [0, "0c", "0c"],
  ];
  for (const [amount, text, withSign] of cases) {
    expect(formatCopper(amount)).toBe(text);
    if (withSign) expect(formatCopper(amount, true)).toBe(withSign);
  }
});

const candle = (open: number, high: number, low: number, close: number): CandleBar => ({
  day: "2026-12-19",
  open,
  high,
  low,
  close,
  samples: 1,
});

test("charts stay within their frame, however flat the prices are", () => {
  expect(trendLine([{ copper: 5 }, { copper: 5 }])).toEqual([
    ["0.0", "21.0"],
    ["92.0", "21.0"],
  ]);
  const [alone] = [candleChart([candle(0, 0, 0, 0)])];
  expect(alone!.columnWidth).toBe(562);
  expect(alone!.candles[0]).toMatchObject({ bodyWidth: 14, bodyHeight: 2, rises: true });
  expect(alone!.days).toHaveLength(1);
  expect(candleChart([candle(1213, 1213, 1213, 1213)], narrowChart).left).toBeGreaterThan(
    8 + 6 * "12s 13c".length,
  );

  const many = candleChart(
    Array.from({ length: 30 }, (_, day) => candle(100 + day, 140 + day, 90, 95 + day)),
  );
  expect(many.days.map(({ text }) => text)).toEqual(["12-19", "12-19", "12-19"]);
  for (const { high, low, bodyTop, bodyHeight } of many.candles) {
    expect(14 <= high && high <= bodyTop && bodyTop + bodyHeight <= low + 0.01 && low <= 202).toBe(true);
  }
});

test("pictures are looked for where they may be, the best place first", () => {
  const places = (urls: string[]) => urls.map((url) => url.replace(/^https?:\/\/[^/]+/, ""));
  const cases: [icon: string, addresses: string[]][] = [
    ["0", []],
    [" ", []],
    ["136235", ["/api/v1/db/icon/136235"]],
    [
      "Interface\\Icons\\INV_Sword_04.BLP",
      [
        "/us/icons/56/inv_sword_04.jpg",
        "/api/v1/db/icon/inv_sword_04",
        "/images/wow/icons/large/inv_sword_04.jpg",
      ],
    ],
  ];
  for (const [icon, addresses] of cases) expect(places(iconUrls(icon)), icon).toEqual(addresses);

  const maps = (zone: string, floor?: number) => places(zoneMapImageUrls(zone, floor)).slice(1);
  const both = (id: number) => [
    `/images/wow/maps/enus/normal/${id}.jpg`,
    `/images/wow/classic/maps/enus/normal/${id}.jpg`,
  ];
  expect(maps("STORMWIND")).toEqual(both(1519).reverse());
  expect(maps("Westfall Coast")).toEqual(both(40).reverse());
  expect(maps("Mount Hyjal")).toEqual(both(616));
  expect(maps("Nowhere at All")).toEqual([]);
  const [own, classic] = zoneMapImageUrls("Mulgore");
  const frame = { left: "7.01%", top: "13.15%", width: "83.48%", height: "83.49%" };
  expect(pictureFrame(classic!, "Mulgore", "forever")).toEqual(frame);
  for (const drawnWhole of [
    pictureFrame(own!, "Mulgore", "forever"),
    pictureFrame(classic!, "Mulgore", "era"),
    pictureFrame(zoneMapImageUrls("Durotar")[1]!, "Durotar", "forever"),
  ])
    expect(drawnWhole).toEqual({});
  expect(zoneMapImageUrls(" Un'Goro & more ", 2)[0]).toMatch(/zone-map\?zone=Un'Goro%20%26%20more&floor=2$/);
});

test("tooltips that players have read lose what the page tells by itself", () => {
  const lines = [
    "Long Blade    SoD Phase 3   Epic",
    "Item Level 77",
    "81 - 151 Damage",
    "Speed 2.40",
    "+5 Agility",
    "+5 Agility",
    "Phase 2",
    "",
    "+5 Stamina",
    "+5 Agility",
    "Sell Price: 12",
  ];
  expect(cleanTooltipLines(lines, " long blade ")).toEqual([
    "Epic",
    "81 - 151 Damage   Speed 2.40",
    "+5 Agility",
    "+5 Stamina",
    "+5 Agility",
  ]);
  expect(tooltipRow("Main Hand     Sword")).toEqual({ look: "", left: "Main Hand", right: "Sword" });
  expect([tooltipRow("Use: Sleeps."), tooltipRow('"Quiet."')].map(({ look }) => look)).toEqual([
    "effect",
    "flavor",
  ]);
  expect([99.5, 100, -5].map(parseColor)).toEqual(["#e268a8", "#e5cc80", "#8c96a8"]);
});

test("a tooltip keeps within the window", () => {
  vi.stubGlobal("innerWidth", 1000);
  vi.stubGlobal("innerHeight", 700);
  expect(tooltipPosition(100, 100)).toEqual({ left: 118, top: 116 });
  expect(tooltipPosition(900, 690)).toEqual({ left: 538, top: 426 });
  vi.unstubAllGlobals();
});

const pin = (x: number, y: number, category = "npc", rank = 0): pinning.MapPin => ({
  kind: "npc",
  id: 7,
  name: `Pin ${x}`,
  subName: "",
  category,
  rank,
  faction: "",
  minLevel: 0,
  maxLevel: 12,
  x,
  y,
  seenCount: 1,
});

test("a map counts, filters and places its pins", () => {
  const pins = [
    pin(0, 40),
    pin(99.5, 50, "vendor", 2),
    pin(10, 90, "quest"),
    pin(20, 20),
    pin(30, 30, "mailbox"),
  ];
  expect(pinning.pinFilters(pins)).toEqual([
    ["all", "All (4)"],
    ["quest", "! Quests (1)"],
    ["boss_rare", "★ Rares & Bosses (1)"],
    ["npc", "● NPCs (2)"],
  ]);
  expect(pinning.shownPins(pins, "boss_rare").map(({ x }) => x)).toEqual([99.5]);
  expect(pinning.pinPlace(pins[1]!)).toEqual({ left: "98%", top: "50%" });
  expect(pinning.calloutPlace(pins[1]!)).toEqual({ left: "67.5%", top: "54%" });
  expect(pinning.aboutPin(pins[3]!)).toBe("NPC · Lv 12 · (20.0, 20.0)");

  const ten = Array.from({ length: 10 }, (_, index) => pin(index + 1, 5));
  const { text, report } = pinning.waysTo("Durotar", ten);
  expect(text.split("\n")).toHaveLength(8);
  expect(text.split("\n")[0]).toBe("/way Durotar 1.0 5.0 Pin 1");
  expect(report).toBe("8 /way pins in Durotar");
});

test("a thing that was seen in several zones has a map of each", () => {
  const seen = (zoneName: string, x: number) => ({ zoneName, x, y: 5, seenCount: 1 });
  const content = {
    zoneName: "Durotar",
    pins: [],
    spawns: [seen("Mulgore", 1), seen("Durotar", 2), seen("Mulgore", 3)],
  };
  expect(pinning.zonesOf(content)).toEqual(["Durotar", "Mulgore"]);
  const { all, inZone, areEntries } = pinning.pinsOf(content, "Mulgore");
  expect([all.length, areEntries]).toEqual([3, false]);
  expect(inZone.map(({ name, category, x }) => [name, category, x])).toEqual([
    ["Mulgore", "quest", 1],
    ["Mulgore", "npc", 3],
  ]);
  const { inZone: alone } = pinning.pinsOf(
    { zoneName: "Durotar", pins: [], fallbackX: 4, fallbackY: 5 },
    "Durotar",
  );
  expect(alone).toHaveLength(1);
});

test("an item is asked for once, and again only while the server was away", async () => {
  const core = new FakeCore();
  window.__TALLOWICK_SHELL__ = core;
  vi.stubGlobal("fetch", () => Promise.reject("offline"));
  core.answers.codex_fetch_json = ({ relPathAndQuery }) => {
    if (relPathAndQuery.includes("/item/5")) return { id: 5, name: "Lamp" };
    throw Object.assign(new Error("Not found"), { kind: isAway ? "offline" : "missing" });
  };
  let isAway = true;
  const { loadCodexItem, cachedCodexItem } = await import("../src/state/codex/entries");
  expect(await Promise.all([loadCodexItem(5), loadCodexItem(5)])).toEqual([
    { id: 5, name: "Lamp" },
    { id: 5, name: "Lamp" },
  ]);
  await loadCodexItem(6);
  isAway = false;
  await loadCodexItem(6);
  await loadCodexItem(6);
  expect(core.called("codex_fetch_json")).toHaveLength(3);
  expect([cachedCodexItem(5)?.name, cachedCodexItem(6), cachedCodexItem(7)]).toEqual([
    "Lamp",
    null,
    undefined,
  ]);
  vi.unstubAllGlobals();
});
