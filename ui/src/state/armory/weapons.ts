import { inGame, type ByGame } from "../../bridge/flavors";
import { weaponSkills, type GearTotals, type WeaponSkill } from "../item-stats";
import {
  canWear,
  isShot,
  isTwoHanded,
  isWeapon,
  kindOf,
  mainHand,
  offHand,
  type Gear,
  type Wearer,
} from "../wearing";

// Calculates how much a weapon and weapon skill help a character.

/** Whether a druid's claws do more damage if the weapon is better. */
const hasSharpClaws: ByGame<boolean> = {
  era: false,
  forever: false,
  burning_crusade: false,
  mists: true,
  retail: true,
};

/** How much of a weapon's damage counts. Hunters only shoot, and a weapon in the off hand does half of its damage. */
export function damageShare({ className, flavor }: Wearer, item: Gear, place: number): number {
  if (className === "Druid" && !inGame(hasSharpClaws, flavor)) return 0;
  if (className === "Hunter") return isShot(kindOf(item)) ? 1 : 0;
  return { [mainHand]: 1, [offHand]: 0.5 }[place] ?? 0;
}

/** Against a boss, up to so many points of additional weapon skill help much. More than that help little. */
const skillAtMost = 5;

/** One weapon for each kind of skill. */
const weapons = weaponSkills.map((skill) => ({
  skill,
  equipLoc: skill.startsWith("Two") ? "INVTYPE_2HWEAPON" : "INVTYPE_WEAPON",
  subtitle: skill,
}));

function skillFor(held: Gear, flavor: string): WeaponSkill | undefined {
  const ofKind = weapons.filter((weapon) => kindOf(weapon) === kindOf(held));
  const same = ofKind.find((weapon) => isTwoHanded(weapon, flavor) === isTwoHanded(held, flavor));
  return (same ?? ofKind[0])?.skill;
}

export interface Worn {
  item: Gear & { slot: number };
  totals: GearTotals;
}

/**
 * How much the weapons in both hands help, including the weapon skill from other gear. A character without weapons is
 * rated with suitable ones.
 */
export function skillGain(wearer: Wearer, others: readonly Worn[], { item, totals }: Worn): number {
  if (!weaponSkills.some((skill) => totals[skill])) return 0;
  const gain = (skill: WeaponSkill | undefined): number => {
    if (!skill) return 0;
    const known = others.reduce((sum, one) => sum + one.totals[skill], 0);
    return Math.min(skillAtMost, known + totals[skill]) - Math.min(skillAtMost, known);
  };
  const held = [...others.map((one) => one.item), item]
    .filter(isWeapon)
    .map((weapon) => ({ weapon, share: damageShare(wearer, weapon, weapon.slot) }))
    .filter(({ share }) => share > 0);
  if (held.length === 0) {
    const suits = (weapon: Gear) => canWear(wearer, weapon) && damageShare(wearer, weapon, mainHand) > 0;
    return Math.max(0, ...weapons.filter(suits).map(({ skill }) => gain(skill)));
  }
  const all = held.reduce((sum, { share }) => sum + share, 0);
  const gained = held.map(({ weapon, share }) => gain(skillFor(weapon, wearer.flavor)) * share);
  return gained.reduce((sum, one) => sum + one, 0) / all;
}
