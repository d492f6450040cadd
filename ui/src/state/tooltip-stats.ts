import { expansionOf, inGame, type ByGame } from "../bridge/flavors";
import { gearTotals, schools, weaponSkills, type GearTotals } from "./item-stats";

// What items give, read from the lines of their tooltips.

// --- Ratings ---

type Raises = (keyof GearTotals)[];
const anyHit: Raises = ["hitPct", "spellHitPct"];
const anyCrit: Raises = ["critPct", "spellCritPct"];

/** All games but the first have points in place of percents on gear: so many make one, at the highest level. */
const ratings: ByGame<Record<string, [points: number, raises: Raises]>> = {
  era: {},
  forever: {
    hit: [10, anyHit],
    "critical strike": [14, anyCrit],
    haste: [10, ["hastePct"]],
    defense: [1, ["defense"]],
    dodge: [12, ["dodgePct"]],
    parry: [20, ["parryPct"]],
    block: [5, ["blockPct"]],
  },
  burning_crusade: {
    hit: [15.77, ["hitPct"]],
    "spell hit": [12.62, ["spellHitPct"]],
    "critical strike": [22.08, ["critPct"]],
    "spell critical strike": [22.08, ["spellCritPct"]],
    "spell critical": [22.08, ["spellCritPct"]],
    haste: [15.77, ["hastePct"]],
    "spell haste": [15.77, ["hastePct"]],
    expertise: [15.77, ["expertisePct"]],
    defense: [2.365, ["defense"]],
    dodge: [18.92, ["dodgePct"]],
    parry: [23.65, ["parryPct"]],
    block: [7.88, ["blockPct"]],
  },
  mists: {
    hit: [340, anyHit],
    "critical strike": [600, anyCrit],
    haste: [425, ["hastePct"]],
    mastery: [600, ["masteryPct"]],
    expertise: [340, ["expertisePct"]],
    dodge: [885, ["dodgePct"]],
    parry: [885, ["parryPct"]],
  },
  retail: {
    "critical strike": [46, anyCrit],
    haste: [44, ["hastePct"]],
    mastery: [46, ["masteryPct"]],
    versatility: [54, ["versatilityPct"]],
  },
};

const ratingNames = [...new Set(Object.values(ratings).flatMap(Object.keys))].join("|");
/** "Equip: Improves hit rating by 18.", "+18 Hit Rating", and only "+512 Hit" since nothing else is meant. */
const ratingRule = new RegExp(
  `^(?:Equip: )?(?:\\+(?<before>[\\d,]+) |(?:Improves|Increases) (?:your )?(?:shield )?)(?<name>${ratingNames})` +
    `(?: rating| skill)?(?: by (?<behind>[\\d,]+))?\\.?$`,
  "i",
);

function addRating(totals: GearTotals, line: string, flavor: string): boolean {
  const { name, before, behind } = ratingRule.exec(line)?.groups ?? {};
  const [points, raises] = inGame(ratings, flavor)?.[(name ?? "").toLowerCase()] ?? [];
  if (!points || !raises) return false;
  for (const key of raises) totals[key] += numberOf(before ?? behind) / points;
  return true;
}

// --- Tooltip lines ---

/** What a whole set, the right gems, a button, luck or the right enemy gives is not always there. */
const isPassing = /^\(\d+\)|^(?:Set|Socket Bonus|Use|Chance on hit):|when fighting|\bfor \d+ sec/i;

const attributes: Raises = ["strength", "agility", "stamina", "intellect", "spirit"];

/** Gear for several classes names the attributes of all of them to a player who needs none. */
const eitherOf: Raises[] = [
  ["agility", "strength"],
  ["agility", "intellect"],
  ["strength", "intellect"],
  ["agility", "strength", "intellect"],
];

const numberOf = (text = ""): number => Number(text.replaceAll(",", ""));
/** "#" stands for the number, which may have thousands: "+1,234 Stamina". */
const rule = (...patterns: string[]): RegExp =>
  new RegExp(patterns.join("|").replaceAll(" ", "\\s+").replaceAll("#", "(-?[\\d,]+(?:\\.\\d+)?)"), "i");

