import { flavorInfo, type ByGame } from "../bridge/flavors";

// Where gear is worn, what kind it is, and who can wear it.

/**
 * The fields about gear that search results, entries and worn items have in common. Search results have the kind in
 * their subtitle.
 */
export interface Gear {
  equipLoc?: string;
  reqLevel?: number;
  typeLabel?: string;
  subtypeLabel?: string;
  subtitle?: string;
  tooltipLines?: readonly string[] | null;
}

export interface Wearer {
  className: string;
  level: number;
  flavor: string;
}

const linesOf = ({ tooltipLines }: Gear): readonly string[] => tooltipLines ?? [];

// --- Rules ---

/** What differs from game to game. */
interface Rules {
  /**
   * Whether bows, wands and relics have a slot of their own. If not, bows, guns and wands are carried in the main hand,
   * and relics cannot be worn.
   */
  hasRangedPlace: boolean;
  /** From this level on, armor of the class's own kind gives a bonus, so other kinds are not worn. */
  armorSkillAt: number;
  /** Whether every class can wear its heaviest armor from the first level on. */
  isBornArmored: boolean;
  /** The classes that can fight with two weapons. */
  pairs: string;
  /** Weapons that a class can use in this game, but not in all. */
  learns: Record<string, string>;
  /** The classes that can carry a two-handed weapon in each hand. */
  longArms: string;
}
const ofFirstGame: Rules = {
  hasRangedPlace: true,
  armorSkillAt: Infinity,
  isBornArmored: false,
  pairs: "Warrior, Rogue, Hunter",
  learns: {},
  longArms: "",
};
const ofMists: Rules = {
  hasRangedPlace: false,
  armorSkillAt: 50,
  isBornArmored: false,
  pairs: "Warrior, Rogue, Shaman, Death Knight, Monk",
  learns: { Rogue: "Axe", Druid: "Polearm" },
  longArms: "Warrior",
};
const rules: ByGame<Rules> = {
  era: ofFirstGame,
  forever: { ...ofFirstGame, learns: { Rogue: "Axe" } },
  burning_crusade: { ...ofFirstGame, pairs: "Warrior, Rogue, Hunter, Shaman" },
  mists: ofMists,
  retail: { ...ofMists, isBornArmored: true, pairs: `${ofMists.pairs}, Demon Hunter` },
};
const rulesOf = (flavor: string): Rules => rules[flavorInfo(flavor).game];
const isAmong = (classes: string, className: string): boolean => classes.split(", ").includes(className);

// --- Places ---

export const [mainHand, offHand, rangedPlace] = [16, 17, 18];
export const shirtAndTabard = [4, 19];

const places: Record<string, number[]> = {
  HEAD: [1],
  NECK: [2],
  SHOULDER: [3],
  BODY: [4],
  CHEST: [5],
  ROBE: [5],
  WAIST: [6],
  LEGS: [7],
  FEET: [8],
  WRIST: [9],
  HAND: [10],
  FINGER: [11, 12],
  TRINKET: [13, 14],
  CLOAK: [15],
  TABARD: [19],
  WEAPON: [mainHand, offHand],
  "2HWEAPON": [mainHand],
  WEAPONMAINHAND: [mainHand],
  WEAPONOFFHAND: [offHand],
  SHIELD: [offHand],
  HOLDABLE: [offHand],
  RANGED: [rangedPlace],
  RANGEDRIGHT: [rangedPlace],
  THROWN: [rangedPlace],
  RELIC: [rangedPlace],
};

const wordOf = (equipLoc = ""): string =>
  equipLoc
    .trim()
    .toUpperCase()
    .replace(/^INVTYPE_/, "");

export const hasRangedPlace = (flavor: string): boolean => rulesOf(flavor).hasRangedPlace;

/** The slots for an item, from the game's name for them. Empty if it is not gear. */
export function placesOf(equipLoc: string | undefined, flavor: string): number[] {
  const word = wordOf(equipLoc);
  const own = places[word] ?? [];
  if (!own.includes(rangedPlace) || hasRangedPlace(flavor)) return own;
  return word.startsWith("RANGED") ? [mainHand] : [];
}

/** In Retail, armor has the main attribute that its wearer needs. All other gear has the same one for everybody. */
const suiting = [1, 3, 5, 6, 7, 8, 9, 10, 15];
export const suitsItsWearer = ({ equipLoc }: Gear, flavor: string): boolean =>
  flavor === "retail" && placesOf(equipLoc, flavor).some((place) => suiting.includes(place));

const attribute = /(?<=^\+[\d,]+ )(?:Strength|Agility|Intellect)$/;
const attributes = /(?<=^\+[\d,]+ )(?:Strength|Agility|Intellect)(?: or (?:Strength|Intellect))*$/;

