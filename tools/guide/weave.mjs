// Finds a place on the main route for each dungeon. Players who do the dungeon return to the place where they left the
// route, so the dungeon should be close to it.
import { loadOf, sharedRoom } from "./log.mjs";
import { isEscort } from "./quests.mjs";
import { isSame, roads, townAt } from "./world.mjs";

// Puts the dungeons among the visits of the legs before and after them.
export function weave(parts, kept) {
  const hosts = parts.filter(({ leg }) => !leg.path && !leg.chains);
  for (const part of parts.filter(({ leg, visits }) => leg.path && visits.length)) {
    const next = hosts.findIndex(({ leg }) => leg.index > part.leg.index);
    const around = hosts.slice(next - 1, next + 1);
    const { host, at } =
      kept.gapOf(part.leg, hosts) ?? nearest(part, withRoom(part, around, gapsFor(part, ...around)));
    host.visits.splice(at, 0, { dungeon: part });
    part.leg.chapter = host.leg.chapter;
  }
  return parts.filter(({ leg }) => !leg.path);
}

// The places between two visits where a dungeon fits: after the quests that it needs and before those that need it.
function gapsFor(part, before, after) {
  const own = new Set(part.visits.map(({ quest }) => quest.id));
  const needed = new Set(part.visits.flatMap(({ quest }) => [...quest.any, ...quest.all, ...quest.best]));
  const touches = (visit) =>
    visit.dungeon
      ? visit.dungeon.visits.some(touches)
      : own.has(visit.quest.id) ||
        needed.has(visit.quest.id) ||
        [...visit.quest.any, ...visit.quest.all].some((id) => own.has(id));
  const first = before.visits.findLastIndex(touches) + 1;
  const last = after ? after.visits.findIndex(touches) : -1;
  return [
    ...gapsOf(before, first, before.visits.length),
    ...(after ? gapsOf(after, 0, last < 0 ? after.visits.length : last) : []),
  ];
}

function gapsOf(host, first, last) {
  const gaps = [];
  let place = null;
  host.visits.forEach((visit, i) => {
    if (visit.shared) place = visit.place;
    const isOpen = visit.dungeon || !(visit.kind === "accept" && isEscort(visit.quest));
    const next = host.visits.slice(i + 1).find((one) => one.shared)?.place;
    if (place && isOpen && i + 1 >= first && i + 1 <= last) gaps.push({ host, at: i + 1, place, next });
  });
  return gaps;
}

// The places where the quest log has room for the dungeon's quests, or the places with the most room.
function withRoom(part, around, gaps) {
  const crowd = ({ host, at }) => {
    const all = around.flatMap((one) =>
      one === host ? [...one.visits.slice(0, at), { dungeon: part }, ...one.visits.slice(at)] : one.visits,
    );
    let held = around[0].held;
    return Math.max(
      ...all.flatMap((one) => one.dungeon?.visits ?? one).map((visit) => (held += loadOf(visit))),
    );
  };
  const crowds = gaps.map(crowd);
  // At this level, some classes have three quests of their own.
  const most = Math.max(sharedRoom - 1, Math.min(...crowds));
  return gaps.filter((_, i) => crowds[i] <= most);
}

function nearest({ visits, flights, level }, gaps) {
  const ends = [visits[0].place, visits.at(-1).place];
  const places = [...ends];
  for (const gap of gaps) {
    gap.spot = places.findIndex((place) => isSame(place, gap.place));
    if (gap.spot < 0) gap.spot = places.push(gap.place) - 1;
  }
  const way = roads(places, flights, level);
  const end = townAt(ends[1]);
  // Groups meet in a town, so places outside get a higher cost. So do places after which players would be told to
  // return to the town where the dungeon left them.
  const cost = ({ spot, place, next }) =>
    way.seconds(spot, 0) +
    way.seconds(1, spot) +
    (townAt(place) ? 0 : 120) +
    (end && townAt(next) === end && townAt(place) !== end ? 600 : 0);
  return gaps.reduce((best, gap) => (cost(gap) <= cost(best) ? gap : best));
}
