// What a screen reader hears of the window.

import assert from "node:assert/strict";
import { after, before, test } from "node:test";

import { makeDemoHome } from "../services/demo_home.mjs";
import { chooseBrowser, makeHome, startDesktop, startProgram, until } from "./harness.mjs";
import { everyPage, settled } from "./pages.mjs";

let desktop, program;
before(async () => {
  desktop = await startDesktop();
  await desktop.startReader();
  const home = makeHome();
  makeDemoHome(home, desktop.outside);
  chooseBrowser(home);
  program = await startProgram(desktop, { home });
});
after(() => desktop.end());

const hears = (kind, words) =>
  until(`the reader's ${kind} "${words}"`, async () => (await desktop.called(kind))[0].includes(words));

test("each message is told, and so is an error", async () => {
  await program.click("[aria-label='Uninstall Bartender4']");
  await hears("Announcement", "Removed Bartender4");
  await program.click(".toast button", "Undo");
  await hears("Announcement", "Bartender4 is back");
  await program.click("[aria-label^='Launch ']");
  await hears("Announcement", "Battle.net was not found");
});

test("a row with a price tells it when it has the focus", async () => {
  await program.click(".nav-item", "Market");
  const row = await program.find("tr[tabindex]", "Arcanite Bar");
  const price = await program.evaluate((row) => /\d+g \d+s/.exec(row.innerText)[0], row);
  await program.evaluate((row) => row.focus(), row);
  await hears("Focus", price);
});

/** The texts that stand on the page, without those that have another name for screen readers. */
function textsInSight() {
  const named =
    "a, button, label, option, svg, .toast, [aria-hidden], [aria-label]:not(section, nav, table, [role])";
  const nodes = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  const texts = [];
  while (nodes.nextNode()) {
    const { data, parentElement } = nodes.currentNode;
    const isTold =
      parentElement.checkVisibility({ contentVisibilityAuto: true }) &&
      !parentElement.closest(`[inert], ${named}`);
    if (isTold && /[\p{L}\p{N}]/u.test(data)) texts.push(data);
  }
  return texts;
}

/** Rows that end with a button and have no text behind it. Newer web views than this one may crash at them. */
function rowsWithoutEnd() {
  const isWithoutEnd = (row) =>
    getComputedStyle(row).display.includes("flex") &&
    row.lastElementChild?.matches("a, button") &&
    getComputedStyle(row, "::after").content === "none";
  return [...document.querySelectorAll("[aria-labelledby='']")]
    .filter(isWithoutEnd)
    .map((row) => row.className);
}

test("every text on every page can be read, and the web view survives it", async () => {
  await program.signIn();
  await program.click(".nav-item", "Parses");
  await program.click("button", "Preview Locally");
  const letters = (text) => text.replace(/[\s\ufffc]/g, "").toLowerCase();
  const silent = {};
  for (const [page, steps] of Object.entries(everyPage)) {
    for (const step of steps) await step(program);
    await settled(program);
    const texts = await program.evaluate(textsInSight);
    const read = letters((await desktop.readAll()).join(""));
    const unread = texts.filter((text) => !read.includes(letters(text)));
    if (unread.length > 0) silent[page] = unread;
    assert.deepEqual(await program.evaluate(rowsWithoutEnd), [], page);
  }
  assert.deepEqual(silent, {}, "nobody reads these texts");
});
