// Plays evenings on which the player uses the program and also changes the add-ons folder by hand: renames, copies,
// edits and deletes folders, unpacks archives, uses another add-on manager and kills the program while it works.
// Afterwards, the files on the disk must be right; what the program reports does not count.
//
//     node tests/drive/evenings.mjs 100 [first evening]

import assert from "node:assert/strict";
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";

import { addons, archiveOf, complete, filesOf, foldersIn } from "../services/addons.mjs";
import { clientAt, startProgram } from "./program.mjs";
import { playFromCommandLine, randomOf } from "./season.mjs";

/**
 * The add-ons of an evening. They share and need each other's folders in the same ways as real ones. The newest version
 * comes first.
 */
function makeAddons(evening) {
  const id = (number) => 6_000_000 + evening * 100 + number;
  const name = (word) => `E${evening}${word}`;
  const make = (number, word, parts, more = {}) => {
    const folders = [name(word), ...parts.map((part) => name(word + part))];
    return complete({
      name: name(word),
      author: "Wick",
      category: "UI & Misc",
      downloads: 100,
      summary: `Like ${word}.`,
      lines: 3,
      curseforge: id(number),
      versions: ["3.2", "3.1", "3.0"],
      folders,
      ...more,
    });
  };
  const fonts = name("Fonts");
  const challenges = name("Dungeons_Challenges");
  return [
    make(0, "Bars", [], { wowinterface: id(0), oneFile: true }),
    make(1, "Wigs", ["_Core", "_Plugins"], { wowinterface: id(1), oneFile: true }),
    make(2, "Auras", ["_Options"]),
    make(3, "Map", [], { folders: [name("Map"), fonts] }),
    make(4, "Bags", [], { folders: [name("Bags"), fonts], tocs: { [fonts]: [] } }),
    make(5, "Meter", ["_Streamer"], { versioned: false, mark: "#" }),
    // The newest version of the first one contains the folder of the second.
    make(6, "Dungeons", [], { foldersOf: { 3.2: [name("Dungeons"), challenges] } }),
    make(7, "Challenges", [], { folders: [challenges], versions: ["3.0"] }),
  ];
}

const identityOf = (addon, provider = "curse_forge") => ({
  provider,
  externalId: String(provider === "curse_forge" ? addon.curseforge : addon.wowinterface),
});

const isOf = (addon, { provider, externalId }) => identityOf(addon, provider).externalId === externalId;

/** Whether a folder is missing or has changed. */
const isLost = (before, after) => Object.entries(before).some(([path, text]) => after[path] !== text);

function assertSame(found, expected, when) {
  const paths = new Set([...Object.keys(found), ...Object.keys(expected)]);
  const wrong = [...paths].filter((path) => found[path] !== expected[path]);
  const told = wrong.map(
    (path) => `${path in expected ? (path in found ? "changed" : "gone") : "new"}: ${path}`,
  );
  assert.ok(wrong.length === 0, `${when}\n${told.slice(0, 8).join("\n")}`);
}

class Evening {
  constructor(evening, program, { hasKey, isTracked, knowsFiles }) {
    Object.assign(this, { hasKey, isTracked, knowsFiles });
    this.random = randomOf(evening + 31);
    this.program = program;
    this.client = clientAt(join(program.home, "game"), "retail");
    this.place = this.client.addonsPath;
    this.all = makeAddons(evening);
    this.story = [];
    this.words = 0;
    addons.push(...this.all);
    mkdirSync(this.place, { recursive: true });
    for (const addon of this.all)
      if (this.random.chance(0.8)) this.unpack(addon, this.random.pick(addon.versions));
  }

  call = (command, more) => this.program.call(command, { client: this.client, ...more });

  // --- The disk ---

