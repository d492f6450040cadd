import races from "../../../../data/game/races.tsv?raw";
import type { EquippedItem } from "../../bridge/armory";
import { gameOf, inGame, type ByGame } from "../../bridge/flavors";
import { tableByGame } from "../../bridge/game-table";
import { games } from "../../bridge/records";
import { hasRangedPlace, rangedPlace, shirtAndTabard } from "../wearing";
import { firstTalentLevel } from "./talents";

// What the game has: slots for gear, classes, races and levels.

export interface GearSlot {
  slot: number;
  label: string;
  shortLabel: string;
  /** The picture for an empty slot. */
  emptyIcon: string;
}

const place = (slot: number, label: string, emptyIcon: string, shortLabel = label): GearSlot => ({
  slot,
  label,
  shortLabel,
  emptyIcon,
});

/** The slots around the character, in the same places as in the game's own window. */
export const paperDoll = {
  left: [
    place(1, "Head", "inv_helmet_03"),
    place(2, "Neck", "inv_jewelry_amulet_03"),
    place(3, "Shoulder", "inv_shoulder_02"),
    place(15, "Back", "inv_misc_cape_18"),
    place(5, "Chest", "inv_chest_plate04"),
    place(4, "Shirt", "inv_shirt_white_01"),
    place(19, "Tabard", "inv_shirt_guildtabard_01"),
    place(9, "Wrist", "inv_bracer_07"),
  ],
  right: [
    place(10, "Hands", "inv_gauntlets_04"),
    place(6, "Waist", "inv_belt_03"),
    place(7, "Legs", "inv_pants_04"),
    place(8, "Feet", "inv_boots_05"),
    place(11, "Finger 1", "inv_jewelry_ring_03", "Ring 1"),
    place(12, "Finger 2", "inv_jewelry_ring_05", "Ring 2"),
    place(13, "Trinket 1", "inv_jewelry_talisman_07"),
    place(14, "Trinket 2", "inv_jewelry_talisman_08"),
  ],
  weapons: [
    place(16, "Main Hand", "inv_sword_04"),
    place(17, "Off Hand", "inv_shield_06"),
    place(18, "Ranged / Relic", "inv_weapon_bow_07", "Ranged"),
  ],
};
export type DollSide = keyof typeof paperDoll;

export const gearSlots: readonly GearSlot[] = Object.values(paperDoll).flat();

export const gearSlotsIn = (flavor: string): readonly GearSlot[] =>
  gearSlots.filter(({ slot }) => slot !== rangedPlace || hasRangedPlace(flavor));

export const gearSlot = (slot: number): GearSlot =>
  gearSlots.find((known) => known.slot === slot) ?? place(slot, `Slot ${slot}`, "inv_misc_questionmark");

/** The average item level, without shirt and tabard. */
export function averageItemLevel(equipment: readonly EquippedItem[]): number {
  const levels = equipment
    .filter(({ slot, itemLevel }) => !shirtAndTabard.includes(slot) && itemLevel > 0)
    .map(({ itemLevel }) => itemLevel);
  if (levels.length === 0) return 0;
  return Math.round(levels.reduce((sum, level) => sum + level, 0) / levels.length);
}

// --- Classes ---

export interface ClassInfo {
  name: string;
  icon: string;
  powerType: string;
}

const squeezed = (name: string): string => name.toLowerCase().replace(/\s/g, "");
export const classIcon = (name: string): string => `classicon_${squeezed(name)}`;

const powerTypes: Record<string, string> = {
  Warrior: "Rage",
  Paladin: "Mana",
  Hunter: "Mana",
  Rogue: "Energy",
  Priest: "Mana",
  Shaman: "Mana",
  Mage: "Mana",
  Warlock: "Mana",
  Druid: "Mana",
  "Death Knight": "Runic Power",
  Monk: "Energy",
  "Demon Hunter": "Fury",
  Evoker: "Mana",
};
export const armoryClasses: readonly ClassInfo[] = Object.entries(powerTypes).map(([name, powerType]) => ({
  name,
  icon: classIcon(name),
  powerType,
}));

/** Each game has the classes or races of the one before it, and some new ones. */
const classCounts: ByGame<number> = {
  era: 9,
  forever: 9,
  burning_crusade: 9,
  mists: 11,
  retail: 13,
};
export const classesFor = (flavor: string): readonly ClassInfo[] =>
  armoryClasses.slice(0, inGame(classCounts, flavor));

export const findClass = (
  name: string | null | undefined,
  among: readonly ClassInfo[] = armoryClasses,
): ClassInfo | undefined =>
  among.find((known) => known.name.toLowerCase() === (name ?? "").trim().toLowerCase());

// --- Races ---

export interface Race {
  name: string;
  faction: "Alliance" | "Horde";
}

const racesOf = tableByGame(races, (cell) => ({
  name: cell("race"),
  side: cell("side"),
  classes: cell("classes"),
}));

/** The races that can be this class, or all. Some races belong to both factions. */
export const raceOptions = (flavor: string, className = ""): readonly Race[] =>
  (["Alliance", "Horde"] as const).flatMap((faction) =>
    racesOf(gameOf(flavor))
      .filter(({ side }) => side === faction || side === "both")
      .filter(
        ({ classes }) => !classes || !className || classes.split(", ").includes(className.toLowerCase()),
      )
      .map(({ name }) => ({ name, faction })),
  );

/** The same race if it can be this class, else another one, if possible of the same side. */
export function raceFor(
  flavor: string,
  className: string,
  now: { race?: string; faction?: string } = {},
): Race {
  const able = raceOptions(flavor, className);
  const ofSide = able.filter(({ faction }) => !now.faction || faction === now.faction);
  return ofSide.find(({ name }) => name === now.race) ?? ofSide[0] ?? able[0]!;
}

// --- Levels ---

export const maxLevelFor = (flavor: string): number => inGame(games, flavor)?.lastLevel ?? defaultLevel;

export const defaultLevel = 60;

/** The first talent point comes at level 10. Each further level gives one more. */
export function talentPointsFor(level: number | null | undefined, flavor: string): number {
  const whole = Math.floor(level || defaultLevel);
  return Math.max(0, Math.min(whole, maxLevelFor(flavor)) - firstTalentLevel + 1);
}
