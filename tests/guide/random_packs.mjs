// Makes random leveling packs like those of real authors, and has a simple model for following them: the first step
// that is not done is the next one.
import { readFileSync } from "node:fs";

const read = (name) => JSON.parse(readFileSync(new URL(`../../data/guide/${name}`, import.meta.url), "utf8"));
const twins = read("quest_twins.json");
const zones = Object.keys(read("zones.json")).filter((zone) => !zone.includes("'"));

/** Random numbers from 0 to 1 that are the same for each seed. */
export function randomly(seed) {
  let state = seed * 2654435761;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
  const chance = (share) => next() < share;
  const below = (most) => Math.floor(next() * most);
  const one = (list) => list[below(list.length)];
  return { chance, below, one };
}

const words = [
  "Amber",
  "Bone",
  "Copper",
  "Dust",
  "Ember",
  "Frost",
  "Grim",
  "Hollow",
  "Iron",
  "Jagged",
  "Moss",
  "Night",
];
const things = [
  "Wolves",
  "Letters",
  "Totems",
  "Banners",
  "Roots",
  "Feathers",
  "Blades",
  "Shells",
  "Runes",
  "Kegs",
];

const audiences = [
  { races: ["troll"] },
  { classes: ["hunter", "mage"] },
  { excludeClasses: ["warrior"] },
  { classes: ["warrior"] },
  { anyOf: [{ races: ["human"] }, { classes: ["warrior"] }] },
];

/**
 * A pack that follows the rules for its records. Fields that may be missing are sometimes left out. `about` is { level,
 * isForAll, isEnglish }.
 */
export function randomPack(random, { level, isForAll, isEnglish }) {
  const { chance, below, one } = random;
  const habits = {
    levels: one([0, 0.3, 1]),
    headings: chance(0.3),
    places: chance(0.8),
    extras: chance(0.5),
  };
  const steps = [];
  const open = []; // quests that were taken but not turned in
  const numbered = []; // quests for which the pack has more than their names
  const ahead = [...zones];
  const leave = () => ahead.splice(below(ahead.length), 1)[0]; // the character cannot be there before the travel step
  let zone = leave();
  let section = "Here and there";
  let count = 0;
  let reached = level;

  const place = (more) => ({ name: `Camp ${++count}`, zone, ...more });
  const spot = () => [10 + below(500) / 10, 10 + below(800) / 10];

  function write(category, text, more = {}) {
    const step = { id: `step-${steps.length + 1}`, text, section, category, ...more };
    if (chance(habits.levels)) step.targetLevel = reached;
    if (habits.extras) addExtras(step);
    if (!isForAll && chance(0.08)) step.audience = one(audiences);
    steps.push(step);
    return step;
  }

  function addExtras(step) {
    const extras = {
      secondaryCategories: ["travel"],
      conditions: ["Optional"],
      noteLabel: "Mind the gap",
      cardTitle: "Look",
      cardDetails: [{ label: "Bring", text: "bread" }, { text: "and water" }],
      chapter: "one",
      path: "cave",
      incidentalText: "Pick flowers.",
      playerNote: "It is worth it.",
      locationSummary: "There",
      locationNote: "Behind the hill",
      professionMilestone: "accept",
      optionalInstructions: { title: "Or", steps: ["swim"] },
      textVariants: [{ audience: { races: ["gnome"] }, text: "Jump." }],
      showQuestObjectives: true,
      questTracking: { variants: [{ quests: [{ id: 7, name: "Any" }] }] },
    };
    for (const [field, value] of Object.entries(extras)) if (chance(0.06)) step[field] = value;
  }

  /** Writes the quest's number in one of the ways that authors use. */
  function naming(quest, purpose) {
    const told = [{ questId: quest.id }, { questIds: [quest.id] }];
    const address = `https://quests.example/?quest=${quest.id}`;
    if (habits.places) {
      const places = [place({ purpose, coordinates: spot() })];
      told.forEach((way) => chance(0.7) && Object.assign(way, { locations: places }));
      told.push({ locations: [place({ purpose, sourceUrl: address })] });
    }
    return quest.isNamedOnly ? {} : one(told);
  }

  const kinds = {
    take() {
      let id;
      do id = 1 + below(9000);
      while (id in twins || open.some((quest) => quest.id === id) || steps.some(({ quest }) => quest === id));
      const quest = { id, name: `${one(words)} ${one(things)} ${id}` };
      quest.isNamedOnly = isEnglish && chance(0.1);
      if (!quest.isNamedOnly) numbered.push(id);
      quest.isWork = chance(0.7);
      open.push(quest);
      if (chance(0.9))
        write("accept", `Accept ${quest.name} from Gor.`, { quest: id, ...naming(quest, "Pick up") });
    },
    work() {
      const quest = open.find((one) => one.isWork);
      if (!quest) return kinds.take();
      quest.isWork = false;
      const objective = { quest: quest.name, action: "complete" };
      if (!quest.isNamedOnly) objective.questId = quest.id;
      const more = quest.isNamedOnly || chance(0.6) ? { questObjectives: [objective] } : {};
      write("objectives", `Do ${quest.name}.`, {
        quest: quest.id,
        ...naming(quest, "Objective location"),
        ...more,
      });
    },
    end() {
      const quest = one(open);
      if (!quest) return kinds.take();
      open.splice(open.indexOf(quest), 1);
      write("turn-in", `Turn in ${quest.name} to Gor.`, { quest: quest.id, ...naming(quest, "Turn in") });
    },
    travel() {
      if (chance(0.3)) return write("travel", "Follow the road, and keep to the left.");
      zone = leave();
      if (habits.headings) section = `Level ${reached}-${reached + 4}: ${zone}`;
      const locations = chance(0.5) ? { locations: [place({ coordinates: spot() })] } : {};
      write("travel", `Travel to ${zone}.`, locations);
    },
    fly: () => write(one(["travel", "note"]), "Get the flight path.", { locations: [place()] }),
    rest: () => write("note", `Set your hearthstone to Inn ${++count}.`),
    train: () => write("train", one(["Visit your trainer.", `Train level ${reached} skills.`])),
    shop: () => write("supplies", "Buy bread."),
    read: () => write("note", one(["Mind the elites.", "Eat and drink.", "This takes a while."])),
    hunt: () => write("objectives", "Hunt what you meet."),
    grow() {
      reached += 1 + below(2);
      if (chance(0.4)) write(one(["note", "objectives"]), `Grind until you reach level ${reached}.`);
    },
  };
  const often = ["take", "take", "take", "work", "work", "work", "end", "end", "end"];
  const length = 20 + below(60);
  while (steps.length < length) kinds[chance(0.75) ? one(often) : one(Object.keys(kinds))]();
  steps.push({
    id: "end",
    category: "accept",
    text: "Accept The End 9999 from Gor.",
    section,
    questId: 9999,
    quest: 9999,
  });

  addRules(random, steps.slice(1, -1));

  const pack = { id: `pack-${below(1e9)}`, name: `${one(words)} road` };
  const about = {
    tagline: "A way",
    description: "By me",
    version: "2",
    tags: ["fast"],
    author: "",
    updatedAt: 1e9 + below(1e8),
  };
  for (const [field, value] of Object.entries(about)) if (chance(0.5)) pack[field] = value;
  if (chance(0.6)) pack.faction = one(["horde", "all"]);
  const dataset = { id: pack.id, title: pack.name, steps: steps.map(({ quest, ...step }) => step) };
  if (habits.extras) {
    dataset.chapters = [{ id: "one", title: "One" }];
    dataset.paths = [{ id: "cave", title: "The cave", description: "Dark" }];
  }
  return { pack, dataset, numbered, questOf: new Map(steps.map(({ id, quest }) => [id, quest])) };
}

