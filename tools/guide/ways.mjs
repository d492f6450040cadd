// The steps that lead from one place to the next. The companion reads where they lead from words like "travel to",
// "back to", "fly to" and "zeppelin to".
import {
  flightMasters,
  isNextTo,
  isSame,
  nearestLandmark,
  roads,
  services,
  straight,
  townAt,
  towns,
  yards,
} from "./world.mjs";
import { warnOfWay } from "./warnings.mjs";
import { direction, inText, keyOf, pick, sentence } from "./words.mjs";

const hearthRest = 3700; // seconds between two uses of the hearthstone
const besideWay = 350; // a flight master within so many yards of the way is worth the detour

// Druids have a flight of their own from Moonglade to Thunder Bluff.
const [bunthen, tal] = [11798, 2995].map((id) => services.find((one) => one.id === id));

const besideMoonglade = ["Felwood", "Winterspring"];
const enemyLands = ["Wetlands", "Loch Modan", "Duskwood"];

// Players never forget a flight path. So if the number is the same, the flight paths are the same.
const flightKeys = new WeakMap();
function keyOfFlights(flights) {
  let known = flightKeys.get(flights);
  if (known?.count !== flights.size) {
    known = { count: flights.size, key: [...flights].sort((a, b) => a - b).join() };
    flightKeys.set(flights, known);
  }
  return known.key;
}

const kept = new Map(); // ways that were already searched for
function findWay(from, to, flights, level) {
  const key = [from.zone, from.x, from.y, to.zone, to.x, to.y, level, keyOfFlights(flights)].join();
  let found = kept.get(key);
  if (!found) {
    const way = roads([from, to], flights, level);
    found = { seconds: way.seconds(0, 1), legs: way.legs(0, 1) };
    kept.set(key, found);
  }
  return found;
}

// Leads the players to the place. `whereIs` returns where each of them is. Writes a step for each part of the way that
// is more than a short walk, and returns whether there was one. Calls `stop` for players who pass a place on the way.
export function travel(book, to, who, whereIs, stop = () => {}) {
  const ways = new Map(); // groups of players who go the same way
  for (const player of who.players) {
    const parts = partsOf(player, whereIs(player), to, who.level);
    const key = parts.map((part) => `${part.key} ${part.start}`).join("; ");
    ways.set(key, { parts, players: [...(ways.get(key)?.players ?? []), player] });
  }
  const all = [...ways.values()];
  const isLong = all.some(({ parts }) => parts.length);
  // If several ways end with the same part, one step tells it to all players who take it.
  for (;;) {
    const going = all.filter(({ parts }) => parts.length);
    if (!going.length) return isLong;
    const isLater = ({ key }) => going.some(({ parts }) => parts.slice(1).some((part) => part.key === key));
    const next = (going.find(({ parts }) => !isLater(parts[0])) ?? going[0]).parts[0];
    const takers = going.filter(({ parts }) => parts[0].key === next.key);
    const players = takers.flatMap((way) => way.players);
    const isOne = new Set(takers.map(({ parts }) => parts.shift().start)).size === 1;
    next.tell(book, { ...who, players }, isOne && !players.some((one) => one.isElsewhere));
    if (!isSame(next.end, to)) stop(next.end, players);
  }
}

// Leads some players from a town to somebody outside it. Their next step starts there.
export function sendTo(book, place, who) {
  if (townAt(place) === who.players[0].town) return;
  travel(book, place, who, (one) => one.place);
  for (const one of who.players) Object.assign(one, { place, town: townAt(place), aside: null });
}

// Whether a place is so close that the player needs no directions.
export const isBeside = (player, from, to, level) => !partsOf(player, from, to, level).length;

// Whether the directions to a place are the same from both starting places. Then a player can skip going back to the
// first one.
export const goAlike = (player, from, other, to, level) =>
  keysOf(player, from, to, level) === keysOf(player, other, to, level);
const keysOf = (player, from, to, level) =>
  partsOf(player, from, to, level)
    .map((part) => part.key)
    .join("; ");

