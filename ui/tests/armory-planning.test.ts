import { h, render } from "preact";
import { describe, expect, it, vi } from "vitest";
import type { ArmoryBuild, ArmoryBuildSave, EquippedItem } from "../src/bridge/armory";
import { checklist, codeIn, gearDeltas } from "../src/state/armory/checklist";
import { candidateOf, rankGear, type Candidate } from "../src/state/armory/picking";
import type { Sheet } from "../src/state/armory/sheet";
import * as spending from "../src/state/armory/spending";
import { normalizeTalents } from "../src/state/armory/talents";
import { nodeAt, presetsOf, treesOf } from "../src/state/armory/trees";
import { weightPresetsFor } from "../src/state/armory/weights";
import { sourceOf } from "../src/state/codex/source";
import { statSet } from "../src/state/item-stats";
import { itemStatTotals } from "../src/state/tooltip-stats";
import { freshStores, later, settled } from "./interface";

const worn = (slot: number, itemId: number, enchantText = "") =>
  ({ slot, itemId, name: `Item ${itemId}`, enchantText, tooltipLines: [] }) as unknown as EquippedItem;

describe("a player spends points", () => {
  const defs = treesOf("classic_era", "Warrior");
  const nobody = { trees: normalizeTalents("era", "Warrior").trees, order: [] };
  const budget = { defs, maxPoints: 51 };
  const deflection = nodeAt(defs[0], "0:1")!;

  it("and has the last one back", () => {
    let spent: spending.Spending = nobody;
    for (let points = 0; points < 3; points++) spent = spending.learn(spent, 0, deflection);
    const { treeIdx, node } = spending.lastLearned(budget, spent)!;
    const undone = spending.unlearn(spent, treeIdx, node);
    expect(undone.trees[0]).toMatchObject({ points: 2, ranks: { "0:1": 2 } });
    expect(undone.order).toHaveLength(2);
    expect(spending.treesAfter(spent, 1)[0]!.ranks).toEqual({ "0:1": 1 });
    expect(spending.resetTree(spent, 0)).toEqual(nobody);
  });

  it("in an order of all points, or in none", () => {
    const preset = spending.loadPreset(budget, nobody, presetsOf("classic_era", "Warrior")[1]!);
    const last = spending.lastLearned(budget, preset)!;
    const cloned = { ...preset, order: [] };
    const moved = spending.learn(spending.unlearn(cloned, last.treeIdx, last.node), last.treeIdx, last.node);
    expect(moved.order).toEqual([]);
    expect(spending.learn(nobody, 0, deflection).order).toHaveLength(1);
  });

  it("and loads as much of a preset as there are points", () => {
    const preset = presetsOf("classic_era", "Warrior")[1]!;
    const whole = spending.loadPreset(budget, nobody, preset);
    expect(whole.trees.map(({ points }) => points)).toEqual([31, 20, 0]);
    expect(whole.order).toHaveLength(51);
    expect(spending.canLearn(budget, whole, 2, nodeAt(defs[2], "0:1")!), "none is left").toBe(false);
    expect(spending.comparePreset(whole.trees, preset)).toEqual({ matched: 51, extra: 0, missing: 0 });

    const part = spending.loadPreset({ defs, maxPoints: 33 }, nobody, preset);
    expect(part.trees.map(({ points }) => points)).toEqual([31, 2, 0]);
    expect(spending.comparePreset(part.trees, preset)).toEqual({ matched: 33, extra: 0, missing: 18 });
  });
});

