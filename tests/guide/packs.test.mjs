// Players follow leveling packs that nobody has checked, in the game and on the page, with every client. A simple model
// tells which step must be next. PACKS=200 plays this number of packs; SEED=7 plays only one of them.
import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import { test } from "node:test";

import { clientAt, startProgram } from "../drive/program.mjs";
import { derivedStatus, Follower, newVersion, randomly, randomPack } from "./random_packs.mjs";

// Races and classes that the official guide knows, and others that it does not know.
const orc = { race: "orc", class: "warrior", names: ["Orc", "WARRIOR"], isKnown: true };
const clients = [
  { flavor: "forever", folder: "_forever_", interface: 16001, players: [orc] },
  { flavor: "classic_era", folder: "_classic_era_", interface: 11509, players: [orc] },
  {
    flavor: "classic_anniversary",
    folder: "_anniversary_",
    interface: 20506,
    players: [orc, { names: ["BloodElf", "MAGE"] }],
  },
  { flavor: "classic", folder: "_classic_", interface: 50504, players: [orc, { names: ["Orc", "MONK"] }] },
  {
    flavor: "retail",
    folder: "_retail_",
    interface: 120107,
    players: [orc, { names: ["Tauren", "PALADIN"] }],
  },
];

/** A separate game with its own characters. */
function openGame(program, name, folder, flavor) {
  const path = join(program.home, name, folder);
  mkdirSync(join(path, "WTF/Account/ONE/SavedVariables"), { recursive: true });
  mkdirSync(join(path, "Interface/AddOns"), { recursive: true });
  return clientAt(path, flavor);
}

const savedIn = ({ path }) => join(path, "WTF/Account/ONE/SavedVariables/TallowickCompanion.lua");

const playEvening = (client, number, { names }, level, steps, language = "enUS") =>
  execFileSync(
    "lua5.1",
    [
      "tests/guide/follow_pack.lua",
      join(client.addonsPath, "TallowickCompanion_Guide"),
      savedIn(client),
      ...[number, ...names, level, steps, language].map(String),
    ],
    { encoding: "utf8" },
  );

async function playPack(program, seed) {
  const random = randomly(seed);
  const { flavor, folder, interface: number, players } = clients[seed % clients.length];
  const who = random.one(players);
  const client = openGame(program, `game-${seed}`, folder, flavor);

  const base = 1 + random.below(40);
  const language = random.one(["enUS", "enUS", "deDE"]);
  let written = randomPack(random, {
    level: base,
    isForAll: !who.isKnown,
    isEnglish: language === "enUS",
  });
  const bring = ({ pack, dataset }) =>
    program.call("import_leveling_pack_input", {
      client,
      rawInput: JSON.stringify({ pack, dataset }),
      activate: true,
    });
  const { id } = await bring(written);
  await program.call("install_companion_addon", { client });

  const follower = new Follower(who, Math.max(1, base + random.below(12) - 3));
  if (random.chance(0.3)) {
    // A player who has played without a guide. Some other quests of the pack may be done already.
    const early = written.numbered.slice(0, random.below(12));
    follower.finished = new Set([...early, random.one(written.numbered)]);
    const lines = [...follower.finished].map((quest) => `${quest} finished \n`);
    writeFileSync(`${savedIn(client)}.world`, lines.join(""));
  }
  follower.follow(written);
  for (let evening = 1; evening < 8; evening++) {
    const about = () =>
      `pack ${seed}, ${flavor} ${language} ${who.names.join(" ")}, evening ${evening}, level ${follower.level}`;
    const told = playEvening(client, number, who, follower.level, 5 + random.below(25), language);
    for (const [, id] of told.matchAll(/^did (.+)$/gm)) {
      const next = follower.next();
      assert.equal(id, next?.id, `${about()}: ${JSON.stringify(next)}\n${told}`);
      follower.do(next);
    }
    const state = await program.call("get_guide_state", { client });
    const character = state.characters.find(({ id }) => id === state.lastCharacterId);
    assert.ok(character, `${about()}: nobody on the page`);
    // If there is nothing to do after a note, nobody can tell whether it was read.
    const isOver = !follower.next();
    for (const step of follower.steps) {
      if (isOver && step.category === "note") continue;
      const marked = character.progress[step.id] ?? derivedStatus((id) => character.progress[id], step);
      const expected = follower.statuses.get(step.id);
      assert.equal(marked, expected, `${about()}, ${JSON.stringify(step)} is ${marked}, not ${expected}`);
    }
    if (isOver) return;
    assert.equal(state.upNext.steps[0], follower.next().id, `${about()}: the page shows another step`);
    if (random.chance(0.4)) {
      const characterId = character.id;
      const stepId = follower.next().id;
      const status = random.one(["skipped", "deferred", "done"]);
      await program.call("set_guide_step_status", { client, characterId, stepId, status });
      follower.click(stepId, status);
      if (random.chance(0.4)) {
        await program.call("undo_guide_progress", { client, characterId });
        follower.click(stepId, undefined);
      }
    }
    follower.level += random.below(3);
    if (random.chance(0.3)) {
      written = newVersion(random, written);
      assert.equal((await bring(written)).id, id, `${about()}: the new version is another pack`);
    }
    follower.follow(written);
  }
}

