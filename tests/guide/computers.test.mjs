// A player takes the game's folder from the desktop to the laptop and back, and changes between guides and games. Whatever
// guide a game has marks of, they are kept for it.
import assert from "node:assert/strict";
import { cpSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";

import { clientAt, startProgram } from "../drive/program.mjs";
import { signIn } from "../drive/sign_in.mjs";
import { startGame } from "./marks_game.mjs";

const official = "builtin-forever-1-60";

const packOf = (things, flavor = "classic_era", length = 40) => ({
  pack: { id: "custom-forever-pack", name: "My Pack", flavor, faction: "all" },
  dataset: {
    id: "custom",
    title: "My Pack",
    steps: Array.from({ length }, (_, i) => ({
      id: `custom-${String(i + 1).padStart(4, "0")}`,
      text: `Look at ${things} ${i + 1}.`,
      section: "All",
      category: "note",
    })),
  },
});

const versions = { classic_era: 11509, forever: 16001, classic: 50504 };

/** A program with its own copy of a game. */
class Computer {
  static async start(outside) {
    const program = await startProgram(outside ? { outside, machine: "laptop" } : {});
    return new Computer(program, "classic_era");
  }
  constructor(program, flavor) {
    this.program = program;
    this.client = clientAt(join(program.home, `game/_${flavor}_`), flavor);
    mkdirSync(this.client.addonsPath, { recursive: true });
    mkdirSync(join(this.settings, "Account/ONE/SavedVariables"), { recursive: true });
  }
  get settings() {
    return join(this.client.path, "WTF");
  }
  call(command, args) {
    return this.program.call(command, { client: this.client, ...args });
  }
  async read() {
    const { characters, lastCharacterId, upNext } = await this.call("get_guide_state");
    const { id, progress, stepNotes } = characters.find(({ id }) => id === lastCharacterId);
    return { id, next: upNext.steps[0], done: Object.keys(progress).length, stepNotes };
  }
  /** Logs in, does some steps and logs out. Returns the number of marks at the login. */
  async play(steps, who = "Thrall") {
    const file = join(this.settings, "Account/ONE/SavedVariables/TallowickCompanion.lua");
    const game = startGame(this.client, file, versions[this.client.flavor]);
    const at = () => Math.floor(Date.now() / 1000);
    const [, marks] = await game.play(at(), `login ${who}`);
    for (let step = 0; step < steps; step++) await game.play(at(), "done 1");
    await game.play(at(), "logout");
    game.end();
    return marks.size;
  }
  take(other) {
    cpSync(other.settings, this.settings, { recursive: true });
  }
}

const bring = (computer, pack) =>
  computer.call("import_leveling_pack_input", { rawInput: JSON.stringify(pack), activate: true });

test("a pack's progress comes along with the game's folder", async () => {
  for (const isPlayedBefore of [false, true]) {
    const desk = await Computer.start();
    await signIn(desk.program);
    await desk.call("install_companion_addon");
    const { id: localPackId, ...pack } = await bring(desk, packOf("stone"));
    await desk.play(25);
    const { id: characterId } = await desk.read();
    await desk.call("set_guide_step_note", { characterId, stepId: "custom-0030", note: "Bring a friend" });
    await desk.play(0);
    const { id: serverPackId } = await desk.call("publish_leveling_pack_to_server", { ...pack, localPackId });

    const laptop = await Computer.start(desk.program.outside);
    laptop.take(desk);
    await signIn(laptop.program);
    await laptop.call("install_companion_addon");
    await laptop.read();
    if (isPlayedBefore) await laptop.play(3);
    await laptop.call("pull_community_leveling_pack", { serverPackId, activate: true });
    const { next, done, stepNotes } = await laptop.read();
    assert.deepEqual([next, done], ["custom-0026", 25]);
    assert.deepEqual(stepNotes, { "custom-0030": "Bring a friend" });

    assert.equal(await laptop.play(5), 25);
    assert.equal((await laptop.read()).done, 30);
    desk.take(laptop);
    assert.equal((await desk.read()).next, "custom-0031");
    assert.equal(await desk.play(0), 30);
    await laptop.program.end();
    await desk.program.end();
  }
});

test("another pack from the same template begins with nothing done, and takes nothing from the first", async () => {
  const desk = await Computer.start();
  await desk.call("install_companion_addon");
  await bring(desk, packOf("stone"));
  await desk.play(25);
  await desk.read();

  const laptop = await Computer.start(desk.program.outside);
  laptop.take(desk);
  await laptop.call("install_companion_addon");
  await bring(laptop, packOf("tree"));
  assert.equal((await laptop.read()).done, 0);
  assert.equal(await laptop.play(3), 0);
  assert.equal((await laptop.read()).next, "custom-0004");

  desk.take(laptop);
  assert.equal((await desk.read()).next, "custom-0026");
  assert.equal(await desk.play(1), 25);
  laptop.take(desk);
  assert.equal((await laptop.read()).next, "custom-0004");
  assert.equal(await laptop.play(0), 3);
  await laptop.program.end();
  await desk.program.end();
});

test("a pack that has grown is still the same, in the game and on another computer", async () => {
  for (const things of ["stone", "tree", "cloud", "shell"]) {
    const desk = await Computer.start();
    await desk.call("install_companion_addon");
    await bring(desk, packOf(things, "classic_era", 20));
    assert.equal(await desk.play(3), 0);
    await bring(desk, packOf(things, "classic_era", 60));
    assert.equal(await desk.play(6), 3);
    assert.equal((await desk.read()).done, 9);

    const laptop = await Computer.start(desk.program.outside);
    laptop.take(desk);
    await laptop.call("install_companion_addon");
    await bring(laptop, packOf(things, "classic_era", 200));
    assert.equal((await laptop.read()).next, "custom-0010");
    assert.equal(await laptop.play(0), 9);
    await laptop.program.end();
    await desk.program.end();
  }
});

// The second pack from the template gets another id than the first, and each computer got them in its own order.
test("a pack is recognised by its steps, also where it has another id", async () => {
  const desk = await Computer.start();
  await desk.call("install_companion_addon");
  const { id: treesOfDesk } = await bring(desk, packOf("tree"));
  await desk.play(3);
  await bring(desk, packOf("stone"));
  await desk.play(25);
  await desk.read();

  const laptop = await Computer.start(desk.program.outside);
  await laptop.call("install_companion_addon");
  const { id: stonesOfLaptop } = await bring(laptop, packOf("stone"));
  laptop.take(desk);
  assert.equal((await laptop.read()).next, "custom-0026");
  assert.equal(await laptop.play(2), 25);
  await bring(laptop, packOf("tree"));
  assert.equal((await laptop.read()).next, "custom-0004");
  assert.equal(await laptop.play(1), 3);
  await laptop.call("activate_leveling_pack", { packId: stonesOfLaptop });
  assert.equal(await laptop.play(0), 27);

  desk.take(laptop);
  assert.equal((await desk.read()).next, "custom-0028");
  assert.equal(await desk.play(0), 27);
  await desk.call("activate_leveling_pack", { packId: treesOfDesk });
  assert.equal((await desk.read()).next, "custom-0005");
  await laptop.program.end();
  await desk.program.end();
});

test("what was skipped in the official guide is skipped on the laptop, too, after another pack there", async () => {
  const desk = await Computer.start();
  await desk.call("install_companion_addon");
  await desk.play(8);
  const { done } = await desk.read();
  const laptop = await Computer.start(desk.program.outside);
  await laptop.call("install_companion_addon");
  await bring(laptop, packOf("stone"));
  laptop.take(desk);
  await laptop.read();
  await laptop.play(2);
  await laptop.call("activate_leveling_pack", { packId: official });
  assert.equal((await laptop.read()).done, done);
  assert.equal(await laptop.play(0), done);
  await laptop.program.end();
  await desk.program.end();
});

test("an evening that the page has not seen is there when its guide is active again", async () => {
  const program = await startProgram();
  const [mists, forever] = ["classic", "forever"].map((flavor) => new Computer(program, flavor));
  for (const game of [mists, forever]) await game.call("install_companion_addon");
  await forever.play(4);
  const { done } = await forever.read();
  const { id: packId } = await bring(mists, packOf("stone", "mists"));
  await mists.play(10);
  assert.equal((await mists.read()).next, "custom-0011");
  await mists.play(20);
  const beside = await forever.play(3); // the game has the official guide until its page is opened
  await forever.read();
  await forever.play(0);

  await forever.call("activate_leveling_pack", { packId: official });
  assert.equal((await forever.read()).done, done + 3);
  assert.equal(await forever.play(0), beside + 3);
  await mists.call("activate_leveling_pack", { packId });
  assert.equal((await mists.read()).next, "custom-0031");
  assert.equal(await mists.play(0), 30);
  await program.end();
});

test("a backup that is imported beside another pack is in the game as soon as that has the official guide", async () => {
  const desk = await Computer.start();
  await desk.call("install_companion_addon");
  await desk.play(8);
  await desk.read();
  const backup = JSON.parse(await desk.call("export_guide_backup"));
  const [{ progress }] = backup.characters;
  for (const step in progress) progress[step] = "skipped";

  const laptop = await Computer.start(desk.program.outside);
  await laptop.call("install_companion_addon");
  await laptop.play(5);
  await laptop.read();
  await bring(laptop, packOf("stone"));
  await laptop.play(2);
  await laptop.call("import_guide_backup", { rawJson: JSON.stringify(backup) });
  await laptop.call("activate_leveling_pack", { packId: official });
  for (let evening = 0; evening < 2; evening++) {
    const { characters } = await laptop.call("get_guide_state");
    assert.deepEqual(characters[0].progress, progress);
    assert.equal(await laptop.play(0), Object.keys(progress).length);
  }
  await laptop.program.end();
  await desk.program.end();
});

test("a new character finds nothing of the deleted ones who had its name", async () => {
  const desk = await Computer.start();
  await desk.call("install_companion_addon");
  const { id: packId } = await bring(desk, packOf("stone"));
  await desk.play(25);
  await desk.read();
  for (const name of ["Thrall2", "Thrall3", "Thrall4"]) {
    await desk.call("activate_leveling_pack", { packId: official });
    await desk.play(0, name);
    await desk.read();
    await desk.call("activate_leveling_pack", { packId });
    assert.equal((await desk.read()).done, 0, name);
    assert.equal(await desk.play(3, name), 0, name);
    assert.equal((await desk.read()).done, 3, name);
  }
  await desk.program.end();
});
