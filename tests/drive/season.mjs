// Plays a player's season: authors publish new versions, and the player updates, pins, rolls back, removes and changes
// add-ons by hand. After each step, a simple model tells which files must be in the add-ons folder.
//
//     node tests/drive/season.mjs 50 [first world]

import assert from "node:assert/strict";
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";

import { addons, complete, filesOf, foldersIn } from "../services/addons.mjs";
import { clientAt, startProgram } from "./program.mjs";

/** Random numbers that are the same for the same world. */
export function randomOf(seed) {
  let state = seed * 7919 + 1;
  const next = () => (state = (state * 48271) % 2147483647) / 2147483647;
  const below = (count) => Math.floor(next() * count);
  return { chance: (part) => next() < part, below, pick: (list) => list[below(list.length)] };
}

/** Folders and `.toc` lines like those of well-known add-ons. */
const shapes = {
  bigwigs: (name) => ({ folders: [name, `${name}_Core`, `${name}_Plugins`], wowinterface: true }),
  dbm: (name) => ({
    folders: [`${name}-Core`, `${name}-GUI`, `${name}-StatusBarTimers`],
    tocs: {
      [`${name}-Core`]: [`Group: ${name}-Core`, `Dependencies: ${name}-StatusBarTimers`],
      [`${name}-StatusBarTimers`]: [`Group: ${name}-Core`],
    },
  }),
  details: (name) => ({ folders: [name, `${name}_Streamer`], versioned: false, mark: "#" }),
  weakauras: (name) => ({ folders: [name, `${name}Options`, `${name}Templates`] }),
  auctionator: (name) => ({ folders: [name], numbered: false }),
  bartender: (name) => ({ folders: [name], wowinterface: true }),
  /**
   * On CurseForge it can only be downloaded with a browser. Its author also publishes on WoWInterface, but not every
   * version.
   */
  withheld: (name) => ({
    folders: [name, `${name}_Config`],
    distribution: false,
    wowinterface: true,
    oneFile: true,
  }),
  /** A plugin by another author for the world's first add-on. */
  plugin: (name, first) => ({
    folders: [`${first}_${name}`],
    tocs: { [`${first}_${name}`]: [`Dependencies: ${first}`] },
  }),
  /** An add-on that is only on WoWInterface. */
  herald: (name) => ({
    folders: [name, `${name}_Voices`],
    curseforge: false,
    wowinterface: true,
    oneFile: true,
  }),
};

/** Names of add-ons and of their folders can have letters of any language. */
const lamps = ["Lamp", "Größe", "등불", "Ёлка"];

function makeAddon(world, number, shape) {
  const nameOf = (count) => `W${world}${lamps[world % lamps.length]}${String(count).padStart(2, "0")}`;
  const name = nameOf(number);
  const made = shapes[shape](name, nameOf(0));
  const id = 5_000_000 + world * 100 + number;
  return complete({
    name,
    shape,
    author: "Wick",
    category: "UI & Misc",
    downloads: 100,
    summary: `Like ${shape}.`,
    lines: 5,
    ...made,
    curseforge: made.curseforge === false ? undefined : id,
    wowinterface: made.wowinterface && id,
    versions: ["4.9", "4.1"],
    foldersOf: { 4.9: made.folders, 4.1: made.folders },
  });
}

/** The content of a folder: the files of a version, and perhaps a line that the player added. */
function contentOf({ addon, version, edit = "" }, folder) {
  const files = Object.entries(filesOf(addon, version)).filter(([path]) => path.startsWith(`${folder}/`));
  return Object.fromEntries(
    files.map(([path, text]) => [path, path.endsWith("Core.lua") ? text + edit : text]),
  );
}

const describe = ({ name, shape }, { folders }) =>
  `${name} (${shape}) ${[...folders].map(([folder, { version }]) => `${folder} ${version}`)}`;

