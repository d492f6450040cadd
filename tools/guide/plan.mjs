// Turns the itinerary into visits in order: which quests each leg takes, and the tour that does them.
import { randomNumbers } from "./arrange.mjs";
import { Choice } from "./choice.mjs";
import { Journey } from "./journey.mjs";
import { logOf, tooMany } from "./log.mjs";
import { tourOf, visitsOf } from "./tour.mjs";
import { notWorthIt, offTheWay, tooEarly } from "./trim.mjs";

// A quick plan for trying things out needs a tenth of the care.
export function plan(legs, care = 1) {
  const banned = new Set();
  for (;;) {
    const journey = new Journey();
    const choice = new Choice(legs, banned);
    const random = randomNumbers(60);
    const parts = legs.map((leg) => planLeg(leg, journey, choice, random, care));
    if (!journey.open.size) return parts;
    // Some quests were taken and never brought to their end: plan again without them.
    for (const id of journey.open.keys()) banned.add(id);
  }
}

function planLeg(leg, journey, choice, random, care) {
  const dropped = new Set();
  const drop = (ids) => ids.filter((id) => !dropped.has(id)).map((id) => dropped.add(id)).length > 0;
  const trims = leg.path || leg.all ? 0 : leg.enough ? 8 : 4;
  for (let attempt = 0; ; attempt++) {
    const stops = visitsOf(leg, journey, choice, dropped);
    if (drop(stops.waiting)) continue;
    const before = {
      flights: journey.flights.sharedBy(leg.who),
      level: journey.level(leg.who),
      held: logOf(leg, journey).held,
    };
    const tour = tourOf(leg, journey, stops, random, care * (60000 + 2500 * stops.visits.length));
    if (attempt < 12 && drop([...offTheWay(leg, choice, tour), ...tooEarly(leg, journey, tour.visits)])) continue;
    if (attempt < 20 && drop(tooMany(leg, journey, tour.visits, choice))) continue;
    if (attempt < trims && drop(notWorthIt(leg, journey, tour))) continue;
    journey.live(leg, tour.visits, tour.begin);
    return { leg, visits: tour.visits, ...before, experience: [...journey.experience] };
  }
}
