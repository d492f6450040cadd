import type { EquippedItem } from "../../bridge/armory";
import { gameOf, inGame, type ByGame } from "../../bridge/flavors";
import { ownPower, schools, statKeys, type GearTotals, type School, type StatSet } from "../item-stats";
import { itemStatTotals } from "../tooltip-stats";
import {
  armorOf,
  canCarryShield,
  canWearIn,
  fightsWithPairs,
  isTwoHanded,
  isWeapon,
  kindOf,
  mainHand,
  offHand,
  suitsItsWearer,
  withAttribute,
  type Gear,
  type Wearer,
} from "../wearing";
import { powerWeight, weightedScore } from "./stats";
import { damageShare, skillGain, type Worn } from "./weapons";

// Calculates how much gear is worth to somebody who plays a class, and whether such a player would wear it.

/** Whether each class needs only one main attribute, which does what several attributes do in the other games. */
const hasOneAttribute: ByGame<boolean> = {
  era: false,
  forever: false,
  burning_crusade: false,
  mists: true,
  retail: true,
};

const mainAttributes = ["strength", "agility", "intellect"] as const;
type Attribute = (typeof mainAttributes)[number];

/** The item's statistics. If its main attribute changes with the wearer, all possible attributes are included. */
export function gearOf(item: Gear & { enchantText?: string }, flavor: string): GearTotals {
  const totals = itemStatTotals(item, flavor);
  if (!suitsItsWearer(item, flavor)) return totals;
  const attribute = Math.max(totals.strength, totals.agility, totals.intellect);
  return { ...totals, strength: attribute, agility: attribute, intellect: attribute };
}

const isTank = ({ blockPct }: StatSet): boolean => blockPct > 0;
const isCaster = (weights: StatSet): boolean =>
  !isTank(weights) && Math.max(weights.spellPower, weights.healingPower) > powerWeight(weights);

/** The word for the role in the tables of enchants. */
export function roleOf(className: string, weights: StatSet): string {
  if (isTank(weights)) return "tank";
  if (isCaster(weights)) return weights.healingPower > weights.spellPower ? "healer" : "caster";
  return className === "Hunter" ? "ranged" : "melee";
}

/** The one main attribute that helps a class in later games. Gear for the class has no other. */
function attributeOf({ className, flavor }: Wearer, weights: StatSet): Attribute | undefined {
  if (!inGame(hasOneAttribute, flavor)) return undefined;
  if (isCaster(weights)) return "intellect";
  return armorOf(className) === "Plate" ? "strength" : "agility";
}

/** The item with the main attribute that this wearer would get. */
export const toldTo = <Item extends Gear>(wearer: Wearer, weights: StatSet, item: Item): Item => {
  const own = attributeOf(wearer, weights);
  return withAttribute(item, statKeys.find(([key]) => key === own)?.[1], wearer.flavor);
};

/** Whether the item has a main attribute, but not the one of this class. */
export function isForOthers(wearer: Wearer, weights: StatSet, totals: GearTotals): boolean {
  const attribute = attributeOf(wearer, weights);
  return attribute !== undefined && !totals[attribute] && mainAttributes.some((other) => totals[other]);
}

/**
 * In later games attributes have larger numbers, while percentages stayed the same. So a percentage is worth this many
 * times more.
 */
const growth: ByGame<number> = {
  era: 1,
  forever: 1,
  burning_crusade: 1.6,
  mists: 40,
  retail: 3.5,
};
const percents = statKeys.map(([key]) => key).filter((key) => key.endsWith("Pct"));

function weightsFor(wearer: Wearer, weights: StatSet): StatSet {
  const grown = { ...weights };
  for (const key of percents) grown[key] *= inGame(growth, wearer.flavor) ?? 1;
  const attribute = attributeOf(wearer, weights);
  if (!attribute) return grown;
  const { strength, agility, intellect, spellPower, healingPower } = weights;
  const worth = { strength, agility, intellect: intellect + Math.max(spellPower, healingPower) };
  if (attribute !== "intellect") worth[attribute] = Math.max(strength, agility, 1);
  return { ...grown, strength: 0, agility: 0, intellect: 0, [attribute]: worth[attribute] };
}

