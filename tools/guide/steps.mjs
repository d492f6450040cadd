// Writes the legs of the plan down as steps.
import { Company } from "./company.mjs";
import { accept, handIn, work } from "./deeds.mjs";
import { indices } from "./people.mjs";
import { markRounds } from "./rounds.mjs";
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

  const company = new Company(book, part);
  for (const group of groups) {
    const who = whoOf(group);
    const way = company.lead(group, who);
    if (group.grind)
      book.add(
        `reach-${group.grind}-${book.leg.key}`,
        "note",
        `Keep fighting around here until you reach level ${group.grind}; the next quest needs it.`,
        who,
      );
    write[group.kind](book, group, who, way);
    company.stay(group, who);
  }
  if (!part.leg.errand) company.bringBack(company.at[indices(part.leg.who)[0]], groups.at(-1));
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
      const name = leg.enter ?? leg.inText ?? leg.name;
      book.add(
        `enter-${leg.key}`,
        "travel",
        entered
          ? `Return to ${name}. Your new quests need a second visit.`
          : `Gather a group and travel into ${name}. It lies ${leg.where}.`,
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
