import { beforeEach, describe, expect, it } from "vitest";
import eraTrees from "../../data/talents/era.json";
import type { EquippedItem, ForeignTalents, Ranks } from "../src/bridge/armory";
import { averageItemLevel, classesFor, raceOptions, talentPointsFor } from "../src/state/armory/gear";
import { estimateCharacterStats, weightedScore } from "../src/state/armory/stats";
import { enchantSuggestions } from "../src/state/armory/enchants";
import * as talents from "../src/state/armory/talents";
import { gearTotals, statSet, type GearTotals } from "../src/state/item-stats";
import { itemStatTotals } from "../src/state/tooltip-stats";
import {
  legacyPerkPresets,
  legacyPerkTrees,
  nodeAt,
  nodeKey,
  presetsOf,
  treesOf,
  type TalentTree,
} from "../src/state/armory/trees";
import {
  firstPresetFor,
  loadStatWeights,
  saveStatWeights,
  weightPresetsFor,
} from "../src/state/armory/weights";

const totalsOf = (line: string, flavor = "classic_era") => itemStatTotals({ tooltipLines: [line] }, flavor);
const item = (told: Partial<EquippedItem>) =>
  ({ slot: 1, itemId: 1, itemLevel: 0, enchantText: "", tooltipLines: [], ...told }) as EquippedItem;

/** Spends the points one by one, as the game would allow it, and returns those that could not be spent. */
function unreachable(tree: TalentTree, ranks: Ranks): string[] {
  let spent: Ranks = {};
  const missing = () =>
    tree.nodes.filter((node) => (spent[nodeKey(node)] ?? 0) < (ranks[nodeKey(node)] ?? 0));
  for (;;) {
    const next = missing().find((node) => talents.canAddPoint(tree, spent, node, 99));
    if (!next) return missing().map(({ name }) => name);
    spent = talents.withRank(spent, nodeKey(next), (spent[nodeKey(next)] ?? 0) + 1);
  }
}

describe("the talent data", () => {
  const classes = ["forever", "classic_era"].flatMap((flavor) =>
    Object.keys(eraTrees).map((className) => [className, flavor] as const),
  );

  it.each([...classes, ["legacy perks", "forever"] as const])(
    "of the %s of %s can be filled",
    (system, flavor) => {
      for (const tree of system === "legacy perks" ? legacyPerkTrees : treesOf(flavor, system)) {
        const places = tree.nodes.map(nodeKey);
        expect(new Set(places).size, `${tree.name} has a talent for each place`).toBe(places.length);
        for (const { tier, col, name, req, maxRank, desc } of tree.nodes) {
          expect(tier >= 0 && tier <= 6 && col >= 0 && col <= 3, name).toBe(true);
          expect(!req || nodeAt(tree, req) !== undefined, `${name} requires a talent`).toBe(true);
          const tellsEachRank =
            maxRank === 1 ||
            system === "legacy perks" || // nobody knows their numbers
            desc.endsWith("Better with each rank.") ||
            talents.rankDescription(desc, 1, maxRank) !== talents.rankDescription(desc, 2, maxRank);
          expect(tellsEachRank, `${tree.name}: ${name}: ${desc}`).toBe(true);
          expect(talents.rankDescription(desc, 1, maxRank)).not.toMatch(/\d\/\d/);
        }
        const known = tree.nodes.filter(({ unknown }) => !unknown);
        expect(
          unreachable(tree, Object.fromEntries(known.map((node) => [nodeKey(node), node.maxRank]))),
        ).toEqual([]);
      }
    },
  );

  it("has presets that add up and can be reached point by point", () => {
    const all = classes.map(([name, flavor]) => [treesOf(flavor, name), presetsOf(flavor, name)] as const);
    for (const [, presets] of all) expect(presets.length).toBeGreaterThan(0);
    for (const [trees, presets] of [...all, [legacyPerkTrees, legacyPerkPresets] as const]) {
      for (const { label, summary, trees: ranks } of presets) {
        expect(ranks.map(talents.sumRanks).join(" / "), label).toBe(summary);
        expect(label).toContain(`(${summary})`);
        ranks.forEach((map, index) => expect(unreachable(trees[index]!, map), label).toEqual([]));
        const allocations = trees.map((tree, index) => talents.allocate(tree, ranks[index]));
        const spent: Ranks[] = trees.map(() => ({}));
        for (const { treeIdx, key } of talents.defaultPointOrder(trees, allocations)) {
          const [tree, held] = [trees[treeIdx]!, spent[treeIdx]!];
          const node = nodeAt(tree, key)!;
          expect(talents.canAddPoint(tree, held, node, 1), `${label}: ${node.name} at its level`).toBe(true);
          held[key] = (held[key] ?? 0) + 1;
        }
      }
    }
    const [, fury] = presetsOf("classic_era", "Warrior")[0]!.trees;
    expect(fury, "Death Wish, Flurry and Bloodthirst").toMatchObject({ "4:1": 1, "5:2": 5, "6:1": 1 });
  });
});

