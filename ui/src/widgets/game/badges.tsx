import { parseColor } from "./colors";
import "./game.css";

/** How a player did against everybody else, from 0 to 100. */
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

export function FactionChip({ faction }: { faction: string }) {
  if (ofNoSide.includes(faction)) return null;
  const side = ["horde", "alliance"].find((name) => faction.toLowerCase().includes(name)) ?? "neutral";
  return <span class={`tw-codex-chip ${side}`}>{faction}</span>;
}
