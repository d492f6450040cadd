// The places of the world, and how long the way between them takes. Places are percentages of the classic maps; for
// distances, they are converted to yards on their continent. The size of the maps is only roughly known. That is enough
// to compare two ways, and no step shows a number that comes from there.
import { readFileSync } from "node:fs";

import { passes } from "./passes.mjs";
import { readTable } from "./tables.mjs";

// left edge, top edge and width of each map in yards, and the level of its first quests; the height is two thirds of
// the width
const kalimdor = {
  Durotar: [-1962, 1808, 5287, 1],
  Mulgore: [2048, -273, 5137, 1],
  "The Barrens": [2623, 1612, 10133, 10],
  Orgrimmar: [-3680, 2274, 1402, 1],
  "Thunder Bluff": [517, -850, 1044, 1],
  "Stonetalon Mountains": [3246, 2917, 4883, 15],
  Ashenvale: [1700, 4673, 5767, 18],
  "Thousand Needles": [-433, -3967, 4400, 25],
  Desolace: [4233, 452, 4496, 30],
  "Dustwallow Marsh": [-975, -2033, 5250, 35],
  Tanaris: [-219, -5875, 6900, 40],
  Feralas: [5442, -2367, 6950, 40],
  "Un'Goro Crater": [533, -5967, 3700, 48],
  Silithus: [2537, -5958, 3483, 55],
  Azshara: [-3277, 5342, 5071, 45],
  Felwood: [1642, 7133, 5750, 48],
  Winterspring: [-317, 8533, 7100, 53],
  Moonglade: [-1381, 8492, 2308, 1],
};
const easternKingdoms = {
  "Tirisfal Glades": [3033, 3837, 4519, 1],
  Undercity: [873, 1878, 959, 1],
  "Silverpine Forest": [3450, 1667, 4200, 10],
  "Hillsbrad Foothills": [1067, 400, 3200, 20],
  "Alterac Mountains": [783, 1500, 2800, 30],
  "Arathi Highlands": [-867, -133, 3600, 30],
  "The Hinterlands": [-1575, 1467, 3850, 40],
  "Western Plaguelands": [417, 3367, 4300, 51],
  "Eastern Plaguelands": [-2185, 3800, 3871, 53],
  Wetlands: [-389, -2148, 4135, 20],
  "Loch Modan": [-1994, -4487, 2758, 10],
  Badlands: [-2079, -5890, 2487, 35],
  "Searing Gorge": [-323, -6100, 2231, 43],
  "Burning Steppes": [-267, -7031, 2929, 50],
  "Stranglethorn Vale": [2221, -11169, 6381, 30],
  Duskwood: [833, -9717, 2700, 18],
  "Deadwind Pass": [-833, -9866, 2500, 55],
  "Swamp of Sorrows": [-2223, -9621, 2294, 35],
  "Blasted Lands": [-1242, -10567, 3350, 45],
};
const zephras = { "Zephras Isle": [0, 0, 4000, 1] };

export const maps = new Map();
for (const [continent, zones] of Object.entries({ kalimdor, easternKingdoms, zephras }))
  for (const [zone, [left, top, width, level]] of Object.entries(zones))
    maps.set(zone, { continent, left, top, width, level });

// WoW Forever drew these maps anew, with more land around. The same spot has other percentages there: the first number
// plus the second one times the classic percentage.
const redrawn = JSON.parse(
  readFileSync(new URL("../../data/guide/redrawn_maps.json", import.meta.url), "utf8"),
);
// Where WoW Forever has what stands at a place of the classic game. Since Dalaran is a city again, the Lordamere
// Internment Camp lies further south.
const moved = {
  "Alterac Mountains 19.9 86": [16.3, 89.3], // Kegan Darkmar's house
  "Alterac Mountains 17.8 81.4": [18, 90],
};
const tenths = (percents) => percents.map((percent) => Math.round(percent * 10) / 10);

