// The steps of quests: taking them, doing them, handing them in.
import { arrivals, preparations, tips } from "./hints.mjs";
import { proofOfNeed, proofOfPart, spotIn } from "./needs.mjs";
import { audience } from "./people.mjs";
import { hasWork, isOfForever, kills } from "./quests.mjs";
import { warnOfErrand, warnOfVisit, warnOfWork } from "./warnings.mjs";
import { straight, townAt } from "./world.mjs";
import { toward } from "./ways.mjs";
import { tasksOf } from "./tasks.mjs";
import { atTown, list, listNames, person, pick, sentence, someone, the } from "./words.mjs";

const ids = ({ quests }) =>
  quests.length > 1 ? { questIds: quests.map((quest) => quest.id) } : { questId: quests[0].id };
const namesOf = (group) => listNames(group.quests.map((quest) => quest.name));
// The step's text for older games, which lack some of its quests or have other names for them.
function olderText(group, write) {
  const older = group.quests
    .filter((quest) => !isOfForever(quest.id))
    .map((quest) => ({ ...quest, name: quest.olderName ?? quest.name }));
  const isOther = older.length < group.quests.length || older.some((quest) => quest.olderName);
  return older.length && isOther ? { olderText: write({ ...group, quests: older }) } : {};
}
const isElite = (group) => group.quests.some((quest) => quest.isElite);

export function accept(book, group, who, { from, starts }) {
  const quest = group.quests[0];
  const giver = person(quest.giver);
  const note = notes(noteOfAccept(group, giver), ...dangersOfVisit(book, group.place, starts, who));
  book.add(book.deed, "accept", acceptText(book, group, giver, who, from), who, {
    ...(isElite(group) ? { conditions: ["Elite"] } : {}),
    ...ids(group),
    ...olderText(group, (older) => acceptText(book, older, giver, who, from)),
    ...(note ? { playerNote: note } : {}),
    locations: [
      quest.rough === "from"
        ? book.area(giver.name, group.place, "Pick up")
        : book.spot(giver.name, group.place, "Pick up"),
    ],
  });
}

function noteOfAccept(group, giver) {
  const [quest] = group.quests;
  if (giver.loot) return "It drops while you fight here. Never seen it? Then skip this one and go on.";
  return hasWork(quest) ? (preparations[quest.id] ?? whatToTakeAlong(group)) : tips[quest.id];
}

// Things that a dungeon's quest needs and that lie near the person who gives the quest.
function whatToTakeAlong({ quests: [{ dungeon, needs }], place }) {
  const isBeside = (need) => need.deed === "get" && need.place && straight(need.place, place) < 30;
  const things = dungeon ? needs.filter(isBeside).map(({ what }) => the(what)) : [];
  return things.length && `Take ${list(things)} along: they lie here, and you need them inside.`;
}

function acceptText(book, group, giver, who, from) {
  const { id, dungeon } = group.quests[0];
  const names = namesOf(group);
  const { name } = giver;
  if (dungeon && !book.leg.path)
    return `For ${dungeon.inText ?? dungeon.name}: accept ${names} ${giver.poster ? "from the poster" : (giver.thing ?? `from ${name}`)}.`;
  if (giver.poster) return `A bounty is posted here: accept ${names}.`;
  if (giver.loot)
    return pick(id, [
      `Loot ${the(giver.loot)} from ${someone(name)} and accept ${names}.`,
      `${sentence(someone(name))} drops ${the(giver.loot)}: use it and accept ${names}.`,
    ]);
  if (giver.thing)
    return names === name ? `Pick up ${the(name)}: it begins a quest.` : `Accept ${names} ${giver.thing}.`;
  if (follows(book, name, who) && group.quests.length === 1 && id % 3)
    return `${name} ${group.quests[0].ender === name ? "has more for you" : "sends you on"}: accept ${names}.`;
  if (from && !book.leg.path && !townAt(group.place) && straight(from, group.place) > 250) {
    const way = toward(from, group.place);
    return pick(id, [
      `${sentence(way)} you find ${name}: accept ${names}.`,
      `Look for ${name} ${way} and accept ${names}.`,
    ]);
  }
  return group.quests.length > 2
    ? `${name} has a whole list: accept ${names}.`
    : `Accept ${names} from ${name}.`;
}

// Whether the step before was for the same players to turn in a quest to the same person.
function follows(book, name, who) {
  const last = book.steps.at(-1);
  return (
    last?.category === "turn-in" &&
    last.locations[0].name === name &&
    JSON.stringify(last.audience) === JSON.stringify(audience(who.players))
  );
}