describe("gear is ranked", () => {
  const found = (
    id: number,
    level: number,
    equipLoc: string,
    subtitle: string,
    ...tooltipLines: string[]
  ): Candidate => {
    const result = { id, level, equipLoc: `INVTYPE_${equipLoc}`, subtitle, tooltipLines };
    return candidateOf(result as never, "forever");
  };
  const seeker = {
    className: "Warrior",
    flavor: "forever",
    level: 60,
    weights: statSet({ stamina: 2 }),
    equipment: [],
  };
  const search = { place: 1, isEverywhere: false, enchantText: "", isSorted: true };

  it("by what it is worth, then by its level, and what nobody can wear comes last", () => {
    const helm = worn(1, 9);
    const helms = [
      found(0, 50, "HEAD", "Armor · Plate", "+5 Stamina"),
      found(1, 40, "HEAD", "Armor · Plate", "+9 Stamina"),
      found(2, 60, "HEAD", "Armor · Plate", "+5 Stamina"),
      found(3, 60, "HEAD", "Armor · Plate", "Classes: Paladin", "+50 Stamina"),
    ];
    const who = { ...seeker, equipment: [{ ...helm, tooltipLines: ["+6 Stamina"] }] };
    const ranked = (isSorted: boolean) =>
      rankGear(helms, who, { ...search, isSorted }).map(({ result, delta }) => [result.id, delta]);
    expect(ranked(true)).toEqual([[1, 6], [2, -2], [0, -2], [3, 88]]); // prettier-ignore
    expect(ranked(false).map(([id]) => id)).toEqual([0, 1, 2, 3]);
  });

  it("with its damage for those who hit with it", () => {
    const swords = [
      found(0, 80, "WEAPON", "Weapon · One-Handed Swords", "(61.8 damage per second)", "+5 Agility"),
      found(1, 50, "WEAPON", "Weapon · One-Handed Swords", "(30.0 damage per second)", "+10 Strength"),
    ];
    const fury = statSet({ strength: 2, agility: 1.1, attackPower: 1 });
    const worth = (className: string, place: number, enchantText = "", flavor = "forever") =>
      rankGear(
        swords,
        { ...seeker, className, flavor, weights: fury },
        { ...search, place, enchantText, isSorted: false },
      ).map(({ score }) => score);
    expect(worth("Warrior", 16)).toEqual([870.7, 440]);
    expect(worth("Warrior", 17, "+15 Agility")).toEqual([454.6, 246.5]);
    expect(worth("Hunter", 16)).toEqual([5.5, 20]);
    expect(worth("Druid", 16), "claws").toEqual([5.5, 20]);
    for (const later of ["classic", "retail"])
      expect(worth("Druid", 16, "", later)[0], `claws in ${later}`).toBeGreaterThan(800);
  });

  it("without the one ring that is on the other finger", () => {
    const rings = [
      found(7, 60, "FINGER", "Armor", "Unique", "+9 Stamina"),
      found(8, 60, "FINGER", "Armor", "+5 Stamina"),
    ];
    const who = { ...seeker, equipment: [worn(11, 7), worn(1, 8)] };
    const ids = (place: number) => rankGear(rings, who, { ...search, place }).map(({ result }) => result.id);
    expect([ids(11), ids(12)]).toEqual([[7, 8], [8]]);
  });

  it("without what it takes out of the other hand", () => {
    const mage = { ...seeker, className: "Mage", weights: statSet({ spellPower: 1 }) };
    const equipment = [
      { ...worn(16, 1), equipLoc: "INVTYPE_WEAPON", tooltipLines: ["+30 Spell Power"] },
      { ...worn(17, 2), equipLoc: "INVTYPE_HOLDABLE", tooltipLines: ["+20 Spell Power"] },
    ];
    const staff = found(0, 60, "2HWEAPON", "Weapon · Staves", "+40 Spell Power");
    expect(rankGear([staff], { ...mage, equipment }, { ...search, place: 16 })[0]!.delta).toBe(-10);
  });

  it("with the same gems on both sides, and without what only the right ones give", () => {
    const tbc = "classic_anniversary";
    const legs = (stamina: number, ...sockets: string[]) => ({
      ...worn(7, stamina),
      equipLoc: "INVTYPE_LEGS",
      subtitle: "Armor · Plate",
      level: 120,
      tooltipLines: ["Legs   Plate", `+${stamina} Stamina`, ...sockets, "Socket Bonus: +4 Attack Power"],
    });
    const gems = ["+15 Stamina", "+15 Stamina", "+10 Defense Rating and +5 Stamina"];
    const who = { ...seeker, flavor: tbc, level: 70, weights: statSet({ stamina: 1, attackPower: 1 }) };
    const deltaTo = (result: object, equipment: EquippedItem[]) =>
      rankGear([candidateOf(result as never, tbc)], { ...who, equipment }, { ...search, place: 7 })[0]!.delta;
    const empty = ["Red Socket", "Yellow Socket", "Blue Socket"];
    expect(deltaTo(legs(48, ...empty), [legs(40, ...gems)])).toBe(8);
    expect(deltaTo(legs(48, ...gems), [legs(40, ...gems)]), "seen with somebody's gems").toBe(8);
    expect(deltaTo(legs(48), [legs(40, ...gems)]), "without sockets").toBe(8 - 35);
    expect(deltaTo(legs(48, ...empty), [legs(40, ...empty)]), "nobody has gems").toBe(8);
  });

  it("with the skill for the weapons that somebody holds, as far as it helps", () => {
    const edge = ["Equip: Increased Axes +7.", "Equip: Increased Daggers +7.", "Equip: Increased Swords +7."];
    const gloves = [
      found(0, 53, "HAND", "Armor · Mail", ...edge),
      found(1, 60, "HAND", "Armor · Mail", "+20 Strength", "+20 Stamina"),
    ];
    const { weights } = weightPresetsFor("Warrior")[0]!;
    const held = (equipLoc: string, subtypeLabel: string, ...tooltipLines: string[]) => ({
      ...worn(16, 5),
      equipLoc: `INVTYPE_${equipLoc}`,
      subtypeLabel,
      tooltipLines,
    });
    const first = (className: string, ...equipment: EquippedItem[]) =>
      rankGear(gloves, { ...seeker, className, weights, equipment }, { ...search, place: 10 })[0]!.result.id;
    expect(first("Warrior")).toBe(0);
    expect(first("Warrior", held("WEAPON", "One-Handed Swords"))).toBe(0);
    expect(first("Warrior", held("WEAPON", "One-Handed Maces"))).toBe(1);
    expect(first("Warrior", held("2HWEAPON", "Two-Handed Swords"))).toBe(1);
    expect(first("Warrior", held("WEAPON", "One-Handed Swords", "Equip: Increased Swords +5."))).toBe(1);
    expect(first("Paladin"), "no daggers, but swords").toBe(0);
    expect(first("Druid"), "fights with claws").toBe(1);
  });

  it("by the schools and the kind of hit that help", () => {
    const rings = [
      found(
        0,
        50,
        "FINGER",
        "Armor",
        "Equip: Increases damage done by Frost spells and effects by up to 21.",
      ),
      found(1, 50, "FINGER", "Armor", "Equip: Improves your chance to hit with spells by 1%."),
      found(2, 50, "FINGER", "Armor", "Equip: Improves your chance to hit by 1%."),
    ];
    const worth = (className: string, preset: string) => {
      const { weights } = weightPresetsFor(className).find(({ id }) => id === preset)!;
      const ranked = rankGear(rings, { ...seeker, className, weights }, { ...search, place: 11 });
      return [0, 1, 2].map((id) => ranked.find(({ result }) => result.id === id)!.score);
    };
    expect(worth("Mage", "mage_dps")).toEqual([21, 18, 18]);
    expect(worth("Warlock", "warlock_dps")).toEqual([0, 16, 16]);
    expect(worth("Rogue", "rogue_dps")).toEqual([0, 0, 26]);
  });
});

