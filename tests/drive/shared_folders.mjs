// Plays random deeds with add-ons that have folders in common, against a plain map from each add-on to its folders: the
// player installs, updates, removes, pins and puts aside, also from several catalogues and from a friend's .zip, while
// authors add, drop and move folders. No folder of an installed add-on may ever be lost, and none may stay for nothing.
//
//     node tests/drive/shared_folders.mjs 50 [first world]

import assert from "node:assert/strict";
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";

import { addons, complete, filesOf, foldersIn } from "../services/addons.mjs";
import { clock } from "../services/github_api.mjs";
import { zip } from "../services/zip.mjs";
import { clientAt, startProgram } from "./program.mjs";
import { playFromCommandLine, randomOf } from "./season.mjs";

/** Two layouts bring the base that they need, as those for oUF do. Another add-on needs it, too, but has no copy. */
function makeAddons(world) {
  const base = `Uf${world}`;
  const fonts = `Fonts${world}`;
  const wigs = `Wigs${world}`;
  const little = ["", "_Old", "_New"].map((part) => `Little${world}${part}`);
  const make = (number, folders, more) =>
    complete({
      name: folders[0],
      author: "Wick",
      category: "Unit Frames",
      downloads: 100,
      summary: `Like ${folders[0]}.`,
      lines: 3,
      curseforge: 9_000_000 + world * 100 + number,
      wowinterface: 9_000_000 + world * 100 + number,
      github: `wick/${folders[0]}`,
      oneFile: true,
      versions: ["1.0"],
      folders,
      foldersOf: { "1.0": folders },
      ...more,
    });
  const frames = make(0, [base]);
  const letters = make(1, [fonts]);
  const needsBase = (name) => ({ tocs: { [name]: [`Dependencies: ${base}`] } });
  return [
    frames,
    letters,
    make(2, [`${base}_Farva`, base], { ...needsBase(`${base}_Farva`), bundles: { [base]: frames } }),
    make(3, [`${base}_Lily`, base], { ...needsBase(`${base}_Lily`), bundles: { [base]: frames } }),
    make(4, [`Raid${world}`], needsBase(`Raid${world}`)),
    make(5, [`Bags${world}`, fonts], { bundles: { [fonts]: letters } }),
    make(6, [`Map${world}`, `Map${world}_Data`, fonts], { bundles: { [fonts]: letters } }),
    make(7, [wigs, `${wigs}_Core`, `${wigs}_Bars`]),
    make(8, [`Lamp${world}`, `Lamp${world}_Options`]),
    make(9, [`Angler${world}`]),
    // Its parts do not name it, but need another add-on, and tell nothing else of themselves.
    make(10, little, {
      versioned: false,
      tocs: Object.fromEntries(little.map((folder) => [folder, [`Dependencies: ${wigs}`]])),
    }),
  ];
}

const newest = (addon) => foldersIn(addon, addon.versions[0]);

class World {
  constructor(world, program, hasKey) {
    this.random = randomOf(world + 177);
    this.program = program;
    this.hasKey = hasKey;
    this.client = clientAt(join(program.home, "game"), "retail");
    this.place = this.client.addonsPath;
    this.all = makeAddons(world);
    this.story = [];
    /** The model: the folders of each installed add-on, where it comes from and whether it is pinned. */
    this.installed = new Map();
    /** Folders that may stay: something needed them when their add-on left, or only a .zip brought them. */
    this.mayStay = new Set();
    /** Folders that a .zip has brought. No add-on takes them along until an installation brings them again. */
    this.unpacked = new Set();
    addons.push(...this.all);
    mkdirSync(this.place, { recursive: true });
  }

  /** Each command runs at once, as those of the page do. */
  call = (command, more) => this.program.callAtOnce(command, { client: this.client, ...more });
  async look() {
    await this.call("scan_installed_addons", { checkRemote: false });
    return this.call("scan_installed_addons", { checkRemote: true });
  }
  folders = () => readdirSync(this.place).filter((name) => !name.startsWith("."));

