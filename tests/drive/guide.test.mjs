import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { test } from "node:test";

import { host } from "../services/guide.mjs";
import { clientAt, startProgram } from "./program.mjs";

const clientOf = (program) => clientAt(join(program.home, "game/_forever_"), "forever");

const selected = (state) => state.characters.find(({ id }) => id === state.lastCharacterId);

test("a character's steps can be marked and undone, and every pack has its own progress", async () => {
  const program = await startProgram();
  const client = clientOf(program);
  const guide = (command, args) => program.call(command, { client, ...args });

  const { steps } = await program.call("get_leveling_guide_dataset");
  assert.ok(steps.every(({ targetLevel }) => targetLevel > 0));
  let state = await guide("add_guide_character", { name: " Thrall " });
  const characterId = state.lastCharacterId;
  assert.equal(characterId, "thrall");
  await assert.rejects(guide("add_guide_character", { name: "THRALL" }), /already exists/);
  const forAlliance = { race: "human", class: "mage", start: "elwynn" }; // a pack can be for the Alliance
  state = await guide("update_guide_route_settings", { characterId, settings: forAlliance });
  assert.equal(selected(state).settings.start, "elwynn");
  await assert.rejects(
    guide("update_guide_route_settings", { characterId, settings: { ...forAlliance, race: "Orc" } }),
    /Invalid race/,
  );
  const settings = { race: "orc", class: "warrior", start: "durotar" };
  state = await guide("update_guide_route_settings", { characterId, settings });
  assert.equal(selected(state).settings.spec, "arms");

  const [first, second] = steps.map(({ id }) => id);
  await guide("set_guide_step_status", { characterId, stepId: first, status: "done" });
  await guide("set_guide_step_status", { characterId, stepId: second, status: "skipped" });
  state = await guide("undo_guide_progress", { characterId });
  assert.deepEqual(selected(state).progress, { [first]: "done" });
  state = await guide("redo_guide_progress", { characterId });
  assert.deepEqual(selected(state).progress, { [first]: "done", [second]: "skipped" });
  await guide("set_guide_step_note", { characterId, stepId: second, note: " later " });

  const code = await program.call("encode_leveling_pack_share_code", {});
  assert.match(code, /^TWG1:[\w+/]+=*$/);
  const pack = await guide("import_leveling_pack_input", { rawInput: `\n${code} `, activate: true });
  assert.deepEqual([pack.id, pack.isActive], ["my-forever-1-60-pack", true]);
  state = await guide("get_guide_state");
  assert.equal(state.guideSource, "pack:my-forever-1-60-pack");
  assert.deepEqual(selected(state).progress, {});
  const { packs } = await guide("delete_local_leveling_pack", { packId: pack.id });
  assert.equal(packs.length, 1);
  state = await guide("get_guide_state");
  assert.deepEqual(selected(state).progress, { [first]: "done", [second]: "skipped" });

  const backup = await program.call("export_guide_backup");
  state = await guide("import_guide_backup", { rawJson: backup });
  assert.equal(selected(state).name, "Thrall (imported 1)");
  assert.deepEqual(selected(state).stepNotes, { [second]: "later" });
  await program.end();
});

test("a catch-up is offered until it has nothing left to skip", async () => {
  const program = await startProgram();
  const client = clientOf(program);
  const saved = join(client.path, "WTF/Account/ONE/SavedVariables");
  mkdirSync(saved, { recursive: true });
  mkdirSync(client.addonsPath, { recursive: true });
  const thrall = `["class"] = "WARRIOR", ["raceKey"] = "Orc", ["level"] = 20, ["lastSeen"] = 50`;
  writeFileSync(
    join(saved, "TallowickCompanion.lua"),
    `TallowickCompanionDB = { ["characters"] = { ["X - Thrall"] = { ["name"] = "Thrall", ${thrall} } } }`,
  );
  const call = (command, args) => program.call(command, { client, ...args });
  const { lastCharacterId: characterId } = await call("get_guide_state");
  const { steps } = await call("get_character_guide", { characterId });
  const early = steps.find(({ targetLevel, category }) => targetLevel >= 7 && category === "accept");
  const back = await call("set_guide_active_step", { characterId, stepId: early.id });
  assert.equal(back.canCatchUp, true);
  const caughtUp = await call("catch_up_guide_by_level", { characterId });
  const next = steps.find(({ id }) => id === caughtUp.upNext.steps[0]);
  assert.ok(next.targetLevel < 18, "its class quests stay");
  assert.equal(caughtUp.canCatchUp, false);
  await program.end();
});

