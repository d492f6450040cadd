import { parseColor } from "../../widgets/game/colors";

function wclParseColor(percentile: number | null): string {
  if (percentile === null) return "#71717a";
  return percentile < 25 ? "#9d9d9d" : parseColor(percentile);
}

/** A percentile in its colour. The caller rounds it. */
export const Percent = ({ value, text }: { value: number | null; text: (value: number) => string }) => (
  <span class="wcl-percent" style={{ color: wclParseColor(value) }}>
    {value === null ? "—" : `${text(value)}%`}
  </span>
);

export const rounded = (value: number): string => `${Math.round(value)}`;
/** The number is rounded down, so that it never shows more than the player has reached. */
export const floored = (value: number): string => `${Math.floor(value)}`;
export const oneDecimal = (value: number): string => value.toFixed(1);

/** Writes "Beast Mastery". The site writes classes and specializations without blanks. */
export const spaced = (name: string): string => name.replace(/([a-z])([A-Z])/g, "$1 $2");

/** The day and month of a time in milliseconds since 1970. */
export const dayOf = (time: number): string =>
  new Date(time).toLocaleDateString([], { month: "short", day: "numeric" });
