// Plays a player who does the next thing while the last one is still running, with a slow network and a slow disk, and
// who closes the program in the middle. Everything that was written must still be there, each "Undo" must restore what
// it names, and nothing that was cancelled may happen.
//
//     node tests/window/two_at_once.mjs 100 [first number of the dice]

import assert from "node:assert/strict";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";

import { randomOf } from "../drive/season.mjs";
import { findAddon } from "../services/addons.mjs";
import { makeSampleGame } from "../services/sample_game.mjs";
import { build, makeHome, startDesktop, startProgram, until } from "./harness.mjs";

const slowDisk = join(build, "libslow-disk.so");
const catalogues = ["curseforge", "curseforge_files", "wowinterface", "github", "github_api", "tukui"];

/** Actions that change the same things, and so may disturb each other. */
const secondThoughts = [
  [
    "updates all",
    "pins an add-on",
    "removes an add-on",
    "deletes a broken folder",
    "takes a removal back",
    "checks for updates",
  ],
  ["saves the settings of the game", "saves snapshots in the cloud"],
  ["writes a setting", "switches a setting", "makes a market list", "makes a pack"],
];

/**
 * Counts the calls that the core has not answered yet, and collects errors that the page does not show. Scripts cannot
 * replace the page's function for calls. So a call is noticed when its arguments are written as JSON, and its answer
 * when it is read.
 */
function listen() {
  const { stringify } = JSON;
  const { json } = Response.prototype;
  window.unanswered = 0;
  window.lastAnswer = performance.now();
  window.failures = [];
  JSON.stringify = (...given) => {
    if (/^invoke@/.test(new Error().stack.split("\n")[1])) window.unanswered++;
    return stringify(...given);
  };
  Response.prototype.json = function () {
    if (this.url.endsWith("/shell/call")) {
      window.unanswered--;
      window.lastAnswer = performance.now();
    }
    return json.call(this);
  };
  addEventListener("error", ({ message }) => window.failures.push(message));
  addEventListener("unhandledrejection", ({ reason }) => window.failures.push(String(reason)));
}

class Player {
  constructor(desktop, number) {
    Object.assign(this, { desktop, random: randomOf(number), count: 0, story: [] });
    // Copying these settings takes a while, so the player has time to change something after "Update All".
    const config = {
      customPaths: [],
      defaultChannel: "release",
      closeToTray: false,
      autoBackupWtf: true,
      cloudSyncWtfBackups: false, // the player uploads the snapshots, not the program
    };
    this.home = makeHome({ config });
    const addons = join(makeSampleGame(this.home), "_retail_/Interface/AddOns");
    for (const name of ["OldSounds", "OldFonts", "OldPictures"]) {
      mkdirSync(join(addons, name));
      writeFileSync(join(addons, name, "1.bin"), name);
    }
    /** What the player wants, by the thing that it is about. Only the latest wish counts. */
    this.wishes = new Map();
    /** What can be undone, by the text of the message that offers it. */
    this.removed = new Map();
  }

  async start() {
    const environment = { ...this.desktop.environment, LD_PRELOAD: slowDisk };
    this.program = await startProgram({ ...this.desktop, environment }, { home: this.home });
    await this.program.find(".nav-badge.accent");
    await this.program.evaluate(listen);
    // Calls from before this moment were not counted. They are answered by now, so the count starts at 0.
    const isQuiet = () => performance.now() - window.lastAnswer > 400 && ((window.unanswered = 0), true);
    await until("the answers to the first calls", () => this.program.evaluate(isQuiet));
  }

  wish(about, holds) {
    this.wishes.set(about, holds);
  }
  record = (name) => JSON.parse(this.program.read(name) ?? "{}");
  config = () => this.record("config.json");

  // --- What a hand does ---

