import { audience, classesOf, pairs } from "./people.mjs";
import { isSame } from "./world.mjs";
import { sentence } from "./words.mjs";

// One of those who follow the guide: where they stand while it is written, and what they know and own by then.
class Traveller {
  place = null; // on everyone's way
  aside = null; // where an optional dungeon has led them from there: { place, path }
  isElsewhere = false; // comes from a dungeon, but goes on with the same words as the others
  town = null; // the town that has welcomed them
  home = null; // the town of their hearthstone
  trained = 1; // the level of the last visit to the trainer
  flights = new Set(); // flight masters known
  visited = new Set(); // towns
  lessons = new Set(); // what one learns once in a life

  constructor(race, start, pair, name) {
    Object.assign(this, { race, start, pair, name });
  }
}

// Collects the steps, and remembers how far everybody is by then.
//
// Each step is for somebody: `who` holds the players, the section, their lowest level, that of each kind of players, the
// one to show if it is another, and the path if the step belongs to a dungeon.
export class Book {
  steps = [];
  readers = new Map(); // step -> its players
  names = new Map(); // how often the name of an id was used
  travellers = pairs.flatMap(({ race, start }, i) =>
    classesOf[race].map((name) => new Traveller(race, start, i, name)),
  );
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

  players(crowd, classes = null) {
    return this.travellers.filter(
      (one) => crowd & (1 << one.pair) && (!classes || classes.includes(one.name)),
    );
  }

  // Ids come from what a step is about, not from its number: a player's progress survives a new plan.
  id(name) {
    const count = (this.names.get(name) ?? 0) + 1;
    this.names.set(name, count);
    return `${this.prefixNow}${name}${count > 1 ? `-${count}` : ""}`;
  }

  add(name, category, text, who, more = {}) {
    const { section, level, shown = level, players, path } = who;
    const { conditions = [], noteLabel, ...rest } = more;
    const forWhom = audience(players);
    const limits = [...(path ? ["Optional dungeon"] : []), ...conditions];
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
      targetLevel: Math.max(1, Math.min(60, shown)),
    };
    this.steps.push(step);
    this.readers.set(step, players);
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
