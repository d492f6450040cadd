import type { StatBlock } from "../bridge/armory";

// What items give, read from the lines of their tooltips.

export const statKeys = [
  ["strength", "Strength", "STR"],
  ["agility", "Agility", "AGI"],
  ["stamina", "Stamina", "STA"],
  ["intellect", "Intellect", "INT"],
  ["spirit", "Spirit", "SPI"],
  ["attackPower", "Attack Power", "AP"],
  ["spellPower", "Spell Power", "SP"],
  ["healingPower", "+Healing", "HEAL"],
  ["hitPct", "Hit %", "HIT%"],
  ["critPct", "Melee Crit %", "CRIT%"],
  ["spellCritPct", "Spell Crit %", "SCRIT%"],
  ["mp5", "MP5", "MP5"],
  ["defense", "Defense", "DEF"],
  ["dodgePct", "Dodge %", "DODGE%"],
  ["parryPct", "Parry %", "PARRY%"],
  ["blockPct", "Block %", "BLK%"],
  ["armor", "Armor", "ARM"],
] as const;
type StatKey = (typeof statKeys)[number][0];
export type StatSet = Record<StatKey, number>;

export const statSet = (given: Partial<StatSet> = {}): StatSet =>
  ({ ...Object.fromEntries(statKeys.map(([key]) => [key, 0])), ...given }) as StatSet;

/** What gear gives, with what nobody weighs by itself. */
export type GearTotals = StatSet & Record<"health" | "mana" | "damagePerSecond", number>;
export const gearTotals = (given: Partial<GearTotals> = {}): GearTotals => ({
  ...statSet(),
  health: 0,
  mana: 0,
  damagePerSecond: 0,
  ...given,
});

// --- Tooltip lines ---

/** What a whole set, a button, luck or the right enemy gives is not always there. */
const isPassing = /^\(\d+\)|^(?:Set|Use|Chance on hit):|when fighting|forms? only/i;

const attributes: StatKey[] = ["strength", "agility", "stamina", "intellect", "spirit"];

/** The first rule that fits a line tells what its number adds to. */
const lineRules: [rule: RegExp, adds: (keyof GearTotals)[]][] = [
  [/^\(([\d.]+)\s+damage\s+per\s+second\)/i, ["damagePerSecond"]],
  [/^\+?(\d[\d,]*)\s+Armor$/i, ["armor"]],
  [/^\+(\d+)\s+Health$/i, ["health"]],
  [/^\+(\d+)\s+Mana$/i, ["mana"]],
  [/^\+?(\d+)\s+All\s+Stats$/i, attributes],
  ...attributes.map((key): [RegExp, StatKey[]] => [new RegExp(`^\\+?(-?\\d+)\\s+${key}$`, "i"), [key]]),
  [/\+(\d+)\s+Attack\s+Power|Increases\s+attack\s+power\s+by\s+(\d+)/i, ["attackPower"]],
  [
    /damage\s+and\s+healing\s+done\s+by\s+magical\s+spells\s+and\s+effects\s+by\s+up\s+to\s+(\d+)|\+(\d+)\s+Spell\s+(?:Power|Damage)|Increases\s+spell\s+power\s+by\s+(\d+)/i,
    ["spellPower", "healingPower"],
  ],
  [
    /damage\s+done\s+by\s+(?:Frost|Fire|Shadow|Nature|Arcane|Holy)\s+spells\s+and\s+effects\s+by\s+up\s+to\s+(\d+)|\+(\d+)\s+(?:Frost|Fire|Shadow|Nature|Arcane|Holy)\s+(?:Power|Damage)/i,
    ["spellPower"],
  ],
  [
    /healing\s+done\s+by\s+(?:magical\s+)?spells\s+and\s+effects\s+by\s+up\s+to\s+(\d+)|\+(\d+)\s+Healing/i,
    ["healingPower"],
  ],
  [/chance\s+to\s+hit\s+(?:with\s+spells\s+)?by\s+(\d+(?:\.\d+)?)%|^\+(\d+)%\s+Hit\b/i, ["hitPct"]],
  [/critical\s+strike\s+with\s+spells\s+by\s+(\d+(?:\.\d+)?)%/i, ["spellCritPct"]],
  [/critical\s+strike\s+by\s+(\d+(?:\.\d+)?)%/i, ["critPct"]],
  [/Restores\s+(\d+)\s+mana\s+per\s+5\s+sec|\+(\d+)\s+MP5/i, ["mp5"]],
  [/Defense\s+\+(\d+)|^\+(\d+)\s+Defense$/i, ["defense"]],
  [/dodge\s+an\s+attack\s+by\s+(\d+(?:\.\d+)?)%/i, ["dodgePct"]],
  [/parry\s+an\s+attack\s+by\s+(\d+(?:\.\d+)?)%/i, ["parryPct"]],
  [/block\s+attacks\s+with\s+a\s+shield\s+by\s+(\d+(?:\.\d+)?)%/i, ["blockPct"]],
];

/** Adds what one line tells. */
function addStatLine(totals: GearTotals, text: string): void {
  const line = text.trim();
  if (isPassing.test(line)) return;
  for (const [rule, adds] of lineRules) {
    const found = rule.exec(line);
    if (!found) continue;
    const amount = Number(found.slice(1).find(Boolean)!.replaceAll(",", ""));
    for (const key of adds) totals[key] += amount;
    return;
  }
}

/** Adds what an item and its enchant tell, which may be two things: "+18 Spell Power & +1% Hit". */
export function addItem(
  totals: GearTotals,
  lines: readonly string[] | null | undefined,
  enchantText = "",
): void {
  for (const line of [...(lines ?? []), ...enchantText.split("&")]) addStatLine(totals, line);
}

/** What an item gives by itself, with its enchant. */
export function itemStatTotals(
  lines: readonly string[] | null | undefined,
  enchantText?: string,
): GearTotals {
  const totals = gearTotals();
  addItem(totals, lines, enchantText);
  return totals;
}

export const tenths = (value: number): number => Math.round(value * 10) / 10;

// --- Comparing ---

const comparedStats: [key: Exclude<keyof StatBlock, "powerType">, label: string, suffix?: string][] = [
  ["health", "Health"],
  ["strength", "Strength"],
  ["agility", "Agility"],
  ["stamina", "Stamina"],
  ["intellect", "Intellect"],
  ["spirit", "Spirit"],
  ["attackPower", "Attack Power"],
  ["spellPower", "Spell Power"],
  ["healingPower", "+Healing"],
  ["critPct", "Melee Crit", "%"],
  ["spellCritPct", "Spell Crit", "%"],
  ["hitPct", "Hit", "%"],
  ["mp5", "MP5"],
  ["defense", "Defense"],
  ["dodgePct", "Dodge", "%"],
  ["armor", "Armor"],
];

export interface StatDelta {
  label: string;
  delta: number;
  suffix: string;
}

/** What changes from one to the other, the most important first. */
export const statDeltas = (from: Partial<StatBlock>, to: Partial<StatBlock>): StatDelta[] =>
  comparedStats
    .map(([key, label, suffix = ""]) => ({ label, delta: tenths((to[key] ?? 0) - (from[key] ?? 0)), suffix }))
    .filter(({ delta }) => Math.abs(delta) >= 0.1);
