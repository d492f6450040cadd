// What the guide says: short, in the imperative, as a friend who knows the way.
import { phrases as told } from "./hints.mjs";
import { quests } from "./quests.mjs";

export const list = (parts) =>
  parts.length < 2 ? parts.join("") : `${parts.slice(0, -1).join(", ")} and ${parts.at(-1)}`;
// A name as a part of an id: "the Crossroads" is "crossroads".
export const keyOf = (name) =>
  name
    .toLowerCase()
    .replace(/^the /, "")
    .replace(/[^a-z]+/g, "-");
export const sentence = (text) => text[0].toUpperCase() + text.slice(1).replace(/([!?])\.$/, "$1");

// The same choice for the same thing on every run.
export function pick(id, choices) {
  return choices[(Math.imul(id, 2654435761) >>> 8) % choices.length];
}

const unchanging =
  /(?:^| )(meat|fur|blood|dust|silk|venom|ore|wool|cloth|hair|moss|weed|residue|essence|water|powder|liquid|coal|mucus|lumber|gear|jewelry|guano|wood|oil|sap|slime|tools|supplies|goods|scraps|remains|parts|eggs|claws|bones|spores|bracers|quilboar|undead|fish|ambercorn|ambers?|feathers|logs|plans|reports|earthfury|ichor|ectoplasm|herbs|rations|brethren|sand|offal|down|incense|equipment|snuff|salt|fuel|game|port|ale|rum|soil|haze|ash|tar)$/i;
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
};

