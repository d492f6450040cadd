// Characters follow the companion's window to level 60, in the manners in which people play. Here some do, each time the
// same; all 58 in every manner take a quarter of an hour:
//     EVERYBODY=1 node --test tests/guide/players.test.mjs
import { test } from "node:test";

import { characters, none } from "./characters.mjs";
import { playJourneys } from "./journeys.mjs";

const raceOf = { tauren: "Tauren", orc: "Orc", troll: "Troll", undead: "Scourge", skyborne: "Skyborne" };
const homeOf = {
  tauren: "Mulgore",
  orc: "Durotar",
  troll: "Durotar",
  undead: "Tirisfal Glades",
  skyborne: "Zephras Isle",
};
const manners = ["window", "modest", "alone", "fickle", "german", "russian", "korean"];
const some = 2; // characters for each manner

const playing = (manner, first) =>
  characters
    .filter((_, i) => process.env.EVERYBODY || (i + first) % Math.ceil(characters.length / some) === 0)
    .map(({ race, class: name, start }) => ({
      race: raceOf[race],
      class: name.toUpperCase(),
      zone: homeOf[race],
      start,
      manner,
    }));

test("nobody is asked for what cannot be done, however they play", async () => {
  const complaints = [];
  const journeys = manners.flatMap((manner, i) => playing(manner, 5 * i));
  for (const { race, class: name, manner, faults, level } of await playJourneys(journeys, 4)) {
    const complain = (text) => complaints.push(`${race} ${name}, ${manner}: ${text}`);
    faults.forEach(complain);
    if (level < 60) complain(`ends at ${level}`);
  }
  none(complaints);
});