// The coordinates of a place in WoW Forever and, where they are others, in the older games.
export function coordinatesOf({ zone, x, y }) {
  const elsewhere = moved[`${zone} ${x} ${y}`];
  if (elsewhere) return { coordinates: elsewhere, olderCoordinates: [x, y] };
  const map = redrawn[zone];
  if (!map) return { coordinates: [x, y] };
  const coordinates = tenths([map.x[0] + map.x[1] * x, map.y[0] + map.y[1] * y]);
  return { coordinates, olderCoordinates: tenths([x, y]) };
}

// The place that has these coordinates in WoW Forever. Null if there is no map of it.
export function placeOf({ zone, coordinates: [x, y] = [] }) {
  if (x === undefined || !maps.has(zone)) return null;
  const map = redrawn[zone];
  return map ? { zone, x: (x - map.x[0]) / map.x[1], y: (y - map.y[0]) / map.y[1] } : { zone, x, y };
}

// The zone outside each city's gates.
export const outside = { Orgrimmar: "Durotar", "Thunder Bluff": "Mulgore", Undercity: "Tirisfal Glades" };
export const isNextTo = (a, b) => a === b || outside[a] === b || outside[b] === a;

// Zeppelins and ships: both ends, and how a player finds the place to board.
export const ships = [
  {
    by: "zeppelin",
    ends: [
      ["Durotar", 50.9, 13.9],
      ["Tirisfal Glades", 60.7, 58.8],
    ],
    places: ["the tower outside Orgrimmar", "the tower between Brill and the Undercity"],
  },
  {
    by: "zeppelin",
    ends: [
      ["Durotar", 50.6, 12.6],
      ["Stranglethorn Vale", 31.5, 29.8],
    ],
    places: ["the tower outside Orgrimmar", "Grom'gol Base Camp"],
  },
  {
    by: "zeppelin",
    ends: [
      ["Tirisfal Glades", 61.9, 59.1],
      ["Stranglethorn Vale", 31.6, 29.2],
    ],
    places: ["the tower between Brill and the Undercity", "Grom'gol Base Camp"],
  },
  {
    by: "boat",
    ends: [
      ["The Barrens", 63.7, 38.6],
      ["Stranglethorn Vale", 25.9, 73.1],
    ],
    places: ["Ratchet", "Booty Bay"],
  },
  {
    by: "skycutter",
    ends: [
      ["Zephras Isle", 59, 79.5],
      ["Mulgore", 31.61, 11.2],
    ],
    places: ["Valanaar", "Skywatcher Plateau"],
    near: [null, "northwest of Thunder Bluff"],
  },
];

export const place = (zone, x, y) => (zone && x !== "" && maps.has(zone) ? { zone, x: +x, y: +y } : null);

export function yards({ zone, x, y }) {
  const { left, top, width } = maps.get(zone);
  return [left - (x / 100) * width, top - (y / 100) * width * (2 / 3)];
}

export const isSame = (a, b) => a.zone === b.zone && a.x === b.x && a.y === b.y;

export function straight(a, b) {
  const [ax, ay] = yards(a);
  const [bx, by] = yards(b);
  return Math.hypot(ax - bx, ay - by);
}

