// Measures the program's window against an empty one with the same web view: node bench/window/measure.mjs [runs]

import { readFileSync } from "node:fs";

import { startDesktop, startProgram, until } from "../../tests/window/harness.mjs";

const runs = Number(process.argv[2] ?? 7);

/** When a process began, as milliseconds since 1970. */
function startOf(process) {
  const ticks = Number(readFileSync(`/proc/${process}/stat`, "utf8").split(") ")[1].split(" ")[19]);
  const boot = Date.now() - Number(readFileSync("/proc/uptime", "utf8").split(" ")[0]) * 1000;
  return boot + ticks * 10;
}

/** The memory of processes in MB, pages that several share counted once. */
function memoryOf(processes) {
  const kilobytes = processes.map((id) => Number(/^Pss: +(\d+)/m.exec(readFileSync(`/proc/${id}/smaps_rollup`, "utf8"))[1]));
  return kilobytes.reduce((sum, size) => sum + size, 0) / 1024;
}

async function measure(desktop, name) {
  const program = await startProgram(desktop, { program: name });
  const painted = await until("the first paint", () =>
    program.evaluate(() => {
      const [paint] = performance.getEntriesByName("first-contentful-paint");
      return paint ? performance.timeOrigin + paint.startTime : null;
    }),
  );
  const [main] = await program.processes(name);
  const result = { start: painted - startOf(main), memory: memoryOf(await program.processes()) };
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

const desktop = await startDesktop();
const seen = { "empty-window": [], tallowick: [] };
try {
  // Turn by turn, so that whatever else the machine does meets both.
  for (let i = 0; i < runs; i++) for (const name of Object.keys(seen)) seen[name].push(await measure(desktop, name));
} finally {
  await desktop.end();
}

// A busy machine only makes times longer, but it can make memory look smaller: other web views share pages with ours.
const sorted = (name, value) => seen[name].map((result) => result[value]).sort((a, b) => a - b);
const best = (name, value) => sorted(name, value)[value === "memory" ? Math.floor(runs / 2) : 0];
for (const [value, unit] of [["start", "ms"], ["memory", "MB"]]) {
  const [empty, full] = [best("empty-window", value), best("tallowick", value)];
  console.log(`${value}: ${full.toFixed(0)} ${unit}, empty window ${empty.toFixed(0)} ${unit} (${(full / empty).toFixed(2)} times, ${(full - empty).toFixed(0)} more)`);
}
console.log(`call: ${best("tallowick", "call").toFixed(3)} ms, mean of 1,000 in a row`);
