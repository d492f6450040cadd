// What players do with their add-ons and settings, with mouse and keyboard in the real window and with a sample game.

import assert from "node:assert/strict";
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { after, afterEach, before, test } from "node:test";

import { archiveOf, findAddon } from "../services/addons.mjs";
import { raidLog } from "../services/raid_log.mjs";
import { makeSampleGame } from "../services/sample_game.mjs";
import { interfaceLevel, makeHome, startDesktop, startProgram, until } from "./harness.mjs";

let desktop, folder, game;
before(async () => void (desktop = await startDesktop()));
afterEach(async () => {
  desktop.outside.forgive();
  await desktop.endPrograms();
  rmSync(folder, { recursive: true, force: true });
});
after(() => desktop.end());

/** Starts the program with the sample game. */
function startWithGame(settings) {
  folder = mkdtempSync(join(tmpdir(), "tallowick-game-"));
  game = makeSampleGame(folder);
  const config = { customPaths: [game], defaultChannel: "release", closeToTray: false };
  return startProgram(desktop, { config, ...settings });
}

/** Starts the program with the sample game, and chooses the client with this name. */
async function openClient(name) {
  const program = await startWithGame();
  await program.click(".client-picker-btn");
  await program.click(".client-item .client-name", name);
  await program.find(".stage-subtitle", name);
  await program.find(".pill", "Update available");
  return program;
}

const addonFolder = (flavor, name) => join(game, flavor, "Interface/AddOns", name);

/** The text in an add-on's row, or null if the add-on is not in the list. */
const rowOf = (program, name) =>
  program.evaluate(
    (name) =>
      [...document.querySelectorAll(".addon-row")].find((row) => row.textContent.includes(name))
        ?.textContent ?? null,
    name,
  );
const rowSays = (program, name, ...words) =>
  until(`${words} at ${name}`, async () => {
    const text = await rowOf(program, name);
    return text !== null && words.every((word) => text.includes(word));
  });
/** Waits until the list has the catalogues' answers. */
const answered = (program) =>
  until("the catalogues", () =>
    program.evaluate(() => !document.querySelector(".header-actions button:disabled")),
  );
const press = (program, label) => program.click(`button[aria-label="${label}"]`);

async function doubleClick(program, selector) {
  const [window] = await program.windows();
  const place = await program.evaluate((selector) => {
    const { x, y, width, height } = document.querySelector(selector).getBoundingClientRect();
    return [x + width / 2, y + height / 2].map((value) => String(Math.round(value)));
  }, selector);
  const twice = ["click", "--repeat", "2", "--delay", "60", "1"];
  await desktop.press(window, "mousemove", "--window", window, ...place, ...twice);
}

test("on the first evening the page helps to get a key for CurseForge, and says whether the key works", async () => {
  const program = await startWithGame({ curseforgeKey: "" });
  await program.sees("CurseForge needs an API key");
  await program.paste(".key-notice input", "a part of");
  await program.sees("CurseForge refuses your API key");
  await program.click(".stage-tab", "Browse & Install");
  await program.type("input[aria-label='Search addons']", "lantern clock");
  await program.click("li button", "Add API Key");
  await program.paste("[role=dialog] .key-notice input", "the whole key");
  await program.sees("Connected to CurseForge!");
  await until("an answer in time", () =>
    program.evaluate(() => {
      document.querySelector(".silent-catalogues button")?.click();
      return document.querySelector("[aria-label='Install Lantern Clock']") !== null;
    }),
  );
  await press(program, "Install Lantern Clock");
  await program.sees("Installed Lantern Clock");
  await program.click(".stage-tab", "My Addons");
  await rowSays(program, "Postal", "Update available");
});

test("add-ons are updated, one by one and all at once, then pinned, rolled back and removed", async () => {
  const program = await openClient("Retail");
  await press(program, "Update Masque");
  await program.sees("Installed Masque");
  await rowSays(program, "Masque", "Up to date");

  // The button is disabled while the program asks the catalogues for updates.
  desktop.outside.misbehave({ service: "curseforge", delay: 100 });
  await press(program, "Pin version (ignore updates): WeakAuras");
  await rowSays(program, "WeakAuras", "Pinned");
  await answered(program);
  await program.click("button", "Update All");
  await until(
    "all updates",
    async () => !(await program.evaluate(() => document.body.innerText.includes("Update All"))),
  );
  await rowSays(program, "Plater", "Up to date");
  await rowSays(program, "WeakAuras", "Pinned");

  await press(program, "Roll back Masque to its previous version");
  await rowSays(program, "Masque", "Pinned");
  await press(program, "Uninstall Masque");
  await until("the removal", async () => (await rowOf(program, "Masque")) === null);
  assert.equal(existsSync(addonFolder("_retail_", "Masque")), false);
});