/** Adds a note after one step and another before a step. The status of a third one follows from earlier steps. */
function addRules({ chance, one }, steps) {
  const notes = steps.filter(({ category, questTracking }) => category === "note" && !questTracking);
  const [late, early, derived] = notes.sort(() => (chance(0.5) ? 1 : -1));
  if (!derived || chance(0.5)) return;
  const others = steps.filter((step) => !notes.includes(step));
  late.orderAfter = [{ audience: { races: ["gnome"] }, stepId: "nowhere" }, { stepId: one(others).id }];
  early.orderBefore = one(others).id;
  derived.completionFrom = others.slice(0, 2).map(({ id }) => id);
}

/** The status of a step that only follows from others. */
export function derivedStatus(statusOf, { completionFrom }) {
  const sources = (completionFrom ?? []).map(statusOf);
  if (sources.length === 0 || sources.some((status) => !status)) return undefined;
  if (sources.includes("deferred")) return "deferred";
  return sources.includes("skipped") ? "skipped" : "done";
}

/** A pack after its author has changed it some days later. */
export function newVersion(random, { dataset, questOf, numbered, ...more }) {
  const { chance, below, one } = random;
  const steps = dataset.steps.flatMap((step, place) => {
    if (place > 0 && step.id !== "end" && chance(0.04)) return [];
    const kept = chance(0.1) ? { ...step, playerNote: "Better so." } : step;
    if (!chance(0.06)) return [kept];
    const id = `new-${below(1e9)}`;
    const quest = 10_000 + below(10_000);
    const added = one([
      { category: "note", text: "Look around." },
      { category: "supplies", text: "Buy bread." },
      { category: "accept", text: `Accept New Task ${quest} from Gor.`, questId: quest },
    ]);
    if (added.questId) {
      questOf.set(id, quest);
      numbered.push(quest);
    }
    return [{ id, section: "New", ...added }, kept];
  });
  return { ...more, dataset: { ...dataset, steps }, questOf, numbered };
}

