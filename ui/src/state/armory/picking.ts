import type { EquippedItem } from "../../bridge/armory";
import type { CodexItem, CodexSearchResult } from "../../bridge/codex";
import { webApi } from "../../bridge/web";
import { itemCachePut } from "../codex/entries";
import { itemStatTotals, tenths, type GearTotals, type StatSet } from "../item-stats";
import { weightedScore } from "./stats";

// Finds gear for the planner, the best first.

type GearResult = CodexSearchResult & { equipLoc?: string; tooltipLines?: string[] };

/** What an item gives is read once; another weight only adds it up again. */
export interface Candidate {
  result: GearResult;
  totals: GearTotals;
}

export async function findGear(flavor: string, slot: number | undefined, q: string): Promise<Candidate[]> {
  const wanted = { q, kind: "item", flavor, slot, limit: 40 };
  const found = await webApi.searchCodex<GearResult>(wanted);
  return found.map((result) => ({ result, totals: itemStatTotals(result.tooltipLines) }));
}

const [mainHand, offHand, ranged] = [16, 17, 18];

/** How much of a weapon's damage counts: hunters shoot, druids fight with claws, and the off hand hits half as hard. */
function damageShare(className: string, slot: number): number {
  if (className === "Hunter") return slot === ranged ? 1 : 0;
  if (className === "Druid") return 0;
  return { [mainHand]: 1, [offHand]: 0.5 }[slot] ?? 0;
}

/** What an item is worth to somebody in this place, with the enchant that it has or gets. */
export function scorer(weights: StatSet, className: string, slot: number, enchantText = "") {
  const share = damageShare(className, slot);
  const enchant = weightedScore(weights, itemStatTotals([], enchantText));
  return (totals: GearTotals): number =>
    tenths(weightedScore(weights, { ...totals, damagePerSecond: totals.damagePerSecond * share }) + enchant);
}
type Scorer = ReturnType<typeof scorer>;

export interface Ranked extends Candidate {
  score: number;
  /** Against what is worn now. */
  delta: number;
}

export function rankGear(
  candidates: readonly Candidate[],
  scoreOf: Scorer,
  currentScore: number,
  isSorted: boolean,
): Ranked[] {
  const ranked = candidates.map((candidate) => {
    const score = scoreOf(candidate.totals);
    return { ...candidate, score, delta: tenths(score - currentScore) };
  });
  if (!isSorted) return ranked;
  return ranked.sort(
    (one, other) => other.score - one.score || (other.result.level ?? 0) - (one.result.level ?? 0),
  );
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

/** What many players put on their gear. */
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
