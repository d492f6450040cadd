// Plays an evening on which the player writes in many places and finishes nothing: looks at another page, sends a text
// and goes on with the next one, and closes the program in the middle. Each text must stay in its field until it has
// arrived, and it must arrive once.
//
//     node tests/window/written.mjs 300 [first number of the dice]

import assert from "node:assert/strict";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";

import { signIn } from "../drive/sign_in.mjs";
import { randomOf } from "../drive/season.mjs";
import { makeSampleGame } from "../services/sample_game.mjs";
import { makeHome, startDesktop, startProgram, until } from "./harness.mjs";

const clientName = "Classic Era";
const addons = [{ provider: "curse_forge", externalId: "7", name: "Bartender4" }];
const packs = ["Friday", "Sunday"].map((name) => ({
  id: name,
  name,
  tagline: "",
  flavor: "classic_era",
  addons,
}));

const go = async (program, page, ...buttons) => {
  await program.click(".nav-item", page);
  for (const button of buttons) await program.click("button, [role=tab]", button);
};
const packForm = (name) => ({
  open: async (program) => {
    await go(program, "Addons", "Packs");
    const card = await program.find(".pack-card", name);
    const isFree = (card) => !card.querySelector("footer button").disabled;
    await until(`the end of publishing ${name}`, async () => await program.evaluate(isFree, card));
    await program.evaluate((card) => card.querySelector("footer button").click(), card);
    const title = await program.find("[role=dialog] h2");
    const isChoice = await program.evaluate((title) => title.textContent.startsWith("Addons of"), title);
    if (isChoice) await program.click("[role=dialog] button", "Continue");
    await program.find("[role=dialog] h2", "Addon Pack");
  },
  field: "[role=dialog] textarea",
  send: [".pack-form button.primary"],
  isPublic: true,
});

/** The places where a player can write. After a text was sent, the field either shows it the next time or is empty. */
const places = {
  "a comment": {
    open: async (program) => {
      await go(program, "Codex");
      const isOpen = () => document.querySelector("#codex-comments") !== null;
      if (await program.evaluate(isOpen)) return;
      await program.type(".search-input-box input", "rav");
      await program.click(".codex-thing", "Ravager");
    },
    field: "#codex-comments textarea",
    send: ["#codex-comments button", "Post Comment"],
  },
  "a build": {
    open: (program) => go(program, "Armory", "Planner"),
    field: "textarea[placeholder*='Stat priorities']",
  },
  "a market list": {
    open: (program) => go(program, "Market", "+ New List"),
    field: "[role=dialog] input",
    send: ["[role=dialog] button", "Create List"],
  },
  "a new pack": {
    open: (program) => go(program, "Addons", "Packs", "Create Pack"),
    field: "[role=dialog] input[placeholder*='our raid needs']",
    send: ["[role=dialog] button", "Save Local"],
  },
  "a snapshot's label": {
    open: (program) => go(program, "WTF Backups"),
    field: ".snapshot-label",
    send: ["button", "Create Snapshot"],
    isFree: true, // the player can write the next label while the snapshot is being made
  },
  "a published pack": packForm("Friday"),
  "another one": packForm("Sunday"),
};

class Evening {
  constructor(desktop, number) {
    Object.assign(this, { desktop, random: randomOf(number), written: {}, sent: [], story: [] });
    this.folder = mkdtempSync(join(tmpdir(), "tallowick-game-"));
    const config = {
      customPaths: [makeSampleGame(this.folder)],
      defaultChannel: "release",
      closeToTray: false,
      customPacks: packs,
    };
    this.home = makeHome({ config });
  }

  async start() {
    this.program = await startProgram(this.desktop, { home: this.home });
    await this.program.click(".client-picker-btn");
    await this.program.click(".client-item .client-name", clientName);
    await this.program.find(".stage-subtitle", clientName);
  }

  async open(name) {
    const { open, field } = places[name];
    await open(this.program);
    const element = await this.program.find(field);
    const wanted = this.written[name] ?? "";
    await until(`"${wanted}" in ${name}`, () => this.program.evaluate(({ value }, wanted) => value === wanted, element, wanted)); // prettier-ignore
  }

