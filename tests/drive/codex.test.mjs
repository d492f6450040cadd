import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { mkdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { test } from "node:test";

import { codex } from "../services/codex.mjs";
import { clientAt, startProgram } from "./program.mjs";
import { signIn } from "./sign_in.mjs";

/** A client whose saved variables look as if the sample game's characters had been played for an evening. */
function playedClient(home) {
  const path = join(home, "game/_classic_era_");
  const saved = join(path, "WTF/Account/PLAYER#1/SavedVariables/TallowickCompanion.lua");
  mkdirSync(dirname(saved), { recursive: true });
  execFileSync("lua5.1", ["tests/companion/played_session.lua", saved, "11509"]);
  return clientAt(path, "classic_era");
}

const known = (kind) => [...codex.records].filter(([key]) => key.startsWith(`classic_era/${kind}/`));
const kills = () => known("npcs").reduce((sum, [, npc]) => sum + npc.killDelta, 0);

test("recordings of the game reach the codex and the armory exactly once, also after a crash or a server error", async () => {
  let program = await startProgram();
  const client = playedClient(program.home);
  const sync = () => program.call("sync_codex_from_client", { client });

  const spooled = await sync();
  assert.equal(spooled.requiresAuth, true);
  assert.ok(spooled.pendingItems > 0 && spooled.pendingNpcs > 0);
  assert.equal(codex.records.size, 0);

  await signIn(program);
  const misbehave = (how) =>
    program.outside.misbehave({ service: "server", path: "/api/v1/db/ingest", ...how });
  for (const [how, sentence] of [
    [{ status: 500 }, /Tallowick Cloud refused the Codex discoveries \(HTTP 500/],
    [{ with: "nonsense" }, /Invalid answer from Tallowick Cloud to the Codex discoveries: /],
    [{ with: "refuse" }, /Failed uploading Codex discoveries: /],
  ]) {
    misbehave(how);
    await assert.rejects(sync(), sentence);
    program.outside.forgive();
  }

  misbehave({ with: "stall" });
  const { length } = program.outside.requests;
  const interrupted = assert.rejects(sync(), /crashed/);
  while (!program.outside.requests.slice(length).some(({ path }) => path.endsWith("/ingest")))
    await new Promise((resolve) => setTimeout(resolve, 10));
  program = await program.crash();
  await interrupted;
  program.outside.forgive();

  const status = await sync();
  assert.equal(status.uploadedNpcs, spooled.pendingNpcs);
  assert.equal(status.pendingItems, 0);
  assert.deepEqual(
    [known("items").length, known("npcs").length],
    [status.localItemsTracked, status.localNpcsTracked],
  );
  assert.equal(kills(), 7);
  assert.deepEqual([...codex.characters.keys()].sort(), [
    "classic_era/Sylvanas/Elodwen",
    "classic_era/Sylvanas/Maerwyn",
    "classic_era/Sylvanas/Thokk",
  ]);
  assert.deepEqual(program.events.at(-1), { event: "codex-auto-uploaded", payload: status });

  const before = program.outside.requests.length;
  assert.equal((await sync()).uploadedItems, 0);
  assert.equal(program.outside.requests.length, before);
  await program.end();
});

test("the companion gets the list of things that the codex still misses", async () => {
  const program = await startProgram();
  const client = playedClient(program.home);
  await program.call("install_companion_addon", { client });
  await program.call("sync_codex_from_client", { client });
  const queue = readFileSync(
    join(client.addonsPath, "TallowickCompanion_Codex/TallowickCodexQueue.lua"),
    "utf8",
  );
  assert.equal(
    queue,
    'TallowickCodexQueue = { flavor = "classic_era", count = 3, itemIds = {2592,4306,14047} }\n',
  );
  await program.end();
});

test("cooldowns are listed by the time at which they end", async () => {
  const program = await startProgram();
  const client = playedClient(program.home);
  const { companionInstalled, hasData, characters } = await program.call("read_tradeskill_cooldowns", {
    client,
  });
  assert.deepEqual([companionInstalled, hasData], [false, true]);
  assert.deepEqual(
    characters.map(({ name, realm, account, cooldowns }) => [
      name,
      realm,
      account,
      cooldowns.map(({ name }) => name),
    ]),
    [
      ["Elodwen", "Sylvanas", "PLAYER#1", ["Transmute: Arcanite"]],
      ["Maerwyn", "Sylvanas", "PLAYER#1", ["Mooncloth"]],
      ["Thokk", "Sylvanas", "PLAYER#1", []],
    ],
  );
  await program.end();
});

test("comments go to the server with the player's name", async () => {
  const program = await startProgram();
  const comment = { flavor: "retail", kind: "item", id: -5, body: "Drops twice." };
  await assert.rejects(
    program.call("codex_post_comment", comment),
    /Sign in with Battle.net to post Codex comments\./,
  );
  await assert.rejects(program.call("codex_delete_comment", { commentId: 1 }), /Authentication required\./);
  await signIn(program);
  const { id: commentId, authorName, body } = await program.call("codex_post_comment", comment);
  assert.deepEqual([authorName, body], ["Tallow#1234", comment.body]);
  assert.deepEqual(await program.call("codex_delete_comment", { commentId }), { softDeleted: false });
  await program.end();
});