it("rings and trinkets count on either side", () => {
  const status = (...worns: [number, number][]) =>
    checklist(
      worns.map(([slot, id]) => worn(slot, id)),
      [worn(11, 1), worn(12, 2)],
      "classic_era",
    ).map((row) => row.status);
  expect(status([11, 2], [12, 1])).toEqual(["matched", "matched"]);
  expect(status([11, 3], [12, 1])).toEqual(["matched", "upgrade"]);
  expect(status([12, 1])).toEqual(["matched", "upgrade"]);
  expect(status([11, 1], [12, 3])).toEqual(["matched", "upgrade"]);
});

it("a build tells what a character lacks", () => {
  const wanted = [worn(16, 9, "Crusader"), worn(1, 5), worn(5, 7, "+4 All Stats"), worn(2, 3)];
  const rows = checklist(
    [worn(1, 5), worn(5, 7, " +4 all stats"), worn(16, 9), worn(4, 1)],
    wanted,
    "forever",
  );
  expect(rows.map(({ meta, status }) => [meta.label, status])).toEqual([
    ["Head", "matched"],
    ["Neck", "upgrade"],
    ["Chest", "matched"],
    ["Main Hand", "enchant"],
  ]);
  const enchants = [
    ["Agility +15", "+15 Agility", "matched"],
    ["All Stats +4", "+4 All Stats", "matched"],
    ["Spell Damage +30", "+30 Spell Power", "matched"],
    ["Scope (+7 Damage)", "+7 Scope Damage", "matched"],
    ["Minor Speed Increase", "Minor Speed", "matched"],
    ["+18 Healing and Spell Damage/+1% Spell Hit", "+18 Spell Power & +1% Hit", "matched"],
    ["Agility +15", "+25 Agility", "enchant"],
    ["Crusader", "+15 Agility", "enchant"],
    ["", "Crusader", "enchant"],
  ] as const;
  for (const [has, wants, status] of enchants)
    expect(checklist([worn(1, 5, has)], [worn(1, 5, wants)], "classic_era")[0]!.status, wants).toBe(status);
  expect(codeIn(" https://armory.example/forever/armory/build/a_B-9?x=1 ")).toBe("a_B-9");
  expect(codeIn(" a_B-9 ")).toBe("a_B-9");
  const seller = { npcName: "Jaxin Chong", zoneName: "" } as never;
  const drop = { npcName: "Onyxia", zoneName: "Onyxia's Lair", dropPct: 12.34 } as never;
  expect(sourceOf({ droppedBy: [drop], soldBy: [seller] })).toBe("Drops: Onyxia (Onyxia's Lair) · 12.3%");
  expect(sourceOf({ soldBy: [seller] })).toBe("Vendor: Jaxin Chong");
});

it("equal gear makes no difference, in whichever language it was seen", () => {
  const sheet = (...tooltips: string[]) => ({
    className: "Warrior",
    level: 60,
    flavor: "classic_era",
    stats: { attackPower: 1012 },
    equipment: tooltips.map((line, at) => ({ ...worn(at + 1, at + 1), tooltipLines: [line] })),
  }) as unknown as Sheet; // prettier-ignore
  const wanted = sheet("+12 Stamina", "+10 Intellect");
  expect(gearDeltas(sheet("+12 Ausdauer", "+10 Intelligenz"), wanted)).toEqual([]);
  const legs = (...tooltipLines: string[]) =>
    ({
      ...wanted,
      flavor: "classic_anniversary",
      equipment: [{ ...worn(7, tooltipLines.length), tooltipLines }],
    }) as Sheet;
  const gemmed = legs("+40 Stamina", "+12 Stamina", "+12 Stamina", "Socket Bonus: +6 Stamina");
  const bare = legs("+48 Stamina", "Red Socket", "Blue Socket");
  expect(gearDeltas(gemmed, bare), "with the gems that are there").toMatchObject([
    { label: "Stamina", delta: 8 },
  ]);
  const retail = (...lines: string[]) => ({ ...legs(...lines), flavor: "retail" });
  expect(gearDeltas(retail("+46 Mastery"), retail("+92 Mastery", "+54 Versatility"))).toMatchObject([
    { label: "Mastery", delta: 1 },
    { label: "Versatility", delta: 1 },
  ]);
  const changes = gearDeltas(sheet("+12 Ausdauer"), wanted).map(({ label, delta }) => `${label} ${delta}`);
  expect(changes).toEqual(["Intellect 10", "Spell Crit 0.2"]);
});

it("armor of Retail has the attribute of the plan's specialization, whoever saw it first", async () => {
  const { toldTo } = await import("../src/state/armory/worth");
  const item = { equipLoc: "INVTYPE_CHEST", tooltipLines: ["+1,212 Agility", "+345 Stamina"] };
  const druid = { className: "Druid", level: 90, flavor: "retail" };
  const [feral, balance] = weightPresetsFor("Druid").map(({ weights }) => toldTo(druid, weights, item));
  expect(feral).toEqual(item);
  expect(balance!.tooltipLines).toEqual(["+1,212 Intellect", "+345 Stamina"]);
});

