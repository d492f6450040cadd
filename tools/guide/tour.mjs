// Finds the visits that a leg needs for its quests, and the shortest way through them.
import { arrange } from "./arrange.mjs";
import { continues, endsIn, openParts, reach, workplace, works } from "./choice.mjs";
import { levelStart, questExperience, safeStart } from "./experience.mjs";
import { counts } from "./journey.mjs";
import { loadOf, logOf } from "./log.mjs";
import { classesOf, indices, members } from "./people.mjs";
import { hasWork, isEscort, killsExperience, quests, runsOut } from "./quests.mjs";
import { isSame, roads, townAt } from "./world.mjs";

const most = 24; // a leg is planned for at most so many kinds of players, in addition to the main one

// The visits of a leg, and which visits must come before others. `waiting` has the quests that cannot be taken yet,
// because an earlier quest stays open in this leg.
export function visitsOf(leg, journey, choice, dropped) {
  const stops = new Stops(leg, choice);
  for (const { quest, crowd, worked } of journey.open.values())
    if (crowd & leg.who && continues(leg, quest) && !dropped.has(quest.id))
      stops.finish(inside(leg, quest), crowd & leg.who, null, worked);
  const begins = [...choice.of(leg, journey, dropped)].map(([id, crowd]) =>
    stops.begin(quests.get(id), crowd),
  );
  for (const take of begins) stops.orderBehind(take, begins, journey);
  stops.openDungeon();
  return stops;
}

class Stops {
  visits = [];
  order = [];
  waiting = [];
  ends = new Map(); // quest -> the visits that turn it in, each for a part of the players

  constructor(leg, choice) {
    Object.assign(this, { leg, choice });
  }

  endsOf(id) {
    return this.ends.get(id) ?? [];
  }

  add(quest, kind, crowd, previous) {
    const visit = visitOf(this.leg, quest, kind, crowd);
    this.visits.push(visit);
    if (previous) this.order.push([previous, visit]);
    return visit;
  }

  begin(known, crowd) {
    const quest = inside(this.leg, known);
    const take = this.add(quest, "accept", crowd);
    this.finish(quest, crowd, take, new Set());
    return take;
  }

  // Adds all visits for a quest that are possible in this leg.
  finish(quest, crowd, previous, worked) {
    const { leg } = this;
    for (const part of openParts(quest, worked)) {
      if (!works(leg, part)) return;
      previous = this.add(part, "work", crowd, previous);
    }
    if (!endsIn(leg, quest) || this.choice.isLeftToOthers(quest, leg)) return;
    this.ends.set(quest.id, [...this.endsOf(quest.id), this.add(quest, "hand in", crowd, previous)]);
  }

  // A quest is taken after the quests that it needs, and after those that lead to it.
  orderBehind(take, begins, journey) {
    const { quest, crowd } = take;
    const past = (id) => this.endsOf(id).reduce((sum, end) => sum | end.crowd, journey.past(id, quest));
    const any = quest.any.reduce((sum, id) => sum | past(id), quest.any.length ? 0 : crowd);
    if (crowd & ~quest.all.reduce((sum, id) => sum & past(id), any)) this.waiting.push(quest.id);
    const ends = [...quest.any, ...quest.all, ...quest.best].flatMap((id) => this.endsOf(id));
    const leads = begins.filter((one) => quest.best.includes(one.quest.id));
    for (const one of [...ends, ...leads]) this.order.push([one, take]);
    for (const one of begins) if (quest.not.includes(one.quest.id)) this.order.push([take, one]);
  }

  // Some dungeons can only be entered after a quest.
  openDungeon() {
    const { leg } = this;
    const isBehindGate = ({ place }) => leg.path && isSame(place, leg.at);
    for (const key of this.endsOf(leg.opens))
      for (const visit of this.visits.filter(isBehindGate)) this.order.push([key, visit]);
  }
}

// If a dungeon's quest has no place on a map, it is inside, so the dungeon's gate is used.
const inside = (leg, quest) =>
  leg.path
    ? {
        ...quest,
        from: quest.from ?? leg.at,
        to: quest.to ?? leg.at,
        at: hasWork(quest) ? leg.at : null,
        sites: [],
      }
    : quest;

