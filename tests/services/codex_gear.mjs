// Gear for every class in each client, with tooltips in the game's own words. There are some pieces for each kind of
// armor and weapon, and for each role. The names are invented.

/** For each role: a word for the items' names, and how much of each statistic they give. */
const purposes = {
  strength: { word: "Ironbound", gives: { strength: 1, stamina: 0.8, power: 0.6, crit: 1, hit: 1 } },
  agility: { word: "Swiftfoot", gives: { agility: 1, stamina: 0.8, power: 0.6, crit: 1, hit: 1 } },
  spells: {
    word: "Emberlit",
    gives: { intellect: 0.7, stamina: 0.6, spellPower: 1, spellHit: 1, spellCrit: 1 },
  },
  healing: {
    word: "Dewbright",
    gives: { intellect: 1, spirit: 0.6, stamina: 0.4, healing: 1, mana: 1, spellCrit: 1 },
  },
  claws: { word: "Wildheart", gives: { agility: 0.8, stamina: 0.8, forms: 1 } },
  tank: { word: "Steadfast", gives: { stamina: 1.4, strength: 0.5, defense: 1, dodge: 1, parry: 1 } },
};

/**
 * Each of these games has its own words for statistics, and larger numbers. In later games, all gear of one level has
 * the same amount of its main attribute. Only Retail's rings have none.
 */
const wordings = {
  classic: {
    size: {
      attribute: 18,
      percent: 1,
      power: 26,
      spellPower: 26,
      healing: 26,
      forms: 140,
      mana: 5,
      defense: 7,
    },
    power: (n) => `Equip: +${n} Attack Power.`,
    forms: (n) => `Equip: +${n} Attack Power in Cat, Bear, and Dire Bear forms only.`,
    spellPower: (n) =>
      `Equip: Increases damage and healing done by magical spells and effects by up to ${n}.`,
    healing: (n) => `Equip: Increases healing done by spells and effects by up to ${n}.`,
    hit: (n) => `Equip: Improves your chance to hit by ${n}%.`,
    spellHit: (n) => `Equip: Improves your chance to hit with spells by ${n}%.`,
    crit: (n) => `Equip: Improves your chance to get a critical strike by ${n}%.`,
    spellCrit: (n) => `Equip: Improves your chance to get a critical strike with spells by ${n}%.`,
    dodge: (n) => `Equip: Increases your chance to dodge an attack by ${n}%.`,
    parry: (n) => `Equip: Increases your chance to parry an attack by ${n}%.`,
    defense: (n) => `Equip: Increased Defense +${n}.`,
    mana: (n) => `Equip: Restores ${n} mana per 5 sec.`,
  },
  burning: {
    sockets: ["Red Socket", "Blue Socket"],
    size: { attribute: 32, percent: 19, power: 52, spellPower: 52, healing: 52, forms: 540, mana: 9 },
    power: (n) => `Equip: Increases attack power by ${n}.`,
    forms: (n) => `Equip: Increases attack power by ${n} in Cat, Bear, Dire Bear, and Moonkin forms only.`,
    spellPower: (n) =>
      `Equip: Increases damage and healing done by magical spells and effects by up to ${n}.`,
    healing: (n) =>
      `Equip: Increases healing done by up to ${n} and damage done by up to ${Math.ceil(n / 3)} for all magical spells and effects.`,
    hit: (n) => `Equip: Improves hit rating by ${n}.`,
    spellHit: (n) => `Equip: Improves spell hit rating by ${n}.`,
    crit: (n) => `Equip: Improves critical strike rating by ${n}.`,
    spellCrit: (n) => `Equip: Improves spell critical strike rating by ${n}.`,
    dodge: (n) => `Equip: Increases your dodge rating by ${n}.`,
    parry: (n) => `Equip: Increases your parry rating by ${n}.`,
    defense: (n) => `Equip: Increases defense rating by ${n}.`,
    mana: (n) => `Equip: Restores ${n} mana per 5 sec.`,
  },
  mists: {
    isEven: true,
    sockets: ["Yellow Socket"],
    size: { attribute: 1180, percent: 612 },
    hit: (n) => `+${n} Hit`,
    spellHit: (n) => `+${n} Hit`,
    crit: (n) => `+${n} Critical Strike`,
    spellCrit: (n) => `+${n} Mastery`,
    dodge: (n) => `+${n} Dodge`,
    parry: (n) => `+${n} Parry`,
  },
  retail: {
    isEven: true,
    size: { attribute: 212, percent: 74 },
    hit: (n) => `+${n} Haste`,
    spellHit: (n) => `+${n} Versatility`,
    crit: (n) => `+${n} Critical Strike`,
    spellCrit: (n) => `+${n} Mastery`,
    dodge: (n) => `+${n} Versatility`,
    parry: (n) => `+${n} Haste`,
  },
};
/** Hit and critical strikes are the same for attacks and spells there, and all of it is in points. */
wordings.forever = {
  ...wordings.classic,
  size: { ...wordings.classic.size, hit: 10, spellHit: 10, crit: 14, spellCrit: 14, dodge: 12, parry: 15 },
  power: (n) => `Equip: Increases attack power by ${n}.`,
  forms: (n) => `Equip: Increases attack power by ${n} in Cat, Bear, Dire Bear, and Moonkin forms only.`,
  spellPower: (n) => `Equip: Increases spell power by ${n}.`,
  healing: (n) => `Equip: Increases healing done by magical spells and effects by up to ${n}.`,
  hit: (n) => `Equip: Increases your hit by ${n}.`,
  spellHit: (n) => `Equip: Increases your hit by ${n}.`,
  crit: (n) => `Equip: Increases your critical strike by ${n}.`,
  spellCrit: (n) => `Equip: Increases your critical strike by ${n}.`,
  dodge: (n) => `Equip: Increases your dodge by ${n}.`,
  parry: (n) => `Equip: Increases your parry by ${n}.`,
  defense: (n) => `Equip: Increases defense skill by ${n}.`,
};
const attributes = ["strength", "agility", "stamina", "intellect", "spirit"];
const thousands = (number) => Math.max(1, Math.round(number)).toLocaleString("en-US");

