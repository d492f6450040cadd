// Players put quests off, skip them and bring them back, lose evenings that the game has not saved, and play without the
// companion. What they want back is offered, and nobody is sent to places where everything is done.
import assert from "node:assert/strict";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";

import { clientAt, startProgram } from "../drive/program.mjs";
import { idsOf, read } from "./characters.mjs";
import { games, play } from "./evenings_game.mjs";

const isWay = (step) => step.category === "travel" && !step.noteLabel;
const zoneOf = (step) => step.locations?.at(-1)?.zone;

/** A character in the game with the page beside it. */
class Evenings {
  static async start(t, who) {
    const program = await startProgram();
    const client = clientAt(join(program.home, "game", who.folder), who.flavor);
    const saved = join(client.path, "WTF/Account/ONE/SavedVariables");
    mkdirSync(saved, { recursive: true });
    mkdirSync(client.addonsPath, { recursive: true });
    await program.call("install_companion_addon", { client });
    const player = play(client, join(saved, "TallowickCompanion.lua"), who);
    t.after(() => player.end()); // else a failed test never ends
    return Object.assign(new Evenings(), { program, client, player });
  }
  /** Returns what the game has told at the login and at the end. */
  async play(cards, fate) {
    return [await this.player.login(), await this.player.play(cards, fate)];
  }
  async look() {
    const { client } = this;
    const state = await this.program.call("get_guide_state", { client });
    this.characterId = state.lastCharacterId;
    const { steps } = await this.program.call("get_character_guide", {
      client,
      characterId: this.characterId,
    });
    return { state, steps };
  }
  /** Clicks on the buttons of these steps. An empty status brings them back. */
  async mark(steps, status) {
    const { client, characterId } = this;
    for (const { id: stepId } of steps)
      await this.program.call("set_guide_step_status", { client, characterId, stepId, status });
  }
  async end() {
    this.player.end();
    await this.program.end();
  }
}

// Some quests are no longer offered if the character has taken another one meanwhile.
const closings = read("guide/quest_closings.json");
const staysOffered = (step) => idsOf(step).every((id) => !closings[id]);

test("a quest that was put off or skipped comes back after 100 cards, with all that follows from it", async (t) => {
  for (const [turn, who] of games.entries())
    for (const status of ["deferred", "skipped"]) {
      const evenings = await Evenings.start(t, who);
      await evenings.play(180 + 150 * turn);
      const { state, steps } = await evenings.look();
      const next = steps.findIndex(({ id }) => id === state.upNext.steps[0]);
      const offered = steps.slice(next).filter((step) => step.category === "accept" && !step.path);
      const wanted = offered.filter((step, i) => i % 5 === 0 && staysOffered(step)).slice(0, 8);
      await evenings.mark(wanted, status);
      await evenings.play(100);
      await evenings.look();
      await evenings.mark(wanted, null);

      const { leftOut } = (await evenings.look()).state;
      const quests = new Set(wanted.flatMap(idsOf));
      const lost = steps.filter(
        (step) => idsOf(step).some((id) => quests.has(id)) && leftOut.steps.includes(step.id),
      );
      assert.deepEqual(lost, [], `${who.flavor}, ${status}`);
      const [, { marks }] = await evenings.play(150);
      const missing = wanted.filter(({ id }) => !marks.includes(`${id} done`));
      assert.deepEqual(missing, [], `${who.flavor}, ${status}`);
      await evenings.end();
    }
});

/** The quests to which a journey leads. If another journey follows at once, it leads to where that one does. */
function tasksOf(way, steps) {
  const tasks = [];
  for (const step of steps.slice(steps.indexOf(way) + 1)) {
    if (isWay(step) && tasks.length > 0) break;
    if (idsOf(step).length > 0) tasks.push(step);
  }
  return tasks;
}

test("after an evening that was lost or played without the guide, nobody goes where everything is done", async (t) => {
  for (const [turn, who] of games.entries()) {
    const evenings = await Evenings.start(t, who);
    const complaints = [];
    for (let evening = 0; evening < 8; evening++) {
      await evenings.play(evening % 2 ? 60 : 15, evening % 3 === turn ? "unguided" : "lost");
      const { steps } = await evenings.look();
      const [{ marks }, { shown }] = await evenings.play(9 + 3 * evening);
      const { characters, lastCharacterId, leftOut } = (await evenings.look()).state;
      const { progress } = characters.find(({ id }) => id === lastCharacterId);
      for (const way of steps.filter(isWay)) {
        const tasks = tasksOf(way, steps);
        const areOver = (isDone) => tasks.length > 0 && tasks.every(isDone);
        if (shown.includes(way.id) && areOver(({ id }) => marks.includes(`${id} done`)))
          complaints.push(`${evening}: the card shows ${way.id}`);
        const isOpen = !progress[way.id] && !leftOut.steps.includes(way.id);
        if (isOpen && areOver(({ id }) => progress[id] === "done"))
          complaints.push(`${evening}: ${way.id} is open on the page`);
      }
    }
    assert.deepEqual(complaints, [], who.flavor);
    await evenings.end();
  }
});

test("without the companion, no journey leads back to where it began because of quests that are left out", async () => {
  const program = await startProgram();
  for (const status of ["skipped", "deferred"]) {
    const { lastCharacterId: characterId } = await program.call("add_guide_character", { name: status });
    const settings = { race: "orc", class: "warrior", start: "durotar", spec: "arms" };
    let state = await program.call("update_guide_route_settings", { characterId, settings });
    const { steps } = await program.call("get_character_guide", { characterId });
    const mark = async (stepId, status) => {
      state = await program.call("set_guide_step_status", { characterId, stepId, status });
    };
    for (const [i, { id }] of steps.filter((step) => step.category === "accept").entries())
      if (i < 250 && i % 3) await mark(id, status);

    const complaints = [];
    let here = "Durotar";
    for (let card = 0; card < 250; card++) {
      const next = state.upNext.steps.map((id) => steps.find((step) => step.id === id));
      const quest = next.findIndex((step) => !isWay(step));
      const zones = [here, ...next.slice(0, quest).map(zoneOf)];
      const isBack = zones.some((zone, at) => zones.indexOf(zone) < at && zones[at - 1] !== zone);
      if (isBack) complaints.push(`${next[0].id}: ${zones.join(", ")}`);
      here = zoneOf(next[0]) ?? here;
      await mark(next[0].id, "done");
    }
    assert.deepEqual(complaints, [], status);
  }
  await program.end();
});
