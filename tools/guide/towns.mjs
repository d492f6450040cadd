// The steps on arriving in a town: the flight path, the inn, the shop and things to learn.
import { findSmith, train } from "./trainers.mjs";
import { mastersIn, sendTo } from "./ways.mjs";
import { pick } from "./words.mjs";
import { services, townAt } from "./world.mjs";

// Where each race learns to ride, and the nearest city. The older games sell the animals apart.
const riding = [
  { race: "orc", teacher: 4752, city: "Orgrimmar", animals: "wolves" },
  { race: "troll", teacher: 7953, city: "Orgrimmar", animals: "raptors" },
  { race: "tauren", teacher: 3690, city: "Thunder Bluff", animals: "kodos" },
  { race: "undead", teacher: 4773, city: "Orgrimmar", animals: "skeletal horses" },
  { race: "skyborne", teacher: 265756, city: "Thunder Bluff", animals: "mounts" },
];

export function arrive(book, town, who) {
  const here = services.filter((one) => one.town === town);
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
    `inn-${book.leg.key}`,
    "travel",
    `Set your hearthstone to ${town}.`,
    { ...who, players },
    { noteLabel: "Hearthstone", locations: [book.person(innkeeper, "Innkeeper")] },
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

// For things that a character learns only once. Returns the players who have not learned it yet.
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

// The steps in a town after a quest there. At low levels every new spell is worth a visit to the trainer. Later,
// players visit the trainer when they leave the town.
export function useTown(book, town, who) {
  if (who.level < 10) train(book, town, who);
}

// Some riding teachers are far away from the city, so players go there only when they have nothing left to do in it.
// Warlocks and paladins get their mount from a quest.
export function learnToRide(book, town, who) {
  for (const { race, teacher, animals } of riding.filter(({ city }) => city === town)) {
    const riders = who.players.filter(
      (one) => one.race === race && !["warlock", "paladin"].includes(one.name),
    );
    const pupils = firstTime("riding", { ...who, players: riders }, 40);
    if (!pupils) continue;
    const person = services.find((one) => one.id === teacher);
    train(book, town, pupils);
    sendTo(book, person.spot, pupils);
    const there = { ...pupils, section: person.zone };
    train(book, townAt(person.spot), there);
    const write = (price) =>
      `Time for a mount! ${person.name} teaches riding${price}. Not enough gold yet? Skip this, and come back with it.`;
    book.add(`learn-riding-${race}`, "train", write(" for 100 gold, and a mount comes with it"), there, {
      olderText: write(`, and ${animals} are sold right there`),
      noteLabel: "Mount",
      essential: true,
      locations: [book.person(person, "Trainer")],
    });
  }
}
