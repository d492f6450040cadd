// Marks good steps for starting in the middle of the guide: a player who has done no earlier quest soon finds quests
// there, and more quests follow.
import { quests } from "./quests.mjs";

const ahead = 30; // so many cards after the start are looked at
const soon = 4; // within so many cards there must be something to do
const enough = 0.55; // at least this share of the cards must be about quests

const idsOf = ({ questId, questIds }) => questIds ?? (questId ? [questId] : []);

// The steps that a new player sees after starting at a place of the route. Steps that need earlier quests are left out.
function cardsFrom(route, begin) {
  const taken = new Set();
  const done = new Set();
  const isOffered = ({ any, all }) =>
    (!any.length || any.some((id) => done.has(id))) && all.every((id) => done.has(id));
  const cards = [];
  for (let i = begin; i < route.length && cards.length < ahead; i++) {
    const step = route[i];
    const ids = idsOf(step);
    if (step.path) continue;
    if (step.category === "accept") for (const id of ids) if (isOffered(quests.get(id))) taken.add(id);
    if (ids.length && !ids.some((id) => taken.has(id))) continue;
    if (step.category === "turn-in") for (const id of ids) if (taken.has(id)) done.add(id);
    cards.push(step);
  }
  return cards;
}

// The share of the following steps that are about quests; 0 if the first steps are not good for a start.
function worthOf(cards) {
  const first = cards.findIndex(({ category }) => category === "objectives" || category === "turn-in");
  const isHome = ({ id }) => /home-|inn-/.test(id);
  if (first < 0 || first > soon || cards.slice(0, first).filter(isHome).length > 1) return 0;
  return cards.filter((step) => idsOf(step).length).length / ahead;
}

// Whether all quests of a step can be taken by everybody, without earlier quests, and done alone.
function isOpening(step) {
  if (/\b(further|a little) /i.test(step.text)) return false;
  const isOpen = ({ any, all, own, kind, isElite, giver }) =>
    !any.length && !all.length && !own && !kind && !isElite && !giver.startsWith("item ");
  return step.category === "accept" && !step.path && idsOf(step).every((id) => isOpen(quests.get(id)));
}

// The best step for a start in each zone and at each level.
export function markEntries({ steps, readers, travellers }) {
  const routes = new Map(travellers.map((one) => [one, []]));
  const places = new Map(travellers.map((one) => [one, new Map()]));
  for (const step of steps)
    for (const one of readers.get(step) ?? travellers) {
      places.get(one).set(step, routes.get(one).length);
      routes.get(one).push(step);
    }
  const best = new Map();
  for (const step of steps.filter(isOpening)) {
    const worth = Math.min(
      ...readers.get(step).map((one) => worthOf(cardsFrom(routes.get(one), places.get(one).get(step)))),
    );
    const key = `${step.section} ${step.targetLevel} ${JSON.stringify(step.audience ?? "")}`;
    if (worth >= enough && worth > (best.get(key)?.worth ?? 0)) best.set(key, { step, worth });
  }
  for (const { step } of best.values()) step.entry = true;
}
