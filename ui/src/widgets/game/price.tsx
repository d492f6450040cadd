import { useSignal } from "@preact/signals";
import type { CooldownProfit } from "../../bridge/records";
import { ageOfPrice, coinsOf, countLabel, formatDay, formatNumber, signOf } from "../../format";
import { candleChart, narrowChart, trendLine, wideChart, type CandleBar, type PricePoint } from "./chart";
import "./price.css";

export function CopperPrice({ copper, showSign }: { copper: number; showSign?: boolean }) {
  const sign = signOf(copper, showSign);
  return (
    <span class="price-num">
      {sign}
      {coinsOf(copper).map(([coin, text], index) => (
        <>
          {index > 0 && " "}
          <span class={`${coin}-c`}>{text}</span>
        </>
      ))}
    </span>
  );
}

/** A price from the auction house. If it is old, its age stands beside it. */
export const SeenPrice = ({ copper, old }: { copper: number; old: { seenAt: number | null } | null }) => (
  <span>
    <CopperPrice copper={copper} />
    {old && <small class="price-age"> {ageOfPrice(old)}</small>}
  </span>
);

/** Green is cheap and red is dear. All other prices have one colour. */
const signalColors: Record<string, string> = { buy: "#34d399", sell: "#fb7185" };
const plain = "#818cf8";

/** A trend of prices, small enough for a table's row. */
export function Sparkline({ points, signal }: { points: readonly PricePoint[]; signal: string }) {
  if (points.length < 2) return <span class="no-trend">—</span>;
  const line = trendLine(points);
  const [x, y] = line.at(-1)!;
  const color = signalColors[signal] ?? plain;
  return (
    <svg class="sparkline-svg" width="92" height="24" viewBox="0 0 92 24" aria-hidden="true">
      <polyline
        points={line.join(" ")}
        fill="none"
        stroke={color}
        stroke-width="1.6"
        stroke-linecap="round"
        stroke-linejoin="round"
      />
      <circle cx={x} cy={y} r="2.2" fill={color} />
    </svg>
  );
}

function ReadOut({ candle }: { candle: CandleBar }) {
  const { day, open, high, low, close, samples, qty } = candle;
  const prices = { O: open, H: high, L: low, C: close };
  return (
    <div class="candle-read-out">
      <b>{formatDay(day)}</b>
      {Object.entries(prices).map(([name, copper]) => (
        <span key={name}>
          {name}: <CopperPrice copper={copper} />
        </span>
      ))}
      <span class="candle-samples">
        {countLabel(samples, "sample")}
        {typeof qty === "number" && ` • ${formatNumber(qty)} posted`}
      </span>
    </div>
  );
}

/** A chart with an item's price of each day. */
export function PriceCandles({ candles, isNarrow }: { candles: readonly CandleBar[]; isNarrow?: boolean }) {
  const hovered = useSignal<number | null>(null);
  if (candles.length === 0) {
    return <p class="no-candles">No candlestick history available yet for this item.</p>;
  }
  const plot = isNarrow ? narrowChart : wideChart;
  const chart = candleChart(candles, plot);
  const shown = candles[hovered.value ?? -1] ?? candles.at(-1)!;
  return (
    <div class={`price-candles ${isNarrow ? "narrow" : ""}`} onMouseLeave={() => (hovered.value = null)}>
      <ReadOut candle={shown} />
      <svg viewBox={`0 0 ${plot.width} ${plot.height}`} role="img" aria-label="Daily prices">
        {chart.grid.map(({ y, price }) => (
          <g key={y}>
            <line x1={chart.left} x2={plot.right} y1={y} y2={y} stroke="#fff" stroke-opacity="0.06" />
            <text x={chart.left - 8} y={y + 3.5} text-anchor="end">
              {price}
            </text>
          </g>
        ))}
        {chart.days.map(({ x, text }) => (
          <text key={x} x={x} y={plot.height - 8} text-anchor="middle">
            {text}
          </text>
        ))}
        {chart.candles.map(({ x, bodyWidth, high, low, bodyTop, bodyHeight, rises }, index) => {
          const isHovered = hovered.value === index;
          const bodyEnd = bodyTop + bodyHeight;
          return (
            <g key={candles[index]!.day} onMouseEnter={() => (hovered.value = index)}>
              {/* An invisible area, so that the pointer can rest anywhere in the day's column. */}
              <rect
                x={x - chart.columnWidth / 2}
                y={plot.top}
                width={chart.columnWidth}
                height={plot.bottom - plot.top}
                fill={isHovered ? "#6366f117" : "transparent"}
              />
              <path
                d={`M${x} ${high}V${bodyTop}M${x} ${bodyEnd}V${Math.max(low, bodyEnd)}`}
                stroke={plain}
                stroke-width="1.5"
              />
              <rect
                x={x - bodyWidth / 2}
                y={bodyTop}
                width={bodyWidth}
                height={bodyHeight}
                rx="1.5"
                fill={rises ? "none" : plain}
                stroke={plain}
                stroke-width="1.2"
              />
            </g>
          );
        })}
      </svg>
    </div>
  );
}

/** Explains the candles. They have one colour, because not everybody can tell red from green. */
export const CandleLegend = () => (
  <small>Hollow = price rose • Filled = price fell • Thin lines = daily high & low</small>
);

/**
 * The profit of a crafting cooldown. It is found by the English name, which must match completely: "Primal Mooncloth"
 * is not "Mooncloth".
 */
export const findCooldownProfit = (
  name: string,
  profits: readonly CooldownProfit[] | null | undefined,
): CooldownProfit | undefined => profits?.find(({ matchKey }) => matchKey === name.toLowerCase());
