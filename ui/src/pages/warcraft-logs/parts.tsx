import type { WtfCharacter } from "../../bridge/records";
import { characters } from "../../state/warcraft-logs/characters";
import { classColor, parseColor } from "../../widgets/game/colors";

const charactersShown = 8;

export const wclClassColor = (className: string): string => classColor(className, "#a5b4fc");

export function wclParseColor(percentile: number | null): string {
  if (percentile === null) return "#71717a";
  return percentile < 25 ? "#9d9d9d" : parseColor(percentile);
}

/** A percentile in its colour. The caller says how it is rounded. */
export const Percent = ({ value, text }: { value: number | null; text: (value: number) => string }) => (
  <span class="wcl-percent" style={{ color: wclParseColor(value) }}>
    {value === null ? "—" : `${text(value)}%`}
  </span>
);

export const rounded = (value: number): string => `${Math.round(value)}`;
/** A boss badge never shows more than was reached. */
export const floored = (value: number): string => `${Math.floor(value)}`;
export const oneDecimal = (value: number): string => value.toFixed(1);

/** Day and month of a time in milliseconds since 1970. */
export const dayOf = (time: number): string =>
  new Date(time).toLocaleDateString([], { month: "short", day: "numeric" });

export const plural = (count: number, word: string): string => `${count} ${word}${count === 1 ? "" : "s"}`;

interface CharacterPillsProps {
  label: string;
  /** Whose pill is lit. */
  active: string;
  titleOf?: (character: WtfCharacter) => string;
  onChoose: (character: WtfCharacter) => void;
}

/** The player's own characters, to be chosen with a click. */
export function CharacterPills({ label, active, titleOf, onChoose }: CharacterPillsProps) {
  if (characters.value.length === 0) return null;
  const isActive = (name: string) => name.toLowerCase() === active.toLowerCase();
  return (
    <div class="logs-chips">
      <span class="wcl-label">{label}</span>
      {characters.value.slice(0, charactersShown).map((character) => {
        const { name, realm, classFile, wclCharacterId } = character;
        return (
          <button
            key={`${realm}/${name}`}
            class={`tw-kind-pill ${isActive(name) ? "active" : ""}`}
            title={titleOf?.(character)}
            onClick={() => onChoose(character)}
          >
            <i class="wcl-dot" style={{ background: wclClassColor(classFile) }} />
            <b>{name}</b> {realm}
            {wclCharacterId && " ✓"}
          </button>
        );
      })}
    </div>
  );
}
