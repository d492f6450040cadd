// The way from level 1 to 60, one leg after another, like one would plan it on a map. Everything else is computed from
// these tables. The fields of a leg:
//
//   who        the crowd that takes the leg
//   zones      where its quests begin and end
//   upTo       quests up to about this level
//   near       circles [map, x, y, yards]: only quests from people inside them
//   avoid      circles in the same form: no quests from people inside them
//   keep       quests to take in any case
//   enough     the level at the end of the leg: the least useful quests above it are left out
//   home       the town to which the hearthstone should lead
//   intro      the id and text of the first step
//   all        takes every quest that is left
//   goal       the level to reach by fighting at the end
//
// Between the legs, { lessons } sends each class, or some of the classes, to learn what quests teach up to that level.
// On the way they also take other quests.
import { dungeons } from "./dungeons.mjs";
import { chainOf, lessons } from "./lessons.mjs";
import { classes, crowd, everyone, playing } from "./people.mjs";
import { quests } from "./quests.mjs";
import { keyOf } from "./words.mjs";
import { maps } from "./world.mjs";

const of = (...races) => crowd((pair) => races.includes(pair.race));
const from = (start, ...races) => crowd((pair) => pair.start === start && races.includes(pair.race));
const nurseries = [
  ["Mulgore", 44.9, 82, 620],
  ["Durotar", 43, 64, 500],
];
const everywhere = [...maps.keys()].filter((zone) => zone !== "Zephras Isle");
const spot = (zone, x, y) => ({ zone, x, y });

const opening = [
  {
    name: "Camp Narache",
    intro: {
      id: "start-tauren",
      text: "Welcome to Mulgore! Camp Narache takes you to level 5 or 6. Take every quest you see: here they are all close by.",
    },
    who: of("tauren"),
    zones: ["Mulgore"],
    near: [["Mulgore", 44.9, 79, 500]],
    from: spot("Mulgore", 44.9, 77.1),
    upTo: 5,
  },
  {
    name: "Valley of Trials",
    intro: {
      id: "start-valley-of-trials",
      text: "Welcome to the Valley of Trials! Everything here is a minute apart, so take all the quests you see.",
    },
    who: of("orc", "troll"),
    zones: ["Durotar"],
    near: [["Durotar", 43, 64, 500]],
    from: spot("Durotar", 43.3, 68.5),
    upTo: 5,
  },
  {
    name: "Deathknell",
    intro: {
      id: "start-undead",
      text: "Welcome back to the living, more or less. Deathknell takes you to level 6 without a long walk.",
    },
    who: of("undead"),
    zones: ["Tirisfal Glades"],
    near: [["Tirisfal Glades", 30, 63, 450]],
    from: spot("Tirisfal Glades", 30.2, 71.7),
    upTo: 5,
  },
  { name: "Tirisfal", who: of("undead"), zones: ["Tirisfal Glades", "Undercity"], home: "Brill", upTo: 11 },
  {
    name: "Thendal Grove",
    intro: {
      id: "001",
      text: "Welcome to Zephras Isle! You start in Thendal Grove, and the isle feeds you until about level 13.",
    },
    who: of("skyborne"),
    zones: ["Zephras Isle"],
    near: [["Zephras Isle", 43, 25, 500]],
    from: spot("Zephras Isle", 42.8, 23.4),
    upTo: 5,
  },
  {
    name: "Zephras",
    who: of("skyborne"),
    zones: ["Zephras Isle"],
    home: "Valanaar",
    upTo: 13,
    enough: 13,
    keep: [95349],
  },
  { lessons: 10, who: of("skyborne"), zones: ["Zephras Isle"] },
  {
    name: "Mulgore",
    who: from("tauren", "tauren", "orc", "troll"),
    zones: ["Mulgore", "Thunder Bluff"],
    avoid: nurseries,
    home: "Bloodhoof Village",
    upTo: 11,
  },
  {
    name: "Durotar",
    who: from("durotar", "tauren", "orc", "troll"),
    zones: ["Durotar", "Orgrimmar"],
    avoid: nurseries,
    home: "Razor Hill",
    upTo: 11,
    keep: [5726, 5727],
  },
  {
    name: "Skywatcher Plateau",
    who: of("skyborne"),
    zones: ["Mulgore"],
    near: [["Mulgore", 31.1, 10.6, 300]],
    upTo: 13,
    ahead: 5,
    keep: [95350],
  },
  {
    name: "Home to Durotar",
    who: from("tauren", "orc", "troll"),
    zones: ["Durotar", "Orgrimmar"],
    avoid: nurseries,
    upTo: 11,
    enough: 12,
    keep: [5726, 5727],
  },
  {
    name: "Thrall",
    who: of("skyborne"),
    zones: ["Orgrimmar"],
    near: [["Orgrimmar", 32, 37, 100]],
    upTo: 13,
    ahead: 2,
    keep: [98024],
  },
  { lessons: 12, who: everyone },
  {
    name: "Crossroads",
    who: everyone,
    zones: ["The Barrens", "Orgrimmar"],
    home: "the Crossroads",
    upTo: 14,
  },
  { lessons: 16, who: everyone },
  {
    name: "Camp Taurajo",
    who: everyone,
    zones: ["The Barrens", "Thunder Bluff", "Stonetalon Mountains"],
    home: "the Crossroads",
    upTo: 18,
    keep: [1489, 1490],
  },
  {
    lessons: 20,
    who: everyone,
    classes: classes.filter((name) => !["priest", "rogue", "shaman"].includes(name)),
  },
  {
    lessons: 20,
    who: everyone,
    classes: ["priest", "rogue", "shaman"],
    zones: ["The Barrens", "Orgrimmar", "Thunder Bluff"],
  }, // the other places are on the way
];

