// Measures how long players take to reach level 60 if they do what the companion's window says, if they follow the
// route's own order, and if they leave out the elite quests. Plays eight characters, with dungeons and the experience
// that quests give.
//     node bench/guide/journeys.mjs
import { playJourneys } from "../../tests/guide/journeys.mjs";

const characters = [
  ["Orc", "WARRIOR", "Durotar", "durotar"],
  ["Orc", "WARLOCK", "Durotar", "durotar"],
  ["Troll", "HUNTER", "Durotar", "durotar"],
  ["Tauren", "DRUID", "Mulgore", "tauren"],
  ["Tauren", "SHAMAN", "Mulgore", "tauren"],
  ["Scourge", "MAGE", "Tirisfal Glades", "durotar"],
  ["Scourge", "PALADIN", "Tirisfal Glades", "durotar"],
  ["Skyborne", "ROGUE", "Zephras Isle", "durotar"],
];
const manners = ["window", "order", "modest", "alone"];

const journeys = await playJourneys(
  manners.flatMap((manner) =>
    characters.map(([race, name, zone, start]) => ({ race, class: name, zone, start, manner })),
  ),
  4,
);
const columns = ["hours", "km", "skipped", "unseen", "refused", "stayed", "level"];
const line = (name, row) =>
  console.log(
    name.padEnd(24),
    columns.map((key) => row[key].toFixed(key === "hours" ? 1 : 0).padStart(8)).join(""),
  );
console.log("".padEnd(24), columns.map((name) => name.padStart(8)).join(""));
for (const manner of manners) {
  const rows = journeys.filter((one) => one.manner === manner);
  for (const row of rows) line(`${row.race} ${row.class}`, row);
  const mean = (key) => rows.reduce((sum, row) => sum + row[key], 0) / rows.length;
  line(`by the ${manner}`, Object.fromEntries(columns.map((key) => [key, mean(key)])));
}