// One visit for a quest in a leg: the kind of task, the crowd and the place.
export function visitOf(leg, known, kind, crowd) {
  const quest = inside(leg, known);
  const places = {
    accept: quest.from,
    work: isEscort(quest) && quest.from ? quest.from : workplace(leg, quest),
    "hand in": quest.to,
  };
  return {
    quest,
    kind,
    place: places[kind],
    crowd,
    grind: 0, // the level up to which players fight before this visit; 0 if they need not
    weak: 0, // the crowd that has to do so
    levels: [], // the level of each pair of race and start
    level: 0, // the lowest of these
    shown: 0, // the level that the step shows
  };
}

export const beginOf = (leg, journey, visits) =>
  leg.from ?? journey.where[indices(leg.who)[0]] ?? visits[0]?.place;

// The time that the visits of the main route take, in seconds of walking.
export const walkOf = (visits, seconds) =>
  visits
    .filter((visit) => visit.shared)
    .reduce(([sum, last], visit) => [sum + seconds[last][visit.spot], visit.spot], [0, 0])[0];

export function tourOf(leg, journey, { visits, order }, chance, rounds) {
  if (!visits.length) return { visits, seconds: [] };
  const experience = journey.least(leg.who);
  const level = journey.level(leg.who);
  for (const visit of visits) measure(visit, leg, level + 1);
  const begin = beginOf(leg, journey, visits);
  const places = [begin];
  for (const visit of visits) {
    visit.spot = places.findIndex((place) => isSame(place, visit.place));
    if (visit.spot < 0) visit.spot = places.push(visit.place) - 1;
  }
  const way = roads(places, journey.flights.sharedBy(leg.who), level);
  const seconds = places.map((_, a) => places.map((_, b) => way.seconds(a, b)));
  const pairs = order.map(([earlier, later]) => [visits.indexOf(earlier), visits.indexOf(later)]);
  const perLevel = levelStart[Math.min(60, level + 2)] - levelStart[Math.min(59, level + 1)];
  const log = logOf(leg, journey);
  const limits = { experience, perLevel, log, rounds, chance };
  const found = arrange(visits, pairs, seconds, walkersOf(leg, visits), limits).map((i) => visits[i]);
  const together = arriveTogether(pullForward(leg, found, order, limits), order);
  return {
    visits: atOnce(leg.path ? together : besideWay(together, order, seconds, experience)),
    begin,
    seconds,
  };
}

// Notes the experience that a visit gives, and the experience that a character should have before it.
export function measure(visit, leg, level) {
  const { quest, kind } = visit;
  visit.shared = !quest.own && !quest.dungeon;
  visit.gain = 0;
  if (counts(quest) && (visit.crowd & leg.who) === leg.who)
    visit.gain =
      kind === "hand in"
        ? questExperience(quest, level)
        : kind === "work"
          ? killsExperience(quest, level)
          : 0;
  visit.least = 0;
  if (kind === "accept" && !leg.path) visit.least = safeStart(quest.min);
  else if (!quest.dungeon && (kind === "work" || !hasWork(quest)))
    visit.least = levelStart[Math.max(1, quest.level - reach)];
  visit.load = loadOf(visit);
  visit.urgent = kind === "work" ? 0.2 : 1;
}

// Marks each visit with the walkers who make it: first everyone, then the kinds of players that have different quests,
// then the players on the way to a dungeon. Returns the number of walkers.
function walkersOf(leg, visits) {
  const kinds = new Map();
  for (const pair of members(leg.who))
    for (const name of classesOf[pair.race]) {
      const makes = ({ quest, crowd }) =>
        !quest.dungeon && members(crowd).includes(pair) && (!quest.classes || quest.classes.includes(name));
      const seen = visits.map((visit) => (makes(visit) ? "1" : "0")).join("");
      kinds.set(seen, (kinds.get(seen) ?? 0) + 1);
    }
  const walkers = [...kinds]
    .sort((a, b) => b[1] - a[1])
    .slice(0, most)
    .map(([seen]) => seen);
  walkers.unshift(visits.map((visit) => (visit.shared ? "1" : "0")).join(""));
  walkers.push(visits.map((visit) => (visit.quest.own ? "0" : "1")).join(""));
  visits.forEach((visit, i) => {
    visit.seen = walkers.reduce((bits, seen, walker) => (seen[i] === "1" ? bits | (1 << walker) : bits), 0);
  });
  return walkers.length;
}

