// Takes pictures of the demo on a screen of its own: `node tests/window/pictures.mjs FOLDER`. Those in the folder itself
// are for the README. Below it lies a folder for each size of the window, with a picture of every page.

import { join, resolve } from "node:path";

import { makeDemoHome } from "../services/demo_home.mjs";
import { chooseBrowser, startDesktop, startProgram, until } from "./harness.mjs";

const sizes = ["1280x800", "1920x1080"];

/** What to click for each of the README's pictures. Each one starts where the picture before it was taken. */
const forReadme = {
  async window(program) {
    await program.click(".client-picker-btn");
    await program.click(".client-item .client-name", "Classic Era");
    await program.find("button:not(:disabled)", "Update All");
    await program.find(".nav-item:has(.nav-badge)", "Market");
  },
  async raid(program) {
    await program.click(".nav-item", "Parses");
    await program.click("button", "Preview Locally");
    await program.click(".tw-kind-pill", "✕"); // this fight is a wipe, so there are deaths to show
    await program.click(".page-tabs button", "Damage Done");
    await program.evaluate(() => document.querySelector(".page-tabs").scrollIntoView({ block: "center" }));
  },
  async armory(program) {
    await program.click(".nav-item", "Armory");
    await program.type(".search-input-box input", "Torgrimm");
    await program.click(".armory-page a", "Torgrimm");
    await program.find(".gear-slot", "Lionheart Helm");
  },
  async guide(program) {
    await program.click(".nav-item", "Leveling Guide");
    await program.find(".guide-next");
  },
};

const click = (selector, text) => (program) => program.click(selector, text);
const type = (selector, text) => (program) => program.type(selector, text);
const nav = (name) => click(".nav-item", name);
const tab = (name) => click("[role=tab]", name);
const button = (name) => click(".main-stage button", name);
const inDialog = (name) => click("[role=dialog] button", name);
const close = click(".modal-close-btn");

/** What to do for the picture of each page and dialog. Each one starts where the picture before it was taken. */
const everyPage = {
  addons: [nav("Addons")],
  "addon-details": [click("button.addon-name", "Questie"), inDialog("Description")],
  "addon-files": [inDialog("Files")],
  "addons-browse": [close, tab("Browse & Install")],
  "addon-packs": [tab("Addon Packs")],
  "addon-packs-community": [button("Community Directory")],
  "addon-pack-create": [button("Create Pack")],
  "addon-share": [close, tab("My Addons"), button("Tools"), click(".dropdown-item", "Share / Import")],
  "addon-doctor": [close, button("Tools"), click(".dropdown-item", "Folder Doctor")],
  "addon-clone": [close, click(".client-picker-btn"), click(".client-dropdown-footer button", "Clone Setup")],
  companion: [close, nav("Companion")],
  "trade-skills": [nav("Trade Skills")],
  market: [nav("Market")],
  "market-item": [click("tbody td.right", "g")],
  "market-add": [close, button("Add Item")],
  "market-raid": [close, tab("Raid")],
  "market-cooldowns": [tab("Cooldown")],
  guide: [nav("Leveling Guide")],
  "guide-packs": [button("Leveling Packs")],
  "guide-help": [close, click("[aria-label='In-Game HUD & Leveling Guide Setup']")],
  "logs-report": [close, nav("Parses")],
  "logs-damage": [tab("Damage Done")],
  "logs-deaths": [tab("Deaths")],
  "logs-replay": [tab("Replay")],
  "logs-pulls": [tab("Compare Pulls")],
  "logs-buffs": [tab("Buffs")],
  "logs-casts": [tab("Casts")],
  "logs-events": [tab("Raw Events")],
  "logs-coach": [tab("Raid Coach")],
  logs: [tab("Reports & Upload"), button("Reports")],
  "logs-rankings": [tab("Boss Rankings")],
  "logs-character": [tab("Character Parses")],
  "warcraft-logs": [button("External WCL Import")],
  codex: [nav("Codex")],
  "codex-search": [type(".search-input-box input", "rav")],
  "codex-item": [click(".codex-thing", "Ravager")],
  "codex-npc": [click("td a", "Herod")],
  "codex-zone": [click(".codex-page a", "Scarlet Monastery")],
  armory: [nav("Armory"), button("My Characters")],
  "armory-character": [click(".armory-card a", "Torgrimm")],
  "armory-checklist": [tab("Upgrade Checklist")],
  "armory-planner": [nav("Armory"), button("Gear & Talent Planner")],
  "armory-picker": [click(".gear-slot", "Head")],
  "armory-talents": [close, tab("Talents")],
  backups: [nav("WTF Backups"), button("Create Snapshot"), click(".wtf-row, .addon-row", "KB")],
  "backup-restore": [click("[title='Restore WTF snapshot']")],
  "saved-variables": [close, tab("SavedVariables")],
  settings: [nav("Settings")],
  account: [click(".account-nav-item")],
};

/** Waits until the page has shown the same for a while. */
async function settled(program) {
  let before;
  const look = () => program.evaluate(() => document.body.innerText.length + "," + document.images.length);
  await until("a page that rests", async () => {
    const now = await look();
    await new Promise((resolve) => setTimeout(resolve, 200));
    const isSame = now === before;
    before = now;
    return isSame;
  });
}

/** Paths in the pictures must show a player's home folder, not the developer's. */
function nameHome(home, named) {
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode())
    if (texts.currentNode.data.includes(home))
      texts.currentNode.data = texts.currentNode.data.replaceAll(home, named);
}

async function take(program, picture) {
  await program.evaluate(nameHome, home, "/home/maerwyn");
  await program.screenshot(picture);
  console.log(picture);
}

const folder = resolve(process.argv[2]);
const home = join(folder, "home");
const desktop = await startDesktop({ screen: sizes.at(-1) });
makeDemoHome(home, desktop.outside);
chooseBrowser(home);
const program = await startProgram(desktop, { home });
const [window] = await program.windows();
const resize = (size) => desktop.run("xdotool", "windowsize", "--sync", window, ...size.split("x"));

await resize(sizes[0]);
for (const [name, go] of Object.entries(forReadme)) {
  await go(program);
  await program.evaluate(() => {
    document.activeElement?.blur();
    document.querySelector("[aria-label='Dismiss message']")?.click();
  });
  await take(program, join(folder, `${name}.png`));
}

await program.signIn();
for (const [name, steps] of Object.entries(everyPage)) {
  await resize(sizes[0]);
  for (const step of steps) await step(program);
  for (const size of sizes) {
    await resize(size);
    await settled(program);
    await take(program, join(folder, size, `${name}.png`));
  }
}
await desktop.end();