describe("talent points", () => {
  const [arms] = treesOf("classic_era", "Warrior") as [TalentTree];

  it.each([
    [9, "forever", 0],
    [10, "forever", 1],
    [60, "forever", 51],
    [75, "forever", 51],
    [undefined, "classic_era", 51],
    [70, "tbc", 61],
    [80, "retail", 71],
    [90, "mop", 81],
  ])("at level %s of %s are %s", (level, flavor, points) => {
    expect(talentPointsFor(level, flavor)).toBe(points);
  });

  it("are not taken from below other talents", () => {
    const can = (ranks: Ranks, key: string) => talents.canRemovePoint(arms, ranks, nodeAt(arms, key)!);
    expect(can({ "0:0": 3, "0:1": 2, "1:0": 1 }, "0:0")).toBe(false);
    expect(can({ "0:0": 3, "0:1": 3, "1:0": 1 }, "0:0")).toBe(true);
    expect(can({ "0:1": 5, "0:2": 3, "1:1": 5, "2:2": 1 }, "0:2")).toBe(false);
    expect(can({ "0:1": 5 }, "0:0")).toBe(false);
  });

  it("are told for each rank", () => {
    const cases: [string, number, number, string][] = [
      ["Increases your Parry chance by 1/2/3/4/5%.", 3, 5, "Increases your Parry chance by 3%."],
      ["Increases your Parry chance by 1/2/3/4/5%.", 0, 5, "Increases your Parry chance by 1%."],
      ["2% per rank", 3, 5, "6%"],
      ["Faster by 0.5/1 sec, 24/7.", 2, 2, "Faster by 1 sec, 7."],
      ["Open 1/2/3.", 1, 2, "Open 1/2/3."],
      ["5 sec", 1, 1, "5 sec"],
    ];
    for (const [text, rank, max, told] of cases) expect(talents.rankDescription(text, rank, max)).toBe(told);
  });

  it("of builds from outside are brought into line with the trees", () => {
    const build = talents.normalizeTalents("era", "Warrior", {
      trees: [{ name: "arms", ranks: { Deflection: 9, Juggling: 3, "name:Improved Rend": 2, "1:0": 7 } }],
      pointOrder: ["0:1", "0:1", "9:9", "0:2", "0:2", "0:2"].map((key) => ({ treeIdx: 0, key })),
    });
    expect(build).toMatchObject({ specName: "Arms", summary: "14 / 0 / 0" });
    expect(build.trees[0]!.ranks).toEqual({ "0:1": 5, "0:2": 2, "1:0": 7 });
    expect(build.pointOrder.map(({ key }) => key)).toEqual(["0:1", "0:1", "0:2", "0:2"]);

    const totals = talents.normalizeTalents("era", "Mage", {
      trees: [{ points: 3 }, { points: 20 }, { points: 8 }],
    });
    expect(totals, "trees without names count by their place").toMatchObject({
      summary: "3 / 20 / 8",
      specName: "Fire",
    });
  });

  it("are shown in the game to which they belong", () => {
    const of = (ranks: Ranks, game?: string) => ({ game, trees: [{ name: "Fury", ranks }] });
    const fury = { "0:2": 5, "1:2": 5, "2:3": 5, "3:0": 5, "3:2": 5, "4:1": 1, "5:2": 5, "6:1": 1 };
    const cases: [string, ReturnType<typeof of>, string, string | undefined][] = [
      ["forever", of(fury), "0 / 0 / 0", "era"], // an older program's build
      ["classic_era", of(fury), "0 / 32 / 0", undefined],
      ["classic_era", of({ "3:3": 2 }), "0 / 0 / 0", "forever"],
      ["forever", of({ "0:2": 5 }, "era"), "0 / 5 / 0", undefined], // Cruelty is the same in both
      ["forever", of({ "1:1": 5 }), "0 / 5 / 0", undefined],
      ["forever", of({ "1:1": 5 }, "era"), "0 / 0 / 0", "era"], // it has the same place as another talent
      ["tbc", of({ "1:1": 5 }), "5", undefined],
      ["forever", of({}, "mists"), "0 / 0 / 0", undefined], // nothing was spent there
      ["forever", of({ "0:2": 5 }, "tomorrow"), "0 / 5 / 0", undefined],
    ];
    for (const [flavor, given, summary, cameFrom] of cases) {
      const shown = talents.talentsOf(flavor, "Warrior", given as ForeignTalents);
      expect([shown.summary, shown.cameFrom], `${flavor}: ${JSON.stringify(given)}`).toEqual([
        summary,
        cameFrom,
      ]);
    }
  });

  it("of which only totals are known are shown, and are free in the planner", () => {
    const played = { trees: [{ name: "Fury", points: 2, ranks: { "600:300": 2 } }] };
    expect(talents.normalizeTalents("era", "Warrior", played)).toMatchObject({
      summary: "0 / 2 / 0",
      specName: "Fury",
    });
    expect(talents.normalizeTalents("era", "Warrior", played).trees[1]!.ranks).toEqual({});
    expect(talents.talentsToPlan("classic_era", "Warrior", played)).toMatchObject({
      summary: "0 / 0 / 0",
      specName: "",
    });
  });

  it("of the legacy share one budget", () => {
    const ten = { "0:1": 5, "0:2": 5 };
    const reserved = { "2:2": 1, ...ten };
    const given = [reserved, ten, ten].map((ranks) => ({ ranks }));
    expect(talents.normalizeLegacyPerks(given).legacySummary).toBe("10 / 6 / 0");
    expect(talents.normalizeLegacyPerks([{ name: "Adventure", ranks: ten }]).legacySummary).toBe(
      "0 / 10 / 0",
    );
  });

  it("become a plan, level by level", () => {
    const order = ["0:1", "0:1", "0:0", "0:1"].map((key) => ({ treeIdx: 0, key }));
    const { steps, groups } = talents.levelingPlan([arms], order);
    expect(steps.map(({ startLevel, endRank }) => [startLevel, endRank])).toEqual([
      [10, 1],
      [11, 2],
      [12, 1],
      [13, 3],
    ]);
    expect(groups.map(({ startLevel, endLevel, node }) => [startLevel, endLevel, node.name])).toEqual([
      [10, 11, "Deflection"],
      [12, 12, "Improved Heroic Strike"],
      [13, 13, "Deflection"],
    ]);
  });
});

