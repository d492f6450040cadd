// Opens the program with a home folder of its own, which has a sample game, and with stand-ins for all services.

import { spawn } from "node:child_process";
import { join } from "node:path";

import { makeDemoHome } from "./demo_home.mjs";
import { startServices } from "./frame.mjs";

const [program, home] = process.argv.slice(2);
const outside = await startServices();
// The player already has a key for CurseForge. Without a key, the program would first explain how to get one.
const withoutKey = process.argv.includes("--without-key");
const game = makeDemoHome(home, outside, withoutKey ? { curseforgeApiKey: null } : {});
console.log(`The sample game is in ${game}`);

const inHome = (...names) => join(home, ...names);
const child = spawn(program, {
  stdio: "inherit",
  env: {
    ...process.env,
    HOME: home,
    XDG_CONFIG_HOME: inHome(".config"),
    XDG_DATA_HOME: inHome(".local", "share"),
    XDG_CACHE_HOME: inHome(".cache"),
    WINEPREFIX: inHome(".wine"),
    TALLOWICK_SERVICES: outside.file,
  },
});
for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => child.kill(signal));
child.on("exit", async (code) => {
  await outside.end();
  process.exit(code ?? 1);
});