  read() {
    const files = {};
    for (const entry of readdirSync(this.place, { recursive: true, withFileTypes: true })) {
      const path = join(entry.parentPath, entry.name);
      if (entry.isFile()) files[path.slice(this.place.length + 1)] = readFileSync(path, "utf8");
    }
    return files;
  }
  write(path, text) {
    mkdirSync(dirname(join(this.place, path)), { recursive: true });
    writeFileSync(join(this.place, path), text);
  }
  folders = () => readdirSync(this.place).filter((name) => !name.startsWith("."));
  has = (folder) => existsSync(join(this.place, folder));
  unpack(addon, version) {
    for (const [path, text] of Object.entries(filesOf(addon, version))) this.write(path, text);
  }
  ownText = () => `-- mine ${++this.words}\n`;

  /** The program's records of the add-ons, without the number of the last change. */
  records() {
    const state = JSON.parse(readFileSync(join(this.program.home, ".config/tallowick/state.json"), "utf8"));
    return Object.values(state.clients)
      .flat()
      .map((record) => ({ ...record, change: undefined }));
  }

  /** The folders of all its versions. A command for this add-on may only change these. */
  foldersOf = (addon) => new Set(addon.versions.flatMap((version) => foldersIn(addon, version)));

  // --- The player's other hand ---

  rename() {
    const folder = this.random.pick(this.folders());
    const name = this.random.pick([
      `${folder}_old`,
      `${folder}.bak`,
      `My${folder}`,
      folder.replace(/(_old|\.bak)+$/, ""),
    ]);
    if (!folder || this.has(name)) return;
    renameSync(join(this.place, folder), join(this.place, name));
    return `${folder} to ${name}`;
  }
  copy() {
    const folder = this.random.pick(this.folders());
    const name = this.random.pick([`${folder} - Copy`, `${folder}_Mine`]);
    if (!folder || this.has(name)) return;
    cpSync(join(this.place, folder), join(this.place, name), { recursive: true });
    return `${folder} to ${name}`;
  }
  edit() {
    const files = Object.keys(this.read()).filter((path) => path.endsWith(".lua"));
    const path = this.random.pick(files);
    if (!path) return;
    this.write(path, readFileSync(join(this.place, path), "utf8") + this.ownText());
    return path;
  }
  addFile() {
    const folder = this.random.pick(this.folders());
    if (!folder) return;
    this.write(`${folder}/Media/mine.lua`, this.ownText());
    return folder;
  }
  remove() {
    const folder = this.random.pick(this.folders());
    if (!folder) return;
    rmSync(join(this.place, folder), { recursive: true });
    return folder;
  }
  unpackByHand() {
    const addon = this.random.pick(this.all);
    const version = this.random.pick(addon.versions);
    this.unpack(addon, version);
    return `${addon.name} ${version}`;
  }
  useOtherProgram() {
    const addon = this.random.pick(this.all);
    for (const folder of foldersIn(addon, addon.versions[0]))
      rmSync(join(this.place, folder), { recursive: true, force: true });
    this.unpack(addon, addon.versions[0]);
    return addon.name;
  }
  /** The player's own folder, started as a copy of the add-on's `.toc` file, including its project number. */
  async makeModule() {
    const { name, curseforge, versions } = this.random.pick(this.all);
    const folder = `${name}_Module${++this.words}`;
    // Without CurseForge's data, a folder with the add-on's version or number would look like a part of the add-on.
    const version = this.hasKey && this.random.chance(0.5) ? `## Version: ${versions[0]}\n` : "";
    const number = this.hasKey && this.random.chance(0.7) ? `## X-Curse-Project-ID: ${curseforge}\n` : "";
    this.write(
      `${folder}/${folder}.toc`,
      `## Title: ${folder}\n## Dependencies: ${name}\n${version}${number}Core.lua\n`,
    );
    this.write(`${folder}/Core.lua`, this.ownText());
    if (!this.isTracked) await this.look(); // before the first scan, it would be taken for a part of the add-on
    return folder;
  }

  // --- The program ---