test("a backup restores the official guide's marks and notes, also while a leveling pack is active", async () => {
  const desk = await startProgram();
  const laptop = await startProgram({ outside: desk.outside, machine: "laptop" });
  const rawInput = JSON.stringify({
    id: "mine",
    title: "Mine",
    steps: [{ id: "a", text: "Go", section: "Here", category: "note" }],
  });
  const follow = (program) => program.call("import_leveling_pack_input", { rawInput, activate: true });
  const [{ id: first }] = (await desk.call("get_leveling_guide_dataset")).steps;
  const { lastCharacterId: characterId } = await desk.call("add_guide_character", { name: "Thrall" });
  await desk.call("set_guide_step_status", { characterId, stepId: first, status: "done" });
  await desk.call("set_guide_step_note", { characterId, stepId: first, note: "Bring a friend" });
  await follow(desk);
  await desk.call("set_guide_step_status", { characterId, stepId: "a", status: "skipped" });

  await follow(laptop);
  const brought = await laptop.call("import_guide_backup", {
    rawJson: await desk.call("export_guide_backup"),
  });
  assert.equal(selected(brought).progress.a, "skipped");
  await laptop.call("activate_leveling_pack", { packId: "builtin-forever-1-60" });
  const { progress, stepNotes } = selected(await laptop.call("get_guide_state"));
  assert.deepEqual([progress[first], stepNotes], ["done", { [first]: "Bring a friend" }]);
  await laptop.end();
  await desk.end();
});

test("the guide is updated from its server, and a failure is explained", async () => {
  const program = await startProgram();
  const refresh = () => program.call("refresh_leveling_guide", {});
  program.outside.misbehave({ service: "guide", status: 503, times: 1 });
  await assert.rejects(refresh(), /\/guide returned HTTP 503$/);
  program.outside.misbehave({ service: "guide", with: "nonsense", times: 1 });
  await assert.rejects(refresh(), /^Error: Invalid guide.json schema: /);
  assert.equal((await program.call("get_guide_state", {})).guideSource, "bundled");

  assert.equal((await refresh()).id, "forever-session-1");
  assert.equal((await program.call("get_guide_state", {})).guideSource, "live-cache");

  const step = { id: "a", text: "Go", section: "Here", category: "travel" };
  const rawInput = JSON.stringify({ id: "mine", title: "Mine", steps: [step] });
  await program.call("import_leveling_pack_input", { rawInput, activate: true });
  assert.equal((await refresh()).id, "mine", "an active pack stays in its place");
  assert.equal((await program.call("get_guide_state", {})).guideSource, "pack:mine");
  await program.end();
});

test("a newer guide reaches every game that has the companion", async () => {
  const program = await startProgram();
  const path = join(program.home, "World of Warcraft");
  for (const folder of ["_classic_era_", "_anniversary_", "_forever_"])
    mkdirSync(join(path, folder, "Interface/AddOns"), { recursive: true });
  const clients = await program.call("add_custom_wow_path", { path });
  assert.equal(clients.length, 3);
  for (const client of clients) await program.call("install_companion_addon", { client });
  host.edit = ({ steps, ...guide }) => ({
    ...guide,
    steps: steps.map((step) => ({ ...step, text: `${step.text} Today.` })),
  });
  await program.call("refresh_leveling_guide", { client: clients[0] });
  host.edit = (guide) => guide;
  for (const { addonsPath, flavor } of clients) {
    const data = readFileSync(join(addonsPath, "TallowickCompanion_Guide/TallowickGuideData.lua"), "utf8");
    assert.match(data, / Today\./, flavor);
  }
  await program.end();
});

