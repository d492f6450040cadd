import { dungeons } from "./dungeons.mjs";
import { killExperience } from "./experience.mjs";
import { besides, phrases } from "./hints.mjs";
import { classesOf, crowd } from "./people.mjs";
import { readTable } from "./tables.mjs";
import { place } from "./world.mjs";

// So many yards across country bring one more fight.
export const fightEvery = 600;

// The dungeon that a quest belongs to: taken on the way there, and nothing else relies on it.
const dungeonOf = new Map(dungeons.flatMap((dungeon) => dungeon.quests.map((id) => [id, dungeon])));
const list = (text) => (text ? text.split(",") : null);
const ids = (kind, text) => (list(new RegExp(`${kind}:([\\d,]+)`).exec(text)?.[1]) ?? []).map(Number);

function read(row) {
  const races = list(row.races);
  const classes = list(row.classes);
  const fits = ({ race }) =>
    (!races || races.includes(race)) && (!classes || classes.some((name) => classesOf[race].includes(name)));
  return {
    id: +row.id,
    name: row.name.replace(/\.+$/, ""),
    level: +row.level,
    min: +row.min,
    kind: row.kind,
    xp: +row.xp,
    isNew: row.new === "1",
    races,
    classes,
    crowd: crowd(fits),
    own: classes !== null && classes.length < 6, // for few classes; a quest that only one class lacks is for everyone
    dungeon: dungeonOf.get(+row.id) ?? null,
    giver: row.giver,
    ender: row.ender,
    needs: row.needs,
    from: place(row.gz, row.gx, row.gy),
    to: place(row.ez, row.ex, row.ey),
    at: place(row.oz, row.ox, row.oy),
    rough: row.rough, // which place is known well enough to plan, but not to show: "from", "to" or "at"
    any: ids("any", row.after),
    all: ids("all", row.after),
    best: ids("best", row.after),
    excludes: (list(row.excludes) ?? []).map(Number),
  };
}

export const quests = new Map(
  readTable("quests.tsv")
    .map(read)
    .map((quest) => [quest.id, quest]),
);

// Quests without a place that are done where another one is.
for (const [id, other] of Object.entries(besides)) quests.get(+id).at = quests.get(other).at;

const deeds = /^(get|slay|\d|head of|use|find|destroy|free|heal|tame|kill|explore|escort|sit|place|defeat)/;

// Whether something has to be done between taking the quest and handing it in.
export function hasWork(quest) {
  if (quest.id in phrases) return phrases[quest.id] !== "";
  if (quest.needs === `find ${quest.ender}`) return false;
  if (quest.at) return true;
  // What an older quest gives one to carry is named like something to find, but without a number or a place.
  const isDelivery = !quest.isNew && quest.giver !== quest.ender && !/\d|\(from/.test(quest.needs);
  return !isDelivery && deeds.test(quest.needs);
}

// Whose work begins the moment the quest is taken: somebody walks off, or time runs.
const walkers = [836, 2767, 1560, 5821, 5943, 6523, 6544, 6641, 665, 1173, 3525];
export const isEscort = ({ id, needs }) =>
  walkers.includes(id) || /^escort|^bring .* out alive$/.test(phrases[id] ?? needs);
export const runsOut = ({ id }) => id === 812;

// Work that nobody can say the place of: a place in brackets is all that is known.
export const isVague = (quest) =>
  hasWork(quest) && !quest.at && !phrases[quest.id] && !/\((?!from )/.test(quest.needs);

// About how many enemies fall for it: those that are asked for, more where something has to drop, and the ones in the
// way, of which there are ever more as the lands grow wilder.
export function kills(quest) {
  if (!hasWork(quest)) return 0;
  let sum = 0;
  for (const need of quest.needs.split("; ")) {
    const count = +(/^(?:get |slay |)(\d+) /.exec(need)?.[1] ?? 1);
    if (/^slay/.test(need)) sum += count;
    else if (/^(get|\d|head of)/.test(need)) sum += count > 1 ? count * 1.2 : 4;
    else sum += 3;
  }
  return Math.min(45, sum) * (1 + quest.level / 60);
}

export const killsExperience = (quest, level) => kills(quest) * killExperience(quest.level, level) * 0.9;
