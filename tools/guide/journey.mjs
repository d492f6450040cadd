import { exactLevel, killExperience, levelAt, questExperience, safeStart } from "./experience.mjs";
import { Crowds, crowdOf, indices, pairs } from "./people.mjs";
import { fightEvery, killsExperience } from "./quests.mjs";
import { cities, flightMasters, straight, townAt } from "./world.mjs";

// What the route counts on: what everybody can do alone.
export const counts = (quest) => !quest.own && !quest.dungeon && quest.kind !== "Elite";

function grow(have, crowd, gain) {
  for (const i of indices(crowd)) have[i] += gain(levelAt(have[i]));
}

// Where everybody stands while the route is made: experience, place, quests and known flights.
export class Journey {
  experience = pairs.map(() => 0);
  eager = pairs.map(() => 0); // the same for players who leave no quest out
  lessons = pairs.map(() => new Map()); // what the quests of each class add to that
  dungeons = pairs.map(() => 0); // and those of the dungeons
  where = pairs.map(() => null);
  done = new Crowds(); // quests handed in
  extra = new Crowds(); // the same for those of dungeons, which no other quest may rely on
  open = new Map(); // quest id -> { quest, crowd, worked }, the last with the parts that are done
  flights = new Crowds(); // flight masters known

  // The experience and level of the weakest in the crowd.
  least(crowd) {
    return Math.min(...indices(crowd).map((i) => this.experience[i]));
  }

  level(crowd) {
    return levelAt(this.least(crowd));
  }

  // Whether somebody is below a level, or so little above it that luck decides.
  lacks(crowd, level) {
    return this.least(crowd) < safeStart(level);
  }

  // The level to write beside a step: whoever is two above it is taken for someone who outgrew it.
  shownLevel(crowd) {
    const least = this.level(crowd);
    const most = (extra) =>
      Math.max(
        ...indices(crowd).map((i) =>
          exactLevel(this.eager[i] + Math.max(0, ...this.lessons[i].values()) + extra[i]),
        ),
      );
    const shown = Math.max(least, Math.floor(most(pairs.map(() => 0)) - 0.25));
    // Whoever does all the dungeons, with some luck, is not to outgrow it either, as long as the others may take it by then.
    return Math.max(shown, Math.min(least + 2, Math.floor(most(this.dungeons) + 0.4) - 1));
  }

  // The crowd that has the quest behind it, as far as `quest` may care.
  past(id, quest) {
    return this.done.of(id) | (quest.dungeon ? this.extra.of(id) : 0);
  }

  // Lives through the visits of a leg and writes into each the level at which it happens.
  live(leg, visits, begin) {
    let last = begin;
    for (const visit of visits) {
      if (visit.shared && !leg.path) {
        this.fight(leg.who, last, visit.place);
        last = visit.place;
        for (const i of indices(leg.who & visit.crowd)) this.where[i] = last;
      }
      if (visit.shared && visit.kind === "accept" && !leg.path && this.lacks(leg.who, visit.quest.min))
        visit.grind = Math.max(visit.grind ?? 0, visit.quest.min);
      visit.weak = crowdOf(indices(leg.who).filter((i) => this.experience[i] < safeStart(visit.grind ?? 1)));
      if (visit.grind)
        for (const have of [this.experience, this.eager])
          for (const i of indices(leg.who)) have[i] = Math.max(have[i], safeStart(visit.grind));
      visit.levels = this.experience.map(levelAt);
      visit.level = this.level(leg.who);
      visit.shown = this.shownLevel(leg.who);
      this.earn(visit);
      this.note(visit);
      if (!leg.path) this.learnFlights(leg.who & visit.crowd, townAt(visit.place));
    }
  }

  // Nobody crosses the wild without a fight.
  fight(crowd, from, to) {
    if (from.zone !== to.zone || cities.includes(to.zone)) return;
    for (const have of [this.experience, this.eager])
      grow(have, crowd, (level) => (straight(from, to) / fightEvery) * killExperience(level, level));
  }

  earn({ quest, kind, crowd }) {
    if (kind === "accept") return;
    const gain = kind === "work" ? killsExperience : questExperience;
    if (quest.dungeon) {
      for (const i of indices(crowd)) this.dungeons[i] += gain(quest, levelAt(this.eager[i]));
      return;
    }
    if (quest.own) {
      for (const i of indices(crowd))
        for (const name of quest.classes)
          this.lessons[i].set(name, (this.lessons[i].get(name) ?? 0) + gain(quest, levelAt(this.eager[i])));
      return;
    }
    for (const have of counts(quest) ? [this.experience, this.eager] : [this.eager])
      grow(have, crowd, (level) => gain(quest, level));
  }

  note({ quest, kind, crowd }) {
    const open = this.open.get(quest.id);
    if (kind === "accept")
      this.open.set(quest.id, { quest, crowd: crowd | (open?.crowd ?? 0), worked: new Set() });
    if (kind === "work") open.worked.add(quest.part);
    if (kind !== "hand in") return;
    (quest.dungeon ? this.extra : this.done).add(quest.id, crowd);
    open.crowd &= ~crowd;
    if (!open.crowd) this.open.delete(quest.id);
  }

  learnFlights(crowd, town) {
    if (town)
      for (const master of flightMasters) if (master.town === town) this.flights.add(master.id, crowd);
  }
}
