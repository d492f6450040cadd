// What quests ask for, thing by thing, and where it is found.
import { readTable } from "./tables.mjs";
import { place, straight } from "./world.mjs";

// What nobody goes out for: it comes with the quest, or has to be there before the quest is offered.
const idle = ["given", "reputation", "skill", "money"];

// "Redstone Basilisk 46-48", "Myzrael 44 elite", "Bauble Container". Only kinds of enemies have several levels.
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
  sources: row.from ? row.from.split("; ").map(sourceOf) : [],
  chance: row.chance === "" ? null : +row.chance,
  place: place(row.zone, row.x, row.y),
  also: (row.also ? row.also.split("; ") : []).map((text) => place(...text.split(/[:,]/))).filter(Boolean),
  where: row.where,
});

const needs = new Map();
for (const row of readTable("needs.tsv"))
  needs.set(+row.quest, [...(needs.get(+row.quest) ?? []), read(row)]);

export const asksFor = (id, deed) => (needs.get(id) ?? []).some((one) => one.deed === deed);

// What there is to do for a quest. Things that are made of the others only count where one has to go for that.
export function needsOfQuest(id, ender) {
  const work = (needs.get(id) ?? []).filter(({ deed }) => !idle.includes(deed));
  const isAtEnd = (place) => ender?.zone === place.zone && straight(ender, place) < 90;
  const found = work.filter(({ deed, place }) => deed !== "made" || (place && !isAtEnd(place)));
  return found.length ? found : work;
}

const placesOf = (need) => (need.place ? [need.place, ...need.also] : []);
const placeIn = (need, zone) => placesOf(need).find((one) => one.zone === zone);
// Where the need is met in a land, even if its best place has no map.
export const spotIn = ({ place, also }, zone) => [place, ...also].find((one) => one?.zone === zone);

// The lands where the needs are met, each with its needs and the place of the first of them. What is found in several
// lands is got in one where something else is done anyway.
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

// About how many enemies have to fall for a need.
export function killsFor({ deed, count, chance }) {
  if (deed === "kill") return count || 1;
  if (deed !== "get") return 3;
  if (chance) return (count * 100) / chance;
  return count > 1 ? count * 1.2 : 4;
}

export const isRare = (need) => need.count === 1 && need.chance !== null && killsFor(need) > 15;
