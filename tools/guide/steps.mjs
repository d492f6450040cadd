// Writes the steps for the planned legs.
import { lead } from "./company.mjs";
import { accept, handIn, work } from "./deeds.mjs";
import { markRounds } from "./rounds.mjs";
import { learnToRide, useTown } from "./towns.mjs";
import { inText } from "./words.mjs";
import { cities, isSame, straight, townAt } from "./world.mjs";

const write = { accept, "hand in": handIn, work };
const initials = { accept: "a", work: "o", "hand in": "t" };

// Whether the player has done another quest that counts for the game as this one, too.
const isDone = ({ excludes }, player) => excludes.some((id) => player.quests.has(id));

const whoOf = (book, { place, level, levels, shown, crowd, quests }) => ({
  section: place.zone,
  level,
  levels,
  shown,
  players: book.players(crowd, quests[0].classes).filter((one) => !isDone(quests[0], one)),
  path: quests[0].dungeon?.path,
});

export function writeLeg(book, part) {
  const start = book.steps.length;
  book.open(part.leg);
  const { leg } = part;
  const groups = gather(part.visits);
  if (leg.from) for (const one of book.players(leg.who)) one.place = leg.from;
  if (leg.intro)
    book.add(leg.intro.id, "note", leg.intro.text, {
      section: leg.from.zone,
      level: 1,
      players: book.players(leg.who),
    });
  for (const [i, group] of groups.entries()) {
    if (group.dungeon) writeDungeon(book, group.dungeon);
    else {
      writeGroup(book, group);
      const [town, next] = [group, groups[i + 1]].map((one) => one?.place && townAt(one.place));
      if (town !== next) learnToRide(book, town, { ...whoOf(book, group), path: undefined });
    }
    book.open(leg);
  }
  if (leg.goal) fightOn(book, leg.goal);
  markRounds(book, start);
}

// Players who skipped many quests are slightly below the level at the end of a leg.
function fightOn(book, level) {
  book.add(
    `reach-${level}`,
    "note",
    `Keep fighting in ${inText(book.wilds)} until you reach level ${level}.`,
    {
      section: book.wilds,
      level,
      players: book.players(book.leg.who),
    },
  );
}

function writeGroup(book, group) {
  book.begin(initials[group.kind], group.quests[0]);
  const who = whoOf(book, group);
  for (const one of who.players) for (const { id } of group.quests) one.quests.add(id);
  const way = lead(book, group.place, who);
  const weak = who.players.filter((one) => one.goal < group.grind && group.weak & (1 << one.pair));
  for (const one of weak) one.goal = group.grind;
  if (weak.length)
    book.add(
      book.onWay(`reach-${group.grind}`),
      "note",
      `Keep fighting ${aroundHere(book, group.place)} until you reach level ${group.grind}; the next quest needs it.`,
      { ...who, players: weak },
    );
  write[group.kind](book, group, who, way);
  if (group.kind === "work" && !cities.includes(group.place.zone)) book.wilds = group.place.zone;
  if (!who.path) useTown(book, townAt(group.place), who);
}

// Towns have no enemies to fight.
function aroundHere(book, place) {
  if (cities.includes(place.zone)) return `in ${inText(book.wilds)}`;
  return townAt(place) ? `outside ${townAt(place)}` : "around here";
}

// Writes the steps of a dungeon, which is not part of the main route: going there with a group, and turning in its
// quests nearby.
function writeDungeon(book, { leg, visits }) {
  book.open(leg);
  const isInside = (place) => isSame(place, leg.at);
  const everyone = { players: book.players(leg.who), path: leg.path };
  let inside = false;
  let entered = false;
  for (const group of gather(visits, true)) {
    const who = whoOf(book, group);
    const isEntry = isInside(group.place) && !inside;
    book.begin(initials[group.kind], group.quests[0]);
    const way = lead(book, group.place, isEntry ? { ...who, ...everyone } : who);
    if (!isInside(group.place)) inside = false;
    else if (!inside) {
      const name = leg.enter ?? leg.inText ?? leg.name;
      book.add(
        `${entered ? "return" : "enter"}-${leg.key}`,
        "travel",
        entered
          ? `Return to ${name}. Your new quests need a second visit.`
          : `Gather a group and travel into ${name}. It lies ${leg.where}.`,
        { ...who, ...everyone, section: leg.name },
        {
          noteLabel: "Form a group",
          ...(leg.note && !entered ? { playerNote: leg.note } : {}),
          locations: [{ name: leg.name, zone: leg.at.zone, purpose: "Destination" }],
        },
      );
      entered = inside = true;
    }
    write[group.kind](book, group, inside ? { ...who, section: leg.name } : who, way);
  }
}

// Joins neighbouring visits that are one task for the player: they are for the same person or at the same spot.
function gather(visits, isDungeon) {
  const groups = [];
  for (const visit of isDungeon ? visits : handInFirst(visits)) {
    const group = groups.at(-1);
    if (visit.dungeon) {
      groups.push(visit);
      continue;
    }
    if (group?.quests && isOne(group, visit, isDungeon)) {
      group.quests.push(visit.quest);
      continue;
    }
    const { quest, ...rest } = visit;
    groups.push({ ...rest, quests: [quest] });
  }
  // A step's id comes from its first quest, so the quests are sorted. Then the id does not depend on the tour's order.
  for (const { quests } of groups) quests?.sort((a, b) => a.id - b.id);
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
  // If the player skips a part of a quest, it cannot be turned in. Other quests must not wait for it.
  if (kind === "hand in" && [first, quest].some(({ sites }) => sites.length > 1)) return false;
  if (!isDungeon && (group.quests.length > 3 || first.isElite !== quest.isElite)) return false;
  if (kind === "work")
    return (
      Boolean(first.at && quest.at) &&
      first.rough !== "at" &&
      quest.rough !== "at" &&
      (isDungeon || (group.place.zone === place.zone && straight(group.place, place) < 90))
    );
  return (
    isSame(group.place, place) &&
    (kind === "accept" ? first.giver === quest.giver : first.ender === quest.ender)
  );
}

// In front of the same person, the player first turns in quests and then takes new ones, unless a new one is needed for
// turning in another.
function handInFirst(visits) {
  const result = [];
  for (let i = 0; i < visits.length;) {
    let end = i + 1;
    const isHere = (visit) => !visit.dungeon && visit.kind !== "work" && isSame(visit.place, visits[i].place);
    if (!visits[i].dungeon && isHere(visits[i])) while (end < visits.length && isHere(visits[end])) end++;
    const run = visits.slice(i, end);
    const isTakenHere = ({ quest }) =>
      run.some((other) => other.kind === "accept" && other.quest.id === quest.id);
    const ready = run.filter((visit) => visit.kind === "hand in" && !isTakenHere(visit));
    result.push(...ready, ...run.filter((visit) => !ready.includes(visit)));
    i = end;
  }
  return result;
}