/** Classic Era and WoW Forever, and a way to save what Jaina of Classic Era has done in a leveling pack by then. */
async function openTwoGames(program) {
  const path = join(program.home, "World of Warcraft");
  for (const folder of ["_classic_era_", "_forever_"])
    mkdirSync(join(path, folder, "Interface/AddOns"), { recursive: true });
  const clients = await program.call("add_custom_wow_path", { path });
  const [era, forever] = ["classic_era", "forever"].map((wanted) =>
    clients.find(({ flavor }) => flavor === wanted),
  );
  const accounts = join(path, "_classic_era_/WTF/Account/ONE/SavedVariables");
  mkdirSync(accounts, { recursive: true });
  const save = (pack, updatedAt, ...done) => {
    const marks = done.map((step) => `["${step}"] = "done"`);
    const guide = `["pack"] = "${pack}", ["updatedAt"] = ${updatedAt}, ["progress"] = { ${marks} }`;
    const jaina = `["name"] = "Jaina", ["realm"] = "X", ["lastSeen"] = ${updatedAt}, ["guide"] = { ${guide} }`;
    writeFileSync(
      join(accounts, "TallowickCompanion.lua"),
      `TallowickCompanionDB = {\n["characters"] = {\n["X - Jaina"] = { ${jaina} },\n},\n}\n`,
    );
  };
  const progress = async () => {
    const { characters } = await program.call("get_guide_state", { client: era });
    return characters.map(({ progress }) => progress);
  };
  return { era, forever, save, progress };
}

const official = "builtin-forever-1-60";

test("restoring a backup keeps the progress from a game whose page was not opened yet", async () => {
  const program = await startProgram();
  const { forever, save, progress } = await openTwoGames(program);
  save(official, 1798800000, "new");
  const character = { name: "Jaina", charKey: "X - Jaina", flavor: "classic_era", progress: { old: "done" } };
  const backup = { version: 1, guideId: "forever-session-1", characters: [character] };
  await program.call("import_guide_backup", { client: forever, rawJson: JSON.stringify(backup) });
  assert.deepEqual(await progress(), [{ new: "done", old: "done" }]);
  await program.end();
});

test("an update of the guide loses nothing that a game has done in another pack", async () => {
  const program = await startProgram();
  const { era, forever, save, progress } = await openTwoGames(program);
  const steps = ["a", "b"].map((id) => ({ id, text: id, section: "A", category: "note" }));
  const rawInput = JSON.stringify({ id: "mine", title: "Mine", steps });
  const { id } = await program.call("import_leveling_pack_input", { client: era, rawInput, activate: true });
  save(id, 1798800000, "a");
  await progress();
  save(id, 1798800001, "a", "b"); // while the page is closed
  await program.call("activate_leveling_pack", { client: forever, packId: official });
  await program.call("refresh_leveling_guide", { client: forever });
  save(official, 1798800002); // the game has the new guide
  await progress();
  await program.call("activate_leveling_pack", { client: era, packId: id });
  assert.deepEqual(await progress(), [{ a: "done", b: "done" }]);
  await program.end();
});

test("nothing is lost if the program is killed while it saves or changes the active pack", async () => {
  const packs = ["builtin-forever-1-60", "my-forever-1-60-pack"];
  const kept = { [packs[0]]: [], [packs[1]]: [] };
  let program = await startProgram();
  const { steps } = await program.call("get_leveling_guide_dataset");
  const { lastCharacterId: characterId } = await program.call("add_guide_character", { name: "Thrall" });
  const rawInput = await program.call("export_leveling_pack_json", {});
  await program.call("import_leveling_pack_input", { rawInput, activate: false });

  for (let turn = 0; turn < 6; turn++) {
    let marked;
    const work = (async () => {
      for (let number = turn * 100; ; number++) {
        for (const packId of packs) {
          await program.call("activate_leveling_pack", { packId });
          marked = { packId, id: steps[number % steps.length].id };
          await program.call("set_guide_step_status", { characterId, stepId: marked.id, status: "done" });
          kept[packId].push(marked.id);
        }
      }
    })();
    await new Promise((resolve) => setTimeout(resolve, 20 + 29 * turn));
    const crashed = assert.rejects(work, /crashed/);
    program = await program.crash();
    await crashed;
    for (const packId of packs) {
      await program.call("activate_leveling_pack", { packId });
      const { progress } = (await program.call("get_guide_state", {})).characters[0];
      // The change was saved, but the program ended before it answered.
      if (marked?.packId === packId && marked.id in progress) kept[packId].push(marked.id);
      assert.deepEqual(Object.keys(progress).sort(), [...new Set(kept[packId])].sort());
    }
  }
  await program.end();
});

