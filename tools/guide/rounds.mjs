// If many quests are done in one round, the round's first step puts exactly these quests on the game's watch list.
import { isEscort, isOfForever, quests } from "./quests.mjs";
import { listNames, pick, sentence } from "./words.mjs";

const many = 4;

// Adds these quests to the steps of a leg, which begin at `start`.
export function markRounds(book, start) {
  const written = book.steps.splice(start);
  const taken = new Map(); // quest -> the players who have taken it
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

// A round begins with the first task after turning something in, and ends when something is turned in again. Returns
// the quests of each round by its first step.
function roundsOf(steps) {
  const rounds = new Map();
  let first = null;
  for (const step of steps) {
    const who = JSON.stringify(step.audience ?? "");
    if (step.path || who.includes("classes")) continue;
    if (step.category === "turn-in") first = null;
    if (step.category !== "objectives") continue;
    // An escort quest starts at once, so there is no time to look at a list before it.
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
