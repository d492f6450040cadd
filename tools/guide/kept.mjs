// What a new plan leaves as it is: the route in its file, but for the quests and legs that somebody wants to have planned
// anew.
import { quests } from "./quests.mjs";
import { crowdOfLine, deedOf, readRoute } from "./route.mjs";

export class Kept {
  // `wanted` holds numbers of quests and names of legs; without any, everything is planned anew.
  constructor(legs, wanted) {
    this.wanted = new Set(wanted);
    const isKnown = ({ quest }) => !quest || quests.has(+quest);
    this.lines = this.wanted.size ? readRoute().filter(isKnown) : [];
    this.places = new Map(); // leg -> key of a visit -> its line
    for (const leg of legs) {
      const own = this.lines.filter((line) => line.leg === leg.name);
      this.places.set(leg, new Map(own.map((line, i) => [keyOfLine(leg, line), i])));
    }
  }

  isWhollyFree(leg) {
    return !this.wanted.size || this.wanted.has(leg.name);
  }

  // Whether the plan of a leg may decide about a quest.
  isFree(leg, quest) {
    return this.isWhollyFree(leg) || this.wanted.has(`${quest}`);
  }

  // The quests that a leg does not think of, because they belong to others.
  others(leg) {
    const isOwn = (id) => this.wanted.has(`${id}`) || this.hasLine(leg, id);
    if (!this.isWhollyFree(leg)) return [...quests.keys()].filter((id) => !isOwn(id));
    return this.lines
      .filter((line) => line.deed === "accept" && line.leg !== leg.name && !this.wanted.has(line.leg))
      .map((line) => +line.quest)
      .filter((id) => !isOwn(id));
  }

  hasLine(leg, id) {
    return this.lines.some((line) => line.leg === leg.name && +line.quest === id);
  }

  // The kept visits of a leg, each with the one behind it: they stay in their order.
  order(leg, visits) {
    if (this.isWhollyFree(leg)) return [];
    const places = this.places.get(leg);
    const placeOf = (visit) => places.get(keyOfVisit(visit));
    const kept = visits
      .filter((visit) => !this.wanted.has(`${visit.quest.id}`) && placeOf(visit) !== undefined)
      .sort((a, b) => placeOf(a) - placeOf(b));
    return kept.slice(1).map((visit, i) => [kept[i], visit]);
  }

  // Where a dungeon stands among the visits of its host; nothing when it needs a new place.
  gapOf(leg, hosts) {
    if (this.isWhollyFree(leg)) return null;
    const line = this.lines.find(({ deed, name }) => deed === "dungeon" && name === leg.name);
    const host = hosts.find((one) => one.leg.name === line?.leg);
    if (!host) return null;
    const places = this.places.get(host.leg);
    const own = places.get(keyOfLine(host.leg, line));
    return { host, at: host.visits.findLastIndex((visit) => places.get(keyOfVisit(visit)) < own) + 1 };
  }
}

const keyOf = (deed, what, crowd) => `${deed} ${what} ${crowd}`;
const keyOfVisit = (visit) =>
  visit.dungeon
    ? keyOf("dungeon", visit.dungeon.leg.name)
    : keyOf(deedOf(visit), visit.quest.id, visit.crowd);
const keyOfLine = (leg, line) =>
  line.deed === "dungeon"
    ? keyOf("dungeon", line.name)
    : keyOf(line.deed, line.quest, crowdOfLine(leg, line));
