// Writes the legs of the plan down as steps.
import { accept, handIn, work } from "./deeds.mjs";
import { members, pairs, playing } from "./people.mjs";
import { markRounds } from "./rounds.mjs";
import { arrive, train } from "./towns.mjs";
import { travel } from "./ways.mjs";
import { isSame, straight, townAt } from "./world.mjs";

const write = { accept, "hand in": handIn, work };
const whoOf = ({ place, level, shown, crowd, quests }) => ({
  section: place.zone,
  level,
  shown,
  crowd,
  classes: quests[0].classes,
  path: quests[0].dungeon?.path,
});

export function writeLeg(book, part) {
  const start = book.steps.length;
  book.open(part.leg);
  writeVisits(book, part);
  if (!part.leg.path) markRounds(book, start);
}

function writeVisits(book, part) {
  const groups = gather(part.visits, part.leg.path);
  if (!groups.length) return;
  if (part.leg.path) return writeDungeon(book, part, groups);
  if (part.leg.intro)
    book.add(part.leg.intro.id, "note", part.leg.intro.text, {
      section: part.begin.zone,
      level: 1,
      crowd: part.leg.who,
    });

  const first = groups.find((group) => group.shared) ?? groups[0];
  let at = part.begin;
  let town = part.leg.from ? townAt(at) : null;
  if (!part.leg.from && comeFrom(book, part, first)) at = first.place;
  const aside = []; // players who were sent elsewhere, and where they are
  for (const group of groups) {
    const who = whoOf(group);
    const here = townAt(group.place);
    const from = group.shared ? at : (whereabouts(aside, who) ?? at);
    if (group.shared && at.zone === group.place.zone) bringBack(book, aside, group.place, who);
    const moved = travel(
      book,
      from,
      group.place,
      group.shared ? { ...who, without: alreadyIn(here, aside, who) } : who,
    );
    if (group.shared && here && here !== town) arrive(book, here, who);
    if (group.grind)
      book.add(
        `reach-${group.grind}-${book.leg.key}`,
        "note",
        `Keep fighting around here until you reach level ${group.grind}; the next quest needs it.`,
        who,
      );
    write[group.kind](book, group, who, { from, moved, town });
    if (!group.shared) {
      sendAside(aside, who, group.place);
      continue;
    }

    if (here && group.kind === "hand in") train(book, here, { ...who, crowd: book.leg.who, classes: null });
    if (here) book.visited.add(here, who.crowd);
    aside.length = 0;
    town = here ?? (at.zone !== group.place.zone || straight(at, group.place) > 400 ? null : town);
    at = group.place;
  }
  if (!part.leg.errand) bringBack(book, aside, at, { level: groups.at(-1).level });
}

// Players come from different lands, and each needs the way here.
function comeFrom(book, part, first) {
  const origins = new Map();
  for (const [i, spot] of part.begins.entries()) {
    if (!spot || !(part.leg.who & first.crowd & (1 << i))) continue;
    const key = `${townAt(spot) ?? `${spot.x} ${spot.y}`} ${spot.zone}`;
    origins.set(key, { spot, crowd: (origins.get(key)?.crowd ?? 0) | (1 << i) });
  }
  for (const { spot, crowd } of origins.values()) travel(book, spot, first.place, { ...whoOf(first), crowd });
  return origins.size > 0;
}

const isSameKind = (a, b) => `${a.classes} ${a.path}` === `${b.classes} ${b.path}`;

// The one place where all of these players were sent, if there is one.
function whereabouts(aside, who) {
  const some = aside.filter((one) => isSameKind(one, who) && one.crowd & who.crowd);
  const isOne = some.every(
    (one) => townAt(one.place) === townAt(some[0].place) && one.place.zone === some[0].place.zone,
  );
  return isOne && !(who.crowd & ~some.reduce((bits, one) => bits | one.crowd, 0)) ? some.at(-1)?.place : null;
}