/** The school of magic that a class or specialization uses. */
const castSchools: Record<string, School[]> = {
  Priest: ["Shadow", "Holy"],
  Paladin: ["Holy"],
  Shaman: ["Nature"],
  Mage: ["Fire", "Frost", "Arcane"],
  Warlock: ["Shadow", "Fire"],
  Druid: ["Nature", "Arcane"],
};

/** A player who looks for gear, with the gear that is worn now. */
export interface Seeker extends Wearer {
  weights: StatSet;
  equipment: readonly EquippedItem[];
}

/** Five additional points of armor help as much as one point of attack power. */
const powerOfIgnored = 0.2;
/** A relic improves only one spell or attack. It is counted as this share of all. */
const shareOfOne = 0.5;

/** The part of an item that helps this wearer. */
function usefulOf(
  seeker: Seeker,
  worn: readonly Worn[],
  item: Gear,
  place: number,
  totals: GearTotals,
): GearTotals {
  const { className, weights, flavor } = seeker;
  const casts = isCaster(weights);
  const others = worn.filter((one) => one.item.slot !== place);
  const foreignPower = schools
    .filter((school) => !castSchools[className]?.includes(school))
    .reduce((sum, school) => sum + totals[school], 0);
  const strikes = totals.ignoredArmor * powerOfIgnored + totals.oneStrike * shareOfOne;
  return {
    ...totals,
    attackPower: totals.attackPower + ownPower(className, totals) + strikes,
    spellPower: totals.spellPower - foreignPower + totals.oneDamage * shareOfOne,
    healingPower: totals.healingPower + totals.oneHealing * shareOfOne,
    hitPct: casts ? totals.spellHitPct : totals.hitPct,
    expertisePct: casts && gameOf(flavor) !== "mists" ? 0 : totals.expertisePct, // there it also helps spells to hit
    damagePerSecond: totals.damagePerSecond * damageShare(seeker, item, place),
    weaponSkill: skillGain(seeker, others, { item: { ...item, slot: place }, totals }),
  };
}

/** Tanks carry a shield, casters a shield or an orb. All others fight with a weapon in each hand, if they can. */
function isHeld(seeker: Seeker, item: Gear, place: number): boolean {
  const blocks = isTank(seeker.weights) && canCarryShield(seeker);
  const casts = isCaster(seeker.weights);
  if (place === mainHand) {
    // Shamans stopped using large hammers when they could fight with two weapons.
    const hasPair = seeker.className === "Shaman" && !casts && fightsWithPairs(seeker);
    return !((blocks || hasPair) && isTwoHanded(item, seeker.flavor));
  }
  if (place !== offHand) return true;
  const hasShield = blocks || (!casts && !fightsWithPairs(seeker));
  return hasShield ? kindOf(item) === "Shield" : isWeapon(item) !== casts;
}

/** Statistics that help every class. Only the other ones tell which classes an item was made for. */
const forAll = { stamina: 0, armor: 0, health: 0, mana: 0, damagePerSecond: 0 };

/** Returns functions that rate items for a player and a slot, and tell whether such a player would wear them. */
export function appraise(seeker: Seeker) {
  const weights = weightsFor(seeker, seeker.weights);
  const worn = seeker.equipment.map((item) => ({ item, totals: gearOf(item, seeker.flavor) }));
  const worthOf = (item: Gear, place: number, totals: GearTotals): number =>
    weightedScore(weights, usefulOf(seeker, worn, item, place, totals));
  const isMadeFor = (item: Gear, place: number, totals: GearTotals): boolean => {
    if (isForOthers(seeker, seeker.weights, totals)) return false;
    const rest = { ...totals, ...forAll };
    return Object.values(rest).every((value) => value <= 0) || worthOf(item, place, rest) > 0;
  };
  const worths = new Map(worn.map(({ item, totals }) => [item.slot, worthOf(item, item.slot, totals)]));
  return {
    worthOf,
    worthOfWorn: (place: number): number => worths.get(place) ?? 0,
    isChosen: (item: Gear, place: number, totals: GearTotals): boolean =>
      canWearIn(seeker, item, place) && isHeld(seeker, item, place) && isMadeFor(item, place, totals),
  };
}
