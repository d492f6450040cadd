// Starts the game of marks.lua, and tells it what the player does.
import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { join } from "node:path";
import { createInterface } from "node:readline";

/** Each deed returns the marks of all characters before and after it, by name and step. */
export function startGame(client, saved, version = 11509) {
  const folder = join(client.addonsPath, "TallowickCompanion_Guide");
  const game = spawn("lua5.1", ["tests/guide/marks.lua", folder, saved, version], {
    stdio: ["pipe", "pipe", "inherit"],
  });
  const lines = createInterface({ input: game.stdout })[Symbol.asyncIterator]();
  const read = (text) =>
    new Map((text ? text.split(",") : []).map((mark) => mark.match(/(.+) (.+)/).slice(1)));
  return {
    play: async (now, deed) => {
      game.stdin.write(`${now} ${deed}\n`);
      const { value, done } = await lines.next();
      assert.ok(!done, `the game has crashed: ${deed}`);
      return value.split("\t").map(read);
    },
    end: () => game.stdin.end(),
  };
}
