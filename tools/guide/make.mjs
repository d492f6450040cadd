#!/usr/bin/env node
// Writes data/guide from the tables and the itinerary beside this file. Takes some minutes; prints the levels of each leg.
import { writeFileSync, mkdirSync } from "node:fs";
import { exactLevel } from "./experience.mjs";
import { legs } from "./itinerary.mjs";
import { crowd, pairs } from "./people.mjs";
import { plan } from "./plan.mjs";
import { classPlans } from "./plans.mjs";
import { Writer } from "./steps.mjs";

const folder = new URL("../../data/guide/", import.meta.url);
mkdirSync(folder, { recursive: true });

// One step a line, so that a change reads well.
function text(head, lists) {
  const lines = Object.entries(head).map(([key, value]) => `  ${JSON.stringify(key)}: ${JSON.stringify(value)}`);
  for (const [key, list] of Object.entries(lists))
    lines.push(`  ${JSON.stringify(key)}: [${list.map((one) => `\n    ${JSON.stringify(one)}`).join(",")}${list.length ? "\n  " : ""}]`);
  return `{\n${lines.join(",\n")}\n}\n`;
}

// The plans hold lists of records too: each record a line, the rest as JSON is usually written.
const record = (value) => value && typeof value === "object" && !Array.isArray(value) && Object.values(value).every((one) => typeof one !== "object" || (one ?? []).every?.((part) => typeof part === "string"));
const pretty = (value, indent = "") => {
  if (value === null || typeof value !== "object" || (indent.length > 8 && record(value))) return JSON.stringify(value);
  const inner = `${indent}  `, [open, close] = Array.isArray(value) ? "[]" : "{}";
  const parts = Array.isArray(value) ? value.map((one) => pretty(one, inner)) : Object.entries(value).map(([key, one]) => `${JSON.stringify(key)}: ${pretty(one, inner)}`);
  return parts.length ? `${open}\n${inner}${parts.join(`,\n${inner}`)}\n${indent}${close}` : open + close;
};
writeFileSync(new URL("forever_class_guides.json", folder), `${pretty(classPlans())}\n`);

const { parts } = plan(legs);
const early = (chapter) => chapter === "opening" || chapter === "level-30";
const skyborne = crowd((pair) => pair.race === "skyborne");
const writer = new Writer((leg) => (!early(leg.chapter) ? "s1-3-" : (leg.who & ~skyborne) === 0 ? "s1-sky-" : "s1-"));
const experience = pairs.map(() => 0);
for (const part of parts) {
  if (part.visits.length) writer.write(part);
  part.gained.forEach((gain, i) => (experience[i] += gain));
  if (!part.leg.path) console.log(part.leg.name.padEnd(24), pairs.map((_, i) => (part.leg.who & (1 << i) ? exactLevel(experience[i]).toFixed(1) : "  . ").padStart(5)).join(" "));
}

const titles = { opening: "Levels 1–22", "level-30": "Levels 22–30", "level-35": "Levels 30–35", "level-40": "Levels 35–40", "level-45": "Levels 40–45", "level-50": "Levels 45–50", "level-55": "Levels 50–55", "level-60": "Levels 55–60" };
const part = (fits) => ({
  chapters: Object.keys(titles).filter(fits).map((id) => ({ id, title: titles[id], status: "published" })),
  paths: legs.filter((leg) => leg.path && fits(leg.chapter)).map(({ path, name, levels, about }) => ({ id: path, kind: "dungeon", title: name, description: `Levels ${levels}. ${about}` })),
  steps: writer.steps.filter((step) => fits(step.chapter)),
});
const { chapters, paths, steps } = part(early);
writeFileSync(new URL("forever_guide.json", folder), text({ id: "forever-session-1", title: "WoW Forever Horde Leveling Guide" }, { paths, chapters, steps }));
writeFileSync(new URL("forever_guide_30_60.json", folder), text({}, part((chapter) => !early(chapter))));
console.log(writer.steps.length, "steps");
