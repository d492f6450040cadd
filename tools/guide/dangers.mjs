// Dangers for a player who is alone: elites in the open, and zones whose creatures have a much higher level.
import { killExperience } from "./experience.mjs";
import { readTable } from "./tables.mjs";
import { straight, townAt, yards } from "./world.mjs";

// The levels of the creatures that attack players in each zone: the lowest, the middle and the highest. New zones are
// missing.
const creatures = {
  Durotar: [3, 8, 11],
  "Tirisfal Glades": [3, 8, 11],
  Mulgore: [3, 8, 10],
  "Loch Modan": [10, 14, 20],
  "Silverpine Forest": [10, 14, 20],
  "The Barrens": [11, 16, 23],
  "Stonetalon Mountains": [14, 20, 27],
  Ashenvale: [19, 24, 30],
  Wetlands: [20, 24, 29],
  Duskwood: [19, 25, 31],
  "Hillsbrad Foothills": [20, 25, 32],
  "Thousand Needles": [24, 28, 34],
  "Arathi Highlands": [30, 34, 39],
  Desolace: [30, 34, 39],
  "Alterac Mountains": [24, 35, 39],
  "Stranglethorn Vale": [31, 38, 44],
  "Dustwallow Marsh": [35, 39, 44],
  Badlands: [35, 39, 43],
  "Swamp of Sorrows": [35, 41, 44],
  Feralas: [40, 44, 50],
  Tanaris: [41, 46, 50],
  "The Hinterlands": [41, 46, 48],
  "Searing Gorge": [43, 47, 48],
  Azshara: [46, 51, 55],
  "Blasted Lands": [45, 52, 55],
  Felwood: [47, 52, 54],
  "Un'Goro Crater": [48, 52, 54],
  "Burning Steppes": [50, 54, 57],
  "Western Plaguelands": [50, 55, 57],
  Winterspring: [53, 56, 60],
  "Eastern Plaguelands": [53, 56, 60],
  Silithus: [54, 58, 60],
  "Deadwind Pass": [55, 59, 60],
};
const above = 5; // most fights are lost against creatures so many levels higher

// The zones on a way that are too dangerous for a level, as [zone, lowest level, highest level].
export const wildLands = (lands, level) =>
  [...new Set(lands)]
    .filter((land) => creatures[land]?.[1] >= level + above)
    .map((land) => [land, creatures[land][0], creatures[land][2]]);

const elites = readTable("elites.tsv").flatMap(({ zone, name, level, places }) =>
  places.split("; ").map((text) => {
    const [x, y] = text.split(",").map(Number);
    return { name, level: +level, spot: { zone, x, y } };
  }),
);

// Creatures far below the player's level hardly ever attack.
const isDanger = (elite, level) => killExperience(elite.level, level) > 0;

// All elites within this distance of a place, in yards.
export const elitesAround = (place, distance, level) =>
  elites.filter(
    (one) => one.spot.zone === place.zone && isDanger(one, level) && straight(one.spot, place) < distance,
  );

// The distance in yards from a spot to the straight line between two places of the same zone.
function besideWay(spot, from, to) {
  const [[x, y], [ax, ay], [bx, by]] = [spot, from, to].map(yards);
  const length = (bx - ax) ** 2 + (by - ay) ** 2 || 1;
  const part = Math.max(0, Math.min(1, ((x - ax) * (bx - ax) + (y - ay) * (by - ay)) / length));
  return Math.hypot(x - ax - part * (bx - ax), y - ay - part * (by - ay));
}
const isOnWay = ({ spot }, from, to, distance) =>
  from.zone === to.zone && spot.zone === to.zone && besideWay(spot, from, to) < distance;

// Caves with elites. Players who only walk past a cave do not meet them.
const caves = [
  { name: "Wailing Caverns", zone: "The Barrens", x: 47.5, y: 33.8, reach: 260 },
  { name: "Maraudon", zone: "Desolace", x: 31.5, y: 61, reach: 290 },
];
const isInCave = ({ spot }) => caves.some((one) => one.zone === spot.zone && straight(one, spot) < one.reach);

// The elites beside the straight line between two places.
export const elitesBetween = (from, to, distance, level) =>
  elites.filter((one) => isOnWay(one, from, to, distance) && isDanger(one, level) && !isInCave(one));

// Towns of the Alliance in zones that both factions use. Their guards have a much higher level than most players who
// come by.
const strongholds = [
  ["Stonetalon Peak", "Stonetalon Mountains", 36.5, 8],
  ["Astranaar", "Ashenvale", 36, 50],
  ["Silverwind Refuge", "Ashenvale", 49.8, 67],
  ["Maestra's Post", "Ashenvale", 26.4, 38.6],
  ["Nijel's Point", "Desolace", 66, 9],
  ["Theramore", "Dustwallow Marsh", 67, 50],
  ["Southshore", "Hillsbrad Foothills", 50, 57],
  ["Refuge Pointe", "Arathi Highlands", 46, 46.5],
  ["the Rebel Camp", "Stranglethorn Vale", 38, 3.3],
  ["Thalanaar", "Feralas", 89.5, 46],
  ["Feathermoon Stronghold", "Feralas", 31, 43.5],
  ["Aerie Peak", "The Hinterlands", 14, 50],
  ["Talrendis Point", "Azshara", 12, 77.5],
  ["Nethergarde Keep", "Blasted Lands", 65.5, 20],
  ["Talonbranch Glade", "Felwood", 62, 24.5],
  ["Morgan's Vigil", "Burning Steppes", 84.5, 68.5],
  ["Chillwind Camp", "Western Plaguelands", 43, 84.5],
].map(([name, zone, x, y]) => ({ name, spot: { zone, x, y } }));
const guarded = 250; // yards

export const strongholdsBetween = (from, to) =>
  strongholds.filter((one) => isOnWay(one, from, to, guarded)).map(({ name }) => name);

// The Alliance's flight masters in towns that both factions use. They are elites and attack the Horde.
const rivals = [
  ["Gyll", "Stranglethorn Vale", 27.5, 77.8],
  ["Bera Stonehammer", "Tanaris", 51, 29.3],
  ["Lanie Reed", "Searing Gorge", 37.9, 30.9],
  ["Maethrya", "Winterspring", 62.3, 36.6],
  ["Cloud Skydancer", "Silithus", 50.6, 34.5],
  ["Khaelyn Steelwing", "Eastern Plaguelands", 81.6, 59.3],
].map(([name, zone, x, y]) => ({ name, level: 55, spot: { zone, x, y } }));

// The distance in yards at which they notice a player. Some yards are added, since the maps are not exact.
const sight = (rival, level) => 20 + rival.level - level + 5;

export const rivalIn = (town) => rivals.find(({ spot }) => townAt(spot) === town);
export const rivalNear = (place, level) =>
  rivals.find((one) => one.spot.zone === place.zone && straight(one.spot, place) < sight(one, level));

const crowd = 3; // so many elites close together cannot be fought one by one
const close = 30; // yards

// Whether a place is surrounded by elites.
export const isAmidElites = (place, level) => elitesAround(place, close, level).length >= crowd;
