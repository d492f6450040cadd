import type { LootEntry } from "../../bridge/codex";
import { priceOf } from "../../state/market/price-of";
import { byWords } from "../../words";

export const lootSorts = [
  ["drop", "Drop %"],
  ["value", "AH Value"],
  ["quality", "Quality"],
  ["name", "Name"],
] as const;
export type LootSort = (typeof lootSorts)[number][0];

const pctOf = ({ dropPct }: LootEntry): number => dropPct ?? -1;
/** An item's value: its price on the player's own market, else what a vendor pays. */
const valueOf = ({ itemId, marketCopper, sellCopper }: LootEntry): number =>
  priceOf(itemId, marketCopper) || sellCopper || 0;

const orders: Record<LootSort, (one: LootEntry, other: LootEntry) => number> = {
  drop: (one, other) => pctOf(other) - pctOf(one) || other.dropCount - one.dropCount,
  value: (one, other) => valueOf(other) - valueOf(one),
  quality: (one, other) => other.quality - one.quality || pctOf(other) - pctOf(one),
  name: (one, other) => byWords(one.itemName, other.itemName),
};

export const sortLoot = (loot: readonly LootEntry[], by: LootSort): LootEntry[] => [...loot].sort(orders[by]);

/**
 * How often something dropped, and in how many tries. For quest items, only the tries of players with the quest count.
 */
export function dropSamples(drop: LootCounts): [count: number, tries: number] {
  const { dropCount, killSamples, isQuestOnly, questDropCount, questKillSamples = 0 } = drop;
  return isQuestOnly && questKillSamples > 0
    ? [questDropCount || dropCount, questKillSamples]
    : [dropCount, killSamples];
}
type LootCounts = Pick<
  LootEntry,
  "dropCount" | "killSamples" | "isQuestOnly" | "questDropCount" | "questKillSamples"
>;

export const outOf = ([count, tries]: [count: number, tries: number]): string =>
  tries > 0 ? `${count}/${tries}` : "";
