// Whether everybody can read the pages: how much texts, signs and the borders of fields differ from what is behind them.

import assert from "node:assert/strict";
import { after, before, test } from "node:test";

import { makeDemoHome } from "../services/demo_home.mjs";
import { chooseBrowser, makeHome, startDesktop, startProgram } from "./harness.mjs";
import { everyPage, settled } from "./pages.mjs";

let desktop, program;
before(async () => {
  desktop = await startDesktop();
  const home = makeHome();
  makeDemoHome(home, desktop.outside);
  chooseBrowser(home);
  program = await startProgram(desktop, { home });
});
after(() => desktop.end());

/**
 * What differs too little from its background, by the thresholds of WCAG AA: 4.5 for texts, 3 for large ones, for signs
 * and for the borders of fields. What is switched off may be pale.
 */
function paleThings() {
  const canvas = Object.assign(document.createElement("canvas"), { width: 1, height: 1 });
  const pen = canvas.getContext("2d", { willReadFrequently: true });
  const known = new Map();
  /** A colour as red, green, blue and opacity, each from 0 to 1. */
  function read(colour) {
    if (!known.has(colour)) {
      pen.clearRect(0, 0, 1, 1);
      pen.fillStyle = colour;
      pen.fillRect(0, 0, 1, 1);
      known.set(
        colour,
        [...pen.getImageData(0, 0, 1, 1).data].map((part) => part / 255),
      );
    }
    return known.get(colour);
  }
  const over = ([r, g, b, a], below) => [r, g, b].map((part, at) => part * a + below[at] * (1 - a)).concat(1);
  const light = (part) => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4);
  const brightness = ([r, g, b]) => 0.2126 * light(r) + 0.7152 * light(g) + 0.0722 * light(b);
  function contrast(one, other) {
    const [dark, bright] = [brightness(one), brightness(other)].sort((a, b) => a - b);
    return (bright + 0.05) / (dark + 0.05);
  }

  /** The colours that an element can have behind it. Of a gradient, each colour counts. */
  function behind(element) {
    if (!element) return [[0, 0, 0, 1]];
    const { backgroundColor, backgroundImage } = getComputedStyle(element);
    const gradient = backgroundImage.match(/(?:rgba?|color)\([^)]*\)/g) ?? [];
    const below = behind(element.parentElement).map((colour) => over(read(backgroundColor), colour));
    return gradient.length > 0
      ? below.flatMap((colour) => gradient.map((part) => over(read(part), colour)))
      : below;
  }
  const opacity = (element) =>
    element ? Number(getComputedStyle(element).opacity) * opacity(element.parentElement) : 1;

  const pale = {};
  function judge(element, place, what, colour, least) {
    const [r, g, b, a] = read(colour);
    const seen = [r, g, b, a * opacity(element)];
    const lowest = Math.min(...behind(place).map((below) => contrast(over(seen, below), below)));
    if (lowest >= least) return;
    const path = [element.parentElement, element]
      .map(({ localName, classList }) => [localName, ...classList].join("."))
      .join(" > ");
    pale[`${path} ${what}`] ??= Number(lowest.toFixed(2));
  }

  for (const element of document.body.querySelectorAll("*")) {
    if (!element.checkVisibility({ contentVisibilityAuto: true, opacityProperty: true })) continue;
    if (element.closest(":disabled, [aria-disabled=true], [inert], .sr-only")) continue;
    const { color, fontSize, fontWeight, borderTopColor, borderTopWidth, appearance } =
      getComputedStyle(element);
    const text = [...element.childNodes].find(({ nodeType, data }) => nodeType === 3 && data.trim());
    const size = parseFloat(fontSize);
    const isLarge = size >= 24 || (size >= 18.6 && fontWeight >= 700);
    const isSign = !/[\p{L}\p{N}]/u.test(text?.data);
    const words = text?.data.trim().slice(0, 20);
    if (text) judge(element, element, `"${words}" ${color}`, color, isLarge || isSign ? 3 : 4.5);
    if (element.localName === "svg") judge(element, element.parentElement, `sign ${color}`, color, 3);
    if (element.matches("input, select, textarea") && parseFloat(borderTopWidth) > 0)
      judge(element, element.parentElement, `border ${borderTopColor}`, borderTopColor, 3);
  }
  return pale;
}

test("everybody can read every page", async () => {
  await program.signIn();
  await program.click(".nav-item", "Parses");
  await program.click("button", "Preview Locally");
  const pale = {};
  for (const [page, steps] of Object.entries(everyPage)) {
    for (const step of steps) await step(program);
    await settled(program);
    const found = await program.evaluate(paleThings);
    if (Object.keys(found).length > 0) pale[page] = found;
  }
  assert.deepEqual(pale, {}, "these differ too little from what is behind them");
});
