/** The text between the left and the right column of a line. */
const gap = /\s{3,}/;
const joined = "   ";
const seasonPhase = /^(SoD\s+)?Phase\s+\d+$/i;
const toldElsewhere = /^(item level |sell price:)/i;

/**
 * The companion records tooltips exactly as the game shows them. This removes the lines that the page shows elsewhere.
 */
export function cleanTooltipLines(lines: readonly string[] | null | undefined, entityName: string): string[] {
  const title = entityName.trim().toLowerCase();
  const kept: string[] = [];
  for (const line of lines ?? []) {
    const cells = line
      .split(gap)
      .map((cell) => cell.trim())
      .filter((cell) => cell && !seasonPhase.test(cell));
    if (kept.length === 0 && title && cells[0]?.toLowerCase() === title) cells.shift();
    if (cells.length === 0) continue;

    const [left, ...right] = cells;
    const text = right.length > 0 ? left + joined + right.join(" ") : left!;
    const before = kept.at(-1);
    if (toldElsewhere.test(text) || text === before) continue;
    // A weapon's damage and speed belong on the same row.
    const isSpeed = before && !gap.test(before) && /\bDamage$/.test(before) && /^Speed\s+\d/.test(text);
    if (isSpeed) kept[kept.length - 1] = before + joined + text;
    else kept.push(text);
  }
  return kept;
}

interface TooltipRow {
  look: "" | "effect" | "flavor";
  left: string;
  right?: string;
}

export function tooltipRow(line: string): TooltipRow {
  if (/^(Equip|Use|Chance on hit|Set):/.test(line)) return { look: "effect", left: line };
  if (/^".*"$/.test(line)) return { look: "flavor", left: line };
  const [left, right, ...more] = line.split(gap);
  return right !== undefined && more.length === 0
    ? { look: "", left: left!, right }
    : { look: "", left: line };
}

const width = 348;
const height = 260;
const margin = 12;

/** The place of a card: beside the pointer, but inside the window. */
export function tooltipPosition(x: number, y: number): { left: number; top: number } {
  const isTooWide = x + 18 + width > innerWidth - margin;
  const isTooHigh = y + 16 + height > innerHeight - margin;
  return {
    left: isTooWide ? Math.max(margin, x - width - 14) : x + 18,
    top: isTooHigh ? Math.max(margin, innerHeight - height - 14) : y + 16,
  };
}
