import { beforeEach, expect, it } from "vitest";
// @ts-expect-error: the stand-in of our server is plain JavaScript
import { gearOf, placesFor, rowOfItem } from "../../tests/services/codex_gear.mjs";
import { expansionOf } from "../src/bridge/flavors";
import { classesFor, gearSlots, maxLevelFor } from "../src/state/armory/gear";
import { findGear, rankGear, type Candidate, type Ranked } from "../src/state/armory/picking";
import { firstPresetFor } from "../src/state/armory/weights";
import { hasRangedPlace, kindOf, mainHand, rangedPlace, shirtAndTabard } from "../src/state/wearing";
import { FakeCore } from "./fake-core";

// The planner's first suggestions for a character without gear, from each client's gear in the codex.

beforeEach(() => {
  const core = new FakeCore();
  core.answers.codex_fetch_json = ({ relPathAndQuery }) => {
    const { searchParams: query } = new URL(relPathAndQuery, "http://codex.example");
    const slot = Number(query.get("slot"));
    const gear: { slot: string; lines: string[] }[] = [...gearOf(query.get("flavor")).values()];
    const found = gear.filter((thing) => placesFor[thing.slot].includes(slot));
    return { results: found.map((thing) => ({ ...rowOfItem(thing), tooltipLines: thing.lines })) };
  };
  window.__TALLOWICK_SHELL__ = core;
});

const found = new Map<string, Promise<Candidate[]>>();
function search(flavor: string, slot: number): Promise<Candidate[]> {
  const key = `${flavor}/${slot}`;
  if (!found.has(key)) found.set(key, findGear(flavor, slot, ""));
  return found.get(key)!;
}

async function proposals(flavor: string, className: string, slot: number, spec = ""): Promise<Ranked[]> {
  const { weights } = firstPresetFor(className, spec);
  const seeker = { className, flavor, level: maxLevelFor(flavor), weights, equipment: [] };
  const wanted = { place: slot, isEverywhere: false, enchantText: "", isSorted: true };
  const ranked = rankGear(await search(flavor, slot), seeker, wanted);
  return ranked.filter(({ isFitting }) => isFitting).slice(0, 3);
}

const lightest = ["Cloth", "Leather", "Mail", "Plate"];
const isBody = (slot: number): boolean => [1, 3, 5, 6, 7, 8, 9, 10].includes(slot);

interface Choice {
  armor: string;
  /**
   * These words in the items' names tell for whom an item is: fighters with strength or agility, casters, healers, and
   * druids in animal form.
   */
  made: string;
  /** The suggestions for the main hand, the off hand, and the slot for bows in older games. */
  hands: [main: string, off: string, ranged?: string];
}
const choices: Record<string, Choice> = {
  Warrior: { armor: "Plate", made: "Ironbound", hands: ["Sword Axe Mace", "Sword Axe Mace", "Bow Gun Crossbow"] },
  Paladin: { armor: "Plate", made: "Dewbright Emberlit", hands: ["Mace Sword", "Shield Orb", "Libram"] },
  Hunter: { armor: "Mail", made: "Swiftfoot", hands: ["Polearm", "Sword Axe Dagger", "Bow Gun Crossbow"] },
  Rogue: { armor: "Leather", made: "Swiftfoot", hands: ["Sword Dagger Fist", "Sword Dagger Fist", "Bow Gun Crossbow"] },
  Priest: { armor: "Cloth", made: "Dewbright Emberlit", hands: ["Staff", "Orb", "Wand"] },
  Shaman: { armor: "Mail", made: "Emberlit Dewbright", hands: ["Staff", "Orb Shield", "Totem"] },
  Mage: { armor: "Cloth", made: "Emberlit Dewbright", hands: ["Staff", "Orb", "Wand"] },
  Warlock: { armor: "Cloth", made: "Emberlit Dewbright", hands: ["Staff", "Orb", "Wand"] },
  Druid: { armor: "Leather", made: "Swiftfoot Wildheart", hands: ["Staff Mace Polearm", "", "Idol"] },
  "Death Knight": { armor: "Plate", made: "Ironbound", hands: ["Sword Axe Mace", "Sword Axe Mace"] },
  Monk: { armor: "Leather", made: "Swiftfoot Wildheart", hands: ["Polearm Staff", "Sword Axe Fist"] },
  "Demon Hunter": { armor: "Leather", made: "Swiftfoot", hands: ["Sword Axe Fist", "Sword Axe Fist"] },
  Evoker: { armor: "Mail", made: "Emberlit Dewbright", hands: ["Staff", "Orb"] },
}; // prettier-ignore

/**
 * What changed with a later expansion: rogues can use axes, and bows are worn in the main hand, without a second weapon
 * beside them.
 */
const changed: Record<string, { since: number; hands: Choice["hands"] }> = {
  Rogue: { since: 3, hands: ["Sword Axe Dagger", "Sword Axe Dagger", "Bow Gun Crossbow"] },
  Hunter: { since: 5, hands: ["Bow Gun Crossbow", ""] },
};

