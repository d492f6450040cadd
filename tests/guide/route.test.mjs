// Follows the guide from level 1 to 60 with every kind of character, and checks it with the data about the quests.
import assert from "node:assert/strict";
import { test } from "node:test";
import { arrange, Chance } from "../../tools/guide/arrange.mjs";
import {
  exactLevel,
  killExperience,
  levelAt,
  levelStart,
  questExperience,
} from "../../tools/guide/experience.mjs";
import { specs } from "../../tools/guide/specs.mjs";
import { readTable } from "../../tools/guide/tables.mjs";
import { fightEvery, hasWork, killsExperience, quests } from "../../tools/guide/quests.mjs";
import { cities, coordinatesOf, maps, placeOf, services, straight } from "../../tools/guide/world.mjs";
import { base, characters, fits, none, questsOf, read, rest, routeOf, say, steps } from "./characters.mjs";

// Each game's class plans and talent trees.
const games = Object.fromEntries(
  ["forever", "era"].map((game) => [
    game,
    { plans: read(`guide/${game}_class_guides.json`), trees: read(`talents/${game}.json`) },
  ]),
);

// Follows the way of a character, with or without dungeons, and notes every fault.
class Follower {
  complaints = [];
  open = new Map(); // quests in the log, and whether their task is done
  done = new Set();
  experience = 0;
  here = null;
  hasTravelled = false;

  constructor(character, withDungeons) {
    Object.assign(this, { character, withDungeons });
  }

  get level() {
    return levelAt(this.experience);
  }

  complainIf(isWrong, text) {
    if (isWrong) this.complaints.push(`${say(this.character)}, ${this.step?.id ?? "end"}: ${text}`);
  }

  follow(step) {
    this.step = step;
    if (step.category === "travel" && !step.path) this.hasTravelled = true;
    if (!step.path && step.category !== "train") this.goTo(step);
    this.complainIf(
      !this.withDungeons && this.level >= step.targetLevel + 2,
      `shows level ${step.targetLevel}: at ${this.level} one is taken for having outgrown it`,
    );
    this.fightTo(+/until you reach level (\d+)/.exec(step.text)?.[1]);
    for (const { id, name } of step.questTracking?.variants[0].quests ?? [])
      this.complainIf(!this.open.has(id), `watches ${name}, which is not in the log`);
    for (const quest of questsOf(step)) {
      this.complainIf(!quest, "has a quest that nobody knows");
      if (quest) this.deeds[step.category]?.call(this, quest);
    }
  }

  goTo(step) {
    const place = step.locations?.find((one) => fits(one.audience, this.character) && one.coordinates);
    const spot = place && placeOf(place);
    if (!spot) return;
    const isNear = this.here?.zone === spot.zone;
    if (isNear && !cities.includes(spot.zone))
      this.experience += (straight(this.here, spot) / fightEvery) * killExperience(this.level, this.level);
    this.complainIf(
      this.here && !isNear && !this.hasTravelled,
      `nobody said how to get from ${this.here?.zone} to ${spot.zone}`,
    );
    this.here = spot;
    this.hasTravelled = step.category === "travel";
  }

  fightTo(goal) {
    if (!(this.level < goal)) return;
    const have = exactLevel(this.experience);
    this.complainIf(goal - have > 0.6, `asks to fight from ${have.toFixed(1)} to ${goal}`);
    this.experience = levelStart[goal];
  }

  deeds = { accept: this.accept, objectives: this.work, "turn-in": this.handIn };

  accept(quest) {
    const { open, done, step } = this;
    const have = exactLevel(this.experience);
    const isHad = (id) => done.has(id) || open.has(id);
    const isMine = fits({ races: quest.races, classes: quest.classes }, this.character);
    const isEarly = quest.min > have + (step.path ? 2 : 0.02);
    this.complainIf(isHad(quest.id), `takes ${quest.name} twice`);
    this.complainIf(!isMine, `${quest.name} is for others`);
    this.complainIf(isEarly, `${quest.name} needs level ${quest.min}, not ${have.toFixed(1)}`);
    this.complainIf(
      (quest.any.length && !quest.any.some((id) => done.has(id))) || !quest.all.every((id) => done.has(id)),
      `${quest.name} comes after other quests`,
    );
    this.complainIf(quest.excludes.some(isHad), `${quest.name} cannot be had beside what was taken before`);
    this.complainIf(quest.next.some(isHad), `nobody offers ${quest.name} any more`);
    this.complainIf(
      quest.not.some((id) => open.has(id)),
      `nobody offers ${quest.name} beside what is in the log`,
    );
    open.set(quest.id, false);
    this.complainIf(open.size > 20, `fills the quest log with ${open.size}`);
  }

