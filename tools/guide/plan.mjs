// Turns the itinerary into visits in order: which quests each leg takes, and the tour that does them.
import { arrange, randomNumbers } from "./arrange.mjs";
import { exactLevel, killExperience, levelAt, levelStart, questExperience } from "./experience.mjs";
import { classesOf, members, pairs } from "./people.mjs";
import { fightEvery, hasWork, isVague, kills, quests } from "./quests.mjs";
import { cities, flightMasters, maps, roads, straight, townAt } from "./world.mjs";

const reach = 3;  // levels above the character that a quest may have
// Elite quests are extra for most of the way; late, where company is easy to find, the route counts on them.
const counts = (quest) => !quest.own && !quest.dungeon && (quest.kind !== "Elite" || quest.level >= 46);
const least = (bits, values) => Math.min(...pairs.map((_, i) => (bits & (1 << i) ? values[i] : Infinity)));

export class Journey {
  experience = pairs.map(() => 0);
  done = new Map();   // quest id -> crowd that has handed it in
  extra = new Map();  // the same for dungeons, which nothing else may rely on
  open = new Map();   // quest id -> {quest, crowd, worked}
  where = pairs.map(() => null);
  flights = new Map(flightMasters.map((one) => [one.id, 0]));
  random = randomNumbers(60);

  constructor(legs, banned = new Set()) {
    this.legs = legs;
    this.banned = banned;
  }

  // Which part of the crowd may take the quest in this leg, given what the leg itself takes.
  takers(quest, leg, taken) {
    const past = (id) => (this.done.get(id) ?? 0) | (taken.get(id) ?? 0) | (quest.dungeon ? this.extra.get(id) ?? 0 : 0);
    let bits = leg.who & quest.crowd & this.brings(quest, leg) & ~((this.done.get(quest.id) ?? 0) | (this.extra.get(quest.id) ?? 0)) & ~(this.open.get(quest.id)?.crowd ?? 0);
    if (quest.any.length) bits &= quest.any.reduce((sum, id) => sum | past(id), 0);
    for (const id of quest.all) bits &= past(id);
    for (const id of quest.excludes) bits &= ~past(id) & ~(this.open.get(id)?.crowd ?? 0);
    return bits;
  }

  suits(quest, leg) {
    const now = levelAt(least(leg.who, this.experience));
    if (this.banned.has(quest.id)) return false;
    if (leg.path) return quest.dungeon?.path === leg.path && quest.min <= now + 1 && close(leg, quest.from);
    if (quest.dungeon) {
      if (leg.errand) return false;
      const at = this.legs.indexOf(leg), there = this.legs.findIndex((one) => one.path === quest.dungeon.path);
      return there > at && there < at + 9 && quest.from !== null && leg.zones.includes(quest.from.zone) && (!leg.near || near(leg.near, quest.from)) && quest.min <= now + 1;
    }
    if (this.banned.has(quest.id) || !quest.from || !quest.to || isVague(quest)) return false;
    if (!leg.zones.includes(quest.from.zone) || (leg.near && !near(leg.near, quest.from))) return false;
    if (quest.kind && !(quest.kind === "Elite" && leg.elite !== false)) return false;
    const level = exactLevel(least(leg.who, this.experience));
    if (quest.min > leg.upTo || quest.level > leg.upTo + reach) return false;
    if (quest.level < level - (quest.own ? 10 : 6)) return false;
    if (leg.skip?.includes(quest.id) || (leg.avoid && near(leg.avoid, quest.from))) return false;
    if (leg.errand && !isFor(quest, leg.errand)) return false;
    return true;
  }

  // Who comes by the places of a quest, in this leg or soon after it.
  brings(quest, leg) {
    if (quest.dungeon) return leg.who;
    const at = this.legs.indexOf(leg), soon = this.legs.slice(at, at + (leg.ahead ?? 12));
    const to = soon.reduce((bits, one) => (ends(one, quest) ? bits | one.who : bits), 0);
    const work = quest.at ? soon.reduce((bits, one) => (one.zones.includes(quest.at.zone) ? bits | one.who : bits), 0) : to;
    return to & work;
  }

  choose(leg) {
    const taken = new Map();
    for (let more = true; more;) {
      more = false;
      for (const quest of quests.values()) {
        if (!this.suits(quest, leg)) continue;
        const bits = this.takers(quest, leg, taken);
        if (bits & ~(taken.get(quest.id) ?? 0)) taken.set(quest.id, bits | (taken.get(quest.id) ?? 0)), more = true;
      }
    }
    return taken;
  }

  travel(leg) {
    let dropped = new Set();
    for (let attempt = 0; ; attempt++) {
      const tour = this.tour(leg, dropped);
      const bad = tour.misfits.filter((id) => !dropped.has(id));
      if (!bad.length && !leg.path && attempt < (leg.enough ? 8 : 4)) bad.push(...this.detours(leg, tour).filter((id) => !dropped.has(id)));
      if (!bad.length || attempt > 12) return this.finish(leg, tour);
      for (const id of bad) dropped.add(id);
    }
  }