/**
 * The other slots. In older games most attributes help these classes. In Retail, tanks wear the same gear as others.
 */
const alsoMade = (className: string, flavor: string): string => {
  if (hasRangedPlace(flavor))
    return ["Warrior", "Rogue", "Druid", "Death Knight"].includes(className) ? "Swiftfoot Ironbound" : "";
  return flavor === "retail" ? "Steadfast" : "";
};

const flavors = ["classic_era", "forever", "classic_anniversary", "classic", "retail"];
const cases = flavors.flatMap((flavor) => classesFor(flavor).map(({ name }) => [name, flavor] as const));

it.each(cases)("a %s of %s is offered what such a player wears", async (className, flavor) => {
  const { armor, made, hands } = choices[className]!;
  const isLater = !hasRangedPlace(flavor);
  const { since, hands: newHands } = changed[className] ?? { since: Infinity, hands };
  const inHands = expansionOf(flavor) >= since ? newHands : hands;
  const isAmong = (words: string, name: string) =>
    words.split(" ").some((word) => word && name.includes(word));
  for (const { slot, label } of gearSlots.filter(({ slot }) => !shirtAndTabard.includes(slot))) {
    const first = await proposals(flavor, className, slot);
    const names = first.map(({ result }) => result.name);
    const told = `${label}: ${names.join(", ")}`;
    const hand = slot - mainHand;
    const isEmpty = hand >= 0 && (!inHands[hand] || (isLater && slot === rangedPlace));
    expect(first, told).toHaveLength(isEmpty ? 0 : 3);
    if (hand >= 0)
      expect(
        names.every((name) => isAmong(inHands[hand]!, name)),
        told,
      ).toBe(true);
    if (isBody(slot)) {
      const kinds = first.map(({ result }) => kindOf(result));
      expect(kinds[0], told).toBe(armor);
      const heaviest = lightest.indexOf(armor);
      expect(
        kinds.every((kind) => (isLater ? kind === armor : lightest.indexOf(kind) <= heaviest)),
        told,
      ).toBe(true);
    }
    // Only healers have relics here. Retail's armor and rings fit every class.
    const isForAll =
      slot === rangedPlace || (flavor === "retail" && (isBody(slot) || /Back|Neck|Finger/.test(label)));
    const wanted = `${made} ${alsoMade(className, flavor)}`;
    if (!isForAll)
      expect(
        names.every((name) => isAmong(wanted, name)),
        told,
      ).toBe(true);
  }
});

it.each([
  ["classic_era", "Warrior", "Protection", 16, /Sword|Axe|Dagger/],
  ["classic_era", "Warrior", "Protection", 17, /Steadfast Shield/],
  ["classic_era", "Paladin", "Retribution", 16, /Ironbound/],
  ["classic_era", "Paladin", "Retribution", 17, /Shield/],
  ["classic_era", "Shaman", "Enhancement", 16, /Ironbound|Wildheart/],
  ["classic_era", "Shaman", "Enhancement", 17, /Shield/],
  ["classic_era", "Druid", "Feral Combat", 18, /Wildheart Idol/],
  ["classic_era", "Druid", "Restoration", 18, /Dewbright Idol/],
  ["classic_anniversary", "Shaman", "Elemental", 18, /Emberlit Totem/],
  ["classic_anniversary", "Shaman", "Enhancement", 16, /(Ironbound|Swiftfoot) (Axe|Mace)/],
  ["classic", "Shaman", "Enhancement", 17, /Swiftfoot/],
  ["classic", "Paladin", "Protection", 5, /Ironbound|Steadfast/],
  ["classic", "Monk", "Mistweaver", 16, /(Dewbright|Emberlit) Staff/],
  ["retail", "Paladin", "Protection", 11, /Ring/],
  ["retail", "Death Knight", "Blood", 16, /Ironbound/],
  ["retail", "Evoker", "Preservation", 17, /Orb/],
])("in %s a %s of %s is offered for place %i what %s names", async (flavor, className, spec, slot, made) => {
  const names = (await proposals(flavor, className, slot, spec)).map(({ result }) => result.name);
  expect(names).toHaveLength(3);
  for (const name of names) expect(name).toMatch(made);
});

it("of all things only gear is offered", async () => {
  const things = [["Plate", "INVTYPE_HEAD"], ["Cloth", ""], ["Bag", "INVTYPE_BAG"], ["Idols", "INVTYPE_RELIC"]]; // prettier-ignore
  (window.__TALLOWICK_SHELL__ as FakeCore).answers.codex_fetch_json = () => ({
    results: things.map(([subtitle, equipLoc], id) => ({ id, name: subtitle, subtitle, equipLoc })),
  });
  const names = async (flavor: string) =>
    (await findGear(flavor, undefined, "")).map(({ result }) => result.name);
  expect([await names("classic_era"), await names("retail")]).toEqual([["Plate", "Idols"], ["Plate"]]);
});
