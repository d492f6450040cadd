// What the way to level 60 costs players who do what the companion's window says, and those who follow the route's own
// order: eight characters, with dungeons, and with the experience that quests give.
//     node bench/guide/journeys.mjs
import { execFile } from "node:child_process";
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";

import { clientAt, startProgram } from "../../tests/drive/program.mjs";
import { levelStart, questExperience } from "../../tools/guide/experience.mjs";
import { killsExperience, quests } from "../../tools/guide/quests.mjs";
import { flightMasters, roads, straight } from "../../tools/guide/world.mjs";

const characters = [
  ["Orc", "WARRIOR", "Durotar"],
  ["Orc", "WARLOCK", "Durotar"],
  ["Troll", "HUNTER", "Durotar"],
  ["Tauren", "DRUID", "Mulgore"],
  ["Tauren", "SHAMAN", "Mulgore"],
  ["Scourge", "MAGE", "Tirisfal Glades"],
  ["Scourge", "PALADIN", "Tirisfal Glades"],
  ["Skyborne", "ROGUE", "Zephras Isle"],
];
const atOnce = 2;
const metres = 0.9144; // a yard

/** The guide as the program writes it for the game, and beside it what the quests give at each level. */
async function writeGuide(folder) {
  const program = await startProgram();
  const path = join(program.home, "game/_forever_");
  mkdirSync(path, { recursive: true });
  const client = clientAt(path, "forever");
  await program.call("install_companion_addon", { client });
  cpSync(join(client.addonsPath, "TallowickCompanion_Guide"), folder, { recursive: true });
  await program.end();

  const list = (numbers) => `{${numbers.map(Math.round).join(",")}}`;
  const levels = Array.from({ length: 60 }, (_, i) => i + 1);
  const table = (earn) => {
    const rows = [...quests.values()].map(
      (quest) => `[${quest.id}]=${list(levels.map((level) => earn(quest, level)))}`,
    );
    return `{${rows.join(",\n")}}`;
  };
  writeFileSync(
    join(folder, "facts.lua"),
    `return {levelStart=${list(levelStart.slice(1))},handIn=${table(questExperience)},work=${table(killsExperience)}}`,
  );
}

/** Sums up what a player's way tells line by line. */
function measure(lines) {
  const total = { hours: 0, km: 0 };
  const flights = new Set();
  let here = null;
  for (const [what, ...cells] of lines.map((line) => line.split("\t"))) {
    if (what === "end") {
      const [level, skipped, unseen, refused, stayed] = cells.map(Number);
      return { ...total, level, skipped, unseen, refused, stayed };
    }
    const [zone, x, y, level] = [cells[0], ...cells.slice(1).map(Number)];
    const spot = { zone, x, y };
    if (what === "flight") {
      const near = flightMasters.filter((one) => one.spot.zone === zone);
      const master = near.sort((a, b) => straight(a.spot, spot) - straight(b.spot, spot))[0];
      if (master) flights.add(master.id);
      continue;
    }
    if (here?.zone === zone) total.km += (straight(here, spot) * metres) / 1000;
    if (here) total.hours += seconds(here, spot, flights, level) / 3600;
    here = spot;
  }
  throw new Error("a journey broke off");
}

function seconds(from, to, flights, level) {
  if (from.zone === to.zone) return (straight(from, to) * 1.15) / (level >= 40 ? 11 : 7);
  return Math.min(roads([from, to], flights, level).seconds(0, 1), 3600);
}

const folder = mkdtempSync(join(tmpdir(), "journeys-"));
const run = promisify(execFile);
async function play(character, follows) {
  const script = ["bench/guide/journey.lua", folder, ...character, follows];
  const { stdout } = await run("lua5.1", script, { maxBuffer: 1e8 });
  return { who: `${character[0]} ${character[1]}`, follows, ...measure(stdout.trim().split("\n")) };
}

try {
  await writeGuide(folder);
  const waiting = ["window", "order"].flatMap((follows) => characters.map((one) => [one, follows]));
  const journeys = [];
  const work = async () => {
    for (let next = waiting.shift(); next; next = waiting.shift()) journeys.push(await play(...next));
  };
  await Promise.all(Array.from({ length: atOnce }, work));
  const columns = ["hours", "km", "skipped", "unseen", "refused", "stayed", "level"];
  const line = (name, row) =>
    console.log(
      name.padEnd(24),
      columns.map((key) => row[key].toFixed(key === "hours" ? 1 : 0).padStart(8)).join(""),
    );
  console.log("".padEnd(24), columns.map((name) => name.padStart(8)).join(""));
  for (const follows of ["window", "order"]) {
    const rows = journeys.filter((one) => one.follows === follows);
    for (const row of rows) line(row.who, row);
    const mean = (key) => rows.reduce((sum, row) => sum + row[key], 0) / rows.length;
    line(`by the ${follows}`, Object.fromEntries(columns.map((key) => [key, mean(key)])));
  }
} finally {
  rmSync(folder, { recursive: true, force: true });
}
