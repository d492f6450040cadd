// Plays characters that follow the companion's window through the guide, each in its own game, and measures their ways.
import { execFile } from "node:child_process";
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";

import { killExperience, levelStart, questExperience } from "../../tools/guide/experience.mjs";
import { fightEvery, killsExperience, quests } from "../../tools/guide/quests.mjs";
import { cities, flightMasters, maps, placeOf, roads, straight } from "../../tools/guide/world.mjs";
import { clientAt, startProgram } from "../drive/program.mjs";
import { games } from "./evenings_game.mjs";

const metres = 0.9144; // in a yard

/** The guide as the program writes it for the game, and the experience that quests give at each level. */
async function writeGuide(folder, flavor) {
  const program = await startProgram();
  const game = games.find((one) => one.flavor === flavor);
  const path = join(program.home, "game", game.folder);
  mkdirSync(join(path, "Interface"), { recursive: true });
  const client = clientAt(path, flavor);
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
  // The experience for a fight on the way, and the number of fights from one edge of a map to the other.
  const fights = levels.map((level) => killExperience(level, level));
  const wilds = [...maps].filter(([zone]) => !cities.includes(zone));
  const widths = wilds.map(([zone, { width }]) => `[${JSON.stringify(zone)}]=${width / fightEvery}`);
  writeFileSync(
    join(folder, "facts.lua"),
    `return {interface=${game.interface},levelStart=${list(levelStart.slice(1))},handIn=${table(questExperience)},work=${table(killsExperience)},
    fight=${list(fights)},across={${widths}}}`,
  );
}

function seconds(from, to, flights, level) {
  if (from.zone === to.zone) return (straight(from, to) * 1.15) / (level >= 40 ? 11 : 7);
  return Math.min(roads([from, to], flights, level).seconds(0, 1), 3600);
}

const areApart = (one, other) => maps.get(one.zone)?.continent !== maps.get(other.zone)?.continent;

/** Adds up the lines that were printed about a player's way. */
function measure(lines) {
  // `hoursAt` has the hours that were needed for each level, `voyages` the journeys over the sea for at most two quests.
  const total = { hours: 0, km: 0, voyages: 0, idle: 0, faults: [], hoursAt: [] };
  const flights = new Set();
  let here = null,
    quests = null; // since the last journey over the sea
  for (const [what, ...cells] of lines.map((line) => line.split("\t"))) {
    if (what === "end") {
      const [level, skipped, unseen, refused, stayed, fullest, clicks] = cells.map(Number);
      return { ...total, level, skipped, unseen, refused, stayed, fullest, clicks };
    }
    if (what === "quest") {
      quests?.add(cells[0]);
      continue;
    }
    if (what === "idle") {
      total.idle += Number(cells[0]);
      continue;
    }
    if (what !== "to" && what !== "flight") {
      total.faults.push([what, ...cells].join(" "));
      continue;
    }
    const [zone, x, y, level] = [cells[0], ...cells.slice(1).map(Number)];
    const spot = placeOf({ zone, coordinates: [x, y] }) ?? { zone, x, y };
    if (what === "flight") {
      const near = flightMasters.filter((one) => one.spot.zone === zone);
      const master = near.sort((a, b) => straight(a.spot, spot) - straight(b.spot, spot))[0];
      if (master) flights.add(master.id);
      continue;
    }
    if (here?.zone === zone) total.km += (straight(here, spot) * metres) / 1000;
    if (here && areApart(here, spot)) {
      if (quests?.size <= 2) total.voyages++;
      quests = new Set();
    }
    if (here) total.hours += seconds(here, spot, flights, level) / 3600;
    here = spot;
    for (let reached = total.hoursAt.length; reached <= level; reached++)
      total.hoursAt[reached] = total.hours;
  }
  throw new Error("a journey broke off");
}

const run = promisify(execFile);

/**
 * Plays the journeys in one game, some at once. Each is { race, class, zone, start, manner, level }, as journey.lua knows
 * them, and comes back with what was measured.
 */
export async function playJourneys(journeys, atOnce, flavor = "forever") {
  const wordsOf = ({ manner, level }) => [manner, ...(level ? [level] : [])];
  const told = await playAll("journey.lua", journeys, wordsOf, atOnce, flavor);
  return journeys.map((one, i) => ({ ...one, ...measure(told[i]) }));
}

/** Plays quests that are done in parts. Each is { race, class, zone, start, quest }. Returns the complaints. */
export async function playParts(quests, atOnce) {
  const told = await playAll("parts.lua", quests, ({ quest }) => [quest], atOnce, "forever");
  return quests.flatMap(({ quest }, i) => told[i].filter(Boolean).map((text) => `${quest}: ${text}`));
}

/** Starts a script for each character, some at once. Returns the lines that they print. */
async function playAll(script, characters, wordsOf, atOnce, flavor) {
  const folder = mkdtempSync(join(tmpdir(), "journeys-"));
  const told = [];
  const waiting = [...characters.entries()];
  const work = async () => {
    for (let next = waiting.shift(); next; next = waiting.shift()) {
      const [index, one] = next;
      const words = [folder, one.race, one.class, one.zone, one.start, ...wordsOf(one)];
      const { stdout } = await run("lua5.1", [`tests/guide/${script}`, ...words], { maxBuffer: 1e8 });
      told[index] = stdout.trim().split("\n");
    }
  };
  try {
    await writeGuide(folder, flavor);
    await Promise.all(Array.from({ length: atOnce }, work));
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
  return told;
}