// The towns and villages that directions mention.
export const towns = [
  ["Camp Narache", "Mulgore", 44.5, 76.5],
  ["Bloodhoof Village", "Mulgore", 47.5, 59.5],
  ["Skywatcher Plateau", "Mulgore", 31.1, 10.6],
  ["the Den", "Durotar", 42.5, 68.8],
  ["Sen'jin Village", "Durotar", 55.9, 74.4],
  ["Razor Hill", "Durotar", 52, 42.5],
  ["Deathknell", "Tirisfal Glades", 31, 65.5],
  ["Brill", "Tirisfal Glades", 60.5, 52.3],
  ["Bandarion Keep", "Tirisfal Glades", 22, 45],
  ["Thendal Grove", "Zephras Isle", 42.8, 23.8],
  ["Shen'dar Village", "Zephras Isle", 44.5, 45],
  ["Valanaar", "Zephras Isle", 62, 75],
  ["the Crossroads", "The Barrens", 51.8, 30.3],
  ["Ratchet", "The Barrens", 62.6, 37.5],
  ["Camp Taurajo", "The Barrens", 44.8, 59],
  ["the Sepulcher", "Silverpine Forest", 43.8, 41.2],
  ["Tarren Mill", "Hillsbrad Foothills", 62, 19.8],
  ["Hammerfall", "Arathi Highlands", 73.8, 33.5],
  ["Sun Rock Retreat", "Stonetalon Mountains", 46.8, 61],
  ["Malaka'jin", "Stonetalon Mountains", 71.5, 94.5],
  ["Splintertree Post", "Ashenvale", 73.5, 61],
  ["Zoram'gar Outpost", "Ashenvale", 12, 34.3],
  ["Freewind Post", "Thousand Needles", 45.8, 50.8],
  ["Shadowprey Village", "Desolace", 23.5, 71],
  ["Ghost Walker Post", "Desolace", 55.8, 59],
  ["Grom'gol Base Camp", "Stranglethorn Vale", 32, 28.8],
  ["Booty Bay", "Stranglethorn Vale", 27.3, 76.5],
  ["Stonard", "Swamp of Sorrows", 46, 55.5],
  ["Kargath", "Badlands", 3.5, 46.5],
  ["Brackenwall Village", "Dustwallow Marsh", 36.3, 31.4],
  ["Camp Mojache", "Feralas", 75.3, 43.8],
  ["Gadgetzan", "Tanaris", 51.8, 27.5],
  ["Revantusk Village", "The Hinterlands", 79, 80],
  ["Bloodvenom Post", "Felwood", 34.6, 52.6],
  ["Everlook", "Winterspring", 61, 38],
  ["Marshal's Refuge", "Un'Goro Crater", 44, 8],
  ["Valormok", "Azshara", 22, 50.5],
  ["Flame Crest", "Burning Steppes", 65.5, 23],
  ["Thorium Point", "Searing Gorge", 37, 28],
  ["Cenarion Hold", "Silithus", 50, 37],
  ["Light's Hope Chapel", "Eastern Plaguelands", 81, 59.5],
  ["the Bulwark", "Tirisfal Glades", 83, 69],
  ["Nighthaven", "Moonglade", 49, 39],
].map(([name, zone, x, y]) => ({ name, zone, x, y }));
// All towns, and the gates of the cities for players who are outside.
export const landmarks = [
  ...towns,
  { name: "Orgrimmar", zone: "Durotar", x: 45.5, y: 12.2 },
  { name: "Thunder Bluff", zone: "Mulgore", x: 38, y: 27 },
];
export const cities = ["Orgrimmar", "Thunder Bluff", "Undercity"];

export function townAt(spot) {
  if (!spot) return null;
  if (cities.includes(spot.zone)) return spot.zone === "Undercity" ? "the Undercity" : spot.zone;
  const near = towns.filter((town) => town.zone === spot.zone && straight(town, spot) < 330);
  return near.sort((a, b) => straight(a, spot) - straight(b, spot))[0]?.name ?? null;
}

export const nearestLandmark = (spot) =>
  landmarks
    .filter((one) => one.zone === spot.zone)
    .sort((a, b) => straight(a, spot) - straight(b, spot))[0] ?? null;

export const services = readTable("services.tsv")
  .map((row) => ({ ...row, id: +row.id, spot: place(row.zone, row.x, row.y) }))
  .filter((one) => one.spot)
  .map((one) => ({ ...one, town: townAt(one.spot) }));
export const flightMasters = services.filter(
  (one) => one.kind === "flight master" && !/Darnassus|Thunder Bluff Flight/.test(one.title) && one.town,
);

// Seconds on foot between two stops of one map. From level 40 on, players ride. If the creatures are far above the
// player's level, the way takes longer, since it needs care.
function walk({ spot, at: [ax, ay] }, { at: [bx, by] }, level) {
  const care = 1 + Math.max(0, maps.get(spot.zone).level - level - 2) / 5;
  return ((Math.hypot(ax - bx, ay - by) * 1.15) / (level >= 40 ? 11 : 7)) * care;
}

