import type { EquippedItem } from "../../bridge/armory";
import type { CodexItem, CodexSearchResult } from "../../bridge/codex";
import { expansionOf } from "../../bridge/flavors";
import { webApi } from "../../bridge/web";
import { itemCachePut } from "../codex/entries";
import { itemStatTotals, schools, tenths, type GearTotals, type School, type StatSet } from "../item-stats";
import {
  armorOf,
  canCarryShield,
  canWearIn,
  hasRangedPlace,
  isShot,
  isTwoHanded,
  isWeapon,
  kindOf,
  mainHand,
  offHand,
  placesOf,
  rangedPlace,
  takenOffFor,
  type Gear,
  type Wearer,
} from "../wearing";
import { powerWeight, weightedScore } from "./stats";

// Finds gear for the planner, the best first.

type GearResult = CodexSearchResult & { equipLoc?: string; tooltipLines?: string[] };

/** What an item gives is read once; another weight only adds it up again. */
export interface Candidate {
  result: GearResult;
  totals: GearTotals;
}

/** Many, as the server does not know for whom they are. */
const askedFor = 200;
const shownAtMost = 40;

/** The server knows the places of the first game, where bows and wands had one of their own. */
const placesToAsk = (slot: number | undefined, flavor: string): (number | undefined)[] =>
  slot && [mainHand, offHand].includes(slot) && !hasRangedPlace(flavor)
    ? [mainHand, offHand, rangedPlace]
    : [slot];

export async function findGear(flavor: string, slot: number | undefined, q: string): Promise<Candidate[]> {
  const answers = await Promise.all(
    placesToAsk(slot, flavor).map((place) =>
      webApi.searchCodex<GearResult>({ q, kind: "item", flavor, slot: place, limit: askedFor }),
    ),
  );
  const found = new Map(answers.flat().map((result) => [result.id, result]));
  return [...found.values()].map((result) => ({ result, totals: gearOf(result, flavor) }));
}

// --- What gear is worth to somebody ---

/** From this expansion on a class lives from one attribute, which gives what several gave before. */
const oneAttribute = 4;

/** Armor and cloaks, as other gear tells the truth. */
const changing = [1, 3, 5, 6, 7, 8, 9, 10, 15];

const mainAttributes = ["strength", "agility", "intellect"] as const;
type Attribute = (typeof mainAttributes)[number];

