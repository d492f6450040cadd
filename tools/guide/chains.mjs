// What opens a quest and what closes it, for the program: whoever leaves a quest out is not sent to those behind it.
import { hasWork, quests } from "./quests.mjs";

const table = (listOf) =>
  Object.fromEntries(
    [...quests.values()].map((quest) => [quest.id, listOf(quest)]).filter(([, list]) => list.length),
  );

// What must be done before a quest is offered, as lists of which one quest each is enough.
const before = ({ any, all }) => [...(any.length ? [any] : []), ...all.map((id) => [id])];
export const questChains = () => table(before);

// The quests after which nobody offers one any more, done or not. Those that need it first say nothing new.
export const questClosings = () =>
  table((quest) => [
    ...new Set([...quest.next.filter((id) => !needs(quests.get(id), quest.id)), ...quest.excludes]),
  ]);

// An errand that several people have, of which only one can be done: whoever has another one has the guide's.
export const questTwins = () =>
  table((quest) => quest.excludes.filter((id) => isTwin(quest, quests.get(id))));
const isTwin = (one, other) =>
  other?.name === one.name && other.ender === one.ender && !hasWork(one) && !hasWork(other);

// The level from which a quest is offered, where a player may come to it earlier: the window looks two levels ahead.
export const questLevels = (steps) =>
  Object.fromEntries(
    steps
      .flatMap(({ questIds, questId, targetLevel }) =>
        (questIds ?? [questId]).map((id) => [id, quests.get(id)?.min, targetLevel]),
      )
      .filter(([, min, level]) => min > Math.max(1, level - 2))
      .map(([id, min]) => [id, min]),
  );

const needs = (quest, id, met = new Set()) =>
  quest !== undefined &&
  !met.has(quest) &&
  (met.add(quest),
  before(quest).some((either) => either.every((one) => one === id || needs(quests.get(one), id, met))));
