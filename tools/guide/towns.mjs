// What one does on arriving in a town: the flight path, the inn, the shop, and things to learn.
import { classPlans } from "./plans.mjs";
import { mastersIn, sendTo } from "./ways.mjs";
import { list, pick } from "./words.mjs";
import { services, townAt } from "./world.mjs";

// The game's name of a home, where it differs from how one says it.
const bindName = { "the Undercity": "Undercity" };

// Where each people buys its mounts, and the city from which it is a short way.
const riding = [
  { race: "orc", teacher: 4752, city: "Orgrimmar", animals: "wolves" },
  { race: "troll", teacher: 7953, city: "Orgrimmar", animals: "raptors" },
  { race: "tauren", teacher: 3690, city: "Thunder Bluff", animals: "kodos" },
  {
    race: "undead",
    teacher: 4773,
    city: "the Undercity",
    animals: "skeletal horses",
    note: "Paladins ask their own trainer about a horse first.",
  },
  { race: "skyborne", teacher: 265756, city: "Thunder Bluff", animals: "mounts" },
];

export function arrive(book, town, who) {
  const here = services.filter((one) => townAt(one.spot) === town);
  const find = (title) => here.find((one) => title.test(one.title));
  for (const master of mastersIn(town)) learnFlight(book, master, who);
  if (book.leg.home === town) {
    const innkeeper = here.find((one) => one.kind === "innkeeper");
    moveIn(book, town, innkeeper, who);
    restock(book, find(/^(General|Trade|Food)/), findSmith(town), who);
  }
  learnFirstAid(book, find(/^First Aid Trainer$/), who);
  learnWeapons(book, find(/^Weapon Master$/), who);
}

// Who sells weapons or armor repairs them.
const findSmith = (town) =>
  services.find(
    (one) =>
      one.kind === "vendor" &&
      /(Armor|Weapon)/.test(one.title) &&
      !/Suppl/.test(one.title) &&
      townAt(one.spot) === town,
  );

const hasShopped = (book) => book.steps.slice(-12).some((step) => step.category === "supplies");

function learnFlight(book, master, who) {
  const players = who.players.filter((one) => !one.flights.has(master.id));
  if (!players.length) return;
  for (const one of players) one.flights.add(master.id);
  const text = pick(master.id, [
    `Get the flight path from ${master.name}.`,
    `Talk to ${master.name} and learn the flight path.`,
    `First things first: the flight path, from ${master.name}.`,
  ]);
  book.add(
    `flight-${master.id}`,
    "travel",
    text,
    { ...who, players },
    { noteLabel: "Flight Path", essential: true, locations: [book.person(master, "Flight master")] },
  );
}

function moveIn(book, town, innkeeper, who) {
  const players = who.players.filter((one) => one.home !== town);
  if (!innkeeper || !players.length) return;
  for (const one of players) one.home = town;
  book.add(
    `inn-${innkeeper.id}`,
    "travel",
    `Set your hearthstone to ${bindName[town] ?? town}.`,
    { ...who, players },
    { noteLabel: "Hearthstone", essential: true, locations: [book.person(innkeeper, "Innkeeper")] },
  );
}

function restock(book, vendor, smith, who) {
  const name = `shop-${book.leg.key}`;
  const buyers = vendor && firstTime(name, who, 1);
  if (!buyers) return;
  const text = `${smith ? `Let ${smith.name} repair your gear` : "Repair your gear"}, then empty your bags at ${vendor.name}`;
  const forClass = (one, end) => ({ audience: { classes: [one] }, text: text + end });
  book.add(name, "supplies", `${text} and buy food and water for the way.`, buyers, {
    textVariants: [
      forClass("hunter", " and fill up on ammunition, food and water."),
      forClass("mage", ". Food and water you make yourself."),
    ],
    locations: [book.person(vendor, "Vendor")],
  });
}

// What one learns once in a life; answers for whom it is still new.
function firstTime(lesson, who, level) {
  const players = who.players.filter((one) => !one.lessons.has(lesson));
  if (who.level < level || !players.length) return null;
  for (const one of players) one.lessons.add(lesson);
  return { ...who, players };
}

function learnFirstAid(book, teacher, who) {
  const pupils = teacher && firstTime("first-aid", who, 5);
  if (pupils)
    book.add(
      "learn-first-aid",
      "train",
      `Learn First Aid from ${teacher.name}. Bandages heal you for nothing, and cloth drops everywhere.`,
      pupils,
      { noteLabel: "First Aid", essential: true, locations: [book.person(teacher, "Trainer")] },
    );
}

const needNoWeapon = ["mage", "priest", "warlock"];

function learnWeapons(book, teacher, who) {
  const players = who.players.filter((one) => !needNoWeapon.includes(one.name));
  const pupils = teacher && firstTime("weapons", { ...who, players }, 10);
  if (pupils)
    book.add(
      "learn-weapons",
      "train",
      `${teacher.name} teaches other weapons. Learn the kind you have the best one of.`,
      pupils,
      { noteLabel: "Weapons", essential: true, locations: [book.person(teacher, "Trainer")] },
    );
}

