// Warnings for players who are alone: of elites, and of zones that are too dangerous for them.
import {
  elitesAround,
  elitesBetween,
  rivalIn,
  rivalNear,
  strongholdsBetween,
  wildLands,
} from "./dangers.mjs";
import { spotIn } from "./needs.mjs";
import { direction, inText, isKind, list, pick } from "./words.mjs";
import { placeOf, townAt, yards } from "./world.mjs";

// The distance in yards within which the guide warns of elites.
const aroundWork = 80; // the player walks around there
const aroundPeople = 50;
const besideWay = 40;

const many = 4; // an elite that stands at so many places is not a single one that walks around

// Writes texts such as "Elites of level 16 to 17 wait here: Deviate Slayer, Deviate Lurker and others." The most
// frequent ones come first. Each elite is { name, level } and perhaps { top }; `deed` is the verb of the sentence.
function tellElites(elites, [deed, where]) {
  const counts = new Map();
  for (const { name } of elites) counts.set(name, (counts.get(name) ?? 0) + 1);
  const names = [...counts].sort(([, a], [, b]) => b - a).map(([name]) => name);
  const some = names.length > 3 ? [...names.slice(0, 2), "others"] : names;
  const all = elites.flatMap(({ level, top = level }) => [level, top]);
  const levels = levelsOf(Math.min(...all), Math.max(...all));
  const isOne = names.length === 1 && (elites.length < many || !isKind(names[0]));
  const words = isOne ? `An elite of ${levels} ${deed}s` : `Elites of ${levels} ${deed}`;
  return `${words} ${where}: ${list(some)}.`;
}
const levelsOf = (low, high) => `level ${low === high ? low : `${low} to ${high}`}`;

const advices = [
  "Bring a friend, or leave it out.",
  "With two of you it goes well; alone, skip it.",
  "Too hard alone: ask around for company, or walk on without it.",
];

// The elites that a quest asks for.
const preyOf = ({ needs }) => needs.map(({ sources }) => sources[0]).filter((one) => one?.isElite);

// The warning for a place where players do quests, also for the way there. Nothing if no elite is near.
export function warnOfWork({ quests, place }, from, level) {
  const spots = quests.flatMap(({ needs }) => needs.map((need) => spotIn(need, place.zone)));
  const isVisit = quests.every(({ needs }) => needs.every(({ deed }) => deed === "talk"));
  const distance = isVisit ? aroundPeople : aroundWork;
  const around = [place, ...spots.filter(Boolean)].flatMap((spot) => elitesAround(spot, distance, level));
  const elites = [...new Set([...quests.flatMap(preyOf), ...around])];
  const way = onTheWay(from, place, level, elites);
  if (!quests.some(({ isElite }) => isElite))
    return [elites.length && `${tellElites(elites, ["walk", "around here"])} Alone, keep away.`, way];
  const [{ id, own }] = quests;
  return [
    elites.length ? tellElites(elites, ["wait", "here"]) : "The enemies here are elite.",
    own ? "Bring a friend." : pick(id, advices),
    way,
  ];
}

// Warns players who visit somebody of the elites around. Towns are left out, because guards protect them.
export function warnOfVisit(place, from, level) {
  const elites = townAt(place) ? [] : elitesAround(place, aroundPeople, level);
  return [
    elites.length && `${tellElites(elites, ["stand", "close by"])} Alone, keep away.`,
    onTheWay(from, place, level, elites),
  ];
}

// The player may visit this person alone, before the group for the dungeon has met.
export function warnOfErrand(place, level) {
  const elites = townAt(place) ? [] : elitesAround(place, aroundPeople, level);
  return elites.length && `${tellElites(elites, ["stand", "close by"])} Go there with your group.`;
}

// Adds warnings of the Alliance's flight masters: wherever one can see the player, and once when the player first comes
// to their town.
export function markRivals(steps) {
  for (const step of steps) {
    const spots = (step.locations ?? []).map(placeOf).filter(Boolean);
    const isNew = step.noteLabel === "Flight Path";
    const find = (spot) => (isNew && rivalIn(townAt(spot))) || rivalNear(spot, step.targetLevel);
    const place = spots.find(find);
    if (!place) continue;
    const { name, level, spot } = find(place);
    const where = `${direction(yards(place), yards(spot))} of here${isNew ? ", the Alliance's flight master" : ""}`;
    const warning = `Keep away from ${name} ${where}: an elite of level ${level}.`;
    step.playerNote = step.playerNote ? `${step.playerNote} ${warning}` : warning;
  }
}

// The creatures on the way through the given places.
export function warnOfWay(places, level) {
  const lands = wildLands(
    places.slice(1).map(({ zone }) => zone),
    level,
  ).map(([land, low, high]) => `in ${inText(land)} are ${levelsOf(low, high)}`);
  return [
    lands.length && `Enemies ${list(lands)}: stay on the road, and stop for nothing.`,
    tellOfWay(places.slice(1).flatMap((to, i) => elitesBetween(places[i], to, besideWay, level))),
    tellOfGuards(places.slice(1).flatMap((to, i) => strongholdsBetween(places[i], to))),
  ];
}

function onTheWay(from, to, level, told) {
  const elites = from.flatMap((start) => elitesBetween(start, to, besideWay, level));
  return [
    tellOfWay(elites.filter((one) => !told.some(({ name }) => name === one.name))),
    tellOfGuards([to, ...from].flatMap((start) => strongholdsBetween(start, to))),
  ]
    .filter(Boolean)
    .join(" ");
}
const tellOfGuards = (towns) =>
  towns.length && `Keep clear of ${list([...new Set(towns)])}: the Alliance's guards there attack you.`;

const tellOfWay = (elites) =>
  elites.length && `${tellElites([...new Set(elites)], ["stand", "on the straight way"])} Walk around.`;
