// What a screen reader hears of the window.

import { after, before, test } from "node:test";

import { makeDemoHome } from "../services/demo_home.mjs";
import { makeHome, startDesktop, startProgram, until } from "./harness.mjs";

let desktop, program;
before(async () => {
  desktop = await startDesktop();
  await desktop.startReader();
  const home = makeHome();
  makeDemoHome(home, desktop.outside);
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
