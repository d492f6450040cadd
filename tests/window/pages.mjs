// The way through all pages of the program.

import { until } from "./harness.mjs";

const click = (selector, text) => (program) => program.click(selector, text);
const type = (selector, text) => (program) => program.type(selector, text);
const nav = (name) => click(".nav-item", name);
const tab = (name) => click("[role=tab]", name);
const button = (name) => click(".main-stage button", name);
const inDialog = (name) => click("[role=dialog] button", name);
const close = click(".modal-close-btn");

/** How to open each page and dialog of the demo. Each row starts where the row before it ends. */
export const everyPage = {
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
  "guide-done": [click(".guide-finished button", "All")],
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

/** Waits until everything is loaded and the page has shown the same for a while. */
export async function settled(program) {
  let before;
  const look = () =>
    program.evaluate(() =>
      /\bLoading\b/.test(document.body.innerText)
        ? Math.random()
        : document.body.innerText.length + "," + document.images.length,
    );
  await until("a page that rests", async () => {
    const now = await look();
    await new Promise((resolve) => setTimeout(resolve, 200));
    const isSame = now === before;
    before = now;
    return isSame;
  });
}
