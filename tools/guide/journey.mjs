import { exactLevel, killExperience, levelAt, questExperience, safeStart } from "./experience.mjs";
import { Crowds, crowdOf, indices, pairs } from "./people.mjs";
import { fightEvery, killsExperience } from "./quests.mjs";
import { cities, flightMasters, straight, townAt } from "./world.mjs";

// Whether the route can rely on a quest's experience: only if everybody can do it alone.
export const counts = (quest) => !quest.own && !quest.dungeon && quest.kind !== "Elite";

function grow(have, crowd, gain) {
  for (const i of indices(crowd)) have[i] += gain(levelAt(have[i]));
}

// Keeps track of the players while the route is made: experience, place, quests and known flights. There is one entry
// for each pair of race and start.
export class Journey {
  experience = pairs.map(() => 0);
  eager = pairs.map(() => 0); // the experience of players who do every quest
  lessons = pairs.map(() => new Map()); // additional experience from the quests of each class
  dungeons = pairs.map(() => 0); // additional experience from dungeons
  where = pairs.map(() => null);
  done = new Crowds(); // quests that were turned in
  extra = new Crowds(); // the same for dungeon quests; only other dungeon quests may need them
  open = new Map(); // quest id -> { quest, crowd, worked }; `worked` has the parts that are done
  flights = new Crowds(); // the flight masters that the players know

  // The lowest experience in the crowd. `level` returns the level for it.
  least(crowd) {
    return Math.min(...indices(crowd).map((i) => this.experience[i]));
  }

  level(crowd) {
    return levelAt(this.least(crowd));
  }

  // Whether some of the players may be below a level. Luck in fights can make a small difference.
  lacks(crowd, level) {
    return this.least(crowd) < safeStart(level);
  }

  // The level that a step shows. A character two levels above it is treated as too high for the step.
  shownLevel(crowd) {
    const least = this.level(crowd);
    const most = (extra) =>
      Math.max(
        ...indices(crowd).map((i) =>
          exactLevel(this.eager[i] + Math.max(0, ...this.lessons[i].values()) + extra[i]),
        ),
      );
    const shown = Math.max(least, Math.floor(most(pairs.map(() => 0)) - 0.25));
    // Players who do all dungeons gain more levels. The step should still fit them, as long as it is not too high for
    // the others.
    return Math.max(shown, Math.min(least + 2, Math.floor(most(this.dungeons) + 0.4) - 1));
  }

  // The crowd that has finished the quest. Quests of dungeons count only for other dungeon quests.
  past(id, quest) {
    return this.done.of(id) | (quest.dungeon ? this.extra.of(id) : 0);
  }

  // Plays through the visits of a leg. Each visit gets the levels that the players have there.
  live(leg, visits, begin) {
    let last = begin;
    for (const visit of visits) {
      if (visit.shared && !leg.path) {
        this.travel(leg.who, visit, last);
        last = visit.place;
      }
      this.grind(leg, visit);
      Object.assign(visit, this.levelsOf(leg.who));
      this.earn(visit);
      this.note(visit);
      if (!leg.path) this.learnFlights(leg.who & visit.crowd, townAt(visit.place));
    }
  }

  travel(crowd, visit, from) {
    this.fight(crowd, from, visit.place);
    for (const i of indices(crowd & visit.crowd)) this.where[i] = visit.place;
  }

  // Whoever is below the level that the visit needs fights until he has it.
  grind(leg, visit) {
    const isOffered = visit.kind !== "accept" || !this.lacks(leg.who, visit.quest.min);
    if (visit.shared && !leg.path && !isOffered) visit.grind = Math.max(visit.grind, visit.quest.min);
    const least = safeStart(visit.grind);
    visit.weak = crowdOf(indices(leg.who).filter((i) => this.experience[i] < least));
    for (const have of [this.experience, this.eager])
      for (const i of indices(leg.who)) have[i] = Math.max(have[i], least);
  }

  levelsOf(crowd) {
    return {
      levels: this.experience.map(levelAt),
      level: this.level(crowd),
      shown: this.shownLevel(crowd),
    };
  }

  // On the way between two places, everybody has to fight some enemies.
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
