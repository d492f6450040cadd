#!/usr/bin/env node
// Writes data/guide, and prints the levels at the end of each leg. README.md beside this file tells the rest.
import { writeFileSync } from "node:fs";

import { exactLevel } from "./experience.mjs";
import { makeGuide } from "./guide.mjs";
import { indices, pairs } from "./people.mjs";

const { parts, steps, files } = makeGuide();
for (const { leg, experience } of parts) {
  if (leg.chains) continue;
  const level = (_, i) => (indices(leg.who).includes(i) ? exactLevel(experience[i]).toFixed(1) : "");
  console.log(leg.name.padEnd(22), pairs.map((pair, i) => level(pair, i).padStart(5)).join(" "));
}
console.log(`${steps.length} steps`);
for (const [name, text] of Object.entries(files))
  writeFileSync(new URL(`../../data/guide/${name}`, import.meta.url), text);
