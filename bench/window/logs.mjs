// Measures how long a combat log takes from the click to the page, and for comparison the core's analysis alone:
//     node bench/window/logs.mjs FILE [runs]
// To make a FILE of 500 MB, run `bench-combat_log 500 FILE`.

import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";

import { startDesktop, startProgram } from "../../tests/window/harness.mjs";

const [file, runs = 7] = process.argv.slice(2);

/** In milliseconds: from the click until the list of fights is drawn, and until the fight itself is drawn. */
async function openLog() {
  const drawn = async (selector) => {
    while (!document.querySelector(selector)) await new Promise(requestAnimationFrame);
    await new Promise((resolve) => setTimeout(resolve));
    return performance.now() - begin;
  };
  const button = [...document.querySelectorAll("button")].find(
    ({ textContent }) => textContent === "Preview Locally",
  );
  const begin = performance.now();
  button.click();
  return [await drawn("[aria-label=Pulls] button"), await drawn(".logs-tab")];
}

/** Chooses the last pull that took several minutes. */
function openLatePull() {
  const pulls = [...document.querySelectorAll("[aria-label=Pulls] button")];
  pulls.findLast((pull) => parseInt(pull.querySelector("small").textContent) > 1).click();
}

/** In milliseconds: from a key press in the search field until the events are drawn. */
async function search(text) {
  const field = document.querySelector("[aria-label='Text in the events']");
  const first = () => document.querySelector("[aria-label=Events] tbody td")?.textContent;
  const before = first();
  const begin = performance.now();
  field.value = text;
  field.dispatchEvent(new Event("input"));
  while (first() === before) await new Promise(requestAnimationFrame);
  await new Promise((resolve) => setTimeout(resolve));
  return performance.now() - begin;
}

/** Plays the replay for some seconds. Returns the time between two frames in milliseconds. */
async function replay() {
  [...document.querySelectorAll("button.primary")]
    .find(({ textContent }) => textContent.includes("Play"))
    .click();
  const begin = performance.now();
  let pictures = 0;
  for (; performance.now() - begin < 5000; pictures++) await new Promise(requestAnimationFrame);
  return (performance.now() - begin) / pictures;
}

/** The core's analysis. The page gets only a part of its result: what all fights have in common. */
async function analyse(logPath) {
  const { invoke } = window.__TALLOWICK_SHELL__;
  const [client] = await invoke("discover_wow_clients");
  const begin = performance.now();
  await invoke("preview_local_combat_log", { client, logPath, overviewOnly: true });
  return performance.now() - begin;
}

const folder = mkdtempSync(join(tmpdir(), "tallowick-game-"));
const logs = join(folder, "_classic_era_/Logs");
const log = join(logs, "WoWCombatLog.txt");
mkdirSync(join(folder, "_classic_era_/Interface/AddOns"), { recursive: true });
mkdirSync(logs);
symlinkSync(resolve(file), log);

const desktop = await startDesktop();
const seen = { opened: [], analysed: [], searched: [] };
let most, kept, picture;
try {
  const program = await startProgram(desktop, {
    config: { customPaths: [folder], defaultChannel: "release", closeToTray: false },
  });
  await program.click(".nav-item", "Parses");
  for (let i = 0; i < runs; i++) {
    await program.find("button", "Preview Locally");
    seen.opened.push(await program.evaluate(openLog));
    await program.click("button", "All Reports");
    seen.analysed.push(await program.evaluate(analyse, log));
  }
  await program.click("button", "Preview Locally");
  await program.find(".logs-tab");
  await program.evaluate(openLatePull);
  await program.click(".logs-tab", "Raw Events");
  await program.find("[aria-label=Events]");
  for (let i = 0; i < runs; i++)
    seen.searched.push(await program.evaluate(search, i % 2 ? "damage" : "heal"));
  await program.click(".logs-tab", "Replay");
  await program.find("button.primary", "Play");
  picture = await program.evaluate(replay);
  const [main] = await program.processes("tallowick");
  const status = readFileSync(`/proc/${main}/status`, "utf8");
  [most, kept] = ["VmHWM", "VmRSS"].map(
    (name) => Number(new RegExp(`^${name}:\\s+(\\d+)`, "m").exec(status)[1]) / 1024,
  );
} finally {
  await desktop.end();
  rmSync(folder, { recursive: true });
}

const [listed, opened] = [0, 1].map((at) => Math.min(...seen.opened.map((times) => times[at])));
const analysed = Math.min(...seen.analysed);
console.log(
  `listed the fights in ${listed.toFixed(0)} ms and opened one in ${opened.toFixed(0)} ms; the analysis took ${analysed.toFixed(0)} ms`,
);
console.log(`the program took at most ${most.toFixed(0)} MB`);
console.log(
  `searched a late pull in ${Math.max(...seen.searched).toFixed(0)} ms at most; the program takes ${kept.toFixed(0)} MB now`,
);
console.log(`replayed with ${picture.toFixed(1)} ms from picture to picture`);