  tour(leg, dropped) {
    const chosen = this.choose(leg);
    for (let more = true; more;) {
      more = false;
      for (const [id, bits] of chosen) {
        const quest = quests.get(id), lost = (other) => !chosen.get(other) && !((this.done.get(other) | (quest.dungeon ? this.extra.get(other) : 0)) & bits);
        if (dropped.has(id) || (quest.any.length && quest.any.every(lost)) || quest.all.some(lost)) chosen.delete(id), more = true;
      }
    }
    const visits = [], order = [];
    const add = (quest, kind, spot, bits) => visits.push({ quest, kind, place: spot, crowd: bits }) - 1;
    const handed = new Map(), accepted = new Map();
    const inside = (quest) => (leg.path ? { ...quest, from: quest.from ?? leg.at, to: quest.to ?? leg.at, at: quest.needs ? leg.at : null } : quest);
    const rest = (quest, bits, previous, worked) => {
      if (quest.dungeon && !leg.path && !worked) return;
      if (!worked && hasWork(quest)) {
        const spot = quest.at ?? (quest.from && leg.zones.includes(quest.from.zone) ? quest.from : quest.to);
        if (!leg.path && !leg.zones.includes(spot.zone)) return;
        const work = add(quest, "work", spot, bits);
        if (previous >= 0) order.push([previous, work]);
        previous = work;
      }
      if (leg.path ? !close(leg, quest.to) : !ends(leg, quest)) return;
      const end = add(quest, "hand in", quest.to, bits);
      if (previous >= 0) order.push([previous, end]);
      handed.set(quest.id, end);
    };
    for (const { quest, crowd, worked } of this.open.values())
      if (crowd & leg.who && !dropped.has(quest.id) && (!leg.errand || isFor(quest, leg.errand)) && (!leg.path || quest.dungeon?.path === leg.path)) rest(inside(quest), crowd & leg.who, -1, worked);
    for (const [id, bits] of chosen) {
      const quest = inside(quests.get(id)), take = add(quest, "accept", quest.from, bits);
      accepted.set(id, take);
      rest(quest, bits, take, false);
    }
    // What must be handed in before comes from this leg; a quest whose forerunner stays open here waits for a later leg.
    const waiting = new Set();
    for (const [id, take] of accepted) {
      const quest = quests.get(id);
      const needs = [...quest.any.filter((other) => chosen.has(other)), ...quest.all.filter((other) => !this.done.has(other) && !(quest.dungeon && this.extra.has(other)))];
      for (const other of needs)
        if (handed.has(other)) order.push([handed.get(other), take]);
        else if (!quest.any.some((one) => handed.has(one) || this.done.has(one) || (quest.dungeon && this.extra.has(one)))) waiting.add(id);
    }
    for (const [id, take] of accepted)
      for (const other of quests.get(id).best) if (handed.has(other)) order.push([handed.get(other), take]);
    if (waiting.size) return { misfits: [...waiting] };

    this.measure(leg, visits);
    const begin = leg.from ?? this.where[pairs.findIndex((_, i) => leg.who & (1 << i))] ?? visits[0]?.place;
    const spots = [begin, ...(leg.to ? [leg.to] : [])];
    const index = (spot) => {
      const found = spots.findIndex((one) => one.zone === spot.zone && one.x === spot.x && one.y === spot.y);
      return found >= 0 ? found : spots.push(spot) - 1;
    };
    for (const visit of visits) visit.spot = index(visit.place);
    const level = levelAt(least(leg.who, this.experience));
    const known = new Set([...this.flights].filter(([, bits]) => (bits & leg.who) === leg.who).map(([id]) => id));
    const way = roads(spots, known, level >= 40 ? 11 : 7);
    const seconds = spots.map((_, a) => spots.map((_, b) => way.seconds(a, b)));
    const walkers = this.walkers(leg, visits);
    const found = arrange(visits, order, seconds, walkers, {
      start: 0, end: leg.to ? 1 : -1, experience: least(leg.who, this.experience),
      perLevel: levelStart[Math.min(60, level + 2)] - levelStart[Math.min(59, level + 1)], rounds: +process.env.ROUNDS || 60000 + 2500 * visits.length, random: this.random,
    }).map((i) => visits[i]);
    this.pullForward(found, order.map(([a, b]) => [visits[a], visits[b]]), least(leg.who, this.experience));
    return { visits: found, misfits: this.misfits(leg, found, seconds), known, begin, seconds };
  }

