#!/usr/bin/env node
// Writes data/guide from the tables and the itinerary beside this file, and prints the levels at the end of each leg.
import { writeFileSync } from "node:fs";

import { Book } from "./book.mjs";
import { questChains } from "./chains.mjs";
import { exactLevel } from "./experience.mjs";
import { legs } from "./itinerary.mjs";
import { crowd, indices, pairs } from "./people.mjs";
import { plan } from "./plan.mjs";
import { classPlans } from "./plans.mjs";
import { writeLeg } from "./steps.mjs";
import { weave } from "./weave.mjs";

const early = (chapter) => chapter === "opening" || chapter === "level-30";
const titles = {
  opening: "Levels 1–22",
  "level-30": "Levels 22–30",
  "level-35": "Levels 30–35",
  "level-40": "Levels 35–40",
  "level-45": "Levels 40–45",
  "level-50": "Levels 45–50",
  "level-55": "Levels 50–55",
  "level-60": "Levels 55–60",
};

const skyborne = crowd((pair) => pair.race === "skyborne");
const book = new Book((leg) => (!early(leg.chapter) ? "s1-3-" : leg.who & ~skyborne ? "s1-" : "s1-sky-"));
for (const part of weave(plan(legs))) {
  writeLeg(book, part);
  if (part.leg.chains) continue;
  const level = (_, i) =>
    (indices(part.leg.who).includes(i) ? exactLevel(part.experience[i]).toFixed(1) : "").padStart(5);
  console.log(part.leg.name.padEnd(22), pairs.map(level).join(" "));
}
console.log(`${book.steps.length} steps`);

const half = (fits) => ({
  paths: legs
    .filter((leg) => leg.path && fits(leg.chapter))
    .map(({ path, name, levels, about }) => ({
      id: path,
      kind: "dungeon",
      title: name,
      description: `Levels ${levels}. ${about}`,
    })),
  chapters: Object.keys(titles)
    .filter(fits)
    .map((id) => ({ id, title: titles[id], status: "published" })),
  steps: book.steps.filter((step) => fits(step.chapter)),
});
save("forever_guide.json", {
  id: "forever-session-1",
  title: "WoW Forever Horde Leveling Guide",
  ...half(early),
});
save(
  "forever_guide_30_60.json",
  half((chapter) => !early(chapter)),
);
save("forever_class_guides.json", classPlans());
save("quest_chains.json", questChains());

function save(name, content) {
  writeFileSync(new URL(`../../data/guide/${name}`, import.meta.url), `${text(content)}\n`);
}

// JSON with a line for each step, each row of a plan and each quest's chain, so that a change reads well.
function text(value, indent = "") {
  const isRow = (one) =>
    one !== null &&
    typeof one === "object" &&
    ("text" in one || "title" in one || "level" in one || "points" in one || Array.isArray(one[0]));
  if (value === null || typeof value !== "object" || (indent && isRow(value))) return JSON.stringify(value);
  const inner = `${indent}  `;
  const [open, close] = Array.isArray(value) ? "[]" : "{}";
  const parts = Array.isArray(value)
    ? value.map((one) => text(one, inner))
    : Object.entries(value).map(([key, one]) => `${JSON.stringify(key)}: ${text(one, inner)}`);
  return parts.length ? `${open}\n${inner}${parts.join(`,\n${inner}`)}\n${indent}${close}` : open + close;
}
