import enchants from "../../../../data/game/enchants.tsv?raw";
import enchantSlots from "../../../../data/game/enchant-slots.tsv?raw";
import type { EquippedItem } from "../../bridge/armory";
import { gameOf } from "../../bridge/flavors";
import { tableByGame } from "../../bridge/game-table";
import type { StatSet } from "../item-stats";
import { itemStatTotals } from "../tooltip-stats";
import {
  canCarryShield,
  fightsWithPairs,
  hasRangedPlace,
  isShot,
  isTwoHanded,
  isWeapon,
  kindOf,
  mainHand,
  offHand,
  rangedPlace,
  type Gear,
  type Wearer,
} from "../wearing";
import { isForOthers, roleOf } from "./worth";

// The enchants that players use.

// --- Where ---

/** Enchants that need a profession are left out, because most players do not have it. */
const enchantable = tableByGame(enchantSlots, (cell) => ({
  places: cell("only") === "enchanters only" ? [] : cell("slotId").split(",").map(Number),
}));

const bodyParts: Record<number, string> = {
  1: "head",
  2: "neck",
  3: "shoulder",
  5: "chest",
  7: "legs",
  8: "feet",
  9: "wrist",
  10: "hands",
  11: "ring",
  12: "ring",
  15: "back",
  [rangedPlace]: "ranged",
};

/** The table's words for the items that are or could be worn at this place. */
function thingsFor(wearer: Wearer, place: number, worn: Gear | undefined): string[] {
  if (place !== mainHand && place !== offHand) return [bodyParts[place] ?? ""];
  const isArcher = wearer.className === "Hunter" && !hasRangedPlace(wearer.flavor);
  if (!worn && place === mainHand) return isArcher ? ["ranged", "weapon"] : ["weapon", "two-hand weapon"];
  if (!worn) {
    const shield = canCarryShield(wearer) ? ["shield"] : [];
    return ["off hand", ...shield, ...(fightsWithPairs(wearer) ? ["weapon"] : [])];
  }
  if (!isWeapon(worn)) return [kindOf(worn) === "Shield" ? "shield" : "off hand"];
  if (isShot(kindOf(worn))) return ["ranged", "weapon"];
  return isTwoHanded(worn, wearer.flavor) ? ["weapon", "two-hand weapon"] : ["weapon"];
}

// --- What ---

const gameWords = {
  "mana every 5 s": "MP5",
  "to all stats": "all stats",
  "to the main stat": "primary stat",
};

/** Reads effects such as "34 attack power, 16 hit rating". If an enchant has no numbers, only its name counts. */
function statsIn(gives: string, flavor: string): string {
  const isCounted = (enchantText: string) =>
    Object.values(itemStatTotals({ enchantText }, flavor)).some(Boolean);
  return Object.entries(gameWords)
    .reduce((text, [plain, own]) => text.replace(plain, own), gives)
    .replace(/\b[a-z](?=\w\w)/g, (letter) => letter.toUpperCase())
    .split(", ")
    .map((one) => `+${one}`)
    .filter(isCounted)
    .join(", ");
}

const enchantsOf = tableByGame(enchants, (cell) => ({
  things: cell("slot").split(", "),
  roles: cell("roles"),
  enchantId: Number(cell("enchantId")),
  name: cell("enchant").replace(/^Enchant .* - /, ""),
  gives: cell("gives"),
  note: cell("note"),
}));

/** Enchants that are well known among players of Classic Era. */
export const enchantSuggestions: Record<number, string[]> = {
  1: ["+100 Health", "+8 Strength", "+8 Agility", "+18 Spell Power & +1% Hit"],
  3: ["+30 Attack Power", "+18 Spell Power", "+33 Healing", "+5 All Resistances"],
  5: ["+4 All Stats", "+100 Health", "+100 Mana"],
  7: ["+100 Health", "+8 Strength", "+18 Spell Power"],
  8: ["Minor Speed", "+7 Agility", "+7 Stamina"],
  9: ["+9 Stamina", "+9 Strength", "+7 Intellect", "+24 Healing"],
  10: ["+15 Agility", "+7 Strength", "+20 Fire Power", "+20 Frost Power", "+20 Shadow Power"],
  15: ["+3 Agility", "+5 All Resistances", "+70 Armor"],
  16: ["Crusader", "+30 Spell Power", "+55 Healing", "+15 Agility", "+25 Agility"],
  17: ["+7 Stamina", "+9 Spirit", "+15 Agility"],
  18: ["+7 Scope Damage", "+3% Hit Scope"],
};

interface Suggestion {
  /** The text for a build: "Greater Agility (+12 Agility)". */
  text: string;
  /** The enchant's effect, and who can use it. */
  told: string;
}

type Enchant = ReturnType<typeof enchantsOf>[number];

function suggest({ name, gives, note }: Enchant, flavor: string): Suggestion {
  const stats = statsIn(gives, flavor);
  const text = name && stats ? `${name} (${stats})` : name || stats;
  return { text, told: [gives, note].filter(Boolean).join(" · ") };
}

/** The enchants that somebody of this class would use. What only his class has, such as runes, is better than the others. */
function usedBy(className: string, enchants: readonly Enchant[]): readonly Enchant[] {
  const own = enchants.filter(({ note }) => note === `${className.toLowerCase()}s only`);
  return own.length > 0 ? own : enchants.filter(({ note }) => !note.endsWith(" only"));
}

/** Good enchants for a place, or for the item that is worn there. Empty if the game has none. */
export function suggestionsFor(wearer: Wearer, weights: StatSet, place: number, worn?: Gear): Suggestion[] {
  const { flavor, className } = wearer;
  const game = gameOf(flavor);
  if (!enchantable(game).some(({ places }) => places.includes(place))) return [];
  if (game === "era") return (enchantSuggestions[place] ?? []).map((text) => ({ text, told: "" }));
  const things = thingsFor(wearer, place, worn);
  const role = roleOf(className, weights);
  const fitting = enchantsOf(game)
    .filter((one) => one.things.some((thing) => things.includes(thing)))
    .filter(({ roles }) => !roles || roles.split(",").includes(role));
  return usedBy(className, fitting)
    .map((one) => suggest(one, flavor))
    .filter(({ text }) => !isForOthers(wearer, weights, itemStatTotals({ enchantText: text }, flavor)));
}

/** The text of an enchant on an item. Both the game and the comparison of gear recognise enchants by their numbers. */
export function enchantOf(text: string, flavor: string): Pick<EquippedItem, "enchantId" | "enchantText"> {
  const enchantText = text.trim();
  const known = enchantsOf(gameOf(flavor)).find(
    (one) => one.name && enchantText.startsWith(one.name) && suggest(one, flavor).text === enchantText,
  );
  return { enchantId: known?.enchantId ?? 0, enchantText };
}
