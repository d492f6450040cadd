// Characters are played in the game with the desktop beside it: its page is opened after each evening, the guide is
// renewed once on the way, and the program once. Both sides have to agree each time.
//     EVENINGS=40 node --test tests/guide/evenings.test.mjs
import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { test } from "node:test";

import { clientAt, startProgram } from "../drive/program.mjs";

const evenings = Number(process.env.EVENINGS ?? 6);

const games = [
  { flavor: "forever", folder: "_forever_", interface: 16001, race: "Orc", class: "WARRIOR", zone: "Durotar" },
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

/** A player in a game of their own. */
function play(client, saved, { interface: version, race, class: name, zone }) {
  const guide = join(client.addonsPath, "TallowickCompanion_Guide");
  const game = spawn("lua5.1", ["tests/guide/evenings.lua", guide, saved, version, race, name, zone], {
    stdio: ["pipe", "pipe", "inherit"],
  });
  const lines = createInterface({ input: game.stdout })[Symbol.asyncIterator]();
  const told = async () => {
    const { value, done } = await lines.next();
    assert.ok(!done, "the game has crashed");
    const [next, marks] = value.split("\t");
    return { next, marks: marks ? marks.split(",") : [] };
  };
  return {
    async evening(cards) {
      game.stdin.write(`${cards}\n`);
      return { login: await told(), logout: await told() };
    },
    end: () => game.stdin.end(),
  };
}

/** The guide of some versions ago: every tenth step without a quest was another one. */
const former = (text) => {
  let count = 0;
  return text.replace(/"?id"?\s*[:=]\s*"(s1-[^"]+)"/g, (all, id) =>
    /-[aot]\d+$/.test(id) || count++ % 10 ? all : all.replace(id, `old-${id}`),
  );
};

const page = ({ characters, lastCharacterId, upNext }) => {
  const { progress } = characters.find(({ id }) => id === lastCharacterId);
  const marks = Object.entries(progress).map((mark) => mark.join(" "));
  return { next: upNext.steps[0] ?? "", marks: marks.sort() };
};

const differences = (one, other) => ({
  next: [one.next, other.next],
  only: one.marks.filter((mark) => !other.marks.includes(mark)),
  missing: other.marks.filter((mark) => !one.marks.includes(mark)),
});
const none = (state) => ({ next: [state.next, state.next], only: [], missing: [] });

for (const who of games)
  test(`the desktop and the game agree each evening in ${who.flavor}`, async () => {
    const program = await startProgram();
    const client = clientAt(join(program.home, "game", who.folder), who.flavor);
    const accounts = join(client.path, "WTF/Account/ONE/SavedVariables");
    mkdirSync(accounts, { recursive: true });
    mkdirSync(client.addonsPath, { recursive: true });
    await program.call("install_companion_addon", { client });

    const player = play(client, join(accounts, "TallowickCompanion.lua"), who);
    const complaints = [];
    let before = null;
    for (let evening = 1; evening <= evenings; evening++) {
      const { login, logout } = await player.evening(20);
      const compare = (what, one, other) => {
        const found = differences(one, other);
        if (JSON.stringify(found) !== JSON.stringify(none(other)))
          complaints.push(`evening ${evening}, ${what}: ${JSON.stringify(found)}`);
      };
      if (before) compare("the game after the page", login, before);
      before = page(await program.call("get_guide_state", { client }));
      compare("the page after the game", before, logout);
    }
    player.end();
    await program.end();
    assert.equal(complaints.length, 0, complaints.join("\n"));
  });
