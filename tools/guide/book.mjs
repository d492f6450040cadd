import { audience, classesOf, pairs } from "./people.mjs";
import { isSame } from "./world.mjs";
import { keyOf, sentence } from "./words.mjs";

// One of those who follow the guide: where they stand while it is written, and what they know and own by then.
class Traveller {
  place = null; // on everyone's way
  aside = null; // where an optional dungeon has led them from there: { place, path }
  isElsewhere = false; // comes from a dungeon, but goes on with the same words as the others
  town = null; // the town that has welcomed them
  home = null; // the town of their hearthstone
  trained = 1; // the level of the last visit to the trainer
  goal = 1; // the last level to fight for
  flights = new Set(); // flight masters known
  visited = new Set(); // towns
  lessons = new Set(); // what one learns once in a life

  constructor(race, start, pair, name) {
    Object.assign(this, { race, start, pair, name });
  }
}

// The only town of the route that the older games lack. There its steps are left out, by an empty text.
const newTown = "Skywatcher Plateau";
function olderWords(text, older, category, locations) {
  if (category === "travel" && locations?.[0]?.name === newTown) return { olderText: "" };
  const words = older.replace(`Close to ${newTown}`, "Northwest of Thunder Bluff");
  return words === text ? {} : { olderText: words };
}

// Collects the steps, and remembers how far everybody is by then.
//
// Each step is for somebody: `who` holds the players, the section, their lowest level, that of each kind of players, the
// one to show if it is another, and the path if the step belongs to a dungeon.
export class Book {
  steps = [];
  readers = new Map(); // step -> its players
  names = new Set(); // of the steps
  travellers = pairs.flatMap(({ race, start }, i) =>
    classesOf[race].map((name) => new Traveller(race, start, i, name)),
  );
  clock = 0; // seconds on the way
  wilds = null; // the last land with enemies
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

  // What comes next is one of the deeds for a quest; it has the name of the deed and the quest's number.
  begin(initial, quest) {
    this.quest = quest;
    this.deed = `${initial}${quest.id}${quest.part ? `-${keyOf(quest.part)}` : ""}`;
  }

  // The name of something on the way to that deed.
  onWay(name) {
    return `${name}-${this.deed}`;
  }

  // Ids come from what a step is about and never from its number, so that the progress of players survives a new guide.
  // What happens to several kinds of players at different times is told apart by the leg.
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

  // A place on the map; inside a dungeon there is no map to point at.
  spot(name, place, purpose, more = {}) {
    if (this.isInside(place)) return { name, zone: this.leg.name, purpose, ...more };
    return { name, zone: place.zone, purpose, coordinates: [place.x, place.y], ...more };
  }

  // The same where only the zone or the dungeon is known.
  area(name, place, purpose) {
    return { name, zone: this.spot(name, place, purpose).zone, purpose };
  }

  person(one, purpose, more = {}) {
    return this.spot(one.name, one.spot, purpose, { entityId: one.id, entityType: "npc", ...more });
  }
}
