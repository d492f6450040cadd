import { isAmidElites } from "./dangers.mjs";
import { dungeons } from "./dungeons.mjs";
import { killExperience } from "./experience.mjs";
import { besides, phrases } from "./hints.mjs";
import { asksFor, killsFor, needsOfQuest, sitesOf } from "./needs.mjs";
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
  const id = +row.id;
  const to = place(row.ez, row.ex, row.ey);
  const needs = needsOfQuest(id, to);
  const sites = sitesOf(needs);
  return {
    id,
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
    dungeon: dungeonOf.get(id) ?? null,
    giver: row.giver,
    ender: row.ender,
    from: place(row.gz, row.gx, row.gy),
    to,
    rough: row.rough, // which place is known well enough to plan, but not to show: "from" or "to"
    needs,
    sites,
    at: sites[0]?.place ?? null, // where the work is, or the first part of it
    needsStanding: asksFor(id, "reputation"),
    any: ids("any", row.after),
    all: ids("all", row.after),
    not: ids("not", row.after),
    best: [], // what only comes before it: see below
    next: (list(row.next) ?? []).map(Number), // once one of these is taken, nobody offers the quest any more
    excludes: (list(row.excludes) ?? []).map(Number),
  };
}

export const quests = new Map(
  readTable("quests.tsv")
    .map(read)
    .map((quest) => [quest.id, quest]),
);

// What merely leads to a quest comes before it or never.
for (const quest of quests.values())
  for (const later of quest.next.map((id) => quests.get(id)).filter(Boolean))
    if (![...later.any, ...later.all].includes(quest.id)) later.best.push(quest.id);

// Whoever does it outside a dungeon fights elites: those that it asks for, or those around the place.
for (const quest of quests.values())
  quest.isElite =
    quest.kind === "Elite" ||
    (quest.kind !== "Dungeon" &&
      quest.dungeon === null &&
      (quest.needs.some(({ sources }) => sources[0]?.isElite) ||
        quest.sites.some(({ place }) => isAmidElites(place, quest.level))));

// Quests without a place that are done where another one is.
for (const [id, other] of Object.entries(besides)) {
  const { at, sites } = quests.get(other);
  Object.assign(quests.get(+id), { at, sites: sites.slice(0, 1) });
}

// Whether something has to be done between taking the quest and handing it in.
export const hasWork = ({ id, needs }) => (id in phrases ? phrases[id] !== "" : needs.length > 0);

// A quest with needs in several lands has a part for each of them.
export function partsOf(quest) {
  if (quest.sites.length < 2) return [quest];
  return quest.sites.map((site) => ({
    ...quest,
    needs: site.needs,
    at: site.place,
    sites: [site],
    part: site.place.zone,
  }));
}

// Whose work begins the moment the quest is taken: somebody walks off, or time runs.
const walkers = [836, 2767, 1560, 5821, 5943, 6523, 6544, 6641, 665, 1173, 3525];
// The quests that only WoW Forever has: their ids begin far above those of the older games.
export const isOfForever = (id) => id >= 70_000;

export const isEscort = ({ id, needs }) =>
  walkers.includes(id) ||
  (id in phrases
    ? /^bring .* out alive$/.test(phrases[id])
    : needs.some(({ deed, what }) => deed === "escort" || what.startsWith("escort ")));
export const runsOut = ({ id }) => id === 812;

// Work that nobody can say the place of: a place in brackets is all that is known.
export const isVague = (quest) =>
  hasWork(quest) && !quest.at && !phrases[quest.id] && !quest.needs.some(({ where }) => where);

// About how many enemies fall for it: those that are asked for, more where something has to drop, and the ones in the
// way, of which there are ever more as the lands grow wilder.
export function kills(quest) {
  if (!hasWork(quest)) return 0;
  const sum = quest.needs.reduce((all, need) => all + killsFor(need), 0);
  return Math.min(45, sum) * (1 + quest.level / 60);
}

export const killsExperience = (quest, level) => kills(quest) * killExperience(quest.level, level) * 0.9;
