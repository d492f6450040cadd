// Which quests a leg takes, and for whom.
import { exactLevel } from "./experience.mjs";
import { chainOf, lessons } from "./lessons.mjs";
import { Crowds } from "./people.mjs";
import { hasWork, isVague, partsOf, quests } from "./quests.mjs";
import { maps, straight } from "./world.mjs";

export const reach = 3; // levels above the character that a quest may have
const ahead = 12; // legs within which a quest must come to its end
const dungeonAhead = 12; // legs before a dungeon in which its quests are picked up
const soon = 8; // legs that something can wait
const besideDungeon = 2400; // yards to a dungeon's gate that count as being there
const atGate = 1200; // and those that are a short walk

const chains = lessons.map(chainOf);
const isIn = (circles, spot) =>
  circles.some(([zone, x, y, yards]) => zone === spot.zone && straight({ zone, x, y }, spot) < yards);
const leadsTo = (leg, spot) => leg.zones.includes(spot.zone) && (!leg.near || isIn(leg.near, spot));

// Whether the quest can be handed in during the leg.
export function endsIn(leg, quest) {
  return leg.path ? isBeside(leg, quest.to) : quest.to !== null && leadsTo(leg, quest.to);
}

// Where the quest's work is done, as far as anybody knows.
export const workplace = (leg, quest) =>
  quest.at ?? (leg.zones.includes(quest.from?.zone) ? quest.from : quest.to);

// Whether the leg does the quest's work. What a dungeon needs is done in the dungeon.
export function works(leg, quest) {
  return leg.path !== undefined || (!quest.dungeon && leg.zones.includes(workplace(leg, quest)?.zone));
}

// The parts of a quest that are still to be done.
export const openParts = (quest, worked) =>
  hasWork(quest) ? partsOf(quest).filter(({ part }) => !worked.has(part)) : [];

function isBeside(dungeon, spot) {
  if (spot === null) return true; // inside
  return (
    maps.get(spot.zone).continent === maps.get(dungeon.at.zone).continent &&
    straight(spot, dungeon.at) < besideDungeon
  );
}

// Whether the leg goes on with a quest that was taken before.
export function continues(leg, quest) {
  if (leg.path) return quest.dungeon?.path === leg.path;
  return !leg.chains || leg.keep.includes(quest.id);
}

export class Choice {
  constructor(legs, banned) {
    this.legs = legs;
    this.banned = banned;
  }

  // The quests that the leg can take, each with its crowd; those that follow from others of the leg among them.
  of(leg, journey, dropped) {
    const taken = new Crowds();
    const fitting = [...quests.values()].filter(
      (quest) => !dropped.has(quest.id) && this.suits(quest, leg, journey),
    );
    for (let before = -1; before !== taken.size;) {
      before = taken.size;
      for (const quest of fitting) {
        const crowd = this.takers(quest, leg, journey, taken);
        if (crowd) taken.add(quest.id, crowd);
      }
    }
    return taken;
  }

  suits(quest, leg, journey) {
    if (this.banned.has(quest.id)) return false;
    const level = exactLevel(journey.least(leg.who));
    if (leg.path) return continues(leg, quest) && quest.min <= level + 1 && isBeside(leg, quest.from);
    if (!quest.from || !leadsTo(leg, quest.from) || !continues(leg, quest)) return false;
    if (leg.chains) return quest.to !== null && quest.min <= level + 0.2;
    if (quest.dungeon) return quest.min <= Math.max(leg.upTo, level + 1) && this.comesUp(quest.dungeon, leg);
    if (!quest.to || isVague(quest) || quest.needsStanding) return false;
    if (quest.kind && quest.kind !== "Elite") return false;
    if (leg.avoid && isIn(leg.avoid, quest.from)) return false;
    return (
      quest.min <= leg.upTo && quest.level <= leg.upTo + reach && quest.level >= level - (quest.own ? 10 : 6)
    );
  }

  comesUp(dungeon, leg) {
    return this.next(leg, dungeonAhead).some((one) => one.path === dungeon.path);
  }

  // The legs behind this one that somebody takes for more than a lesson.
  next(leg, count) {
    return this.legs.filter((one) => one.index > leg.index && !one.chains).slice(0, count);
  }

  // Whom a quest is for that merely leads to others: those who can do one of them.
  followers(quest) {
    const next = quest.next.map((id) => quests.get(id)).filter((one) => one?.best.includes(quest.id));
    return next.length && quest.own ? next.reduce((bits, one) => bits | one.crowd, 0) : quest.crowd;
  }

  takers(quest, leg, journey, taken) {
    const held = (id) => journey.open.get(id)?.crowd ?? 0;
    const past = (id) =>
      journey.past(id, quest) |
      taken.of(id) |
      (this.finishes(leg, journey.open.get(id), quest) ? held(id) : 0);
    let crowd =
      leg.who &
      quest.crowd &
      this.followers(quest) &
      this.served(quest, leg) &
      ~(journey.done.of(quest.id) | journey.extra.of(quest.id) | held(quest.id));
    if (quest.any.length) crowd &= quest.any.reduce((sum, id) => sum | past(id), 0);
    for (const id of quest.all) crowd &= past(id);
    for (const id of quest.excludes) crowd &= ~(past(id) | held(id));
    for (const id of quest.next) crowd &= ~(journey.past(id, quest) | held(id));
    // Nobody learns the same thing twice.
    for (const { ends, quests } of chains)
      if (quests.has(quest.id)) for (const id of ends) crowd &= ~journey.done.of(id);
    return crowd;
  }

  // Whether the leg brings a quest to its end that was taken before, as far as `next` may rely on it.
  finishes(leg, open, next) {
    if (!open || (open.quest.dungeon && !next.dungeon)) return false;
    if (!continues(leg, open.quest) || !endsIn(leg, open.quest)) return false;
    return openParts(open.quest, open.worked).every((part) => works(leg, part));
  }

  // Who comes by the places of the quest, in this leg or soon after it.
  served(quest, leg) {
    if (quest.dungeon) return leg.who;
    const coming = [leg, ...this.next(leg, (leg.ahead ?? ahead) - 1)].filter((one) => !one.path);
    const crowd = (fits) => coming.reduce((bits, one) => (fits(one) ? bits | one.who : bits), 0);
    const isServed = ({ at }) => (at ? crowd((one) => one.zones.includes(at.zone)) : leg.who);
    return partsOf(quest).reduce(
      (bits, part) => bits & isServed(part),
      crowd((one) => endsIn(one, quest)),
    );
  }

  // How many legs it takes until the quest can be handed in.
  legsUntilEnd(quest, leg) {
    const ends = (one) => (quest.dungeon ? one.path === quest.dungeon.path : !one.path && endsIn(one, quest));
    return this.legs.findIndex((one) => one.index > leg.index && ends(one)) - leg.index;
  }

  // Whether a dungeon leaves handing the quest in to a leg that comes by there soon.
  isLeftToOthers(quest, leg) {
    if (!leg.path || !quest.to || straight(quest.to, leg.at) < atGate) return false;
    return this.canWait({ quest, kind: "hand in" }, leg);
  }

  // Whether the visit can wait for a leg that leads there anyway.
  canWait({ quest, kind }, leg) {
    const spot = kind === "accept" ? quest.from : quest.to;
    return this.next(leg, soon).some(
      (one) => !one.path && one.zones.includes(spot.zone) && (one.who & leg.who) === leg.who,
    );
  }
}
