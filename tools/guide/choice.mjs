// Chooses the quests of each leg, and the players who do them.
import { exactLevel } from "./experience.mjs";
import { chainOf, lessons } from "./lessons.mjs";
import { Crowds } from "./people.mjs";
import { hasWork, isVague, partsOf, quests } from "./quests.mjs";
import { maps, straight } from "./world.mjs";

export const reach = 3; // a quest may be so many levels above the character
const ahead = 12; // a quest must end within so many legs
const dungeonAhead = 12; // the quests of a dungeon are taken within so many legs before it
const soon = 8; // something can wait for so many legs
const besideDungeon = 2400; // up to so many yards from a dungeon's gate, a place belongs to the dungeon
const atGate = 1200; // up to so many yards it is a short walk

const chains = lessons.map(chainOf);
const isIn = (circles, spot) =>
  circles.some(([zone, x, y, yards]) => zone === spot.zone && straight({ zone, x, y }, spot) < yards);
const leadsTo = (leg, spot) => leg.zones.includes(spot.zone) && (!leg.near || isIn(leg.near, spot));

// Whether the quest can be handed in during the leg.
export function endsIn(leg, quest) {
  return leg.path ? isBeside(leg, quest.to) : quest.to !== null && leadsTo(leg, quest.to);
}

// Where the quest's task is done. If that is not known, where it starts or ends.
export const workplace = (leg, quest) =>
  quest.at ?? (leg.zones.includes(quest.from?.zone) ? quest.from : quest.to);

// Whether the quest's task is done in this leg. Tasks for a dungeon are done in the dungeon's own leg.
export function works(leg, quest) {
  return leg.path !== undefined || (!quest.dungeon && leg.zones.includes(workplace(leg, quest)?.zone));
}

// The parts of a quest that are not done yet.
export const openParts = (quest, worked) =>
  hasWork(quest) ? partsOf(quest).filter(({ part }) => !worked.has(part)) : [];

function isBeside(dungeon, spot) {
  if (spot === null) return true; // inside the dungeon
  return (
    maps.get(spot.zone).continent === maps.get(dungeon.at.zone).continent &&
    straight(spot, dungeon.at) < besideDungeon
  );
}

// Whether the leg continues a quest that was taken in an earlier one.
export function continues(leg, quest) {
  if (leg.path) return quest.dungeon?.path === leg.path;
  return !leg.chains || leg.keep.includes(quest.id);
}

export class Choice {
  constructor(legs, banned) {
    this.legs = legs;
    this.banned = banned;
  }

  // The quests that can be taken in the leg, each with its crowd. This includes quests that follow from others of the
  // same leg.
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

  // The legs after this one, without those that are only for a class's lesson.
  next(leg, count) {
    return this.legs.filter((one) => one.index > leg.index && !one.chains).slice(0, count);
  }

  // The crowd of a quest. If it is a class quest that only leads to others, the crowd that can do one of those.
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
    // Nobody learns the same ability twice.
    for (const { ends, quests } of chains)
      if (quests.has(quest.id)) for (const id of ends) crowd &= ~journey.done.of(id);
    return crowd;
  }

  // Whether the leg finishes a quest that was taken earlier, in time for the quest `next`, which needs it.
  finishes(leg, open, next) {
    if (!open || (open.quest.dungeon && !next.dungeon)) return false;
    if (!continues(leg, open.quest) || !endsIn(leg, open.quest)) return false;
    return openParts(open.quest, open.worked).every((part) => works(leg, part));
  }

  // The players who come to all places of the quest, in this leg or soon after it.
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

  // Whether the players turn in a dungeon's quest later, in another leg that soon leads them there.
  isLeftToOthers(quest, leg) {
    if (!leg.path || !quest.to || straight(quest.to, leg.at) < atGate) return false;
    return this.canWait({ quest, kind: "hand in" }, leg);
  }

  // Whether the visit can be made in a later leg that leads to the same zone anyway.
  canWait({ quest, kind }, leg) {
    const spot = kind === "accept" ? quest.from : quest.to;
    return this.next(leg, soon).some(
      (one) => !one.path && one.zones.includes(spot.zone) && (one.who & leg.who) === leg.who,
    );
  }
}