  async look() {
    // The page also scans without the catalogues first.
    await this.call("scan_installed_addons", { checkRemote: false });
    return this.call("scan_installed_addons", { checkRemote: true });
  }

  /** Runs a command for some add-ons, and checks that nothing else on the disk has changed. */
  async change(touched, work) {
    const before = this.read();
    const failure = await work();
    const after = this.read();
    const own = new Set(touched.flatMap((addon) => [...this.foldersOf(addon)]));
    for (const [path, text] of Object.entries(before)) {
      if (!own.has(path.split("/")[0])) assert.equal(after[path], text, `${path} is nothing of theirs`);
    }
    return { before, after, failure };
  }

  /**
   * Rolls back an add-on from its row in the list. Returns the add-on whose row was used: if this one was not installed
   * before, that is another one.
   */
  async rollBack(addon) {
    const rows = (await this.look()).filter(({ hasRollback }) => hasRollback);
    const hasMain = ({ folders }) => folders.includes(addon.folders[0]);
    const row =
      rows.find((one) => hasMain(one) && (isOf(addon, one) || one.provider === "local")) ??
      rows.find((one) => isOf(addon, one)) ??
      rows.find(hasMain);
    const { provider, externalId } = row;
    await this.call("rollback_addon", { provider, externalId });
    return this.lastRollback();
  }
  /** The add-on whose row now offers to undo the rollback. */
  lastRollback() {
    const place = join(this.program.home, ".config/tallowick/rollback");
    const changed = (name) => statSync(join(place, name)).ctimeMs;
    const [newest] = readdirSync(place)
      .filter((name) => name.endsWith(".zip"))
      .sort((one, other) => changed(other) - changed(one));
    const [, label, id] = newest.match(/_(\w+?)_(.*)\.zip$/);
    return {
      provider: { CurseForge: "curse_forge", WowInterface: "wow_interface", Local: "local" }[label],
      externalId: id,
    };
  }

  /** A rollback must restore all files. A second rollback must restore the state before the first one. */
  async tryRollback(rolled, { before, after }) {
    const back = [];
    for (const addon of rolled) back.unshift(await this.rollBack(addon));
    assertSame(this.read(), before, "rolled back");
    if (this.random.chance(0.5)) {
      for (const addon of back) await this.call("rollback_addon", addon);
      assertSame(this.read(), after, "rolled back twice");
    }
    await this.unpin();
  }

  /** A rollback pins an add-on, and pinned add-ons would get no more updates. */
  async unpin() {
    for (const { provider, externalId, pinned } of await this.look())
      if (pinned) await this.call("toggle_pin_addon", { provider, externalId, pinned: false });
  }