  identityOf(addon, catalogue) {
    const ids = { curse_forge: addon.curseforge, wow_interface: addon.wowinterface, git_hub: addon.github };
    return { provider: catalogue, externalId: String(ids[catalogue]) };
  }
  isOf = (addon) => (row) => this.identityOf(addon, row.provider).externalId === row.externalId;
  isNeeded = (folder) =>
    this.folders().some((other) =>
      new RegExp(`^## Dependencies: ${folder}\\r?$`, "m").test(
        readFileSync(join(this.place, other, `${other}.toc`), "utf8"),
      ),
    );

  isNeededByOthers = (addon) =>
    this.all.some(
      (other) =>
        Object.values(other.bundles ?? {}).includes(addon) ||
        (other !== addon && Object.values(other.tocs).flat().includes(`Dependencies: ${addon.folders[0]}`)),
    );
  /** The main folder of the installed version, or of the newest one. */
  mainOf = (addon) => this.installed.get(addon)?.folders[0] ?? newest(addon)[0];

  /** What an add-on no longer has may stay if another one needs it. */
  leave(folders) {
    for (const folder of folders) if (this.isNeeded(folder)) this.mayStay.add(folder);
  }
  has(addon, identity) {
    const before = this.installed.get(addon);
    const folders = newest(addon);
    this.leave((before?.folders ?? []).filter((folder) => !folders.includes(folder)));
    this.installed.set(addon, { pinned: false, ...before, ...identity, folders: [...folders] });
    for (const folder of folders) this.unpacked.delete(folder);
  }

  // --- What authors do ---

  publish() {
    const addon = this.random.pick(this.all);
    const [main, ...parts] = newest(addon);
    const release = (one, folders) => {
      const version = `${one.versions.length + 1}.0`;
      one.foldersOf[version] = folders;
      one.versions = [version, ...one.versions];
      return `${one.name} ${version}: ${folders}`;
    };
    const news = {
      same: () => release(addon, [main, ...parts]),
      split: () => release(addon, [main, ...parts, `${main}_Part${addon.versions.length}`]),
      drop: () => release(addon, [main, ...parts.slice(0, -1)]),
      /** Another folder is the main one from now on, and has the number. */
      lead: () =>
        addon.bundles || this.isNeededByOthers(addon)
          ? "nothing"
          : release(addon, [`${main}_Lead`, main, ...parts]),
      /** The last part comes with another add-on from now on. */
      move: () => {
        const to = this.random.pick(this.all.filter((other) => other !== addon));
        const part = parts.filter((folder) => !addon.bundles?.[folder]).at(-1);
        if (!part || newest(to).includes(part)) return "nothing";
        const without = parts.filter((folder) => folder !== part);
        return `${release(addon, [main, ...without])}, ${release(to, [...newest(to), part])}`;
      },
    };
    return news[this.random.pick(Object.keys(news))]();
  }

  // --- What the player does ---

  async install() {
    const addon = this.random.pick(this.all);
    if (this.installed.get(addon)?.pinned) return "nothing";
    const catalogues = [this.hasKey ? "curse_forge" : "wow_interface", "git_hub"];
    const identity = this.identityOf(addon, this.random.pick(catalogues));
    await this.call("install_addon", identity);
    this.has(addon, identity);
    return `${addon.name} from ${identity.provider}`;
  }

  /** Installs a new release from another catalogue, if possible one whose main folder is another one now. */
  async changeCatalogue() {
    const free = [...this.installed.keys()].filter((addon) => !this.installed.get(addon).pinned);
    const led = free.filter((addon) => this.mainOf(addon) !== newest(addon)[0]);
    const addon = this.random.pick(led.length > 0 ? led : free);
    if (!addon) return "nothing";
    const catalogues = [this.hasKey ? "curse_forge" : "wow_interface", "git_hub"];
    const catalogue = catalogues.find((one) => one !== this.installed.get(addon).provider);
    const identity = this.identityOf(addon, catalogue);
    await this.call("install_addon", identity);
    this.has(addon, identity);
    return `${addon.name} from ${catalogue}`;
  }