  leave = () =>
    this.program.evaluate(() => document.querySelector("[role=dialog] .modal-close-btn")?.click());

  deeds = {
    look: (name) => this.open(name),
    write: async (name) => {
      await this.open(name);
      const text = `Text ${this.story.length}`;
      // While a text is being sent, its field cannot be changed.
      await this.program.type(`${places[name].field}:not([readonly])`, text);
      this.written[name] = text;
    },
    /** The server and the disk are slow, and the player does not wait for them. */
    send: async (name) => {
      await this.open(name);
      if (!places[name].send || !this.written[name] || this.sent.includes(this.written[name])) return;
      await this.program.click(...places[name].send);
      this.sent.push(this.written[name]);
      if (!places[name].isPublic) delete this.written[name];
      if (!places[name].isFree) return;
      this.written[name] = `Next ${this.story.length}`;
      await this.program.type(places[name].field, this.written[name]);
    },
    end: async () => {
      await this.settle();
      await (await this.desktop.tray()).choose("Quit Tallowick");
      await this.program.ended();
      await this.start();
    },
  };

  /** How many times each text has arrived, in the program's files or on the server. */
  async arrivals() {
    const posted = this.desktop.outside.requests.filter(({ method }) => method === "POST");
    const { customMarketLists, customPacks } = await this.program.call("get_config");
    const client = (await this.program.call("discover_wow_clients")).find(({ name }) => name === clientName);
    const texts = [
      ...posted.map(({ body }) => body.toString()),
      ...customMarketLists.map(({ name }) => name),
      ...customPacks.map(({ tagline }) => tagline),
      ...(await this.program.call("list_wtf_backups", { client })).map(({ label }) => label),
    ];
    return this.sent.map((sent) => texts.filter((text) => new RegExp(`${sent}\\b`).test(text)).length);
  }

  /**
   * If the program ends while a text is being sent, the text may have arrived or not. If not, it must still be in its
   * field.
   */
  settle() {
    const isWaiting = (sent) =>
      Object.entries(localStorage).some(
        ([name, kept]) => name.startsWith("tw:draft") && sent.some((text) => kept.includes(`"${text}"`)),
      );
    return until("what was sent", async () => !(await this.program.evaluate(isWaiting, this.sent)));
  }

  async live(steps) {
    await this.start();
    await signIn(this.program);
    this.desktop.outside.misbehave({ service: "server", delay: 300 });
    for (let step = 0; step < steps; ++step) {
      const deed = this.random.pick(["look", "write", "write", "send", "send", "end"]);
      const name = this.random.pick(Object.keys(places));
      this.story.push(`${deed} ${name}`);
      await this.deeds[deed](name);
      await this.leave();
    }
    await this.deeds.end();
    for (const name of Object.keys(places)) {
      await this.open(name);
      await this.leave();
    }
    assert.deepEqual(new Set(await this.arrivals()), new Set(this.sent.length > 0 ? [1] : []));
  }
}

/** Plays one evening. If something was lost, prints everything that happened. */
export async function playWriting(desktop, steps, number) {
  const evening = new Evening(desktop, number);
  try {
    await evening.live(steps);
  } catch (error) {
    const picture = join(tmpdir(), `tallowick-written-${number}.png`);
    await evening.program?.screenshot(picture).catch(() => {});
    error.message = `evening ${number}: ${error.message}\n${evening.story.slice(-12).join("\n")}`;
    throw error;
  } finally {
    desktop.outside.forgive();
    await desktop.endPrograms();
    rmSync(evening.folder, { recursive: true, force: true });
  }
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  const [steps = 100, number = 1] = process.argv.slice(2).map(Number);
  const desktop = await startDesktop();
  const end = await playWriting(desktop, steps, number).then(
    () => `${steps} steps, and nothing is lost`,
    ({ message }) => message,
  );
  await desktop.end();
  console.log(end);
  process.exit(end.endsWith("lost") ? 0 : 1);
}