  // Who stands before someone hands in and takes all that is possible there, even what could wait.
  pullForward(visits, order, experience) {
    const earlier = new Map(visits.map((visit) => [visit, []]));
    for (const [a, b] of order) earlier.get(b).push(a);
    for (const kind of ["hand in", "accept"]) for (let i = 1; i < visits.length; i++) {
      const visit = visits[i];
      if (visit.kind !== kind) continue;
      const ready = Math.max(-1, ...earlier.get(visit).map((one) => visits.indexOf(one)));
      let have = experience;
      for (let j = 0; j < i; j++) {
        have += visits[j].gain;
        if (j < ready || visits[j].spot !== visit.spot || have < visit.least || (visits[j].seen & visit.seen) !== visit.seen) continue;
        if (j + 1 < i) visits.splice(j + 1, 0, ...visits.splice(i, 1));
        break;
      }
    }
  }

  // Quests that cost far more time than they are worth beside the others of the leg, with all that follows from them.
  detours(leg, { visits, seconds }) {
    const main = visits.filter((visit) => visit.seen & 1);
    const time = (some) => some.reduce(([sum, last], visit) => [sum + seconds[last][visit.spot], visit.spot], [0, 0])[0];
    const work = (some) => some.reduce((sum, visit) => sum + (visit.kind === "work" ? 20 * kills(visit.quest) + 20 : 5), 0);
    const gain = (some) => some.reduce((sum, visit) => sum + visit.gain, 0);
    const final = exactLevel(least(leg.who, this.experience) + gain(main)), spare = leg.enough && final > leg.enough + 0.4;
    const all = time(main), pace = gain(main) / (all + work(main));
    const found = [];
    for (const id of new Set(main.map((visit) => visit.quest.id))) {
      const group = new Set([id]);
      for (let size = 0; size !== group.size;) {
        size = group.size;
        for (const { quest } of visits) if ([...quest.any, ...quest.all].some((one) => group.has(one))) group.add(quest.id);
      }
      const gone = main.filter((visit) => group.has(visit.quest.id)), saved = all - time(main.filter((visit) => !group.has(visit.quest.id)));
      const worth = gain(gone) / (saved + work(gone));
      if (leg.keep?.some((one) => group.has(one)) || [...group].some((one) => this.open.has(one))) continue;
      if (spare || (saved > 200 && worth < pace * (final < leg.upTo + 1 ? 0.15 : 0.4))) found.push([worth, group]);
    }
    found.sort((a, b) => a[0] - b[0]);
    const ids = new Set();
    for (const [, group] of found.slice(0, spare ? Math.ceil((final - leg.enough) * 3) : 1)) for (const id of group) ids.add(id);
    return [...ids];
  }

  measure(leg, visits) {
    const level = levelAt(least(leg.who, this.experience)) + 1;
    for (const visit of visits) {
      const { quest, kind } = visit;
      const all = counts(quest) && (visit.crowd & leg.who) === leg.who;
      visit.gain = !all ? 0 : kind === "hand in" ? questExperience(quest, level) : kind === "work" ? kills(quest) * killExperience(quest.level, level) * 0.9 : 0;
      visit.least = kind === "accept" ? levelStart[quest.min] : kind === "work" || !hasWork(quest) ? levelStart[Math.max(1, Math.min(quest.level - reach, 60))] : 0;
      if (quest.dungeon) visit.gain = visit.least = 0;
      visit.urgent = kind === "work" ? 0.2 : 1;
    }
  }

  // One walker for everyone, then one for each kind of player that sees something else; at most thirty.
  walkers(leg, visits) {
    const kinds = new Map();
    for (const { race, start } of members(leg.who)) for (const name of classesOf[race]) {
      const bit = 1 << pairs.findIndex((pair) => pair.race === race && pair.start === start);
      const sees = visits.map((visit) => (visit.crowd & bit) && !visit.quest.dungeon && (!visit.quest.classes || visit.quest.classes.includes(name)) ? "1" : "0").join("");
      kinds.set(sees, (kinds.get(sees) ?? 0) + 1);
    }
    const some = [...kinds].sort((a, b) => b[1] - a[1]).slice(0, 24).map(([sees]) => sees);
    // The last walker is bound for a dungeon.
    some.push(visits.map((visit) => (visit.quest.own ? "0" : "1")).join(""));
    visits.forEach((visit, i) => {
      visit.seen = !visit.quest.own && !visit.quest.dungeon ? 1 : 0;
      some.forEach((sees, walker) => { if (sees[i] === "1") visit.seen |= 1 << (walker + 1); });
    });
    return some.length + 1;
  }

  later({ quest, kind }, leg) {
    const at = this.legs.indexOf(leg), spot = kind === "accept" ? quest.from : quest.to;
    return this.legs.slice(at + 1, at + 8).some((one) => !one.path && !one.errand && one.zones.includes(spot.zone) && (one.who & leg.who) === leg.who);
  }

