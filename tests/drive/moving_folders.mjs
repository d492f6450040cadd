// Plays days on which authors publish new versions and move, split, merge and rename the folders of their add-ons,
// while the player updates everything at once. Some add-ons also come from another catalogue from then on. After each
// day, every folder of every installed release must be there, and each add-on must have one row that says so.
//
//     node tests/drive/moving_folders.mjs 50 [first world]

import assert from "node:assert/strict";
import { mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";

import { addons, complete, filesOf, foldersIn } from "../services/addons.mjs";
import { clock } from "../services/github_api.mjs";
import { clientAt, startProgram } from "./program.mjs";
import { playFromCommandLine, randomOf } from "./season.mjs";

/** The add-ons of two authors. One names all folders alike, as the authors of DBM and BigWigs do. */
function makeAddons(world) {
  const make = (number, name, parts) => {
    const folders = [name, ...parts.map((part) => `${name}_${part}`)];
    return complete({
      name,
      author: "Wick",
      category: "Boss Encounters",
      downloads: 100,
      summary: `Like ${name}.`,
      lines: 3,
      curseforge: 8_000_000 + world * 100 + number,
      wowinterface: 8_000_000 + world * 100 + number,
      github: `wick/${name}`,
      oneFile: true,
      versions: ["1.0"],
      folders,
      foldersOf: { "1.0": folders },
    });
  };
  return [
    make(0, `Wick${world}`, ["Core", "Bars", "Sounds"]),
    make(1, `Wick${world}_Raids`, ["Old", "New"]),
    make(2, `Wick${world}_Dungeons`, ["Old"]),
    make(3, `Lamp${world}`, ["Options", "Fonts"]),
    make(4, `Oil${world}`, ["Options"]),
    make(5, `Map${world}`, ["Data", "Icons"]),
  ];
}

const newest = (addon) => foldersIn(addon, addon.versions[0]);

class World {
  constructor(world, program, catalogues) {
    this.random = randomOf(world + 77);
    this.program = program;
    this.catalogues = catalogues;
    this.client = clientAt(join(program.home, "game"), "retail");
    this.all = makeAddons(world);
    this.story = [];
    this.installed = new Map(); // the catalogue of each installed add-on
    addons.push(...this.all);
    mkdirSync(this.client.addonsPath, { recursive: true });
  }

  identityOf(addon, catalogue = this.installed.get(addon)) {
    const ids = { curse_forge: addon.curseforge, wow_interface: addon.wowinterface, git_hub: addon.github };
    return { provider: catalogue, externalId: String(ids[catalogue]) };
  }

  /** Each command runs at once, as those of the page do. */
  call = (command, more) => this.program.callAtOnce(command, { client: this.client, ...more });

  async look() {
    await this.call("scan_installed_addons", { checkRemote: false });
    return this.call("scan_installed_addons", { checkRemote: true });
  }

  // --- What authors do ---

  publish(addon, folders) {
    if (addon.isGivenUp) return;
    const version = `${addon.versions.length + 1}.0`;
    addon.foldersOf[version] = folders;
    addon.versions = [version, ...addon.versions];
  }

  /** A part of one add-on comes with another one from now on. */
  move() {
    const from = this.random.pick(this.all.filter((addon) => newest(addon).length > 1));
    const to = this.random.pick(this.all.filter((addon) => addon !== from));
    const part = newest(from).at(-1);
    this.publish(from, newest(from).slice(0, -1));
    if (!newest(to).includes(part)) this.publish(to, [...newest(to), part]);
    return `${part} moves from ${from.name} to ${to.name}`;
  }
  /** Two add-ons have the same part from now on. */
  share() {
    const [from, to] = [this.random.pick(this.all), this.random.pick(this.all)];
    const part = newest(from).at(-1);
    if (newest(from).length === 1 || newest(to).includes(part)) return "nothing";
    this.publish(to, [...newest(to), part]);
    this.publish(from, newest(from));
    return `${to.name} has ${part}, too`;
  }
  rename() {
    const addon = this.random.pick(this.all.filter((one) => !one.isGivenUp));
    if (!addon) return "nothing";
    const before = this.random.pick(newest(addon));
    const renamed = `${addon.name}_Part${addon.versions.length}`;
    const folders = newest(addon).map((folder) => (folder === before ? renamed : folder));
    this.publish(addon, folders);
    addon.folders = folders; // the first one is the main folder
    return `${before} of ${addon.name} is called ${renamed} now`;
  }
  /** An author gives up an add-on, and another one has all of its folders from now on. */
  merge() {
    const [from, to] = [this.random.pick(this.all), this.random.pick(this.all)];
    if (from === to || from.isGivenUp) return "nothing";
    from.isGivenUp = true;
    this.publish(to, [...new Set([...newest(to), ...newest(from)])]);
    return `${from.name} is a part of ${to.name}`;
  }
  split() {
    const addon = this.random.pick(this.all);
    const part = `${addon.name}_Split${addon.versions.length}`;
    this.publish(addon, [...newest(addon), part]);
    return `${addon.name} has a new part ${part}`;
  }

  // --- What the player does ---

  /** Updates everything at once, while the player does something else. */
  async updateAll(meanwhile = () => {}) {
    const rows = (await this.look()).filter(({ status }) => status === "update_available");
    const update = ({ provider, externalId, latestFileId: fileId, folders: foldersBefore }) =>
      this.call("install_addon", { provider, externalId, fileId, foldersBefore }).catch(({ kind, message }) =>
        assert.equal(kind, "called_off", message),
      );
    await Promise.all([...rows.map(update), meanwhile()]);
  }

  async install(addon, catalogue) {
    this.installed.set(addon, catalogue);
    await this.call("install_addon", this.identityOf(addon));
  }

  /**
   * Installs an add-on from another catalogue, or the same one. The main folder must have kept its name, or nobody could
   * tell that the two are the same add-on.
   */
  async changeCatalogue() {
    const known = [...this.installed.keys()].filter((addon) => this.mains.get(addon) === newest(addon)[0]);
    if (known.length === 0) return "nothing";
    const addon = this.random.pick(known);
    await this.install(addon, this.random.pick(this.catalogues));
    return `${addon.name} comes from ${this.installed.get(addon)}`;
  }
  /** An add-on that takes another one over meanwhile stays: the other one would leave with it. */
  async remove() {
    const all = [...this.installed.keys()];
    const isWithin = (other, addon) => newest(other).every((folder) => newest(addon).includes(folder));
    const free = all.filter((addon) => !all.some((other) => other !== addon && isWithin(other, addon)));
    if (free.length === 0) return "nothing";
    const addon = this.random.pick(free);
    const { provider, externalId } = this.identityOf(addon);
    const row = (await this.look()).find((one) => one.provider === provider && one.externalId === externalId);
    if (!row) return "nothing"; // another add-on has all of it
    this.installed.delete(addon);
    await this.call("uninstall_addon", { provider, externalId, folders: row.folders });
    return `${addon.name} is removed`;
  }

  // --- What must be true ---

  compareFiles() {
    const place = this.client.addonsPath;
    const expected = new Set([...this.installed.keys()].flatMap(newest));
    assert.deepEqual(readdirSync(place).sort(), [...expected].sort());
    for (const folder of expected) {
      const owners = this.all.filter(({ foldersOf }) => Object.values(foldersOf).flat().includes(folder));
      if (owners.length > 1) continue; // it may be from any of them
      const toc = `${folder}/${folder}.toc`;
      assert.equal(readFileSync(join(place, toc), "utf8"), filesOf(owners[0], owners[0].versions[0])[toc]);
    }
  }

  async compareRows() {
    const rows = await this.look();
    const found = rows.map(({ provider, externalId, status, folders }) =>
      [provider, externalId, status, ...[...folders].sort()].join(" "),
    );
    for (const addon of this.installed.keys()) {
      const { externalId } = this.identityOf(addon);
      const isAbsorbed = addon.isGivenUp && !rows.some((row) => row.externalId === externalId);
      if (isAbsorbed) this.installed.delete(addon);
    }
    const expected = [...this.installed.keys()].map((addon) => {
      const { provider, externalId } = this.identityOf(addon);
      return [provider, externalId, "up_to_date", ...[...newest(addon)].sort()].join(" ");
    });
    assert.deepEqual(found.sort(), expected.sort());
  }

  async live(days) {
    for (const addon of this.all) await this.install(addon, this.random.pick(this.catalogues));
    for (let day = 1; day <= days; ++day) {
      this.mains = new Map(this.all.map((addon) => [addon, newest(addon)[0]]));
      const news = ["move", "move", "share", "rename", "split", "merge"];
      for (let count = 1 + this.random.below(3); count > 0; --count)
        this.story.push(`day ${day}: ${this[this.random.pick(news)]()}`);
      // A new day, because the program would still use the catalogues' answers from before.
      clock.ahead += 24 * 3_600_000;
      rmSync(join(this.program.home, ".config/tallowick/github_answers.json"), { force: true });
      this.program = await this.program.crash();
      if (this.random.chance(0.5)) this.story.push(await this.changeCatalogue());
      const isBusy = this.installed.size > 3 && this.random.chance(0.5);
      const deed = this.random.pick(["changeCatalogue", "remove"]);
      await this.updateAll(isBusy ? async () => this.story.push(await this[deed]()) : undefined);
      this.compareFiles();
      // What two add-ons have in common may be an older version of the other one. An update is offered that repairs it.
      await this.updateAll();
      this.compareFiles();
      await this.compareRows();
    }
  }
}

/** Plays one world. If something is wrong, prints everything that happened. */
export async function playMovingFolders(world, days) {
  const hasKey = world % 2 === 0;
  const program = await startProgram(hasKey ? {} : { curseforgeKey: null });
  const before = addons.length;
  const life = new World(world, program, hasKey ? ["curse_forge", "git_hub"] : ["wow_interface", "git_hub"]);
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

await playFromCommandLine(import.meta.url, "worlds", (world) => playMovingFolders(world, 12));
