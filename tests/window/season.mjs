// Plays one player's season in the real window: days pass, the computer sleeps, the game gets patches, characters get
// new names, and the server cannot be reached. Everything that the player has started, chosen or done must still be
// there, and no page may show nonsense.
//
//     node tests/window/season.mjs 300 [first number of the dice]

import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { cpSync, readdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";

import { randomOf } from "../drive/season.mjs";
import { makeSampleGame } from "../services/sample_game.mjs";
import { makeHome, startDesktop, startProgram, until } from "./harness.mjs";
import { playedClock } from "./played_clock.mjs";

const root = fileURLToPath(new URL("../..", import.meta.url));
const interfaces = { _retail_: "120107", _classic_: "50504", _classic_era_: "11509", _forever_: "16001" };
const pages = [
  "Addons",
  "Companion",
  "Trade Skills",
  "Market",
  "Leveling Guide",
  "Parses",
  "Codex",
  "WTF Backups",
  "Settings",
];
const buildTitle = "Frost, not finished";

/** Finds words such as "undefined" or "NaN" on the page, and errors that were not shown to the player. */
function nonsenseIn() {
  const text = document.body.innerText;
  const odd = text.match(/.*(\bundefined\b|\bNaN\b|\bInfinity\b|Invalid Date|\[object).*/)?.[0];
  const isEmpty = document.querySelector(".main-stage").innerText.trim().length < 40;
  const isWide = [document.documentElement, document.querySelector(".stage-content")].some(
    (part) => part && part.scrollWidth > part.clientWidth + 1,
  );
  return [
    odd,
    isEmpty && "an empty page",
    isWide && "a page wider than the window",
    ...window.failures.splice(0),
  ].filter(Boolean);
}

class Season {
  constructor(desktop, number) {
    Object.assign(this, { desktop, random: randomOf(number), days: 0, story: [] });
    this.clock = playedClock(desktop);
    this.home = makeHome({ config: { customPaths: [], defaultChannel: "release", closeToTray: false } });
    this.game = makeSampleGame(this.home);
    for (const flavor of Object.keys(interfaces))
      cpSync(join(root, "companion"), join(this.game, flavor, "Interface/AddOns"), { recursive: true });
  }

  pass(days) {
    this.days += days;
    this.clock.moveOn(days * 86_400);
  }

  async start() {
    this.program = await startProgram(this.clock.on(this.desktop), { home: this.home });
    await this.program.find(".nav-badge.accent");
    await this.program.evaluate(() => {
      window.failures = [];
      addEventListener("error", ({ message }) => window.failures.push(message));
      addEventListener("unhandledrejection", ({ reason }) => window.failures.push(String(reason)));
    });
  }

  comeBack = () => this.program.evaluate(() => void dispatchEvent(new Event("focus")));
  record = (name) => JSON.parse(this.program.read(name));

  // --- What the player has begun, chosen or done ---

  async beginBuild() {
    await this.program.click(".nav-item", "Armory");
    await this.program.click("button", "Planner");
    await this.program.type(".armory-planner input, .main-stage input[placeholder*='Pre-Raid']", buildTitle);
  }

  async plant() {
    await this.program.click(".nav-item", "Addons");
    await this.program.click('button[aria-label^="Pin version"]');
    await this.program.find(".pill", "Pinned");
    await this.program.click(".nav-item", "Leveling Guide");
    await this.program.click(".guide-next button", "Mark Complete");
    await this.beginBuild();
  }

  pins = () =>
    Object.values(this.record("state.json").clients).flatMap((list) =>
      list.filter(({ pinned }) => pinned).map(({ name }) => name),
    );
  marks = () =>
    this.record("guide_progress.json").characters.flatMap(({ id, progress }) =>
      Object.keys(progress).map((step) => `${id} ${step}`),
    );
  chosen = () =>
    this.program.evaluate(() => document.querySelector(".client-picker-btn .client-name").textContent);

  async build() {
    await this.program.click(".nav-item", "Armory");
    await this.program.click("button", "Planner");
    const isThere = (title) => [...document.querySelectorAll("input")].some(({ value }) => value === title);
    await until(`the build "${buildTitle}"`, () => this.program.evaluate(isThere, buildTitle));
  }

  // --- What happens to the player ---

  happenings = {
    aDay: async () => {
      this.pass(0.3 + (2 * this.random.below(100)) / 100);
      await this.comeBack();
    },
    aNight: async () => {
      const processes = await this.program.processes();
      const tell = (signal) => processes.forEach((id) => process.kill(id, signal));
      tell("SIGSTOP");
      this.pass(0.4);
      tell("SIGCONT");
      await this.comeBack();
    },
    anEvening: async () => {
      const [flavor, number] = this.random.pick(Object.entries(interfaces));
      const env = this.clock.on({ environment: process.env }).environment;
      const words = ["tests/companion/played_session.lua", this.recorded(flavor), number];
      execFileSync("lua5.1", words, { cwd: root, env });
      await this.comeBack();
    },
    anotherName: async () => {
      const flavor = this.random.pick(["_retail_", "_classic_", "_classic_era_"]);
      const realm = join(this.game, flavor, "WTF/Account/PLAYER#1/Sylvanas");
      const [before, after] = [
        this.random.pick(readdirSync(realm)),
        `Ysolde${"abcdefghij"[this.random.below(10)]}`,
      ];
      if (readdirSync(realm).includes(after)) return;
      renameSync(join(realm, before), join(realm, after));
      writeFileSync(
        this.recorded(flavor),
        readFileSync(this.recorded(flavor), "utf8").replaceAll(before, after),
      );
    },
    aServerThatIsAway: () => {
      const how = this.random.pick([{ status: 503 }, { with: "refuse" }, { with: "nonsense" }]);
      for (const service of ["server", "website", "curseforge"])
        this.desktop.outside.misbehave({ service, ...how });
    },
    aServerThatIsBack: () => this.desktop.outside.forgive(),
    aRestart: async () => {
      await (await this.desktop.tray()).choose("Quit Tallowick");
      await this.program.ended();
      await this.start();
    },
  };
  recorded = (flavor) =>
    join(this.game, flavor, "WTF/Account/PLAYER#1/SavedVariables/TallowickCompanion.lua");

  async live(steps) {
    await this.start();
    await this.plant();
    const [pins, client] = [this.pins(), await this.chosen()];
    let marks = this.marks();
    assert.equal(pins.length, 1);
    for (let step = 0; step < steps; ++step) {
      const happening = this.random.pick(Object.keys(this.happenings));
      this.story.push(`day ${this.days.toFixed(1)}: ${happening}`);
      await this.happenings[happening]();
      await this.program.click(".nav-item", this.random.pick(pages));
      await this.program.evaluate(() => new Promise((drawn) => setTimeout(drawn, 300)));

      assert.deepEqual(await this.program.evaluate(nonsenseIn), []);
      assert.deepEqual(this.pins(), pins);
      assert.equal(await this.chosen(), client);
      const now = new Set(this.marks());
      assert.deepEqual(
        marks.filter((mark) => !now.has(mark)),
        [],
        "marks of the guide are gone",
      );
      marks = [...now];
      await this.build();
    }
  }
}

/** Plays one season. If something was lost, prints everything that happened. */
export async function playSeason(desktop, steps, number) {
  const season = new Season(desktop, number);
  try {
    await season.live(steps);
  } catch (error) {
    await season.program
      ?.screenshot(join(desktop.folder, "..", `tallowick-season-${number}.png`))
      .catch(() => {});
    const story = season.story.slice(-12).join("\n");
    throw new Error(`season ${number}: ${error.message}\n${story}`, { cause: error });
  } finally {
    desktop.outside.forgive();
  }
  return season.days;
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  const [steps = 100, number = 1] = process.argv.slice(2).map(Number);
  const desktop = await startDesktop();
  const end = await playSeason(desktop, steps, number).then(
    (days) => `${steps} steps in ${Math.round(days)} days, and nothing is lost`,
    ({ message }) => message,
  );
  await desktop.end();
  console.log(end);
  process.exit(end.endsWith("lost") ? 0 : 1);
}