it("enchants are proposed that the game has, for the role and for what is worn", async () => {
  const { enchantOf, suggestionsFor } = await import("../src/state/armory/enchants");
  const proposed = (flavor: string, className: string, place: number, equipLoc?: string) =>
    suggestionsFor(
      { flavor, className, level: 70 },
      weightPresetsFor(className)[0]!.weights,
      place,
      equipLoc ? { equipLoc: `INVTYPE_${equipLoc}` } : undefined,
    ).map(({ text }) => text);
  expect(proposed("classic_era", "Rogue", 16)).toContain("Crusader");
  expect(proposed("forever", "Rogue", 3), "no shoulders in this game").toEqual([]);
  expect(proposed("forever", "Rogue", 2), "necks only there").toEqual(["+5 Agility"]);
  expect(proposed("forever", "Mage", 9)).toEqual(["Greater Spellpower (+16 Spell Power)"]);
  expect(proposed("retail", "Priest", 5), "also for healers").toEqual([
    "Mark of the Worldsoul (+50 Primary Stat)",
  ]);
  expect(proposed("classic", "Death Knight", 16)).toEqual([
    "Rune of the Fallen Crusader",
    "Rune of Razorice",
  ]);
  expect(proposed("classic", "Warrior", 16)).toEqual(["Dancing Steel"]);
  expect(proposed("classic", "Hunter", 16), "carries a bow there").toEqual([
    "Lord Blastington's Scope of Doom",
  ]);
  expect(proposed("classic_anniversary", "Rogue", 16, "WEAPON")).toEqual(
    ["Mongoose", "Greater Agility (+20 Agility)", "Executioner"]); // prettier-ignore
  expect(proposed("classic_anniversary", "Rogue", 11), "enchanters only").toEqual([]);
  expect([proposed("classic_anniversary", "Mage", 17), proposed("retail", "Mage", 17)], "only an orb").toEqual(
    [[], []]); // prettier-ignore
  expect(proposed("classic_anniversary", "Rogue", 17)).toContain("Mongoose");
  expect(proposed("classic", "Rogue", 7)).toEqual([
    "Shadowleather Leg Armor (+285 Agility, +165 Critical Strike)",
  ]);
  expect([proposed("classic", "Mage", 1), proposed("retail", "Mage", 9)]).toEqual([[], []]);

  const dexterity = enchantOf(" Dexterity (+12 Agility) ", "classic_anniversary");
  expect(dexterity).toEqual({ enchantId: 2657, enchantText: "Dexterity (+12 Agility)" });
  expect(itemStatTotals(dexterity, "classic_anniversary").agility).toBe(12);
  const byNumber = { ...worn(8, 5, "Agilität +12"), enchantId: 2657 };
  expect(checklist([byNumber], [{ ...worn(8, 5), ...dexterity }], "classic_anniversary")[0]!.status).toBe(
    "matched",
  );
});