  /** Presses one of the buttons that are enabled, and returns which one. Returns null if there is none in time. */
  async press(selector, text = "", seconds = 2) {
    const choice = this.random.below(1000);
    const press = (selector, text, choice) => {
      const all = [...document.querySelectorAll(selector)].filter(
        (button) =>
          !button.disabled &&
          !button.closest("[inert]") &&
          button.textContent.includes(text) &&
          button.checkVisibility(),
      );
      const button = all[choice % all.length];
      const said =
        button && [button.ariaLabel, button.closest(".toast")?.textContent, button.textContent].find(Boolean);
      button?.click();
      return said ?? null;
    };
    const pressed = until(
      `${selector} "${text}"`,
      () => this.program.evaluate(press, selector, text, choice),
      seconds,
    );
    return pressed.catch(() => null);
  }
  open = (page) => this.press(".nav-item", page);

  /** Types into a field as fast as a quick player. */
  write(selector, text) {
    return this.program.paste(selector, text);
  }

  /** The add-ons folder of the client that is shown. */
  async addonsFolder() {
    const title = await this.program.evaluate(() => document.querySelector(".client-picker-btn").title);
    return join(title.split(" — ")[1], "Interface/AddOns");
  }

  foldersOf = (name) => findAddon("name", name)?.folders ?? [name.replaceAll(" ", "")];
  tocOf = (folder, name) => {
    const [first] = this.foldersOf(name);
    const toc = join(folder, first, `${first}.toc`);
    return existsSync(toc) ? readFileSync(toc, "utf8") : null;
  };

  // --- What the player does, and what must be true then ---