class World {
  constructor(world, program, hasFingerprints) {
    this.random = randomOf(world);
    this.world = world;
    this.program = program;
    this.hasFingerprints = hasFingerprints;
    this.client = clientAt(join(program.home, "game"), this.random.pick(["retail", "classic_era"]));
    this.story = [];
    const names = Object.keys(shapes);
    this.all = Array.from({ length: 14 }, (_, at) => makeAddon(world, at, names[at % names.length]));
    addons.push(...this.all);
    /** The model. For each installed add-on: its folders, whether it is pinned, and whether the program knows it. */
    this.installed = new Map();
    this.left = new Map(); // folders that no add-on contains any more
    /** The folders that a rollback would restore, also for add-ons that were removed. Null if it would remove the add-on. */
    this.before = new Map();
    for (const addon of this.all.slice(0, 10)) {
      const version = this.random.pick(addon.versions);
      const isKnown = hasFingerprints || addon.numbered || !addon.curseforge;
      this.installed.set(addon, { folders: this.foldersOf(addon, version), pinned: false, isKnown });
    }
    for (const { folders } of this.installed.values()) this.write(folders);
    this.ownFiles = this.makeOwnFiles();
    this.writeFiles(this.ownFiles);
  }

  /** Files that the player made. No command for an add-on may remove them. */
  makeOwnFiles() {
    const { random, world } = this;
    const installed = [...this.installed].map(([addon, { folders }]) => ({ addon, folders: [...folders] }));
    const [{ addon: first }] = installed;
    const numbered = random.pick(installed.filter(({ addon }) => addon.curseforge && addon.numbered)).addon;
    const media = `${first.name}_MyMedia`;
    const tally = `W${world}Tally`;
    const files = {
      // A folder with sounds and no version, as media programs make it. It needs an add-on and has that add-on's name
      // in its own.
      [`${media}/${media}.toc`]: `## Dependencies: ${first.name}\n`,
      [`${media}/a.ogg`]: "la",
      [`W${world}Sounds/bell.ogg`]: "ding",
      // The player's own add-on, started as a copy of another one's `.toc` file, including its project number.
      [`${tally}/${tally}.toc`]: `## Title: Tally\n## Version: 1.0\n## X-Curse-Project-ID: ${numbered.curseforge}\n`,
    };
    // Copies of add-on folders that the player made beside the originals. Some have a change.
    for (const rename of [(name) => `My${name}`, (name) => `${name}_Mine`]) {
      const [folder, state] = random.pick(random.pick(installed).folders);
      const edit = random.chance(0.5) ? "-- mine\n" : "";
      for (const [path, text] of Object.entries(contentOf({ ...state, edit }, folder)))
        files[path.replaceAll(folder, rename(folder))] = text;
    }
    return files;
  }

  foldersOf = (addon, version) =>
    new Map(foldersIn(addon, version).map((name) => [name, { addon, version }]));
  call = (command, more) => this.program.call(command, { client: this.client, ...more });

  writeFiles(files) {
    for (const [path, text] of Object.entries(files)) {
      const file = join(this.client.addonsPath, path);
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(file, text);
    }
  }
  write(folders) {
    for (const [name, state] of folders) {
      rmSync(join(this.client.addonsPath, name), { recursive: true, force: true });
      this.writeFiles(contentOf(state, name));
    }
  }

  identityOf = ({ curseforge, wowinterface }) =>
    curseforge
      ? { provider: "curse_forge", externalId: String(curseforge) }
      : { provider: "wow_interface", externalId: String(wowinterface) };

  /** The newest version that can be downloaded without a browser. */
  canUpdate = (addon) => addon.distribution || !addon.elsewhere || addon.elsewhere === addon.versions[0];
  /** Only CurseForge's data tell whether a folder is left over from an older version. */
  isNewest({ folders }, addon) {
    const newest = this.foldersOf(addon, addon.versions[0]);
    const isWhole = folders.size === newest.size || !addon.curseforge || !this.hasFingerprints;
    return isWhole && [...newest].every(([name, { version }]) => folders.get(name)?.version === version);
  }

  /** Without fingerprints, an add-on is only recognised if it has exactly the folders of its newest version. */
  isFoundByTitle({ folders }, addon) {
    const newest = foldersIn(addon, addon.versions[0]);
    return newest.length === folders.size && newest.every((name) => folders.has(name));
  }

  /** A folder without a version or fingerprint may be the player's own, so it must stay. */
  canDrop = (addon, folders) =>
    folders.length > 1 && !(folders.at(-1) in addon.tocs) && (addon.versioned || this.hasFingerprints);

