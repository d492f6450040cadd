// Starts the core without a window. It has its own home folder, and stand-ins for all services outside:
//
//     const program = await startProgram();
//     const addons = await program.call("search_addons", { client, query: "dbm", provider: "all", sortField: 2 });
//     ... program.outside.misbehave({ service: "tukui", status: 503 }) ...
//     await program.end();

import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { createInterface } from "node:readline";
import { after } from "node:test";

import { startServices } from "../services/frame.mjs";

/** The core's record of the game client in this folder. */
export const clientAt = (path, flavor = "retail") => ({
  id: path,
  name: flavor,
  flavor,
  flavorDir: basename(path),
  path,
  addonsPath: join(path, "Interface/AddOns"),
  manual: false,
});

/** Programs that a failed test did not end. They would keep the test process running. */
const left = new Set();
after(() => Promise.allSettled([...left].map((end) => end())));

const executable = process.env.TALLOWICK_DRIVE ?? "build/release/tallowick-drive";

/**
 * The player has a key for CurseForge, unless it is null. Give the `outside` of another program to play a second
 * machine of the same player.
 */
export async function startProgram({
  outside: shared,
  machine = "desk",
  curseforgeKey = "stand-in-key",
  environment = {},
  crashed,
} = {}) {
  const outside = crashed?.outside ?? shared ?? (await startServices());
  const home = crashed?.home ?? mkdtempSync(join(tmpdir(), "tallowick-home-"));
  const core = spawn(executable, {
    env: {
      PATH: process.env.PATH,
      HOME: home,
      HOSTNAME: machine,
      ...outside.environment,
      ...environment,
      ...(curseforgeKey && { CURSEFORGE_API_KEY: curseforgeKey }),
    },
    stdio: ["pipe", "pipe", "inherit"],
  });
  const events = [];
  const waiting = []; // the calls that run one after another
  const running = new Map(); // those that run at once, by their ids
  createInterface({ input: core.stdout }).on("line", (line) => {
    const answer = JSON.parse(line);
    if (answer.event) return void events.push(answer);
    const { id, error, result } = answer;
    const { resolve, reject } = id === undefined ? waiting.shift() : running.get(id);
    running.delete(id);
    if (!error) return void resolve(result);
    reject(Object.assign(new Error(error.sentence ?? error), { kind: error.kind }));
  });
  const write = (call) => core.stdin.write(`${JSON.stringify(call)}\n`);

  /** Returns the command's result. If it fails, throws an Error with the message for the player. */
  function call(command, args = {}) {
    write({ command, arguments: args });
    return new Promise((resolve, reject) => waiting.push({ resolve, reject }));
  }

  /** Like `call`, but does not wait for earlier calls. The page's calls run in this way. */
  let lastId = 0;
  function callAtOnce(command, args = {}) {
    const id = ++lastId;
    write({ command, arguments: args, id });
    return new Promise((resolve, reject) => running.set(id, { resolve, reject }));
  }

  const closed = new Promise((resolve) => core.on("close", resolve));
  closed.then(() => {
    for (const { reject } of [...waiting.splice(0), ...running.values()])
      reject(new Error("the program has crashed"));
  });

  /** Kills the process while it works, and starts it again with the same files. */
  async function crash() {
    left.delete(end);
    core.stdin.on("error", () => {});
    core.kill("SIGKILL");
    await closed;
    return await startProgram({
      outside: shared,
      machine,
      curseforgeKey,
      environment,
      crashed: { outside, home },
    });
  }

  let ending;
  const end = () => (ending ??= finish()); // a test may have called this already
  left.add(end);
  async function finish() {
    left.delete(end);
    core.stdin.end();
    await closed;
    if (!shared) await outside.end();
    rmSync(home, { recursive: true });
  }
  return { outside, home, events, call, callAtOnce, crash, end };
}