  work(quest) {
    if (!this.isLogged(quest)) return;
    const have = exactLevel(this.experience);
    const isHard = !this.step.path && !quest.own && quest.level - have > 3.6;
    this.complainIf(isHard, `${quest.name} of level ${quest.level} at ${have.toFixed(1)}`);
    const isPaid = this.open.get(quest.id); // including the first of its parts
    if (!this.step.path && !isPaid) this.experience += killsExperience(quest, this.level);
    this.open.set(quest.id, true);
  }

  handIn(quest) {
    if (!this.isLogged(quest)) return;
    this.complainIf(
      hasWork(quest) && !this.open.get(quest.id),
      `${quest.name} is handed in before it is done`,
    );
    this.open.delete(quest.id);
    this.done.add(quest.id);
    if (!this.step.path) this.experience += questExperience(quest, this.level);
  }

  isLogged(quest) {
    this.complainIf(!this.open.has(quest.id), `${quest.name} is not in the log`);
    return this.open.has(quest.id);
  }

  arrive() {
    this.step = null;
    const left = [...this.open.keys()].map((id) => quests.get(id).name);
    this.complainIf(left.length && this.withDungeons, `never hands in ${left.join(", ")}`);
    this.complainIf(this.level < 60, `ends at ${exactLevel(this.experience).toFixed(1)}`);
  }
}

function follow(character, withDungeons) {
  const follower = new Follower(character, withDungeons);
  for (const step of routeOf(character, withDungeons)) follower.follow(step);
  follower.arrive();
  return follower.complaints;
}

test("every character can follow the guide to level 60, with the dungeons and without them", () => {
  assert.equal(characters.length, 58);
  none(characters.flatMap((character) => [...follow(character, true), ...follow(character, false)]));
});

const complaintsOf = (some, faultsOf) =>
  some.flatMap((step) => faultsOf(step).map((text) => `${step.id}: ${text}`));

// The texts that are true of a step, out of a table of conditions.
const trueOf = (faults) => Object.keys(faults).filter((text) => faults[text]);

test("every step belongs somewhere and is for somebody", () => {
  const ids = (list) => new Set(list.map((one) => one.id));
  const chapters = ids([...base.chapters, ...rest.chapters]);
  const paths = ids([...base.paths, ...rest.paths]);
  const categories = ["accept", "turn-in", "objectives", "travel", "train", "supplies", "note"];
  assert.equal(ids(steps).size, steps.length, "two steps have the same id");
  none(
    complaintsOf(steps, ({ chapter, path, category, targetLevel, audience }) =>
      trueOf({
        [`chapter ${chapter}`]: !chapters.has(chapter),
        [`path ${path}`]: path && !paths.has(path),
        [`category ${category}`]: !categories.includes(category),
        [`level ${targetLevel}`]: !(targetLevel >= 1 && targetLevel <= 60),
        "is for nobody": !characters.some((character) => fits(audience, character)),
      }),
    ),
  );
  assert.ok(base.steps.some((step) => step.id === "s1-sky-001"));
  // Later releases replace what begins so, in the first document.
  assert.ok(base.steps.every((step) => !step.id.startsWith("s1-3")));
  assert.ok(rest.steps.every((step) => step.id.startsWith("s1-3")));
});

