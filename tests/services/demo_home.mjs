// The home folder of a player who tries the program. It has a sample game with the companion in each client, and
// settings with the stand-ins' addresses.

import { cpSync, mkdirSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

import { makeSampleGame } from "./sample_game.mjs";

const companion = fileURLToPath(new URL("../../companion", import.meta.url));

/** Makes the home folder again and returns the game's folder in it. */
export function makeDemoHome(home, outside, { curseforgeApiKey = "any key will do" } = {}) {
  rmSync(home, { recursive: true, force: true });
  mkdirSync(home, { recursive: true });
  const game = makeSampleGame(home);
  for (const folder of readdirSync(game).filter((name) => name.startsWith("_"))) {
    const addons = join(game, folder, "Interface/AddOns");
    for (const part of readdirSync(companion))
      cpSync(join(companion, part), join(addons, part), { recursive: true });
  }
  mkdirSync(join(home, ".config/tallowick"), { recursive: true });
  writeFileSync(
    join(home, ".config/tallowick/config.json"),
    JSON.stringify({
      customPaths: [],
      defaultChannel: "release",
      marketServerUrl: outside.address("server"), // the page loads icons and maps from this server
      curseforgeApiKey,
    }),
  );
  return game;
}
