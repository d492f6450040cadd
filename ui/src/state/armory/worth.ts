import type { EquippedItem } from "../../bridge/armory";
import { expansionOf } from "../../bridge/flavors";
import { schools, type GearTotals, type School, type StatSet } from "../item-stats";
import { itemStatTotals } from "../tooltip-stats";
import {
  armorOf,
  canCarryShield,
  canWearIn,
  fightsWithPairs,
  isShot,
  isTwoHanded,
  isWeapon,
  kindOf,
  mainHand,
  offHand,
  placesOf,
  type Gear,
  type Wearer,
} from "../wearing";
import { powerWeight, weightedScore } from "./stats";

// What gear is worth to somebody who plays a class, and what such a player would not wear.

/** From this expansion on a class lives from one attribute, which gives what several gave before. */
export const oneAttribute = 4;

/** Armor and cloaks, as other gear tells the truth. */
const changing = [1, 3, 5, 6, 7, 8, 9, 10, 15];

const mainAttributes = ["strength", "agility", "intellect"] as const;
type Attribute = (typeof mainAttributes)[number];

/** Retail's armor has the attribute that its wearer needs, whichever the tooltip showed to somebody else. */
export function gearOf(item: Gear & { enchantText?: string }, flavor: string): GearTotals {
  const totals = itemStatTotals(item, flavor);
  const changes = placesOf(item.equipLoc, flavor).some((place) => changing.includes(place));
  if (flavor !== "retail" || !changes) return totals;
  const attribute = Math.max(totals.strength, totals.agility, totals.intellect);
  return { ...totals, strength: attribute, agility: attribute, intellect: attribute };
}

const isTank = ({ blockPct }: StatSet): boolean => blockPct > 0;
const isCaster = (weights: StatSet): boolean =>
  !isTank(weights) && Math.max(weights.spellPower, weights.healingPower) > powerWeight(weights);

/** The only attribute that helps a class of later games: its gear has no other. */
function attributeOf({ className, flavor }: Wearer, weights: StatSet): Attribute | undefined {
  if (expansionOf(flavor) < oneAttribute) return undefined;
  if (isCaster(weights)) return "intellect";
  return armorOf(className) === "Plate" ? "strength" : "agility";
}

/** Attributes have grown since the first game, and percents have not: so much more is one worth. */
const growth: Record<string, number> = { classic_anniversary: 1.6, classic: 40, retail: 3.5 };
const percents = ["hitPct", "critPct", "spellCritPct", "dodgePct", "parryPct", "blockPct"] as const;

function weightsFor(wearer: Wearer, weights: StatSet): StatSet {
  const grown = { ...weights };
  for (const key of percents) grown[key] *= growth[wearer.flavor] ?? 1;
  const attribute = attributeOf(wearer, weights);
  if (!attribute) return grown;
  const { strength, agility, intellect, spellPower, healingPower } = weights;
  const worth = { strength, agility, intellect: intellect + Math.max(spellPower, healingPower) };
  if (attribute !== "intellect") worth[attribute] = Math.max(strength, agility, 1);
  return { ...grown, strength: 0, agility: 0, intellect: 0, [attribute]: worth[attribute] };
}

/** Whose spells are of which school. */
const castSchools: Record<string, School[]> = {
  Priest: ["Shadow", "Holy"],
  Paladin: ["Holy"],
  Shaman: ["Nature"],
  Mage: ["Fire", "Frost", "Arcane"],
  Warlock: ["Shadow", "Fire"],
  Druid: ["Nature", "Arcane"],
};

/** How much of a weapon's damage counts: hunters shoot, druids fight with claws, and the off hand hits half as hard. */
function damageShare({ className }: Wearer, item: Gear, place: number): number {
  if (className === "Druid") return 0;
  if (className === "Hunter") return isShot(kindOf(item)) ? 1 : 0;
  return { [mainHand]: 1, [offHand]: 0.5 }[place] ?? 0;
}

/** Somebody who looks for gear, with what they wear. */
export interface Seeker extends Wearer {
  weights: StatSet;
  equipment: readonly EquippedItem[];
}

/** What of an item helps this wearer. */
function usefulOf(seeker: Seeker, item: Gear, place: number, totals: GearTotals): GearTotals {
  const { className, weights } = seeker;
  const foreign = schools.filter((school) => !castSchools[className]?.includes(school));
  const ownPower = { Hunter: totals.shotPower, Druid: totals.formPower }[className] ?? 0;
  return {
    ...totals,
    attackPower: totals.attackPower + ownPower,
    spellPower: totals.spellPower - foreign.reduce((sum, school) => sum + totals[school], 0),
    hitPct: isCaster(weights) ? totals.spellHitPct : totals.hitPct,
    damagePerSecond: totals.damagePerSecond * damageShare(seeker, item, place),
  };
}

/** Tanks hold a shield, casters a shield or an orb, and the others strike with both hands. */
function isHeld(seeker: Seeker, item: Gear, place: number): boolean {
  const blocks = isTank(seeker.weights) && canCarryShield(seeker);
  const casts = isCaster(seeker.weights);
  if (place === mainHand) {
    // Shamans gave up their large hammers when they learned to strike with two.
    const hasPair = seeker.className === "Shaman" && !casts && fightsWithPairs(seeker);
    return !((blocks || hasPair) && isTwoHanded(item, seeker.flavor));
  }
  if (place !== offHand) return true;
  return blocks ? kindOf(item) === "Shield" : isWeapon(item) !== casts;
}

/** Everybody has use for these; the rest tells for whom a thing was made. */
const forAll = { stamina: 0, armor: 0, health: 0, mana: 0, damagePerSecond: 0 };

/** Tells what things are worth to somebody in a place, and whether such a player would wear them there. */
export function appraise(seeker: Seeker) {
  const weights = weightsFor(seeker, seeker.weights);
  const attribute = attributeOf(seeker, seeker.weights);
  const worthOf = (item: Gear, place: number, totals: GearTotals): number =>
    weightedScore(weights, usefulOf(seeker, item, place, totals));
  const isMadeFor = (item: Gear, place: number, totals: GearTotals): boolean => {
    if (attribute && !totals[attribute] && mainAttributes.some((other) => totals[other])) return false;
    const rest = { ...totals, ...forAll };
    return Object.values(rest).every((value) => value <= 0) || worthOf(item, place, rest) > 0;
  };
  const worn = new Map(
    seeker.equipment.map((item) => [item.slot, worthOf(item, item.slot, gearOf(item, seeker.flavor))]),
  );
  return {
    worthOf,
    worthOfWorn: (place: number): number => worn.get(place) ?? 0,
    isChosen: (item: Gear, place: number, totals: GearTotals): boolean =>
      canWearIn(seeker, item, place) && isHeld(seeker, item, place) && isMadeFor(item, place, totals),
  };
}
