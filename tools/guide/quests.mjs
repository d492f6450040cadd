import { isAmidElites } from "./dangers.mjs";
import { dungeons } from "./dungeons.mjs";
import { killExperience } from "./experience.mjs";
import { besides, phrases } from "./hints.mjs";
import { asksFor, killsFor, needsOfQuest, sitesOf } from "./needs.mjs";
import { classesOf, crowd } from "./people.mjs";
import { readTable } from "./tables.mjs";
import { place } from "./world.mjs";

// On the way across country, a player has one fight for each distance of so many yards.
export const fightEvery = 600;

// The dungeon of each dungeon quest. Such a quest is taken on the way to its dungeon, and only other dungeon quests may
// need it.
const dungeonOf = new Map(dungeons.flatMap((dungeon) => dungeon.quests.map((id) => [id, dungeon])));
const list = (text) => (text ? text.split(",") : null);
const ids = (kind, text) => (list(new RegExp(`${kind}:([\\d,]+)`).exec(text)?.[1]) ?? []).map(Number);

// The names of quests that WoW Forever calls otherwise.
const olderNames = { 5644: "Devouring Plague", 5646: "Devouring Plague", 5679: "Devouring Plague" };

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
    olderName: olderNames[id] ?? null,
    level: +row.level,
    min: +row.min,
    kind: row.kind,
    xp: +row.xp,
    isNew: row.new === "1",
    races,
    classes,
    crowd: crowd(fits),
    // Whether the quest is for a few classes only; a quest that a single class cannot do counts as one for everyone.
    own: classes !== null && classes.length < 6,
    dungeon: dungeonOf.get(id) ?? null,
    giver: row.giver,
    ender: row.ender,
    from: place(row.gz, row.gx, row.gy),
    to,
    rough: row.rough, // which place is known well enough to plan, but not to show: "from", "at" or "to"
    needs,
    sites,
    at: sites[0]?.place ?? null, // the place of the task, or of its first part
    needsStanding: asksFor(id, "reputation"),
    any: ids("any", row.after),
    all: ids("all", row.after),
    not: ids("not", row.after),
    best: [], // quests that lead to this one but are not required; filled in below
    next: (list(row.next) ?? []).map(Number), // quests that end the offer of this one as soon as they are taken
    excludes: (list(row.excludes) ?? []).map(Number),
  };
}

export const quests = new Map(
  readTable("quests.tsv")
    .map(read)
    .map((quest) => [quest.id, quest]),
);

// Some quests only lead to another one. After that one is taken, they are no longer offered, so they must come before
// it.
for (const quest of quests.values())
  for (const later of quest.next.map((id) => quests.get(id)).filter(Boolean))
    if (![...later.any, ...later.all].includes(quest.id)) later.best.push(quest.id);

// A quest counts as elite if a player outside a dungeon must fight elites for it, because it asks for them or because
// they stand around its place.
for (const quest of quests.values())
  quest.isElite =
    quest.kind === "Elite" ||
    (quest.kind !== "Dungeon" &&
      quest.dungeon === null &&
      (quest.needs.some(({ sources }) => sources[0]?.isElite) ||
        quest.sites.some(({ place }) => isAmidElites(place, quest.level))));

// Some quests have no place of their own. They get that of another quest.
for (const [id, other] of Object.entries(besides)) {
  const { at, sites } = quests.get(other);
  Object.assign(quests.get(+id), { at, sites: sites.slice(0, 1) });
}

// Whether there is a task between taking the quest and turning it in.
export const hasWork = ({ id, needs }) => (id in phrases ? phrases[id] !== "" : needs.length > 0);

// If the things for a quest are in several zones, it has one part for each zone.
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

// Quests whose task starts at the moment they are taken, because somebody walks off or a timer runs.
const walkers = [836, 2767, 1560, 5821, 5943, 6523, 6544, 6641, 665, 1173, 3525];
// Quests that only exist in WoW Forever. Their ids are far higher than those of the older games.
export const isOfForever = (id) => id >= 70_000;

export const isEscort = ({ id, needs }) =>
  walkers.includes(id) ||
  (id in phrases
    ? /^bring .* out alive$/.test(phrases[id])
    : needs.some(({ deed, what }) => deed === "escort" || what.startsWith("escort ")));
export const runsOut = ({ id }) => id === 812;

// Whether the place of the task is not known. A place in brackets is only a guess.
export const isVague = (quest) =>
  hasWork(quest) && !quest.at && !phrases[quest.id] && !quest.needs.some(({ where }) => where);

// About how many enemies a player kills for the quest: those that it asks for, more if a thing must drop, and those on
// the way. In zones of higher levels there are more of them.
export function kills(quest) {
  if (!hasWork(quest)) return 0;
  const sum = quest.needs.reduce((all, need) => all + killsFor(need), 0);
  return Math.min(45, sum) * (1 + quest.level / 60);
}

export const killsExperience = (quest, level) => kills(quest) * killExperience(quest.level, level) * 0.9;
