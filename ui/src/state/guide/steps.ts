import { inGame, type ByGame } from "../../bridge/flavors";
import type { GuideLocation, GuideQuestObjective, GuideStep, GuideTrackerQuest } from "../../bridge/records";
import { entryOf } from "../keyed";
import { startTitle } from "./playable";

// Reads the texts of a route's steps. The core has already removed the parts for other characters.

const oneDecimal = (number: number): string => number.toFixed(1).replace(/\.0$/, "");

export function locationLabel({ zone, coordinates, area, note }: GuideLocation): string {
  let place = "";
  if (coordinates && coordinates.length >= 2) {
    place = ` (${coordinates.slice(0, 2).map(oneDecimal).join(", ")})`;
  } else if (area && area.length >= 4) {
    const [left, top, right, bottom] = area.map(oneDecimal);
    place = ` (${left}–${right}, ${top}–${bottom})`;
  }
  return `${zone}${place}${note ? ` — ${note}` : ""}`;
}

/** Packs come from strangers, and the ids become part of scripts for the game. So only numbers are accepted. */
const isId = (id: number | null | undefined): id is number => Number.isSafeInteger(id) && id! > 0;

/** Newer clients need the quest's id for this, older ones its place in the log. */
const byId = (ids: string) =>
  "local q=C_QuestLog for i=q.GetNumQuestWatches(),1,-1 do " +
  "q.RemoveQuestWatch(q.GetQuestIDForQuestWatchIndex(i)) end " +
  `for _,id in ipairs({${ids}}) do if q.IsOnQuest(id) then q.AddQuestWatch(id) end end`;
const byPlace = (ids: string) =>
  "for i=GetNumQuestWatches(),1,-1 do RemoveQuestWatch(GetQuestIndexForWatch(i)) end " +
  `for _,id in ipairs({${ids}}) do local i=GetQuestLogIndexByID(id) if i>0 then AddQuestWatch(i) end end`;
const trackers: ByGame<typeof byId> = {
  forever: byId,
  retail: byId,
  mists: byPlace,
  burning_crusade: byPlace,
  era: byPlace,
};

interface QuestTracker {
  quests: GuideTrackerQuest[];
  /** A script that makes the game watch exactly these quests. */
  command: string;
}

export function questTrackerMacro(step: GuideStep, flavor?: string): QuestTracker | null {
  const variant = step.questTracking?.variants[0];
  const quests = variant?.quests.filter(({ id }) => isId(id)) ?? [];
  if (quests.length === 0) return null;
  const ids = quests.map(({ id }) => id).join(",");
  const track = inGame(trackers, flavor) ?? byId;
  return { quests, command: `/run ${track(ids)}` };
}

/** The level of the training that a step is for. */
export function trainingLevelOf(step: GuideStep): number | null {
  if (step.category !== "train") return null;
  const found = /train level (\d+)/i.exec(step.text) ?? /level (\d+)/i.exec(step.section);
  const level = Number(found?.[1]);
  return level >= 2 && level <= 60 ? level : null;
}

// --- Words and colours ---

interface StepCategory {
  label: string;
  short: string;
  color: string;
}

export const stepCategories: Record<string, StepCategory> = {
  accept: { label: "Accept quest", short: "Accept", color: "#eab308" },
  objectives: { label: "Quest objectives", short: "Objectives", color: "#f97316" },
  "turn-in": { label: "Turn in quest", short: "Turn in", color: "#22c55e" },
  travel: { label: "Travel", short: "Travel", color: "#38bdf8" },
  train: { label: "Train and learn", short: "Train", color: "#a855f7" },
  supplies: { label: "Supplies and inventory", short: "Supplies", color: "#14b8a6" },
  note: { label: "Route note", short: "Note", color: "#94a3b8" },
};
export const categoryOf = (id: string): StepCategory => entryOf(stepCategories, id) ?? stepCategories.note!;

type Action = readonly [label: string, explanation: string];
const actions: Record<string, Action> = {
  progress: ["PROGRESS", "Optional progress along the way. Continue even if incomplete."],
  partial: ["PARTIALLY COMPLETE", "Finish every listed objective now; other objectives come later."],
  complete: ["COMPLETE", "Finish the remaining quest objectives before moving on."],
  start: ["START", "Start the quest or its preparation as instructed."],
  follow: ["FOLLOW", "Follow the listed quest instruction."],
};
export const actionOf = ({ action }: GuideQuestObjective): Action =>
  entryOf(actions, action) ?? actions.complete!;

/** The text of a step, without an action at its beginning that the badge already shows. */
export const instructionOf = ({ instruction }: GuideQuestObjective): string =>
  (instruction ?? "").replace(/^(PROGRESS|PARTIALLY COMPLETE|COMPLETE|START|FOLLOW):\s*/i, "");

const titled = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** A race or class in the form in which players write it. */
export const raceLabel = (id: string): string => (id === "nightelf" ? "Night Elf" : titled(id));

export const startLabel = (start: string): string => startTitle(start) ?? raceLabel(start);