  async uninstall(addon, row) {
    await this.call("uninstall_addon", row);
    for (const folder of row.folders) this.unpacked.delete(folder);
    const { folders } = this.installed.get(addon);
    this.installed.delete(addon);
    this.leave(folders);
    return folders;
  }

  async remove() {
    const addon = this.random.pick([...this.installed.keys()]);
    if (!addon) return "nothing";
    const row = this.rowOf(addon, await this.look());
    const { provider, externalId, folders } = row;
    const own = await this.uninstall(addon, row);
    if (this.random.chance(0.3)) {
      await this.call("undo_uninstall", { provider, externalId, folders });
      this.installed.set(addon, { provider, externalId, folders: own, pinned: row.pinned });
      return `${addon.name} and back`;
    }
    return addon.name;
  }

  async pin() {
    const addon = this.random.pick([...this.installed].filter(([, { externalId }]) => externalId))?.[0];
    if (!addon) return "nothing";
    const state = this.installed.get(addon);
    const { provider, externalId } = state;
    state.pinned = await this.call("toggle_pin_addon", { provider, externalId, pinned: !state.pinned });
    return `${addon.name} ${state.pinned}`;
  }

  /** A friend's collection, or a single add-on. The next scan finds out whose the folders are. */
  async installZip() {
    // If another folder is the main one now, only CurseForge can tell that it is the same add-on.
    const known = this.all.filter((addon) => this.hasKey || this.mainOf(addon) === newest(addon)[0]);
    const chosen = new Set(
      Array.from({ length: this.random.pick([1, 3, 5]) }, () => this.random.pick(known)),
    );
    const there = known.filter((addon) => this.installed.has(addon));
    if (there.length > 0 && this.random.chance(0.5)) {
      for (const addon of there) chosen.delete(addon);
      chosen.add(this.random.pick(there));
    }
    const earlier = new Set(this.installed.keys());
    const files = Object.assign({}, ...[...chosen].map((addon) => filesOf(addon, addon.versions[0])));
    const zipPath = join(this.program.home, "friend.zip");
    writeFileSync(zipPath, zip(files));
    await this.call("install_local_zip", { zipPath });
    const rows = await this.look();
    for (const addon of chosen) {
      const before = this.installed.get(addon)?.folders;
      const found = before ? {} : this.foundAs(addon, rows);
      for (const folder of [...(before ?? []), ...newest(addon)])
        if (!found || folder !== newest(addon)[0]) this.mayStay.add(folder);
      if (found) this.has(addon, found);
      else this.unpacked.add(this.mainOf(addon)); // another add-on has its only folder
      // Without CurseForge's data, the add-on only gets parts that are named after it.
      const isPart = (folder) => folder.startsWith(this.mainOf(addon)) && !addon.bundles?.[folder];
      if (found && !this.hasKey)
        for (const folder of this.lose(addon, (folder) => !before?.includes(folder) && !isPart(folder)))
          this.unpacked.add(folder);
    }
    const names = [...chosen].map(({ name }) => name).join();
    const [first, ...others] = [...chosen].filter((addon) => earlier.has(addon));
    const isAlone = first && others.length === 0 && this.installed.has(first);
    return isAlone ? `${names}, ${first.name} ${await this.rollBack(first)}` : names;
  }

