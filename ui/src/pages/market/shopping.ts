import type { MarketTrendItem } from "../../bridge/records";
import type { RaidPreset } from "../../state/market/raid-shopping";

export interface ShoppingRow {
  itemId: number;
  name: string;
  quantity: number;
  unit: number;
  subtotal: number;
  /** Null if the item is not for sale. */
  trend: MarketTrendItem | null;
  isDip: boolean;
}

/** The cost of a preset. The quantities that the player has changed are stored by preset and item. */
export const shoppingRows = (
  { id, items }: RaidPreset,
  quantities: Readonly<Record<string, number>>,
  trends: readonly MarketTrendItem[],
): ShoppingRow[] =>
  items.map(({ itemId, name, quantity: usual }) => {
    const trend = trends.find((item) => item.itemId === itemId) ?? null;
    const quantity = quantities[`${id}:${itemId}`] ?? usual;
    const unit = trend?.currentCopper ?? 0;
    const isDip = quantity > 0 && trend !== null && trend.signal !== "" && trend.pctVsAvg <= -10;
    return { itemId, name, quantity, unit, subtotal: unit * quantity, trend, isDip };
  });