/** Retail's armor has the attribute that its wearer needs, whichever the tooltip showed to somebody else. */
function gearOf(item: Gear & { enchantText?: string }, flavor: string): GearTotals {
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

/** What of an item helps this wearer. */
function usefulOf(
  wearer: Wearer,
  weights: StatSet,
  item: Gear,
  place: number,
  totals: GearTotals,
): GearTotals {
  const { className } = wearer;
  const foreign = schools.filter((school) => !castSchools[className]?.includes(school));
  const ownPower = { Hunter: totals.shotPower, Druid: totals.formPower }[className] ?? 0;
  return {
    ...totals,
    attackPower: totals.attackPower + ownPower,
    spellPower: totals.spellPower - foreign.reduce((sum, school) => sum + totals[school], 0),
    hitPct: isCaster(weights) ? totals.spellHitPct : totals.hitPct,
    damagePerSecond: totals.damagePerSecond * damageShare(wearer, item, place),
  };
}

/** Somebody who looks for gear, with what they wear. */
export interface Seeker extends Wearer {
  weights: StatSet;
  equipment: readonly EquippedItem[];
}

const worth = (seeker: Seeker, item: Gear, place: number, totals: GearTotals): number => {
  const weights = weightsFor(seeker, seeker.weights);
  return weightedScore(weights, usefulOf(seeker, weights, item, place, totals));
};

/** Of what is worn in a place. */
export function worthOfWorn(seeker: Seeker, place: number): number {
  const worn = seeker.equipment.find(({ slot }) => slot === place);
  return worn ? worth(seeker, worn, place, gearOf(worn, seeker.flavor)) : 0;
}

/** Whoever blocks holds a shield, whoever casts a shield or an orb, and the others strike with both hands. */
function isChosen(seeker: Seeker, item: Gear, totals: GearTotals, place: number): boolean {
  if (!canWearIn(seeker, item, place)) return false;
  const attribute = attributeOf(seeker, seeker.weights);
  if (attribute && !totals[attribute] && mainAttributes.some((other) => totals[other])) return false;
  const blocks = isTank(seeker.weights) && canCarryShield(seeker);
  if (place === mainHand) return !(blocks && isTwoHanded(item, seeker.flavor));
  if (place !== offHand) return true;
  if (blocks) return kindOf(item) === "Shield";
  return isWeapon(item) !== isCaster(seeker.weights);
}

export interface Ranked extends Candidate {
  place: number;
  /** Somebody who plays this class would wear it. */
  isFitting: boolean;
  score: number;
  /** Against what is worn now. */
  delta: number;
}

/** Where an item goes that was found for a place, or for any. */
function placeFor(flavor: string, { equipLoc }: Gear, wanted: number): number {
  const own = placesOf(equipLoc, flavor);
  return own.includes(wanted) ? wanted : (own[0] ?? wanted);
}

export interface Search {
  place: number;
  /** Things for other places are found, too. */
  isEverywhere: boolean;
  /** What the item will get. */
  enchantText: string;
  isSorted: boolean;
}

/** What fits comes first, and of that the best. */
export function rankGear(
  candidates: readonly Candidate[],
  seeker: Seeker,
  { place: wanted, isEverywhere, enchantText, isSorted }: Search,
): Ranked[] {
  const enchant = itemStatTotals({ enchantText }, seeker.flavor);
  const ranked = candidates.map(({ result, totals }): Ranked => {
    const place = isEverywhere ? placeFor(seeker.flavor, result, wanted) : wanted;
    const lost = takenOffFor(seeker, result, place, seeker.equipment);
    const gained = worth(seeker, result, place, totals) + worth(seeker, result, place, enchant);
    const score = tenths(gained - (lost ? worthOfWorn(seeker, lost.slot) : 0));
    const delta = tenths(score - worthOfWorn(seeker, place));
    return { result, totals, place, isFitting: isChosen(seeker, result, totals, place), score, delta };
  });
  const byWorth = (one: Ranked, other: Ranked) =>
    other.score - one.score || other.result.level - one.result.level || other.totals.armor - one.totals.armor;
  return ranked
    .sort(
      (one, other) => Number(other.isFitting) - Number(one.isFitting) || (isSorted ? byWorth(one, other) : 0),
    )
    .slice(0, shownAtMost);
}

/** The list may lack the tooltip, on which all numbers rest: the item itself has it. */
export async function itemFor(
  slot: number,
  flavor: string,
  result: GearResult,
  enchantText: string,
): Promise<EquippedItem> {
  const isWhole = (result.tooltipLines ?? []).length > 0;
  const entry = isWhole ? null : await webApi.getCodexItem<CodexItem>(result.id, flavor).catch(() => null);
  const item: EquippedItem = {
    slot,
    itemId: result.id,
    name: result.name,
    quality: result.quality ?? 1,
    itemLevel: result.level ?? 0,
    reqLevel: result.reqLevel ?? 0,
    icon: result.icon ?? "",
    equipLoc: entry?.equipLoc ?? result.equipLoc ?? "",
    typeLabel: result.subtitle ?? "",
    subtypeLabel: "",
    enchantId: 0,
    enchantText: enchantText.trim(),
    tooltipLines: entry?.tooltipLines ?? result.tooltipLines ?? [],
  };
  const { itemId, typeLabel, subtypeLabel, ...facts } = item;
  const { crowdsourced } = result;
  itemCachePut(
    entry ?? { ...facts, id: itemId, flavor, typeLabel, subtypeLabel, crowdsourced, sellCopper: 0 },
  );
  return item;
}

/** What many players put on their gear in the first games; later ones have other enchants. */
export const suggestionsFor = (flavor: string, slot: number): string[] =>
  expansionOf(flavor) < oneAttribute ? (enchantSuggestions[slot] ?? []) : [];

export const enchantSuggestions: Record<number, string[]> = {
  1: ["+100 Health", "+8 Strength", "+8 Agility", "+18 Spell Power & +1% Hit"],
  3: ["+30 Attack Power", "+18 Spell Power", "+33 Healing", "+5 All Resistances"],
  5: ["+4 All Stats", "+100 Health", "+100 Mana"],
  7: ["+100 Health", "+8 Strength", "+18 Spell Power"],
  8: ["Minor Speed", "+7 Agility", "+7 Stamina"],
  9: ["+9 Stamina", "+9 Strength", "+7 Intellect", "+24 Healing"],
  10: ["+15 Agility", "+7 Strength", "+20 Fire Power", "+20 Frost Power", "+20 Shadow Power"],
  15: ["+3 Agility", "+5 All Resistances", "+70 Armor"],
  16: ["Crusader", "+30 Spell Power", "+55 Healing", "+15 Agility", "+25 Agility"],
  17: ["+7 Stamina", "+9 Spirit", "+15 Agility"],
  18: ["+7 Scope Damage", "+3% Hit Scope"],
};