/**
 * The item with this main attribute. Its tooltip may have another one, because it shows what the player who recorded it
 * needs.
 */
export const withAttribute = <Item extends Gear>(
  item: Item,
  own: string | undefined,
  flavor: string,
): Item =>
  own && suitsItsWearer(item, flavor)
    ? { ...item, tooltipLines: linesOf(item).map((line) => line.replace(attributes, own)) }
    : item;

/** The main attribute that a character's gear shows. */
export const attributeIn = (equipment: readonly Gear[], flavor: string): string | undefined =>
  equipment
    .filter((worn) => suitsItsWearer(worn, flavor))
    .flatMap(linesOf)
    .map((line) => attribute.exec(line)?.[0])
    .find(Boolean);

// --- Kinds ---

const armor = ["Cloth", "Leather", "Mail", "Plate"] as const;

/** The game writes "One-Handed Swords" in lists and "Sword" in tooltips. */
const kinds: [kind: string, word: RegExp][] = [
  ...armor.map((kind): [string, RegExp] => [kind, new RegExp(`\\b${kind}\\b`, "i")]),
  ["Shield", /\bshields?\b/i],
  ["Axe", /\baxes?\b/i],
  ["Sword", /\bswords?\b/i],
  ["Mace", /\bmaces?\b/i],
  ["Dagger", /\bdaggers?\b/i],
  ["Fist Weapon", /\bfist\b/i],
  ["Polearm", /\bpolearms?\b/i],
  ["Staff", /\bsta(ff|ves)\b/i],
  ["Warglaive", /\bwarglaives?\b/i],
  ["Bow", /\bbows?\b/i],
  ["Crossbow", /\bcrossbows?\b/i],
  ["Gun", /\bguns?\b/i],
  ["Wand", /\bwands?\b/i],
  ["Thrown", /\bthrown\b/i],
  ["Fishing Pole", /\bfishing\b/i],
  ["Libram", /\blibrams?\b/i],
  ["Idol", /\bidols?\b/i],
  ["Totem", /\btotems?\b/i],
  ["Sigil", /\bsigils?\b/i],
];
const kindIn = (text: string | undefined): string | undefined =>
  text && kinds.find(([, word]) => word.test(text))?.[0];

/** The right column of a tooltip's line, which comes after several blanks: "Head   Plate". */
const rightOf = (line: string): string => / {3,}(\D+)$/.exec(line)?.[1] ?? "";

/** Every class can wear these, whatever material they have. */
const forEverybody = ["CLOAK", "BODY", "TABARD"];

/** The kind of an item, such as "Plate" or "Sword". Empty if the slot has only one kind, like rings and cloaks. */
export function kindOf({ equipLoc, typeLabel, subtypeLabel, subtitle, tooltipLines }: Gear): string {
  if (forEverybody.includes(wordOf(equipLoc))) return "";
  const told = [subtypeLabel, subtitle, typeLabel, ...(tooltipLines ?? []).slice(0, 6).map(rightOf)];
  return told.map(kindIn).find(Boolean) ?? "";
}

const isBodyArmor = (kind: string): boolean => (armor as readonly string[]).includes(kind);
export const isShot = (kind: string): boolean => ["Bow", "Crossbow", "Gun"].includes(kind);

export const isTwoHanded = (item: Gear | undefined, flavor: string): boolean =>
  item !== undefined &&
  (wordOf(item.equipLoc) === "2HWEAPON" || (isShot(kindOf(item)) && !hasRangedPlace(flavor)));

/** True for everything held in the hands except shields, orbs and relics. */
export const isWeapon = ({ equipLoc }: Gear): boolean => /WEAPON|RANGED|THROWN/.test(wordOf(equipLoc));

// --- Classes ---

interface Trade {
  armor: (typeof armor)[number];
  /** The level at which the class can wear this armor. */
  armorAt?: number;
  fightsWith: string;
  /** Set if the class can only use one-handed axes, swords and maces. */
  isLight?: boolean;
}

