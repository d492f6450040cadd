// Measures the program's window against an empty one with the same web view: node bench/window/measure.mjs [runs]

import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

import { startDesktop, startProgram, until } from "../../tests/window/harness.mjs";

const runs = Number(process.argv[2] ?? 7);

/** When a process started, in milliseconds since 1970. */
function startOf(process) {
  const ticks = Number(readFileSync(`/proc/${process}/stat`, "utf8").split(") ")[1].split(" ")[19]);
  const boot = Date.now() - Number(readFileSync("/proc/uptime", "utf8").split(" ")[0]) * 1000;
  return boot + ticks * 10;
}

/** The memory of the processes in MB. Memory that several of them share counts once. */
function memoryOf(processes) {
  const kilobytes = processes.map((id) =>
    Number(/^Pss: +(\d+)/m.exec(readFileSync(`/proc/${id}/smaps_rollup`, "utf8"))[1]),
  );
  return kilobytes.reduce((sum, size) => sum + size, 0) / 1024;
}

/** Settings of a player with many add-ons, whose files are in this folder. */
function playerWithAddons(folder, count) {
  const place = join(folder, "_retail_/Interface/AddOns");
  const addons = Array.from({ length: count }, (_, at) => {
    const name = `Addon${at}`;
    mkdirSync(join(place, name), { recursive: true });
    writeFileSync(
      join(place, name, `${name}.toc`),
      `## Interface: 120001\n## Title: ${name}\n## Version: 1.${at}\n`,
    );
    const tracked = {
      provider: "curse_forge",
      externalId: `${at + 1}`,
      name,
      author: "Somebody",
      installedVersion: `1.${at}`,
    };
    return {
      ...tracked,
      installedFileId: null,
      folders: [name],
      websiteUrl: null,
      thumbnailUrl: null,
      releaseChannel: "release",
    };
  });
  return {
    config: { customPaths: [folder], defaultChannel: "release", closeToTray: false },
    state: { clients: { [place]: addons } },
  };
}

/** When the page first showed anything, in milliseconds since 1970. */
const firstPaint = () => {
  const [paint] = performance.getEntriesByName("first-contentful-paint");
  return paint ? performance.timeOrigin + paint.startTime : null;
};

/** When the page showed the first add-ons. If this is called after that moment, the returned time is too late. */
const firstAddons = () =>
  document.querySelector("#app") &&
  new Promise((resolve) => {
    const painted = () => resolve(performance.timeOrigin + performance.now());
    const look = () =>
      document.querySelector(".addon-row") ? setTimeout(painted) : requestAnimationFrame(look);
    requestAnimationFrame(look);
  });

async function measure(desktop, name, look, settings) {
  const program = await startProgram(desktop, { program: name, ...settings });
  // The page may still be loading and not answer yet.
  const time = await until("the page", () => program.evaluate(look).catch(() => null));
  const [main] = await program.processes(name);
  const result = { start: time - startOf(main), memory: memoryOf(await program.processes()) };
  if (name === "tallowick") {
    result.call = await program.evaluate(async () => {
      const { invoke } = window.__TALLOWICK_SHELL__;
      const begin = performance.now();
      for (let i = 0; i < 1000; i++) await invoke("get_app_version");
      return (performance.now() - begin) / 1000;
    });
  }
  await program.end();
  return result;
}

/** How long the rows take to reach their places after each letter typed into the filter, in milliseconds. */
async function typeInFilter(desktop, settings) {
  const program = await startProgram(desktop, settings);
  await program.find(".addon-row");
  const costs = await program.evaluate(async () => {
    const input = document.querySelector("input[type=text]");
    const costs = [];
    for (const text of ["a", "ad", "add", "addon4", "addon49", "addon499", "addon", "", "9", "99", "x", ""]) {
      await new Promise(requestAnimationFrame);
      const begin = performance.now();
      input.value = text;
      input.dispatchEvent(new Event("input", { bubbles: true }));
      await null; // the page draws what changed in a microtask
      await null;
      document.querySelector(".addon-list").getBoundingClientRect();
      costs.push(performance.now() - begin);
    }
    return costs;
  });
  await program.end();
  return costs;
}

const folder = mkdtempSync(join(tmpdir(), "tallowick-game-"));
const desktop = await startDesktop();
const cases = {
  "empty window": ["empty-window", firstPaint, { arguments: ["without-driver"] }],
  "with the driver": ["empty-window", firstPaint],
  "first paint": ["tallowick", firstPaint],
  "300 add-ons": ["tallowick", firstAddons, playerWithAddons(join(folder, "300"), 300)],
};
let costs;
const seen = Object.fromEntries(Object.keys(cases).map((name) => [name, []]));
try {
  // The windows take turns, so that a busy moment of the machine does not slow down only one of them.
  for (let i = 0; i < runs; i++)
    for (const name in cases) seen[name].push(await measure(desktop, ...cases[name]));
  costs = await typeInFilter(desktop, playerWithAddons(join(folder, "500"), 500));
} finally {
  await desktop.end();
  rmSync(folder, { recursive: true });
}

// On a busy machine all times get longer. Memory can look smaller, because other web views share memory with ours.
const sorted = (name, value) => seen[name].map((result) => result[value]).sort((a, b) => a - b);
const best = (name, value) => sorted(name, value)[value === "memory" ? Math.floor(runs / 2) : 0];
for (const name in cases) {
  const [start, memory] = [best(name, "start"), best(name, "memory")];
  const times = (start / best("empty window", "start")).toFixed(2);
  const more = (memory - best("empty window", "memory")).toFixed(0);
  console.log(`${name}: ${start.toFixed(0)} ms, ${times} times; ${memory.toFixed(0)} MB, ${more} more`);
}
console.log(`call: ${best("first paint", "call").toFixed(3)} ms, mean of 1,000 in a row`);
const middle = costs.sort((a, b) => a - b)[Math.floor(costs.length / 2)];
console.log(
  `a letter in the filter over 500 add-ons: ${middle.toFixed(1)} ms, at most ${costs.at(-1).toFixed(1)} ms`,
);
