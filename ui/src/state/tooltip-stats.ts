import { gameOf, inGame, type ByGame } from "../bridge/flavors";
import { gearTotals, schools, weaponSkills, type GearTotals } from "./item-stats";

// Reads from tooltips which statistics items give.

// --- Ratings ---

type Raises = (keyof GearTotals)[];
const anyHit: Raises = ["hitPct", "spellHitPct"];
const anyCrit: Raises = ["critPct", "spellCritPct"];

/**
 * How many points of a rating give one percent at the highest level. The first game has percentages on gear, and no
 * ratings.
 */
const ratings: ByGame<Record<string, [points: number, raises: Raises]>> = {
  era: {},
  forever: {
    hit: [10, anyHit],
    "critical strike": [14, anyCrit],
    haste: [10, ["hastePct"]],
    defense: [1, ["defense"]],
    dodge: [12, ["dodgePct"]],
    parry: [15, ["parryPct"]],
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
/** Reads "Equip: Improves hit rating by 18." and "+18 Hit Rating". Also "+512 Hit", which means the same. */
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

/**
 * Effects that are not always active do not count: those of a whole set, of the right gems, of using the item, of luck,
 * or against some enemies only.
 */
const isPassing =
  /^\(\d+\)|^(?:Set|Socket Bonus|Use|Chance on hit):|when fighting|\bagainst\b|\bfor \d+ sec/i;

const attributes: Raises = ["strength", "agility", "stamina", "intellect", "spirit"];

/** Gear for several classes lists the attributes of all of them if the reader needs none. */
const eitherOf: Raises[] = [
  ["agility", "strength"],
  ["agility", "intellect"],
  ["strength", "intellect"],
  ["agility", "strength", "intellect"],
];

const numberOf = (text = ""): number => Number(text.replaceAll(",", ""));
/** "#" stands for the number, which may contain commas: "+1,234 Stamina". */
const rule = (...patterns: string[]): RegExp =>
  new RegExp(patterns.join("|").replaceAll(" ", "\\s+").replaceAll("#", "(-?[\\d,]+(?:\\.\\d+)?)"), "i");

/**
 * The first rule that matches a line decides to which statistic its number belongs. On WoW Forever, some lines of the
 * first game mean more.
 */
const lineRules: [rule: RegExp, adds: Raises, addsOnForever?: Raises][] = [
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
  [rule("chance to hit by #%"), ["hitPct"], anyHit],
  [rule("critical strike with all spells and attacks by #%"), anyCrit],
  [rule("critical strike with spells by #%", "^\\+#% Spell Critical"), ["spellCritPct"]],
  [rule("critical strike by #%", "^\\+#% Critical"), ["critPct"], anyCrit],
  [rule("attack speed and casting speed by #%", "^\\+#% Haste"), ["hastePct"]],
  [rule("chance to be dodged or parried by #%"), ["expertisePct"]],
  [rule("(?:Restores |^\\+?)# mana (?:per|every) 5 sec", "\\+# MP5"), ["mp5"]],
  [rule("^#% Increased Critical (?:Damage|Effect)"), ["critDamagePct"]],
  [rule("Defense \\+#", "^\\+# Defense$"), ["defense"]],
  ...weaponSkills.map((skill): [RegExp, Raises] => [rule(`^Equip: Increased ${skill} \\+#`), [skill]]),
  [rule("dodge an attack by #%", "^\\+#% Dodge"), ["dodgePct"]],
  [rule("parry an attack by #%"), ["parryPct"]],
  [rule("block attacks with a shield by #%"), ["blockPct"]],
];

/** Adds the statistics from one line. */
function addStatLine(totals: GearTotals, text: string, flavor: string): void {
  const line = text.trim();
  if (isPassing.test(line) || addRating(totals, line, flavor)) return;
  for (const [pattern, adds, addsOnForever = adds] of lineRules) {
    const found = pattern.exec(line);
    if (!found) continue;
    for (const key of gameOf(flavor) === "forever" ? addsOnForever : adds)
      totals[key] += numberOf(found.slice(1).find(Boolean));
    return;
  }
}

/** Gear for healers has a smaller bonus for damage in the same sentence. */
const healing = /healing done by up to ([\d,]+) and damage done by up to ([\d,]+).*/i;
const healingGem = /^(\+[\d,]+ Healing)\W+(?:and )?\+?([\d,]+) Spell Damage/i;
/**
 * Lines with two effects, such as "+18 Spell Power & +1% Hit", "+12 Agility & 3% Increased Critical Damage" and
 * "Defense +7/Stamina +10".
 */
const between = /\s*(?:&|\/|,|\band\b)\s*(?=\+)|\s*&\s*|\s+and\s+(?=\d+%)|(?<=\+\d+%?)\s*\/\s*/;

/** One line may have two effects. Older games write the number at the end: "Agility +15". */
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

/** The statistics in the item's tooltip, together with its enchant. */
interface Told {
  tooltipLines?: readonly string[] | null;
  enchantText?: string;
}

/**
 * Removes the line with the enchant from the tooltip. Otherwise the enchant would count twice, and stay in a build
 * after it was changed.
 */
export function withoutEnchant<Item extends Told>(item: Item): Item {
  const { enchantText, tooltipLines } = item;
  const at = (tooltipLines ?? []).findLastIndex((line) => line.replace(/^Enchanted:\s*/, "") === enchantText);
  return at < 0 ? item : { ...item, tooltipLines: tooltipLines!.filter((_, index) => index !== at) };
}

export function addItem(totals: GearTotals, { tooltipLines, enchantText = "" }: Told, flavor: string): void {
  for (const thing of [...(tooltipLines ?? []), enchantText].flatMap(thingsIn))
    addStatLine(totals, thing, flavor);
}

/** The statistics of an item and its enchant. */
export function itemStatTotals(item: Told, flavor: string): GearTotals {
  const totals = gearTotals();
  addItem(totals, item, flavor);
  return totals;
}

// --- Sockets ---

const hasSockets: ByGame<boolean> = {
  era: false,
  forever: false,
  burning_crusade: true,
  mists: true,
  retail: true,
};

/** The effect in a line such as "+8 Strength", or the name of an empty "Red Socket". */
const thingOf = (line: string): string | undefined =>
  /^\+[\d,]+%? (\D.*)$|^(.+ Socket)$/.exec(line)?.slice(1).find(Boolean);
/** Only gems have two effects in one line, or ratings without a whole sentence. */
const isForSocket = (thing: string): boolean =>
  /&|\band\b|\+|\b(?:Rating|Damage|Healing|Socket)$/.test(thing);

/**
 * Finds the gems and empty sockets in a tooltip. They come right after the item's own statistics. An item lists each of
 * its own statistics only once, so a second line with the same one is a gem.
 */
export function socketsOf({ tooltipLines }: Told, flavor: string) {
  const lines = [...(tooltipLines ?? [])];
  const things = lines.map(thingOf);
  const first = things.findIndex((thing, at) => thing && (isForSocket(thing) || things.indexOf(thing) < at));
  if (first < 0 || !inGame(hasSockets, flavor)) return { own: lines, gems: [], count: 0 };
  const length = [...things, undefined].indexOf(undefined, first) - first;
  const filled = lines.splice(first, length);
  return { own: lines, gems: filled.filter((line) => !line.endsWith(" Socket")), count: length };
}

/** Uses the same gems for another item, which may have more or fewer sockets. */
export const gemsFor = (sockets: number, gems: readonly string[]): string[] =>
  gems.length === 0 ? [] : Array.from({ length: sockets }, (_, at) => gems[Math.min(at, gems.length - 1)]!);
