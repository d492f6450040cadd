// The page and the game are changed in turn within an evening, with /reload and without, for two characters. A plain
// model tells which mark each step must have: the one of the later change.
//     SEED=21 EVENINGS=200 node --test tests/guide/marks.test.mjs
import assert from "node:assert/strict";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { test } from "node:test";

import { clientAt, startProgram } from "../drive/program.mjs";
import { playedClock } from "../window/played_clock.mjs";
import { startGame } from "./marks_game.mjs";
import { randomly } from "./random_packs.mjs";

const evenings = Number(process.env.EVENINGS ?? 12);

const pack = {
  pack: { id: "stones", name: "Stones", flavor: "classic_era", faction: "all" },
  dataset: {
    id: "stones",
    title: "Stones",
    steps: Array.from({ length: 60 }, (_, i) => ({
      id: `s${i + 1}`,
      text: `Look at stone ${i + 1}.`,
      section: "Stones",
      category: "note",
    })),
  },
};

/** The marks of all characters on the page, by name and step. */
const marksOn = ({ characters }) =>
  new Map(
    characters.flatMap(({ name, progress }) =>
      Object.entries(progress).map(([step, status]) => [`${name} ${step}`, status]),
    ),
  );

function differences(some, others) {
  const steps = [...new Set([...some.keys(), ...others.keys()])].sort();
  return steps.filter((step) => some.get(step) !== others.get(step));
}

const day = 86_400;

/**
 * Plays some evenings. Each begins after a number of seconds, which is below 0 if the clock was set back meanwhile. With a
 * wrong clock, nobody can tell which of two changes was later unless the second side knew the first one. So there,
 * `isSharedAtOnce` tells both sides after each deed.
 */
async function playEvenings(t, pauses, { isSharedAtOnce = false, isOfficial = false } = {}) {
  const random = randomly(Number(process.env.SEED ?? 1));
  const folder = mkdtempSync(join(tmpdir(), "clock-"));
  const clock = playedClock({ folder });
  const program = await startProgram(clock.on({}));
  const client = clientAt(join(program.home, "game/_classic_era_"), "classic_era");
  const accounts = join(client.path, "WTF/Account/ONE/SavedVariables");
  mkdirSync(accounts, { recursive: true });
  mkdirSync(client.addonsPath, { recursive: true });
  await program.call("install_companion_addon", { client });
  const rawInput = JSON.stringify(pack);
  if (!isOfficial) await program.call("import_leveling_pack_input", { client, rawInput, activate: true });
  const game = startGame(client, join(accounts, "TallowickCompanion.lua"));
  t.after(() => game.end()); // else a failed test never ends

  const route = []; // the steps that the player marks on the page
  const model = new Map();
  const story = [];
  const changeModel = (before, after) => {
    for (const step of differences(before, after)) {
      story.push(`    ${clock.now()} ${step}: ${after.get(step)}`);
      if (after.has(step)) model.set(step, after.get(step));
      else model.delete(step);
    }
  };
  const compare = (marks, where) => {
    // The official guide also passes open steps by itself, which are for lower levels.
    for (const [step, status] of isOfficial ? marks : []) if (!model.has(step)) model.set(step, status);
    const wrong = differences(marks, model).map(
      (step) => `${step} is ${marks.get(step)}, not ${model.get(step)}`,
    );
    const about = story.filter(
      (line) => !line.startsWith("  ") || wrong.some((text) => line.includes(`${text.split(" is ")[0]}:`)),
    );
    assert.deepEqual(wrong, [], `${where}\n${about.slice(-40).join("\n")}`);
  };
  /** Whatever the player does in the game changes the model, but not what a login or /reload brings. */
  const play = async (deed, isLoading = false) => {
    clock.moveOn(3 + random.below(60));
    story.push(`game: ${deed}`);
    const [before, after] = await game.play(clock.now(), deed);
    if (isLoading) compare(after, `the game after ${deed}`);
    else changeModel(before, after);
  };

  let state;
  const read = async () => {
    state = await program.call("get_guide_state", { client });
    return marksOn(state);
  };
  const click = async (command, args) => {
    clock.moveOn(3 + random.below(60));
    const before = await read();
    const { id: characterId, name } = random.one(state.characters);
    story.push(`page: ${command} ${name} ${JSON.stringify(args)}`);
    state = await program.call(command, { client, characterId, ...args });
    changeModel(before, marksOn(state));
  };

  const inGame = [
    () => play("skip"),
    () => play("skip"),
    () => play(`done ${1 + random.below(4)}`),
    () => play(`jump ${1 + random.below(3)}`),
    () => play("undo"),
  ];
  const onPage = [
    () =>
      click("set_guide_step_status", {
        stepId: random.one(route),
        status: random.one(["done", "skipped", "deferred", null]),
      }),
    () => click("undo_guide_progress", {}),
    () => click("redo_guide_progress", {}),
    () => click("set_guide_active_step", { stepId: random.one(route) }),
  ];

  for (const name of ["Thrall", "Jaina"]) {
    await play(`login ${name}`);
    await play("logout");
    await read();
  }
  const { steps } = await program.call("get_character_guide", { client, characterId: state.lastCharacterId });
  route.push(...steps.slice(0, 60).map(({ id }) => id));
  for (const pause of pauses) {
    clock.moveOn(pause);
    const name = random.one(["Thrall", "Jaina"]);
    const other = name === "Thrall" ? "Jaina" : "Thrall";
    await play(`login ${name}`, true);
    for (let turn = 0; turn < (isSharedAtOnce ? 10 : 30); turn++) {
      const next = random.below(10);
      if (next < 5) await random.one(inGame)();
      else if (next < 7) await random.one(onPage)();
      else if (next === 7) await play(`look ${random.one([name, other])}`);
      else if (next === 8) await play("reload", true);
      else await read();
      if (!isSharedAtOnce) continue;
      await play("reload", true);
      compare(await read(), "the page after /reload");
    }
    await play("logout");
    compare(await read(), "the page after the evening");
  }
  await program.end();
  rmSync(folder, { recursive: true });
}

test("the later change of each step wins, on the page and in the game", (t) =>
  playEvenings(
    t,
    Array.from({ length: evenings }, (_, i) => (i % 3 ? day : day / 2)),
  ));

test("a change is later than the mark that it replaces, whatever the clock says", (t) =>
  playEvenings(t, [3 * day, 400 * day, -399 * day, -2 * day, day], { isSharedAtOnce: true }));

test("the official guide, whose steps depend on each other, keeps the later changes, too", (t) =>
  playEvenings(t, Array(evenings).fill(day), { isOfficial: true }));
