// Where the players of a leg are while it is written down: all on one way, or sent aside for a class or a dungeon.
import { crowdOf, indices, playing } from "./people.mjs";
import { arrive, train } from "./towns.mjs";
import { travel } from "./ways.mjs";
import { straight, townAt } from "./world.mjs";

const isSameKind = (a, b) => `${a.classes} ${a.path}` === `${b.classes} ${b.path}`;

export class Company {
  aside = []; // those who were sent elsewhere, and where they are

  constructor(book, { leg, begin, begins }) {
    this.book = book;
    this.leg = leg;
    this.at = begins.map((spot) => leg.from ?? spot ?? begin); // where each kind of players is
    this.towns = this.at.map((spot) => (leg.from ? townAt(spot) : null)); // and the town that has welcomed them
  }

  // Takes the group's players to its place. Answers where they came from and whether that took a step.
  lead(group, who) {
    const [first] = indices(group.crowd);
    const town = this.towns[first];
    if (!group.shared) {
      const from = this.whereabouts(who);
      if (from) return { from, town, moved: travel(this.book, from, group.place, who) };
      return { from: this.at[first], town, moved: this.come(group.place, who) };
    }

    const from = this.at[first];
    const here = townAt(group.place);
    if (from.zone === group.place.zone) this.bringBack(group.place, who);
    const moved = this.come(group.place, { ...who, without: this.alreadyIn(here, who) });
    const newcomers = indices(group.crowd).filter((i) => here && this.towns[i] !== here);
    if (newcomers.length) arrive(this.book, here, { ...who, crowd: crowdOf(newcomers) });
    return { from, town, moved };
  }

  // Remembers where the group's players are now, and what the place is good for beside the quest.
  stay(group, who) {
    if (!group.shared) {
      for (const one of this.aside) if (isSameKind(one, who)) one.crowd &= ~who.crowd;
      this.aside.push({ ...who, place: group.place });
      return;
    }
    const here = townAt(group.place);
    for (const i of indices(group.crowd)) {
      const isFar = this.at[i].zone !== group.place.zone || straight(this.at[i], group.place) > 400;
      this.towns[i] = here ?? (isFar ? null : this.towns[i]);
      this.at[i] = group.place;
    }
    this.aside = [];
    if (!here) return;
    const present = crowdOf(indices(this.leg.who).filter((i) => this.towns[i] === here));
    if (group.kind === "hand in") train(this.book, here, { ...who, crowd: present, classes: null });
    this.book.visited.add(here, who.crowd);
  }

  // Whoever comes from another place needs another way.
  come(place, who) {
    const origins = new Map();
    for (const i of indices(who.crowd)) {
      const key = `${townAt(this.at[i]) ?? ""} ${this.at[i].zone}`;
      origins.set(key, { spot: this.at[i], crowd: (origins.get(key)?.crowd ?? 0) | (1 << i) });
    }
    let moved = false;
    for (const { spot, crowd } of origins.values()) moved = travel(this.book, spot, place, { ...who, crowd }) || moved;
    return moved;
  }

  // The one place where all of these players were sent, if there is one.
  whereabouts(who) {
    const some = this.aside.filter((one) => isSameKind(one, who) && one.crowd & who.crowd);
    const places = new Set(some.map(({ place }) => `${townAt(place)} ${place.zone}`));
    const isAll = !(who.crowd & ~some.reduce((crowd, one) => crowd | one.crowd, 0));
    return isAll && places.size === 1 ? some.at(-1).place : null;
  }

  // Leads those who were sent to another land back to everyone's way.
  bringBack(to, { level, shown }) {
    for (const { place, ...who } of this.aside)
      if (who.crowd && place.zone !== to.zone) travel(this.book, place, to, { ...who, section: to.zone, level, shown });
  }

  // Classes that were sent ahead into the town and need not be told to go there.
  alreadyIn(town, { crowd }) {
    const there = this.aside.filter((one) => town && one.classes && one.crowd && townAt(one.place) === town);
    return [...new Set(there.flatMap((one) => one.classes.filter((name) => !(playing(crowd, name) & ~one.crowd))))];
  }
}
