// What opens a quest and what closes it. With it the program leaves out what follows a quest that a player skips.
import { hasWork, quests } from "./quests.mjs";

const table = (listOf) =>
  Object.fromEntries(
    [...quests.values()].map((quest) => [quest.id, listOf(quest)]).filter(([, list]) => list.length),
  );

// What must be done before a quest is offered, as lists of which one quest each is enough.
const before = ({ any, all }) => [...(any.length ? [any] : []), ...all.map((id) => [id])];
export const questChains = () => table(before);

// The quests that end the offer of another one once they are taken. Those that come after it anyway are not listed.
export const questClosings = () =>
  table((quest) => [
    ...new Set([...quest.next.filter((id) => !needs(quests.get(id), quest.id)), ...quest.excludes]),
  ]);

// The same errand from other people, of which only one can be done: each counts as the one in the guide.
export const questTwins = () =>
  table((quest) => quest.excludes.filter((id) => isTwin(quest, quests.get(id))));
const isTwin = (one, other) =>
  other?.name === one.name && other.ender === one.ender && !hasWork(one) && !hasWork(other);

// The level from which on one can do a step's quests, where that is not two before the one that it is planned for: they
// are offered later, or easier than that for somebody who is there already.
export function markOpenings(steps) {
  const opened = new Map(); // the quests so far: what hangs on one is open no earlier
  const openingOf = (either) => Math.min(...either.map((id) => opened.get(id) ?? Infinity));
  for (const step of steps) {
    const all = (step.questIds ?? [step.questId]).map((id) => quests.get(id)).filter(Boolean);
    const planned = Math.max(1, step.targetLevel - 2);
    for (const quest of all) {
      const suited = !step.path && !quest.isElite ? Math.min(planned, quest.level - 1) : planned;
      const earlier = [[quest.id], ...before(quest)].map(openingOf).filter(Number.isFinite);
      opened.set(quest.id, Math.max(1, suited, quest.min, ...earlier));
    }
    const level = Math.max(...all.map(({ id }) => opened.get(id)));
    if (all.length && level !== planned) step.openLevel = level;
  }
}

const needs = (quest, id, met = new Set()) =>
  quest !== undefined &&
  !met.has(quest) &&
  (met.add(quest),
  before(quest).some((either) => either.every((one) => one === id || needs(quests.get(one), id, met))));
