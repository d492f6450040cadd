#!/usr/bin/env node
// Looks for a better order and keeps it in route.tsv: of the quests and the legs that are named, or of everything.
//     node tools/guide/plan.mjs 788 Feralas
//     node tools/guide/plan.mjs all
import { legs } from "./itinerary.mjs";
import { Kept } from "./kept.mjs";
import { plan } from "./planner.mjs";
import { quests } from "./quests.mjs";
import { keepRoute } from "./route.mjs";
import { weave } from "./weave.mjs";

const wanted = process.argv.slice(2);
const isKnown = (name) => quests.has(+name) || legs.some((leg) => leg.name === name);
const isAll = wanted.join() === "all";
const unknown = wanted.filter((name) => !isKnown(name));
if (!wanted.length || (!isAll && unknown.length)) {
  console.error(
    unknown.length
      ? `Neither a quest nor a leg: ${unknown.join(", ")}`
      : "Which quests (their numbers) or legs (their names)? Or all?",
  );
  process.exit(1);
}
const kept = new Kept(legs, isAll ? [] : wanted);
keepRoute(weave(plan(legs, kept), kept));