const to30 = [
  {
    name: "Stonetalon",
    who: everyone,
    zones: ["Stonetalon Mountains", "Ashenvale", "The Barrens"],
    home: "the Crossroads",
    upTo: 21,
  },
  {
    name: "Silverpine",
    who: everyone,
    zones: ["Undercity", "Silverpine Forest", "Hillsbrad Foothills"],
    home: "Tarren Mill",
    upTo: 24,
  },
  { lessons: 20, who: everyone },
  {
    name: "Ashenvale",
    who: everyone,
    zones: ["Ashenvale", "Stonetalon Mountains"],
    home: "Splintertree Post",
    upTo: 26,
  },
];

const to35 = [
  {
    name: "Thousand Needles",
    who: everyone,
    zones: ["Thousand Needles", "The Barrens", "Thunder Bluff", "Mulgore"],
    avoid: nurseries,
    home: "Freewind Post",
    upTo: 29,
  },
  { lessons: 30, who: everyone, classes: classes.filter((name) => name !== "warrior") },
  {
    lessons: 30,
    who: everyone,
    classes: ["warrior"],
    zones: ["The Barrens", "Thunder Bluff", "Orgrimmar"],
    keep: [1791],
  },
  {
    name: "Hillsbrad",
    who: everyone,
    zones: ["Hillsbrad Foothills", "Undercity", "Alterac Mountains"],
    home: "Tarren Mill",
    upTo: 31,
  },
  {
    name: "Shimmering Flats",
    who: everyone,
    zones: ["Thousand Needles", "The Barrens", "Orgrimmar", "Thunder Bluff"],
    home: "Orgrimmar",
    upTo: 31,
  },
  {
    name: "Arathi",
    who: everyone,
    zones: ["Arathi Highlands", "Hillsbrad Foothills", "Alterac Mountains", "Undercity"],
    home: "Hammerfall",
    upTo: 33,
  },
  { name: "Grom'gol", who: everyone, zones: ["Stranglethorn Vale"], home: "Grom'gol Base Camp", upTo: 34 },
];
const to40 = [
  {
    name: "Desolace",
    who: everyone,
    zones: ["Desolace", "Orgrimmar", "Thunder Bluff"],
    home: "Shadowprey Village",
    upTo: 35,
  },
  {
    name: "Dustwallow",
    who: everyone,
    zones: ["Dustwallow Marsh", "The Barrens", "Orgrimmar", "Thousand Needles"],
    home: "Brackenwall Village",
    upTo: 37,
  },
  {
    name: "Stranglethorn",
    who: everyone,
    zones: ["Stranglethorn Vale", "Swamp of Sorrows", "Duskwood"],
    home: "Booty Bay",
    upTo: 38,
  },
];
const to45 = [
  {
    name: "Badlands",
    who: everyone,
    zones: ["Badlands", "Arathi Highlands", "Alterac Mountains", "Undercity", "Hillsbrad Foothills"],
    home: "Kargath",
    upTo: 40,
  },
  { lessons: 40, who: everyone },
  {
    name: "Desolace again",
    who: everyone,
    zones: ["Desolace", "Feralas", "Orgrimmar", "Thunder Bluff"],
    home: "Shadowprey Village",
    upTo: 41,
  },
  {
    name: "Booty Bay",
    who: everyone,
    zones: ["Stranglethorn Vale", "Swamp of Sorrows", "Duskwood"],
    home: "Booty Bay",
    upTo: 43,
    keep: [1424, 1429],
  },
  {
    name: "Gadgetzan",
    who: everyone,
    zones: ["Tanaris", "Thousand Needles", "Dustwallow Marsh", "Orgrimmar"],
    home: "Gadgetzan",
    upTo: 45,
  },
];
const to50 = [
  {
    name: "Feralas",
    who: everyone,
    zones: ["Feralas", "Thunder Bluff", "Tanaris"],
    home: "Camp Mojache",
    upTo: 46,
  },
  {
    name: "Hinterlands",
    who: everyone,
    zones: ["The Hinterlands", "Undercity", "Alterac Mountains", "Arathi Highlands"],
    home: "Revantusk Village",
    upTo: 48,
    keep: [1444],
  },
  {
    name: "Searing Gorge",
    who: everyone,
    zones: ["Searing Gorge", "Badlands", "Burning Steppes"],
    home: "Kargath",
    upTo: 49,
  },
  {
    name: "Azshara",
    who: everyone,
    zones: ["Azshara", "Orgrimmar", "Tanaris", "Feralas"],
    home: "Orgrimmar",
    upTo: 50,
  },
];
const to55 = [
  {
    name: "Un'Goro",
    who: everyone,
    zones: ["Un'Goro Crater", "Tanaris", "Orgrimmar", "Thunder Bluff", "The Barrens"],
    home: "Gadgetzan",
    upTo: 52,
  },
  {
    name: "Blasted Lands",
    who: everyone,
    zones: ["Swamp of Sorrows", "Blasted Lands", "Stranglethorn Vale"],
    home: "Stonard",
    upTo: 52,
  },
  {
    name: "Felwood",
    who: everyone,
    zones: ["Felwood", "Azshara", "Orgrimmar", "Ashenvale", "Winterspring"],
    home: "Bloodvenom Post",
    upTo: 54,
  },
  {
    name: "Burning Steppes",
    who: everyone,
    zones: ["Burning Steppes", "Badlands", "Searing Gorge"],
    home: "Kargath",
    upTo: 54,
  },
];
const to60 = [
  {
    name: "Western Plaguelands",
    who: everyone,
    zones: ["Western Plaguelands", "Undercity", "Tirisfal Glades", "Eastern Plaguelands"],
    home: "the Undercity",
    upTo: 57,
  },
  {
    name: "Winterspring",
    who: everyone,
    zones: ["Winterspring", "Felwood", "Moonglade", "Orgrimmar", "Thunder Bluff", "Azshara"],
    home: "Everlook",
    upTo: 59,
  },
  {
    name: "Silithus",
    who: everyone,
    zones: ["Silithus", "Un'Goro Crater", "Tanaris", "Thunder Bluff"],
    home: "Cenarion Hold",
    upTo: 60,
  },
  {
    name: "Eastern Plaguelands",
    who: everyone,
    zones: ["Eastern Plaguelands", "Western Plaguelands", "Undercity", "Tirisfal Glades"],
    home: "Light's Hope Chapel",
    upTo: 60,
    all: true,
  },
  {
    name: "The last errands",
    who: everyone,
    zones: [
      "Azshara",
      "Silithus",
      "Felwood",
      "Winterspring",
      "Moonglade",
      "Tanaris",
      "Un'Goro Crater",
      "Swamp of Sorrows",
      "Blasted Lands",
      "Stranglethorn Vale",
    ],
    upTo: 60,
    all: true,
    goal: 60,
  },
];

