// What quests ask for, one thing after another, and where to find it.
import { readTable } from "./tables.mjs";
import { place, straight } from "./world.mjs";

// Needs without a task: the thing comes with the quest, or the player must have it before the quest is offered.
const idle = ["given", "reputation", "skill", "money"];
const things = ["get", "made", "buy", "craft"]; // what the player then has in the bags

// Reads texts such as "Redstone Basilisk 46-48", "Myzrael 44 elite" and "Bauble Container". Only names that many
// enemies share come with a range of levels.
const sourceOf = (text) => {
  const [, name, low, high, elite] = /^(.+?)(?: (\d+)(?:-(\d+))?( elite)?)?$/.exec(text);
  const level = Number(low ?? 0);
  return {
    name,
    level,
    top: +high || level,
    isAlive: level > 0,
    isKind: Boolean(high),
    isElite: Boolean(elite),
  };
};

const read = (row) => ({
  deed: row.do,
  count: +row.count,
  what: row.what,
  item: +row.item,
  sources: row.from ? row.from.split("; ").map(sourceOf) : [],
  chance: row.chance === "" ? null : +row.chance,
  place: place(row.zone, row.x, row.y),
  also: (row.also ? row.also.split("; ") : []).map((text) => place(...text.split(/[:,]/))).filter(Boolean),
  where: row.where,
});

const needs = new Map();
for (const row of readTable("needs.tsv"))
  needs.set(+row.quest, [...(needs.get(+row.quest) ?? []), read(row)]);

const workOf = (id) => (needs.get(id) ?? []).filter(({ deed }) => !idle.includes(deed));

// What proves a need of a quest that is done in parts: things in the bags, also if they were made into another one, or
// else a line of the quest log. The log has a line for each deed, in the order of the table.
function proofOf(need, all) {
  const { deed, count, what, item } = need;
  if (!things.includes(deed))
    return { line: all.filter((one) => !things.includes(one.deed)).indexOf(need) + 1 };
  if (!item) throw new Error(`needs.tsv: a part of a quest needs the item number of ${what}`);
  const made = all.find((one) => one.deed === "made" && one.sources.some(({ name }) => name.endsWith(what)));
  return { item, count, ...(made ? { madeInto: made.item } : {}) };
}
export function proofOfPart({ id, needs: own }) {
  const all = workOf(id);
  const isLast = own.every(({ deed }) => deed !== "get") && all.some(({ deed }) => deed === "get");
  return { proof: own.map((need) => proofOf(need, all)), ...(isLast ? { comesLast: true } : {}) };
}

// What proves a single need of a quest. Null if that is a thing whose item number is not known.
export function proofOfNeed(id, need) {
  if (things.includes(need.deed) && !need.item) return null;
  return { questId: id, ...proofOf(need, workOf(id)) };
}

export const asksFor = (id, deed) => (needs.get(id) ?? []).some((one) => one.deed === deed);

// The tasks of a quest. Things that are made from other things of the list count only if the player must go somewhere
// to make them.
export function needsOfQuest(id, ender) {
  const work = workOf(id);
  const isAtEnd = (place) => ender?.zone === place.zone && straight(ender, place) < 90;
  const found = work.filter(({ deed, place }) => deed !== "made" || (place && !isAtEnd(place)));
  return found.length ? found : work;
}

const placesOf = (need) => (need.place ? [need.place, ...need.also] : []);
const placeIn = (need, zone) => placesOf(need).find((one) => one.zone === zone);
// The place in this zone where the need can be met. A need may have several places, and the best one may have no map.
export const spotIn = ({ place, also }, zone) => [place, ...also].find((one) => one?.zone === zone);

// The zones where the needs can be met, each with its needs and the place of the first one. If a thing can be found in
// several zones, the one with another task is used.
export function sitesOf(needs) {
  const placed = needs.filter((need) => need.place);
  const isEverywhere = ({ zone }) => placed.every((need) => placeIn(need, zone));
  const common = placed.flatMap(placesOf).find(isEverywhere)?.zone;
  const sites = new Map();
  for (const need of placed) {
    const zone = common ?? [...sites.keys()].find((one) => placeIn(need, one)) ?? need.place.zone;
    const site = sites.get(zone) ?? { place: placeIn(need, zone), needs: [] };
    site.needs.push(need);
    sites.set(zone, site);
  }
  const [first] = sites.values();
  first?.needs.push(...needs.filter((need) => !need.place));
  return [...sites.values()];
}

// About how many enemies a player must kill for a need.
export function killsFor({ deed, count, chance }) {
  if (deed === "kill") return count || 1;
  if (deed !== "get") return 3;
  if (chance) return (count * 100) / chance;
  return count > 1 ? count * 1.2 : 4;
}

export const isRare = (need) => need.count === 1 && need.chance !== null && killsFor(need) > 15;
