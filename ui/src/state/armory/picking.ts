import type { EquippedItem } from "../../bridge/armory";
import type { CodexItem, CodexSearchResult } from "../../bridge/codex";
import { webApi } from "../../bridge/web";
import { itemCachePut } from "../codex/entries";
import { tenths, type GearTotals } from "../item-stats";
import { gemsFor, itemStatTotals, socketsOf } from "../tooltip-stats";
import { hasRangedPlace, mainHand, offHand, placesOf, rangedPlace, takenOffFor, type Gear } from "../wearing";
import { enchantOf } from "./enchants";
import { appraise, gearOf, type Seeker } from "./worth";

// Finds gear for the planner and sorts it, the best first.

type GearResult = CodexSearchResult & { equipLoc?: string; tooltipLines?: string[] };

/** Each item's tooltip is read only once. If the weights change, only the sum is calculated again. */
export interface Candidate {
  result: GearResult;
  /** The statistics of the item alone, without gems and enchant. */
  totals: GearTotals;
  sockets: number;
}

export function candidateOf(result: GearResult, flavor: string): Candidate {
  const { own, count } = socketsOf(result, flavor);
  return { result, totals: gearOf({ ...result, tooltipLines: own }, flavor), sockets: count };
}

/** More items than are shown. The server does not know the player's class, so many of its results do not fit. */
const askedFor = 100;
const shownAtMost = 40;

/** The server uses the slots of the first game, which had a separate one for bows and wands. */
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
  const isGear = ({ equipLoc }: Gear) => equipLoc === undefined || placesOf(equipLoc, flavor).length > 0;
  return [...found.values()].filter(isGear).map((result) => candidateOf(result, flavor));
}

export interface Ranked extends Candidate {
  place: number;
  /** Whether somebody who plays this class would wear the item. */
  isFitting: boolean;
  score: number;
  /** The difference to the item that is worn now. */
  delta: number;
}

/** The slot for an item that was found. `wanted` is the slot of the search; it may be empty. */
function placeFor(flavor: string, { equipLoc }: Gear, wanted: number): number {
  const own = placesOf(equipLoc, flavor);
  return own.includes(wanted) ? wanted : (own[0] ?? wanted);
}

/** Most rings and trinkets can only be worn once. */
const isTaken = ({ equipment }: Seeker, { id, tooltipLines }: GearResult, place: number): boolean =>
  equipment.some(({ itemId, slot }) => itemId === id && slot !== place) &&
  (tooltipLines ?? []).some((line) => line.startsWith("Unique"));

export interface Search {
  place: number;
  /** The search also finds items for other slots. */
  isEverywhere: boolean;
  /** The gems and the enchant that the item will get. */
  enchantText: string;
  isSorted: boolean;
}

/**
 * Sorts the items: first those that fit the class, and of these the best. Each is rated with the gems and the enchant
 * that are worn at this place now.
 */
export function rankGear(
  candidates: readonly Candidate[],
  seeker: Seeker,
  { place: wanted, isEverywhere, enchantText, isSorted }: Search,
): Ranked[] {
  const { gems } = socketsOf(seeker.equipment.find(({ slot }) => slot === wanted) ?? {}, seeker.flavor);
  const extras = (sockets: number) =>
    itemStatTotals({ tooltipLines: gemsFor(sockets, gems), enchantText }, seeker.flavor);
  const { worthOf, worthOfWorn, isChosen } = appraise(seeker);
  const free = candidates.filter(({ result }) => !isTaken(seeker, result, wanted));
  const ranked = free.map(({ result, totals, sockets }): Ranked => {
    const place = isEverywhere ? placeFor(seeker.flavor, result, wanted) : wanted;
    const lost = takenOffFor(seeker, result, place, seeker.equipment);
    const gained = worthOf(result, place, totals) + worthOf(result, place, extras(sockets));
    const score = tenths(gained - (lost ? worthOfWorn(lost.slot) : 0));
    const delta = tenths(score - worthOfWorn(place));
    return { result, totals, sockets, place, isFitting: isChosen(result, place, totals), score, delta };
  });
  const byWorth = (one: Ranked, other: Ranked) =>
    other.score - one.score || other.result.level - one.result.level || other.totals.armor - one.totals.armor;
  return ranked
    .sort(
      (one, other) => Number(other.isFitting) - Number(one.isFitting) || (isSorted ? byWorth(one, other) : 0),
    )
    .slice(0, shownAtMost);
}

/** A list may not have the tooltip, from which all numbers are read. Then the item itself is loaded. */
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
    ...enchantOf(enchantText, flavor),
    tooltipLines: entry?.tooltipLines ?? result.tooltipLines ?? [],
  };
  const { itemId, typeLabel, subtypeLabel, ...facts } = item;
  const { crowdsourced } = result;
  itemCachePut(
    entry ?? { ...facts, id: itemId, flavor, typeLabel, subtypeLabel, crowdsourced, sellCopper: 0 },
  );
  return item;
}