test("messages cover nothing, however many there are and whatever is open", async () => {
  const program = await openClient("Classic Era");
  await answered(program);
  // The highest place that belongs to a message, and the lowest that belongs to anything else.
  const places = () =>
    program.evaluate(() => {
      const edges = (selector, edge) =>
        [...document.querySelectorAll(selector)].map((part) => part.getBoundingClientRect()[edge]);
      return [
        Math.min(...edges(".toast", "top")),
        Math.max(...edges(".main-stage, [role=dialog]", "bottom")),
        Math.min(...edges(".toast", "left")),
        Math.max(...edges(".sidebar", "right")),
      ];
    });
  const addons = ["Bartender4", "Postal", "Mapster", "BigWigs Bossmods", "ElvUI", "Questie"];
  for (const name of addons) {
    await program.click(".search-input-box input"); // the pointer must move between two removals
    await press(program, `Uninstall ${name}`);
    await program.find(".toast", `Removed ${name}`);
  }
  await program.click(".addon-name", "AtlasLoot Classic");
  await program.find("[role=dialog]", "AtlasLoot Classic");
  const [message, page, left, sidebar] = await places();
  assert.ok(message >= page, `a message at ${message} covers what ends at ${page}`);
  assert.ok(left >= sidebar, `a message at ${left} covers the sidebar, which ends at ${sidebar}`);
});

test("a page's last rows stay where they are when a message goes", async () => {
  const program = await openClient("Classic Era");
  await answered(program);
  await press(program, "Uninstall Mapster");
  await program.find(".toast", "Removed Mapster");
  const lastRow = () =>
    program.evaluate(() => [...document.querySelectorAll(".addon-row")].at(-1).getBoundingClientRect().y);
  await program.evaluate(() => (document.querySelector(".stage-content").scrollTop = 9999));
  const before = await lastRow();
  await press(program, "Dismiss message");
  await until("the message's end", () => program.evaluate(() => document.querySelector(".toast") === null));
  assert.equal(await lastRow(), before);
});

test("no row moves under the pointer while add-ons are updated, removed and checked with slow catalogues", async () => {
  const program = await openClient("Retail");
  await answered(program);
  desktop.outside.misbehave({ service: "curseforge", delay: 300 });
  await desktop.press((await program.windows())[0], "mousemove", "5", "5");
  await program.evaluate(() => {
    const page = document.querySelector(".stage-content");
    page.scrollTop = 90;
    window.seen = new Set();
    const look = () => {
      const rows = [...page.querySelectorAll(".addon-row")].slice(0, 9);
      const listed = rows.map(
        (row) =>
          `${row.querySelector(".addon-name").textContent}${row.querySelector("img") ? " with logo" : ""}`,
      );
      window.seen.add(JSON.stringify([page.scrollTop, ...listed]));
    };
    look();
    new MutationObserver(look).observe(page, { subtree: true, childList: true });
  });
  const clickOn = (label) =>
    program.evaluate((label) => document.querySelector(`[aria-label="${label}"]`).click(), label);
  await clickOn("Update Deadly Boss Mods (DBM)");
  await rowSays(program, "Deadly Boss Mods", "Up to date");
  await answered(program);
  const [first, ...changed] = await program.evaluate(() => [...window.seen].map(JSON.parse));
  assert.equal(first[0], 90);
  assert.deepEqual(changed, []);

  await clickOn("Uninstall Masque");
  await until("the removal", async () => (await rowOf(program, "Masque")) === null);
  await answered(program);
  await program.evaluate(() => window.__TALLOWICK_SHELL__.deliver("background-update-tick", true));
  await desktop.called("Notify"); // the notification about updates comes when the check is over
  const [, after, ...others] = await program.evaluate(() => [...window.seen].map(JSON.parse));
  assert.deepEqual(
    after.slice(0, 9),
    first.filter((row) => row !== "Masque with logo"),
  );
  assert.deepEqual(others, []);
});

test("late answers do not move buttons on the pages for combat logs and the codex", async () => {
  const program = await openClient("Classic Era");
  await answered(program);
  await program.signIn();
  desktop.outside.misbehave({ service: "server", delay: 300 });
  await program.evaluate(() => {
    const places = new WeakMap();
    window.moved = [];
    const look = () => {
      for (const button of document.querySelectorAll(".stage-content :is(button, td a)")) {
        const { x, y } = button.getBoundingClientRect();
        const place = [x, y + document.querySelector(".stage-content").scrollTop];
        const before = places.get(button) ?? place;
        // Nobody sees a move by a part of a pixel.
        if (place.some((at, axis) => Math.abs(at - before[axis]) >= 1)) window.moved.push(button.textContent);
        places.set(button, place);
      }
    };
    setInterval(look, 10);
  });
  await program.click(".sidebar button", "Parses");
  await program.sees("No combat reports");
  await program.click(".sidebar button", "Codex");
  await program.sees("Ore Veins");
  assert.deepEqual(await program.evaluate(() => window.moved), []);

  await program.type(".search-input-box input", "rav");
  await program.click(".codex-thing", "Ravager");
  await program.find("td a", "Herod");
  await program.find(".codex-upgrades", "Lv");
  assert.equal(await program.evaluate(() => window.moved.includes("Herod")), false);
});

test("a start without a connection is reported, and later answers do not move the row under the pointer", async () => {
  const services = ["curseforge", "wowinterface", "tukui", "github_api", "server"];
  services.forEach((service) => desktop.outside.misbehave({ service, with: "refuse" }));
  const program = await startWithGame();
  await program.sees("No catalogue can be reached.");
  desktop.outside.forgive();

  // The catalogues may know a longer name: "BigWigs" becomes "BigWigs Bossmods".
  const listed = () =>
    program.evaluate(() =>
      [...document.querySelectorAll(".addon-row .addon-name")].map((name) => name.textContent.split(" ")[0]),
    );
  const before = await listed();
  const [window] = await program.windows();
  await desktop.press(window, "mousemove", "--window", window, "600", "400");
  await until("the pointer", () =>
    program.evaluate(() => document.querySelector(".addon-list").matches(":hover")),
  );
  await program.evaluate(() => document.querySelector(".header-actions > button").click());
  await program.find(".pill", "Update available");
  await answered(program);
  assert.deepEqual(await listed(), before);
  assert.equal(await program.evaluate(() => document.querySelector(".toast")), null);
  await desktop.press(window, "mousemove", "--window", window, "600", "20");
  await until("the order", async () => JSON.stringify(await listed()) !== JSON.stringify(before));
});

