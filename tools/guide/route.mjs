// The order of the route. route.tsv has one line for each visit, so that a correction in the tables only changes the
// steps that it is about. plan.mjs looks for a better order if somebody runs it.
import { writeFileSync } from "node:fs";

import { Journey } from "./journey.mjs";
import { nameCrowd, readCrowd } from "./people.mjs";
import { partsOf, quests } from "./quests.mjs";
import { readTable } from "./tables.mjs";
import { beginOf, measure, visitOf } from "./tour.mjs";
import { tooEarly } from "./trim.mjs";

const file = new URL("route.tsv", import.meta.url);
const columns = ["leg", "deed", "quest", "name", "who"];

// The stored visits as { leg, deed, quest, name, who }. The deed "dungeon" means that a group leaves for the dungeon
// `name`. If `who` is empty, the visit is for everybody on the leg who can do the quest.
export const readRoute = () => readTable("route.tsv");

export function keepRoute(parts) {
  const lines = parts.flatMap(({ leg, visits }) => visits.flatMap((visit) => toLines(leg, visit)));
  const cells = [columns, ...lines].map((line) => line.join("\t"));
  writeFileSync(file, `${cells.join("\n")}\n`);
}

function toLines(leg, { dungeon, quest, kind, crowd }) {
  if (dungeon)
    return [
      [leg.name, "dungeon", "", dungeon.leg.name, ""],
      ...dungeon.visits.flatMap((visit) => toLines(dungeon.leg, visit)),
    ];
  const who = isWhole(leg, quest, crowd) ? "" : nameCrowd(crowd);
  return [[leg.name, deedOf({ quest, kind }), quest.id, quest.name, who]];
}

// If a quest has parts in several zones, a part is named after its zone: "work: Tanaris".
export const deedOf = ({ quest, kind }) => (quest.part ? `${kind}: ${quest.part}` : kind);
function readDeed(quest, deed) {
  const [kind, zone] = deed.split(": ");
  return { kind, quest: partsOf(quest).find(({ part }) => zone && part === zone) ?? quest };
}

// The crowd of a stored visit.
export const crowdOfLine = (leg, { quest, who }) =>
  who ? readCrowd(who) : leg.who & quests.get(+quest).crowd;

const isWhole = (leg, quest, crowd) => crowd === (leg.who & quest.crowd);

// Follows the stored order with all players. Returns the legs with their visits and the level at each visit. A dungeon
// is one of the visits of a leg nearby.
export function followRoute(legs) {
  const lines = readRoute();
  const linesOf = (leg) => lines.filter((line) => line.leg === leg.name);
  const journey = new Journey();
  const parts = new Map();
  for (const leg of legs) parts.set(leg.name, followLeg(leg, linesOf(leg), journey));
  const hosts = [...parts.values()].filter(({ leg }) => !leg.path);
  for (const part of hosts)
    part.visits = linesOf(part.leg).map((line, i) => {
      if (line.deed !== "dungeon") return part.visits[i];
      const dungeon = parts.get(line.name);
      dungeon.leg.chapter = part.leg.chapter;
      return { dungeon };
    });
  return hosts;
}

function followLeg(leg, lines, journey) {
  const visits = lines.map((line) => {
    if (line.deed === "dungeon") return null;
    const known = quests.get(+line.quest);
    if (!known)
      throw new Error(`route.tsv, ${leg.name}: no table has the quest ${line.quest} (${line.name})`);
    const { kind, quest } = readDeed(known, line.deed);
    return visitOf(leg, quest, kind, crowdOfLine(leg, line));
  });
  const own = visits.filter(Boolean);
  const level = journey.level(leg.who);
  for (const visit of own) measure(visit, leg, level + 1);
  tooEarly(leg, journey, own);
  journey.live(leg, own, beginOf(leg, journey, own));
  return { leg, visits, experience: [...journey.experience] };
}
