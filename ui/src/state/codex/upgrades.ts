import { webApi } from "../../bridge/web";
import { itemStatTotals, statDeltas, type StatDelta } from "../item-stats";

// What an item would change for the player's own characters.

const slots: Record<string, number[]> = {
  HEAD: [1],
  NECK: [2],
  SHOULDER: [3],
  CLOAK: [15],
  CHEST: [5],
  ROBE: [5],
  WRIST: [9],
  HAND: [10],
  WAIST: [6],
  LEGS: [7],
  FEET: [8],
  FINGER: [11, 12],
  TRINKET: [13, 14],
  WEAPON: [16, 17],
  "2HWEAPON": [16],
  WEAPONMAINHAND: [16],
  WEAPONOFFHAND: [17],
  SHIELD: [17],
  HOLDABLE: [17],
  RANGED: [18],
  RANGEDRIGHT: [18],
  THROWN: [18],
  RELIC: [18],
};

/** Where a character can wear an item of the game's word for its slot. */
export const equipLocSlots = (equipLoc = ""): number[] =>
  slots[
    equipLoc
      .trim()
      .toUpperCase()
      .replace(/^INVTYPE_/, "")
  ] ?? [];

interface Equipped {
  slot: number;
  itemId: number;
  name: string;
  quality: number;
  itemLevel?: number | null;
  tooltipLines?: string[];
}

export interface OwnCharacter {
  name: string;
  realm: string;
  level: number;
  className: string;
  specName: string;
  equipment?: Equipped[];
}

interface CharacterRow {
  flavor: string;
  realm: string;
  realmSlug?: string;
  name: string;
}

const charactersAtMost = 6;

export async function readOwnCharacters(flavor: string): Promise<OwnCharacter[]> {
  const { characters = [] } = await webApi.getMyArmoryCharacters<{ characters?: CharacterRow[] }>();
  const ofFlavor = characters.filter((character) => !flavor || character.flavor === flavor);
  const loads = ofFlavor
    .slice(0, charactersAtMost)
    .map(({ realmSlug, realm, name }) =>
      webApi.getArmoryCharacter<OwnCharacter>(realmSlug || realm, name, flavor).catch(() => null),
    );
  return (await Promise.all(loads)).filter((character) => character !== null);
}

// --- Who can wear it ---

const armor = ["Cloth", "Leather", "Mail", "Plate"];

/** The heaviest armor of each class, and what it fights with. Whatever is not named anywhere is for everybody. */
const classes: Record<string, [armor: string, weapons: RegExp]> = {
  Warrior: ["Plate", /^(?!wand)/i],
  Paladin: ["Plate", /axe|sword|mace|polearm|shield/i],
  "Death Knight": ["Plate", /axe|sword|mace|polearm/i],
  Hunter: ["Mail", /axe|sword|polearm|sta(ff|ves)|dagger|fist|bow|gun|thrown/i],
  Shaman: ["Mail", /axe|mace|sta(ff|ves)|dagger|fist|shield/i],
  Evoker: ["Mail", /axe|sword|mace|sta(ff|ves)|dagger|fist/i],
  Rogue: ["Leather", /one-handed|dagger|fist|bow|gun|thrown/i],
  Druid: ["Leather", /mace|polearm|sta(ff|ves)|dagger|fist/i],
  Monk: ["Leather", /one-handed|polearm|sta(ff|ves)|fist/i],
  "Demon Hunter": ["Leather", /one-handed|dagger|fist|warglaive/i],
  Priest: ["Cloth", /one-handed mace|sta(ff|ves)|dagger|wand/i],
  Mage: ["Cloth", /one-handed sword|sta(ff|ves)|dagger|wand/i],
  Warlock: ["Cloth", /one-handed sword|sta(ff|ves)|dagger|wand/i],
};
/** Everywhere but in Retail, the heaviest armor of these is learnt. */
const learnt = ["Plate", "Mail"];
const learntAt = 40;

interface Gear {
  flavor: string;
  reqLevel: number;
  typeLabel: string;
  subtypeLabel: string;
  tooltipLines?: readonly string[];
}

export function canWear({ level, className }: OwnCharacter, item: Gear): boolean {
  if (level < item.reqLevel) return false;
  const forClasses = item.tooltipLines?.find((line) => line.startsWith("Classes:"));
  if (forClasses && !forClasses.includes(className)) return false;
  const [heaviest, weapons] = classes[className] ?? [];
  if (!heaviest || !weapons) return true;
  const type = item.subtypeLabel;
  if (item.typeLabel === "Weapon" || /^shield/i.test(type)) return weapons.test(type);
  if (type === heaviest && learnt.includes(type) && item.flavor !== "retail") return level >= learntAt;
  return armor.indexOf(type) <= armor.indexOf(heaviest);
}

const changesAtMost = 4;

interface Wearable {
  id: number;
  itemLevel: number;
  equipLoc: string;
  tooltipLines: readonly string[];
}

export interface Upgrade {
  /** What the character wears there; of two the weaker. */
  worn: Equipped | undefined;
  verdict: string;
  look: "same" | "better" | "worse" | "even";
  changes: StatDelta[];
}

const levelOf = ({ itemLevel }: Equipped): number => itemLevel ?? 0;

export function upgradeFor(item: Wearable, { equipment = [] }: OwnCharacter): Upgrade {
  const places = equipLocSlots(item.equipLoc);
  const [worn] = equipment
    .filter(({ slot }) => places.includes(slot))
    .sort((one, other) => levelOf(one) - levelOf(other));
  if (worn?.itemId === item.id) return { worn, verdict: "Equipped", look: "same", changes: [] };

  const [then, now] = [worn, item].map((one) => itemStatTotals(one?.tooltipLines));
  const changes = statDeltas(then!, now!).slice(0, changesAtMost);
  if (!worn) return { worn, verdict: "Empty Slot", look: "better", changes };
  const gap = item.itemLevel > 0 ? item.itemLevel - levelOf(worn) : 0;
  if (gap > 0) return { worn, verdict: `+${gap} ilvl`, look: "better", changes };
  if (gap < 0) return { worn, verdict: `${gap} ilvl`, look: "worse", changes };
  return { worn, verdict: "Even ilvl", look: "even", changes };
}
