import type { EquippedItem } from "../../bridge/armory";
import { expansionOf, inGame, type ByGame } from "../../bridge/flavors";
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

// What gear is worth to somebody who plays a class, and what such a player would not wear.

/** From this expansion on a class lives from one attribute, which gives what several gave before. */
const oneAttribute = 4;

const mainAttributes = ["strength", "agility", "intellect"] as const;
type Attribute = (typeof mainAttributes)[number];

/** With each attribute that its wearer may need. */
export function gearOf(item: Gear & { enchantText?: string }, flavor: string): GearTotals {
  const totals = itemStatTotals(item, flavor);
  if (!suitsItsWearer(item, flavor)) return totals;
  const attribute = Math.max(totals.strength, totals.agility, totals.intellect);
  return { ...totals, strength: attribute, agility: attribute, intellect: attribute };
}

const isTank = ({ blockPct }: StatSet): boolean => blockPct > 0;
const isCaster = (weights: StatSet): boolean =>
  !isTank(weights) && Math.max(weights.spellPower, weights.healingPower) > powerWeight(weights);

/** As the tables of enchants call it. */
export function roleOf(className: string, weights: StatSet): string {
  if (isTank(weights)) return "tank";
  if (isCaster(weights)) return weights.healingPower > weights.spellPower ? "healer" : "caster";
  return className === "Hunter" ? "ranged" : "melee";
}

/** The only attribute that helps a class of later games: its gear has no other. */
function attributeOf({ className, flavor }: Wearer, weights: StatSet): Attribute | undefined {
  if (expansionOf(flavor) < oneAttribute) return undefined;
  if (isCaster(weights)) return "intellect";
  return armorOf(className) === "Plate" ? "strength" : "agility";
}

/** An item as its tooltip reads for this wearer. */
export const toldTo = <Item extends Gear>(wearer: Wearer, weights: StatSet, item: Item): Item => {
  const own = attributeOf(wearer, weights);
  return withAttribute(item, statKeys.find(([key]) => key === own)?.[1], wearer.flavor);
};

/** The item has the attribute of other classes, and not of this one. */
export function isForOthers(wearer: Wearer, weights: StatSet, totals: GearTotals): boolean {
  const attribute = attributeOf(wearer, weights);
  return attribute !== undefined && !totals[attribute] && mainAttributes.some((other) => totals[other]);
}

/** Attributes have grown since the first game, and percents have not: so much more is one worth. */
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

/** Whose spells are of which school. */
const castSchools: Record<string, School[]> = {
  Priest: ["Shadow", "Holy"],
  Paladin: ["Holy"],
  Shaman: ["Nature"],
  Mage: ["Fire", "Frost", "Arcane"],
  Warlock: ["Shadow", "Fire"],
  Druid: ["Nature", "Arcane"],
};

/** Somebody who looks for gear, with what they wear. */
export interface Seeker extends Wearer {
  weights: StatSet;
  equipment: readonly EquippedItem[];
}

/** Five points of armor less help as much as one of attack power. */
const powerOfIgnored = 0.2;
/** How much of the casting or striking is the one that a relic helps. */
const shareOfOne = 0.5;

/** What of an item helps this wearer. */
function usefulOf(
  seeker: Seeker,
  worn: readonly Worn[],
  item: Gear,
  place: number,
  totals: GearTotals,
): GearTotals {
  const { className, weights } = seeker;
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
    hitPct: isCaster(weights) ? totals.spellHitPct : totals.hitPct,
    damagePerSecond: totals.damagePerSecond * damageShare(seeker, item, place),
    weaponSkill: skillGain(seeker, others, { item: { ...item, slot: place }, totals }),
  };
}

/** Tanks hold a shield, casters a shield or an orb, and the others strike with both hands, if they have learned it. */
function isHeld(seeker: Seeker, item: Gear, place: number): boolean {
  const blocks = isTank(seeker.weights) && canCarryShield(seeker);
  const casts = isCaster(seeker.weights);
  if (place === mainHand) {
    // Shamans gave up their large hammers when they learned to strike with two.
    const hasPair = seeker.className === "Shaman" && !casts && fightsWithPairs(seeker);
    return !((blocks || hasPair) && isTwoHanded(item, seeker.flavor));
  }
  if (place !== offHand) return true;
  const hasShield = blocks || (!casts && !fightsWithPairs(seeker));
  return hasShield ? kindOf(item) === "Shield" : isWeapon(item) !== casts;
}

/** Everybody has use for these; the rest tells for whom a thing was made. */
const forAll = { stamina: 0, armor: 0, health: 0, mana: 0, damagePerSecond: 0 };

/** Tells what things are worth to somebody in a place, and whether such a player would wear them there. */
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
