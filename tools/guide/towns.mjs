// What one does on arriving in a town: the flight path, the inn, the shop, and things to learn.
import { classesOf, members, playing } from "./people.mjs";
import { classPlans } from "./plans.mjs";
import { mastersIn } from "./ways.mjs";
import { pick } from "./words.mjs";
import { services, townAt } from "./world.mjs";

// The game's name of a home, where it differs from how one says it.
const bindName = { "the Undercity": "Undercity" };
const ridingRaces = {
  Orgrimmar: "orc",
  Durotar: "troll",
  Mulgore: "tauren",
  "Tirisfal Glades": "undead",
  "Zephras Isle": "skyborne",
};
const capitals = ["Orgrimmar", "Undercity", "Thunder Bluff"];

export function arrive(book, town, who) {
  const everyone = { ...who, classes: null };
  const isNear = (one) => townAt(one.spot) === town;
  for (const master of mastersIn(town)) learnFlight(book, master, everyone);
  if (book.leg.home === town) {
    moveIn(
      book,
      town,
      services.find((one) => one.kind === "innkeeper" && isNear(one)),
      everyone,
    );
    restock(
      book,
      services.find((one) => /^(General|Trade|Food)/.test(one.title) && isNear(one)),
      everyone,
    );
  }
  learnFirstAid(
    book,
    services.find((one) => one.title === "First Aid Trainer" && isNear(one)),
    everyone,
  );
  learnWeapons(
    book,
    services.find((one) => one.title === "Weapon Master" && isNear(one)),
    everyone,
  );
  if (capitals.includes(who.section)) learnToRide(book, everyone);
  train(book, town, everyone);
}

function learnFlight(book, master, who) {
  const crowd = who.crowd & ~book.flights.of(master.id);
  if (!crowd) return;
  book.flights.add(master.id, crowd);
  const text = pick(master.id, [
    `Get the flight path from ${master.name}.`,
    `Talk to ${master.name} and learn the flight path.`,
    `First things first: the flight path, from ${master.name}.`,
  ]);
  book.add(
    `flight-${master.id}`,
    "travel",
    text,
    { ...who, crowd },
    { noteLabel: "Flight Path", essential: true, locations: [book.person(master, "Flight master")] },
  );
}

function moveIn(book, town, innkeeper, who) {
  if (!innkeeper || (book.homes.of(town) & who.crowd) === who.crowd) return;
  for (const other of book.homes.keys()) book.homes.set(other, book.homes.of(other) & ~who.crowd);
  book.homes.add(town, who.crowd);
  book.add(`inn-${innkeeper.id}`, "travel", `Set your hearthstone to ${bindName[town] ?? town}.`, who, {
    noteLabel: "Hearthstone",
    essential: true,
    locations: [book.person(innkeeper, "Innkeeper")],
  });
}

function restock(book, vendor, who) {
  const name = `shop-${book.leg.key}`;
  const buyers = vendor && firstTime(book, name, who, 1);
  if (!buyers) return;
  const text = `Empty your bags at ${vendor.name}`;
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
function firstTime(book, lesson, who, level) {
  const crowd = who.crowd & ~book.lessons.of(lesson);
  if (who.level < level || !crowd) return null;
  book.lessons.add(lesson, crowd);
  return { ...who, crowd };
}

function learnFirstAid(book, teacher, who) {
  const pupils = teacher && firstTime(book, "first-aid", who, 5);
  if (pupils)
    book.add(
      "learn-first-aid",
      "train",
      `Learn First Aid from ${teacher.name}. Bandages heal you for nothing, and cloth drops everywhere.`,
      pupils,
      { noteLabel: "First Aid", essential: true, locations: [book.person(teacher, "Trainer")] },
    );
}

function learnWeapons(book, teacher, who) {
  const pupils = teacher && firstTime(book, "weapons", who, 10);
  if (pupils)
    book.add(
      "learn-weapons",
      "train",
      `${teacher.name} teaches other weapons. Learn the kind you have the best one of.`,
      { ...pupils, without: ["mage", "priest", "warlock"] },
      { noteLabel: "Weapons", essential: true, locations: [book.person(teacher, "Trainer")] },
    );
}

function learnToRide(book, who) {
  const pupils = firstTime(book, "riding", who, 40);
  if (!pupils) return;
  const teachers = services.filter((one) => /Riding (Instructor|Trainer)$/.test(one.title));
  book.add(
    "learn-riding",
    "train",
    "You are 40: time for a mount! Your people's riding teacher has the lesson and the animals. Warlocks and paladins ask their class trainer first.",
    pupils,
    {
      noteLabel: "Mount",
      essential: true,
      locations: teachers.map((one) => book.person(one, "Trainer", { audience: { races: [ridingRaces[one.zone]] } })),
    },
  );
}

// The levels at which a class has something worth learning.
const worthwhile = new Map(
  classPlans().map(({ class: name, specs }) => {
    const rows = specs.flatMap((spec) => spec.training).filter((row) => row.priority !== "skip-visit");
    return [name, [...new Set(rows.map((row) => row.level))].sort((a, b) => a - b)];
  }),
);

// Sends each class to its trainer when there is something worth learning since the last visit.
export function train(book, town, who) {
  const visits = new Map(); // level -> [class, trainer or none]
  for (const [name, levels] of worthwhile) {
    const trainer = services.find((one) => one.title.toLowerCase() === `${name} trainer` && townAt(one.spot) === town);
    // No table names the paladins' trainers; Brill is where undead paladins are sent to learn.
    const isKnown = trainer || (name === "paladin" && ["Brill", "the Undercity"].includes(town));
    const keys = members(playing(who.crowd, name)).map(({ race, start }) => `${race} ${start} ${name}`);
    const level = levels.findLast((one) => one <= who.level);
    const last = Math.min(...keys.map((key) => book.trained.get(key) ?? 0));
    if (!isKnown || !keys.length || !(level - last >= (who.level < 14 ? 2 : 4))) continue;
    for (const key of keys) book.trained.set(key, level);
    visits.set(level, [...(visits.get(level) ?? []), [name, trainer]]);
  }
  const all = new Set(members(who.crowd).flatMap(({ race }) => classesOf[race]));
  for (const [level, some] of visits) {
    const names = some.map(([name]) => name);
    const audience = (name) => ({ classes: [name] });
    book.add(
      `train-${level}-${book.leg.key}`,
      "train",
      `Train level ${level} with your class trainer.`,
      { ...who, classes: names.length === all.size ? null : names },
      {
        textVariants: some.map(([name, trainer]) => ({
          audience: audience(name),
          text: `Train level ${level} with ${trainer?.name ?? "the paladin trainer in Brill"}.`,
        })),
        locations: some
          .filter(([, trainer]) => trainer)
          .map(([name, trainer]) => book.person(trainer, "Trainer", { audience: audience(name) })),
      },
    );
  }
}
