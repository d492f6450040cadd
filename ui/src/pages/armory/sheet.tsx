import type { ComponentChildren } from "preact";
import type { EquippedItem, Profession, StatBlock } from "../../bridge/armory";
import { formatNumber } from "../../format";
import { gearSlot, gearSlotsIn, paperDoll, type DollSide, type GearSlot } from "../../state/armory/gear";
import { openItem } from "../../state/armory/route";
import type { Sheet } from "../../state/armory/sheet";
import { hasFormulas } from "../../state/armory/stats";
import { classColor, qualityColor } from "../../widgets/game/colors";
import { GameIcon } from "../../widgets/game/icon";
import { ItemLink } from "../../widgets/game/item";
import { Bar, Portrait } from "./parts";

// A character like in the game's own window: gear at the sides, numbers in the middle.

interface PaperDollProps {
  sheet: Sheet;
  /** Called when the player wants another item for a slot. */
  onSelect?: (slot: number) => void;
  /** What is drawn in the middle, between the two columns of equipment. */
  children: ComponentChildren;
}

export function PaperDoll({ sheet, onSelect, children }: PaperDollProps) {
  const itemIn = (place: number) => sheet.equipment.find(({ slot }) => slot === place);
  const isThere = (meta: GearSlot) => gearSlotsIn(sheet.flavor).includes(meta) || itemIn(meta.slot);
  const side = (name: DollSide) => (
    <div class={`gear-side ${name}`}>
      {paperDoll[name].filter(isThere).map((meta) => (
        <SlotCard
          key={meta.slot}
          meta={meta}
          item={itemIn(meta.slot)}
          flavor={sheet.flavor}
          onSelect={onSelect}
        />
      ))}
    </div>
  );
  return (
    <div class="paper-doll">
      {side("left")}
      {children}
      {side("right")}
      {side("weapons")}
    </div>
  );
}

interface SlotCardProps {
  meta: GearSlot;
  item: EquippedItem | undefined;
  flavor: string;
  onSelect?: (slot: number) => void;
}

function SlotCard({ meta, item, flavor, onSelect }: SlotCardProps) {
  const choose = onSelect && (() => onSelect(meta.slot));
  if (!item) {
    return (
      <button class="gear-slot empty" disabled={!choose} onClick={choose}>
        <GameIcon icon={meta.emptyIcon} size={38} />
        <span class="gear-text">
          <small>{meta.shortLabel}</small>
          <span>{choose ? `+ Select ${meta.shortLabel}` : "Empty"}</span>
        </span>
      </button>
    );
  }
  const { itemId, name, quality, itemLevel, icon, enchantText } = item;
  const color = qualityColor(quality);
  const enchant = enchantText ? `✦ ${enchantText}` : choose && "Click to swap or enchant";
  return (
    <button
      class="gear-slot"
      style={{ borderColor: `${color}66` }}
      onClick={choose ?? (() => openItem(itemId))}
    >
      <ItemLink itemId={itemId} flavor={flavor} seed={item} className="gear-link">
        <GameIcon icon={icon || gearSlot(meta.slot).emptyIcon} quality={quality} size={38} />
        <span class="gear-text">
          <small>
            {meta.shortLabel}
            {itemLevel > 0 && ` · iLvl ${itemLevel}`}
          </small>
          <b style={{ color }}>{name || `Item #${itemId}`}</b>
          {enchant && <small class={enchantText ? "gear-enchant" : ""}>{enchant}</small>}
        </span>
      </ItemLink>
    </button>
  );
}

// --- The middle ---

const powerColors: Record<string, string> = {
  Rage: "#ef4444",
  Energy: "#e2b80f",
  "Runic Power": "#38bdf8",
  Fury: "#c942fd",
};

const whole = (value: number | undefined): string => (value ? formatNumber(value) : "—");
const percent = (value: number, digits = 2): string => `${value.toFixed(digits)}%`;
const some = (value: number | undefined): boolean => (value ?? 0) > 0;