/** The texts of relics. Each improves one spell, or one attack in animal form. */
const relics = {
  healing: (n) => `Equip: Increases healing done by Renewal by up to ${thousands(50 * n)}.`,
  spells: (n) => `Equip: Increases damage done by Spark and Ember by up to ${thousands(30 * n)}.`,
  claws: (n) => `Equip: Reduces the energy cost of Swat and Scratch by ${thousands(3 * n)}.`,
};

function linesFor(wording, purpose, might, word) {
  if (word === "RELIC") return [relics[purpose](might)];
  const { size, isEven } = wording;
  const isRetail = wording === wordings.retail;
  const hasAttribute = (key) =>
    key === "stamina" || !isRetail || (key !== "spirit" && !["NECK", "FINGER"].includes(word));
  return Object.entries(purposes[purpose].gives).flatMap(([key, part]) => {
    const share = (isEven && key !== "spirit" ? 1 : part) * might;
    if (attributes.includes(key)) {
      const name = key[0].toUpperCase() + key.slice(1);
      return hasAttribute(key) ? `+${thousands(size.attribute * share)} ${name}` : [];
    }
    return wording[key]?.(thousands((size[key] ?? size.percent) * share)) ?? [];
  });
}

/** Sockets are listed after the lines that begin with a number. The bonus needs gems of the right colours. */
function withSockets(lines, { sockets = [] }, word) {
  if (sockets.length === 0 || !["HEAD", "SHOULDER", "CHEST", "LEGS"].includes(word)) return lines;
  const place = lines.findLastIndex((line) => line.startsWith("+")) + 1;
  return [...lines.slice(0, place), ...sockets, "Socket Bonus: +4 Stamina", ...lines.slice(place)];
}

// --- What there is ---

/** The game's name for the slot, the name in tooltips, and a word for the items' names. */
const body = [
  ["HEAD", "Head", "Helm"],
  ["SHOULDER", "Shoulder", "Shoulderpads"],
  ["CHEST", "Chest", "Chestguard"],
  ["WRIST", "Wrist", "Bracers"],
  ["HAND", "Hands", "Gloves"],
  ["WAIST", "Waist", "Belt"],
  ["LEGS", "Legs", "Pants"],
  ["FEET", "Feet", "Boots"],
];
/** How much armor each kind has compared with a main attribute, and the roles that use it. */
const armor = {
  Cloth: [4, ["spells", "healing"]],
  Leather: [8, ["agility", "spells", "healing"]],
  Mail: [17, ["agility", "spells", "healing"]],
  Plate: [30, ["strength", "tank", "healing"]],
};
const small = [
  ["NECK", "Neck", "Amulet"],
  ["CLOAK", "Back", "Cloak"],
  ["FINGER", "Finger", "Ring"],
  ["TRINKET", "Trinket", "Talisman"],
];