  deeds = {
    "looks at another client": async () => {
      await this.press(".client-picker-btn");
      await this.press(".client-item button.client-name");
    },
    "updates all": async () => {
      await this.open("Addons");
      await this.press(".header-actions .primary", "Update All");
    },
    "checks for updates": async () => {
      await this.open("Addons");
      await this.press("[title=Tools]");
      await this.press(".dropdown-item", "Scan for Updates");
    },
    "pins an add-on": async () => {
      await this.open("Addons");
      const folder = await this.addonsFolder();
      const pressed = await this.press(".addon-row:has(.primary) [aria-label^='Pin version']");
      if (!pressed) return;
      const name = pressed.split(": ")[1];
      const toc = this.tocOf(folder, name);
      this.story.push(`    ${name}`);
      this.wish(`${folder} ${name}`, () => this.tocOf(folder, name) === toc);
    },
    "removes an add-on": async () => {
      await this.open("Addons");
      const folder = await this.addonsFolder();
      const pressed = await this.press("[aria-label^='Uninstall']");
      if (!pressed) return;
      const name = pressed.replace("Uninstall ", "");
      await this.press(".modal-footer .danger", "Uninstall", 0.2);
      this.goesAway(folder, name);
    },
    "deletes a broken folder": async (name = "") => {
      await this.open("Addons");
      await this.press("[title=Tools]");
      await this.press(".dropdown-item", "Folder Doctor");
      const folder = await this.addonsFolder();
      const pressed = await this.press(`[aria-label^='Remove ${name}']`);
      if (pressed) await this.press(".modal-footer .danger", "Delete Folder");
      if (pressed) this.goesAway(folder, pressed.replace("Remove ", ""));
      await this.press(".modal-footer button", "Close");
    },
    "takes a removal back": async () => {
      const pressed = await this.press(".toasts button:not([title])", "Undo", 1);
      if (!pressed) return;
      const name = pressed.match(/^Removed (.*)Undo/)[1];
      this.story.push(`    ${name}`);
      const { about, isThere } = this.removed.get(name);
      this.removed.delete(name);
      this.wish(about, isThere);
    },
    "saves the settings of the game": async () => {
      await this.open("WTF Backups");
      await this.press("[role=tab]", "Snapshots");
      const label = `evening ${++this.count}`;
      await this.write(".snapshot-label", label);
      if (!(await this.press(".stage-header .primary", "Create Snapshot"))) return;
      const labels = () =>
        Object.values(this.record("backups/backups_meta.json")).map((backup) => backup.label);
      // The program keeps ten. Older ones are removed, so they are not expected.
      if (this.count <= 8) this.wish(label, () => labels().includes(label));
    },
    "saves snapshots in the cloud": async () => {
      await this.open("WTF Backups");
      await this.press("[role=tab]", "Snapshots");
      for (let pressed; (pressed = await this.press("[aria-label^='Save to Cloud: evening']", "", 0.3));) {
        const label = pressed.replace("Save to Cloud: ", "");
        const saved = () =>
          Object.values(this.record("backups/backups_meta.json")).find((backup) => backup.label === label);
        this.story.push(`    ${label}`);
        // The program keeps ten snapshots. Older ones are removed, so they are not expected.
        this.wish(`${label} in the cloud`, () => !saved() || Boolean(saved().cloudId));
      }
    },
    "writes a setting": async () => {
      await this.open("Settings");
      const text = `client-${++this.count}`;
      await this.write("input[placeholder='Paste WCL v2 Client ID']", text);
      this.wish("Client ID", () => this.config().wclClientId === text);
    },
    "switches a setting": async () => {
      await this.open("Settings");
      const pressed = await this.press(".checkbox-row", "Auto-backup");
      if (!pressed) return;
      const isOn = await this.program.evaluate(
        () =>
          [...document.querySelectorAll(".checkbox-row")].find((row) =>
            row.textContent.includes("Auto-backup"),
          ).control.checked,
      );
      this.wish("Auto-backup", () => this.config().autoBackupWtf === isOn);
    },
    "makes a market list": async () => {
      await this.open("Market");
      if (!(await this.press("[title='Create a custom market list']"))) return;
      const name = `Herbs ${++this.count}`;
      await this.write(".market-small input", name);
      await this.press(".market-small .primary");
      this.wish(name, () => this.config().customMarketLists.some((list) => list.name === name));
    },
    "makes a pack": async () => {
      await this.open("Addons");
      await this.press("[role=tab]", "Packs");
      if (!(await this.press(".header-actions .primary", "Create Pack"))) return;
      const name = `Friday ${++this.count}`;
      await this.write("[placeholder='e.g. Friday Raid Loadout']", name);
      await this.press(".modal-footer button", "Save Local");
      this.wish(name, () => this.config().customPacks.some((pack) => pack.name === name));
    },
    "does a step of the guide": async () => {
      await this.open("Leveling Guide");
      const marks = () =>
        (this.record("guide_progress.json").characters ?? []).flatMap(({ id, progress }) =>
          Object.keys(progress).map((step) => `${id} ${step}`),
        );
      const before = marks();
      if (!(await this.press(".guide-next button", "Mark Complete"))) return;
      this.wish("the guide", () => {
        const now = new Set(marks());
        return now.size > before.length && before.every((mark) => now.has(mark));
      });
    },
    "writes at a build": async () => {
      await this.open("Armory");
      await this.press("button", "Planner");
      const title = `Frost ${++this.count}`;
      await this.write("input[placeholder*='Pre-Raid']", title);
      const kept = () => JSON.parse(localStorage.getItem("tw:draft planner"))?.now.title;
      this.wish("the build", async () => (await this.program.evaluate(kept)) === title);
    },
    "looks up a command": async () => {
      const [window] = await this.program.windows();
      await this.desktop.press(window, "key", "ctrl+k");
      await this.program.find(".palette-item");
      await this.desktop.press(window, "key", "Escape");
    },
  };

  goesAway(folder, name) {
    this.story.push(`    ${name}`);
    const about = `${folder} ${name}`;
    const isThere = () => this.foldersOf(name).every((part) => existsSync(join(folder, part)));
    this.removed.set(name, { about, isThere });
    this.wish(about, () => !existsSync(join(folder, this.foldersOf(name)[0])));
  }

