// Finds the quests that a leg should leave out.
import { exactLevel, levelAt, levelStart } from "./experience.mjs";
import { kills } from "./quests.mjs";
import { walkOf } from "./tour.mjs";
import { cities } from "./world.mjs";

const patience = 0.5; // before a quest, players may have to fight for so much of a level; in cities they cannot
const detour = 240; // a few players may be sent on a detour of so many seconds

// Quests that come too early for the characters' level. If only a little is missing, the quest stays, with a step that
// tells the player to fight until then.
export function tooEarly(leg, journey, visits) {
  let have = journey.least(leg.who);
  const early = [];
  for (const visit of visits) {
    if (visit.least > have) {
      const level = levelAt(have);
      const missing = (visit.least - have) / (levelStart[level + 1] - levelStart[level]);
      const most = cities.includes(visit.place.zone) ? 0 : patience;
      if (missing > most || visit.quest.dungeon) early.push([missing, visit.quest.id]);
      else if (!visit.quest.classes) ((visit.grind = levelAt(visit.least)), (have = visit.least));
    }
    have += visit.gain;
  }
  // Only the worst half is left out. Without these quests, the others may come at the right time.
  return early
    .sort((a, b) => b[0] - a[0])
    .slice(0, Math.ceil(early.length / 2))
    .map(([, id]) => id);
}

// Class and dungeon quests that are far from the main route, if a later leg leads there anyway or nobody needs them.
export function offTheWay(leg, choice, { visits, seconds }) {
  if (leg.path || leg.chains) return [];
  return visits
    .filter((visit, i) => {
      if (visit.shared || visit.kind === "work") return false;
      const before = visits.slice(0, i).findLast((one) => one.shared);
      const after = visits.slice(i + 1).find((one) => one.shared);
      if (!before) return false;
      const back = visit.quest.dungeon ? before : after;
      const aside =
        seconds[before.spot][visit.spot] +
        (back ? seconds[visit.spot][back.spot] - seconds[before.spot][back.spot] : 0);
      return (
        aside > detour && (choice.canWait(visit, leg) || (visit.quest.dungeon && visit.kind === "accept"))
      );
    })
    .map((visit) => visit.quest.id);
}

// Quests that take much more time than others for the same experience, together with all quests that follow from them.
// If characters would leave the leg with too high a level, also the least useful quests.
export function notWorthIt(leg, journey, { visits, seconds }) {
  const shared = visits.filter((visit) => visit.shared);
  const gain = (some) => some.reduce((sum, visit) => sum + visit.gain, 0);
  const walk = (some) => walkOf(some, seconds);
  const work = (some) =>
    some.reduce((sum, visit) => sum + (visit.kind === "work" ? 20 * kills(visit.quest) + 20 : 5), 0);
  const level = exactLevel(journey.least(leg.who) + gain(shared));
  const spare = leg.enough ? level - leg.enough : 0;
  const all = walk(shared);
  const pace = gain(shared) / (all + work(shared));
  const slow = pace * (level < leg.upTo + 1 ? 0.15 : 0.4);

  const groups = [...new Set(shared.map((visit) => visit.quest.id))]
    .map((id) => withFollowers(id, visits))
    .filter((group) => ![...group].some((id) => leg.keep?.includes(id) || journey.open.has(id)))
    .map((group) => {
      const gone = shared.filter((visit) => group.has(visit.quest.id));
      const saved = all - walk(shared.filter((visit) => !group.has(visit.quest.id)));
      return { group, saved, worth: gain(gone) / (saved + work(gone)) };
    })
    .sort((a, b) => a.worth - b.worth);
  const poor =
    spare > 0.4
      ? groups.slice(0, Math.ceil(spare * 3))
      : groups.filter((one) => one.saved > 200 && one.worth < slow).slice(0, 1);
  return poor.flatMap(({ group }) => [...group]);
}

function withFollowers(id, visits) {
  const group = new Set([id]);
  for (let before = 0; before !== group.size;) {
    before = group.size;
    for (const { quest } of visits)
      if ([...quest.any, ...quest.all].some((one) => group.has(one))) group.add(quest.id);
  }
  return group;
}
