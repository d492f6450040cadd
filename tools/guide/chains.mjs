// Which quests open a quest and which close it. The program uses this to leave out everything that follows from a
// skipped quest.
import { hasWork, quests } from "./quests.mjs";

const table = (listOf) =>
  Object.fromEntries(
    [...quests.values()].map((quest) => [quest.id, listOf(quest)]).filter(([, list]) => list.length),
  );

// What must be done before a quest is offered: lists of quests, one quest of each list.
const before = ({ any, all }) => [...(any.length ? [any] : []), ...all.map((id) => [id])];
export const questChains = () => table(before);

// Quests that end the offer of another quest as soon as they are taken. Quests that come after it anyway are not
// listed.
export const questClosings = () =>
  table((quest) => [
    ...new Set([...quest.next.filter((id) => !needs(quests.get(id), quest.id)), ...quest.excludes]),
  ]);

// Quests that several people offer under different ids, of which a character can do only one. Each id leads to the one
// in the guide.
export const questTwins = () =>
  table((quest) => quest.excludes.filter((id) => isTwin(quest, quests.get(id))));
const isTwin = (one, other) =>
  other?.name === one.name && other.ender === one.ender && !hasWork(one) && !hasWork(other);

// Marks a step with the level at which its quests are offered, if that is not the usual one, two levels below the
// step's level.
export function markOpenings(steps) {
  // Quest -> the level at which it is offered; a quest that follows from it cannot be offered earlier.
  const opened = new Map();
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
