// What kills whoever walks alone: elites in the open, and lands whose creatures are far above one's level.
import { killExperience } from "./experience.mjs";
import { readTable } from "./tables.mjs";
import { straight, yards } from "./world.mjs";

// The levels of the creatures that attack in each land: the lowest, the middle and the highest. New lands are missing.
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
const above = 5; // levels at which most fights are lost

// The lands of a way that are too wild for a level, as [land, lowest, highest].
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

// What is far below somebody hardly notices them.
const isDanger = (elite, level) => killExperience(elite.level, level) > 0;

// The elites within so many yards of a place, one by one.
export const elitesAround = (place, distance, level) =>
  elites.filter(
    (one) => one.spot.zone === place.zone && isDanger(one, level) && straight(one.spot, place) < distance,
  );

// Those beside the straight way between two places of a land.
export function elitesBetween(from, to, distance, level) {
  if (from.zone !== to.zone) return [];
  const [[ax, ay], [bx, by]] = [yards(from), yards(to)];
  const length = (bx - ax) ** 2 + (by - ay) ** 2 || 1;
  const isBeside = ({ spot }) => {
    const [x, y] = yards(spot);
    const part = Math.max(0, Math.min(1, ((x - ax) * (bx - ax) + (y - ay) * (by - ay)) / length));
    return Math.hypot(x - ax - part * (bx - ax), y - ay - part * (by - ay)) < distance;
  };
  return elites.filter((one) => one.spot.zone === from.zone && isDanger(one, level) && isBeside(one));
}

const crowd = 3; // so many close by cannot be fought one after the other
const close = 30; // yards

// Whether a place lies in the midst of elites.
export const isAmidElites = (place, level) => elitesAround(place, close, level).length >= crowd;
