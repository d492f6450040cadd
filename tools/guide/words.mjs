// The style of the guide's texts: short orders, as from a friend who knows the way.
import { quests } from "./quests.mjs";

export const list = (parts) =>
  parts.length < 2 ? parts.join("") : `${parts.slice(0, -1).join(", ")} and ${parts.at(-1)}`;
// A list of quest names without duplicates. Some names contain "and", so the list gets an extra comma.
export function listNames(names) {
  const parts = [...new Set(names)];
  if (parts.length < 2 || !parts.some((name) => name.includes(" and "))) return list(parts);
  return `${parts.slice(0, -1).join(", ")}, and ${parts.at(-1)}`;
}
// The form of a name in ids: "the Crossroads" becomes "crossroads".
export const keyOf = (name) =>
  name
    .toLowerCase()
    .replace(/^the /, "")
    .replace(/[^a-z]+/g, "-");
export const sentence = (text) => text[0].toUpperCase() + text.slice(1).replace(/([!?])\.$/, "$1");

// Chooses one of several texts. The same id always gets the same text.
export function pick(id, choices) {
  return choices[(Math.imul(id, 2654435761) >>> 8) % choices.length];
}

const unchanging =
  /(?:^| )(meat|fur|blood|dust|silk|venom|ore|wool|cloth|hair|moss|weed|residue|essence|water|powder|liquid|coal|mucus|lumber|gear|jewelry|guano|wood|oil|sap|slime|tools|supplies|goods|scraps|remains|parts|eggs|claws|bones|spores|bracers|quilboar|undead|dead|felsworn|fish|ambercorn|ambers?|feathers|logs|plans|reports|earthfury|ichor|ectoplasm|herbs|rations|brethren|sand|offal|down|incense|equipment|snuff|salt|fuel|game|port|ale|rum|soil|haze|ash|tar|rubble)$/i;
const irregular = {
  wolf: "wolves",
  thief: "thieves",
  man: "men",
  woman: "women",
  foot: "feet",
  tooth: "teeth",
  elf: "elves",
  dwarf: "dwarves",
  knife: "knives",
  leaf: "leaves",
  staff: "staves",
  hoof: "hooves",
  calf: "calves",
  larva: "larvae",
  ox: "oxen",
  elven: "elven",
  shaman: "shamans",
  matriarch: "matriarchs",
  patriarch: "patriarchs",
};

export function plural(name) {
  const of = /^(.+?)( (?:of|from|in|with) .+)$/.exec(name);
  if (of) return plural(of[1]) + of[2];
  if (unchanging.test(name) || name.includes(":")) return name;
  const word = /[^ -]+$/.exec(name)[0];
  const front = name.slice(0, name.length - word.length);
  if (/[^u]man$/i.test(word) && !/shaman|human/i.test(word)) return `${name.slice(0, -2)}en`;
  const match = irregular[word.toLowerCase()];
  if (match) return front + (/^[A-Z]/.test(word) ? sentence(match) : match);
  if (/(s|x|z|ch|sh)$/.test(word))
    return /[^s]s$/.test(word) && !/(us|is|as|os)$/.test(word) ? name : `${name}es`;
  if (/[^aeiou]y$/.test(word)) return `${name.slice(0, -1)}ies`;
  return `${name}s`;
}