const chapters = {
  opening,
  "level-30": to30,
  "level-35": to35,
  "level-40": to40,
  "level-45": to45,
  "level-50": to50,
  "level-55": to55,
  "level-60": to60,
};
const key = (leg) => ({ ...leg, key: keyOf(leg.name) });
export const legs = Object.entries(chapters)
  .flatMap(([chapter, some]) =>
    some.flatMap((leg, i) =>
      (leg.lessons
        ? lessonLegs(leg, some.slice(0, i).findLast((one) => one.name).name)
        : [
            leg,
            ...dungeons
              .filter((one) => one.after === leg.name)
              .map((one) => ({ ...one, who: everyone, zones: [], upTo: 60 })),
          ]
      ).map((one) => key({ ...one, chapter })),
    ),
  )
  .map((leg, index) => ({ ...leg, index }));

// Makes an extra leg for each class that can learn something from quests at this level. It comes after the leg `after`.
function lessonLegs(
  { lessons: level, who, zones = everywhere, classes: some = classes, keep: others = [] },
  after,
) {
  return some.flatMap((name) => {
    const chains = lessons.filter((one) => one.class === name && one.level <= level).map(chainOf);
    const isForThem = (id) => quests.get(id).classes.includes(name);
    const keep = [...chains.flatMap((chain) => [...chain.quests]), ...others.filter(isForThem)];
    return chains.length
      ? [
          {
            name: `${name} lessons after ${after}`,
            chains,
            keep,
            who: playing(who, name),
            zones,
            upTo: level + 5,
          },
        ]
      : [];
  });
}
