import type { WtfCharacter } from "../../bridge/records";
import { characters, isCalled } from "../../state/warcraft-logs/characters";
import { classColor } from "../../widgets/game/colors";

const charactersShown = 8;

interface CharacterPillsProps {
  label: string;
  /** The name of the chosen character. */
  active: string;
  titleOf?: (character: WtfCharacter) => string;
  onChoose: (character: WtfCharacter) => void;
}

/** The player's own characters. A click chooses one. */
export function CharacterPills({ label, active, titleOf, onChoose }: CharacterPillsProps) {
  if (characters.value.length === 0) return null;
  return (
    <div class="logs-chips">
      <span class="logs-label">{label}</span>
      {characters.value.slice(0, charactersShown).map((character) => {
        const { name, realm, classFile, wclCharacterId } = character;
        return (
          <button
            key={`${realm}/${name}`}
            class={`tw-kind-pill ${isCalled(character, active) ? "active" : ""}`}
            title={titleOf?.(character)}
            onClick={() => onChoose(character)}
          >
            <i class="logs-dot" style={{ background: classColor(classFile, "#a5b4fc") }} />
            <b>{name}</b> {realm}
            {wclCharacterId && " ✓"}
          </button>
        );
      })}
    </div>
  );
}
