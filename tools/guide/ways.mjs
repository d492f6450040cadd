// The steps that lead from one place to the next. The companion reads where they lead from words like "travel to",
// "back to" and "zeppelin to".
import { flightMasters, isSame, nearestTown, roads, services, straight, townAt, yards } from "./world.mjs";
import { direction, inText, pick, sentence } from "./words.mjs";

const hearthRest = 3700; // seconds between two uses of the hearthstone

// Says how to get there when it takes more than a short walk within the map; answers whether it did.
export function travel(book, from, to, who) {
  if (!from || isSame(from, to)) return false;
  if (who.classes?.join() === "druid" && druidWay(book, from, to, who)) return true;
  const way = roads([from, to], book.flights.sharedBy(who.crowd), who.level);
  const seconds = way.seconds(0, 1);
  const town = townAt(to);
  book.clock += seconds;
  if (seconds > 150 && useHearthstone(book, town, to, who)) return true;

  const legs = way.legs(0, 1);
  for (const leg of legs)
    if (leg.flight) fly(book, leg, who);
    else sail(book, leg, who);
  const landed = legs.at(-1)?.to ?? from;
  const isFar = town && !legs.length && seconds > 100 && townAt(from) !== town;
  if (landed.zone === to.zone && !isFar) return legs.length > 0;
  const isBack = town && !(who.crowd & ~book.visited.of(town));
  const text = !town
    ? `Travel into ${inText(to.zone)}.`
    : isBack
      ? pick(to.x * 10 + book.steps.length, [
          `Return to ${town}.`,
          `Head back to ${town}.`,
          `Make your way back to ${town}.`,
        ])
      : `Travel to ${town}.`;
  book.add(`go-${book.leg.key}`, "travel", text, who, {
    locations: [book.spot(sentence(town ?? to.zone), to, "Destination")],
  });
  return true;
}

// Druids have a way of their own to Moonglade, and a wind rider from there.
function druidWay(book, from, to, who) {
  const isGoing = to.zone === "Moonglade";
  if (from.zone === to.zone || (!isGoing && from.zone !== "Moonglade")) return false;
  const rider = services.find((one) => one.title === "Thunder Bluff Flight Master");
  if (isGoing)
    book.add(`moonglade-${book.leg.key}`, "travel", "Cast Teleport: Moonglade.", who, {
      locations: [book.spot("Nighthaven", to, "Destination")],
    });
  else
    book.add(`moonglade-${book.leg.key}`, "travel", `Talk to ${rider.name} and fly to Thunder Bluff.`, who, {
      locations: [book.person(rider, "Destination")],
    });
  return isGoing || to.zone === "Thunder Bluff";
}

function useHearthstone(book, town, to, who) {
  const isHome = town && (book.homes.of(town) & who.crowd) === who.crowd;
  if (!isHome || who.classes || who.path || book.leg.path || book.clock - book.hearthUsed < hearthRest) return false;
  book.hearthUsed = book.clock;
  book.add(`home-${book.leg.key}`, "travel", `Use your hearthstone: it takes you straight back to ${town}.`, who, {
    locations: [book.spot(sentence(town), to, "Destination")],
  });
  return true;
}

function fly(book, { flight, from, to }, who) {
  const [here, there] = isSame(flight[0].spot, from) ? flight : [flight[1], flight[0]];
  const town = townAt(there.spot);
  const animals = here.title.startsWith("Bat") ? "bats" : "wind riders";
  const text = pick(there.id + book.steps.length, [
    `Fly to ${town}.`,
    `Fly to ${town}; ${here.name} has the ${animals} ready.`,
    `Talk to ${here.name} and fly to ${town}.`,
  ]);
  book.add(
    `fly-${book.leg.key}`,
    "travel",
    text,
    { ...who, section: to.zone },
    { locations: [book.person(there, "Destination")] },
  );
}

function sail(book, { ship, from, to }, who) {
  const [zone, x, y] = ship.ends[0];
  const [board, land] = isSame({ zone, x, y }, from) ? ship.places : [...ship.places].reverse();
  const purpose = ship.by === "zeppelin" ? "Zeppelin boarding point" : "Boarding point";
  book.add(
    `ship-${book.leg.key}`,
    "travel",
    ship.by === "zeppelin"
      ? `Take the zeppelin to ${inText(to.zone)}. It leaves from ${board}.`
      : `Take the ${ship.by} from ${board} and travel to ${land}.`,
    { ...who, section: to.zone },
    { locations: [{ name: sentence(board), zone: from.zone, purpose }] },
  );
}

// Which way to go, as one tells it to somebody who stands at `from`.
export function toward(from, to) {
  const town = townAt(to);
  if (town && (town === to.zone || to.zone === "Undercity")) return quarter(to, town);
  if (from.zone !== to.zone) return aroundTown(to);
  const way = direction(yards(from), yards(to));
  const start = townAt(from);
  return start ? `${way} of ${start}` : straight(from, to) < 350 ? `a little ${way}` : `further ${way}`;
}

// Cities are told by their quarters.
function quarter({ x, y }, city) {
  const isMiddle = Math.hypot(x - 50, y - 50) < 14;
  return `in the ${isMiddle ? "middle" : direction([0, 0], [50 - x, 50 - y])} of ${city}`;
}

function aroundTown(to) {
  const town = nearestTown(to);
  if (!town) return `in ${inText(to.zone)}`;
  return straight(town, to) > 350 ? `${direction(yards(town), yards(to))} of ${town.name}` : `close to ${town.name}`;
}

export const mastersIn = (town) => flightMasters.filter((one) => townAt(one.spot) === town);
