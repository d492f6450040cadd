#!/usr/bin/env node
// Looks for a better order of the route and stores it in route.tsv. Plans the quests and legs that are named, or
// everything.
//     node tools/guide/plan.mjs 788 Feralas
//     node tools/guide/plan.mjs all         the best of several plans, in a minute or two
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
const seeds = isAll ? [60, 1, 2, 3, 4, 5, 6, 7] : [60];
const plans = seeds.map((seed) => plan(legs, kept, seed));
const lengthOf = (parts) => parts.reduce((sum, { seconds }) => sum + seconds, 0);
const best = plans.reduce((one, other) => (lengthOf(other) < lengthOf(one) ? other : one));
keepRoute(weave(best, kept));