/** The first rule that fits a line tells what its number adds to. */
const lineRules: [rule: RegExp, adds: Raises][] = [
  [rule("^\\(# damage per second\\)"), ["damagePerSecond"]],
  [rule("^\\+?# (?:Reinforced )?Armor$"), ["armor"]],
  [rule("^\\+# Health$"), ["health"]],
  [rule("^\\+# Mana$"), ["mana"]],
  [rule("^\\+?# All Stats$"), attributes],
  ...attributes.map((key): [RegExp, Raises] => [rule(`^\\+?# ${key}$`), [key]]),
  [rule("^\\+# Primary Stat$"), ["strength", "agility", "intellect"]],
  ...eitherOf.map((keys): [RegExp, Raises] => [rule(`^\\+# ${keys.join(" or ")}$`), keys]),
  [rule("attack power by # in .*forms? only", "\\+# attack power in .*forms? only"), ["formPower"]],
  [rule("\\+# ranged Attack Power", "ranged attack power by #"), ["shotPower"]],
  [rule("\\+# Attack Power", "Increases attack power by #"), ["attackPower"]],
  [
    rule(
      "damage and healing done by magical spells and effects by up to #",
      "\\+# (?:Spell (?:Power|Damage)|Healing and Spell Damage|Damage and Healing Spells)",
      "Increases spell power by #",
    ),
    ["spellPower", "healingPower"],
  ],
  ...schools.map((school): [RegExp, Raises] => [
    rule(
      `damage done by ${school} spells and effects by up to #`,
      `^\\+# ${school} (?:Spell )?(?:Power|Damage)`,
    ),
    ["spellPower", school],
  ]),
  [rule("damage done by magical spells and effects by up to #", "^\\+# Damage Spells$"), ["spellPower"]],
  [rule("healing done by (?:magical )?spells and effects by up to #", "\\+# Healing"), ["healingPower"]],
  [rule("attacks ignore # of your opponent's armor"), ["ignoredArmor"]],
  [rule("healing done by [\\w' ,]+ by up to #"), ["oneHealing"]],
  [rule("damage (?:done by|of) [\\w' ,]+ by up to #"), ["oneDamage"]],
  [rule("(?:energy|rage) cost of [\\w' ,]+ by #", "damage of [\\w' ,]+ by #\\.$"), ["oneStrike"]],
  [rule("chance to hit with all spells and attacks by #%", "^\\+#% Hit\\b"), anyHit],
  [rule("chance to hit with spells by #%", "^\\+#% Spell Hit\\b"), ["spellHitPct"]],
  [rule("chance to hit by #%"), ["hitPct"]],
  [rule("critical strike with all spells and attacks by #%"), anyCrit],
  [rule("critical strike with spells by #%", "^\\+#% Spell Critical"), ["spellCritPct"]],
  [rule("critical strike by #%", "^\\+#% Critical"), ["critPct"]],
  [rule("(?:Restores |^\\+?)# mana (?:per|every) 5 sec", "\\+# MP5"), ["mp5"]],
  [rule("^#% Increased Critical (?:Damage|Effect)"), ["critDamagePct"]],
  [rule("Defense \\+#", "^\\+# Defense$"), ["defense"]],
  ...weaponSkills.map((skill): [RegExp, Raises] => [rule(`^Equip: Increased ${skill} \\+#`), [skill]]),
  [rule("dodge an attack by #%"), ["dodgePct"]],
  [rule("parry an attack by #%"), ["parryPct"]],
  [rule("block attacks with a shield by #%"), ["blockPct"]],
];

/** Adds what one line tells. */
function addStatLine(totals: GearTotals, text: string, flavor: string): void {
  const line = text.trim();
  if (isPassing.test(line) || addRating(totals, line, flavor)) return;
  for (const [pattern, adds] of lineRules) {
    const found = pattern.exec(line);
    if (!found) continue;
    for (const key of adds) totals[key] += numberOf(found.slice(1).find(Boolean));
    return;
  }
}

