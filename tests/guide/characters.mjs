// The guide's data, and all characters that can follow it.
import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { quests } from "../../tools/guide/quests.mjs";

export const read = (name) =>
  JSON.parse(readFileSync(new URL(`../../data/${name}`, import.meta.url), "utf8"));
export const base = read("guide/forever_guide.json"),
  rest = read("guide/forever_guide_30_60.json");
export const steps = [...base.steps, ...rest.steps];

const classesOf = {
  tauren: "druid hunter shaman warrior",
  orc: "hunter mage rogue shaman warlock warrior",
  troll: "hunter mage priest rogue shaman warlock warrior",
  undead: "mage paladin priest rogue warlock warrior",
  skyborne: "druid hunter mage rogue shaman warrior",
};
export const characters = Object.entries(classesOf).flatMap(([race, names]) =>
  names.split(" ").flatMap((name) =>
    ["tauren", "durotar"].map((start) => ({
      race,
      class: name,
      start,
      leg: start === "tauren" ? "mulgore" : "durotar",
    })),
  ),
);

export function fits(audience, character) {
  if (!audience) return true;
  if (audience.anyOf) return audience.anyOf.some((one) => fits(one, character));
  return (
    (!audience.legs || audience.legs.includes(character.leg)) &&
    (!audience.races || audience.races.includes(character.race)) &&
    (!audience.classes || audience.classes.includes(character.class)) &&
    !audience.excludeClasses?.includes(character.class)
  );
}

export const routeOf = (character, withDungeons) =>
  steps.filter((step) => fits(step.audience, character) && (withDungeons || !step.path));
export const idsOf = (step) => step.questIds ?? (step.questId ? [step.questId] : []);
export const questsOf = (step) => idsOf(step).map((id) => quests.get(id));
export const say = ({ race, class: name, start }) => `${race} ${name} from ${start}`;
export const none = (complaints) =>
  assert.equal(
    complaints.length,
    0,
    `${complaints.length} complaints\n${complaints.slice(0, 40).join("\n")}`,
  );