  async lookTwice() {
    const before = this.read();
    const rows = await this.look();
    assert.deepEqual(this.read(), before);
    for (const addon of this.all) {
      const [main] = addon.folders;
      if (!addon.folders.every(this.has)) continue;
      const isOthers = (row) =>
        this.all.some((other) => other !== addon && isOf(other, row) && this.foldersOf(other).has(main));
      const own = rows.filter((row) => row.folders.includes(main) && !isOthers(row));
      // The folder is also a part of another add-on that is installed. Without CurseForge's data, the list does not
      // show the folder in that add-on's row.
      const bringsIt = (other) =>
        other !== addon && this.foldersOf(other).has(main) && this.has(other.folders[0]);
      const isTaken =
        rows.some((row) => row.folders.includes(main) && isOthers(row)) ||
        (!this.hasKey && this.all.some(bringsIt));
      assert.ok(
        own.length === 1 || (own.length === 0 && isTaken),
        `${main} has the rows ${own.map(({ id }) => id)}`,
      );
    }
    return "";
  }
  async updateAll() {
    const rows = (await this.look()).filter(
      ({ status, externalId }) => status === "update_available" && externalId,
    );
    const touched = rows.map((row) => this.all.find((addon) => isOf(addon, row)));
    const done = [];
    let isAllBack = true; // false if an add-on only added folders, because then there is nothing to restore
    const change = await this.change(touched, async () => {
      for (const row of rows) {
        const { provider, externalId, latestFileId: fileId, id: progressKey } = row;
        const before = this.read();
        await this.call("install_addon", { provider, externalId, fileId, progressKey });
        if (isLost(before, this.read())) done.unshift(this.all.find((addon) => isOf(addon, row)));
        else isAllBack = false;
      }
    });
    if (isAllBack && this.random.chance(0.7)) await this.tryRollback(done, change);
    return rows.map(({ name }) => name).join();
  }
  async install() {
    const addon = this.random.pick(this.all);
    const provider =
      addon.wowinterface && this.random.chance(this.hasKey ? 0.3 : 1) ? "wow_interface" : "curse_forge";
    if (provider === "curse_forge" && !this.hasKey) return;
    const identity = identityOf(addon, provider);
    const change = await this.change([addon], () =>
      this.call("install_addon", { ...identity, fileId: null, progressKey: null }),
    );
    if (isLost(change.before, change.after)) {
      const row = (await this.look()).find(
        ({ externalId, hasRollback }) => externalId === identity.externalId && hasRollback,
      );
      assert.ok(row, `${addon.name} took something, and cannot be rolled back`);
      await this.tryRollback([addon], change);
    }
    return `${addon.name} from ${provider}`;
  }
  async installZip() {
    const addon = this.random.pick(this.all);
    const version = this.random.pick(addon.versions);
    const zipPath = join(this.program.home, "own.zip");
    writeFileSync(zipPath, archiveOf(addon, version));
    const change = await this.change([addon], () => this.call("install_local_zip", { zipPath }));
    if (isLost(change.before, change.after)) {
      const rows = (await this.look()).filter(
        ({ folders, hasRollback }) => hasRollback && folders.includes(addon.folders[0]),
      );
      assert.ok(rows.length > 0, `${addon.name} took something, and cannot be rolled back`);
      await this.tryRollback([addon], change);
    }
    return `${addon.name} ${version}`;
  }
  async uninstall() {
    // If an add-on is missing, a module with its project number is taken for it.
    const isKnown = ({ folders }) => this.all.some((addon) => this.foldersOf(addon).has(folders[0]));
    const rows = (await this.look()).filter((row) => row.provider !== "local" && isKnown(row));
    const row = this.random.pick(rows);
    if (!row) return;
    const { provider, externalId, folders } = row;
    const touched = this.all.filter((addon) => isOf(addon, row));
    const records = this.records();
    const { before, after } = await this.change(touched, () =>
      this.call("uninstall_addon", { provider, externalId, folders }),
    );
    this.keepsShared(touched, before, after);
    if (!isLost(before, after) || this.random.chance(0.5)) return row.name;
    if (this.random.chance(0.5)) await this.look();
    await this.call("undo_uninstall", { provider, externalId, folders });
    assertSame(this.read(), before, "removal undone");
    const isOwn = (record) => record.provider === provider && record.externalId === externalId;
    assert.deepEqual(this.records().filter(isOwn), records.filter(isOwn));
    return `${row.name} and back`;
  }

  /**
   * Add-ons share folders. A shared folder must stay as long as another add-on that contains it is installed, no matter
   * who unpacked it.
   */
  keepsShared(removed, before, after) {
    for (const other of this.knowsFiles ? this.all : []) {
      const isThere = (version) =>
        Object.entries(filesOf(other, version)).every(
          ([path, text]) => !path.startsWith(`${other.folders[0]}/`) || after[path] === text,
        );
      const version = other.versions.find(isThere);
      for (const folder of version ? foldersIn(other, version) : []) {
        const isRemoved = removed.some(({ folders }) => folders[0] === folder);
        const files = Object.keys(before).filter((path) => path.startsWith(`${folder}/`));
        assert.ok(isRemoved || files.every((path) => path in after), `${other.name} has ${folder}, too`);
      }
    }
  }