/** What helps healers gives a smaller part to damage, which is told in one breath. */
const healing = /healing done by up to ([\d,]+) and damage done by up to ([\d,]+).*/i;
const healingGem = /^(\+[\d,]+ Healing)\W+(?:and )?\+?([\d,]+) Spell Damage/i;
/** "+18 Spell Power & +1% Hit", "+12 Agility & 3% Increased Critical Damage", "Defense +7/Stamina +10". */
const between = /\s*(?:&|\/|,|\band\b)\s*(?=\+)|\s*&\s*|\s+and\s+(?=\d+%)|(?<=\+\d+%?)\s*\/\s*/;

/** One line may tell two things. Older games put the number behind: "Agility +15". */
function thingsIn(line: string): string[] {
  return line
    .replace(/^Equip: Increases (?=healing done by up to)/, "")
    .replace(healing, "+$1 Healing & +$2 Damage Spells")
    .replace(healingGem, "$1 & +$2 Damage Spells")
    .replace(/^(\+[^(]+) \(.*\)$/, "$1") // "+409 Mastery (Reforged from Haste)"
    .replace(/^[^+(]+ \((\+.*)\)$/, "$1") // "Greater Agility (+12 Agility)"
    .split(between)
    .map((one) => one.trim().replace(/^([a-z][a-z ]*?) \+([\d,]+%?)$/i, "+$2 $1"));
}

/** What gear tells of itself, with the enchant that was put on it. */
interface Told {
  tooltipLines?: readonly string[] | null;
  enchantText?: string;
}

/** The game writes the enchant among the lines of the tooltip, too. There it would count twice, and stay in a plan. */
export function withoutEnchant<Item extends Told>(item: Item): Item {
  const { enchantText, tooltipLines } = item;
  const at = (tooltipLines ?? []).findLastIndex((line) => line.replace(/^Enchanted:\s*/, "") === enchantText);
  return at < 0 ? item : { ...item, tooltipLines: tooltipLines!.filter((_, index) => index !== at) };
}

export function addItem(totals: GearTotals, { tooltipLines, enchantText = "" }: Told, flavor: string): void {
  for (const thing of [...(tooltipLines ?? []), enchantText].flatMap(thingsIn))
    addStatLine(totals, thing, flavor);
}

/** What an item gives by itself, with its enchant. */
export function itemStatTotals(item: Told, flavor: string): GearTotals {
  const totals = gearTotals();
  addItem(totals, item, flavor);
  return totals;
}

// --- Sockets ---

/** The first game has none. */
const hasSockets = (flavor: string): boolean => expansionOf(flavor) > 1;

/** "+8 Strength", or an empty "Red Socket". */
const thingOf = (line: string): string | undefined =>
  /^\+[\d,]+%? (\D.*)$|^(.+ Socket)$/.exec(line)?.slice(1).find(Boolean);
/** Only what is put into sockets gives two things at once, or ratings without a sentence around them. */
const isForSocket = (thing: string): boolean =>
  /&|\band\b|\+|\b(?:Rating|Damage|Healing|Socket)$/.test(thing);

/** An item tells each thing once that it gives by itself, and right behind what fills its sockets. */
export function socketsOf({ tooltipLines }: Told, flavor: string) {
  const lines = [...(tooltipLines ?? [])];
  const things = lines.map(thingOf);
  const first = things.findIndex((thing, at) => thing && (isForSocket(thing) || things.indexOf(thing) < at));
  if (first < 0 || !hasSockets(flavor)) return { own: lines, gems: [], count: 0 };
  const length = [...things, undefined].indexOf(undefined, first) - first;
  const filled = lines.splice(first, length);
  return { own: lines, gems: filled.filter((line) => !line.endsWith(" Socket")), count: length };
}

/** The same gems in another item, which may have more sockets or fewer. */
export const gemsFor = (sockets: number, gems: readonly string[]): string[] =>
  gems.length === 0 ? [] : Array.from({ length: sockets }, (_, at) => gems[Math.min(at, gems.length - 1)]!);
