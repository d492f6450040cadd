import type { ComponentChildren } from "preact";
import { GameIcon, type GameIconProps } from "./icon";
import { cleanTooltipLines, tooltipRow } from "./tooltip-lines";

/** `detail` is for tooltips that are a part of the page, `float` for those beside the pointer. */
const looks = {
  detail: { iconSize: 52, shadow: "0 12px 32px rgba(0, 0, 0, 0.45)", ring: "22" },
  float: { iconSize: 40, shadow: "0 18px 44px rgba(0, 0, 0, 0.88)", ring: "24" },
};

interface TooltipProps {
  look: keyof typeof looks;
  icon: GameIconProps;
  color: string;
  /** The opacity of the border's colour, as two hexadecimal digits. */
  border: string;
  children: ComponentChildren;
}

export function Tooltip({ look, icon, color, border, children }: TooltipProps) {
  const { iconSize, shadow, ring } = looks[look];
  const boxShadow = `${shadow}, inset 0 0 0 1px ${color}${ring}`;
  return (
    <div class={`tw-wow-${look}-dock`}>
      <GameIcon {...icon} size={iconSize} />
      <div class="tw-wow-tooltip" style={{ borderColor: color + border, boxShadow }}>
        {children}
      </div>
    </div>
  );
}

interface HeadProps {
  name: string;
  color: string;
  itemLevel?: number;
  /** A small text beside the name. */
  note?: string;
}

export function TooltipHead({ name, color, itemLevel = 0, note }: HeadProps) {
  return (
    <div class="tw-wow-tooltip-head">
      <span class="tw-wow-tooltip-title" style={{ color }}>
        {name}
      </span>
      {note && <small>{note}</small>}
      {itemLevel > 0 && <span class="tw-wow-ilvl">Item Level {itemLevel}</span>}
    </div>
  );
}

/** A line with two columns. Draws nothing if both are empty. */
export function Line({
  left,
  right,
  look = "",
}: {
  left?: ComponentChildren;
  right?: ComponentChildren;
  look?: string;
}) {
  if (!left && !right) return null;
  return (
    <div class={`tw-wow-line ${look}`}>
      <span>{left}</span>
      {right && <span>{right}</span>}
    </div>
  );
}

export const RequiredLevel = ({ level }: { level: number }) =>
  level > 0 ? <Line left={`Requires Level ${level}`} /> : null;

interface LinesProps {
  lines: readonly string[] | null | undefined;
  name: string;
  /** Set if every line describes an effect, as for spells. */
  allEffects?: boolean;
  /** What is drawn in a tooltip of which no lines are known. */
  children?: ComponentChildren;
}

export function TooltipLines({ lines, name, allEffects, children }: LinesProps) {
  const rows = cleanTooltipLines(lines, name).map(tooltipRow);
  return (
    <div class="tw-wow-tooltip-lines">
      {rows.length === 0 && children}
      {rows.map(({ look, left, right }, index) => (
        <Line key={index} left={left} right={right} look={allEffects ? "effect" : look} />
      ))}
    </div>
  );
}