function partsOf(player, from, to, level) {
  if (!from || isSame(from, to)) return [];
  if (player.name === "druid" && from.zone !== to.zone) {
    if (to.zone === "Moonglade") return [teleport(to)];
    if (from.zone === "Moonglade" && !besideMoonglade.includes(to.zone))
      return [flight(bunthen, tal, bunthen.spot), ...partsOf(player, tal.spot, to, level)];
  }
  const { legs } = findWay(from, to, player.flights, level);
  const parts = [];
  let here = from;
  let borders = [];
  for (const leg of legs) {
    if (leg.pass) {
      borders.push(leg);
      continue;
    }
    if (borders.length && !isNextTo(here.zone, leg.from.zone)) parts.push(walk(here, leg.from, borders));
    parts.push(leg.flight ? flight(...inOrder(leg), here) : sail(leg));
    here = leg.to;
    borders = [];
  }
  const town = townAt(to);
  const isFar = () =>
    town && townAt(here) !== town && straight(here, to) > (player.visited.has(town) ? 600 : 250);
  if (here.zone !== to.zone || isFar()) parts.push(walk(here, to, borders));
  return parts;
}

const inOrder = ({ flight: [a, b], from }) => (isSame(a.spot, from) ? [a, b] : [b, a]);

// The first flight master near the player's way that the player does not know yet.
export function unknownMaster(player, from, to, level) {
  if (!from || isSame(from, to) || (player.name === "druid" && [from.zone, to.zone].includes("Moonglade")))
    return null;
  const { legs } = findWay(from, to, player.flights, level);
  const walks = [];
  let here = from;
  for (const leg of legs) {
    walks.push([here, leg.from]);
    here = leg.to;
  }
  walks.push([here, to]);
  const isNew = (one) => !player.flights.has(one.id) && ![from, to].some((end) => townAt(end) === one.town);
  for (const [a, b] of walks) {
    const near = flightMasters.find(
      (one) =>
        isNextTo(one.zone, a.zone) &&
        a.zone === b.zone &&
        isNew(one) &&
        straight(a, one.spot) + straight(one.spot, b) < straight(a, b) + besideWay,
    );
    if (near) return near;
  }
  return null;
}

// The place where the first ship on the way leaves; undefined if there is none.
export const portOnWay = (player, from, to, level) =>
  from && findWay(from, to, player.flights, level).legs.find((leg) => leg.ship)?.from;

const teleport = (to) => ({
  key: "teleport",
  end: to,
  tell: (book, who) =>
    book.add(book.onWay("moonglade"), "travel", "Cast Teleport: Moonglade.", who, {
      locations: [book.spot("Nighthaven", to, "Destination")],
    }),
});

// Uses the hearthstone if that is faster for all players, wherever they are. Returns whether it was used.
export function useHearthstone(book, to, who) {
  const town = townAt(to);
  const isAll = who.players.length === book.players(book.leg.who).length;
  const secondsOf = (one) => (one.place ? findWay(one.place, to, one.flights, who.level).seconds : 0);
  const seconds = Math.min(...who.players.map(secondsOf));
  book.clock += seconds;
  if (!town || !isAll || who.path || seconds < 150 || book.clock - book.hearthUsed < hearthRest) return false;
  if (who.players.some((one) => one.home !== town)) return false;
  book.hearthUsed = book.clock;
  book.add(
    book.onWay("home"),
    "travel",
    `Use your hearthstone: it takes you straight back to ${town}.`,
    who,
    {
      locations: [book.spot(sentence(town), to, "Destination")],
    },
  );
  return true;
}

// If the players are not in the town of the flight master, the text also names that town.
function flight(here, there, from) {
  const [start, town] = [here, there].map((one) => townAt(one.spot));
  const isHere = townAt(from) === start;
  const animals = here.title.startsWith("Bat") ? "bats" : "wind riders";
  const texts = isHere
    ? [
        `Fly to ${town}.`,
        `Fly to ${town}; ${here.name} has the ${animals} ready.`,
        `Talk to ${here.name} and fly to ${town}.`,
      ]
    : [`From ${start}, fly to ${town}.`];
  return {
    key: `fly ${there.id} ${isHere || start}`,
    start,
    end: there.spot,
    tell: (book, who, isOne) =>
      book.add(
        book.onWay(`fly-${keyOf(town)}`),
        "travel",
        isOne ? pick(there.id + book.quest.id, texts) : texts[0],
        { ...who, section: there.zone },
        { locations: [book.person(there, "Destination")] },
      ),
  };
}

