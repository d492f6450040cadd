import assert from "node:assert/strict";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";

import { clientAt, startProgram } from "./program.mjs";
import { signIn } from "./sign_in.mjs";

const addons = [{ provider: "curse_forge", externalId: "7", name: "Bartender4" }];
const told = {
  name: "Friday raid",
  tagline: "What we need",
  description: "",
  flavor: "classic_era",
  version: "1",
  tags: ["raid"],
};
const search = { kind: "addon", flavor: "all", query: " friday ", sort: "", mineOnly: false };

test("a pack of add-ons can be published, downloaded by another player, updated and deleted", async () => {
  const leader = await startProgram();
  const friend = await startProgram({ outside: leader.outside });
  const mine = { id: "p1", name: "Mine", flavor: "classic_era", addons };
  await leader.call("save_addon_pack", { pack: { ...mine, name: "Mine once" } });
  await leader.call("save_addon_pack", { pack: mine });
  const publish = (more) =>
    leader.call("publish_addon_pack_to_server", {
      localPackId: "p1",
      serverPackId: null,
      ...told,
      addons,
      ...more,
    });

  await assert.rejects(publish({ addons: [] }), /Sign in with Battle.net first/);
  await signIn(leader);
  await assert.rejects(publish({ addons: [] }), /Select at least 1 addon/);
  const published = await publish();
  const [linked] = (await leader.call("get_config")).customPacks;
  assert.deepEqual([linked.name, linked.serverId, linked.tags], ["Mine", published.id, ["raid"]]);

  const found = await friend.call("search_community_packs", search);
  assert.deepEqual(
    found.packs.map(({ name, itemCount }) => [name, itemCount]),
    [["Friday raid", 1]],
  );
  await friend.call("pull_community_addon_pack", { serverPackId: published.id });
  await publish({ serverPackId: published.id, name: "Saturday raid" });
  const pulled = await friend.call("pull_community_addon_pack", { serverPackId: ` ${published.id} ` });
  assert.deepEqual(
    [pulled.id, pulled.name, pulled.flavor],
    [`community-${published.id}`, "Saturday raid", "classic_era"],
  );
  assert.deepEqual((await friend.call("get_config")).customPacks, [pulled]);
  await assert.rejects(
    friend.call("pull_community_leveling_pack", {
      client: null,
      serverPackId: published.id,
      activate: false,
    }),
    /not a Leveling Pack/,
  );

  // If a player publishes a changed copy of somebody else's pack, the player has both packs.
  await signIn(friend, "friend");
  await assert.rejects(
    friend.call("delete_community_pack", { serverPackId: published.id }),
    /another player/,
  );
  const copy = { ...told, name: "Sunday raid", localPackId: pulled.id, serverPackId: null, addons };
  const changed = await friend.call("publish_addon_pack_to_server", copy);
  await friend.call("pull_community_addon_pack", { serverPackId: published.id });
  const { customPacks } = await friend.call("get_config");
  assert.deepEqual(
    customPacks.map(({ serverId }) => serverId),
    [published.id, changed.id],
  );
  assert.notEqual(customPacks[0].id, customPacks[1].id);

  await assert.rejects(leader.call("delete_community_pack", { serverPackId: ".." }), /Invalid pack ID/);
  await leader.call("delete_community_pack", { serverPackId: published.id });
  const [unlinked, ...others] = (await leader.call("get_config")).customPacks;
  assert.deepEqual([unlinked.name, unlinked.serverId, others], ["Mine", undefined, []]);
  await leader.call("delete_addon_pack", { packId: "p1" });
  assert.deepEqual((await leader.call("get_config")).customPacks, []);
  assert.equal((await friend.call("search_community_packs", search)).total, 0);
  await assert.rejects(friend.call("pull_community_addon_pack", { serverPackId: published.id }), /^Error: /);
  assert.equal((await friend.call("get_config")).customPacks.length, 2);
  await friend.end();
  await leader.end();
});

test("a leveling pack keeps its link to the server, and downloading it twice does not double it", async () => {
  const author = await startProgram();
  const friend = await startProgram({ outside: author.outside });
  await signIn(author);
  const publish = (localPackId, name) =>
    author.call("publish_leveling_pack_to_server", {
      localPackId,
      ...told,
      flavor: "forever",
      faction: "horde",
      name,
    });
  const first = await publish("builtin-forever-1-60", " My way ");
  assert.equal(first.name, "My way");

  const own = await author.call("pull_community_leveling_pack", {
    client: null,
    serverPackId: first.id,
    activate: false,
  });
  assert.equal(own.publishedAt, first.updatedAt);
  const renewed = await publish(own.id, "My better way");
  assert.equal(renewed.id, first.id);
  assert.deepEqual(
    (await author.call("list_leveling_packs")).packs
      .map(({ name, publishedAt }) => [name, publishedAt])
      .slice(1),
    [["My better way", renewed.updatedAt]],
  );

  for (const activate of [false, true])
    await friend.call("pull_community_leveling_pack", { client: null, serverPackId: first.id, activate });
  // The server does not answer which packs belong to the player. Downloading a pack must work all the same.
  await signIn(friend);
  friend.outside.misbehave({ service: "server", path: "/api/v1/packs/" });
  friend.outside.misbehave({ service: "server", path: "/api/v1/packs", status: 503 });
  await friend.call("pull_community_leveling_pack", {
    client: null,
    serverPackId: first.id,
    activate: false,
  });
  friend.outside.forgive();
  const { packs, activePackId } = await friend.call("list_leveling_packs");
  assert.deepEqual(
    packs.slice(1).map(({ id, name }) => [id, name]),
    [[activePackId, "My better way"]],
  );

  // A pack that was deleted from the server is published as a new one.
  await author.call("delete_community_pack", { serverPackId: first.id });
  const left = (await author.call("list_leveling_packs")).packs.find(({ id }) => id === own.id);
  assert.equal(left.serverId ?? null, null, "its link has ended");
  assert.notEqual((await publish(own.id, "My way again")).id, first.id);
  await friend.end();
  await author.end();
});

