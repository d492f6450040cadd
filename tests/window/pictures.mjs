// Takes the pictures for the README from the demo, on a screen of its own: `node tests/window/pictures.mjs FOLDER`.

import { join, resolve } from "node:path";

import { makeDemoHome } from "../services/demo_home.mjs";
import { startDesktop, startProgram } from "./harness.mjs";

/** What to click for each picture. Each one starts where the picture before it was taken. */
const ways = {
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

/** Paths in the pictures must show a player's home folder, not the developer's. */
function nameHome(home, named) {
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode())
    if (texts.currentNode.data.includes(home))
      texts.currentNode.data = texts.currentNode.data.replaceAll(home, named);
}

const folder = resolve(process.argv[2]);
const home = join(folder, "home");
const desktop = await startDesktop();
makeDemoHome(home, desktop.outside);
const program = await startProgram(desktop, { home });
const [window] = await program.windows();
await desktop.run("xdotool", ..."windowsize --sync".split(" "), window, "100%", "100%");
for (const [name, go] of Object.entries(ways)) {
  await go(program);
  await program.evaluate(() => {
    document.activeElement?.blur();
    document.querySelector("[aria-label='Dismiss message']")?.click();
  });
  await program.evaluate(nameHome, home, "/home/maerwyn");
  const picture = join(folder, `${name}.png`);
  await program.screenshot(picture);
  console.log(picture);
}
await desktop.end();