const shots = "Bow, Crossbow, Gun, Thrown";
const trades: Record<string, Trade> = {
  Warrior: { armor: "Plate", armorAt: 40,
    fightsWith: `Axe, Sword, Mace, Dagger, Fist Weapon, Polearm, Staff, Shield, ${shots}` },
  Paladin: { armor: "Plate", armorAt: 40, fightsWith: "Axe, Sword, Mace, Polearm, Shield, Libram" },
  "Death Knight": { armor: "Plate", fightsWith: "Axe, Sword, Mace, Polearm, Sigil" },
  Hunter: { armor: "Mail", armorAt: 40,
    fightsWith: `Axe, Sword, Dagger, Fist Weapon, Polearm, Staff, ${shots}` },
  Shaman: { armor: "Mail", armorAt: 40, fightsWith: "Axe, Mace, Dagger, Fist Weapon, Staff, Shield, Totem" },
  Evoker: { armor: "Mail", fightsWith: "Axe, Sword, Mace, Dagger, Fist Weapon, Staff" },
  Rogue: { armor: "Leather", isLight: true, fightsWith: `Sword, Mace, Dagger, Fist Weapon, ${shots}` },
  Druid: { armor: "Leather", fightsWith: "Mace, Dagger, Fist Weapon, Staff, Idol" },
  Monk: { armor: "Leather", isLight: true, fightsWith: "Axe, Sword, Mace, Fist Weapon, Polearm, Staff" },
  "Demon Hunter": { armor: "Leather", isLight: true, fightsWith: "Axe, Sword, Fist Weapon, Warglaive" },
  Priest: { armor: "Cloth", isLight: true, fightsWith: "Mace, Dagger, Staff, Wand" },
  Mage: { armor: "Cloth", isLight: true, fightsWith: "Sword, Dagger, Staff, Wand" },
  Warlock: { armor: "Cloth", isLight: true, fightsWith: "Sword, Dagger, Staff, Wand" },
}; // prettier-ignore

function wearsArmor({ armor: own, armorAt = 0 }: Trade, { level, flavor }: Wearer, kind: string): boolean {
  const { armorSkillAt, isBornArmored } = rulesOf(flavor);
  if (level >= armorSkillAt) return kind === own;
  const isLearnt = level >= armorAt || isBornArmored;
  const heaviest = armor.indexOf(own) - (isLearnt ? 0 : 1);
  return armor.findIndex((known) => known === kind) <= heaviest;
}

function fightsWith(trade: Trade, { className, flavor }: Wearer, item: Gear): boolean {
  const kind = kindOf(item);
  const isHeavy = ["Axe", "Sword", "Mace"].includes(kind) && isTwoHanded(item, flavor);
  if (isHeavy && trade.isLight) return false;
  if (isShot(kind) && !hasRangedPlace(flavor)) return className === "Hunter";
  return trade.fightsWith.split(", ").includes(kind) || rulesOf(flavor).learns[className] === kind;
}

/** The classes in a tooltip's line such as "Classes: Hunter, Rogue". Empty if everybody can use the item. */
const classesIn = ({ tooltipLines }: Gear): string[] | undefined =>
  tooltipLines
    ?.find((line) => line.startsWith("Classes: "))
    ?.slice("Classes: ".length)
    .split(", ");

/**
 * Whether the game lets a character wear the item and it is made for such a character. If the class or the item's kind
 * is unknown, the answer is yes.
 */
export function canWear(wearer: Wearer, item: Gear): boolean {
  if (wearer.level < (item.reqLevel ?? 0)) return false;
  if (classesIn(item)?.includes(wearer.className) === false) return false;
  const trade = trades[wearer.className];
  const kind = kindOf(item);
  if (!trade || !kind) return true;
  return isBodyArmor(kind) ? wearsArmor(trade, wearer, kind) : fightsWith(trade, wearer, item);
}

export const fightsWithPairs = ({ className, flavor }: Wearer): boolean =>
  isAmong(rulesOf(flavor).pairs, className);

export const armorOf = (className: string): string => trades[className]?.armor ?? "";
export const canCarryShield = ({ className }: Wearer): boolean =>
  trades[className]?.fightsWith.includes("Shield") ?? false;

/** Whether the class can carry a two-handed weapon in each hand. */
const hasLongArms = ({ className, flavor }: Wearer): boolean => isAmong(rulesOf(flavor).longArms, className);

/** Whether a character can wear the item in this slot. Not every class can fight with two weapons. */
export function canWearIn(wearer: Wearer, item: Gear, place: number): boolean {
  if (!canWear(wearer, item)) return false;
  const own = placesOf(item.equipLoc, wearer.flavor);
  const isSecondWeapon = place === offHand && isWeapon(item);
  if (isSecondWeapon && own.includes(mainHand) && isTwoHanded(item, wearer.flavor))
    return hasLongArms(wearer);
  if (isSecondWeapon && !fightsWithPairs(wearer)) return false;
  return item.equipLoc === undefined || own.includes(place);
}

/** The items that must be taken out of the other hand for this one. */
export function takenOffFor<Worn extends Gear & { slot: number }>(
  wearer: Wearer,
  item: Gear,
  place: number,
  equipment: readonly Worn[],
): Worn | undefined {
  if (hasLongArms(wearer)) return undefined;
  const other = { [mainHand]: offHand, [offHand]: mainHand }[place];
  const held = equipment.find(({ slot }) => slot === other);
  return isTwoHanded(place === mainHand ? item : held, wearer.flavor) ? held : undefined;
}
