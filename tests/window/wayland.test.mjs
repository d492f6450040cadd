// What is different for the window on Wayland, where the desktop tells programs less and asks for tokens.

import assert from "node:assert/strict";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { after, afterEach, before, test } from "node:test";

import { startDesktop, startProgram, until } from "./harness.mjs";

let desktop;
before(async () => void (desktop = await startDesktop({ wayland: true })));
afterEach(() => desktop.endPrograms());
after(() => desktop.end());

const command = (...words) => desktop.run("swaymsg", ...words);

/** The program's windows, as the window manager knows them. */
async function windows() {
  const inside = (place) => [place, ...[...place.nodes, ...place.floating_nodes].flatMap(inside)];
  return inside(JSON.parse(await command("-t", "get_tree"))).filter(({ app_id }) => app_id === "tallowick");
}

test("the text size of the desktop counts once, also when it changes", async () => {
  const portal = ["org.freedesktop.portal.Desktop", "--object-path", "/org/freedesktop/portal/desktop"];
  const change = ["--method", "org.freedesktop.portal.Settings.ChangeTextSize"];
  const setTextSize = (size) =>
    desktop.run("gdbus", "call", "--session", "--dest", ...portal, ...change, size);
  await setTextSize("1.5");
  const program = await startProgram(desktop);
  const isZoomed = async (factor) => {
    const width = (await windows())[0]?.window_rect.width; // the page may be there before its window
    return Math.abs(width / (await program.evaluate(() => innerWidth)) - factor) < 0.01;
  };
  await until("a larger page", () => isZoomed(1.5));
  await setTextSize("1.25");
  await until("a smaller page", () => isZoomed(1.25));
  await setTextSize("1");
  await until("the usual page", () => isZoomed(1));
});

test("a link lets the browser come forward, and the browser's link the program", async () => {
  const program = await startProgram(desktop);
  await program.evaluate(() => {
    const way = { href: "https://addons.example/", target: "_blank", textContent: "Way out" };
    const link = Object.assign(document.createElement("a"), way);
    link.onclick = () => setTimeout(() => link.remove()); // it is opened once, however often the key is pressed
    document.body.append(link);
    link.focus();
  });
  desktop.keepPressing("Return"); // the program may need a while to notice the new keyboard
  await until("the browser", () => existsSync(join(program.home, "opened")));
  const token = readFileSync(join(program.home, "token"), "utf8");
  assert.notEqual(token, "");

  await command("workspace", "2");
  const isInFront = async () => (await windows())[0].focused;
  assert.equal(await isInFront(), false);
  await program.startAgainWith({ XDG_ACTIVATION_TOKEN: token }, "tallowick://guide?id=3");
  await until("the window in front", isInFront);
});