  /** Rolls back an add-on some time later. The player may have changed its files since then. */
  async rollBackLate() {
    const row = this.random.pick((await this.look()).filter(({ hasRollback }) => hasRollback));
    if (!row) return;
    const { provider, externalId } = row;
    const before = this.read();
    const failure = await this.call("rollback_addon", { provider, externalId }).then(
      () => {},
      ({ message }) => message,
    );
    if (failure) assert.match(failure, /^Rolled back all but .*, which changed since/);
    else if (isLost(before, this.read())) {
      await this.call("rollback_addon", this.lastRollback());
      assertSame(this.read(), before, `${row.name} rolled back twice`);
    }
    await this.unpin();
    return row.name;
  }

  /**
   * Kills the program during a change. After the next start, the folders must be either old or new, and a rollback must
   * still be possible.
   */
  async die() {
    const row = this.random.pick((await this.look()).filter(({ provider }) => provider !== "local"));
    if (!row) return;
    const { provider, externalId, folders } = row;
    const before = this.read();
    const isRemoval = this.random.chance(0.5);
    const dying = isRemoval
      ? this.call("uninstall_addon", { provider, externalId, folders })
      : this.call("install_addon", { provider, externalId, fileId: null, progressKey: null });
    const ended = dying.catch(() => {});
    await new Promise((resolve) => setTimeout(resolve, this.random.below(isRemoval ? 8 : 40)));
    this.program = await this.program.crash();
    await ended;
    await this.look();
    const after = this.read();
    if (isLost(before, after)) {
      if (isRemoval) await this.call("undo_uninstall", { provider, externalId, folders });
      else await this.call("rollback_addon", { provider, externalId });
      assertSame(this.read(), before, "rolled back");
      await this.unpin();
    }
    return `${isLost(before, after) ? "after" : "before"} the ${isRemoval ? "removal" : "update"} of ${row.name}`;
  }

  async live(steps) {
    const hand = [
      "rename",
      "copy",
      "edit",
      "addFile",
      "remove",
      "unpackByHand",
      "useOtherProgram",
      "makeModule",
    ];
    const program = ["lookTwice", "updateAll", "install", "installZip", "uninstall", "rollBackLate", "die"];
    await this.look(); // the program does this when it starts
    for (let step = 0; step < steps; ++step) {
      const deed = this.random.pick(step % 2 ? program : hand);
      this.story.push(deed);
      const what = await this[deed]();
      this.story[this.story.length - 1] = `${deed} ${what ?? "nothing"}`;
    }
    await this.lookTwice();
  }
}

/** Plays one evening. If something is wrong, prints everything that happened. */
export async function playEvening(evening, steps) {
  const kind = evening % 5;
  const program = await startProgram({ curseforgeKey: kind === 4 ? null : undefined });
  const config = await program.call("get_config");
  if (kind === 2)
    await program.call("save_config", { config: { ...config, preferredProvider: "wow_interface" } });
  if (kind === 3) program.outside.misbehave({ service: "curseforge", path: "/v1/fingerprints", status: 404 });
  if (kind === 4) program.outside.misbehave({ service: "curseforge_keys", status: 503 });
  const before = addons.length;
  // If the player prefers another catalogue for an add-on, there is no record until it is installed from there.
  const life = new Evening(evening, program, {
    hasKey: kind !== 4,
    isTracked: kind !== 2,
    knowsFiles: kind < 3,
  });
  try {
    await life.live(steps);
  } catch (error) {
    error.message = `evening ${evening}: ${error.message.split("\n").slice(0, 14).join("\n")}\n  ${life.story.join("\n  ")}`;
    throw error;
  } finally {
    addons.length = before;
    await life.program.end();
  }
}

await playFromCommandLine(import.meta.url, "evenings", (evening) => playEvening(evening, 16));