test("every step reads well, and its places are on a map", () => {
  const friends = new Set([...quests.values()].flatMap(({ giver, ender }) => [giver, ender]));
  const slip = /undefined|null|NaN|npc \d|object \d|item \d|  | \. |[^.]\.\.(?!\.)|\b(\w+) \1 \1\b/;
  const isOnMap = ({ zone, coordinates }) =>
    !coordinates ||
    (maps.has(zone) && coordinates.length === 2 && coordinates.every((one) => one > 0 && one < 100));
  none(
    complaintsOf(
      steps,
      ({ text, playerNote = "", textVariants = [], questObjectives = [], locations = [] }) => {
        const tasks = questObjectives.flatMap((one) => one.requirements);
        const words = [text, playerNote, ...textVariants.map((one) => one.text), ...tasks];
        return [
          ...words.filter((one) => slip.test(one)),
          ...tasks.filter((one) => friends.has(/^Kill (.*)/.exec(one)?.[1])),
          ...locations.filter((one) => !isOnMap(one)).map(({ name }) => `${name} lies outside the map`),
          ...trueOf({
            [`no sentence: ${text}`]: !/^["A-Z0-9].*[.!?]$/.test(text),
            [`too long: ${text}`]: text.length > 330,
          }),
        ];
      },
    ),
  );
});

test("whoever comes in at any level finds a quest to begin with", () => {
  const entries = steps.filter((step) => step.entry);
  for (const character of characters)
    for (let level = 5; level < 60; level++) {
      const near = entries.filter(
        (step) => fits(step.audience, character) && Math.abs(step.targetLevel - level) <= 4,
      );
      assert.ok(near.length > 0, `${say(character)} at ${level}: ${near.length}`);
    }
});

test("the way leads to every land that a quest needs, or the card names it", () => {
  const told = new Map(); // quest -> the lands of its work, and what is said there
  for (const step of steps.filter(({ category }) => category === "objectives"))
    for (const { questId, requirements } of step.questObjectives)
      told.set(questId, `${told.get(questId) ?? ""} ${step.section} ${requirements.join(" ")}`);
  const isTold = (words) => (need) =>
    !need.place || [need.place, ...need.also].some(({ zone }) => words.includes(zone.replace(/^The /, "")));
  const untold = [...told].filter(([id, words]) => {
    const quest = quests.get(id);
    return !quest.dungeon && !quest.needs.every(isTold(words));
  });
  none(untold.map(([id]) => quests.get(id).name));
});

test("people stand where the guide says", () => {
  const complaints = [],
    known = new Map(services.map((one) => [one.id, one]));
  for (const step of steps)
    for (const { name, coordinates, olderCoordinates, purpose, entityId } of step.locations ?? []) {
      if (!coordinates) continue;
      const truth = entityId
        ? known.get(entityId)?.spot
        : purpose === "Pick up"
          ? questsOf(step)[0].from
          : purpose === "Turn in"
            ? questsOf(step)[0].to
            : null;
      const places = truth && Object.values(coordinatesOf(truth)).join("; ");
      if (truth && places !== [coordinates, olderCoordinates].filter(Boolean).join("; "))
        complaints.push(`${step.id}: ${name} stands at ${places}`);
    }
  none(complaints);
});

// Noted in WoW Forever, at the edges of its map of Mulgore.
const seen = {
  "Chief Hawkwind": [43.9, 76.7],
  "Seer Graytongue": [42.6, 90.1],
  "Muln Earthfury": [33.4, 22.6],
  "Malah Longwind": [57.6, 63.2],
};

test("on the new maps, people stand where players saw them", () => {
  for (const [name, place] of Object.entries(seen)) {
    const shown = steps.flatMap(({ locations = [] }) => locations).filter((one) => one.name === name);
    assert.ok(shown.length > 0, name);
    for (const { coordinates } of shown) assert.deepEqual(coordinates, place, name);
  }
});

test("whoever follows a class plan ends with the armory's build of that name", () => {
  const { presets } = read("armory.json");
  const { plans, trees } = games.era; // WoW Forever has other builds for leveling and for raids
  const builds = {
    bm: "Beast Mastery",
    ret: "Retribution",
    prot: "Protection",
    shadow: "Shadow",
    combat: "Combat",
    arms: "Arms",
  };
  for (const plan of plans)
    for (const spec of plan.specs) {
      if (!builds[spec.id]) continue;
      const held = trees[plan.class].map(({ name, nodes }) =>
        Object.fromEntries(
          nodes.flatMap(({ name: talent, tier, col }) => {
            const last = spec.talents.findLast((one) => one.tree === name && one.talent === talent);
            return last ? [[`${tier}:${col}`, parseInt(last.points)]] : [];
          }),
        ),
      );
      assert.deepEqual(
        held,
        presets.era[plan.class].find(({ label }) => label.startsWith(builds[spec.id])).trees,
        spec.name,
      );
    }
});

for (const [game, { plans, trees }] of Object.entries(games))
  test(`every class plan of ${game} can be learned point by point`, () => {
    const complaints = [];
    for (const plan of plans)
      for (const spec of plan.specs) {
        const complain = (text) => complaints.push(`${spec.name}: ${text}`),
          ranks = new Map();
        let next = 10;
        for (const bracket of spec.talents) {
          const tree = trees[plan.class].find((one) => one.name === bracket.tree),
            node = tree?.nodes.find((one) => one.name === bracket.talent);
          if (!node) {
            complain(`no talent ${bracket.talent}`);
            continue;
          }
          if (bracket.startLevel !== next) complain(`a gap before level ${bracket.startLevel}`);
          for (; next <= bracket.endLevel; next++) {
            const spent = tree.nodes.reduce((sum, one) => sum + (ranks.get(one) ?? 0), 0);
            if (spent < node.tier * 5)
              complain(`${node.name} at ${next} with ${spent} points in ${tree.name}`);
            const before = tree.nodes.find((one) => `${one.tier}:${one.col}` === node.req);
            if (before && ranks.get(before) !== before.maxRank)
              complain(`${node.name} before ${before.name}`);
            ranks.set(node, (ranks.get(node) ?? 0) + 1);
          }
          if (bracket.points !== `${ranks.get(node)}/${node.maxRank}` || ranks.get(node) > node.maxRank)
            complain(`${node.name} has ${ranks.get(node)}, not ${bracket.points}`);
        }
        if (next !== 61) complain(`ends at level ${next - 1}`);
      }
    none(complaints);
    assert.deepEqual(
      plans.map((plan) => plan.class),
      ["druid", "hunter", "mage", "paladin", "priest", "rogue", "shaman", "warlock", "warrior"],
    );
    assert.equal(plans.flatMap((plan) => plan.specs).length, 11);
  });

const taught = (game) =>
  readTable("spells.tsv").filter((row) => row.games.includes({ forever: "F", era: "E" }[game]));

for (const [game, { plans }] of Object.entries(games))
  test(`trainers of ${game} teach what its class plans say`, () => {
    const complaints = [];
    for (const plan of plans)
      for (const { name: spec, training } of plan.specs) {
        assert.deepEqual(
          training.map((row) => row.level),
          Array.from({ length: 30 }, (_, i) => 2 * (i + 1)),
        );
        for (const { level, priority, train, skip } of training) {
          const complain = (text) => complaints.push(`${spec}, level ${level}: ${text}`);
          if ((priority === "skip-visit") !== (train.length === 0)) complain(`it is ${priority}`);
          for (const lesson of [...train, ...skip]) {
            const [, spell, rank = 1] = /^(.+?)(?: \(R(\d+)\))?$/.exec(lesson);
            const row = taught(game).find((one) => one.class === plan.class && one.spell === spell);
            const at = Number(row?.levels.split(" ")[rank - 1]);
            if (at !== level && at !== level - 1) complain(`${lesson} is taught at ${at}`);
            if (row?.first && Number(rank) === 1) complain(`${lesson} comes from a ${row.first}`);
          }
        }
      }
    none(complaints);
  });

test("the class plans of WoW Forever speak of no spell or talent that only Era has", () => {
  const namesIn = (game) => [
    ...taught(game).map((row) => row.spell),
    ...Object.values(games[game].trees).flatMap((trees) =>
      trees.flatMap(({ nodes }) => nodes.map((node) => node.name)),
    ),
  ];
  // Their trainers do not teach these skills, but the words also mean what a player does.
  const own = new Set([...namesIn("forever"), "Parry", "Dual Wield"]);
  const foreign = namesIn("era").filter((name) => !own.has(name));
  assert.ok(foreign.length > 100);
  const told = games.forever.plans.flatMap(({ specs }) =>
    specs.map((spec) => [spec.name, JSON.stringify(spec)]),
  );
  none(
    told.flatMap(([spec, text]) =>
      foreign.filter((name) => text.includes(name)).map((name) => `${spec} speaks of ${name}`),
    ),
  );
});

test("each spell that a spec wants is taught in one of the games", () => {
  const names = new Set(["forever", "era"].flatMap((game) => taught(game).map((row) => row.spell)));
  none(specs.flatMap(({ need, nice }) => [...need, ...nice]).filter((name) => !names.has(name)));
});

test("of all the orders that keep what must come first, a tour has the shortest", () => {
  const spots = [
    [0, 0],
    [90, 10],
    [20, 70],
    [60, 60],
    [10, 30],
    [80, 90],
    [40, 5],
    [55, 35],
  ];
  const seconds = spots.map(([ax, ay]) => spots.map(([bx, by]) => 10 * Math.hypot(ax - bx, ay - by)));
  const seen = [3, 3, 1, 3, 2, 3, 2]; // the first walker stands for all and weighs as much as six
  const visits = seen.map((seen, i) => ({ spot: i + 1, seen, gain: 0, least: 0, load: 0, urgent: 0 }));
  const pairs = [
    [4, 0],
    [2, 6],
    [5, 3],
  ];
  const length = (order) =>
    [6, 1].reduce((sum, weight, walker) => {
      const way = [0, ...order.filter((i) => seen[i] & (1 << walker)).map((i) => i + 1)];
      return sum + weight * way.slice(1).reduce((all, spot, i) => all + seconds[way[i]][spot], 0);
    }, 0);
  const orders = (some) =>
    some.length
      ? some.flatMap((one) => orders(some.filter((other) => other !== one)).map((rest) => [one, ...rest]))
      : [[]];
  const allowed = orders([...visits.keys()]).filter((order) =>
    pairs.every(([before, after]) => order.indexOf(before) < order.indexOf(after)),
  );
  const limits = {
    experience: 0,
    perLevel: 1,
    log: { held: 0, room: 20 },
    rounds: 20000,
    chance: new Chance(1),
  };
  const found = arrange(visits, pairs, seconds, 2, limits);
  assert.ok(allowed.some((order) => order.join() === found.join()));
  assert.ok(length(found) < Math.min(...allowed.map(length)) + 1e-6);
});