  // --- How it goes ---

  /** Starts the next action. Half of the time it is one that may disturb the action before. */
  async begin(before) {
    const all = Object.keys(this.deeds);
    const related = secondThoughts.find((deeds) => deeds.includes(before));
    const deed = this.random.pick(related && this.random.chance(0.5) ? related : all);
    this.story.push(deed);
    await this.deeds[deed]();
    return deed;
  }

  async unfulfilled() {
    const missing = [];
    for (const [about, holds] of this.wishes) if (!(await holds())) missing.push(about);
    return missing;
  }

  /** Waits until nothing is running any more. Then every wish must be fulfilled and stay so. */
  async fulfilled() {
    const isIdle = () =>
      this.program.evaluate(async () => {
        for (let look = 0; look < 5; ++look) {
          if (window.unanswered > 0) return false;
          await new Promise((resolve) => setTimeout(resolve, 40));
        }
        return true;
      });
    await until("the end of all that was begun", isIdle);
    const isDone = async () => (await this.unfulfilled()).length === 0;
    await until("a setting that waits for the end of the typing", isDone).catch(() => {});
    assert.deepEqual(await this.unfulfilled(), []);
    assert.deepEqual(await this.program.evaluate(() => window.failures.splice(0)), []);
  }

  /**
   * Every evening starts like this: the player deletes two folders and undoes the first deletion while the second is
   * still running. Then the player presses "Update All", pins an add-on and removes another one.
   */
  async thinkAgain() {
    await this.press(".client-picker-btn");
    await this.press(".client-item button.client-name", "Retail");
    await this.deeds["deletes a broken folder"]("Old");
    await this.deeds["deletes a broken folder"]("Old");
    await this.deeds["takes a removal back"]();
    await this.fulfilled();
    await this.press(".header-actions .primary", "Update All", 10);
    await this.deeds["pins an add-on"]();
    await this.deeds["removes an add-on"]();
    await this.fulfilled();
  }

  async live(pairs) {
    await this.start();
    await this.program.signIn();
    for (const service of catalogues) this.desktop.outside.misbehave({ service, delay: 250 });
    this.desktop.outside.misbehave({ service: "server", delay: 150 });
    await this.thinkAgain();
    for (let pair = 0; pair < pairs; ++pair) {
      this.story.push(`--- ${pair}`);
      await this.begin(await this.begin());
      if (!this.random.chance(0.3)) await this.fulfilled();
    }
    this.story.push("--- closes the program");
    await this.begin(await this.begin());
    await this.deeds["takes a removal back"]();
    await this.deeds["saves the settings of the game"]();
    await this.program.closeWindow();
    await this.program.ended();
    // The next start does not continue an upload.
    for (const about of this.wishes.keys()) if (about.endsWith("in the cloud")) this.wishes.delete(about);
    await this.start();
    await this.fulfilled();
  }
}

/** Plays one evening. If something was lost, prints everything that happened. */
export async function playTwoAtOnce(desktop, pairs, number) {
  const player = new Player(desktop, number);
  try {
    await player.live(pairs);
  } catch (error) {
    await player.program
      ?.screenshot(join(desktop.folder, "..", `tallowick-two-${number}.png`))
      .catch(() => {});
    error.message = `evening ${number}: ${error.message}\n${player.story.slice(-24).join("\n")}`;
    throw error;
  } finally {
    desktop.outside.forgive();
    await desktop.endPrograms();
  }
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  const [pairs = 30, number = 1] = process.argv.slice(2).map(Number);
  const desktop = await startDesktop();
  const end = await playTwoAtOnce(desktop, pairs, number).then(
    () => `${pairs} pairs of deeds, and everything is as the player wanted it`,
    ({ message }) => message,
  );
  await desktop.end();
  console.log(end);
  process.exit(end.endsWith("wanted it") ? 0 : 1);
}
