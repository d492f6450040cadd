// Characters follow the companion's window to level 60, in the manners in which people play. Here some do, each time the
// same; all 58 in every manner take an hour:
//     EVERYBODY=1 node --test tests/guide/players.test.mjs
import { test } from "node:test";

import { characters, none } from "./characters.mjs";
import { playJourneys, playParts } from "./journeys.mjs";

const raceOf = { tauren: "Tauren", orc: "Orc", troll: "Troll", undead: "Scourge", skyborne: "Skyborne" };
const homeOf = {
  tauren: "Mulgore",
  orc: "Durotar",
  troll: "Durotar",
  undead: "Tirisfal Glades",
  skyborne: "Zephras Isle",
};
const manners = [
  "window",
  "modest",
  "alone",
  "fickle",
  "later",
  "behind",
  "ahead",
  "updated",
  "german",
  "russian",
  "korean",
];
const diligent = ["window", "german", "russian", "korean"]; // do everything that the card says
const some = 1; // the number of characters for each manner

// Where players begin who start the guide later, and their level.
const lateStarts = [
  ["Tirisfal Glades", 12],
  ["Stonetalon Mountains", 23],
  ["Desolace", 35],
  ["Tanaris", 44],
  ["Felwood", 55],
];

const otherStarts = [
  ["Hillsbrad Foothills", 22],
  ["Thousand Needles", 26],
  ["Stranglethorn Vale", 32],
  ["Desolace", 34],
  ["Tanaris", 42],
  ["Azshara", 47],
  ["Eastern Plaguelands", 54],
];

const inGame = ({ race, class: name, start }) => ({
  race: raceOf[race],
  class: name.toUpperCase(),
  zone: homeOf[race],
  start,
});
const playing = (manner, first) =>
  characters
    .filter((_, i) => process.env.EVERYBODY || (i + first) % Math.ceil(characters.length / some) === 0)
    .map((one) => ({ ...inGame(one), manner }));

test("nobody is asked for what cannot be done, however they play", async () => {
  const complaints = [];
  const late = [...lateStarts, ...otherStarts].map(([zone, level], i) => ({
    ...playing("late", i)[0],
    zone,
    level,
  }));
  // Has done some of the quests at home that come after the first visit to the city.
  const tauren = characters.find(({ race }) => race === "tauren");
  late.push({ ...inGame(tauren), zone: "Mulgore", level: 8, manner: "late" });
  const journeys = [...manners.flatMap((manner, i) => playing(manner, 5 * i)), ...late];
  for (const { race, class: name, manner, faults, level, skipped } of await playJourneys(journeys, 4)) {
    const complain = (text) => complaints.push(`${race} ${name}, ${manner}: ${text}`);
    faults.forEach(complain);
    if (level < 60) complain(`ends at ${level}`);
    // The guide leaves out lessons that teach nothing new, and nothing else.
    if (diligent.includes(manner) && skipped > 15) complain(`is kept from ${skipped} steps`);
  }
  none(complaints);
});

// Classes whose quests have parts in different zones. Two of these quests are for everybody.
const partedQuests = { druid: [30], shaman: [1525], warlock: [1476, 1803, 7602], warrior: [1712, 553, 5096] };

test("the parts of a quest can be done in any order, and each can be skipped", async () => {
  const quests = Object.entries(partedQuests).flatMap(([name, ids]) => {
    const one = inGame(characters.find((it) => it.class === name));
    return ids.map((quest) => ({ ...one, quest }));
  });
  none(await playParts(quests, 4));
});

const longest = 1.1; // compared with the way of a player who does everything

// Players who skip something, have another level than expected or start later must not get much longer ways.
test("nobody is on the road much longer than who does everything", async () => {
  const followers = playing("window", 3);
  const others = followers.flatMap((one) => [
    ...["outdoors", "modest", "behind", "ahead", "outdoors+modest+behind"].map((manner) => ({
      ...one,
      manner,
    })),
    ...lateStarts.map(([zone, level]) => ({ ...one, zone, level, manner: "late+outdoors+modest+behind" })),
    ...lateStarts.map(([zone, level]) => ({ ...one, zone, level, manner: "late" })),
  ]);
  const complaints = [];
  const played = await playJourneys([...followers, ...others], 4);
  const diligent = played.slice(0, followers.length);
  for (const [i, { hours, manner, clicks }] of played.slice(followers.length).entries()) {
    const { race, class: name, start, zone, level = 1 } = others[i];
    const own = diligent.find((one) => one.race === race && one.class === name && one.start === start);
    const usual = own.hours - own.hoursAt[level];
    const who = `${race} ${name}, ${manner} from ${level} in ${zone}`;
    if (hours > longest * usual)
      complaints.push(`${who}: ${hours.toFixed(1)} hours, not ${usual.toFixed(1)}`);
    if (manner === "outdoors" && clicks > 25) complaints.push(`${who}: ${clicks} clicks for 23 dungeons`);
  }
  none(complaints);
});
