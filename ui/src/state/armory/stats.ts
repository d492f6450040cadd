import type { EquippedItem, StatBlock } from "../../bridge/armory";
import { armoryClasses, defaultLevel, findClass } from "./gear";

// What gear gives, read from its tooltips. The numbers help to plan; they are not the game's own formulas.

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
  [/Defense\s+\+(\d+)/i, ["defense"]],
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
function addItem(totals: GearTotals, lines: readonly string[] | null | undefined, enchantText = ""): void {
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
const hundredths = (value: number): number => Math.round(value * 100) / 100;

/** A weapon that deals one more damage a second is worth as much as this attack power: so the game counts it. */
const powerOfDamage = 14;

/** Whoever wants strength but has no weight for attack power has the half of it, which is what strength gives. */
const powerWeight = ({ attackPower, strength }: StatSet): number => Math.max(attackPower, strength / 2);

export const weightedScore = (weights: StatSet, totals: GearTotals): number =>
  tenths(
    statKeys.reduce((score, [key]) => score + weights[key] * totals[key], 0) +
      powerWeight(weights) * powerOfDamage * totals.damagePerSecond,
  );

// --- A whole character ---

type ClassBase = [
  strength: number,
  agility: number,
  stamina: number,
  intellect: number,
  spirit: number,
  health: number,
  mana: number,
];

/** At level 60. */
const classBaseStats: Record<string, ClassBase> = {
  Warrior: [120, 80, 110, 30, 45, 1689, 100],
  Paladin: [105, 65, 100, 70, 75, 1381, 1512],
  Hunter: [55, 125, 90, 65, 70, 1467, 1720],
  Rogue: [80, 130, 75, 35, 50, 1523, 100],
  Priest: [35, 40, 50, 120, 125, 1387, 1436],
  Shaman: [85, 55, 95, 90, 100, 1280, 1520],
  Mage: [30, 35, 45, 125, 120, 1360, 1273],
  Warlock: [45, 50, 65, 110, 115, 1414, 1373],
  Druid: [65, 60, 70, 100, 110, 1483, 1244],
};
const otherBase: ClassBase = [90, 90, 95, 85, 80, 1500, 1400];

const strongClasses = ["Warrior", "Paladin", "Shaman", "Druid"];
const agileClasses = ["Rogue", "Hunter"];
const fullBars = ["Rage", "Energy", "Runic Power"];

export function estimateCharacterStats(
  className: string,
  level: number | null | undefined,
  equipment: readonly EquippedItem[],
): StatBlock {
  const { name, powerType } = findClass(className) ?? armoryClasses[0]!;
  const [strength, agility, stamina, intellect, spirit, health, mana] = classBaseStats[name] ?? otherBase;
  const reached = level || defaultLevel;
  const scale = Math.min(2.2, Math.max(0.2, reached / 60));
  const scaled = (value: number) => Math.round(value * scale);

  const totals = gearTotals({
    strength: scaled(strength),
    agility: scaled(agility),
    stamina: scaled(stamina),
    intellect: scaled(intellect),
    spirit: scaled(spirit),
    critPct: 5,
    spellCritPct: 4,
    dodgePct: 4,
    parryPct: 5,
    blockPct: 5,
    defense: Math.max(5, reached * 5),
  });
  for (const { tooltipLines, enchantText } of equipment) addItem(totals, tooltipLines, enchantText);
  const { damagePerSecond: _, health: moreHealth, mana: moreMana, ...stats } = totals;

  const fromStrength = stats.strength * (strongClasses.includes(name) ? 2 : 1);
  const fromAgility = agileClasses.includes(name) ? stats.agility : 0;
  return {
    ...stats,
    armor: stats.armor + stats.agility * 2,
    attackPower: Math.max(0, fromStrength + fromAgility + stats.attackPower),
    critPct: hundredths(stats.critPct + stats.agility / 29),
    spellCritPct: hundredths(stats.spellCritPct + stats.intellect / 59.5),
    dodgePct: hundredths(stats.dodgePct + stats.agility / 20),
    hitPct: hundredths(stats.hitPct),
    hastePct: 0,
    health: Math.round(health * scale + Math.max(0, stats.stamina - 20) * 10 + 20) + moreHealth,
    power: fullBars.includes(powerType)
      ? 100
      : Math.round(mana * scale + Math.max(0, stats.intellect - 20) * 15 + 20) + moreMana,
    powerType,
  };
}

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

interface StatDelta {
  label: string;
  delta: number;
  suffix: string;
}

export const statDeltas = (from: Partial<StatBlock>, to: Partial<StatBlock>): StatDelta[] =>
  comparedStats
    .map(([key, label, suffix = ""]) => ({ label, delta: tenths((to[key] ?? 0) - (from[key] ?? 0)), suffix }))
    .filter(({ delta }) => Math.abs(delta) >= 0.1);
