import { beforeEach, expect, it } from "vitest";
// @ts-expect-error: the stand-in of our server is plain JavaScript
import { gearOf, placesFor, rowOfItem } from "../../tests/services/codex_gear.mjs";
import { classesFor, gearSlots, maxLevelFor } from "../src/state/armory/gear";
import { candidateOf, findGear, rankGear, type Candidate, type Ranked } from "../src/state/armory/picking";
import { firstPresetFor, weightPresetsFor } from "../src/state/armory/weights";
import {
  hasRangedPlace,
  kindOf,
  mainHand,
  placesOf,
  rangedPlace,
  shirtAndTabard,
} from "../src/state/wearing";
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
 * Some games have other rules: rogues can use axes, and bows are worn in the main hand, without a second weapon beside
 * them.
 */
const changed: Record<string, { games: string[]; hands: Choice["hands"] }> = {
  Rogue: {
    games: ["forever", "classic", "retail"],
    hands: ["Sword Axe Dagger", "Sword Axe Dagger", "Bow Gun Crossbow"],
  },
  Hunter: { games: ["classic", "retail"], hands: ["Bow Gun Crossbow", ""] },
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
  const other = changed[className];
  const inHands = other?.games.includes(flavor) ? other.hands : hands;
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

/** The preset, what the pieces are, the good piece's statistics, and those of a plain one with the same level and armor. */
const pieces: [preset: string, where: string, kind: string, good: string[], plain: string[]][] = [
  ["warrior_fury", "HEAD", "Plate", ["+18 Strength", "Equip: Increases your critical strike by 28.", "Equip: Increases your hit by 20."], ["+19 Strength", "+19 Stamina"]],
  ["warrior_fury", "HAND", "Plate", ["+14 Strength", "Equip: Reduces chance to be Dodged or Parried by 2.0%."], ["+17 Strength", "+17 Stamina"]],
  ["warrior_prot", "LEGS", "Plate", ["+24 Stamina", "Equip: Increases defense skill by 9.", "Equip: Increases your dodge by 12."], ["+24 Strength", "+24 Stamina"]],
  ["paladin_holy", "CHEST", "Plate", ["+14 Intellect", "Equip: Increases healing done by magical spells and effects by up to 44.", "Equip: Restores 6 mana per 5 sec."], ["+24 Intellect", "+24 Stamina"]],
  ["paladin_ret", "WAIST", "Plate", ["+15 Strength", "Equip: Improves your chance to get a critical strike by 1%."], ["+16 Strength", "+16 Stamina"]],
  ["hunter_dps", "CHEST", "Mail", ["+20 Agility", "Equip: Increases ranged attack power by 40.", "Equip: Increases your hit by 10."], ["+23 Agility", "+23 Stamina"]],
  ["hunter_dps", "FINGER", "", ["+8 Agility", "+20 Attack Power"], ["+8 Agility", "+30 Attack Power against Beasts."]],
  ["rogue_dps", "WEAPON", "One-Handed Axes", ["(48.0 damage per second)", "Equip: Increases your critical strike by 14."], ["(48.0 damage per second)", "+7 Agility"]],
  ["rogue_dps", "CLOAK", "", ["+10 Agility", "Equip: Increases your attack speed and casting speed by 1.0%."], ["+13 Agility", "+13 Stamina"]],
  ["priest_holy", "HEAD", "Cloth", ["+15 Intellect", "Equip: Increases healing done by magical spells and effects by up to 51."], ["+20 Intellect", "+20 Spirit"]],
  ["priest_shadow", "FINGER", "", ["Equip: Increases spell power by 21.", "Equip: Increases your hit by 10."], ["+14 Intellect", "+14 Stamina"]],
  ["shaman_ele", "HAND", "Mail", ["Equip: Increases spell power by 26.", "Equip: Increases your critical strike by 14."], ["+17 Intellect", "+17 Stamina"]],
  ["shaman_enh", "2HWEAPON", "Two-Handed Axes", ["(70.0 damage per second)", "+20 Strength", "Equip: Increases your hit by 10."], ["(70.0 damage per second)", "+20 Strength", "+20 Stamina"]],
  ["mage_dps", "FINGER", "", ["Equip: Improves your chance to hit by 2%."], ["Equip: Reduces chance to be Dodged or Parried by 2.0%.", "+13 Spirit"]],
  ["warlock_dps", "TRINKET", "", ["Equip: Increases your attack speed and casting speed by 2.0%."], ["+12 Intellect", "+12 Stamina"]],
  ["druid_feral", "2HWEAPON", "Two-Handed Maces", ["(42.0 damage per second)", "Equip: Increases attack power by 140 in Cat, Bear, Dire Bear, and Moonkin forms only."], ["(62.0 damage per second)", "+20 Strength"]],
  ["druid_balance", "FEET", "Leather", ["+10 Intellect", "Equip: Increases your critical strike by 28."], ["+15 Intellect", "+15 Spirit"]],
]; // prettier-ignore

it.each(pieces)(
  "on WoW Forever good gear comes before plain gear: %s, %s",
  (id, where, subtitle, good, plain) => {
    const { className, weights } = weightPresetsFor(id.split("_")[0]!).find((preset) => preset.id === id)!;
    const equipLoc = `INVTYPE_${where}`;
    const candidates = [plain, good].map((tooltipLines, at) =>
      candidateOf({ id: at, level: 60, equipLoc, subtitle, tooltipLines } as never, "forever"),
    );
    const [place] = placesOf(equipLoc, "forever");
    const seeker = { className, flavor: "forever", level: 60, weights, equipment: [] };
    const search = { place: place!, isEverywhere: false, enchantText: "", isSorted: true };
    const [first] = rankGear(candidates, seeker, search);
    expect([first!.result.id, first!.isFitting]).toEqual([1, true]);
  },
);

it("of all things only gear is offered", async () => {
  const things = [["Plate", "INVTYPE_HEAD"], ["Cloth", ""], ["Bag", "INVTYPE_BAG"], ["Idols", "INVTYPE_RELIC"]]; // prettier-ignore
  (window.__TALLOWICK_SHELL__ as FakeCore).answers.codex_fetch_json = () => ({
    results: things.map(([subtitle, equipLoc], id) => ({ id, name: subtitle, subtitle, equipLoc })),
  });
  const names = async (flavor: string) =>
    (await findGear(flavor, undefined, "")).map(({ result }) => result.name);
  expect([await names("classic_era"), await names("retail")]).toEqual([["Plate", "Idols"], ["Plate"]]);
});
