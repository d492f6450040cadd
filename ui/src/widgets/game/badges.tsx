import type { CooldownProfit } from "../../bridge/records";
import { ageOfPrice, countLabel, formatCopper } from "../../format";
import { parseColor } from "./colors";
import "./game.css";

/** A player's rank among all others, from 0 to 100. */
export function ParseBadge({ pct }: { pct: number }) {
  const percentile = Math.min(100, Math.max(0, Math.round(pct)));
  const color = parseColor(percentile);
  return (
    <span class="tw-parse-badge" style={{ color, borderColor: `${color}55`, background: `${color}18` }}>
      {percentile}
    </span>
  );
}

const ofNoSide = ["", "Both", "Hostile"];

export function FactionChip({ faction = "" }: { faction?: string }) {
  if (ofNoSide.includes(faction)) return null;
  const side = ["horde", "alliance"].find((name) => faction.toLowerCase().includes(name)) ?? "neutral";
  return <span class={`tw-codex-chip ${side}`}>{faction}</span>;
}

/** Advice whether to buy or to sell an item now. */
export const SignalPill = ({ signal }: { signal: string }) => (
  <span class={`signal-pill ${signal}`}>{signal}</span>
);

interface ProfitPillProps {
  copper: number;
  title?: string;
  /** Text after the amount. */
  children?: string;
}

export const ProfitPill = ({ copper, children = "", title }: ProfitPillProps) => (
  <span class={`profit-pill ${copper < 0 ? "neg" : "pos"}`} title={title}>
    {formatCopper(copper, true)}
    {children}
  </span>
);

/** The age of each price in a profit that is too old to rely on. */
export const OldPrices = ({ of: { oldPrices } }: { of: Pick<CooldownProfit, "oldPrices"> }) =>
  oldPrices.length > 0 ? (
    <small>
      Old prices: {oldPrices.map((price) => `${price.name} seen ${ageOfPrice(price)}`).join(", ")}
    </small>
  ) : null;

/** The age of the oldest price in a sum, if it is too old to rely on. */
export function OldPricesInSum({ of: prices }: { of: readonly { seenAt: number | null; isOld: boolean }[] }) {
  const old = prices.filter(({ isOld }) => isOld);
  const [oldest] = old.sort((one, other) => (one.seenAt ?? 0) - (other.seenAt ?? 0));
  return oldest ? (
    <span class="pill warn">
      With {countLabel(old.length, "old price")}, {old.length > 1 && "the oldest "}
      seen {ageOfPrice(oldest)}
    </span>
  ) : null;
}
