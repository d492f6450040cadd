// The quest log holds twenty quests, and whoever comes by a full one has to leave something behind.
import { classesOf, indices, pairs } from "./people.mjs";

const room = 20;
const spare = 2; // for quests of a class
export const sharedRoom = room - spare;
const carried = 12; // as many may stay open from one leg to the next

const change = { accept: 1, "hand in": -1, work: 0 };

// How many quests everyone has open before the leg, and the most there should be, classes' own ones left out.
export function logOf(leg, journey) {
  const open = [...journey.open.values()].filter(({ quest }) => !quest.own);
  return {
    held: Math.max(...indices(leg.who).map((i) => open.filter(({ crowd }) => crowd & (1 << i)).length)),
    room: sharedRoom,
  };
}
export const loadOf = ({ quest, kind }) => (quest.own ? 0 : change[kind]);

// What to leave out where somebody's log would run over: what stays open longest.
export function tooMany(leg, journey, visits, choice) {
  if (leg.path) return [];
  const end = new Map(visits.map(({ quest, kind }, i) => [kind === "hand in" && quest.id, i]));
  const isStaying = ({ quest }) => !end.has(quest.id);
  const wait = ({ quest }, i) =>
    end.has(quest.id) ? end.get(quest.id) - i : visits.length * choice.legsUntilEnd(quest, leg);
  const takes = visits
    .map((visit, i) => ({ ...visit, wait: wait(visit, i) }))
    .filter(({ quest, kind }) => kind === "accept" && !quest.own && !leg.keep?.includes(quest.id))
    .sort((a, b) => b.wait - a.wait);

  const out = new Set();
  const characters = indices(leg.who).flatMap((i) =>
    classesOf[pairs[i].race].map((name) => ({ bit: 1 << i, name })),
  );
  for (const { bit, name } of characters) {
    const isMine = ({ quest, crowd }) =>
      crowd & bit && !out.has(quest.id) && (!quest.classes || quest.classes.includes(name));
    for (let next = true; next;) {
      const { most, left } = fill([...journey.open.values()].filter(isMine).length, visits.filter(isMine));
      next = takes.find((take) => isMine(take) && (most > room || (left > carried && isStaying(take))));
      if (next) out.add(next.quest.id);
    }
  }
  return [...out];
}

// The most quests that are open during the visits, and those that are left.
function fill(held, visits) {
  let most = held;
  for (const { kind } of visits) {
    held += change[kind];
    most = Math.max(most, held);
  }
  return { most, left: held };
}
