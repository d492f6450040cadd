import type { ComponentChildren } from "preact";
import { useEffect } from "preact/hooks";
import type { CodexSpell } from "../../bridge/codex";
import { cachedCodexSpell, loadCodexSpell } from "../../state/codex/entries";
import { spellColor } from "./colors";
import { Hoverable } from "./hover";
import { GameIcon } from "./icon";
import { Line, RequiredLevel, Tooltip, TooltipHead, TooltipLines } from "./tooltip";

type SpellFacts = Omit<CodexSpell, "id">;

function Chip({ text, color }: { text: string; color?: string }) {
  if (!text) return null;
  const look = color ? { color, borderColor: `${color}55`, background: `${color}18` } : {};
  return (
    <span class="tw-codex-chip neutral" style={look}>
      {text}
    </span>
  );
}

function Casting({ costText, rangeText, castTimeText, cooldownText }: Partial<SpellFacts>) {
  return (
    <>
      <Line left={costText} right={rangeText} />
      {(castTimeText || cooldownText) && <Line left={castTimeText || "Instant"} right={cooldownText} />}
    </>
  );
}

/** A spell with its tooltip's text, drawn as a part of the page. */
export function SpellDetailCard(spell: SpellFacts) {
  const color = spellColor(spell.className);
  return (
    <Tooltip look="detail" icon={{ icon: spell.icon, isSpell: true }} color={color} border="66">
      <TooltipHead name={spell.name} color="#eef2f9" note={spell.rankText} />
      <div class="tw-wow-tooltip-badges">
        <Chip text={spell.className} color={color} />
        <Chip text={spell.school} />
      </div>
      <Casting {...spell} />
      <RequiredLevel level={spell.reqLevel} />
      <TooltipLines lines={spell.tooltipLines} name={spell.name} allEffects>
        <p class="tw-wow-note">Spell observed passively by Tallowick Companion.</p>
      </TooltipLines>
    </Tooltip>
  );
}

interface SpellProps {
  spellId: number;
  flavor?: string;
  seedName?: string;
  seedIcon?: string;
}

function factsOf({
  spellId,
  flavor,
  seedName,
  seedIcon,
}: SpellProps): Partial<SpellFacts> & { name: string } {
  const entry = cachedCodexSpell(spellId, flavor);
  return { ...entry, name: entry?.name || seedName || `Spell #${spellId}`, icon: entry?.icon || seedIcon };
}

function SpellTooltip(props: SpellProps) {
  const spell = factsOf(props);
  return (
    <Tooltip
      look="float"
      icon={{ icon: spell.icon, isSpell: true }}
      color={spellColor(spell.className)}
      border="77"
    >
      <TooltipHead name={spell.name} color="#f2f1ed" note={spell.rankText} />
      <Casting {...spell} />
      <TooltipLines lines={spell.tooltipLines} name={spell.name} allEffects />
    </Tooltip>
  );
}

interface SpellLinkProps extends SpellProps {
  showIcon?: boolean;
  iconSize?: number;
  className?: string;
  /** What is drawn in place of the spell's name. */
  children?: ComponentChildren;
}

/** The name of a spell, or the given children. The spell's tooltip appears beside the pointer. */
export function SpellLink({ showIcon, iconSize = 22, className, children, ...props }: SpellLinkProps) {
  const { spellId, flavor, seedName, seedIcon } = props;
  const { name, icon } = factsOf(props);
  const load = () => void loadCodexSpell(spellId, flavor);
  useEffect(() => {
    if (!seedName || !seedIcon) load();
  }, [spellId, flavor]);
  return (
    <Hoverable card={() => <SpellTooltip {...props} />} onEnter={load} className={className}>
      {showIcon && <GameIcon icon={icon} isSpell size={iconSize} />}
      {children ?? <span class="tw-wow-trigger-name spell">{name}</span>}
    </Hoverable>
  );
}
