import type { EquippedItem } from "../../bridge/armory";
import { normalizeFlavor } from "../../bridge/flavors";
import { shirtAndTabard } from "../wearing";
import { firstTalentLevel } from "./talents";

// What the game offers: places for gear, classes, races and levels.

export interface GearSlot {
  slot: number;
  label: string;
  shortLabel: string;
  /** Drawn where nothing is worn. */
  emptyIcon: string;
}

const place = (slot: number, label: string, emptyIcon: string, shortLabel = label): GearSlot => ({
  slot,
  label,
  shortLabel,
  emptyIcon,
});

/** The places around the character, as in the game's own window. */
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

export const gearSlot = (slot: number): GearSlot =>
  gearSlots.find((known) => known.slot === slot) ?? place(slot, `Slot ${slot}`, "inv_misc_questionmark");

/** Without what is worn for its looks. */
export function averageItemLevel(equipment: readonly EquippedItem[]): number {
  const levels = equipment
    .filter(({ slot, itemLevel }) => !shirtAndTabard.includes(slot) && itemLevel > 0)
    .map(({ itemLevel }) => itemLevel);
  if (levels.length === 0) return 0;
  return Math.round(levels.reduce((sum, level) => sum + level, 0) / levels.length);
}

// --- Classes ---

interface ClassInfo {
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
  "Demon Hunter": "Rage",
  Evoker: "Mana",
};
export const armoryClasses: readonly ClassInfo[] = Object.entries(powerTypes).map(([name, powerType]) => ({
  name,
  icon: classIcon(name),
  powerType,
}));

const classicClasses = 9;
const mistsClasses = 11;

export function classesFor(flavor: string): readonly ClassInfo[] {
  const id = normalizeFlavor(flavor);
  if (id === "retail") return armoryClasses;
  return armoryClasses.slice(0, id === "classic" ? mistsClasses : classicClasses);
}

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

const alliance = ["Human", "Dwarf", "Night Elf", "Gnome"];
const horde = ["Orc", "Undead", "Tauren", "Troll"];
const races = (ofAlliance: string[] = [], ofHorde: string[] = []): Race[] => [
  ...[...alliance, ...ofAlliance].map((name): Race => ({ name, faction: "Alliance" })),
  ...[...horde, ...ofHorde].map((name): Race => ({ name, faction: "Horde" })),
];
const laterRaces = races(["Draenei", "Worgen", "Pandaren"], ["Blood Elf", "Goblin"]);
const racesByFlavor: Record<string, Race[]> = {
  forever: races(["Skyborne"], ["Skyborne"]),
  classic_anniversary: races(["Draenei"], ["Blood Elf"]),
  classic: laterRaces,
  retail: laterRaces,
};
const firstRaces = races();
export const raceOptions = (flavor: string): readonly Race[] =>
  racesByFlavor[normalizeFlavor(flavor)] ?? firstRaces;

// --- Levels ---

const maxLevels: Record<string, number> = { classic_anniversary: 70, classic: 90, retail: 90 };
export const maxLevelFor = (flavor: string): number => maxLevels[normalizeFlavor(flavor)] ?? 60;

export const defaultLevel = 60;

/** The first point comes with level 10, and one more with each level after. */
export function talentPointsFor(level: number | null | undefined, flavor: string): number {
  const whole = Math.floor(level || defaultLevel);
  return Math.max(0, Math.min(whole, maxLevelFor(flavor)) - firstTalentLevel + 1);
}