describe("the planner", () => {
  async function open(seed?: object) {
    const stores = await freshStores();
    const saved: ArmoryBuildSave[] = [];
    const { core } = stores;
    const planner = await import("../src/state/armory/planner");
    const build = await import("../src/state/armory/draft");
    const route = await import("../src/state/armory/route");
    route.openBuild("abc", "forever");
    route.openPlanner(seed);
    core.answers.server_api_request = ({ body }) => {
      saved.push(body as ArmoryBuildSave);
      return { code: (body as ArmoryBuildSave).code ?? `b${saved.length}`, flavor: "forever" };
    };
    core.answers.codex_fetch_json = () => structuredClone(saved.at(-1));
    vi.stubGlobal("navigator", { clipboard: { writeText: () => Promise.resolve() } });
    return { ...stores, planner, build, route, saved };
  }

  it("publishes one build, however often", async () => {
    const { planner, build, saved } = await open();
    build.changeDraft({ title: "  " });
    await planner.publish();
    expect(planner.problem.value).toBe("Enter a title for your build before saving.");

    build.changeDraft({ title: " Tank " });
    planner.chooseRace({ name: "Orc", faction: "Horde" });
    planner.equip(worn(16, 9));
    planner.equip(worn(1, 5));
    await planner.publish();
    await planner.publish();
    await settled();
    expect(saved.map(({ code }) => code)).toEqual([null, "b1"]);
    expect(saved[0]).toMatchObject({ title: "Tank", faction: "Horde", level: 60, stats: { strength: 120 } });
    expect(saved[0]!.equipment.map(({ slot }) => slot)).toEqual([1, 16]);
    expect(planner.published.value).toEqual({ code: "b1", flavor: "forever" });
  });

  it("has two hands", async () => {
    const { planner, build } = await open({ className: "Warrior", flavor: "forever" });
    const hands = () => build.draft.value.equipment.map(({ slot, itemId }) => `${slot}:${itemId}`);
    planner.equip(worn(17, 1));
    planner.equip({ ...worn(16, 2), equipLoc: "INVTYPE_2HWEAPON" });
    expect(hands()).toEqual(["16:2"]);
    planner.equip(worn(17, 1));
    expect(hands()).toEqual(["17:1"]);
  });

  it("leaves a published build alone when another one begins", async () => {
    const { planner, build, route, saved } = await open();
    build.changeDraft({ title: "Fury" });
    await planner.publish();
    route.openHub();
    route.openPlanner();
    build.changeDraft({ notes: "Hit first." });
    await planner.publish();
    expect(
      saved.map(({ code }) => code),
      "the same build",
    ).toEqual([null, "b1"]);

    planner.chooseClass("Mage");
    expect(planner.published.value).toBeNull();
    route.openHub();
    route.openPlanner();
    await planner.publish();
    planner.chooseFlavor("retail");
    await planner.publish();
    expect(saved.slice(2).map(({ code, className }) => [code, className])).toEqual([[null, "Mage"], [null, "Mage"]]); // prettier-ignore
    build.undo();
    planner.chooseClass("Priest");
    build.undo();
    expect(build.code.value, "published after the last choice of a class").toBe("b3");
    build.undo();
    expect(build.draft.value).toMatchObject({ className: "Warrior", notes: "Hit first." });
    expect(build.code.value).toBe("b1");
  });

  it("tells before a build of another computer is replaced, and keeps what was typed", async () => {
    const { core, planner, build } = await open();
    let published: Partial<ArmoryBuild> = {};
    core.answers.server_api_request = ({ body }) =>
      (published = { ...body, code: "b1", views: 7, notes: body.notes || undefined }); // as the server stores it
    core.answers.codex_fetch_json = () => structuredClone(published);
    build.changeDraft({ title: "Tank" });
    await planner.publish();
    build.changeDraft({ title: "Tanks" });
    await planner.publish();
    expect([published.title, planner.newer.value], "only this computer changed it").toEqual(["Tanks", null]);

    published.notes = "From the laptop";
    build.changeDraft({ title: "Bear" });
    await planner.publish();
    expect(planner.problem.value).toBe('Nothing was published: the public "Tanks" is newer than this build.');
    expect([published.title, build.draft.value.title]).toEqual(["Tanks", "Bear"]);
    planner.editPublished(planner.newer.value!);
    expect(build.draft.value).toMatchObject({ title: "Tanks", notes: "From the laptop" });
    expect([planner.problem.value, planner.newer.value], "done").toEqual(["", null]);
    build.changeDraft({ title: "Tanks & Bears" });
    await planner.publish();
    expect(published).toMatchObject({ title: "Tanks & Bears", notes: "From the laptop" });

    build.open(build.others.value[0]!);
    expect([build.draft.value.title, build.code.value]).toEqual(["Bear", "b1"]);
    for (const changes of [{ faction: "Horde" }, { notes: "Once more" }, { notes: "And again" }]) {
      Object.assign(published, changes);
      await planner.replaceNewer();
      expect(planner.problem.value, JSON.stringify(changes)).toContain("Nothing was published");
    }
    await planner.publish();
    expect(published.notes, "pressed twice by an impatient player").toBe("And again");
    await planner.replaceNewer();
    expect([published.title, published.notes, planner.newer.value]).toEqual(["Bear", undefined, null]);

    // What was published needs no build of its own. Undo brings it back.
    const others = build.others.value.length;
    published.notes = "From the laptop again";
    await planner.publish();
    planner.editPublished(planner.newer.value!);
    expect([build.draft.value.notes, planner.problem.value]).toEqual(["From the laptop again", ""]);
    expect(build.others.value).toHaveLength(others);
    build.undo();
    expect([build.draft.value.notes, build.code.value]).toEqual(["", "b1"]);
  });

  it("tells it also if the newer version was made here", async () => {
    const { core, planner, build } = await open();
    const { readBuild } = await import("../src/state/armory/sheet");
    let published: Partial<ArmoryBuild> = {};
    core.answers.server_api_request = ({ body }) => (published = { ...body, code: "b1" });
    core.answers.codex_fetch_json = () => structuredClone(published);
    build.changeDraft({ title: "Tank" });
    await planner.publish();
    build.changeDraft({ notes: "Mine" });
    planner.editPublished(await readBuild("b1"));
    build.open(build.others.value[0]!);
    await planner.publish();
    expect([published.notes, planner.problem.value], "made from what is published").toEqual(["Mine", ""]);

    build.open(build.others.value[0]!);
    build.changeDraft({ title: "Bear" });
    await planner.publish();
    expect([published.notes, planner.newer.value?.record.notes]).toEqual(["Mine", "Mine"]);
  });

  it("gives an address that comes late to the build that was sent", async () => {
    const { core, planner, build } = await open();
    const answered = later<object>();
    core.answers.server_api_request = () => answered.promise;
    const publishing = planner.publish();
    planner.chooseClass("Mage");
    answered.answer({ code: "b1", flavor: "forever" });
    await publishing;
    expect([build.code.value, planner.published.value]).toEqual([null, null]);
    build.undo();
    expect([build.code.value, planner.published.value?.code]).toEqual(["b1", "b1"]);
  });

  it("brings back whatever took a build's place", async () => {
    const { planner, build } = await open();
    const inPlanner = () => {
      const { title, className, equipment, talents, flavor } = build.draft.value;
      return [title, flavor, className, equipment.length, talents.summary].join();
    };
    planner.equip(worn(1, 5));
    planner.equip(worn(16, 9));
    planner.spendTalents([{ ...build.draft.value.talents.trees[0]!, ranks: { "0:1": 5 } }], []);
    build.changeDraft({ title: "T" });
    build.changeDraft({ title: "Tank" });
    const made = "Tank,forever,Warrior,2,5 / 0 / 0";
    expect(inPlanner()).toBe(made);

    const replacing: Record<string, () => void> = {
      "no gear": planner.clearGear,
      "a look at other classes": () => ["Mage", "Rogue"].forEach(planner.chooseClass),
      "another release": () => planner.chooseFlavor("retail"),
    };
    for (const [what, replace] of Object.entries(replacing)) {
      replace();
      expect(inPlanner(), what).not.toBe(made);
      build.undo();
      expect(inPlanner(), what).toBe(made);
    }
    build.undo();
    expect(build.draft.value.title, "typing is one step").toBe("Custom Gear & Talent Build");
    for (let step = 0; step < 3; step++) build.undo();
    expect([build.canUndo.value, build.isBegun.value]).toEqual([false, false]);
  });

  it("keeps each build that was begun, whatever was begun after it", async () => {
    const { planner, build, route } = await open();
    const names = () => build.others.value.map(({ now }) => now.title);
    const finish = (title: string) => {
      build.changeDraft({ title });
      for (let slot = 1; slot <= 12; slot++) planner.equip(worn(slot, slot));
    };
    finish("Main");
    await planner.publish();
    build.changeDraft({ notes: "Not published" });
    build.beginAnew();
    finish("Alt");
    const character = { className: "Rogue", title: "Vexis" };
    for (let time = 0; time < 2; time++) {
      route.openPlanner(character);
      expect([build.draft.value.title, names()], "cloned once").toEqual(["Vexis", ["Alt", "Main"]]);
      build.open(build.others.value[0]!);
    }
    expect([build.canUndo.value, names()]).toEqual([true, ["Vexis", "Main"]]);

    vi.resetModules();
    const restarted = await import("../src/state/armory/draft");
    const [vexis, main] = restarted.others.value;
    expect([restarted.draft.value.title, vexis!.now.title]).toEqual(["Alt", "Vexis"]);
    restarted.remove(vexis!);
    restarted.open(main!);
    expect(restarted.draft.value).toMatchObject({ title: "Main", notes: "Not published" });
    expect([restarted.draft.value.equipment.length, restarted.code.value]).toEqual([12, "b1"]);
    expect(restarted.others.value.map(({ now }) => now.title)).toEqual(["Alt"]);

    // What was not published stays beside the published build, however often that one is opened.
    const again = await import("../src/state/armory/planner");
    const { record, sheet } = await (await import("../src/state/armory/sheet")).readBuild("b1");
    for (let time = 0; time < 2; time++) {
      again.editPublished({ record: { ...record, code: "b1" }, sheet });
      expect([restarted.draft.value.notes, restarted.canUndo.value]).toEqual(["", false]);
      expect(restarted.others.value.map(({ now }) => now.notes)).toEqual(["Not published", ""]);
    }
  });

  it("has the main and three alts after a restart, whichever way each of them was begun", async () => {
    const { planner, build, route } = await open();
    const finish = (title: string, item: number) => {
      build.changeDraft({ title });
      planner.equip(worn(1, item));
    };
    finish("Main", 1);
    planner.spendTalents([{ ...build.draft.value.talents.trees[0]!, ranks: { "0:1": 5 } }], []);
    planner.chooseClass("Mage");
    finish("Alt by class", 2);
    planner.chooseFlavor("retail");
    finish("Alt by game", 3);
    build.beginAnew();
    finish("Alt by New Build", 4);
    route.openPlanner({ className: "Rogue", flavor: "forever", title: "Clone", equipment: [worn(1, 5)] });

    vi.resetModules();
    const restarted = await import("../src/state/armory/draft");
    const { now } = { now: restarted.draft.value };
    const all = [now, ...restarted.others.value.map((other) => other.now)];
    expect(all.map((one) => [one.title, one.flavor, one.className, one.equipment[0]!.itemId])).toEqual([
      ["Clone", "forever", "Rogue", 5],
      ["Alt by New Build", "retail", "Warrior", 4],
      ["Alt by game", "retail", "Mage", 3],
      ["Alt by class", "forever", "Mage", 2],
      ["Main", "forever", "Warrior", 1],
    ]);
    expect(all.at(-1)!.talents.summary).toBe("5 / 0 / 0");
  });

  it("changes nothing by a look at other classes and games, and each of them keeps its own plan", async () => {
    const { planner, build } = await open();
    const names = () => build.others.value.map(({ now }) => `${now.className} ${now.equipment[0]?.itemId}`);
    const untouched = build.draft.value;
    planner.chooseClass("Shaman");
    planner.chooseClass("Warrior");
    expect(build.draft.value, "with its race").toBe(untouched);

    planner.equip(worn(1, 1));
    const main = build.draft.value;
    for (const className of ["Mage", "Druid"]) planner.chooseClass(className);
    planner.chooseFlavor("retail");
    expect(names()).toEqual(["Warrior 1"]);
    planner.chooseFlavor("forever");
    planner.chooseClass("Warrior");
    expect([build.draft.value, names()]).toEqual([main, []]);

    planner.chooseClass("Mage");
    planner.equip(worn(1, 2));
    planner.chooseClass("Warrior");
    expect([build.draft.value, names()]).toEqual([main, ["Mage 2"]]);
    planner.chooseClass("Mage");
    expect(build.draft.value.equipment).toMatchObject([{ itemId: 2 }]);
  });

  it("loses no plan, whatever the player does with his classes, games and builds", async () => {
    const { planner, build } = await open();
    let seed = 7;
    const below = (end: number) => (seed = (seed * 48271) % 2147483647) % end;
    const pick = <One>(list: readonly One[]) => list[below(list.length)]!;
    const contentOf = ({ flavor, className, equipment }: typeof build.draft.value) =>
      [flavor, className, ...equipment.map(({ itemId }) => itemId)].join();
    /** All plans with gear of their own. A copy that was made for another class and not changed is none. */
    const plans = () =>
      [build.draft.value, ...build.others.value.map(({ now }) => now)].filter(
        ({ equipment, madeFrom }) => equipment.length > 0 && !madeFrom,
      );
    const deeds = {
      class: () => planner.chooseClass(pick(["Warrior", "Mage", "Druid", "Priest"])),
      game: () => planner.chooseFlavor(pick(["forever", "classic_era", "retail"])),
      anew: () => build.beginAnew(),
      open: () => build.others.value.length > 0 && build.open(pick(build.others.value)),
      "back and forth": () => {
        const [now, steps] = [contentOf(build.draft.value), 1 + below(6)];
        let taken = 0;
        for (; taken < steps && build.canUndo.value; taken++) build.undo();
        for (; taken > 0; taken--) build.redo();
        expect(contentOf(build.draft.value)).toBe(now);
      },
    };
    for (let item = 1; item <= 400; item++) {
      if (below(3) === 0) planner.equip(worn(1 + below(3), item));
      const before = plans().map(contentOf);
      const [name, act] = pick(Object.entries(deeds));
      act();
      expect(plans().map(contentOf), `${item}: ${name}`).toEqual(expect.arrayContaining(before));
      const ids = build.others.value.map(({ now }) => now.id);
      expect(new Set([...ids, build.draft.value.id]).size, `${item}: ${name}`).toBe(ids.length + 1);
    }
  });

  it("finds the builds that the version before kept among the steps of another class", async () => {
    const { planner, build } = await open();
    build.changeDraft({ title: "Main" });
    planner.equip(worn(1, 5));
    const { past, now } = JSON.parse(localStorage.getItem("tw:draft planner")!);
    const mage = { ...now, id: "another", className: "Mage" };
    const geared = { ...mage, equipment: [worn(2, 6)] };
    localStorage.clear();
    const older = { past: [...past, now, mage], now: geared, codes: { another: "b1" } };
    localStorage.setItem("tw:draft planner", JSON.stringify(older));
    vi.resetModules();
    const updated = await import("../src/state/armory/draft");
    expect(updated.draft.value).toMatchObject({ className: "Mage", equipment: [{ itemId: 6 }] });
    expect(updated.code.value).toBe("b1");
    const found = updated.others.value.map(({ now }) => [now.title, now.className, now.equipment[0]!.itemId]);
    expect(found).toEqual([["Main", "Warrior", 5]]);
  });

  it("takes back what was typed in a field at once, and no more than that", async () => {
    const { planner, build } = await open();
    const written = () => [build.draft.value.title, build.draft.value.notes];
    for (const title of ["T", "Tank"]) build.changeDraft({ title });
    for (const notes of ["H", "Hit"]) build.changeDraft({ notes });
    build.endStep();
    build.changeDraft({ notes: "Hit first" });
    await planner.publish();
    build.changeDraft({ notes: "Hit first, then armor" });
    const steps = [["Tank", "Hit first"], ["Tank", "Hit"], ["Tank", ""]]; // prettier-ignore
    for (const before of steps) {
      build.undo();
      expect(written()).toEqual(before);
    }
    for (let step = 0; step < 5; step++) build.redo();
    expect(written()).toEqual(["Tank", "Hit first, then armor"]);
    build.undo();
    build.changeDraft({ title: "Bear" });
    expect(build.canRedo.value).toBe(false);
  });

  it("has the build the next day, and what it was before", async () => {
    const { planner, build } = await open();
    planner.equip(worn(1, 5));
    await planner.publish();
    planner.chooseClass("Mage");
    build.changeDraft({ title: "Frost" });
    vi.resetModules();
    const restarted = await import("../src/state/armory/draft");
    const { openPlanner } = await import("../src/state/armory/route");
    openPlanner();
    expect(restarted.draft.value).toMatchObject({ title: "Frost", className: "Mage" });
    expect(restarted.code.value).toBeNull();
    for (let step = 0; step < 2; step++) restarted.undo();
    expect(restarted.draft.value.className).toBe("Warrior");
    expect(restarted.code.value).toBe("b1");
  });

  it("brings back points with one Undo", async () => {
    const { build, planner } = await open({ className: "Warrior", flavor: "forever" });
    const { Planner, PlannerHeader } = await import("../src/pages/armory/planner");
    vi.stubGlobal("matchMedia", () => ({ matches: false }));
    const place = document.body.appendChild(document.createElement("div"));
    place.className = "stage-content";
    render([h(PlannerHeader, {}), h(Planner, {})], place);
    const click = async (selector: string, text = "") => {
      [...place.querySelectorAll<HTMLElement>(selector)]
        .find((one) => one.textContent!.includes(text))!
        .click();
      await settled();
    };
    const load = async (preset: number) => {
      const choice = place.querySelector<HTMLSelectElement>("select[aria-label*=Load]")!;
      choice.value = `${preset}`;
      choice.dispatchEvent(new Event("change", { bubbles: true }));
      await settled();
    };
    const points = () => build.draft.value.talents.summary;
    await click(".sheet-tab", "Talents");
    const made = ["0 / 0 / 0"];
    for (const preset of [0, 1]) {
      await load(preset);
      made.push(points());
    }
    await click("button", "Mage");
    while (made.length > 0) {
      await click(".talent-head button", "Undo");
      expect(points()).toBe(made.pop());
    }

    const learned = (count: number) => {
      const [first, ...others] = build.draft.value.talents.trees;
      const order = Array.from({ length: count }, () => ({ treeIdx: 0, key: "0:1" }));
      planner.spendTalents([{ ...first!, ranks: { "0:1": count } }, ...others], order);
    };
    for (const count of [1, 2, 3, 4, 5]) learned(count);
    planner.equip(worn(1, 5));
    await settled();
    for (const left of [4, 3, 2]) {
      await click(".talent-head button", "Undo");
      expect([points(), build.draft.value.equipment.length]).toEqual([`${left} / 0 / 0`, 1]);
    }
    learned(3);
    await settled();
    for (const left of [2, 1]) {
      await click(".talent-head button", "Undo");
      expect(points(), "a point that was learned since").toBe(`${left} / 0 / 0`);
    }
    planner.chooseFlavor("retail");
    await settled();
    const tabs = [...place.querySelectorAll(".sheet-tab")].map(({ textContent }) => textContent);
    expect(tabs, "no talents are known there").toEqual([expect.stringContaining("Character & Gear")]);
    render(null, place);
  });

  it("publishes as it came what was not changed", async () => {
    const { core, build, planner, saved } = await open();
    const { BuildPage } = await import("../src/pages/armory/build");
    const talents = {
      specName: "Restoration",
      trees: [{ name: "Restoration", points: 11, ranks: { "9:4": 1 } }],
      pointOrder: [{ treeIdx: 0, key: "9:4" }],
    };
    const bracers = { ...worn(9, 7, "+9 Stamina"), tooltipLines: ["+9 Stamina", "+4 Spirit"] };
    for (const flavor of ["retail", "classic", "classic_anniversary"]) {
      const record = { code: "own", flavor, title: "Tree", className: "Druid", level: 70, isOwner: true };
      core.answers.codex_fetch_json = () => ({ ...record, talents, equipment: [bracers] });
      const place = document.createElement("div");
      (await import("../src/state/armory/route")).openBuild("own", flavor);
      render(h(BuildPage, {}), place);
      const edit = () =>
        [...place.querySelectorAll("button")].find((one) => one.textContent!.includes("Edit"));
      await vi.waitFor(() => expect(edit()).toBeDefined());
      edit()!.click();
      render(null, place);
      await planner.publish();
      expect(saved.at(-1), flavor).toMatchObject({ code: "own", flavor, talents, equipment: [bracers] });
    }
    planner.chooseFlavor("forever");
    expect(build.draft.value.publishedTalents).toBeUndefined();
  });

  it("keeps the legacy when class and release change, and publishes it for WoW Forever alone", async () => {
    const { planner, build, saved } = await open({ className: "mage", title: "Frost" });
    expect(build.draft.value).toMatchObject({
      className: "Mage",
      title: "Frost",
      race: "Human",
      level: 60,
    });
    const { legacyTrees } = build.draft.value.talents;
    planner.spendLegacy([{ ...legacyTrees[0]!, ranks: { "0:1": 5 } }, ...legacyTrees.slice(1)], []);
    planner.chooseClass("Priest");
    planner.chooseFlavor("classic");
    expect(build.draft.value).toMatchObject({
      level: 90,
      talents: { summary: "0 / 0 / 0", legacySummary: "5 / 0 / 0" },
    });
    for (const [text, level] of [["0", 60], ["many", 60], ["200", 90], ["-3", 1]] as const) {
      planner.chooseLevel(text);
      expect(build.draft.value.level, text).toBe(level);
    } // prettier-ignore
    planner.chooseFlavor("classic_era");
    planner.spendTalents([{ ...planner.talents.value.trees[0]!, ranks: { "0:1": 1 } }], []);
    await planner.publish();
    planner.chooseClass("Mage");
    planner.chooseFlavor("forever");
    await planner.publish();
    expect(saved.map(({ talents }) => talents!.legacySummary)).toEqual(["0 / 0 / 0", "5 / 0 / 0"]);
  });

  it("says of a shared build that its talents belong to another game, and keeps the rest", async () => {
    const { core, build, route, planner } = await open();
    const { BuildPage } = await import("../src/pages/armory/build");
    const trees = [{ name: "Fury", ranks: { "2:3": 5, "3:2": 5 } }];
    const record = {
      code: "b1",
      flavor: "forever",
      title: "Fury",
      className: "Warrior",
      notes: "Hit first.",
    };
    core.answers.codex_fetch_json = () => ({ ...record, talents: { trees }, equipment: [worn(1, 5)] });
    route.openBuild("b1", "forever");
    const place = document.createElement("div");
    place.className = "stage-content";
    const click = async (text: string) => {
      const buttons = [...place.querySelectorAll<HTMLElement>("button")];
      buttons.find((button) => button.textContent!.includes(text))!.click();
      await settled();
    };
    render(h(BuildPage, {}), place);
    await vi.waitFor(() => expect(place.textContent).toContain("Hit first."));
    await click("Class Talents");
    expect(place.textContent).toContain("belong to the talents of Classic Era");
    await click("Fork");
    render(null, place);
    expect(build.draft.value).toMatchObject({ notes: "Hit first.", equipment: [{ itemId: 5 }] });
    planner.chooseFlavor("classic_era");
    expect(planner.talents.value.summary).toBe("0 / 10 / 0");
  });

  it("keeps points for the game to which they belong", async () => {
    const { planner, build } = await open({ className: "Warrior", flavor: "classic_era" });
    planner.equip(worn(1, 5));
    const [, fury, protection] = planner.talents.value.trees;
    const points = { "0:2": 5, "1:2": 5, "2:3": 5, "3:0": 5 };
    planner.spendTalents([planner.talents.value.trees[0]!, { ...fury!, ranks: points }, protection!], []);
    planner.chooseFlavor("forever");
    expect(planner.talents.value).toMatchObject({ summary: "0 / 0 / 0", cameFrom: "era" });
    planner.chooseFlavor("classic_era");
    expect(planner.talents.value.summary).toBe("0 / 20 / 0");

    planner.chooseFlavor("forever");
    vi.resetModules();
    const restarted = await import("../src/state/armory/planner");
    const { draft, undo } = await import("../src/state/armory/draft");
    (await import("../src/state/armory/route")).openPlanner();
    expect(draft.value).toMatchObject({ flavor: "forever", equipment: [{ itemId: 5 }] });
    expect(restarted.talents.value).toMatchObject({ summary: "0 / 0 / 0", cameFrom: "era" });
    restarted.spendTalents([{ ...restarted.talents.value.trees[0]!, ranks: { "0:1": 1 } }], []);
    expect(restarted.talents.value).toMatchObject({ summary: "1 / 0 / 0", game: "forever" });
    expect(restarted.talents.value.cameFrom).toBeUndefined();
    undo();
    restarted.chooseFlavor("classic_era");
    expect(restarted.talents.value.summary).toBe("0 / 20 / 0");
    expect(build.isBegun.value).toBe(true);
  });

  it.each([
    ["forever", "Shaman", "Dwarf", "Alliance"],
    ["forever", "Druid", "Night Elf", "Alliance"],
    ["forever", "Mage", "Human", "Alliance"],
    ["classic_era", "Shaman", "Orc", "Horde"],
    ["classic_anniversary", "Shaman", "Draenei", "Alliance"],
    ["classic", "Druid", "Night Elf", "Alliance"],
  ])("in %s makes the Human a %s with a race that can be one", async (flavor, className, race, faction) => {
    const { planner, build, saved } = await open({ flavor, equipment: [worn(1, 5)] });
    planner.chooseClass(className);
    await planner.publish();
    expect(saved.at(-1)).toMatchObject({ className, race, faction });
    planner.chooseClass("Warrior");
    expect(build.draft.value.race).toBe("Human");
  });

  it("makes nobody of whom another release knows nothing", async () => {
    const { planner, build } = await open({ flavor: "retail", className: "Evoker", race: "Dracthyr", faction: "Horde" }); // prettier-ignore
    planner.chooseFlavor("classic_era");
    const { className, race, faction, talents } = build.draft.value;
    expect([className, race, faction, talents.summary]).toEqual(["Warrior", "Orc", "Horde", "0 / 0 / 0"]);
    build.undo();
    expect(build.draft.value).toMatchObject({ className: "Evoker", race: "Dracthyr" });
  });
});