function sendAside(aside, who, place) {
  for (const one of aside) if (isSameKind(one, who)) one.crowd &= ~who.crowd;
  aside.push({ ...who, place });
}

// Leads those who were sent to another land back to everyone's way.
function bringBack(book, aside, to, { level }) {
  for (const { place, ...who } of aside)
    if (who.crowd && place.zone !== to.zone) travel(book, place, to, { ...who, section: to.zone, level });
}

// Classes that were sent ahead into the town and need not be told to go there.
function alreadyIn(town, aside, who) {
  const there = aside.filter((one) => town && one.classes && one.crowd && townAt(one.place) === town);
  return [...new Set(there.flatMap((one) => one.classes.filter((name) => !(playing(who.crowd, name) & ~one.crowd))))];
}

// A dungeon stands aside of the way: go in with friends, and bring home what is asked for nearby.
function writeDungeon(book, { leg, begin }, groups) {
  const isInside = (place) => isSame(place, leg.at);
  let from = begin;
  let entered = false;
  for (const group of groups) {
    const inside = isInside(group.place);
    const who = { ...whoOf(group), section: inside ? leg.name : group.place.zone };
    if (inside && !(entered && isInside(from))) {
      const name = leg.inText ?? leg.name;
      book.add(
        `enter-${leg.key}`,
        "travel",
        entered
          ? `Go back into ${name}: your new quests need a second visit.`
          : `Gather a group and go into ${name}. It lies ${leg.where}.`,
        { ...who, crowd: leg.who, classes: null },
        { noteLabel: "Form a group", locations: [{ name: leg.name, zone: leg.at.zone, purpose: "Destination" }] },
      );
      entered = true;
    }
    const moved = !inside && travel(book, from, group.place, who);
    write[group.kind](book, group, who, { from, moved, town: from && townAt(from) });
    from = group.place;
  }
}

// Joins neighbouring visits that are one thing to a player: the same person, or work in one spot.
function gather(visits, isDungeon) {
  const groups = [];
  for (const visit of isDungeon ? visits : handInFirst(visits)) {
    const group = groups.at(-1);
    if (group && isOne(group, visit, isDungeon)) {
      group.quests.push(visit.quest);
      continue;
    }
    const { kind, place, crowd, level, shown, grind, shared } = visit;
    groups.push({ kind, place, crowd, level, shown, grind, shared, quests: [visit.quest] });
  }
  // A step is known by its first quest, whichever order the tour had.
  for (const group of groups) group.quests.sort((a, b) => a.id - b.id);
  return groups;
}

function isOne(group, { quest, kind, place, crowd, grind }, isDungeon) {
  const [first] = group.quests;
  if (
    group.kind !== kind ||
    group.crowd !== crowd ||
    grind ||
    first.dungeon !== quest.dungeon ||
    first.classes?.join() !== quest.classes?.join()
  )
    return false;
  if (!isDungeon && (group.quests.length > 3 || (first.kind === "Elite") !== (quest.kind === "Elite"))) return false;
  if (kind === "work")
    return (
      Boolean(first.at && quest.at) &&
      (isDungeon || (group.place.zone === place.zone && straight(group.place, place) < 90))
    );
  return isSame(group.place, place) && (kind === "accept" ? first.giver === quest.giver : first.ender === quest.ender);
}

// In front of one person: first hand in, then take, unless one leads to the other.
function handInFirst(visits) {
  const result = [];
  for (let i = 0; i < visits.length;) {
    let end = i + 1;
    const isHere = (visit) => visit.kind !== "work" && isSame(visit.place, visits[i].place);
    if (isHere(visits[i])) while (end < visits.length && isHere(visits[end])) end++;
    const run = visits.slice(i, end);
    const isTakenHere = ({ quest }) => run.some((other) => other.kind === "accept" && other.quest === quest);
    const ready = run.filter((visit) => visit.kind === "hand in" && !isTakenHere(visit));
    result.push(...ready, ...run.filter((visit) => !ready.includes(visit)));
    i = end;
  }
  return result;
}
