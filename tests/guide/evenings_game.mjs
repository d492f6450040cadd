// Starts the game of evenings.lua, in which one character follows the companion's card.
import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { join } from "node:path";
import { createInterface } from "node:readline";

export const games = [
  {
    flavor: "forever",
    folder: "_forever_",
    interface: 16001,
    race: "Orc",
    class: "WARRIOR",
    zone: "Durotar",
  },
  {
    flavor: "classic_era",
    folder: "_classic_era_",
    interface: 11509,
    race: "Orc",
    class: "WARRIOR",
    zone: "Durotar",
  },
  {
    flavor: "classic_anniversary",
    folder: "_anniversary_",
    interface: 20506,
    race: "Tauren",
    class: "HUNTER",
    zone: "Mulgore",
  },
];

/**
 * A player with a separate game. `play` does what the card says so many times. What becomes of the evening is "kept",
 * "lost" if the game crashes before it has saved anything, or "unguided" if the guide's module was off.
 */
export function play(client, saved, { interface: version, race, class: name, zone }) {
  const guide = join(client.addonsPath, "TallowickCompanion_Guide");
  const game = spawn("lua5.1", ["tests/guide/evenings.lua", guide, saved, version, race, name, zone], {
    stdio: ["pipe", "pipe", "inherit"],
  });
  const lines = createInterface({ input: game.stdout })[Symbol.asyncIterator]();
  const told = async () => {
    const { value, done } = await lines.next();
    assert.ok(!done, "the game has crashed");
    const [next, marks, shown] = value.split("\t");
    return { next, marks: marks ? marks.split(",") : [], shown: shown.split(",") };
  };
  const say = (line) => {
    game.stdin.write(`${line}\n`);
    return told();
  };
  return {
    login: () => say(""),
    play: (cards, fate = "kept") => say(`${cards} ${fate}`),
    end: () => game.stdin.end(),
  };
}
