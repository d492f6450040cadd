// The order of the route. It is kept in route.tsv, a line for each visit, so that a correction in the tables changes only
// the steps that it is about. plan.mjs finds a better order when somebody asks for it.
import { writeFileSync } from "node:fs";

import { Journey } from "./journey.mjs";
import { nameCrowd, readCrowd } from "./people.mjs";
import { partsOf, quests } from "./quests.mjs";
import { readTable } from "./tables.mjs";
import { beginOf, measure, visitOf } from "./tour.mjs";
import { tooEarly } from "./trim.mjs";

const file = new URL("route.tsv", import.meta.url);
const columns = ["leg", "deed", "quest", "name", "who"];

// The kept visits as { leg, deed, quest, name, who }. The deed "dungeon" stands where a group leaves for the one of that
// name; `who` is empty for everybody on the leg who can do the quest.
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

// A part of a quest's work is named by its land: "work: Tanaris".
export const deedOf = ({ quest, kind }) => (quest.part ? `${kind}: ${quest.part}` : kind);
function readDeed(quest, deed) {
  const [kind, zone] = deed.split(": ");
  return { kind, quest: partsOf(quest).find(({ part }) => zone && part === zone) ?? quest };
}

// The crowd of a kept visit.
export const crowdOfLine = (leg, { quest, who }) =>
  who ? readCrowd(who) : leg.who & quests.get(+quest).crowd;

const isWhole = (leg, quest, crowd) => crowd === (leg.who & quest.crowd);

// Leads everybody along the kept order. Each leg gets its visits, with the level at which they happen; a dungeon is one of
// the visits of the leg that it lies beside.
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
