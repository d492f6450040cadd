import assert from "node:assert/strict";
import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";

import { startProgram } from "./program.mjs";

test("who moves the game to another disk keeps pins, rollbacks and the guide's marks", async () => {
  const program = await startProgram();
  const [before, after] = ["old", "new"].map((disk) => join(program.home, disk, "World of Warcraft"));
  for (const flavor of ["_retail_", "_classic_era_"])
    mkdirSync(join(before, flavor, "WTF"), { recursive: true });
  const open = async (path) => {
    const clients = await program.call("add_custom_wow_path", { path });
    const own = clients.filter((client) => client.path.startsWith(path));
    return Object.fromEntries(own.map((client) => [client.flavor, client]));
  };
  const other = join(program.home, "World of Warcraft"); // has none of the add-ons
  mkdirSync(join(other, "_retail_/WTF"), { recursive: true });
  await open(other);
  const clock = { provider: "curse_forge", externalId: "700001" };
  const { retail, classic_era: era } = await open(before);
  const install = (fileId) =>
    program.call("install_addon", { client: retail, ...clock, fileId, progressKey: null });
  await install("70000101");
  await install("70000102");
  await program.call("toggle_pin_addon", { client: retail, ...clock, pinned: true });

  // A character as it is linked when the game has told of it.
  await program.call("add_guide_character", { client: era, name: "Thrall" });
  const progress = join(program.home, ".config/tallowick/guide_progress.json");
  const saved = JSON.parse(readFileSync(progress, "utf8"));
  Object.assign(saved.characters[0], { clientId: era.id, charKey: "thrall-realm" });
  writeFileSync(progress, JSON.stringify(saved));

  mkdirSync(join(after, ".."), { recursive: true });
  renameSync(before, after);
  const moved = await open(after);
  const [row] = await program.call("scan_installed_addons", { client: moved.retail, checkRemote: true });
  assert.deepEqual([row.name, row.status, row.hasRollback], ["Lantern Clock", "pinned", true]);
  const { characters } = await program.call("get_guide_state", { client: moved.classic_era });
  assert.deepEqual(
    characters.map(({ name }) => name),
    ["Thrall"],
  );
  const { characters: kept } = JSON.parse(readFileSync(progress, "utf8"));
  assert.equal(kept[0].clientId, moved.classic_era.id);
  await program.end();
});

test("a second copy of the game leaves pins to the one on an unplugged disk", async () => {
  const program = await startProgram();
  const path = join(program.home, "World of Warcraft");
  mkdirSync(join(path, "_retail_/WTF"), { recursive: true });
  const [client] = await program.call("add_custom_wow_path", { path });
  const clock = { provider: "curse_forge", externalId: "700001" };
  await program.call("install_addon", { client, ...clock, fileId: null, progressKey: null });
  await program.call("toggle_pin_addon", { client, ...clock, pinned: true });

  const file = join(program.home, ".config/tallowick/state.json");
  const state = JSON.parse(readFileSync(file, "utf8"));
  const unplugged = "\\mnt\\no-such-disk\\world of warcraft\\_retail_\\interface\\addons";
  const clients = { [unplugged]: Object.values(state.clients)[0] };
  writeFileSync(file, JSON.stringify({ ...state, clients }));
  await program.call("add_custom_wow_path", { path });
  assert.deepEqual(JSON.parse(readFileSync(file, "utf8")).clients, clients);
  await program.end();
});
