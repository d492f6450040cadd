// Makes the guide's files from the tables in this folder and the stored order of the route.
import { Book } from "./book.mjs";
import { markOpenings, questChains, questClosings, questTwins } from "./chains.mjs";
import { markEntries } from "./entries.mjs";
import { legs } from "./itinerary.mjs";
import { crowd } from "./people.mjs";
import { classPlans } from "./plans.mjs";
import { followRoute } from "./route.mjs";
import { writeLeg } from "./steps.mjs";
import { markRivals } from "./warnings.mjs";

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
const prefix = (leg) => (!early(leg.chapter) ? "s1-3-" : leg.who & ~skyborne ? "s1-" : "s1-sky-");

// Returns the files' texts by name, and the parts of the route with the experience of all players at the end of each.
export function makeGuide() {
  const parts = followRoute(legs);
  const book = new Book(prefix);
  for (const part of parts) writeLeg(book, part);
  markEntries(book);
  markRivals(book.steps);
  markOpenings(book.steps);
  const files = {
    "forever_guide.json": {
      id: "forever-session-1",
      title: "WoW Forever Horde Leveling Guide",
      ...half(book, early),
    },
    "forever_guide_30_60.json": half(book, (chapter) => !early(chapter)),
    "forever_class_guides.json": classPlans("forever"),
    "era_class_guides.json": classPlans("era"),
    "quest_chains.json": questChains(),
    "quest_closings.json": questClosings(),
    "quest_twins.json": questTwins(),
  };
  const texts = Object.entries(files).map(([name, content]) => [name, `${textOf(content)}\n`]);
  return { parts, steps: book.steps, files: Object.fromEntries(texts) };
}

const half = (book, fits) => ({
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

// JSON with one line for each step, each row of a plan and each quest chain, so that a diff is easy to read.
function textOf(value, indent = "") {
  const isRow = (one) =>
    one !== null &&
    typeof one === "object" &&
    (["text", "title", "level", "points"].some((key) => key in one) ||
      Array.isArray(one[0]) ||
      typeof one[0] === "number");
  if (value === null || typeof value !== "object" || (indent && isRow(value))) return JSON.stringify(value);
  const inner = `${indent}  `;
  const [open, close] = Array.isArray(value) ? "[]" : "{}";
  const parts = Array.isArray(value)
    ? value.map((one) => textOf(one, inner))
    : Object.entries(value).map(([key, one]) => `${JSON.stringify(key)}: ${textOf(one, inner)}`);
  return parts.length ? `${open}\n${inner}${parts.join(`,\n${inner}`)}\n${indent}${close}` : open + close;
}