// Who stands before someone hands in and takes all that is possible there, even what could wait; and who is in a
// dungeon does all that is possible there.
function pullForward(leg, visits, order, { experience, log }) {
  for (const kind of leg.path ? ["work", "hand in", "accept"] : ["hand in", "accept"])
    for (let i = 1; i < visits.length; i++) {
      const visit = visits[i];
      if (visit.kind !== kind) continue;
      const ready = Math.max(
        kind === "accept" ? roomSince(visits, i, log) : 0,
        ...order.filter(([, later]) => later === visit).map(([earlier]) => visits.indexOf(earlier)),
      );
      let have = experience;
      for (let j = 0; j < i; j++) {
        have += visits[j].gain;
        const stands = visits[j].spot === visit.spot && (visits[j].seen & visit.seen) === visit.seen;
        if (j < ready || !stands || have < visit.least) continue;
        if (j + 1 < i) visits.splice(j + 1, 0, ...visits.splice(i, 1));
        break;
      }
    }
  return visits;
}

// The first visit from which on the log has always had room for one more quest.
function roomSince(visits, end, log) {
  let held = log.held;
  let since = 0;
  for (let i = 0; i < end; i++) {
    held += visits[i].load;
    if (held >= log.room) since = i + 1;
  }
  return since;
}

// Some tasks must follow at once after taking the quest: escorts, tasks with a timer, and tasks without a place of
// their own.
function atOnce(visits) {
  const isUrgent = ({ kind, quest }) => kind === "work" && (isEscort(quest) || runsOut(quest) || !quest.at);
  for (const work of visits.filter(isUrgent)) {
    const end = visits.indexOf(work);
    const isPulled = (visit) =>
      visit.quest.id === work.quest.id && (visit === work || visit.kind === "accept" || runsOut(visit.quest));
    const others = (some) => some.filter((visit) => !isPulled(visit));
    visits = [...others(visits.slice(0, end)), ...visits.filter(isPulled), ...others(visits.slice(end))];
  }
  return visits;
}

// Players who do a quest for a dungeon return to the main route afterwards. So the quest is done where the main route
// is closest.
function besideWay(visits, order, seconds, experience) {
  for (const visit of visits.filter(({ quest }) => quest.dungeon)) {
    const others = visits.filter((one) => one !== visit);
    const first = Math.max(
      0,
      ...order.map(([before, after]) => (after === visit ? others.indexOf(before) + 1 : 0)),
    );
    const last = Math.min(
      ...order.map(([before, after]) => (before === visit ? others.indexOf(after) : others.length)),
      others.length,
    );
    const best = { at: visits.indexOf(visit), aside: Infinity };
    let have = experience;
    let place = null;
    for (let at = 0; at <= last; at++) {
      if (place !== null && at >= first && have >= visit.least) {
        const aside = seconds[place][visit.spot] + seconds[visit.spot][place];
        if (aside < best.aside) Object.assign(best, { at, aside });
      }
      have += others[at]?.gain ?? 0;
      if (others[at]?.shared) place = others[at].spot;
    }
    visits = [...others.slice(0, best.at), visit, ...others.slice(best.at)];
  }
  return visits;
}

// If everybody is about to go to the same town or zone, the visits for a class or a dungeon there wait until then.
function arriveTogether(visits, order) {
  let next = null;
  for (let i = visits.length - 1; i >= 0; i--) {
    const visit = visits[i];
    if (visit.shared) {
      next = visit;
      continue;
    }
    const last = visits.slice(0, i).findLast((one) => one.shared);
    const isThere = (one) =>
      one.place.zone === visit.place.zone &&
      (!townAt(visit.place) || townAt(one.place) === townAt(visit.place));
    const isAhead = next && last && isThere(next) && !isThere(last);
    const end = visits.indexOf(next);
    if (!isAhead || order.some(([earlier, later]) => earlier === visit && visits.indexOf(later) <= end))
      continue;
    visits.splice(i, 1);
    visits.splice(end, 0, visit);
  }
  return visits;
}