test("the second click of a double click does not press something that has just appeared under the pointer", async () => {
  const program = await openClient("Retail");
  const before = await program.evaluate(() => document.querySelectorAll(".addon-row").length);
  await doubleClick(program, "[aria-label='Uninstall Bagnon']");
  await until("the removal", async () => (await rowOf(program, "Bagnon")) === null);
  await program.evaluate(() => {
    // This click is too slow for a double click. It hits the next row, which has moved up under the pointer.
    const bin = document.querySelector("[aria-label^='Uninstall']");
    bin.dispatchEvent(new MouseEvent("click", { bubbles: true, detail: 1 }));
  });
  await program.sees("Removed Bagnon alone");
  await program.click(".nav-item", "WTF Backups");
  await program.click(".stage-tab", "SavedVariables");
  await program.find("button[aria-label^='Backup & Reset']");
  await doubleClick(program, "button[aria-label^='Backup & Reset']");
  await program.find("button", "Confirm Backup & Reset");
  await program.click("button", "Cancel");
  await program.click(".stage-tab", "Snapshots");
  await program.sees("No WTF backups yet");
  await program.click(".nav-item", "Addons");
  await program.find(".addon-row");
  assert.equal(await program.evaluate(() => document.querySelectorAll(".addon-row").length), before - 1);
});

test("the player searches, reads about and installs add-ons, from a catalogue and from a file", async () => {
  const program = await openClient("Classic Era");
  await program.click(".stage-tab", "Browse & Install");
  await until("the keyboard in the search", () =>
    program.evaluate(() => document.activeElement.matches("input[aria-label='Search addons']")),
  );
  await program.type("input[aria-label='Search addons']", "plater");
  // The cards of the last search stay until the new one has ended. A click on a card that is about to move would miss
  // it.
  const onlyHits = () =>
    [...document.querySelectorAll(".card-title")].every((card) => card.textContent.includes("Plater"));
  await until("the hits", () => program.evaluate(onlyHits));
  await program.click(".card-title", "Plater");
  await program.click(".detail-tab", "Changelog");
  await program.sees("Updated for patch");
  const place = () =>
    program.evaluate(() => document.querySelector("[role=dialog]").getBoundingClientRect().y);
  const before = await place();
  await program.click(".modal-footer .primary", "Install");
  await program.sees("Installed Plater");
  assert.equal(await place(), before, "the message moves the dialog");
  await program.find(".detail-header .meta", "Installed: ");
  await program.click(".detail-tab", "Files");
  await program.find(".detail-file-row:has(.pill.gold)", "Reinstall");
  await desktop.press((await program.windows())[0], "key", "Escape");
  await program.click(".stage-tab", "My Addons");
  await rowSays(program, "Plater", "Up to date");

  const zip = join(folder, "Dominos.zip");
  const dominos = findAddon("name", "Dominos");
  writeFileSync(zip, archiveOf(dominos, dominos.versions[0]));
  desktop.choose(zip);
  await program.click("button", "Tools");
  await program.click(".dropdown-item", "Install from .zip");
  await program.sees("from .zip");
  await rowSays(program, "Dominos");

  await program.type("input[aria-label='Filter installed addons']", "domin");
  await until("the filter", async () => (await rowOf(program, "Plater")) === null);
  assert.notEqual(await rowOf(program, "Dominos"), null);
});

test("a link that starts the program installs its add-on", async () => {
  const program = await startWithGame({
    arguments: [`curseforge://install?addonId=${findAddon("name", "Dominos").curseforge}`],
  });
  await rowSays(program, "Dominos", "Up to date");
});

test("after closing a dialog, the keyboard focus returns to where it was", async () => {
  const program = await openClient("Classic Era");
  const [window] = await program.windows();
  const keys = (...names) => desktop.press(window, "key", ...names);
  const closeDoctor = async () => {
    await program.find("h2", "AddOn Folder Doctor");
    await keys("Escape");
    await until("the keyboard", () => program.evaluate(() => document.activeElement.title === "Tools"));
  };
  await program.find(".addon-row", "My Raid Notes");
  await program.evaluate(() => document.querySelector('[aria-label="Uninstall My Raid Notes"]').focus());
  await keys("Return");
  await program.find("h2", "Uninstall My Raid Notes?");
  await keys("Tab", "Tab", "Return");
  await program.sees("Removed My Raid Notes");
  await until("the keyboard on the next row", () =>
    program.evaluate(() => document.activeElement.matches(".addon-row")),
  );
  await program.evaluate(() => document.querySelector("[title=Tools]").focus());
  await keys("Return", "Down", "Down", "Down", "Down", "Return");
  await closeDoctor();
  await keys("ctrl+k", "d", "o", "c", "t", "o", "r", "Return");
  await closeDoctor();
  await keys("ctrl+k", "s", "e", "t", "t", "i", "n", "g", "s", "Return", "Tab");
  const isFirst = () => document.activeElement === document.querySelector(".settings-card select");
  await until("the keyboard on the page", () => program.evaluate(isFirst));
  await program.evaluate((button) => button.focus(), await program.find("button", "Setup Guide"));
  await keys("Return");
  // The dialog is now over another page than the one on which it was opened.
  await program.find("h2", "Warcraft Logs Setup");
  await keys("Escape");
  await until("the keyboard on the new page", () =>
    program.evaluate(() => document.activeElement.matches("main")),
  );
});

