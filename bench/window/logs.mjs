// Measures the way of a combat log to the page, against the core's analysis of it: node bench/window/logs.mjs FILE [runs]
// `bench-combat_log 500 FILE` writes a log of 500 MB there.

import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";

import { startDesktop, startProgram } from "../../tests/window/harness.mjs";

const [file, runs = 7] = process.argv.slice(2);

/** From the click to the drawn fight, in milliseconds. */
async function openLog() {
  const button = [...document.querySelectorAll("button")].find(({ textContent }) => textContent === "Preview Locally");
  const begin = performance.now();
  button.click();
  while (!document.querySelector(".logs-tab")) await new Promise(requestAnimationFrame);
  await new Promise((resolve) => setTimeout(resolve));
  return performance.now() - begin;
}

/** The core's analysis, of which the page hears only what all fights have in common. */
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
const seen = { opened: [], analysed: [] };
let most;
try {
  const program = await startProgram(desktop, { config: { customPaths: [folder], defaultChannel: "release", closeToTray: false } });
  await program.click(".nav-item", "Parses");
  for (let i = 0; i < runs; i++) {
    await program.find("button", "Preview Locally");
    seen.opened.push(await program.evaluate(openLog));
    await program.click("button", "All Reports");
    seen.analysed.push(await program.evaluate(analyse, log));
  }
  const [main] = await program.processes("tallowick");
  most = Number(/^VmHWM:\s+(\d+)/m.exec(readFileSync(`/proc/${main}/status`, "utf8"))[1]) / 1024;
} finally {
  await desktop.end();
  rmSync(folder, { recursive: true });
}

const [opened, analysed] = [Math.min(...seen.opened), Math.min(...seen.analysed)];
console.log(`opened in ${opened.toFixed(0)} ms, ${(opened / analysed).toFixed(2)} times the analysis; the program took at most ${most.toFixed(0)} MB`);
