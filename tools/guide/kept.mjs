// The parts of the route that a new plan does not change. The user names the quests and legs to plan again, and
// everything else stays as it is in the route's file.
import { quests } from "./quests.mjs";
import { crowdOfLine, deedOf, readRoute } from "./route.mjs";

export class Kept {
  // `wanted` holds quest ids and names of legs. If it is empty, everything is planned again.
  constructor(legs, wanted) {
    this.wanted = new Set(wanted);
    const isKnown = ({ quest }) => !quest || quests.has(+quest);
    this.lines = this.wanted.size ? readRoute().filter(isKnown) : [];
    this.places = new Map(); // leg -> key of a visit -> its line in the file
    for (const leg of legs) {
      const own = this.lines.filter((line) => line.leg === leg.name);
      this.places.set(leg, new Map(own.map((line, i) => [keyOfLine(leg, line), i])));
    }
  }

  isWhollyFree(leg) {
    return !this.wanted.size || this.wanted.has(leg.name);
  }

  // Whether the new plan of a leg may change a quest.
  isFree(leg, quest) {
    return this.isWhollyFree(leg) || this.wanted.has(`${quest}`);
  }

  // The quests that a leg must not take, because they belong to other legs.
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

  // Pairs of neighbouring visits in the stored order. The new plan must keep their order.
  order(leg, visits) {
    if (this.isWhollyFree(leg)) return [];
    const places = this.places.get(leg);
    const placeOf = (visit) => places.get(keyOfVisit(visit));
    const kept = visits
      .filter((visit) => !this.wanted.has(`${visit.quest.id}`) && placeOf(visit) !== undefined)
      .sort((a, b) => placeOf(a) - placeOf(b));
    return kept.slice(1).map((visit, i) => [kept[i], visit]);
  }

  // The place of a dungeon among the visits of another leg. Null if a new place must be found.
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
