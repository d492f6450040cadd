import { dungeons } from "./dungeons.mjs";
import { phrases } from "./hints.mjs";
import { readTable } from "./tables.mjs";
import { classesOf, crowd } from "./people.mjs";
import { place } from "./world.mjs";

// The dungeon that a quest belongs to: taken on the way there, and nothing else relies on it.
const dungeonOf = new Map(dungeons.flatMap((dungeon) => dungeon.quests.map((id) => [id, dungeon])));

const numbers = (text) => (text ? text.split(",").map(Number) : []);

export const quests = new Map(readTable("quests.tsv").map((row) => {
  const races = row.races ? row.races.split(",") : null;
  const classes = row.classes ? row.classes.split(",") : null;
  const fits = ({ race }) => (!races || races.includes(race)) && (!classes || classes.some((name) => classesOf[race].includes(name)));
  const quest = {
    id: +row.id, name: row.name.replace(/\.+$/, ""), level: +row.level, min: +row.min, kind: row.kind, xp: +row.xp, zone: row.zone, isNew: row.new === "1",
    roughly: row.rough === "1",  // where it begins is known well enough to plan, not to show
    crowd: crowd(fits), races, classes, own: classes !== null && classes.length < 6,
    dungeon: dungeonOf.get(+row.id) ?? null,
    giver: row.giver, ender: row.ender, needs: row.needs,
    from: place(row.gz, row.gx, row.gy), to: place(row.ez, row.ex, row.ey), at: place(row.oz, row.ox, row.oy),
    any: numbers(/any:([\d,]+)/.exec(row.after)?.[1]), all: numbers(/all:([\d,]+)/.exec(row.after)?.[1]),
    best: numbers(/best:([\d,]+)/.exec(row.after)?.[1]),
    excludes: numbers(row.excludes),
  };
  return [quest.id, quest];
}));

// Whether something has to be done between taking the quest and bringing it back.
export const hasWork = (quest) => phrases[quest.id] !== "" && (quest.at !== null || (quest.isNew || quest.giver === quest.ender || /\d|\(from/.test(quest.needs)) && /^(get|slay|\d|head of|use|find|destroy|free|heal|tame|kill|explore|escort|sit|place|defeat)/.test(quest.needs));

// Work that nobody can say the place of: the names in brackets are all that is known.
export const isVague = (quest) => hasWork(quest) && !phrases[quest.id] && !quest.at && !/\(|^(sit|use|escort|free|find|place)/.test(quest.needs);

// So many yards across country bring one more fight.
export const fightEvery = 600;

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
