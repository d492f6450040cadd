import type { DayPrices, ItemMarket } from "../../bridge/codex";
import type { CandleBar } from "../../widgets/game/chart";

/** The last days of an item's prices. A day opens with what the one before closed with. */
export function candleBars(
  { candles = [], qty }: Pick<ItemMarket, "candles" | "qty">,
  days: number,
): CandleBar[] {
  const first = Math.max(0, candles.length - days);
  return candles.slice(first).map(([day, low, high, close]: DayPrices, index, shown) => ({
    day,
    low,
    high,
    close,
    open: shown[index - 1]?.[3] ?? close,
    samples: 1,
    qty: index === shown.length - 1 ? qty : undefined,
  }));
}

export const priceRange = (
  { lowCopper, highCopper }: Pick<ItemMarket, "lowCopper" | "highCopper">,
  bars: readonly CandleBar[],
): [low: number, high: number] =>
  bars.length === 0
    ? [lowCopper, highCopper]
    : [Math.min(...bars.map(({ low }) => low)), Math.max(...bars.map(({ high }) => high))];
