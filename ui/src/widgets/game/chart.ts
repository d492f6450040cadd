// Calculates where the lines and bars of price charts are. These functions draw nothing.

import { formatCopper, formatCopperShort } from "../../format";

export interface PricePoint {
  copper: number;
}

/** The points of a trend line, as SVG text. The line is 92 wide and 24 high. */
export function trendLine(points: readonly PricePoint[]): [x: string, y: string][] {
  const prices = points.map(({ copper }) => copper);
  const lowest = Math.min(...prices);
  const range = Math.max(...prices) - lowest || 1;
  return prices.map((price, index) => [
    ((index / (prices.length - 1)) * 92).toFixed(1),
    (21 - ((price - lowest) / range) * 18).toFixed(1),
  ]);
}

/** The prices of an item on one day. */
export interface CandleBar {
  /** Year, month and day in the form of ISO 8601. */
  day: string;
  open: number;
  high: number;
  low: number;
  close: number;
  /** How many times the price was seen. */
  samples: number;
  qty?: number | null;
}

/** The size of the picture and of the area with the candles. Long prices on the left side make that area smaller. */
export const wideChart = {
  width: 640,
  height: 230,
  left: 62,
  right: 624,
  top: 14,
  bottom: 202,
  priceText: formatCopper,
};
/** A chart for narrow columns. A wide chart would be made smaller there, and its text could not be read. */
export const narrowChart = {
  width: 268,
  height: 180,
  left: 42,
  right: 266,
  top: 8,
  bottom: 156,
  priceText: formatCopperShort,
};
const letterWidth = 6.1;
const gap = 8;

interface CandleChart {
  left: number;
  /** How much of its column a candle fills. */
  columnWidth: number;
  candles: {
    x: number;
    bodyWidth: number;
    high: number;
    low: number;
    bodyTop: number;
    bodyHeight: number;
    rises: boolean;
  }[];
  grid: { y: number; price: string }[];
  /** The first, the middle and the last day, which the chart names. */
  days: { x: number; text: string }[];
}

export function candleChart(bars: readonly CandleBar[], plot = wideChart): CandleChart {
  const height = plot.bottom - plot.top;
  const lowest = Math.min(...bars.map(({ low }) => low));
  const highest = Math.max(...bars.map(({ high }) => high));
  const span = highest - lowest || Math.max(1, Math.round(highest * 0.05));
  const base = Math.max(0, lowest - 0.08 * span);
  const range = highest + 0.08 * span - base || 1;
  const yOf = (copper: number) => plot.bottom - ((copper - base) / range) * height;

  const grid = [0, 0.25, 0.5, 0.75, 1].map((part) => ({
    y: plot.bottom - height * part,
    price: plot.priceText(base + range * part),
  }));
  const longest = Math.max(...grid.map(({ price }) => price.length));
  const left = Math.max(plot.left, gap + letterWidth * longest);

  const columnWidth = (plot.right - left) / Math.max(1, bars.length);
  const xOf = (index: number) => left + columnWidth * (index + 0.5);
  const named = new Set([0, Math.floor(bars.length / 2), bars.length - 1]);
  return {
    left,
    columnWidth,
    candles: bars.map(({ open, high, low, close }, index) => ({
      x: xOf(index),
      bodyWidth: Math.max(3, Math.min(14, 0.62 * columnWidth)),
      high: yOf(high),
      low: yOf(low),
      bodyTop: yOf(Math.max(open, close)),
      bodyHeight: Math.max(2, Math.abs(yOf(close) - yOf(open))),
      rises: close >= open,
    })),
    grid,
    days: [...named].map((index) => ({ x: xOf(index), text: bars[index]!.day.slice(5) })),
  };
}
