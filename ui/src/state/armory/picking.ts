import type { EquippedItem } from "../../bridge/armory";
import type { CodexItem, CodexSearchResult } from "../../bridge/codex";
import { webApi } from "../../bridge/web";
import { itemCachePut } from "../codex/entries";
import { tenths, type GearTotals } from "../item-stats";
import { gemsFor, itemStatTotals, socketsOf } from "../tooltip-stats";
import { hasRangedPlace, mainHand, offHand, placesOf, rangedPlace, takenOffFor, type Gear } from "../wearing";
import { enchantOf } from "./enchants";
import { appraise, gearOf, type Seeker } from "./worth";

// Finds gear for the planner, the best first.

type GearResult = CodexSearchResult & { equipLoc?: string; tooltipLines?: string[] };

/** What an item gives is read once; another weight only adds it up again. */
export interface Candidate {
  result: GearResult;
  /** Of the item by itself. */
  totals: GearTotals;
  sockets: number;
}

export function candidateOf(result: GearResult, flavor: string): Candidate {
  const { own, count } = socketsOf(result, flavor);
  return { result, totals: gearOf({ ...result, tooltipLines: own }, flavor), sockets: count };
}

/** More than are shown: the server does not know who looks, so that much of its answer does not fit. */
const askedFor = 100;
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
  const isGear = ({ equipLoc }: Gear) => equipLoc === undefined || placesOf(equipLoc, flavor).length > 0;
  return [...found.values()].filter(isGear).map((result) => candidateOf(result, flavor));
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

/** Most rings and trinkets can be worn only once. */
const isTaken = ({ equipment }: Seeker, { id, tooltipLines }: GearResult, place: number): boolean =>
  equipment.some(({ itemId, slot }) => itemId === id && slot !== place) &&
  (tooltipLines ?? []).some((line) => line.startsWith("Unique"));

export interface Search {
  place: number;
  /** Things for other places are found, too. */
  isEverywhere: boolean;
  /** What the item will get. */
  enchantText: string;
  isSorted: boolean;
}

/** What fits comes first, and of that the best, each with the gems and the enchant of what is worn there. */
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