  // Quests that would ask a character for more than half a level of fighting beforehand.
  misfits(leg, visits, seconds) {
    let have = least(leg.who, this.experience);
    const bad = [];
    // What only some players do should lie on everyone's way; if a later leg comes by, it can wait.
    if (!leg.path && !leg.errand) visits.forEach((visit, i) => {
      const { quest, kind } = visit;
      if (!(quest.dungeon || quest.own) || kind === "work") return;
      const before = visits.slice(0, i).findLast((one) => one.seen & 1), after = visits.slice(i + 1).find((one) => one.seen & 1);
      const aside = before ? seconds[before.spot][visit.spot] + (after ? seconds[visit.spot][after.spot] - seconds[before.spot][after.spot] : 0) : 0;
      if (aside > 240 && (this.later(visit, leg) || (quest.dungeon && kind === "accept"))) bad.push([99, quest.id]);
    });
    for (const visit of visits) {
      if (visit.least > have) {
        const level = levelAt(have), missing = (visit.least - have) / (levelStart[level + 1] - levelStart[level]);
        if (missing > 0.5) bad.push([missing, visit.quest.id]);
        else if (!visit.quest.classes) visit.grind = levelAt(visit.least), have = visit.least;
      }
      have += visit.gain;
    }
    return bad.sort((a, b) => b[0] - a[0]).slice(0, Math.max(1, bad.length >> 1)).map(([, id]) => id);
  }

  finish(leg, { visits, known, begin }) {
    const sum = pairs.map((_, i) => this.experience[i]);
    let last = begin;
    for (const visit of visits) {
      if (visit.seen & 1 && !leg.path) {
        const fights = last.zone === visit.place.zone && !cities.includes(last.zone) ? straight(last, visit.place) / fightEvery : 0;
        pairs.forEach((_, i) => { if (leg.who & (1 << i)) this.experience[i] += fights * killExperience(levelAt(this.experience[i]), levelAt(this.experience[i])); });
        last = visit.place;
      }
      const { quest, kind, crowd } = visit;
      visit.level = levelAt(least(leg.who, this.experience));
      if (visit.grind) for (let i = 0; i < pairs.length; i++) if (leg.who & (1 << i)) this.experience[i] = Math.max(this.experience[i], levelStart[visit.grind]);
      if (visit.grind) visit.level = Math.max(visit.level, visit.grind);
      for (let i = 0; i < pairs.length; i++) {
        if (!(crowd & (1 << i)) || !counts(quest)) continue;
        const level = levelAt(this.experience[i]);
        if (kind === "hand in") this.experience[i] += questExperience(quest, level);
        if (kind === "work") this.experience[i] += kills(quest) * killExperience(quest.level, level) * 0.9;
      }
      if (kind === "accept") this.open.set(quest.id, { quest, crowd: crowd | (this.open.get(quest.id)?.crowd ?? 0), worked: false });
      if (kind === "work") this.open.get(quest.id).worked = true;
      if (kind === "hand in") {
        const past = quest.dungeon ? this.extra : this.done;
        past.set(quest.id, (past.get(quest.id) ?? 0) | crowd);
        const left = this.open.get(quest.id).crowd & ~crowd;
        if (left) this.open.get(quest.id).crowd = left; else this.open.delete(quest.id);
      }
      const town = leg.path ? null : townAt(visit.place);
      for (const master of flightMasters)
        if (town && townAt(master.spot) === town) this.flights.set(master.id, this.flights.get(master.id) | (leg.who & crowd));
    }
    const begins = [...this.where], end = leg.to ?? visits.filter((visit) => visit.seen & 1).at(-1)?.place;
    if (!leg.path) pairs.forEach((_, i) => { if (leg.who & (1 << i)) this.where[i] = end ?? this.where[i]; });
    return { leg, visits, known, begin, begins, gained: pairs.map((_, i) => this.experience[i] - sum[i]) };
  }
}

// What lies inside a dungeon or so near that one goes there before or after.
const close = (leg, spot) => spot === null || (maps.get(spot.zone).continent === maps.get(leg.at.zone).continent && straight(spot, leg.at) < 2400);

const isFor = (quest, classes) => quest.own && quest.classes.some((name) => classes.includes(name));

const ends = (leg, quest) => quest.to !== null && leg.zones.includes(quest.to.zone) && (!leg.near || near(leg.near, quest.to));

function near(areas, spot) {
  return areas.some(([zone, x, y, yards]) => zone === spot.zone && straight({ zone, x, y }, spot) < yards);
}

// Plans again without the quests that were taken and never brought to their end.
export function plan(legs) {
  const banned = new Set();
  for (;;) {
    const journey = new Journey(legs, banned);
    const parts = legs.map((leg) => journey.travel(leg));
    if (!journey.open.size) return { journey, parts };
    for (const id of journey.open.keys()) banned.add(id);
  }
}
