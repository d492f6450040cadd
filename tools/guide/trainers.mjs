// Sends players to their class trainer if there is something worth learning since their last visit.
import { classPlans } from "./plans.mjs";
import { keyOf, list } from "./words.mjs";
import { services } from "./world.mjs";

const plans = classPlans("forever");
// Older games have the same lessons with other spells.
const olderPlans = classPlans("era");
const olderSpec = (name, id) =>
  olderPlans.find((plan) => plan.class === name).specs.find((spec) => spec.id === id);

// What a spec should learn between two levels. Spells that are not worth their price are left out.
const newsOf = (spec, from, to) =>
  spec.training.filter(({ level }) => level > from && level <= to).flatMap(({ train }) => train);

// For each class and level: the highest level up to it at which there is something new to learn.
const lastLesson = new Map(
  plans.map(({ class: name, specs }) => {
    const levels = specs.flatMap(({ training }) =>
      training.filter((row) => row.train.length).map((row) => row.level),
    );
    return [
      name,
      Array.from({ length: 61 }, (_, level) => Math.max(0, ...levels.filter((one) => one <= level))),
    ];
  }),
);

// The tables have no trainers for paladins. Undead paladins are sent to these people to learn.
const mentor = (name, town, x, y) => ({
  name,
  title: "Paladin Trainer",
  asTeacher: `the paladins around ${name}`,
  spot: { zone: "Tirisfal Glades", x, y },
  town,
});
const trainers = [
  ...services,
  mentor("Aramis Hammerhand", "Deathknell", 31, 66.2),
  mentor("Shari Stilwell", "Brill", 60.2, 52.5),
];
const isTeacher = ({ title }, name) => title.toLowerCase() === `${name} trainer`;
const findTrainer = (name, town) => trainers.find((one) => one.town === town && isTeacher(one, name));

// Vendors of weapons or armor repair them.
export const findSmith = (town) =>
  services.find(
    (one) =>
      one.kind === "vendor" &&
      /(Armor|Weapon)/.test(one.title) &&
      !/Suppl/.test(one.title) &&
      one.town === town,
  );

export const teaches = ({ name }, town) => findTrainer(name, town) !== undefined;

// Whether a trainer in the town has something new for a player. `least` is the number of levels that must have passed
// since the last visit.
export const hasNews = (player, town, { levels }, least = 1) =>
  town !== null &&
  lastLesson.get(player.name)[levels[player.pair]] >= player.trained + least &&
  teaches(player, town);

// Whether a class has trainers in this zone only.
export const isTaughtOnlyIn = ({ name }, zone) =>
  trainers.every((one) => !isTeacher(one, name) || one.spot.zone === zone);

export function train(book, town, who) {
  const visits = new Map(); // players who learn the same levels
  for (const one of who.players.filter((one) => hasNews(one, town, who))) {
    const have = who.levels[one.pair];
    const level = lastLesson.get(one.name)[have];
    // The companion does not show training that is two levels below the character.
    const isOld = have >= level + 2;
    const key = `${one.trained} ${level} ${isOld}`;
    const visit = visits.get(key) ?? { level, isOld, since: one.trained, players: [] };
    visits.set(key, visit);
    visit.players.push(one);
    one.trained = level;
  }
  for (const visit of visits.values()) tell(book, town, visit, { ...who, players: visit.players });
}

function tell(book, town, { level, isOld, since, players }, who) {
  const classes = plans.filter((plan) => players.some(({ name }) => name === plan.class));
  const textVariants = [];
  const locations = [];
  for (const { class: name, specs } of classes) {
    const teacher = findTrainer(name, town);
    const audience = { classes: [name] };
    locations.push(book.spot(teacher.name, teacher.spot, "Trainer", { ...npc(teacher), audience }));
    for (const spec of specs) {
      const textFor = (one) =>
        lessonText(teacher.asTeacher ?? teacher.name, level, isOld, (end) => newsOf(one, since, end));
      const [text, olderText] = [spec, olderSpec(name, spec.id)].map(textFor);
      textVariants.push({
        audience: specs.length > 1 ? { ...audience, specs: [spec.id] } : audience,
        text,
        ...(olderText === text ? {} : { olderText }),
      });
    }
  }
  const few = classes.length < 5 ? classes.map((one) => one.class) : [];
  const id = [`train-${level}`, keyOf(town), ...few].join("-");
  const hasShopped = book.steps.slice(-12).some((step) => step.category === "supplies");
  book.add(id, "train", lessonText("your class trainer", level, isOld), who, {
    textVariants,
    ...(findSmith(town) && !hasShopped
      ? { playerNote: "Sell what you carry, and have your gear repaired." }
      : {}),
    locations,
  });
}

const npc = ({ id }) => (id ? { entityId: id, entityType: "npc" } : {});

// The card already lists what is new at this level. The text adds what the player missed at earlier levels.
function lessonText(teacher, level, isOld, news = () => []) {
  if (isOld)
    return `Learn what ${teacher} has up to level ${level}${news(level).length ? `: ${list(news(level))}` : ""}.`;
  const missed = news(level - 1);
  const text = `Train level ${level} with ${teacher}.`;
  return missed.length ? `${text} Also new since your last visit: ${list(missed)}.` : text;
}