function plural(name) {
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

// Kinds of enemies, told from named ones by being asked for in numbers somewhere.
const kinds = new Set(["Devilsaur"]);
for (const quest of quests.values())
  for (const need of quest.needs.split("; ")) {
    const many = /^slay (\d+) ([^(]+)/.exec(need) ?? /^get (\d+) .*\(from (.+)\)$/.exec(need);
    if (many && +many[1] > 1 && +many[1] < 99 && !/^\S*'\S*$/.test(many[2])) kinds.add(many[2].trim());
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
  /^(Lord|Lady|Captain|Chief|Commander|Lieutenant|Sergeant|Overseer|Supervisor|Foreman|Prince|Princess|King|Queen|Warlord|General|Baron|High|Highlord|Grand|Overlord|Cauldron|Old|Archmage|Doctor|Prospector|Cannoneer|Houndmaster|Blacksmith|Farmer|Clerk|Magistrate|Huntsman|Cavalier|Vile Priestess) /;
const isKind = (name) =>
  !ranked.test(name) &&
  (kinds.has(name) ||
    (name.includes(" ") && !/ (of|the) /.test(name) && lastWords.has(name.split(" ").at(-1))));
export const the = (name) =>
  /^(the|an?) /i.test(name)
    ? `the${name.slice(name.indexOf(" "))}`
    : /'s |s' |^\d/.test(name)
      ? name
      : `the ${name}`;
const article = (name) =>
  /^(the|an?|some) |^[A-Z]\S*'s? /i.test(name) ? name : `${/^[aeiou]/i.test(name) ? "an" : "a"} ${name}`;
export const someone = (name) => (isKind(name) ? article(name) : name);
const isPerson = (name) =>
  !/^(pile|heap) of |\b(chest|crate|box|sack|barrel|cache|urn|safe|locker|strongbox|documents?|papers|book|tome|tablet|altar|cauldron|stone|egg|plant|tree|rock|cage|wagon|keg|grave|coffin|statue|map|pool|mound|toolbox|forge|heart|machine|pylon|brazier|shrine|reliquary|carcass|hatchery)s?$/i.test(
    name,
  );

// One line of a quest's needs, as {verb, text}: "kill" "10 Mottled Boars".
function need(part, { isNew, isEach }) {
  let found;
  const count = (number, name) =>
    number && +number > 1 ? `${/^\d/.test(name) ? "" : `${number} `}${plural(name)}` : the(name);
  const where = / \(([^)]*)\)$/.exec(part)?.[1];
  const bare = part.replace(/ \([^)]*\)$/, "");
  if ((found = /^slay (\d+) (.+)$/.exec(bare)))
    return { verb: "kill", text: isKind(found[2]) || isNew ? count(found[1], found[2]) : found[2], where };
  if ((found = /^slay (.+)$/.exec(bare)))
    return { verb: "kill", text: isKind(found[1]) ? plural(found[1]) : found[1], where };
  if ((found = /^get (?:(\d+) )?(.+?) \(from (.+)\)$/.exec(part))) {
    const [, number, item, source] = found;
    const many = +(number ?? 1) > 1;
    const text = count(number, item);
    if (plural(source.toLowerCase()) === plural(item.toLowerCase()))
      return { verb: many ? "gather" : "pick up", text };
    const named = !many && /'s? /.test(item) && source.includes(item.split("'")[0].split(" ").at(-1));
    const from =
      isKind(source) && !named
        ? many
          ? plural(source)
          : article(source)
        : isPerson(source)
          ? many && !named
            ? plural(source)
            : source
          : many
            ? plural(source)
            : the(source);
    if (!many && item.includes(source)) return { verb: "get", text };
    return { verb: many ? "collect" : "get", text, from: ` from ${from}`, rare: !many && kinds.has(source) };
  }
  if ((found = /^(?:get )?(\d+) (.+)$/.exec(bare)))
    return { verb: +found[1] > 1 ? "collect" : "get", text: count(found[1], found[2]), where };
  if ((found = /^get (.+)$/.exec(bare))) return { verb: "get", text: the(found[1]), where };
  if ((found = /^(head|pelt|eggs) of (.+)$/i.exec(bare)))
    return { verb: "get", text: `the ${found[1].toLowerCase()} of ${found[2]}`, where };
  if ((found = /^(find|use|destroy|free) (\d+) (.+)$/.exec(bare)))
    return { verb: found[1], text: isEach ? the(found[3]) : count(found[2], found[3]), where };
  if ((found = /^use ([A-Z].+)$/.exec(bare))) return { verb: "use", text: the(found[1]), where };
  if (/^reach the place$/.test(bare)) return null;
  return { verb: "", text: bare, where };
}

// The needs as lines for the card and as one phrase for the sentence.
export function needsOf(quest) {
  if (told[quest.id])
    return { lines: [sentence(told[quest.id])], phrase: told[quest.id], told: true, places: [], rare: false };
  const all = quest.needs.split("; ").filter(Boolean);
  const errands = /^(go to|return to|bring .* to) /;
  const parts = [
    ...new Set(all.some((part) => !errands.test(part)) ? all.filter((part) => !errands.test(part)) : all),
  ];
  // Three things to use, each with the number 3: that is how many there are together.
  const isEach = parts.length > 1 && parts.every((part) => part.startsWith(`use ${parts.length} `));
  if (/^Taming the Beast/.test(quest.name) && parts[0].startsWith("find ")) {
    const phrase = `tame ${article(parts[0].slice(5))} with the rod you got`;
    return { lines: [sentence(phrase)], phrase, places: [], rare: false };
  }
  const needs = parts.map((part) => need(part, { isNew: quest.isNew, isEach })).filter(Boolean);
  const lines = needs.map(({ verb, text, from = "", where }) =>
    sentence(`${verb ? `${verb} ` : ""}${text}${from}${where ? ` (${where})` : ""}`),
  );
  const phrases = [];
  for (const one of needs) {
    const last = phrases.at(-1);
    if (last && last.verb === one.verb && one.verb) last.things.push(one);
    else phrases.push({ verb: one.verb, things: [one] });
  }
  const places = [...new Set(needs.map((one) => one.where).filter((where) => where && /^[A-Z]/.test(where)))];
  const vague =
    !quest.at && needs.map((one) => one.where).filter((where) => where && !places.includes(where))[0];
  return {
    lines,
    phrase:
      list(phrases.map(({ verb, things }) => `${verb ? `${verb} ` : ""}${listOf(things)}`)) +
      (vague ? ` (${vague})` : ""),
    told: phrases.some((one) => !one.verb),
    places,
    rare: needs.some((one) => one.rare),
  };
}

// Who has several of the things is named once.
function listOf(things) {
  const texts = [];
  for (let i = 0; i < things.length; i++) {
    const { from = "" } = things[i];
    const some = [things[i].text];
    while (from && things[i + 1]?.from === from) some.push(things[++i].text);
    texts.push(list(some) + from);
  }
  return texts.length > 1 && texts.some((text) => / and /.test(text)) ? texts.join(", and ") : list(texts);
}

const points = ["east", "northeast", "north", "northwest", "west", "southwest", "south", "southeast"];
export function direction([ax, ay], [bx, by]) {
  // On the game's map west is +x and north is +y.
  return points[(Math.round(Math.atan2(by - ay, ax - bx) / (Math.PI / 4)) + 8) % 8];
}

// Maps as people say them within a sentence.
export const inText = (zone) =>
  /^(?!Tirisfal).*(Mountains|Foothills|Highlands|Plaguelands|Glades|Badlands|Lands|Steppes|Gorge|Sorrows)$/.test(
    zone,
  )
    ? `the ${zone}`
    : zone.replace(/^The /, "the ");

// One is in a village, but at a post.
export const atTown = (town) =>
  `${/(Post|Den|Camp|Crossroads|Plateau|Outpost|Retreat|Sepulcher|Point|Chapel|Bulwark|Crest|Hold|Refuge|Taurajo|Narache|Mojache|Malaka'jin)/.test(town) ? "at" : "in"} ${town}`;

// Who or what a quest comes from or goes to: a person, a poster, a thing to use, or loot of somebody.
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