test("in a small window keys scroll the page, and no footer or tabs cover the focused element", async () => {
  const program = await openClient("Classic Era");
  const [window] = await program.windows();
  await desktop.run("xdotool", "windowsize", window, "780", "520");
  await until("the small window", () => program.evaluate(() => innerWidth === 780));
  await program.click(".nav-item", "Addons");
  await desktop.press(window, "key", "Page_Down"); // the key moves the focus from the sidebar to the list
  await until("the next rows", () =>
    program.evaluate(() => document.querySelector(".stage-content").scrollTop > 0),
  );
  const covered = () => {
    const reached = document.activeElement;
    const { x, y, width, height } = reached.getBoundingClientRect();
    const seen = document.elementFromPoint(x + width / 2, y + height / 2);
    return reached.contains(seen) ? null : reached.outerHTML;
  };
  const walk = async (key, times) => {
    for (let step = 0; step < times; ++step) {
      await desktop.press(window, "key", key);
      assert.equal(await program.evaluate(covered), null);
    }
  };
  await program.click("button", "Tools");
  await program.click(".dropdown-item", "Share / Import List");
  await walk("Tab", 6);
  await desktop.press(window, "key", "Escape");
  await program.click(".nav-item", "Parses");
  await program.click("button", "Preview Locally");
  await press(program, "Dismiss message");
  await program.click(".page-tabs button", "Damage Done");
  await program.evaluate(() => [...document.querySelectorAll(".stage-content tr[tabindex]")].at(-1).focus());
  await walk("shift+Tab", 20);
});

test("the keyboard focus stays on a choice that opens another page", async () => {
  const program = await openClient("Retail");
  const [window] = await program.windows();
  const press = async (page, ...names) => {
    await program.click(".nav-item", page);
    for (const name of names) {
      await program.evaluate((choice) => choice.focus(), await program.find("main button", name));
      await desktop.press(window, "key", "Return");
      const isThere = (name) =>
        document.activeElement.matches(".active") && document.activeElement.innerText.includes(name);
      await until(`the keyboard on ${name}`, () => program.evaluate(isThere, name));
    }
  };
  await press("Addons", "Browse & Install", "Addon Packs", "My Addons");
  await press("Parses", "External WCL Import", "Tallowick Logs");
});

test("a list of add-ons goes from one client to another as a code", async () => {
  const program = await openClient("Classic Era");
  const openSharing = async () => {
    await program.click("button", "Tools");
    await program.click(".dropdown-item", "Share / Import List");
  };
  await openSharing();
  const code = await until("the code", () =>
    program.evaluate(() => document.querySelector("textarea[readonly]").value || null),
  );
  assert.match(code, /^TW1:/);
  await desktop.press((await program.windows())[0], "key", "Escape");

  await program.click(".client-picker-btn");
  await program.click(".client-item .client-name", "WoW Forever");
  await openSharing();
  await program.paste("textarea:not([readonly])", code);
  await program.click("button", "Import & Install All");
  await program.sees("Imported");
  await rowSays(program, "BigWigs", "Up to date");
  assert.ok(existsSync(addonFolder("_forever_", "BigWigs")));
});

test("settings are still there after a restart, also text that was typed at the last moment", async () => {
  const program = await openClient("Retail");
  await program.click(".nav-item", "Settings");
  await program.evaluate(() => {
    const choose = (label, value) => {
      const select = [...document.querySelectorAll(".field")]
        .find((field) => field.textContent.includes(label))
        .querySelector("select");
      select.value = value;
      select.dispatchEvent(new Event("change", { bubbles: true }));
    };
    choose("Default source", "git_hub");
    choose("Default Release Channel", "beta");
    choose("Region", "eu");
  });
  const boxes = [
    "Close to system tray",
    "before Update All",
    "snapshots to Tallowick Cloud",
    "Auto-update unpinned",
  ];
  for (const box of boxes) await program.click(".checkbox-row", box);
  await program.type("input[placeholder*='personal CurseForge API key']", "my-key");
  await program.type("input[placeholder*='Client ID']", "my-client");
  await program.type("input[placeholder*='Client Secret']", "my-secret");
  await program.type("[aria-label='Tallowick Cloud'] input", "https://market.example");
  await (await desktop.tray()).choose("Quit Tallowick");
  await program.ended();

  const expected = {
    preferredProvider: "git_hub",
    defaultChannel: "beta",
    marketRegion: "eu",
    closeToTray: true,
    autoBackupWtf: true,
    cloudSyncWtfBackups: false,
    autoUpdateInBackground: true,
    curseforgeApiKey: "••••••••••••", // the page never gets a secret back
    wclClientId: "my-client",
    wclClientSecret: "••••••••••••",
    marketServerUrl: "https://market.example",
  };
  const restarted = await startProgram(desktop, { home: program.home });
  const kept = await restarted.call("get_config");
  assert.deepEqual(Object.fromEntries(Object.keys(expected).map((key) => [key, kept[key]])), expected);
  await restarted.click(".nav-item", "Settings");
  const shown = await until("the settings", () =>
    restarted.evaluate(() => {
      const checks = [...document.querySelectorAll("input[type=checkbox]")].map(({ checked }) => checked);
      return checks.length > 0 && [document.querySelector("select").value, ...checks];
    }),
  );
  assert.deepEqual(shown, ["git_hub", true, true, false, true]);
});

