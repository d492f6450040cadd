import type { StatBlock } from "../bridge/armory";

// The statistics that gear can give.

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
  ["weaponSkill", "Weapon Skill", "SKILL"],
  ["hastePct", "Haste %", "HASTE%"],
  ["masteryPct", "Mastery %", "MAST%"],
  ["versatilityPct", "Versatility %", "VERS%"],
] as const;
export type StatKey = (typeof statKeys)[number][0];
export type StatSet = Record<StatKey, number>;

export const statSet = (given: Partial<StatSet> = {}): StatSet =>
  ({ ...Object.fromEntries(statKeys.map(([key]) => [key, 0])), ...given }) as StatSet;

/** Spell power for one school only. For example, frost does not help a mage who casts fire. */
export const schools = ["Arcane", "Fire", "Frost", "Holy", "Nature", "Shadow"] as const;
export type School = (typeof schools)[number];

/** Skill with one kind of weapon. One-handed and two-handed weapons are separate kinds. */
export const weaponSkills = [
  "Axes",
  "Swords",
  "Maces",
  "Two-Handed Axes",
  "Two-Handed Swords",
  "Two-Handed Maces",
  "Daggers",
  "Fist Weapons",
  "Polearms",
  "Staves",
  "Bows",
  "Crossbows",
  "Guns",
  "Thrown",
] as const;
export type WeaponSkill = (typeof weaponSkills)[number];

/** Statistics without a weight of their own. */
const unweighed = [
  "health",
  "mana",
  "damagePerSecond",
  // Some items only help spells to hit, some only weapons (`hitPct`), and some both.
  "spellHitPct",
  // Attack power that only counts for shots, or only in animal form.
  "shotPower",
  "formPower",
  // How much of the enemy's armor is ignored.
  "ignoredArmor",
  // Effects of relics on a single spell, or on a single attack in animal form.
  "oneHealing",
  "oneDamage",
  "oneStrike",
  "expertisePct",
  "critDamagePct",
  // The part of `spellPower` that only one school has.
  ...schools,
  ...weaponSkills,
] as const;

/** All statistics that gear can give. */
export type GearTotals = StatSet & Record<(typeof unweighed)[number], number>;
export const gearTotals = (given: Partial<GearTotals> = {}): GearTotals =>
  ({ ...statSet(), ...Object.fromEntries(unweighed.map((key) => [key, 0])), ...given }) as GearTotals;

/** Statistics that the character window of the first games does not show. */
const onlyWeighed = ["weaponSkill", "masteryPct", "versatilityPct"] as const;
type SheetStats = Omit<StatSet, (typeof onlyWeighed)[number]>;
export const statsIn = (totals: GearTotals): SheetStats =>
  Object.fromEntries(
    statKeys
      .filter(([key]) => !(onlyWeighed as readonly string[]).includes(key))
      .map(([key]) => [key, totals[key]]),
  ) as SheetStats;

const casters = ["Priest", "Mage", "Warlock", "Evoker"];
const halfCasters = ["Paladin", "Shaman", "Druid", "Monk"];

/** The kind of attack power that only this class can use. */
export const ownPower = (className: string, { shotPower, formPower }: GearTotals): number =>
  ({ Hunter: shotPower, Druid: formPower })[className] ?? 0;

/**
 * The statistics for one class. Adds the attack power that only this class can use, and removes hit and critical
 * strikes that do not help it. Classes that fight and cast get the higher value of both.
 */
export function forClass(className: string, given: GearTotals): GearTotals {
  const totals = { ...given, attackPower: given.attackPower + ownPower(className, given) };
  if (casters.includes(className)) return { ...totals, hitPct: totals.spellHitPct, critPct: 0 };
  if (!halfCasters.includes(className)) return { ...totals, spellCritPct: 0 };
  return { ...totals, hitPct: Math.max(totals.hitPct, totals.spellHitPct) };
}

export const tenths = (value: number): number => Math.round(value * 10) / 10;

// --- Comparing ---

type Compared = Partial<Omit<StatBlock, "powerType"> & StatSet>;
const comparedStats: [key: keyof Compared, label: string, suffix?: string][] = [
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
  ["hastePct", "Haste", "%"],
  ["masteryPct", "Mastery", "%"],
  ["versatilityPct", "Versatility", "%"],
];

export interface StatDelta {
  label: string;
  delta: number;
  suffix: string;
}

/** The differences between two sets of statistics, the most important one first. */
export const statDeltas = (from: Compared, to: Compared): StatDelta[] =>
  comparedStats
    .map(([key, label, suffix = ""]) => ({ label, delta: tenths((to[key] ?? 0) - (from[key] ?? 0)), suffix }))
    .filter(({ delta }) => Math.abs(delta) >= 0.1);