/** The game's name for the slot, the weapon's kind in lists and in tooltips, and the roles that use it. */
const weapons = [
  ["WEAPON", "One-Handed Swords", "One-Hand   Sword", ["strength", "agility", "spells"]],
  ["WEAPON", "One-Handed Axes", "One-Hand   Axe", ["strength", "agility"]],
  ["WEAPON", "One-Handed Maces", "One-Hand   Mace", ["strength", "spells", "healing"]],
  ["WEAPON", "Daggers", "One-Hand   Dagger", ["agility", "spells"]],
  ["WEAPON", "Fist Weapons", "One-Hand   Fist Weapon", ["agility"]],
  ["2HWEAPON", "Two-Handed Swords", "Two-Hand   Sword", ["strength"]],
  ["2HWEAPON", "Two-Handed Axes", "Two-Hand   Axe", ["strength"]],
  ["2HWEAPON", "Two-Handed Maces", "Two-Hand   Mace", ["strength", "claws"]],
  ["2HWEAPON", "Polearms", "Two-Hand   Polearm", ["agility", "strength"]],
  ["2HWEAPON", "Staves", "Two-Hand   Staff", ["spells", "healing", "claws"]],
  ["SHIELD", "Shields", "Off Hand   Shield", ["tank", "healing"]],
  ["HOLDABLE", "Miscellaneous", "Held In Off-hand", ["spells", "healing"]],
  ["RANGED", "Bows", "Ranged   Bow", ["agility"]],
  ["RANGEDRIGHT", "Guns", "Ranged   Gun", ["agility"]],
  ["RANGEDRIGHT", "Crossbows", "Ranged   Crossbow", ["agility"]],
  ["RANGEDRIGHT", "Wands", "Ranged   Wand", ["spells", "healing"]],
];
const ofOldGames = [
  ["THROWN", "Thrown", "Thrown", ["agility"]],
  ["RELIC", "Librams", "Relic   Libram", ["healing"]],
  ["RELIC", "Idols", "Relic   Idol", ["healing", "claws"]],
  ["RELIC", "Totems", "Relic   Totem", ["healing", "spells"]],
];
const ofRetail = [["WEAPON", "Warglaives", "One-Hand   Warglaive", ["agility"]]];

/**
 * For each flavor: the words for statistics, the levels of three pieces of each kind, the level that they require, and
 * additional kinds of items.
 */
const clients = {
  forever: ["forever", [60, 63, 66], 60, ofOldGames],
  classic_era: ["classic", [66, 76, 88], 60, ofOldGames],
  classic_anniversary: ["burning", [115, 128, 141], 70, ofOldGames],
  classic: ["mists", [522, 535, 549], 90, []],
  retail: ["retail", [246, 259, 272], 90, ofRetail],
};
export const isFirstGame = (flavor) => ["classic", "forever"].includes(clients[flavor]?.[0]);
const grades = ["", "Grand ", "Exalted "];

const forAnybody = ["strength", "agility", "spells", "healing", "tank"];

/** All kinds of items, each with the roles that use it. */
function kindsFor(others) {
  const ofBody = body.flatMap(([word, left, noun]) =>
    Object.entries(armor).map(([subtype, [hardness, made]]) => {
      return { type: "Armor", word, subtype, line: `${left}   ${subtype}`, noun, hardness, made };
    }),
  );
  const jewels = small.map(([word, line, noun]) => {
    const subtype = word === "CLOAK" ? "Cloth" : "Miscellaneous";
    return { type: "Armor", word, subtype, line, noun, made: forAnybody };
  });
  const held = [...weapons, ...others].map(([word, subtype, line, made]) => {
    const type = ["SHIELD", "HOLDABLE", "RELIC"].includes(word) ? "Armor" : "Weapon";
    const noun = word === "HOLDABLE" ? "Orb" : line.split("   ").at(-1);
    return { type, word, subtype, line, noun, hardness: word === "SHIELD" ? 110 : 0, made };
  });
  return [...ofBody, ...jewels, ...held];
}