test("backups of the game's settings are made, restored and deleted, and a file that has grown too large is reset", async () => {
  const program = await openClient("Retail");
  await program.click(".nav-item", "WTF Backups");
  await program.type(".snapshot-label", "before-the-raid");
  await program.click("button", "Create Snapshot");
  await program.find(".addon-row", "before-the-raid");

  const config = join(game, "_retail_/WTF/Config.wtf");
  const before = readFileSync(config, "utf8");
  writeFileSync(config, "SET broken 1");
  await program.click("[title='Restore WTF snapshot']");
  await program.click("button", "Restore Snapshot");
  await program.sees("Restored WTF snapshot");
  assert.equal(readFileSync(config, "utf8"), before);

  await program.click(".stage-tab", "SavedVariables");
  await program.click("button[aria-label^='Backup & Reset']");
  await program.click("button", "Confirm Backup & Reset");
  await program.sees("Backed up settings and reset");
  await program.click(".stage-tab", "Snapshots");
  await program.find(".addon-row", "pre-sv-reset");

  await program.click("button[aria-label='Delete WTF snapshot: before-the-raid']");
  await program.click("button", "Delete Snapshot");
  await program.sees("Deleted local WTF snapshot from disk");
  await until("the deletion", () =>
    program.evaluate(
      () =>
        ![...document.querySelectorAll(".addon-row")].some((row) =>
          row.textContent.includes("before-the-raid"),
        ),
    ),
  );
});

test("a player signs in through the browser, and a snapshot on the server comes back on another machine", async () => {
  const config = () => join(game, "_retail_/WTF/Config.wtf");
  const desk = await openClient("Retail");
  writeFileSync(config(), "SET mine 1");
  await desk.signIn();
  await desk.click(".nav-item", "WTF Backups");
  await desk.type(".snapshot-label", "from-the-desk");
  await desk.click("button", "Create Snapshot");
  await desk.sees("locally & to Tallowick Cloud");
  await desk.find(".addon-row .pill", "Cloud Saved");
  await desktop.programs.shift().end();
  rmSync(folder, { recursive: true });

  const laptop = await openClient("Retail");
  await laptop.signIn();
  await laptop.click(".nav-item", "WTF Backups");
  const row = await laptop.find(".addon-row", "from-the-desk");
  assert.equal(await laptop.evaluate((row) => row.textContent.includes("This Computer"), row), false);
  await laptop.click("button[aria-label$='restore WTF snapshot: from-the-desk']");
  await laptop.click("button", "Download & Restore");
  await until("the settings of the desk", () => readFileSync(config(), "utf8") === "SET mine 1");
});

test("a downloaded interface is used, but after an error the program's own one returns", async () => {
  const placeIn = (home) => join(home, ".local/share/Tallowick/ota-ui/current");
  const install = (home, script) => {
    mkdirSync(placeIn(home), { recursive: true });
    const manifest = { uiVersion: "9.9.9", backendApiVersion: interfaceLevel, sha256: "", bundleUrl: "" };
    writeFileSync(join(placeIn(home), "manifest.json"), JSON.stringify(manifest));
    writeFileSync(join(placeIn(home), "ui-bundle.js"), script);
  };
  const newer = 'window.__TALLOWICK_MOUNT__ = (element) => element.append("Newer interface");';
  const home = makeHome();
  install(home, newer);
  const withoutKey = await startProgram(desktop, { home });
  await withoutKey.find(".brand-title", "Tallowick");
  assert.equal(existsSync(placeIn(home)), false);
  await desktop.programs.shift().end();

  folder = makeHome();
  install(folder, newer);
  const program = await startProgram(desktop, { home: folder, program: "tallowick-of-tests" });
  await program.sees("Newer interface");
  install(folder, 'throw new Error("broken");');
  await program.evaluate(() => location.reload());
  await program.find(".brand-title", "Tallowick");
  assert.equal(existsSync(placeIn(folder)), false);
});

