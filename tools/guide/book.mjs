import { audience, classesOf, pairs } from "./people.mjs";
import { coordinatesOf, isSame } from "./world.mjs";
import { keyOf, sentence } from "./words.mjs";

// A player who follows the guide, while the guide is written: where the player is, and what the player knows and owns
// at that moment.
class Traveller {
  place = null; // on the main route
  aside = null; // set while the player is away for an optional dungeon: { place, path }
  isElsewhere = false; // returned from a dungeon without a step that leads back to the main route
  town = null; // the town whose arrival steps the player has seen
  home = null; // where the hearthstone leads
  trained = 1; // the level of the last visit to the trainer
  goal = 1; // the last level that a step told the player to reach by fighting
  flights = new Set(); // the flight masters that the player knows
  visited = new Set(); // towns that the player has visited
  lessons = new Set(); // things that a character learns only once
  quests = new Set(); // the quests that the player has taken

  constructor(race, start, pair, name) {
    Object.assign(this, { race, start, pair, name });
  }
}

// The only town of the route that does not exist in older games. An empty text removes its steps there.
const newTown = "Skywatcher Plateau";
function olderWords(text, older, category, locations) {
  if (category === "travel" && locations?.[0]?.name === newTown) return { olderText: "" };
  return older === text ? {} : { olderText: older };
}

// Collects the guide's steps and keeps track of where every player is.
//
// Each step has a `who`: its players, its section, their lowest level, the level of each kind of players, the level to
// show if that is a different one, and the path if the step belongs to a dungeon.
export class Book {
  steps = [];
  readers = new Map(); // step -> its players
  names = new Set(); // of the steps
  travellers = pairs.flatMap(({ race, start }, i) =>
    classesOf[race].map((name) => new Traveller(race, start, i, name)),
  );
  clock = 0; // seconds since the start
  wilds = null; // the last zone with enemies
  hearthUsed = -3600;

  // `prefix` returns the text with which the step ids of a leg begin.
  constructor(prefix) {
    this.prefix = prefix;
  }

  open(leg) {
    this.leg = leg;
    this.prefixNow = this.prefix(leg);
  }

  players(crowd, classes = null) {
    return this.travellers.filter(
      (one) => crowd & (1 << one.pair) && (!classes || classes.includes(one.name)),
    );
  }

  // Starts the steps for one task of a quest. Their ids contain the task's first letter and the quest's number.
  begin(initial, quest) {
    this.quest = quest;
    this.deed = `${initial}${quest.id}${quest.part ? `-${keyOf(quest.part)}` : ""}`;
  }

  // The id of a step on the way to that task.
  onWay(name) {
    return `${name}-${this.deed}`;
  }

  // A step's id comes from its subject and never from its number, so that players keep their progress when the guide
  // changes. If several kinds of players do the same thing at different times, the name of the leg makes the ids
  // different.
  id(name) {
    const names = [name, `${name}-${this.leg.key}`];
    for (let count = 2; names.every((one) => this.names.has(one)); count++)
      names.push(`${names[1]}-${count}`);
    const free = names.find((one) => !this.names.has(one));
    this.names.add(free);
    return this.prefixNow + free;
  }

  add(name, category, text, who, more = {}) {
    const { section, level, shown = level, players, path } = who;
    const { conditions = [], noteLabel, ...rest } = more;
    const forWhom = audience(players);
    const limits = [...(path ? ["Optional dungeon"] : []), ...conditions];
    const older = olderWords(sentence(text), sentence(rest.olderText ?? text), category, rest.locations);
    const step = {
      id: this.id(name),
      text: sentence(text),
      section,
      chapter: this.leg.chapter,
      ...(path ? { path } : {}),
      category,
      ...(limits.length ? { conditions: limits } : {}),
      ...(noteLabel ? { noteLabel } : {}),
      ...(forWhom ? { audience: forWhom } : {}),
      ...rest,
      ...older,
      targetLevel: Math.max(1, Math.min(60, shown)),
    };
    this.steps.push(step);
    this.readers.set(step, players);
  }

  isInside(place) {
    return Boolean(this.leg.path) && isSame(place, this.leg.at);
  }

  // A place on the map. Places inside a dungeon have no coordinates.
  spot(name, place, purpose, more = {}) {
    if (this.isInside(place)) return { name, zone: this.leg.name, purpose, ...more };
    return { name, zone: place.zone, purpose, ...coordinatesOf(place), ...more };
  }

  // A place of which only the zone or the dungeon is known.
  area(name, place, purpose) {
    return { name, zone: this.spot(name, place, purpose).zone, purpose };
  }

  person(one, purpose, more = {}) {
    return this.spot(one.name, one.spot, purpose, { entityId: one.id, entityType: "npc", ...more });
  }
}