describe("gear", () => {
  beforeEach(() => localStorage.clear());

  it("adds what its tooltip tells", () => {
    const cases: [string, Partial<GearTotals>][] = [
      ["1,204 Armor", { armor: 1204 }],
      ["+12 Stamina", { stamina: 12 }],
      ["-5 Agility", { agility: -5 }],
      ["+4 All Stats", { strength: 4, agility: 4, stamina: 4, intellect: 4, spirit: 4 }],
      ["(3) Set: +12 Stamina", {}],
      ["Equip: Increases damage and healing done by magical spells and effects by up to 23.", { spellPower: 23, healingPower: 23 }],
      ["Equip: Increases damage done by Fire spells and effects by up to 14.", { spellPower: 14, Fire: 14 }],
      ["Equip: Increases healing done by spells and effects by up to 33.", { healingPower: 33 }],
      ["Equip: Improves your chance to get a critical strike with spells by 1%.", { spellCritPct: 1 }],
      ["Equip: Improves your chance to get a critical strike by 2%.", { critPct: 2 }],
      ["Equip: Improves your chance to hit by 1.5%.", { hitPct: 1.5 }],
      ["Equip: Improves your chance to hit with spells by 1%.", { spellHitPct: 1 }],
      ["Equip: Restores 4 mana per 5 sec.", { mp5: 4 }],
      ["Binds when picked up", {}],
      ["(61.8 damage per second)", { damagePerSecond: 61.8 }],
      ["Use: Increases attack power by 280 for 15 sec.", {}],
      ["Equip: Increases attack power by 45 when fighting Undead.", {}],
      ["Equip: Increases attack power by 140 in Cat, Bear, and Dire Bear forms only.", { formPower: 140 }],
      ["Equip: +24 ranged Attack Power.", { shotPower: 24 }],
      ["Agility +15", { agility: 15 }],
      ["All Stats +4", { strength: 4, agility: 4, stamina: 4, intellect: 4, spirit: 4 }],
      ["Armor +70", { armor: 70 }],
      ["Healing Spells +55", { healingPower: 55 }],
      ["Spell Damage +30", { spellPower: 30, healingPower: 30 }],
      ["+18 Healing and Spell Damage/+1% Spell Hit", { spellPower: 18, healingPower: 18, spellHitPct: 1 }],
      ["Healing and Spell Damage +18/Spell Hit +1%", { spellPower: 18, healingPower: 18, spellHitPct: 1 }],
      ["+9 Healing +3 Spell Damage and +4 Intellect", { healingPower: 9, spellPower: 3, intellect: 4 }],
      ["+4 Intellect and +2 Mana every 5 seconds", { intellect: 4, mp5: 2 }],
      ["Chance on hit: Increases attack power by 60 for 10 sec.", {}],
    ]; // prettier-ignore
    for (const [line, told] of cases) expect(totalsOf(line), line).toEqual(gearTotals(told));
  });

  it("adds thousands whole, and ratings as the part of a percent that they are", () => {
    const cases: [flavor: string, line: string, told: Partial<GearTotals>][] = [
      ["classic", "+1,234 Stamina", { stamina: 1234 }],
      ["forever", "Equip: Increases your hit by 20.", { hitPct: 2, spellHitPct: 2 }],
      ["forever", "Equip: Increases your critical strike by 28.", { critPct: 2, spellCritPct: 2 }],
      ["forever", "Equip: Increases your haste by 10.", { hastePct: 1 }],
      ["forever", "Equip: Increases your dodge by 12.", { dodgePct: 1 }],
      ["forever", "Equip: Increases your parry by 15.", { parryPct: 1 }],
      ["forever", "Equip: Increases your shield block by 15.", { blockPct: 3 }],
      ["forever", "Equip: Increases defense skill by 7.", { defense: 7 }],
      ["forever", "Equip: Improves your chance to hit by 1.5%.", { hitPct: 1.5, spellHitPct: 1.5 }],
      ["forever", "Equip: Improves your chance to get a critical strike by 2%.", { critPct: 2, spellCritPct: 2 }],
      ["forever", "Equip: Reduces chance to be Dodged or Parried by 2.0%.", { expertisePct: 2 }],
      ["forever", "Equip: Increases your attack speed and casting speed by 1.0%.", { hastePct: 1 }],
      ["forever", "+15 Attack Power against Beasts.", {}],
      ["classic", "+680 Hit", { hitPct: 2, spellHitPct: 2 }],
      ["classic", "+1,200 Critical Strike", { critPct: 2, spellCritPct: 2 }],
      ["retail", "+92 Mastery", { masteryPct: 2 }],
      ["classic_anniversary", "Equip: Improves hit rating by 1,577.", { hitPct: 100 }],
      ["classic_anniversary", "Equip: Improves spell critical strike rating by 2,208.", { spellCritPct: 100 }],
      ["classic_anniversary", "Equip: Increases defense rating by 2,365.", { defense: 1000 }],
      ["classic_anniversary", "+1,892 Dodge Rating", { dodgePct: 100 }],
      ["retail", "+212 Strength or Intellect", { strength: 212, intellect: 212 }],
      ["classic_anniversary", "Equip: Increases healing done by up to 81 and damage done by up to 27 for all magical spells and effects.", { healingPower: 81, spellPower: 27 }],
    ]; // prettier-ignore
    for (const [flavor, line, told] of cases) {
      const totals = totalsOf(line, flavor);
      for (const [key, value] of Object.entries(gearTotals(told)))
        expect(totals[key as keyof GearTotals], `${line} ${key}`).toBeCloseTo(value);
    }
  });

  it("adds whole tooltips as the clients write them", () => {
    const cases: [flavor: string, told: Partial<GearTotals>, ...lines: string[]][] = [
      ["classic_era", { armor: 201, Axes: 7, Daggers: 7, Swords: 7 },
        "Binds when equipped", "Hands   Mail", "201 Armor", "Durability 40 / 40", "Requires Level 44",
        "Equip: Increased Axes +7.", "Equip: Increased Daggers +7.", "Equip: Increased Swords +7."],
      ["classic_era", { damagePerSecond: 57.9, agility: 13, "Two-Handed Maces": 5, formPower: 280 },
        "Two-Hand   Mace", "135 - 247 Damage   Speed 3.30", "(57.9 damage per second)", "+13 Agility", "+10 Fire Resistance",
        "Equip: Increased Two-handed Maces +5.", "Equip: +280 Attack Power in Cat, Bear, and Dire Bear forms only.",
        "Chance on hit: Wounds the target for 100 damage."],
      ["classic_era", { spellPower: 7 },
        "Unique", "Trinket", "Equip: Increases damage done by magical spells and effects by up to 7.",
        "Equip: Increases damage done to Undead by magical spells and effects by up to 35.",
        "Use: Increases damage and healing done by magical spells and effects by up to 280 for 20 sec.  (2 Min Cooldown)"],
      ["forever", { strength: 21, stamina: 28, defense: 7, blockPct: 3 },
        "+21 Strength", "+28 Stamina", "Classes: Warrior", "Equip: Increased Defense +7.",
        "Equip: Increases your chance to block attacks with a shield by 3%.", "Helm of the Wall (2/8)",
        "(3) Set: Increases the block value of your shield by 30.", "Set: +20 Stamina"],
      ["forever", { oneStrike: 3 }, "Relic   Idol", "Equip: Reduces the energy cost of Claw and Rake by 3."],
      ["classic_era", { oneHealing: 83 }, "Relic   Libram", "Equip: Increases healing done by Flash of Light by up to 83."],
      ["classic_era", { oneDamage: 33 }, "Relic   Totem", "Equip: Increases damage done by Chain Lightning and Lightning Bolt by up to 33."],
      ["classic_anniversary", { armor: 400, agility: 48, stamina: 39, attackPower: 80, ignoredArmor: 175, hitPct: 20 / 15.77, critDamagePct: 3 },
        "400 Armor", "+36 Agility", "+39 Stamina", "+12 Agility & 3% Increased Critical Damage", "Blue Socket",
        "Socket Bonus: +8 Attack Power", "Equip: Improves hit rating by 20.", "Equip: Increases attack power by 80.", "Equip: Your attacks ignore 175 of your opponent's armor."],
      ["classic", { strength: 1340, stamina: 1770, masteryPct: 1, hitPct: 2, spellHitPct: 2 },
        "Heroic", "+1,180 Strength", "+1,770 Stamina", "+600 Mastery (Reforged from Haste)", "+680 Hit", "+160 Strength",
        "Socket Bonus: +60 Strength", "Upgrade Level: 2/2"],
      ["retail", { agility: 212, stamina: 345, hastePct: 2, versatilityPct: 1 },
        "Item Level 259", "Upgrade Level: Hero 3/6", "+212 Agility", "+345 Stamina", "+44 Haste", "+54 Versatility",
        "+44 Haste", "Prismatic Socket", "Equip: Your attacks have a chance to call a storm for 12 sec."],
    ]; // prettier-ignore
    for (const [flavor, told, ...tooltipLines] of cases) {
      const totals = itemStatTotals({ tooltipLines }, flavor);
      for (const [key, value] of Object.entries(gearTotals(told)))
        expect(totals[key as keyof GearTotals], `${flavor} ${tooltipLines[0]} ${key}`).toBeCloseTo(value);
    }
  });

  it("has the enchants that are suggested", () => {
    const enchanted = (enchantText: string) => itemStatTotals({ enchantText }, "classic_era");
    const nothing = JSON.stringify(gearTotals());
    const uncounted = Object.values(enchantSuggestions)
      .flat()
      .filter((enchant) => JSON.stringify(enchanted(enchant)) === nothing);
    expect([...new Set(uncounted)]).toEqual([
      "+5 All Resistances",
      "Minor Speed",
      "Crusader",
      "+7 Scope Damage",
    ]);
    const two = enchanted("+18 Spell Power & +1% Hit");
    expect(two).toEqual(gearTotals({ spellPower: 18, healingPower: 18, hitPct: 1, spellHitPct: 1 }));
  });

  it("gives an estimate of the whole character", () => {
    expect(estimateCharacterStats("warrior", 60, [], "forever")).toMatchObject({
      strength: 120,
      agility: 80,
      stamina: 110,
      intellect: 30,
      spirit: 45,
      armor: 160,
      critPct: 7.76,
      spellCritPct: 4.5,
      dodgePct: 8,
      defense: 300,
      attackPower: 240,
      health: 2609,
      power: 100,
    });
    expect(estimateCharacterStats("Mage", 30, [], "forever")).toMatchObject({
      strength: 15,
      agility: 18,
      stamina: 23,
      intellect: 63,
      spirit: 60,
      health: 730,
      power: 1302,
    });
    const worn = [item({ tooltipLines: ["+12 Stamina"], enchantText: "+8 Strength" })];
    expect(estimateCharacterStats("Warrior", 60, worn, "forever")).toMatchObject({
      health: 2729,
      attackPower: 256,
    });
  });

  it("makes no percents of attributes where nobody knows how", () => {
    const worn = [item({ tooltipLines: ["+6,800 Agility", "+1,770 Stamina", "+600 Critical Strike"] })];
    const { critPct, agility, health, power, defense } = estimateCharacterStats("Rogue", 90, worn, "classic");
    expect({ critPct, agility, health, power, defense }).toEqual(
      { critPct: 1, agility: 6800, health: 0, power: 100, defense: 0 }); // prettier-ignore
  });

  it("has an average level without shirts", () => {
    const levels = [[1, 60], [5, 65], [4, 200], [2, 0]] as const; // prettier-ignore
    expect(averageItemLevel(levels.map(([slot, itemLevel]) => item({ slot, itemLevel })))).toBe(63);
  });

  it("is weighed as the player likes it", () => {
    expect(weightPresetsFor("warrior").map(({ id }) => id)).toEqual(["warrior_fury", "warrior_prot"]);
    expect(weightPresetsFor("Death Knight")).toHaveLength(17);
    const first = (className: string, spec?: string) => firstPresetFor(className, spec).id;
    expect(first("Paladin")).toBe("paladin_holy");
    expect(first("Paladin", "Retribution")).toBe("paladin_ret");
    expect(first("Druid", "Feral Combat")).toBe("druid_feral");
    expect(first("Priest", "Discipline")).toBe("priest_holy");
    expect(first("Death Knight", "Blood")).toBe("warrior_prot");
    expect(first("Monk", "Windwalker")).toBe("rogue_dps");
    expect(loadStatWeights("mage_dps")).toBeNull();
    saveStatWeights("mage_dps", statSet({ intellect: 3 }));
    expect(weightedScore(loadStatWeights("mage_dps")!, gearTotals({ intellect: 4, stamina: 9 }))).toBe(12);
    localStorage.setItem("tw_armory_stat_weights_v1", "[broken");
    expect(loadStatWeights("mage_dps")).toBeNull();
  });
});

it("offers the classes and races of each flavor", () => {
  const offered = ["forever", "classic_era", "tbc", "mop", "retail"].map((flavor) => [
    classesFor(flavor).length,
    raceOptions(flavor).length,
  ]);
  expect(offered).toEqual([[9, 10], [9, 8], [9, 10], [11, 14], [13, 30]]); // prettier-ignore
});