// Names that stand for a kind of enemies, not for a single one. Somewhere a quest asks for several of them.
const kinds = new Set([
  "Devilsaur",
  "Vilebranch Kidnapper",
  "Minor Manifestation of Fire",
  "Corrupt Minor Manifestation of Water",
]);
for (const { needs } of quests.values())
  for (const { deed, count, what, sources } of needs) {
    const names = deed === "kill" ? [what] : deed === "get" ? [sources[0]?.name ?? ""] : [];
    for (const { name, isKind } of sources) if (isKind) kinds.add(name);
    if (count > 1 && count < 99) for (const name of names) if (!/^\S*'\S*$/.test(name)) kinds.add(name);
  }
const lastWords = new Set(
  [...kinds]
    .map((name) => name.split(" ").at(-1))
    .concat(
      "Graverobber Digger Footpad Thug Bodyguard Guard Sentry Ogre Yeti Soldier Raider Hunter Mage Stalker Shadowstalker Surveyor Marshal Clunk Augur".split(
        " ",
      ),
    ),
);
const ranked =
  /^(Boss|Lord|Lady|Captain|Chief|Commander|Lieutenant|Sergeant|Overseer|Supervisor|Foreman|Prince|Princess|King|Queen|Warlord|General|Baron|High|Highlord|Grand|Overlord|Cauldron|Old|Archmage|Doctor|Prospector|Cannoneer|Houndmaster|Blacksmith|Farmer|Clerk|Magistrate|Huntsman|Cavalier|Vile Priestess) /;
export const isKind = (name) =>
  !ranked.test(name) &&
  (kinds.has(name) ||
    (name.includes(" ") && !/ (of|the) /.test(name) && lastWords.has(name.split(" ").at(-1))));
export const the = (name) =>
  /^(the|an?) /i.test(name)
    ? `the${name.slice(name.indexOf(" "))}`
    : /^((?! of ).)*('s |s' )|^\d/.test(name)
      ? name
      : `the ${name}`;
export const article = (name) =>
  /^(the|an?|some) |^[A-Z]\S*'s? /i.test(name) ? name : `${/^[aeiou]/i.test(name) ? "an" : "a"} ${name}`;
export const someone = (name) => (isKind(name) ? article(name) : name);
export const isPerson = (name) =>
  !/^(pile|heap) of |\b(chest|crate|box|sack|barrel|cache|urn|safe|locker|strongbox|documents?|papers|book|tome|tablet|altar|cauldron|stone|egg|plant|tree|rock|cage|wagon|keg|grave|coffin|statue|map|pool|mound|toolbox|forge|heart|machine|pylon|brazier|shrine|reliquary|carcass|hatchery)s?$/i.test(
    name,
  );

const points = ["east", "northeast", "north", "northwest", "west", "southwest", "south", "southeast"];
export function direction([ax, ay], [bx, by]) {
  // On the game's map west is +x and north is +y.
  return points[(Math.round(Math.atan2(by - ay, ax - bx) / (Math.PI / 4)) + 8) % 8];
}

// The names of maps as they appear within a sentence.
export const inText = (zone) =>
  /^(?!Tirisfal).*(Mountains|Foothills|Highlands|Plaguelands|Wetlands|Glades|Badlands|Lands|Steppes|Gorge|Sorrows)$/.test(
    zone,
  )
    ? `the ${zone}`
    : zone.replace(/^The /, "the ");

// In English, one is "in" a village but "at" a post.
export const atTown = (town) =>
  `${/(Post|Den|Camp|Crossroads|Plateau|Outpost|Retreat|Sepulcher|Point|Chapel|Bulwark|Crest|Hold|Refuge|Taurajo|Narache|Mojache|Malaka'jin)/.test(town) ? "at" : "in"} ${town}`;

// Reads who gives or takes a quest: a person, a poster, an object, or a thing that somebody drops.
export function person(name) {
  const drop = /^item (.+) \(dropped by (.+)\)$/.exec(name);
  if (drop) return { name: drop[2], loot: drop[1].replace(/^(the|an?) /i, "") };
  if (name.startsWith("item "))
    return { name: name.slice(5), thing: `from ${the(name.slice(5))} that you find here` };
  if (/^(wanted|bounty available|kill on sight|beware of)|!$/i.test(name)) return { name, poster: true };
  if (
    /^(Strange|Dead|Captured|Homing|Malfunctioning|Great \w+ Spirit|Centaur|Unfinished|Wounded|Dying)\b/.test(
      name,
    )
  )
    return { name: `the ${name}` };
  return things.test(name) && !/^(Seer|Brave)/.test(name)
    ? { name, thing: `from ${the(name.replace(/^An? /, ""))}` }
    : { name };
}
const things =
  /\b(journal|plank|litter|remains|crate|chest|satchel|bag|poster|letter|book|tome|scroll|map|stone|altar|brazier|grave|figurine|plaque|egg|shipment|cage|bones?|trap|drop|dirt|cactus|plant|pylon|keg|device|machine|barrel|urn|sarcophagus|corpse|tablet|totem|construct|console|shredder|panel|valve|cauldron|hoard|outhouse|pack|shard|treasure|diary|raft|shield|correspondence|brand|rug|strongbox|hoofprint|idol|parcel|keystone|cabinet|log|secret|plan|lockbox|disc|badge|torch|tombstone)s?\b/i;
