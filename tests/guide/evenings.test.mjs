// Characters are played in the game with the desktop beside it: its page is opened after each evening, the guide is
// renewed once on the way, and the program once. Both sides have to agree each time.
//     EVENINGS=40 node --test tests/guide/evenings.test.mjs
import assert from "node:assert/strict";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";

import { clientAt, startProgram } from "../drive/program.mjs";
import { host } from "../services/guide.mjs";
import { games, play } from "./evenings_game.mjs";

const evenings = Number(process.env.EVENINGS ?? 10);

const cards = 20; // the steps that are done in an evening

/** A newer program contains a newer guide than the downloaded one. */
async function renewed(program) {
  const copy = join(program.home, ".config/tallowick/forever_guide_cache.json");
  writeFileSync(copy, readFileSync(copy, "utf8").replace(/"program":"[^"]+"/, '"program":"0.1.0"'));
  return await program.crash();
}

/** A later version of the guide: it has some additional steps, and a few steps have another id. */
const newer = ({ steps, ...guide }) => {
  const isWay = ({ questId, questIds }) => !questId && !questIds;
  let count = 0;
  const more = steps.flatMap((step) => {
    if (!isWay(step) || count++ % 5) return [step];
    return count % 20 === 1 ? [{ ...step, id: `${step.id}-b` }] : [{ ...step, id: `${step.id}-a` }, step];
  });
  return { ...guide, steps: more };
};

const page = ({ characters, lastCharacterId, upNext }) => {
  const { progress } = characters.find(({ id }) => id === lastCharacterId);
  const marks = Object.entries(progress).map((mark) => mark.join(" "));
  return { next: upNext.steps[0] ?? "", marks: marks.sort() };
};

/** What the player does on the page after each evening. */
const deeds = [
  () => null,
  ({ upNext }) => ["set_guide_step_status", { stepId: upNext.steps[1], status: "deferred" }],
  () => ["undo_guide_progress", {}],
  ({ upNext }) => ["set_guide_step_status", { stepId: upNext.steps[0], status: "skipped" }],
  ({ upNext }, route) => {
    const place = route.findIndex(({ id }) => id === upNext.steps[0]);
    return ["set_guide_active_step", { stepId: route[Math.max(0, place - 25)].id }];
  },
];

/** At login, the game puts the quests of a round on its watch list. For such a step, nothing else is needed. */
const afterRound = ({ next, marks }, login) =>
  next.includes("-round-") ? { next: login.next, marks: [...marks, `${next} done`] } : { next, marks };

function difference(one, other) {
  const next = one.next === other.next ? [] : [`next ${one.next}, not ${other.next}`];
  const more = one.marks.filter((mark) => !other.marks.includes(mark));
  const less = other.marks.filter((mark) => !one.marks.includes(mark)).map((mark) => `not ${mark}`);
  return [...next, ...more, ...less].join(", ");
}

const withoutNewWays = ({ marks }, { next, marks: known }) => ({
  next,
  marks: marks.filter((mark) => known.includes(mark) || /^s1-(3-)?[aot]\d+ /.test(mark)),
});

for (const who of games)
  test(`the desktop and the game agree each evening in ${who.flavor}`, async () => {
    let program = await startProgram();
    const client = clientAt(join(program.home, "game", who.folder), who.flavor);
    const accounts = join(client.path, "WTF/Account/ONE/SavedVariables");
    mkdirSync(accounts, { recursive: true });
    mkdirSync(client.addonsPath, { recursive: true });
    await program.call("install_companion_addon", { client });

    const player = play(client, join(accounts, "TallowickCompanion.lua"), who);
    const complaints = [];
    const compare = (what, one, other) => {
      const found = difference(one, other);
      if (found) complaints.push(`${what}: ${found}`);
    };
    let before = null;
    for (let evening = 1; evening <= evenings; evening++) {
      const atLogin = await player.login();
      if (before)
        compare(`evening ${evening}, the game after the page`, atLogin, afterRound(before, atLogin));
      if (evening === Math.ceil(evenings / 3)) {
        host.edit = newer;
        await program.call("refresh_leveling_guide", { client });
      }
      const atLogout = await player.play(cards);
      const isNewProgram = evening === Math.ceil((2 * evenings) / 3);
      if (isNewProgram) program = await renewed(program);
      let state = await program.call("get_guide_state", { client });
      // The game still had the old guide. So the only steps that can be passed here are new travel steps.
      const isNewer = isNewProgram || evening === Math.ceil(evenings / 3);
      const told = isNewer ? withoutNewWays(page(state), atLogout) : page(state);
      compare(`evening ${evening}, the page after the game`, told, atLogout);

      const characterId = state.lastCharacterId;
      const { steps } = await program.call("get_character_guide", { client, characterId });
      const [command, args] = deeds[evening % deeds.length](state, steps) ?? [];
      if (command) state = await program.call(command, { client, characterId, ...args });
      before = page(state);
    }
    player.end();
    await program.end();
    assert.equal(complaints.length, 0, complaints.join("\n"));
  });
