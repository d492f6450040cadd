// Opens the program in a world of its own: a home with a sample game, and stand-ins for everything outside.

import { spawn } from "node:child_process";
import { cpSync, mkdirSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

import { startServices } from "./frame.mjs";
import { makeSampleGame } from "./sample_game.mjs";

const companion = fileURLToPath(new URL("../../companion", import.meta.url));
const [program, home] = process.argv.slice(2);
rmSync(home, { recursive: true, force: true });
mkdirSync(home, { recursive: true });
const game = makeSampleGame(home);
for (const folder of readdirSync(game).filter((name) => name.startsWith("_"))) {
  const addons = join(game, folder, "Interface/AddOns");
  for (const part of readdirSync(companion))
    cpSync(join(companion, part), join(addons, part), { recursive: true });
}
const outside = await startServices();
console.log(`The sample game is in ${game}`);

const inHome = (...names) => join(home, ...names);
// The page takes icons and maps from the server that the settings name. The player has a key for CurseForge already;
// without one, the program begins with how to get it: `./run demo --without-key`.
const withoutKey = process.argv.includes("--without-key");
mkdirSync(inHome(".config", "tallowick"), { recursive: true });
writeFileSync(
  inHome(".config", "tallowick", "config.json"),
  JSON.stringify({
    customPaths: [],
    defaultChannel: "release",
    marketServerUrl: outside.address("server"),
    curseforgeApiKey: withoutKey ? null : "any key will do",
  }),
);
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