test("the leveling guide shows the character that is being played, and keeps the player's marks", async () => {
  const program = await openClient("Forever");
  await program.click(".nav-item", "Leveling Guide");
  await program.click("button", "Install Companion Addon");
  await program.find(".guide-pill.active", "Thokk Ashmere");

  const saved = join(game, "_forever_/WTF/Account/PLAYER#1/SavedVariables/TallowickCompanion.lua");
  const session = readFileSync(saved, "utf8");
  const played = [...session.matchAll(/\["lastSeen"\] = (\d+)/g)].map(([, time]) => Number(time));
  writeFileSync(saved, session.replaceAll(`${Math.min(...played)}`, `${Math.max(...played) + 60}`));
  await program.find(".guide-pill.active", "Maerwyn Vale");

  const next = () => program.look(() => document.querySelector(".guide-next h2")?.textContent);
  const first = await next();
  await program.click(".guide-next button", "Mark Complete");
  await until("the next step", async () => (await next()) !== first);
  await program.click("button:not(:disabled)", "Undo");
  await until("the step again", async () => (await next()) === first);
  const [second] = await program.evaluate(() =>
    [...document.querySelectorAll(".guide-then li")].map((row) => row.lastChild.textContent.trim()),
  );
  await doubleClick(program, ".guide-next .primary");
  await until("the step after it alone", async () => (await next()) === second);

  const backup = join(program.home, "progress.json");
  desktop.choose(backup);
  await program.click("[data-menu=guideCharacters] > button");
  await program.click(".dropdown-item", "Export JSON");
  await program.sees("Exported guide progress backup.");
  const exported = readFileSync(backup, "utf8");
  assert.match(exported, /Maerwyn Vale/);
  writeFileSync(backup, `\uFEFF${exported}`); // editors on Windows write this mark at the beginning of a text
  await program.click("[data-menu=guideCharacters] > button");
  await program.click(".dropdown-item", "Import JSON");
  await program.sees("Imported guide progress backup.");
});

test("a leveling pack is made from the template, published, found and downloaded again", async () => {
  const program = await openClient("Forever");
  await program.signIn();
  await program.click(".nav-item", "Leveling Guide");
  await program.click("button", "Leveling Packs");
  const template = join(program.home, "template.json");
  desktop.choose(template);
  await program.click("button", "JSON Template");
  await program.sees("Saved starter");
  await program.click("button", "Paste JSON");
  await program.paste("#guide-paste", readFileSync(template, "utf8"));
  await program.click("button", "Import & Activate");
  await program.sees('Imported & activated "My WoW Forever Leveling Pack" (3 steps)');

  await program.click(".pack-card.owned button", "Upload");
  await program.click("button", "Upload Leveling Pack");
  await program.sees('Published "My WoW Forever Leveling Pack" (v1.0.0)!');
  await press(program, "Delete My WoW Forever Leveling Pack");
  await program.click("[role=dialog] button.danger", "Delete");
  await program.sees("Deleted local pack");
  await program.click("button", "Community Directory");
  await program.click("button", "Pull & Activate");
  await program.sees('Pulled & activated "My WoW Forever Leveling Pack"');
});

test("the log of last night's raid is analysed, followed while it grows, shared and archived", async () => {
  const program = await openClient("Forever");
  const logs = join(game, "_forever_/Logs");
  const [name] = readdirSync(logs);
  const tab = (label) => program.click(".logs-tab", label);

  await program.click(".nav-item", "Parses");
  await program.click("button", "Preview Locally");
  await program.click(".tw-kind-pill", "Gravemaw");
  await program.find(".logs-tab", "Deaths (18)");
  const inSight = await program.evaluate(async () => {
    document.querySelector(".stage-content").scrollTop = 0;
    [...document.querySelectorAll(".logs-tab")].find((tab) => tab.textContent.includes("Deaths")).click();
    await new Promise((resolve) => setTimeout(resolve, 100));
    const tops = [".page-tabs", ".logs-death-row"].map(
      (part) => document.querySelector(part).getBoundingClientRect().top,
    );
    return tops.every((top) => top > 0 && top < innerHeight / 2);
  });
  assert.ok(inSight);
  await program.click(".logs-death-row button", "Panic Roar");
  await program.find(".logs-death-row td", "-DMG");
  const top = () => program.evaluate(() => document.querySelector(".logs-fight").getBoundingClientRect().top);
  const before = await top();
  await program.evaluate(() => document.querySelector("[aria-label='Next pull']").click());
  await program.find(".logs-tab", "Deaths (0)");
  assert.equal(await top(), before);
  await program.evaluate(() => document.querySelector("[aria-label='Previous pull']").click());
  await program.find(".logs-tab", "Deaths (18)");
  await tab("Compare Pulls");
  await program.find("td", "Corin Ashmere");
  await tab("Replay & Map");
  await until("the replay's buttons in sight", () =>
    program.look(
      () => document.querySelector(".logs-replay-controls")?.getBoundingClientRect().bottom <= innerHeight,
    ),
  );
  await program.click("button", "Play");
  await until("the next frame", () =>
    program.look(() => document.querySelector("[aria-label^=Replay]")?.value > 0),
  );
  await tab("Raw Events");
  await program.sees("matching events");
  await program.click("button", "All Reports");

  await program.signIn();
  // Last night's raid is over, so live mode waits for tonight's, which the game writes into the same log.
  await program.click("button", "Start Live Logging");
  await program.find(".logs-note", "Waiting for combat data");
  const tonight = [0, 1, 2].map((boss) => ({ boss, fury: 1 }));
  appendFileSync(join(logs, name), raidLog("forever", new Date(Date.now() - 900_000), tonight));
  // Messages disappear after a while and replace each other, so a line on the page shows how much was shared.
  await program.find(".logs-note", "Synced ");
  await program.click("button", "Stop Live Log");
  await program.find("button", "Start Live Logging");
  await program.click("button", "Upload Raw to Cloud");
  await program.click("[role=dialog] button", "Make Another Report");
  await program.find(".logs-report-head", "6 Boss Kills");
  assert.deepEqual(readdirSync(logs), ["TallowickArchive"]);
  // One pull never comes. The player goes on to the one behind it.
  await program.find(".logs-pull-chooser");
  const code = await program.evaluate(() => /Code: (\w+)/.exec(document.body.innerText)[1]);
  const path = `/api/v1/logs/reports/${code}/fights/`;
  desktop.outside.misbehave({ service: "server", path, isCutOff: true, times: 1 });
  await program.click("[aria-label='Next pull']");
  await program.find(".logs-late");
  await program.click("[aria-label='Next pull']");
  await until("the next pull", () => program.evaluate(() => !document.querySelector(".logs-late")));
  await program.click("button", "Delete");
  await program.click("[role=dialog] button.danger", "Delete");
  await program.sees("There is no combat log of");
  await program.find("td", "3 Kills"); // the live report
  await program.click("button", "Local Archives (1)");
  await program.click(".logs-archives button", "Preview");
  await program.sees("Local Offline Preview");
  await program.click("button", "All Reports");
  await program.click("[aria-label^='Delete WoWCombatLog']");
  await program.click("[role=dialog] button.danger", "Delete");
  await program.sees("Deleted local archive");
  assert.deepEqual(readdirSync(join(logs, "TallowickArchive")), []);
});