  /** Takes back an add-on after a .zip. Everything else that came in it must stay. */
  async rollBack(addon) {
    const { provider, externalId, hasRollback } = this.rowOf(addon, await this.look());
    if (!hasRollback) return "not rolled back";
    await this.call("rollback_addon", { provider, externalId }).catch(({ message }) =>
      assert.match(message, /^Rolled back all but .*, which changed since/),
    );
    for (const folder of [...this.installed.get(addon).folders, ...newest(addon)]) {
      this.mayStay.add(folder);
      this.unpacked.delete(folder);
    }
    const row = (await this.look()).find(this.isOf(addon));
    this.installed.delete(addon);
    if (row) {
      const { provider, externalId, pinned, folders } = row;
      this.installed.set(addon, { provider, externalId, pinned, folders });
    }
    return `rolled back to ${row?.folders}`;
  }

  /** Moves add-ons out of the game to find a fault, does something else meanwhile, and puts them back. */
  async putAside() {
    const aside = [...this.installed.keys()].filter(() => this.random.chance(0.4));
    const rest = [...this.installed.keys()].filter((addon) => !aside.includes(addon));
    const moved = aside
      .flatMap((addon) => this.installed.get(addon).folders)
      .filter((folder) => !rest.some((addon) => this.installed.get(addon).folders.includes(folder)));
    const drawer = join(this.program.home, "aside");
    mkdirSync(drawer, { recursive: true });
    const move = (from, to) => {
      for (const folder of new Set(moved))
        if (existsSync(join(from, folder)) && !existsSync(join(to, folder)))
          renameSync(join(from, folder), join(to, folder));
    };
    move(this.place, drawer);
    await this.look();
    const other = this.random.pick(rest);
    if (other && this.random.chance(0.5)) {
      await this.uninstall(other, this.rowOf(other, await this.look()));
      await this.look();
    }
    move(drawer, this.place);
    rmSync(drawer, { recursive: true });
    return `${aside.map(({ name }) => name)}, meanwhile ${other && !this.installed.has(other) ? other.name : "nothing"} removed`;
  }

  /** The first version of the program stored less, and gave all folders of a .zip to an add-on in it. */
  async useOlderRecords() {
    this.program = await this.program.crash();
    const file = join(this.program.home, ".config/tallowick/state.json");
    if (!existsSync(file)) return "nothing";
    const state = JSON.parse(readFileSync(file, "utf8"));
    for (const record of Object.values(state.clients).flat()) {
      delete record.mainFolder;
      delete record.isAway;
      delete record.renewedFolders;
      delete record.folderVersion;
      delete record.project;
      delete record.change;
      // It never changed the record of a release, not even when a .zip replaced that.
      if (!["curse_forge", "local"].includes(record.provider))
        record.installedFileId ??= record.installedVersion;
    }
    writeFileSync(file, JSON.stringify(state));
    // Its copies for a rollback did not tell what else a change had replaced.
    rmSync(join(this.program.home, ".config/tallowick/rollback"), { recursive: true, force: true });
    this.unpacked.clear();
    // Nobody can tell whether a library came with an add-on that does not need it, or only in the same .zip.
    const isNeeded = ({ tocs }, folder) => Object.values(tocs).flat().includes(`Dependencies: ${folder}`);
    for (const addon of this.installed.keys())
      this.lose(addon, (folder) => addon.bundles?.[folder] && !isNeeded(addon, folder));
    return "";
  }

  /** What an add-on has by our model, but not for sure by its record. */
  lose(addon, isLost) {
    const state = this.installed.get(addon);
    const lost = state.folders.filter((folder) => folder !== this.mainOf(addon) && isLost(folder));
    state.folders = state.folders.filter((folder) => !lost.includes(folder));
    for (const folder of lost) this.mayStay.add(folder);
    return lost;
  }

  /** Updates everything at once. */
  async updateAll() {
    for (let round = 0; round < 3; ++round) {
      // What two add-ons have in common may come in an older version. An update is offered that repairs it.
      const rows = (await this.look()).filter(({ status }) => status === "update_available");
      await Promise.all(
        rows.map(({ provider, externalId, latestFileId: fileId, folders: foldersBefore }) =>
          this.call("install_addon", { provider, externalId, fileId, foldersBefore }),
        ),
      );
      for (const { provider, externalId } of rows) {
        const known = [...this.installed].find(
          ([, state]) => state.provider === provider && state.externalId === externalId,
        );
        if (known) this.has(known[0], {});
      }
    }
    return "";
  }

