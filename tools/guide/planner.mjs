// Plans the route from the itinerary: chooses the quests of each leg and puts their visits in order.
import { Chance } from "./arrange.mjs";
import { Choice } from "./choice.mjs";
import { Journey } from "./journey.mjs";
import { logOf, tooMany } from "./log.mjs";
import { tourOf, visitsOf, walkOf } from "./tour.mjs";
import { notWorthIt, offTheWay, tooEarly } from "./trim.mjs";

// Small differences decide which quests fit together. So every `seed` gives another plan.
export function plan(legs, kept, seed = 60) {
  const banned = new Set();
  const choice = new Choice(legs, banned);
  let parts = [];
  for (;;) {
    const journey = new Journey();
    for (const { leg, visits, begin } of parts) journey.live(leg, visits, begin);
    const chance = new Chance(parts.at(-1)?.seed ?? seed);
    for (const leg of legs.slice(parts.length)) parts.push(planLeg(leg, journey, choice, chance, kept));
    if (!journey.open.size) return parts;
    // Some quests were taken but never finished. They are banned, and the plan starts again from the first leg that had
    // one of them.
    for (const id of journey.open.keys()) banned.add(id);
    parts = parts.slice(
      0,
      parts.findIndex(({ tried }) => [...tried].some((id) => banned.has(id))),
    );
  }
}

function planLeg(leg, journey, choice, chance, kept) {
  const tried = new Set(); // all quests that were considered, including those that were left out later
  const dropped = new Set(kept.others(leg));
  const drop = (ids) =>
    ids.filter((id) => kept.isFree(leg, id) && !dropped.has(id)).map((id) => dropped.add(id)).length > 0;
  const trims = leg.path || leg.all ? 0 : leg.enough ? 8 : 4;
  for (let attempt = 0; ; attempt++) {
    const stops = visitsOf(leg, journey, choice, dropped);
    for (const { quest } of stops.visits) tried.add(quest.id);
    if (drop(stops.waiting)) continue;
    stops.order.push(...kept.order(leg, stops.visits));
    const before = {
      flights: journey.flights.sharedBy(leg.who),
      level: journey.level(leg.who),
      held: logOf(leg, journey).held,
    };
    const tour = tourOf(leg, journey, stops, chance, 60000 + 2500 * stops.visits.length);
    if (attempt < 12 && drop([...offTheWay(leg, choice, tour), ...tooEarly(leg, journey, tour.visits)]))
      continue;
    if (attempt < 20 && drop(tooMany(leg, journey, tour.visits, choice))) continue;
    if (attempt < trims && drop(notWorthIt(leg, journey, tour))) continue;
    const { visits, begin } = tour;
    journey.live(leg, visits, begin);
    const experience = [...journey.experience];
    const seconds = walkOf(tour.visits, tour.seconds);
    return { leg, visits, begin, ...before, experience, seconds, tried, seed: chance.seed };
  }
}
