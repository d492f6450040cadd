import type { EquippedItem, StatBlock } from "../../bridge/armory";
import { isFirstGame } from "../../bridge/flavors";
import {
  gearTotals,
  forClass,
  statKeys,
  statsIn,
  tenths,
  type GearTotals,
  type StatSet,
} from "../item-stats";
import { addItem } from "../tooltip-stats";
import { armoryClasses, defaultLevel, findClass, type ClassInfo } from "./gear";

// Calculates how much gear is worth and how it changes a character. The numbers are for planning. They are not the
// game's own formulas.

const hundredths = (value: number): number => Math.round(value * 100) / 100;

/** In the game's formulas, 14 attack power give one more damage per second. */
const powerOfDamage = 14;

/**
 * The weight of attack power. If it has none, it is half of the weight of strength, because one point of strength gives
 * two of attack power.
 */
export const powerWeight = ({ attackPower, strength }: StatSet): number =>
  Math.max(attackPower, strength / 2);

/** The weight of statistics that have none of their own: the same as for critical strikes or dodge. */
export const otherWeight = ({ critPct, spellCritPct, dodgePct }: StatSet): number =>
  Math.max(critPct, spellCritPct, dodgePct);

export const weightedScore = (weights: StatSet, totals: GearTotals): number =>
  tenths(
    statKeys.reduce((score, [key]) => score + weights[key] * totals[key], 0) +
      powerWeight(weights) * powerOfDamage * totals.damagePerSecond +
      // Critical damage only matters for critical strikes, so it counts half.
      otherWeight(weights) * (totals.expertisePct + totals.critDamagePct / 2),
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

/** Values at level 60. */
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
const fullBars = ["Rage", "Energy", "Runic Power", "Fury"];

/** Only for the first game is it known how attributes change a character. */
export const hasFormulas = isFirstGame;

/** The statistics that the gear itself gives. */
function statsOfGear(
  { name, powerType }: ClassInfo,
  equipment: readonly EquippedItem[],
  flavor: string,
): StatBlock {
  const totals = gearTotals();
  for (const item of equipment) addItem(totals, item, flavor);
  const { health, mana, masteryPct, versatilityPct } = totals;
  const power = fullBars.includes(powerType) ? 100 : mana;
  return { ...statsIn(forClass(name, totals)), masteryPct, versatilityPct, health, power, powerType };
}

export function estimateCharacterStats(
  className: string,
  level: number | null | undefined,
  equipment: readonly EquippedItem[],
  flavor: string,
): StatBlock {
  const known = findClass(className) ?? armoryClasses[0]!;
  if (!hasFormulas(flavor)) return statsOfGear(known, equipment, flavor);
  const { name, powerType } = known;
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
  for (const item of equipment) addItem(totals, item, flavor);
  const stats = statsIn(totals);

  const fromStrength = stats.strength * (strongClasses.includes(name) ? 2 : 1);
  const fromAgility = agileClasses.includes(name) ? stats.agility : 0;
  return {
    ...stats,
    armor: stats.armor + stats.agility * 2,
    attackPower: Math.max(0, fromStrength + fromAgility + stats.attackPower),
    critPct: hundredths(stats.critPct + stats.agility / 29),
    spellCritPct: hundredths(stats.spellCritPct + stats.intellect / 59.5),
    dodgePct: hundredths(stats.dodgePct + stats.agility / 20),
    hitPct: hundredths(forClass(name, totals).hitPct),
    health: Math.round(health * scale + Math.max(0, stats.stamina - 20) * 10 + 20) + totals.health,
    power: fullBars.includes(powerType)
      ? 100
      : Math.round(mana * scale + Math.max(0, stats.intellect - 20) * 15 + 20) + totals.mana,
    powerType,
  };
}