  publish() {
    for (const addon of this.all) {
      if (!this.random.chance(0.3)) continue;
      const [major, minor] = addon.versions[0].split(".").map(Number);
      const version = `${major}.${minor + 1}`;
      let folders = [...foldersIn(addon, addon.versions[0])];
      if (this.random.chance(0.2)) folders.push(`${folders[0]}_Part${minor}`);
      else if (this.random.chance(0.2) && this.canDrop(addon, folders)) folders.pop();
      if (!addon.distribution && this.random.chance(0.5)) addon.elsewhere = version;
      else if (!addon.distribution) addon.elsewhere ??= addon.versions[0];
      addon.foldersOf[version] = folders;
      addon.versions.unshift(version);
    }
  }

  async look() {
    // The page also scans without the catalogues first.
    await this.call("scan_installed_addons", { checkRemote: false });
    return this.call("scan_installed_addons", { checkRemote: true });
  }

  /** Compares the program's list with the model. */
  async scan() {
    let rows = await this.look();
    // On a busy machine a catalogue may not answer in time. The page would ask again some minutes later.
    const isLate = ({ status, externalId }) => status === "unknown" && externalId;
    if (rows.some(isLate)) rows = await this.look();
    const ownFolders = new Set(Object.keys(this.ownFiles).map((path) => path.split("/")[0]));
    for (const { id, folders } of rows) {
      const own = folders.filter((folder) => ownFolders.has(folder));
      assert.ok(own.length === 0 || own.length === folders.length, `${id} has the player's own ${own}`);
    }
    for (const [addon, state] of this.installed) {
      const main = [...state.folders.keys()][0];
      const own = rows.filter(({ folders }) => folders.some((name) => state.folders.has(name)));
      assert.equal(own.length, 1, `${main} has ${own.length} rows: ${own.map(({ id }) => id)}`);
      state.isKnown ||= this.isFoundByTitle(state, addon);
      if (!state.isKnown) continue;
      const status = state.pinned
        ? "pinned"
        : this.isNewest(state, addon)
          ? "up_to_date"
          : "update_available";
      assert.equal(own[0].status, status, `${main} ${own[0].installedVersion} of ${addon.versions[0]}`);
      assert.equal(own[0].hasRollback, this.before.has(addon), `${main} can be rolled back`);
      assert.equal(own[0].isFirstVersion, this.before.get(addon) === null, `${main} was not there before`);
    }
    return rows;
  }

  async updateAll() {
    const rows = await this.scan();
    if (this.random.chance(0.2)) await this.dieWhileUpdating(rows);
    const refused = await this.update(await this.look());
    for (const message of refused) assert.match(message, /browser/);
    for (const [addon, state] of this.installed) {
      if (state.pinned || !state.isKnown || !this.canUpdate(addon) || this.isNewest(state, addon)) continue;
      this.before.set(addon, state.folders);
      state.folders = this.foldersOf(addon, addon.versions[0]);
    }
  }

  /** Returns the updates that failed. */
  async update(rows) {
    const refused = [];
    const updates = rows.filter(({ status, externalId }) => status === "update_available" && externalId);
    await Promise.all(
      updates.map(({ provider, externalId, latestFileId: fileId, id: progressKey }) =>
        this.program
          .callAtOnce("install_addon", { client: this.client, provider, externalId, fileId, progressKey })
          .catch(({ message }) => refused.push(message)),
      ),
    );
    return refused;
  }

  /**
   * Kills the program during an update. Each add-on must be completely old or completely new, and the next update must
   * finish the rest.
   */
  async dieWhileUpdating(rows) {
    const updating = this.update(rows);
    await new Promise((resolve) => setTimeout(resolve, this.random.below(300)));
    this.program = await this.program.crash();
    await updating;
  }

  pin = async (addon, state) =>
    void (state.pinned = await this.call("toggle_pin_addon", {
      ...this.identityOf(addon),
      pinned: !state.pinned,
    }));

  async rollBack(addon, state) {
    if (!this.before.has(addon)) return;
    const folders = this.before.get(addon);
    await this.call("rollback_addon", this.identityOf(addon));
    this.before.set(addon, state.folders);
    if (folders) Object.assign(state, { folders, pinned: true });
    else this.installed.delete(addon);
  }

  async remove(addon) {
    const rows = await this.scan();
    const [main] = this.installed.get(addon).folders.keys();
    const { provider, externalId, folders } = rows.find((row) => row.folders.includes(main));
    await this.call("uninstall_addon", { provider, externalId, folders });
    this.before.set(addon, this.installed.get(addon).folders);
    // The player's copy of the main folder still needs its libraries.
    const own = Object.values(this.ownFiles).join();
    for (const [name, state] of this.installed.get(addon).folders)
      if (name !== main && own.includes(`Dependencies: ${name}\r`)) this.left.set(name, state);
    this.installed.delete(addon);
  }