test("a raid night with a new login, a crash and visits to other pages becomes one private report", async () => {
  const program = await openClient("Classic Era");
  const logs = join(game, "_classic_era_/Logs");
  const yesterday = Date.now() / 1000 - 80_000;
  for (const name of readdirSync(logs)) utimesSync(join(logs, name), yesterday, yesterday);
  const reportsOf = async (scope) => {
    const path = { relPathAndQuery: `/api/v1/logs/reports?flavor=classic_era&scope=${scope}` };
    return (await program.call("logs_fetch_json", path)).reports;
  };
  const fights = async () => {
    assert.deepEqual(await reportsOf("public"), []);
    const [{ code }] = await reportsOf("mine");
    const path = { relPathAndQuery: `/api/v1/logs/reports/${code}` };
    return (await program.call("logs_fetch_json", path)).fights;
  };
  const fightsBecome = (count) =>
    until(`${count} fights`, async () => (await reportsOf("mine"))[0] && (await fights()).length === count);

  await program.signIn();
  await program.click(".nav-item", "Parses");
  await program.sees("Upload Combat Log");
  await program.evaluate(() => {
    const { setInterval } = window;
    window.setInterval = (task, ms) => setInterval(task, ms / 50);
    const sharing = document.querySelector(".logs-line select");
    sharing.value = "private";
    sharing.dispatchEvent(new Event("change", { bubbles: true }));
  });
  await program.click("button", "Start Live Logging");
  await program.find(".logs-note", "Waiting for combat data");

  const minutesAgo = (minutes) => new Date(Date.now() - minutes * 60_000);
  const first = raidLog("classic_era", minutesAgo(45), [
    { boss: 0, fury: 1 },
    { boss: 1, fury: 1.1 },
  ]);
  const begun = first.lastIndexOf("ENCOUNTER_START");
  const [one, two, three] = [1, 2, 3].map((login) => join(logs, `WoWCombatLog-010127_20000${login}.txt`));
  writeFileSync(one, first.slice(0, begun + 100_000));
  await fightsBecome(1);
  await program.click(".nav-item", "Market");
  await program.click("button", "Resume");
  desktop.outside.misbehave({ service: "server", path: "/api/v1/logs/upload-raw", status: 503, times: 1 });
  appendFileSync(one, first.slice(begun + 100_000));
  const crashed = [{ boss: 2, fury: 1.9 }, { boss: 2, fury: 1, isCut: true }]; // prettier-ignore
  writeFileSync(two, raidLog("classic_era", minutesAgo(30), crashed));
  await fightsBecome(3);
  writeFileSync(three, raidLog("classic_era", minutesAgo(15), [{ boss: 2, fury: 1.1 }, { fury: 0.4 }]));
  await fightsBecome(4);
  await program.click("button", "Stop Live Log");
  await fightsBecome(5);

  assert.equal((await reportsOf("mine")).length, 1);
  const client = (await program.call("discover_wow_clients")).find(({ flavor }) => flavor === "classic_era");
  const played = [];
  for (const logPath of [one, two, three]) {
    const { overview } = await program.call("preview_local_combat_log", { client, logPath });
    played.push(...overview.fights.filter(({ unfinished }) => !unfinished));
  }
  const told = ({ name, kill, totalDamage }) => [name, kill, totalDamage];
  assert.deepEqual((await fights()).map(told), played.map(told));
});

test("three letters are enough to find in the codex where an item drops, and comments and collections are stored", async () => {
  const program = await openClient("Classic Era");
  await program.signIn();
  await program.click(".nav-item", "Codex");
  await program.type(".search-input-box input", "rav");
  await program.click(".codex-thing", "Ravager");
  await program.find("[role=tab]", "Dropped By (1)");
  await program.click("td a", "Herod");
  await program.click("button", "Cathedral");
  await program.click("[title^=Back]");
  await program.find(".tw-wow-tooltip-title", "Ravager");

  await program.type("#codex-comments textarea", "Seen at 42.5, 68.1.");
  await program.click("button", "Post Comment");
  await program.find(".codex-place", "42.5, 68.1");
  await program.click("button", "+ New");
  await program.type("[aria-label='List name']", "Axes");
  await program.click("button", "Save");
  await program.click("button", "Back to Results");
  await program.click("[aria-label='Clear the search']");
  await program.click(".codex-card", "Axes");
  await program.find("td", "Ravager");
});

