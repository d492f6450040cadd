import assert from "node:assert/strict";
import { cpSync, mkdirSync, readFileSync, renameSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { test } from "node:test";

import { zip } from "../services/zip.mjs";
import { startProgram } from "./program.mjs";

const clock = { provider: "curse_forge", externalId: "700001" };

/**
 * A player with two disks and the game on one of them. One add-on is pinned and can be rolled back, the settings were
 * backed up, and a character has progress in the guide.
 */
async function startPlayer() {
  const program = await startProgram();
  const zipPath = join(program.home, "notes.zip");
  const disks = ["ssd", "hdd"].map((disk) => join(program.home, disk));
  const [ssd, hdd] = disks.map((disk) => join(disk, "World of Warcraft"));
  for (const disk of disks) mkdirSync(disk);
  for (const flavor of ["_retail_", "_classic_era_"])
    mkdirSync(join(ssd, flavor, "WTF"), { recursive: true });
  // A second installation without any add-ons.
  mkdirSync(join(program.home, "steam/_retail_/WTF"), { recursive: true });

  const find = async (place) => {
    const clients = await program.callAtOnce("discover_wow_clients");
    return (flavor) => clients.find((client) => client.flavor === flavor && client.path.startsWith(place));
  };
  for (const path of [join(program.home, "steam"), hdd, ssd])
    await program.call("add_custom_wow_path", { path });
  const before = await find(ssd);
  const [retail, era] = [before("retail"), before("classic_era")];
  for (const fileId of ["70000101", "70000102"])
    await program.call("install_addon", { client: retail, ...clock, fileId, progressKey: null });
  await program.call("toggle_pin_addon", { client: retail, ...clock, pinned: true });
  // An add-on that is in no catalogue is identified by its folder.
  for (const text of ["mine", "a friend's"]) {
    writeFileSync(zipPath, zip({ "Notes/Notes.toc": "## Title: Notes\nCore.lua\n", "Notes/Core.lua": text }));
    await program.call("install_local_zip", { client: retail, zipPath });
  }
  await program.call("create_wtf_backup", { client: retail, label: "my healer UI" });

  const config = await program.call("get_config");
  const choices = { favoriteClientId: retail.id, marketSelectedRealms: { [retail.id]: "Everlook" } };
  await program.call("save_config", { config: { ...config, ...choices } });
  // The characters' records as they are after the game has reported the characters.
  await program.call("add_guide_character", { client: era, name: "Thrall" });
  const progress = join(program.home, ".config/tallowick/guide_progress.json");
  const saved = JSON.parse(readFileSync(progress, "utf8"));
  saved.characters = [retail, era].map(({ id, flavor }) => {
    const marks = { clientId: id, charKey: "thrall-realm", stepNotes: { a: flavor } };
    return { ...saved.characters[0], id: flavor, ...marks };
  });
  writeFileSync(progress, JSON.stringify(saved));

  /** Checks that the add-ons, backups and characters belong to the game at this place. */
  async function hasEverything(place) {
    const found = await find(place);
    const client = found("retail");
    await program.call("scan_installed_addons", { client, checkRemote: false });
    const rows = await program.call("scan_installed_addons", { client, checkRemote: true });
    const [row] = rows;
    assert.deepEqual(
      rows.map(({ name, status, hasRollback }) => [name, status, hasRollback]),
      [
        ["Lantern Clock", "pinned", true],
        ["Notes", "unknown", true],
      ],
    );
    const backups = await program.call("list_wtf_backups", { client });
    const healer = backups.find(({ label }) => label === "my healer UI");
    assert.ok(healer.clients.includes(client.id), "it is another client's");
    const { favoriteClientId, marketSelectedRealms } = await program.call("get_config");
    assert.equal(favoriteClientId, client.id);
    assert.equal(marketSelectedRealms[client.id], "Everlook");
    for (const flavor of ["retail", "classic_era"]) {
      const { characters } = await program.call("get_guide_state", { client: found(flavor) });
      const marks = characters.map(({ name, stepNotes }) => [name, stepNotes]);
      assert.deepEqual(marks, [["Thrall", { a: flavor }]]);
    }
    const before = await program.call("rollback_addon", { client, ...clock });
    assert.notEqual(before.installedVersion, row.installedVersion);
  }
  return { program, ssd, hdd, look: find, hasEverything };
}

const link = (target, path) => symlinkSync(target, path);
const copy = (from, to) => cpSync(from, to, { recursive: true });

/** Makes the second installation again, so that its add-ons folder is newer than the player's. */
function remakeOther(program) {
  const other = join(program.home, "steam");
  const addons = join(other, "_retail_/Interface/AddOns");
  rmSync(addons, { recursive: true });
  mkdirSync(addons);
  return other;
}

/** Renames the folder with all add-ons and installs another one. Returns the way back. */
async function putAside(program, game, look) {
  const folder = (place) => join(place, "_retail_/Interface");
  renameSync(folder(game), `${folder(game)} aside`);
  const client = (await look(game))("retail");
  await program.call("install_addon", { client, provider: "curse_forge", externalId: "13501" });
  for (const checkRemote of [false, true])
    assert.equal((await program.call("scan_installed_addons", { client, checkRemote })).length, 1);
  return (place) => {
    rmSync(folder(place), { recursive: true });
    renameSync(`${folder(place)} aside`, folder(place));
  };
}

/** Ways to move the game. After each of them, the game is at the last place of its list. */
const ways = {
  "moves the game": ({ ssd, hdd }) => {
    renameSync(ssd, hdd);
    return hdd;
  },
  "moves the game and links it back": ({ ssd, hdd }) => {
    renameSync(ssd, hdd);
    link(hdd, ssd);
    return hdd;
  },
  "moves the add-ons and links them back": ({ ssd, hdd }) => {
    const addons = join(ssd, "_retail_/Interface/AddOns");
    renameSync(addons, join(dirname(hdd), "my add-ons"));
    link(join(dirname(hdd), "my add-ons"), addons);
    return ssd;
  },
  "copies the game, looks at the copy and deletes the old one": async ({ ssd, hdd, look }) => {
    copy(ssd, hdd);
    await look();
    rmSync(ssd, { recursive: true });
    return hdd;
  },
  "puts all add-ons aside to look for a fault": async ({ program, ssd, look }) => {
    const addons = join(ssd, "_retail_/Interface");
    renameSync(addons, `${addons} aside`);
    const client = (await look(ssd))("retail");
    for (const checkRemote of [false, true])
      assert.deepEqual(await program.call("scan_installed_addons", { client, checkRemote }), []);
    rmSync(addons, { recursive: true });
    renameSync(`${addons} aside`, addons);
    return ssd;
  },
  "puts all add-ons aside, and installs one before they are back": async ({ program, ssd, look }) => {
    const back = await putAside(program, ssd, look);
    back(ssd);
    return ssd;
  },
  "copies the game while all add-ons but one are put aside": async ({ program, ssd, hdd, look }) => {
    const dominos = { provider: "curse_forge", externalId: "13720" };
    await program.call("install_addon", { client: (await look(ssd))("retail"), ...dominos });
    const back = await putAside(program, ssd, look);
    copy(ssd, hdd);
    rmSync(ssd, { recursive: true });
    const client = (await look(hdd))("retail");
    back(hdd);
    await program.call("uninstall_addon", { client, ...dominos, folders: [] });
    return hdd;
  },
  "moves the game there and back": async ({ program, ssd, hdd, look }) => {
    const client = (await look(ssd))("retail");
    await program.call("toggle_pin_addon", { client, ...clock, pinned: false });
    renameSync(ssd, hdd);
    const moved = (await look(hdd))("retail");
    await program.call("install_addon", { client: moved, ...clock, fileId: "70000101", progressKey: null });
    await program.call("toggle_pin_addon", { client: moved, ...clock, pinned: true });
    renameSync(hdd, ssd);
    return ssd;
  },
  "lets two games change places": async ({ program, ssd, look }) => {
    const other = remakeOther(program);
    const client = (await look(other))("retail");
    await program.call("install_addon", { client, ...clock, fileId: "70000101", progressKey: null });
    await program.call("create_wtf_backup", { client, label: "the other's" });
    renameSync(other, `${other} aside`);
    renameSync(ssd, other);
    renameSync(`${other} aside`, ssd);
    const moved = (await look(ssd))("retail");
    const [row] = await program.call("scan_installed_addons", { client: moved, checkRemote: true });
    assert.deepEqual([row.pinned, row.hasRollback], [false, false]);
    const backups = await program.call("list_wtf_backups", { client: moved });
    const own = backups.filter(({ clients }) => clients.includes(moved.id));
    assert.deepEqual(
      own.map(({ label }) => label),
      ["the other's"],
    );
    const { characters } = await program.call("get_guide_state", { client: moved });
    assert.deepEqual(characters, []);
    assert.equal((await program.call("get_config")).marketSelectedRealms[moved.id], undefined);
    return other;
  },
  "has two disks that take turns in one place": async ({ program, ssd, look }) => {
    const other = remakeOther(program);
    await look(other);
    renameSync(ssd, `${ssd} away`);
    renameSync(other, ssd);
    const client = (await look(ssd))("retail");
    assert.deepEqual((await program.call("get_guide_state", { client })).characters, []);
    renameSync(ssd, other);
    renameSync(`${ssd} away`, ssd);
    return ssd;
  },
  "copies the game while the program's own disk is full": async ({ program, ssd, hdd, look }) => {
    const backups = join(program.home, ".config/tallowick/backups");
    copy(ssd, hdd);
    renameSync(backups, `${backups} aside`);
    writeFileSync(backups, ""); // a file in place of the folder, so that no folder can be made
    await look();
    rmSync(backups);
    renameSync(`${backups} aside`, backups);
    rmSync(ssd, { recursive: true });
    return hdd;
  },
  "has the game's disk away for a while, and a copy": async ({ program, ssd, hdd, look }) => {
    copy(ssd, hdd);
    renameSync(ssd, `${ssd} away`);
    const client = (await look(hdd))("retail");
    assert.equal((await program.call("get_config")).favoriteClientId, client.id);
    await program.call("toggle_pin_addon", { client, ...clock, pinned: false });
    await program.call("uninstall_addon", { client, ...clock, folders: ["LanternClock"] });
    await look();
    renameSync(`${ssd} away`, ssd);
    return ssd;
  },
};

for (const [way, play] of Object.entries(ways)) {
  test(`who ${way} keeps pins, rollbacks, backups and the guide's marks`, async () => {
    const player = await startPlayer();
    const place = await play(player);
    await Promise.all([player.look(), player.look()]); // a second click on "Rescan"
    await player.hasEverything(place);
    await player.program.end();
  });
}

test("pins and backups stay if the player renames the folder of a game that no launcher installed", async () => {
  const program = await startProgram();
  const [before, after] = ["my old game", "my game"].map((name) => join(program.home, name));
  mkdirSync(join(before, "WTF"), { recursive: true });
  mkdirSync(join(before, "Interface/AddOns"), { recursive: true });
  const [old] = await program.call("add_custom_wow_path", { path: before });
  await program.call("install_addon", { client: old, ...clock, fileId: "70000101", progressKey: null });
  await program.call("toggle_pin_addon", { client: old, ...clock, pinned: true });
  await program.call("create_wtf_backup", { client: old, label: "mine" });
  renameSync(before, after);
  const [client] = await program.call("add_custom_wow_path", { path: after });
  const [row] = await program.call("scan_installed_addons", { client, checkRemote: false });
  const [backup] = await program.call("list_wtf_backups", { client });
  assert.deepEqual([row.pinned, backup?.label], [true, "mine"]);
  assert.ok(backup.clients.includes(client.id));
  await program.end();
});