// What a town offers once a quest is seen to there. The first spells are worth every visit; later they are learned on
// leaving.
export function useTown(book, town, who) {
  if (who.level < 10) train(book, town, who);
  learnToRide(book, town, who);
}

// Warlocks get their mount from a quest.
function learnToRide(book, town, who) {
  for (const { race, teacher, animals, note } of riding.filter(({ city }) => city === town)) {
    const riders = who.players.filter((one) => one.race === race && one.name !== "warlock");
    const pupils = firstTime("riding", { ...who, players: riders }, 40);
    if (!pupils) continue;
    const person = services.find((one) => one.id === teacher);
    train(book, town, pupils);
    sendTo(book, person.spot, pupils);
    book.add(
      `learn-riding-${race}`,
      "train",
      `You are 40: time for a mount! ${person.name} gives the lesson and sells ${animals}. Not enough gold yet? Skip this, and come back with it.`,
      { ...pupils, section: person.zone },
      {
        noteLabel: "Mount",
        essential: true,
        ...(note ? { playerNote: note } : {}),
        locations: [book.person(person, "Trainer")],
      },
    );
  }
}

// What each spec has to learn at a level, as far as it is worth the gold.
const plans = classPlans();
const newsOf = (spec, from, to) =>
  spec.training.filter(({ level, train }) => level > from && level <= to && train.length).flatMap(({ train }) => train);

// No table names the paladins' trainers. These are the people to whom undead paladins are sent to learn.
const mentor = (name, x, y) => ({
  name,
  title: "Paladin Trainer",
  asTeacher: `the paladins around ${name}`,
  spot: { zone: "Tirisfal Glades", x, y },
});
const trainers = [...services, mentor("Aramis Hammerhand", 31, 66.2), mentor("Shari Stilwell", 60.2, 52.5)];

const findTrainer = (name, town) =>
  trainers.find((one) => one.title.toLowerCase() === `${name} trainer` && townAt(one.spot) === town);

function teacherName(name, town) {
  const trainer = findTrainer(name, town);
  return trainer.asTeacher ?? trainer.name;
}

// The last level up to this one at which a class has something to learn.
const lastLesson = new Map(
  plans.map(({ class: name, specs }) => {
    const levels = specs.flatMap(({ training }) => training.filter((row) => row.train.length).map((row) => row.level));
    return [name, (level) => Math.max(0, ...levels.filter((one) => one <= level))];
  }),
);

export const hasNews = ({ name, pair, trained }, town, { levels }) =>
  town !== null && lastLesson.get(name)(levels[pair]) > trained && findTrainer(name, town) !== undefined;

// Sends each class to its trainer when there is something worth learning since the last visit.
export function train(book, town, who) {
  const visits = new Map(); // those who learn the same levels
  for (const one of who.players.filter((one) => hasNews(one, town, who))) {
    const level = lastLesson.get(one.name)(who.levels[one.pair]);
    // The companion leaves out the training of a level that lies two behind.
    const isOld = who.levels[one.pair] >= level + 2;
    const key = `${one.trained} ${level} ${isOld}`;
    const visit = visits.get(key) ?? { level, isOld, since: one.trained, players: [], classes: new Set() };
    visits.set(key, visit);
    visit.players.push(one);
    visit.classes.add(one.name);
    one.trained = level;
  }
  for (const { level, isOld, since, players, classes } of visits.values())
    book.add(
      `train-${level}-${book.leg.key}`,
      "train",
      isOld
        ? `Learn what your class trainer has up to level ${level}.`
        : `Train level ${level} with your class trainer.`,
      { ...who, players },
      {
        textVariants: plans
          .filter((plan) => classes.has(plan.class))
          .flatMap(({ class: name, specs }) =>
            specs.map((spec) => ({
              audience: { classes: [name], ...(specs.length > 1 ? { specs: [spec.id] } : {}) },
              text: isOld
                ? `Learn what ${teacherName(name, town)} has up to level ${level}: ${list(newsOf(spec, since, level))}.`
                : lessonText(level, teacherName(name, town), newsOf(spec, since, level - 1)),
            })),
          ),
        ...(findSmith(town) && !hasShopped(book)
          ? { playerNote: "Sell what you carry, and have your gear repaired." }
          : {}),
        locations: [...classes].map((name) => {
          const trainer = findTrainer(name, town);
          const audience = { classes: [name] };
          return trainer.id
            ? book.person(trainer, "Trainer", { audience })
            : book.spot(trainer.name, trainer.spot, "Trainer", { audience });
        }),
      },
    );
}

// The card lists what is new at the level itself; the words add what an earlier visit would have brought.
function lessonText(level, teacher, missed) {
  const text = `Train level ${level} with ${teacher}.`;
  return missed.length ? `${text} Also new since your last visit: ${list(missed)}.` : text;
}