const fits = (audience, who) => {
  if (!audience) return true;
  if (!who.isKnown) return false;
  if (audience.anyOf) return audience.anyOf.some((one) => fits(one, who));
  const { races, classes, excludeClasses } = audience;
  return (
    (races?.includes(who.race) ?? true) &&
    (classes?.includes(who.class) ?? true) &&
    !excludeClasses?.includes(who.class)
  );
};

/** A character that follows a pack. */
export class Follower {
  statuses = new Map();
  clicked = new Map(); // the steps that the player has marked or opened on the page
  taken = new Set(); // quests
  worked = new Set();
  finished = new Set();

  constructor(who, level) {
    Object.assign(this, { who, level });
  }

  follow({ dataset, questOf, numbered }) {
    this.steps = dataset.steps.filter((step) => fits(step.audience, this.who));
    const move = (step, anchor, behind) => {
      if (!this.steps.some(({ id }) => id === anchor)) return;
      const others = this.steps.filter((one) => one !== step);
      others.splice(others.findIndex(({ id }) => id === anchor) + behind, 0, step);
      this.steps = others;
    };
    for (const step of [...this.steps]) if (step.orderAfter) move(step, step.orderAfter.at(-1).stepId, 1);
    for (const step of [...this.steps]) if (step.orderBefore) move(step, step.orderBefore, 0);
    this.questOf = questOf;
    this.numbered = numbered;
    this.look();
  }

  /** The game's data: the progress of the step's quest, the character's level and place. */
  isProved({ id, category, text }) {
    const quest = this.questOf.get(id);
    if (!quest) return Number(/reach level (\d+)/.exec(text)?.[1] ?? 1e9) <= this.level;
    if (this.finished.has(quest)) return true;
    if (category === "accept") return this.taken.has(quest);
    return category === "objectives" && this.worked.has(quest);
  }

  isUnderWay(id) {
    const quest = this.questOf.get(id);
    return this.taken.has(quest) && !this.finished.has(quest);
  }

  /** The status of a step for certain levels if the character is far above them. */
  outgrown({ id, text, section, targetLevel, essential, audience }) {
    const stated = targetLevel ?? /Level \d+-(\d+)/.exec(section)?.[1];
    const above = stated === undefined ? 0 : this.level - Number(stated);
    if (above <= 4 || this.isUnderWay(id) || this.clicked.has(id)) return undefined;
    if (/flight path/.test(text)) return above > 8 ? "deferred" : undefined;
    return essential || (this.questOf.get(id) && audience?.classes?.length === 1) ? undefined : "skipped";
  }

  /** Marks steps that need no action of the player. */
  look() {
    for (const [id, status] of this.statuses)
      if (status === "skipped" && !this.clicked.has(id) && this.taken.has(this.questOf.get(id)))
        this.statuses.delete(id);
    for (const step of this.steps) {
      const known = this.statuses.get(step.id);
      const isPutOff = known === "deferred" && this.questOf.get(step.id);
      const isDone = (!known || isPutOff) && this.isProved(step);
      const status = isDone ? "done" : !known && this.outgrown(step);
      if (status) this.statuses.set(step.id, status);
    }
    let front = []; // steps without a quest before the last finished one
    let isBlocked = false;
    for (const step of this.steps) {
      const quest = this.questOf.get(step.id);
      if (!quest && !this.statuses.has(step.id) && !/reach level/.test(step.text)) front.push(step);
      if (quest && !this.statuses.has(step.id)) isBlocked = true;
      const isNumbered = this.numbered.includes(quest); // otherwise it is only known that the quest was turned in
      if (isBlocked || !this.finished.has(quest) || !(isNumbered || step.category === "turn-in")) continue;
      for (const { id } of front) if (!this.clicked.has(id)) this.statuses.set(id, "done");
      front = [];
    }
    for (const step of this.steps) {
      const status = this.statuses.get(step.id) ?? derivedStatus((id) => this.statuses.get(id), step);
      if (status) this.statuses.set(step.id, status);
    }
  }

  next() {
    return this.steps.find(({ id }) => !this.statuses.has(id));
  }

  /** Without a status, the step is open again. */
  click(id, status) {
    this.clicked.set(id, status);
    if (status) this.statuses.set(id, status);
    else this.statuses.delete(id);
    this.look();
  }

  do(step) {
    const quest = this.questOf.get(step.id);
    const reached = Number(/reach level (\d+)/.exec(step.text)?.[1] ?? 0);
    this.level = Math.max(this.level, reached);
    if (quest) this.taken.add(quest);
    if (quest && step.category !== "accept") this.worked.add(quest);
    if (step.category === "turn-in") this.finished.add(quest);
    this.statuses.set(step.id, "done");
    this.look();
  }
}