/** Two-handed weapons do more damage. */
function damageOf({ size }, isTwoHanded, might) {
  const second = size.attribute * might * (isTwoHanded ? 2.3 : 3);
  const [least, most] = [second * 2, second * 3.2].map(thousands);
  return [`${least} - ${most} Damage   Speed 2.60`, `(${thousands(second)}.0 damage per second)`];
}

function tooltipOf(flavor, { type, word, line, hardness }, purpose, level, grade) {
  const wording = wordings[clients[flavor][0]];
  const isTwoHanded = word === "2HWEAPON";
  const might = (isTwoHanded ? 1.8 : 1) * (1 + grade * 0.18);
  return [
    flavor === "retail" && `Item Level ${level}`,
    "Binds when picked up",
    ["FINGER", "TRINKET"].includes(word) && "Unique",
    line,
    ...(type === "Weapon" ? damageOf(wording, isTwoHanded, might) : []),
    hardness && `${thousands(wording.size.attribute * hardness * might)} Armor`,
    ...withSockets(linesFor(wording, purpose, might, word), wording, word),
  ].filter(Boolean);
}

function makeGear(flavor) {
  const [, levels, needs, others] = clients[flavor];
  const first = 300000 + Object.keys(clients).indexOf(flavor) * 10000;
  const gear = kindsFor(others).flatMap((kind) =>
    kind.made.flatMap((purpose) =>
      levels.map((level, grade) => ({
        name: `${grades[grade]}${purposes[purpose].word} ${kind.noun}`,
        quality: grade ? 4 : 3,
        level,
        needs,
        type: kind.type,
        subtype: kind.subtype,
        slot: `INVTYPE_${kind.word}`,
        icon: `inv_${kind.noun.toLowerCase().replace(" ", "_")}`,
        sell: level * 90,
        market: 0,
        from: "",
        lines: tooltipOf(flavor, kind, purpose, level, grade),
      })),
    ),
  );
  return new Map(gear.map((thing, index) => [first + index, { ...thing, id: first + index }]));
}

const made = new Map();
/** The gear by item id. */
export function gearOf(flavor) {
  if (!made.has(flavor)) made.set(flavor, clients[flavor] ? makeGear(flavor) : new Map());
  return made.get(flavor);
}

/** The slots in which our server allows each kind of item. They are the same as in the first game. */
export const placesFor = {
  INVTYPE_HEAD: [1],
  INVTYPE_NECK: [2],
  INVTYPE_SHOULDER: [3],
  INVTYPE_CHEST: [5],
  INVTYPE_ROBE: [5],
  INVTYPE_WAIST: [6],
  INVTYPE_LEGS: [7],
  INVTYPE_FEET: [8],
  INVTYPE_WRIST: [9],
  INVTYPE_HAND: [10],
  INVTYPE_FINGER: [11, 12],
  INVTYPE_TRINKET: [13, 14],
  INVTYPE_CLOAK: [15],
  INVTYPE_WEAPON: [16, 17],
  INVTYPE_2HWEAPON: [16],
  INVTYPE_WEAPONMAINHAND: [16],
  INVTYPE_WEAPONOFFHAND: [17],
  INVTYPE_SHIELD: [17],
  INVTYPE_HOLDABLE: [17],
  INVTYPE_RANGED: [18],
  INVTYPE_RANGEDRIGHT: [18],
  INVTYPE_THROWN: [18],
  INVTYPE_RELIC: [18],
};

// --- As a search finds it ---

const nowhere = {
  quality: 0,
  icon: "",
  level: 0,
  reqLevel: 0,
  subtitle: "",
  zone: "",
  matchedLine: "",
  crowdsourced: true,
  faction: "",
  marketCopper: null,
};

/** `lines` are the lines of the tooltip. */
export const row = (kind, { id, name }, facts) => ({ ...nowhere, kind, id, name, ...facts });
export const rowOfItem = (one) =>
  row("item", one, {
    quality: one.quality,
    icon: one.icon,
    level: one.level,
    reqLevel: one.needs,
    marketCopper: one.market || null,
    subtitle: [one.type, one.subtype].filter(Boolean).join(" · "),
    crowdsourced: one.id % 7 !== 5,
    lines: one.lines,
    equipLoc: one.slot,
  });