export function handIn(book, group, who, { town, moved, starts }) {
  const ender = person(group.quests[0].ender);
  const here = townAt(group.place);
  const isBack = here && here !== town && !moved && who.players.every((one) => one.visited.has(here));
  const [quest] = group.quests;
  const note = notes(arrivals[quest.id], ...dangersOfVisit(book, group.place, starts, who));
  const write = (group) =>
    `${isBack ? `Back ${atTown(here)}, turn` : "Turn"} in ${namesOf(group)} ${ender.thing ? `at ${the(ender.name)}` : `to ${ender.name}`}.`;
  book.add(book.deed, "turn-in", write(group), who, {
    ...ids(group),
    ...olderText(group, write),
    ...(note ? { playerNote: note } : {}),
    locations: [
      quest.rough === "to"
        ? book.area(ender.name, group.place, "Turn in")
        : book.spot(ender.name, group.place, "Turn in"),
    ],
  });
}

export function work(book, group, who, { from, starts }) {
  const { quests, place } = group;
  const needs = quests.map(tasksOf);
  const isKnown = !book.leg.path && quests.some((quest) => quest.at && quest.rough !== "at");
  if (!book.leg.path) book.clock += quests.reduce((sum, quest) => sum + 25 * kills(quest), 0);
  const [{ phrase, places }] = needs;
  const isTold = quests.length === 1 && phrase.length < 130;
  const way = !isKnown
    ? places.map((one) => `in ${one}`)[0]
    : from && straight(from, place) <= 120
      ? "right here"
      : toward(from, place);
  const note = noteOf(group, needs, starts, who);
  const name = quests.length > 1 ? place.zone : (places[0] ?? townAt(place) ?? place.zone);
  book.add(book.deed, "objectives", workText(book, group, needs[0], way, isTold), who, {
    ...(isElite(group) ? { conditions: ["Elite"] } : {}),
    ...ids(group),
    ...olderText(group, (older) => workText(book, older, tasksOf(older.quests[0]), way, false)),
    questObjectives: quests.map((quest, i) => ({
      quest: quest.name,
      questId: quest.id,
      action: quest.part ? "partial" : "complete",
      requirements: needs[i].lines,
      ...(quest.part ? proofOfPart(quest) : {}),
    })),
    ...(isTold ? { showQuestObjectives: false } : {}),
    ...(note ? { playerNote: note } : {}),
    ...(isKnown ? { locations: spotsOf(book, group, name) } : {}),
  });
}

const far = 400; // a place so many yards away cannot be found by just looking around

// The place of the task, and other places for it that are far away on the same map, each with what is done there.
function spotsOf(book, { quests, place }, name) {
  const spots = [{ name, place, proof: [] }];
  for (const quest of quests)
    for (const need of quest.needs) {
      const at = spotIn(need, place.zone);
      if (!at) continue;
      let spot = spots.find((one) => straight(one.place, at) < far);
      if (!spot) spots.push((spot = { name: need.sources[0]?.name ?? need.what, place: at, proof: [] }));
      spot.proof.push(proofOfNeed(quest.id, need));
    }
  return spots.map(({ name, place, proof }) => {
    const isKnown = spots.length > 1 && proof.length > 0 && !proof.includes(null);
    return book.spot(name, place, "Objective location", isKnown ? { proof } : {});
  });
}

function workText(book, group, { phrase, told }, way, isTold) {
  const names = namesOf(group);
  const { id, name } = group.quests[0];
  const title = name.replace(/[!?]$/, "");
  const count = group.quests.length;
  const start = way ? `${way}, ` : "";
  if (count > 2 && book.leg.path)
    return `Clear ${book.leg.inText ?? book.leg.name} with these ${count} quests in mind.`;
  if (count > 1) return `${start}do ${names} ${count > 2 ? "in one go" : "together"}.`;
  if (!isTold) return `${start}finish ${name}.`;
  if (!phrase) return `${way ?? "nearby"} is the spot for ${name}.`;
  if (told) return `${title}: ${way === "right here" ? "" : start}${phrase}.`;
  if (phrase.includes(title)) return `${start}${phrase}.`;
  return id % 2 && !/^[A-Z ]+:/.test(name)
    ? `${title}: ${start}${phrase}.`
    : `${start}${phrase} for ${name}.`;
}

// A tip, a warning, or the advice not to wait for luck.
function noteOf(group, needs, starts, who) {
  const tip = group.quests.map((quest) => tips[quest.id]);
  const note = notes(...tip, ...(who.path ? [] : warnOfWork(group, starts, who.level)));
  if (note || who.path || !needs.some((one) => one.rare)) return note;
  return pick(group.quests[0].id, [
    "This drop takes luck. If it has not fallen when the rest here is done, carry on and keep an eye out.",
    "Do not camp for the drop: move on when everything else here is finished.",
  ]);
}

const notes = (...parts) => parts.filter(Boolean).join(" ");

// A group inside a dungeon needs no warnings. Outside, a player may be alone when visiting somebody for the dungeon's
// quest.
function dangersOfVisit(book, place, starts, { path, level }) {
  if (!path) return warnOfVisit(place, starts, level);
  return book.isInside(place) ? [] : [warnOfErrand(place, level)];
}