test("players find the leveling packs for their game, whichever of its names the author chose", async () => {
  const author = await startProgram();
  await signIn(author);
  const localPackId = "builtin-forever-1-60";
  for (const flavor of ["tbc", "anniversary", "mists"])
    await author.call("publish_leveling_pack_to_server", {
      localPackId,
      ...told,
      faction: "horde",
      flavor,
      name: flavor,
    });
  const wanted = { kind: "leveling", flavor: "anniversary", query: "", sort: "name", mineOnly: false };
  const { total, packs } = await author.call("search_community_packs", wanted);
  assert.deepEqual([total, packs.map(({ name }) => name)], [2, ["anniversary", "tbc"]]);
  await author.end();
});

test("an edited file updates the player's pack, which keeps its progress and its link to the server", async () => {
  const author = await startProgram();
  const friend = await startProgram({ outside: author.outside });
  await signIn(author);
  const step = (id) => ({ id, text: id, section: "Here", category: "note" });
  const file = {
    pack: { id: "custom-forever-pack", name: "My way", updatedAt: 1700000000 },
    dataset: { id: "d", title: "D", steps: [step("a"), step("b")] },
  };
  const bring = (pack, activate = false) =>
    author.call("import_leveling_pack_input", { client: null, rawInput: JSON.stringify(pack), activate });
  const exported = async (packId) => JSON.parse(await author.call("export_leveling_pack_json", { packId }));
  const publish = (localPackId, name = "My way") =>
    author.call("publish_leveling_pack_to_server", {
      localPackId,
      ...told,
      faction: "horde",
      name,
    });

  const { id } = await bring(file, true);
  const { lastCharacterId: characterId } = await author.call("add_guide_character", { name: "Thrall" });
  await author.call("set_guide_step_status", { characterId, stepId: "a", status: "done" });
  const first = await publish(id);
  file.dataset.steps.push(step("c"));
  const { name, stepCount, isActive, ...renewed } = await bring(file);
  assert.deepEqual([renewed.id, renewed.serverId], [id, first.id]);
  assert.deepEqual([name, stepCount, isActive], ["My way", 3, true]);
  const { characters } = await author.call("get_guide_state");
  assert.deepEqual(characters[0].progress, { a: "done" });

  // The player may have changed the pack's name when publishing it. Its file still has the old name.
  await publish(id, "My better way");
  assert.equal((await bring(file)).name, "My better way");

  const edited = await exported(id);
  edited.dataset.steps.push(step("d"));
  assert.equal((await bring(edited)).id, id);
  const published = { client: null, serverPackId: first.id, activate: false };
  const { id: copy } = await author.call("pull_community_leveling_pack", published);
  assert.notEqual(copy, id, "what is not published yet stays");
  assert.equal((await author.call("pull_community_leveling_pack", published)).id, copy);
  assert.equal((await publish(id)).id, first.id);
  const pulled = await friend.call("pull_community_leveling_pack", published);
  assert.equal(pulled.stepCount, 4);

  // On another machine the player can go on editing the pack. For another player, it becomes a new pack.
  const laptop = await startProgram({ outside: author.outside, machine: "laptop" });
  await signIn(laptop);
  const brought = await laptop.call("pull_community_leveling_pack", published);
  // The character's progress from the first machine is in the game's files, which the player copied.
  const client = clientAt(join(laptop.home, "_forever_"), "forever");
  const accounts = join(client.path, "WTF/Account/ONE/SavedVariables");
  mkdirSync(accounts, { recursive: true });
  const marks = `["pack"] = "${id}", ["updatedAt"] = ${Math.floor(Date.now() / 1000)}, ["progress"] = { ["b"] = "skipped" }, ["stepNotes"] = { ["b"] = "Later" }`;
  writeFileSync(
    join(accounts, "TallowickCompanion.lua"),
    `TallowickCompanionDB = {\n["characters"] = {\n["X - Jaina"] = { ["name"] = "Jaina", ["realm"] = "X", ["guide"] = { ${marks} } },\n},\n}\n`,
  );
  await laptop.call("activate_leveling_pack", { client, packId: brought.id });
  const [jaina] = (await laptop.call("get_guide_state", { client })).characters;
  assert.deepEqual([jaina.progress, jaina.stepNotes], [{ b: "skipped" }, { b: "Later" }]);
  for (const [program, packId, isSame] of [
    [laptop, brought.id, true],
    [friend, pulled.id, false],
  ]) {
    const rawInput = await program.call("export_leveling_pack_json", { packId });
    const again = await program.call("import_leveling_pack_input", {
      client: null,
      rawInput,
      activate: false,
    });
    assert.deepEqual([again.id === packId, again.serverId === first.id], [isSame, isSame]);
  }
  await laptop.end();

  // Three things become new packs: a file from before the last edit, a file with another name, and a share code.
  const code = await author.call("encode_leveling_pack_share_code", { packId: id });
  const renamed = await exported(id);
  renamed.pack.name = "Healers";
  const others = [await bring(file), await bring(renamed)];
  others.push(
    await author.call("import_leveling_pack_input", { client: null, rawInput: code, activate: false }),
  );
  assert.equal(new Set([id, ...others.map((pack) => pack.id)]).size, 4);
  assert.equal((await exported(id)).dataset.steps.length, 4);
  await friend.end();
  await author.end();
});
