// The quest log has room for twenty quests. A player with a full log cannot take the next one.
import { classesOf, indices, pairs } from "./people.mjs";

const room = 20;
const spare = 2; // room for a class's own quests
export const sharedRoom = room - spare;
const carried = 12; // at most so many quests may stay open from one leg to the next

const change = { accept: 1, "hand in": -1, work: 0 };

// The number of open quests before the leg, and the highest number that is allowed. A class's own quests do not count.
export function logOf(leg, journey) {
  const open = [...journey.open.values()].filter(({ quest }) => !quest.own);
  return {
    held: Math.max(...indices(leg.who).map((i) => open.filter(({ crowd }) => crowd & (1 << i)).length)),
    room: sharedRoom,
  };
}
export const loadOf = ({ quest, kind }) => (quest.own ? 0 : change[kind]);

// The quests to leave out if somebody's log would be too full: those that stay open longest.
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

// The highest number of open quests during the visits, and the number at the end.
function fill(held, visits) {
  let most = held;
  for (const { kind } of visits) {
    held += change[kind];
    most = Math.max(most, held);
  }
  return { most, left: held };
}
