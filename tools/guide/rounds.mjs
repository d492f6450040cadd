// A round for many quests begins with a step that puts them, and nothing else, on the game's watch list.
import { isEscort, isOfForever, quests } from "./quests.mjs";
import { listNames, pick, sentence } from "./words.mjs";

const many = 4;

// Adds those steps to what a leg has written: the steps from `start` on.
export function markRounds(book, start) {
  const written = book.steps.splice(start);
  const taken = new Map(); // quest -> who has taken it
  const take = (step) => {
    if (step.category !== "accept") return;
    for (const id of step.questIds ?? [step.questId])
      taken.set(id, new Set([...(taken.get(id) ?? []), ...book.readers.get(step)]));
  };
  book.steps.forEach(take);
  const rounds = roundsOf(written);
  for (const step of written) {
    take(step);
    const hasTaken = ({ questId }) => book.readers.get(step).every((one) => taken.get(questId)?.has(one));
    const quests = (rounds.get(step) ?? []).filter(hasTaken);
    if (quests.length >= many) announce(book, step, quests);
    book.steps.push(step);
  }
}

// The first step of work after handing something in, with all the quests until the next time.
function roundsOf(steps) {
  const rounds = new Map();
  let first = null;
  for (const step of steps) {
    const who = JSON.stringify(step.audience ?? "");
    if (step.path || who.includes("classes")) continue;
    if (step.category === "turn-in") first = null;
    if (step.category !== "objectives") continue;
    // An escort has begun before anybody can look at a list.
    if (!first && step.questObjectives.some(({ questId }) => isEscort(quests.get(questId)))) continue;
    if (!first) rounds.set((first = step), []);
    if (who === JSON.stringify(first.audience ?? "")) rounds.get(first).push(...step.questObjectives);
  }
  return rounds;
}

function announce(book, before, quests) {
  const [{ questId }] = quests;
  const write = (quests) => {
    const names = listNames(quests.map(({ quest }) => quest));
    return sentence(
      pick(questId, [
        `One round for these quests: ${names}.`,
        `Off you go, with these quests on the way: ${names}.`,
      ]),
    );
  };
  const older = quests.filter(({ questId }) => !isOfForever(questId));
  book.steps.push({
    id: book.id(`round-${questId}`),
    text: write(quests),
    ...(older.length < quests.length ? { olderText: older.length ? write(older) : "" } : {}),
    section: before.section,
    chapter: before.chapter,
    category: "note",
    noteLabel: "Quest tracking",
    ...(before.audience ? { audience: before.audience } : {}),
    orderBefore: before.id,
    questTracking: { variants: [{ quests: quests.map(({ questId: id, quest: name }) => ({ id, name })) }] },
    targetLevel: before.targetLevel,
  });
}