type Row = [label: string, value: number | undefined, write: (value: number) => string, isOptional?: boolean];

/**
 * The rows with attributes. Some are left out if the character does not have them. Without data from the game, only
 * those that follow from gear are shown.
 */
function attributeRows(stats: Partial<StatBlock>, isGearAlone: boolean): [label: string, value: string][] {
  const { spellPower, healingPower } = stats;
  const rows: Row[] = [
    ["Strength", stats.strength, formatNumber],
    ["Agility", stats.agility, formatNumber],
    ["Stamina", stats.stamina, formatNumber],
    ["Intellect", stats.intellect, formatNumber],
    ["Spirit", stats.spirit, formatNumber],
    ["Armor", stats.armor, formatNumber],
    ["Attack Power", stats.attackPower, formatNumber],
    ["Spell Power", spellPower, formatNumber],
    ["+Healing", healingPower === spellPower ? 0 : healingPower, formatNumber, true],
    ["Melee Crit", stats.critPct, percent],
    ["Spell Crit", stats.spellCritPct, percent],
    ["+Hit Bonus", stats.hitPct, (hit) => `+${percent(hit, 1)}`, true],
    ["Haste", stats.hastePct, percent, true],
    ["Mastery", stats.masteryPct, percent, true],
    ["Versatility", stats.versatilityPct, percent, true],
    ["Mana / 5s", stats.mp5, formatNumber, true],
    ["Defense", stats.defense, formatNumber, true],
    ["Dodge", stats.dodgePct, percent, true],
  ];
  return rows
    .filter(([, value, , isOptional]) => some(value) || !(isOptional || isGearAlone))
    .map(([label, value, write]) => [label, write(value ?? 0)]);
}

interface CenterPanelProps {
  sheet: Sheet;
  renderUrl?: string | null;
  avatarUrl?: string | null;
  professions?: Profession[] | null;
}

export function CenterPanel({ sheet, renderUrl, avatarUrl, professions }: CenterPanelProps) {
  const { flavor, className, level, race, averageLevel, stats, isEstimate } = sheet;
  const powerType = stats.powerType || "Mana";
  const isGearAlone = isEstimate && !hasFormulas(flavor);
  const isTold = (value: number | undefined) => some(value) || !isGearAlone;
  return (
    <div class="gear-center" style={{ "--accent": classColor(className) }}>
      <div class="gear-stage">
        {renderUrl ? (
          <img src={renderUrl} alt="" />
        ) : (
          <Portrait url={avatarUrl} className={className} size={56} />
        )}
        <b>
          Level {level} {race} {className}
        </b>
        <small>Average Item Level: {averageLevel || "—"}</small>
      </div>
      <div class="gear-bars">
        {isTold(stats.health) && (
          <div class="gear-power">
            Health <b>{whole(stats.health)}</b>
          </div>
        )}
        {isTold(stats.power) && (
          <div class="gear-power" style={{ "--power": powerColors[powerType] ?? "#3b82f6" }}>
            {powerType} <b>{whole(stats.power)}</b>
          </div>
        )}
      </div>
      <h3>
        Character Attributes{" "}
        {isEstimate && <span class="pill">{isGearAlone ? "From Gear Alone" : "Live Gear Estimate"}</span>}
      </h3>
      <dl class="gear-attributes">
        {attributeRows(stats, isGearAlone).map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {professions && professions.length > 0 && <Professions professions={professions} />}
    </div>
  );
}

const Professions = ({ professions }: { professions: Profession[] }) => (
  <>
    <h3>Professions</h3>
    {professions.map(({ name, rank, maxRank }) => (
      <div key={name} class="gear-profession">
        <span>{name}</span>
        <span>{maxRank > 0 ? `${rank} / ${maxRank}` : rank}</span>
        <Bar part={maxRank > 0 ? rank / maxRank : 1} />
      </div>
    ))}
  </>
);
