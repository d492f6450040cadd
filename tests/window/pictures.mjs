// Takes pictures of the demo on a screen of its own: `node tests/window/pictures.mjs FOLDER`. Those in the folder itself
// are for the README. Below it lies a folder for each size of the window, with a picture of every page.

import { join, resolve } from "node:path";

import { makeDemoHome } from "../services/demo_home.mjs";
import { chooseBrowser, startDesktop, startProgram, until } from "./harness.mjs";
import { everyPage, settled } from "./pages.mjs";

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
    await program.find(".logs-timeline");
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
async function resize(size) {
  const [width, height] = size.split("x");
  await desktop.run("xdotool", "windowsize", "--sync", window, width, height);
  // On a busy machine the page follows later, and clicks would land beside what they are for.
  await until("the page's new width", () => program.evaluate((width) => innerWidth === width, Number(width)));
}

await resize(sizes[0]);
for (const [name, go] of Object.entries(forReadme)) {
  await go(program);
  await program.evaluate(() => {
    document.activeElement?.blur();
    document.querySelector("[aria-label='Dismiss message']")?.click();
  });
  await settled(program);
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
