import type { StatBlock } from "../bridge/armory";

// What gear gives to its wearer.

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

/** A ring for frost is of no use to a mage who casts fire. */
export const schools = ["Arcane", "Fire", "Frost", "Holy", "Nature", "Shadow"] as const;
export type School = (typeof schools)[number];

/** Each makes stronger with its own weapons only. Those for both hands count apart. */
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

/** What nobody weighs by itself. */
const unweighed = [
  "health",
  "mana",
  "damagePerSecond",
  // Some items help to hit with spells, some with weapons, which is `hitPct`, and some with both.
  "spellHitPct",
  // Attack power that only counts for shots, or in an animal's form.
  "shotPower",
  "formPower",
  // How much of the enemy's armor does not count.
  "ignoredArmor",
  // What relics do for one spell, or for one strike of an animal.
  "oneHealing",
  "oneDamage",
  "oneStrike",
  "expertisePct",
  "critDamagePct",
  // The parts of `spellPower` that only one school has.
  ...schools,
  ...weaponSkills,
] as const;

/** All that gear gives. */
export type GearTotals = StatSet & Record<(typeof unweighed)[number], number>;
export const gearTotals = (given: Partial<GearTotals> = {}): GearTotals =>
  ({ ...statSet(), ...Object.fromEntries(unweighed.map((key) => [key, 0])), ...given }) as GearTotals;

/** What no character sheet of the first games has. */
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

/** Attack power that counts for this class alone. */
export const ownPower = (className: string, { shotPower, formPower }: GearTotals): number =>
  ({ Hunter: shotPower, Druid: formPower })[className] ?? 0;

/**
 * With the attack power that only counts for the class, and without the hit and the critical strikes that it has no use
 * for. Classes that do both have the greater hit.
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

/** What changes from one to the other, the most important first. */
export const statDeltas = (from: Compared, to: Compared): StatDelta[] =>
  comparedStats
    .map(([key, label, suffix = ""]) => ({ label, delta: tenths((to[key] ?? 0) - (from[key] ?? 0)), suffix }))
    .filter(({ delta }) => Math.abs(delta) >= 0.1);