function sail({ ship, from, to }) {
  const [zone, x, y] = ship.ends[0];
  const start = isSame({ zone, x, y }, from) ? 0 : 1;
  const [board, land] = [ship.places[start], ship.places[1 - start]];
  const near = ship.near?.[start] ? `, ${ship.near[start]},` : "";
  const isZeppelin = ship.by === "zeppelin";
  const text = isZeppelin
    ? `Take the zeppelin to ${inText(to.zone)}. It leaves from ${board}.`
    : `Take the ${ship.by} from ${board}${near} and travel to ${land}.`;
  const purpose = isZeppelin ? "Zeppelin boarding point" : "Boarding point";
  return {
    key: text,
    end: to,
    tell: (book, who) =>
      book.add(
        book.onWay(`ship-${keyOf(to.zone)}`),
        "travel",
        text,
        { ...who, section: to.zone },
        {
          locations: [
            { name: sentence(board), zone: from.zone, purpose, essential: true },
            book.spot(sentence(land), to, "Landing"),
          ],
        },
      ),
  };
}

// Tells how to cross the borders on the way, or where a town is on the same map.
function wordsOfWay(from, to, borders) {
  const inside = (way) => (/^Timber|^Talon/.test(way) ? way : way[0].toLowerCase() + way.slice(1));
  const ways = borders
    .map(({ pass, from: { zone }, to: beyond }, i) => {
      const way = pass[beyond.zone];
      return way && (i ? `In ${inText(zone)}, ${inside(way)}` : way);
    })
    .filter(Boolean);
  if (!borders.length && townAt(to))
    ways.push(`It lies ${direction(yards(from), yards(to))} of ${townAt(from) ?? "here"}.`);
  return ways.join(" ");
}

function textOfWalk(to, isBack, seed) {
  const town = townAt(to);
  if (!town) return `Travel into ${inText(to.zone)}.`;
  const back = [`Return to ${town}.`, `Head back to ${town}.`, `Make your way back to ${town}.`];
  return isBack ? pick(seed, back) : `Travel to ${town}.`;
}

const alliance = "The Alliance lives on the way: follow the road, but walk around its guards.";

function walk(from, to, borders) {
  const town = townAt(to);
  const words = wordsOfWay(from, to, borders);
  const isAtGates = borders.length && isNextTo(from.zone, to.zone);
  const places = [from, ...borders.flatMap((border) => [border.from, border.to]), to];
  const isHostile = places.some(({ zone }) => enemyLands.includes(zone));
  return {
    key: `walk ${town ?? to.zone} ${words}`,
    end: to,
    tell(book, who) {
      const isBack = town && who.players.every((one) => one.visited.has(town));
      const text = textOfWalk(to, isBack, to.x * 10 + book.quest.id);
      const isKnown = !words || (isBack && isAtGates);
      const name = keyOf(town ?? inText(to.zone));
      const walkers = { ...who, section: to.zone };
      const note = [isHostile && alliance, ...warnOfWay(places, who.level)].filter(Boolean).join(" ");
      book.add(book.onWay(`go-${name}`), "travel", isKnown ? text : `${text} ${words}`, walkers, {
        ...(note ? { playerNote: note } : {}),
        locations: [book.spot(sentence(town ?? to.zone), to, "Destination")],
      });
    },
  };
}

// The direction to a place for a player who stands at `from`, if that is known.
export function toward(from, to) {
  const town = townAt(to);
  if (town && (town === to.zone || to.zone === "Undercity")) return quarter(to, town);
  if (from?.zone !== to.zone) return aroundTown(to);
  const start = towns.find((one) => one.name === townAt(from));
  const way = direction(yards(start ?? from), yards(to));
  return start ? `${way} of ${start.name}` : straight(from, to) < 350 ? `a little ${way}` : `further ${way}`;
}

// Places in cities are described by the part of the city.
function quarter({ x, y }, city) {
  const isMiddle = Math.hypot(x - 50, y - 50) < 14;
  return `in the ${isMiddle ? "middle" : direction([0, 0], [50 - x, 50 - y])} of ${city}`;
}

function aroundTown(to) {
  const mark = nearestLandmark(to);
  if (!mark) return `in ${inText(to.zone)}`;
  return straight(mark, to) > 350
    ? `${direction(yards(mark), yards(to))} of ${mark.name}`
    : `close to ${mark.name}`;
}

export const mastersIn = (town) => flightMasters.filter((one) => one.town === town);