const step = (id, category, questId) => ({ id, category, questId, text: id, section: "Valley of Trials" });
const ownPack = JSON.stringify({
  pack: { id: "mine", name: "Mine" },
  dataset: {
    id: "d",
    title: "D",
    steps: [
      step("accept", "accept", 788),
      step("walk", "note"),
      step("turn in", "turn-in", 788),
      step("next", "accept", 789),
      step("last", "note"),
    ],
  },
});

const marksIn = (character) =>
  Object.entries(character.progress)
    .map((entry) => entry.join(" "))
    .sort();

/** A game with the companion, in which a character follows the pack above. Its player has skipped a step on the page. */
async function followPack() {
  const program = await startProgram();
  const client = clientOf(program);
  const guide = (command, args) => program.call(command, { client, ...args });
  const folder = join(client.addonsPath, "TallowickCompanion_Guide");
  const saved = join(client.path, "WTF/Account/ONE/SavedVariables/TallowickCompanion.lua");
  mkdirSync(dirname(saved), { recursive: true });

  await guide("import_leveling_pack_input", { rawInput: ownPack, activate: true });
  const { lastCharacterId: characterId } = await guide("add_guide_character", { name: "Thrall Storm" });
  const settings = { race: "orc", class: "warrior", start: "durotar" };
  await guide("update_guide_route_settings", { characterId, settings });
  await guide("set_guide_step_status", { characterId, stepId: "walk", status: "skipped" });
  const file = join(program.home, ".config/tallowick/guide_progress.json");
  const kept = JSON.parse(readFileSync(file, "utf8"));
  kept.characters[0].updatedAt -= 100; // the game is played later
  writeFileSync(file, JSON.stringify(kept));
  await guide("install_companion_addon");
  return {
    program,
    guide,
    folder,
    saved,
    characterId,
    /** Plays for a moment, so many seconds from now, and turns a quest in. Returns the game's marks. */
    play(...secondsAndQuest) {
      const session = ["tests/companion/guided_session.lua", folder, saved, ...secondsAndQuest];
      return execFileSync("lua5.1", session, { encoding: "utf8" }).trim().split("\n").sort();
    },
    marks: async () => marksIn(selected(await guide("get_guide_state"))),
  };
}

test("the game and the desktop share a character's progress, and the newer changes win", async () => {
  const { program, guide, characterId, play, marks } = await followPack();
  const inGame = ["accept done", "turn in done", "walk skipped"];
  assert.deepEqual(play("-50", "788"), inGame);
  const state = await guide("get_guide_state");
  assert.equal(state.companionGuideReady, true);
  assert.equal(selected(state).live.level, 2);
  assert.deepEqual(marksIn(selected(state)), inGame);

  await guide("set_guide_step_status", { characterId, stepId: "last", status: "deferred" });
  const both = ["accept done", "last deferred", "turn in done", "walk skipped"];
  assert.deepEqual(play("10"), both);
  assert.deepEqual(await marks(), both);
  await program.end();
});

test("what a game does that still has the former pack counts there and, as far as quests prove it, in the new one", async () => {
  const { program, guide, folder, saved, characterId, play, marks } = await followPack();
  play("-50", "788");
  await guide("set_guide_step_status", { characterId, stepId: "last", status: "deferred" });
  play("10");

  const files = ["Data", "Sync"].map((name) => join(folder, `TallowickGuide${name}.lua`));
  const read = () => files.map((name) => readFileSync(name));
  const write = (texts) => files.forEach((name, index) => writeFileSync(name, texts[index]));
  const former = read();
  const rawInput = ownPack.replaceAll("mine", "other").replace("walk", "ride");
  await guide("import_leveling_pack_input", { rawInput, activate: true });
  const current = read();
  write(former);
  play("20", "789");
  write(current);
  const played = readFileSync(saved, "utf8");
  writeFileSync(saved, played.replace('["last"] = "deferred"', '["last"] = "skipped"'));
  const inOther = ["accept done", "next done", "ride done", "turn in done"];
  assert.deepEqual(await marks(), inOther);
  assert.deepEqual(play("30"), inOther);

  await guide("activate_leveling_pack", { packId: "mine" });
  const inFormer = ["accept done", "last skipped", "next done", "turn in done", "walk skipped"];
  assert.deepEqual(await marks(), inFormer);
  await program.end();
});