test("a new build does not replace a published one, and the checklist waits while an item is being loaded", async () => {
  const program = await openClient("WoW Forever");
  await program.signIn();
  await program.click(".nav-item", "Armory");
  await program.find(".armory-card", "Lv"); // the player's own characters
  await program.click("button", "Gear & Talent Planner");
  await program.click(".gear-slot", "Head");
  const weights = await program.find(".picker-weights select");
  await program.evaluate((choice) => {
    choice.value = "warrior_prot";
    choice.dispatchEvent(new Event("change", { bubbles: true }));
  }, weights);
  await program.click(".picker-results button", "Equip");
  await program.click(".gear-slot", "Chest");
  const next = await program.find(".picker-weights select");
  assert.equal(
    await program.evaluate(({ value }) => value, next),
    "warrior_prot",
    "a tank is one everywhere",
  );
  await program.click(".picker-results button", "Equip");
  await program.evaluate(() => (document.querySelector(".stage-content").scrollTop = 900));
  await program.click("button", "Publish & Copy");
  const answer = await program.find(".main-stage span", "Public Shareable Armory Link Ready");
  const isInSight = (element) => {
    const { x, y } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(x + 2, y + 2));
  };
  assert.ok(await program.evaluate(isInSight, answer), "however far the page is scrolled");
  await program.click(".armory-class", "Mage");
  await program.find("button", "Publish & Copy");
  await program.click(".sheet-tab", "Talents");
  const lowest = await program.evaluate(
    () => [...document.querySelectorAll(".talent-icon")].at(-1).ariaLabel,
  );
  await program.click(`.talent-icon[aria-label="${lowest}"]`);
  await program.evaluate(() => (document.querySelector(".stage-content").scrollTop = 9999));
  for (const part of [".talent-tooltip h3", ".talent-tooltip button", ".talent-order h3"])
    assert.ok(
      await program.evaluate(isInSight, await program.find(part)),
      `${part} beside the lowest talent`,
    );
  await program.click(".talent-head button", "Undo");
  await program.find("button", "Update & Copy");

  await program.click(".nav-item", "Armory");
  await program.type(".search-input-box input", "Torgrimm");
  await program.click(".armory-page a", "Torgrimm");
  await program.click(".sheet-tab", "Upgrade Checklist");
  await program.click(".armory-item-row button", "Lionheart Helm");
  await program.click("button", "Back to Armory");
  await program.find(".armory-item-row", "Lionheart Helm");
});

test("a player connects Warcraft Logs and gets advice", async () => {
  const program = await openClient("Classic Era");
  await program.click(".nav-item", "Settings");
  await program.click("button", "(?) Setup Guide");
  await program.find("h3", "30-Second Warcraft Logs API Client Setup");
  await program.type("[role=dialog] input[type=text]", "a1b2c3d4-e5f6");
  await program.type("[role=dialog] input[type=password]", "right");
  await program.click("[role=dialog] button", "Verify & Save Credentials");
  await program.sees("Connected to Warcraft Logs v2 API!");
  await program.click(".modal-close-btn");
  await program.type("input[aria-label=Report]", "EmberVaultNight1");
  await program.click("button", "Analyze Raid");
  await program.find("h2", "Action Plan to 90%+ for Maerwyn");
  await program.click(".wcl-pull-line", "Gehennas");
  await program.find("td", "Frostbolt");
  await program.click("button", "Character Scorecard →");
  await program.find("h2", "Boss Scorecard & 90%+ Targets");
});

test("the market shows prices and the profit of crafts, and stores the player's lists", async () => {
  const program = await openClient("Classic Era");
  await program.click(".nav-item", "Market");
  await program.find(".tw-data-table", "Arcanite Bar");
  await press(program, "Pin to Watchlist: Arcane Crystal");
  await program.click(".tw-kind-pill", "Watchlist (1)");
  await program.find(".market-line", "1 item in Watchlist");

  await program.click("button", "+ New List");
  await program.type(".market-small input", "Raid night");
  await program.click("button", "Create List");
  await program.find(".empty-card", '"Raid night" is empty');
  await program.click("button", "+ Add Item");
  await program.click(".market-suggestions button", "Mooncloth");
  await program.click("button", "Done");
  await program.find(".tw-data-table", "Mooncloth");
  await program.click(".tw-data-table tbody td:nth-child(3)");
  await program.find(".market-candles .pill", "Community History");
  await program.click(".market-candles footer button", "Close");

  await program.click(".stage-tab", "Cooldown Profits");
  await program.find(".pill", "Best Profit");
  await program.click(".nav-item", "Trade Skills");
  await program.find(".cooldown-list .profit-pill", "profit");

  // A market that the player chooses on one page is also used on all others.
  await program.click(".nav-item", "Codex");
  await program.click("button", "+ Raid Consumables");
  await program.find(".codex-realm", "Firemaw-Horde");
  await program.evaluate(() => {
    const choice = document.querySelector(".codex-realm");
    choice.value = "Firemaw-Horde";
    choice.dispatchEvent(new Event("change", { bubbles: true }));
  });
  await program.click(".nav-item", "Trade Skills");
  await program.find(".companion-summary", "profits at the prices of Firemaw-Horde");
  await program.click(".nav-item", "Market");
  await program.find(".market-line", "on Firemaw-Horde");
});