// A network of stops. `ways` has for each stop the stops that can be reached from there, as [stop, seconds, leg].
class Network {
  constructor(level, { stops, ways } = { stops: [], ways: [] }) {
    this.level = level;
    this.stops = [...stops];
    this.ways = ways.map((some) => [...some]);
  }

  add(spot) {
    const stop = { spot, at: yards(spot) };
    const index = this.stops.push(stop) - 1;
    this.ways.push([]);
    for (let i = 0; i < index; i++)
      if (this.stops[i].spot.zone === spot.zone)
        this.join(i, index, walk(stop, this.stops[i], this.level), null);
    return index;
  }

  join(a, b, seconds, leg) {
    this.ways[a].push([b, seconds, leg]);
    this.ways[b].push([a, seconds, leg]);
  }

  // Finds the shortest time to each stop, and the stop and leg before it.
  search(from) {
    const count = this.stops.length;
    const cost = new Float64Array(count).fill(Infinity);
    const before = new Array(count);
    const done = new Uint8Array(count);
    cost[from] = 0;
    for (;;) {
      let best = -1;
      let least = Infinity;
      for (let i = 0; i < count; i++) if (cost[i] < least && !done[i]) ((best = i), (least = cost[i]));
      if (best < 0) return { cost, before };
      done[best] = 1;
      for (const [to, seconds, leg] of this.ways[best])
        if (least + seconds < cost[to]) ((cost[to] = least + seconds), (before[to] = [best, leg]));
    }
  }
}

// The networks that were already made: passes, ships, and flights between the known flight masters.
const networks = new Map();
function networkOf(knownFlights, level) {
  const masters = flightMasters.filter((one) => knownFlights.has(one.id));
  const key = [level, ...masters.map((one) => one.id)].join();
  if (networks.has(key)) return networks.get(key);

  const network = new Network(level);
  for (const [from, to, x, y, there, back] of passes) {
    const here = { zone: from, x, y };
    const [wx, wy] = yards(here);
    const map = maps.get(to);
    const beyond = {
      zone: to,
      x: ((map.left - wx) / map.width) * 100,
      y: ((map.top - wy) / ((map.width * 2) / 3)) * 100,
    };
    network.join(network.add(here), network.add(beyond), 1, { pass: { [to]: there, [from]: back } });
  }
  for (const ship of ships) {
    const [a, b] = ship.ends.map(([zone, x, y]) => network.add({ zone, x, y }));
    network.join(a, b, 200, { ship });
  }
  const ports = masters.map((one) => network.add(one.spot));
  masters.forEach((a, i) =>
    masters.forEach((b, j) => {
      if (i < j && maps.get(a.zone).continent === maps.get(b.zone).continent)
        network.join(ports[i], ports[j], 25 + (straight(a.spot, b.spot) * 1.25) / 32, { flight: [a, b] });
    }),
  );
  networks.set(key, network);
  return network;
}

// Finds the quickest way between all given spots: on foot through the passes, by flights between known flight masters,
// and by ship. `seconds` returns the time between two spots; `legs` returns the flights, ships and borders on the way.
export function roads(spots, knownFlights, level) {
  const network = new Network(level, networkOf(knownFlights, level));
  const stops = spots.map((spot) => network.add(spot));
  const found = [];
  const searchFrom = (a) => (found[a] ??= network.search(stops[a]));
  return {
    seconds: (a, b) => searchFrom(a).cost[stops[b]],
    legs(a, b) {
      const { before } = searchFrom(a);
      const legs = [];
      for (let at = stops[b]; before[at]; at = before[at][0]) {
        const [last, leg] = before[at];
        if (leg) legs.unshift({ ...leg, from: network.stops[last].spot, to: network.stops[at].spot });
      }
      return legs;
    },
  };
}