  async install() {
    const addon = this.all.find((one) => !this.installed.has(one) && this.canUpdate(one));
    if (!addon) return;
    await this.call("install_addon", { ...this.identityOf(addon), fileId: null, progressKey: null });
    const folders = this.foldersOf(addon, addon.versions[0]);
    this.installed.set(addon, { folders, pinned: false, isKnown: true });
    // What it replaces now takes the place of what its removal had kept.
    if ([...folders.keys()].some((name) => this.left.has(name))) this.before.set(addon, null);
  }

  /** If no file on CurseForge contains a folder, it may be the player's own and stays. */
  isNamed(addon, { folders }, folder) {
    const isInNewest = foldersIn(addon, addon.versions[0]).includes(folder);
    return folders.has(folder) || (addon.curseforge && (this.hasFingerprints || isInNewest));
  }

  /** Unpacks an older archive over the installed files. It may have fewer folders. */
  async unpackOlder(addon, state) {
    state.folders = new Map(state.folders); // a copy, because another add-on's rollback may still need the old list
    const older = this.foldersOf(addon, this.random.pick(addon.versions));
    this.write(older);
    for (const [folder, content] of older)
      (this.isNamed(addon, state, folder) ? state.folders : this.left).set(folder, content);
    await this.look(); // the page scans every few minutes, too
  }

  edit(addon, state) {
    const [[name, content]] = state.folders;
    state.folders = new Map(state.folders).set(name, { ...content, edit: "-- mine\n" });
    this.write(state.folders);
  }

  compare() {
    const expected = { ...this.ownFiles };
    for (const { folders } of [{ folders: this.left }, ...this.installed.values()])
      for (const [name, state] of folders) Object.assign(expected, contentOf(state, name));
    const found = {};
    for (const folder of readdirSync(this.client.addonsPath))
      for (const file of readdirSync(join(this.client.addonsPath, folder)))
        found[`${folder}/${file}`] = readFileSync(join(this.client.addonsPath, folder, file), "utf8");
    assert.deepEqual(Object.keys(found).sort(), Object.keys(expected).sort());
    for (const [path, text] of Object.entries(expected)) assert.equal(found[path], text, path);
  }

  async live(days) {
    const meddling = ["pin", "rollBack", "remove", "install", "unpackOlder", "edit"];
    for (let day = 1; day <= days; ++day) {
      this.publish();
      // A restart, because the program would still use the catalogues' answers from before.
      this.program = await this.program.crash();
      for (const step of ["updateAll", this.random.pick(meddling), this.random.pick(meddling)]) {
        const known = [...this.installed].filter(([, { isKnown }]) => isKnown);
        const [addon, state] = this.random.pick(known) ?? [];
        if (!addon && step !== "updateAll") continue;
        this.story.push(`day ${day}: ${step} ${step === "updateAll" ? "" : describe(addon, state)}`);
        await this[step](addon, state);
        this.compare();
      }
    }
  }
}

/** Plays one world. If the program and the model differ, prints everything that happened. */
export async function playSeason(world, days) {
  const program = await startProgram();
  const before = addons.length;
  const hasFingerprints = world % 3 !== 0; // CurseForge may stop offering fingerprints some day
  if (!hasFingerprints)
    program.outside.misbehave({ service: "curseforge", path: "/v1/fingerprints", status: 404 });
  const life = new World(world, program, hasFingerprints);
  try {
    await life.live(days);
  } catch (error) {
    error.message = `world ${world}: ${error.message}\n${life.story.slice(-12).join("\n")}`;
    throw error;
  } finally {
    addons.length = before;
    await life.program.end();
  }
}

/** If `file` is the script that was started, plays as many worlds as the command line says. */
export async function playFromCommandLine(file, worlds, play) {
  if (file !== pathToFileURL(process.argv[1]).href) return;
  const [count = 50, first = 1] = process.argv.slice(2).map(Number);
  let wrong = 0;
  for (let world = first; world < first + count; ++world) {
    await play(world).catch((error) => (++wrong, console.log(error.message, "\n")));
  }
  console.log(`${count} ${worlds}, ${wrong} with something wrong`);
  process.exitCode = wrong ? 1 : 0;
}

await playFromCommandLine(import.meta.url, "worlds", (world) => playSeason(world, 20));
