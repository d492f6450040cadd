import { killExperience, levelAt, levelStart, questExperience } from "./experience.mjs";
import { Crowds, indices, pairs } from "./people.mjs";
import { fightEvery, killsExperience } from "./quests.mjs";
import { cities, flightMasters, straight, townAt } from "./world.mjs";

// Elite quests are extra for most of the way; late, where company is easy to find, the route counts on them.
export const counts = (quest) => !quest.own && !quest.dungeon && (quest.kind !== "Elite" || quest.level >= 46);

// Where everybody stands while the route is made: experience, place, quests and known flights.
export class Journey {
  experience = pairs.map(() => 0);
  where = pairs.map(() => null);
  done = new Crowds(); // quests handed in
  extra = new Crowds(); // the same for those of dungeons, which no other quest may rely on
  open = new Map(); // quest id -> { quest, crowd, worked }
  flights = new Crowds(); // flight masters known

  // The experience and level of the weakest in the crowd.
  least(crowd) {
    return Math.min(...indices(crowd).map((i) => this.experience[i]));
  }

  level(crowd) {
    return levelAt(this.least(crowd));
  }

  // The crowd that has the quest behind it, as far as `quest` may care.
  past(id, quest) {
    return this.done.of(id) | (quest.dungeon ? this.extra.of(id) : 0);
  }

  // Lives through the visits of a leg and writes into each the level at which it happens.
  live(leg, visits, begin) {
    const before = [...this.where];
    let last = begin;
    for (const visit of visits) {
      if (visit.shared && !leg.path) {
        this.fight(leg.who, last, visit.place);
        last = visit.place;
      }
      if (visit.grind)
        for (const i of indices(leg.who)) this.experience[i] = Math.max(this.experience[i], levelStart[visit.grind]);
      visit.level = this.level(leg.who);
      this.earn(visit);
      this.note(visit);
      if (!leg.path) this.learnFlights(leg.who & visit.crowd, townAt(visit.place));
    }
    if (!leg.path && visits.some((visit) => visit.shared)) for (const i of indices(leg.who)) this.where[i] = last;
    return before;
  }

  // Nobody crosses the wild without a fight.
  fight(crowd, from, to) {
    if (from.zone !== to.zone || cities.includes(to.zone)) return;
    for (const i of indices(crowd)) {
      const level = levelAt(this.experience[i]);
      this.experience[i] += (straight(from, to) / fightEvery) * killExperience(level, level);
    }
  }

  earn({ quest, kind, crowd }) {
    if (!counts(quest)) return;
    for (const i of indices(crowd)) {
      const level = levelAt(this.experience[i]);
      if (kind === "hand in") this.experience[i] += questExperience(quest, level);
      if (kind === "work") this.experience[i] += killsExperience(quest, level);
    }
  }

  note({ quest, kind, crowd }) {
    const open = this.open.get(quest.id);
    if (kind === "accept") this.open.set(quest.id, { quest, crowd: crowd | (open?.crowd ?? 0), worked: false });
    if (kind === "work") open.worked = true;
    if (kind !== "hand in") return;
    (quest.dungeon ? this.extra : this.done).add(quest.id, crowd);
    open.crowd &= ~crowd;
    if (!open.crowd) this.open.delete(quest.id);
  }

  learnFlights(crowd, town) {
    if (town) for (const master of flightMasters) if (townAt(master.spot) === town) this.flights.add(master.id, crowd);
  }
}
