// Measures how long players are on the road until they reach the end of the guide, and how often they cross the sea for at
// most two quests. Some do what the companion's window says, others stray in an everyday way. Plays nine characters in
// each of the three games, with dungeons and the experience that quests give.
//     node bench/guide/journeys.mjs                    # takes a quarter of an hour
//     node bench/guide/journeys.mjs window eager       # only these manners; tests/guide/journey.lua describes them
import { games } from "../../tests/guide/evenings_game.mjs";
import { playJourneys } from "../../tests/guide/journeys.mjs";

const characters = [
  ["Orc", "WARRIOR", "Durotar", "durotar"],
  ["Orc", "WARLOCK", "Durotar", "durotar"],
  ["Orc", "SHAMAN", "Durotar", "durotar"],
  ["Troll", "HUNTER", "Durotar", "durotar"],
  ["Troll", "PRIEST", "Durotar", "durotar"],
  ["Tauren", "DRUID", "Mulgore", "tauren"],
  ["Tauren", "WARRIOR", "Mulgore", "tauren"],
  ["Scourge", "MAGE", "Tirisfal Glades", "durotar"],
  ["Scourge", "ROGUE", "Tirisfal Glades", "durotar"],
];
const asked = process.argv.slice(2);
const manners = asked.length ? asked : ["window", "eager", "busy", "dungeons", "order", "modest", "alone"];

const columns = ["hours", "voyages", "km", "skipped", "unseen", "refused", "stayed"];
const line = (name, cells) => console.log(name.padEnd(32), cells.map((one) => one.padStart(8)).join(""));

line("all nine together", columns);
for (const { flavor } of games) {
  const journeys = manners.flatMap((manner) =>
    characters.map(([race, name, zone, start]) => ({ race, class: name, zone, start, manner })),
  );
  const played = await playJourneys(journeys, 4, flavor);
  for (const manner of manners) {
    const rows = played.filter((one) => one.manner === manner);
    const sum = (key) => rows.reduce((total, row) => total + row[key], 0).toFixed(0);
    line(`${flavor}, ${manner}`, columns.map(sum));
  }
}