/** Loads one of the interface's own scripts. */
async function readScript(path) {
  const { buildSync } = createRequire(new URL("../../ui/package.json", import.meta.url))("esbuild");
  const { outputFiles } = buildSync({ entryPoints: [path], bundle: true, format: "esm", write: false });
  return await import(`data:text/javascript,${encodeURIComponent(outputFiles[0].text)}`);
}

// The author copies steps and only changes what a step is about, but not its id or other fields.
test("the template, filled in by somebody who reads nothing else, works on every client", async () => {
  const program = await startProgram();
  const { packTemplate } = await readScript("ui/src/state/guide/template.ts");
  for (const [turn, { flavor, folder, interface: number, players }] of clients.entries()) {
    const client = openGame(program, `template-${turn}`, folder, flavor);
    const file = packTemplate({ ...client, name: flavor });
    const [accept, end, work] = file.dataset.steps;
    const fill = (step, text, id) => {
      const filled = JSON.parse(JSON.stringify(step), (key, value) =>
        key === "questId" ? id : key === "questIds" ? [id] : key === "quest" ? `Frost Wolves ${id}` : value,
      );
      return { ...filled, text };
    };
    file.dataset.steps = [501, 502, 503].flatMap((id) => [
      fill(accept, `Accept Frost Wolves ${id} from Gor.`, id),
      fill(work, `Do Frost Wolves ${id}.`, id),
      fill(end, `Turn in Frost Wolves ${id} to Gor.`, id),
    ]);
    await program.call("import_leveling_pack_input", {
      client,
      rawInput: JSON.stringify(file),
      activate: true,
    });
    await program.call("install_companion_addon", { client });
    const told = playEvening(client, number, players.at(-1), 30, 20);
    const { steps } = await program.call("get_leveling_guide_dataset", { client });
    const done = [...told.matchAll(/^did (.+)$/gm)].map(
      ([, id]) => steps.find((step) => step.id === id).text,
    );
    assert.deepEqual(
      done,
      file.dataset.steps.map(({ text }) => text),
      flavor,
    );
  }
  await program.end();
});

test("a pack is followed in its author's order, in the game and on the page", async () => {
  let program = await startProgram();
  const seeds = process.env.SEED
    ? [Number(process.env.SEED)]
    : Array.from({ length: Number(process.env.PACKS ?? 10) }, (_, i) => i + 1);
  const faults = [];
  for (const [turn, seed] of seeds.entries()) {
    if (turn % 50 === 49) {
      await program.end(); // the program stores at most 100 characters
      program = await startProgram();
    }
    try {
      await playPack(program, seed);
    } catch (error) {
      if (seeds.length === 1) throw error;
      faults.push(`${error.message.split("\n")[0]}`);
    }
  }
  await program.end();
  assert.deepEqual(faults, []);
});
