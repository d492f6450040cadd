// The workshop that writes the guide: what it makes is what the program carries, and a correction stays small.
import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { test } from "node:test";

import { makeGuide } from "../../tools/guide/guide.mjs";
import { legs } from "../../tools/guide/itinerary.mjs";
import { Kept } from "../../tools/guide/kept.mjs";
import { plan } from "../../tools/guide/planner.mjs";
import { quests } from "../../tools/guide/quests.mjs";

const { steps, parts, files } = makeGuide();

test("data/guide is what the workshop makes of its tables", () => {
  for (const [name, text] of Object.entries(files)) {
    const kept = readFileSync(new URL(`../../data/guide/${name}`, import.meta.url), "utf8");
    assert.ok(kept === text, `${name} is old: node tools/guide/make.mjs`);
  }
});

test("a corrected place changes the steps that name it, and no other one", () => {
  const { from } = quests.get(1498);
  from.x += 0.3;
  const corrected = makeGuide().steps;
  from.x -= 0.3;
  const before = new Map(steps.map((step) => [step.id, JSON.stringify(step)]));
  const changed = corrected.filter((step) => before.get(step.id) !== JSON.stringify(step));
  assert.deepEqual(
    corrected.map(({ id }) => id),
    [...before.keys()],
  );
  assert.ok(changed.length > 0 && changed.length < 10, `${changed.length} steps have changed`);
});

test("a quest that is planned anew moves no other one", () => {
  const wanted = 882;
  const deeds = (some) =>
    some.flatMap(({ leg, visits }) =>
      visits
        .filter(({ quest }) => quest && quest.id !== wanted)
        .map(({ quest, kind }) => `${leg.name}: ${kind} ${quest.id}`),
    );
  const anew = plan(legs, new Kept(legs, [`${wanted}`])).filter(({ leg }) => !leg.path);
  assert.deepEqual(deeds(anew), deeds(parts));
});
