import { audience, Crowds } from "./people.mjs";
import { isSame } from "./world.mjs";
import { sentence } from "./words.mjs";

// Collects the steps, and remembers what the players know and own by then.
//
// Each step is for somebody: `who` holds the crowd and its classes (null for all), the section, the level (and the one
// to show, if it is another), and the path if it belongs to a dungeon.
export class Book {
  steps = [];
  names = new Map(); // how often the name of an id was used
  flights = new Crowds(); // flight masters known
  lessons = new Crowds(); // what one learns once in a life
  visited = new Crowds(); // towns
  homes = new Crowds(); // the crowd whose hearthstone leads to a town
  trained = new Map(); // race, start and class -> level of the last visit to the trainer
  clock = 0; // seconds on the way
  hearthUsed = -3600;

  // `prefix` gives the beginning of the ids of a leg.
  constructor(prefix) {
    this.prefix = prefix;
  }

  open(leg) {
    this.leg = leg;
    this.prefixNow = this.prefix(leg);
  }

  // Ids come from what a step is about, not from its number: a player's progress survives a new plan.
  id(name) {
    const count = (this.names.get(name) ?? 0) + 1;
    this.names.set(name, count);
    return `${this.prefixNow}${name}${count > 1 ? `-${count}` : ""}`;
  }

  add(name, category, text, who, more = {}) {
    const { section, level, shown = level, crowd, classes = null, without = [], path = this.leg.path } = who;
    const { conditions, noteLabel, ...rest } = more;
    const readers = audience(crowd, classes, without);
    this.steps.push({
      id: this.id(name),
      text: sentence(text),
      section,
      chapter: this.leg.chapter,
      ...(path ? { path } : {}),
      category,
      ...(conditions ? { conditions } : {}),
      ...(noteLabel ? { noteLabel } : {}),
      ...(readers ? { audience: readers } : {}),
      ...rest,
      targetLevel: Math.max(1, Math.min(60, shown)),
    });
  }

  // A place on the map; inside a dungeon there is no map to point at.
  spot(name, place, purpose, more = {}) {
    if (this.leg.path && isSame(place, this.leg.at)) return { name, zone: this.leg.name, purpose, ...more };
    return { name, zone: place.zone, purpose, coordinates: [place.x, place.y], ...more };
  }

  person(one, purpose, more = {}) {
    return this.spot(one.name, one.spot, purpose, { entityId: one.id, entityType: "npc", ...more });
  }
}