  // --- What must be true ---

  rowOf(addon, rows) {
    const own = rows.filter(({ folders }) => folders.includes(this.mainOf(addon)));
    const { provider, externalId } = this.installed.get(addon);
    const row = own.find((one) => one.provider === provider && one.externalId === externalId);
    assert.ok(row, `${addon.name} of ${provider} has the rows ${own.map(({ id }) => id)}`);
    const ids = rows.filter(this.isOf(addon)).map(({ id }) => id);
    assert.deepEqual(ids, [row.id], "an add-on has one row");
    return row;
  }

  /** As what the program has recognised an add-on that it did not install. */
  foundAs(addon, rows) {
    const ids = ["curse_forge", "wow_interface"].map((catalogue) => this.identityOf(addon, catalogue));
    return ids.find(({ provider, externalId }) =>
      rows.some((row) => row.provider === provider && row.externalId === externalId),
    );
  }

  async compare() {
    const rows = await this.look();
    const there = this.folders();
    const owned = new Set(
      [...this.installed.values()].flatMap(({ folders }) => folders).concat(...this.unpacked),
    );
    const lost = [...owned].filter((folder) => !there.includes(folder));
    assert.deepEqual(lost, [], "lost folders");
    const left = there.filter((folder) => !owned.has(folder) && !this.mayStay.has(folder));
    assert.deepEqual(left, [], "folders that nobody needs");
    for (const folder of this.mayStay) if (!there.includes(folder)) this.mayStay.delete(folder);
    for (const [addon, { pinned }] of this.installed)
      assert.equal(this.rowOf(addon, rows).pinned, pinned, `${addon.name} is pinned`);
    // An add-on that comes with another one and names its own project is an add-on of its own from now on.
    for (const addon of this.all) {
      const found =
        !this.installed.has(addon) && this.mayStay.has(this.mainOf(addon)) && this.foundAs(addon, rows);
      if (found) this.installed.set(addon, { ...found, pinned: false, folders: [this.mainOf(addon)] });
    }
  }

  /** A new day, because the program would still use the catalogues' answers from before. */
  async sleep() {
    for (let count = this.random.below(4); count > 0; --count) this.story.push(this.publish());
    clock.ahead += 24 * 3_600_000;
    rmSync(join(this.program.home, ".config/tallowick/github_answers.json"), { force: true });
    this.program = await this.program.crash();
  }

  async live(days) {
    const deeds = [
      "install",
      "install",
      "install",
      "remove",
      "pin",
      "installZip",
      "putAside",
      "useOlderRecords",
    ];
    for (let day = 0; day < days; ++day) {
      await this.sleep();
      this.story.push(`changeCatalogue ${await this.changeCatalogue()}`);
      await this.compare();
      const today = Array.from({ length: 3 }, () => this.random.pick(deeds));
      today.splice(this.random.below(4), 0, "updateAll");
      for (const deed of today) {
        this.story.push(deed);
        this.story.push(`${this.story.pop()} ${await this[deed]()}`);
        await this.compare();
      }
    }
  }
}

/** Plays one world. If something is wrong, prints everything that happened. */
export async function playSharedFolders(world, steps) {
  const hasKey = world % 2 === 0;
  const program = await startProgram(hasKey ? {} : { curseforgeKey: null });
  const before = addons.length;
  const life = new World(world, program, hasKey);
  try {
    await life.live(steps);
  } catch (error) {
    error.message = `world ${world}: ${error.message}\n${life.story.slice(-(process.env.STORY ?? 14)).join("\n")}`;
    throw error;
  } finally {
    addons.length = before;
    await life.program.end();
  }
}

await playFromCommandLine(import.meta.url, "worlds", (world) => playSharedFolders(world, 8));
