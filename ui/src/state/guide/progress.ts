import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { GuidePath, GuideStep, GuideUpNext } from "../../bridge/records";
import { draftIn } from "../drafts";
import { showError } from "../toast";
import { folded } from "../../words";
import { entryOf } from "../keyed";
import { during } from "../work";
import { changeGuide, changeCharacter, character, dataset, live, state } from "./guide";
import { guideStepState, withStepState, type Progress, type StepState } from "./marks";
import { highestLevel } from "./settings";

/** A step of the route, with its number. The first one is 1. */
export interface RouteStep {
  step: GuideStep;
  position: number;
  state: StepState;
  /**
   * Set if the step is skipped because the player skipped its quests earlier. It returns if the player takes them
   * again.
   */
  isLeftOut: boolean;
}

/**
 * Sorts the steps for the page. `upNext` has the steps that the character can do next, if the game's data are known.
 * Otherwise the route's order is used, without the steps that have to wait.
 */
export function summarize(
  route: readonly GuideStep[],
  progress: Progress,
  leftOut: readonly string[] = [],
  upNext: GuideUpNext = { steps: [] },
  waiting: readonly string[] = [],
) {
  const without = new Set(leftOut);
  const steps = route.map((step, index): RouteStep => {
    const state = guideStepState(progress, step);
    const isLeftOut = !state && without.has(step.id);
    return { step, position: index + 1, state: isLeftOut ? "skipped" : state, isLeftOut };
  });
  const count = (wanted: StepState) => steps.filter(({ state }) => state === wanted).length;
  const deferred = steps.filter(({ state }) => state === "deferred");
  const finished = steps.filter(({ state }) => state === "done" || state === "skipped");
  const open = steps.filter(({ state }) => !state);
  // With a full quest log, a postponed step can be the next one.
  const left = new Map([...open, ...deferred].map((row) => [row.step.id, row]));
  const possible = upNext.steps.flatMap((id) => left.get(id) ?? []);
  const ahead = possible.length > 0 ? possible : open.filter(({ step }) => !waiting.includes(step.id));
  const nextLevel = open.length > 0 ? upNext.level : undefined;
  return {
    steps,
    finished,
    done: count("done"),
    skipped: count("skipped"),
    deferred,
    next: nextLevel ? undefined : ahead[0],
    then: ahead.slice(1, 4),
    /** Set if no step is possible now: the level at which there are more. */
    nextLevel,
    percent: steps.length > 0 ? Math.round((finished.length / steps.length) * 100) : 0,
  };
}
export type Summary = ReturnType<typeof summarize>;

export const summary = computed(() =>
  summarize(
    dataset.value?.steps ?? [],
    character.value?.progress ?? {},
    state.value?.leftOut.steps,
    state.value?.upNext,
    state.value?.leftOut.waiting,
  ),
);

/** The character's level, or the level that the route expects if the game has not told it. */
export const currentLevel = computed(() => live.value?.level || summary.value.next?.step.targetLevel || 1);

/**
 * Whether the next step is too easy for the character, for example after an evening in dungeons, and a catch-up would
 * skip any.
 */
export const hasOutgrown = computed(() => {
  const nextLevel = summary.value.next?.step.targetLevel;
  return !!state.value?.canCatchUp && !!nextLevel && currentLevel.value >= nextLevel + 2;
});

// --- What the player marks ---

/** Marks a step of the guide. The page shows the mark at once, before the core has answered. */
export async function mark(step: GuideStep, status: StepState): Promise<void> {
  const [known, marked] = [state.value, character.value];
  if (!known || !marked) return;
  if (status !== "deferred") noteOn(step.id).discard();
  const progress = withStepState(marked.progress, step, status);
  const characters = known.characters.map((one) => (one === marked ? { ...one, progress } : one));
  const steps = known.upNext.steps.filter((id) => !status || id !== step.id);
  await changeGuide(
    (client) => desktopApi.setGuideStepStatus(client, marked.id, step.id, status || null),
    "",
    {
      ...known,
      characters,
      upNext: { ...known.upNext, steps },
    },
  );
}

export const undo = () => changeCharacter(desktopApi.undoGuideProgress);
export const redo = () => changeCharacter(desktopApi.redoGuideProgress);

export const setActiveStep = (stepId: string) =>
  changeCharacter(
    (client, id) => desktopApi.setGuideActiveStep(client, id, stepId),
    "Active step updated (Undo is available).",
  );

/** The note for a step that the player postpones. */
export const noteOn = (stepId: string) =>
  draftIn(`note ${state.value?.activePackId} ${character.value?.id} ${stepId}`, {
    note: entryOf(character.value?.stepNotes ?? {}, stepId) ?? "",
  });

export const saveNote = (stepId: string): Promise<boolean> =>
  noteOn(stepId).send(({ note }) =>
    changeCharacter(
      (client, id) => desktopApi.setGuideStepNote(client, id, stepId, note),
      "Saved deferred step note.",
    ),
  );

export const catchingUp = signal(false);

/** Without a level, the one from the game is used. */
export async function catchUp(level: number | null = null): Promise<void> {
  await during(catchingUp, true, () =>
    changeCharacter((client, id) => desktopApi.catchUpGuideByLevel(client, id, level)),
  );
}

export async function catchUpTo(text: string): Promise<void> {
  const level = Number(text);
  const highest = highestLevel.value;
  if (Number.isInteger(level) && level >= 2 && level <= highest) await catchUp(level);
  else showError(`Enter a level between 2 and ${highest}.`);
}

// --- Which steps are listed ---

/** How many finished steps are shown. */
export const finishedChoices = [
  ["hidden", "Hide"],
  ["recent-5", "Last 5"],
  ["recent-10", "Last 10"],
  ["recent-15", "Last 15"],
  ["all", "All"],
] as const;
type FinishedChoice = (typeof finishedChoices)[number][0];

interface StepFilter {
  finished: FinishedChoice;
  /** Ids of categories and chapters, or "all". */
  category: string;
  chapter: string;
  query: string;
}

export const finished = signal<FinishedChoice>("recent-5");
export const category = signal("all");
export const chosenChapter = signal("all");
/** The chosen chapter. If another guide does not have it, all steps are shown. */
export const chapter = computed(() => {
  const chapters = dataset.value?.chapters ?? [];
  const isHere = chapters.length > 1 && chapters.some(({ id }) => id === chosenChapter.value);
  return isHere ? chosenChapter.value : "all";
});
export const query = signal("");

/** Shows every open step, and clears the search. */
export function clearFilters(): void {
  category.value = chosenChapter.value = "all";
  query.value = "";
}

/** All texts of a step that the search looks at. */
function wordsOf({ text, section, locations, questObjectives }: GuideStep): string {
  const places = locations?.flatMap(({ name, zone }) => [name, zone]) ?? [];
  const quests = questObjectives?.map(({ quest }) => quest) ?? [];
  return [text, section, ...places, ...quests].join("\n");
}

const words = computed(() => new Map(dataset.value?.steps.map((step) => [step.id, folded(wordsOf(step))])));

export function findSteps(
  { steps, finished }: Summary,
  filter: StepFilter,
  wordsOf: (step: GuideStep) => string,
): RouteStep[] {
  const wanted = folded(filter.query.trim());
  const isAny = !wanted && filter.category === "all" && filter.chapter === "all";
  const recent = Number(filter.finished.split("-")[1] ?? 0);
  const shown = new Set(filter.finished === "all" ? finished : recent > 0 ? finished.slice(-recent) : []);
  return steps.filter((row) => {
    const { step, state } = row;
    if (state === "deferred") return false;
    if (isAny) return !state || shown.has(row);
    const categories = [step.category, ...step.secondaryCategories];
    return (
      (filter.chapter === "all" || step.chapter === filter.chapter) &&
      (filter.category === "all" || categories.includes(filter.category)) &&
      (!wanted || wordsOf(step).includes(wanted))
    );
  });
}

/** The steps of a side route, such as a dungeon, with its name above them. */
export interface PathGroup {
  /** Identifies the group, because a path may have several. */
  key: string;
  path: GuidePath;
  steps: RouteStep[];
}

/** Neighbouring steps of the same side route become a group. Other steps stay single. */
export function groupByPath(
  steps: readonly RouteStep[],
  paths: readonly GuidePath[],
): (RouteStep | PathGroup)[] {
  const known = new Map(paths.map((path) => [path.id, path]));
  const groups: (RouteStep | PathGroup)[] = [];
  for (const row of steps) {
    const path = known.get(row.step.path ?? "");
    const last = groups.at(-1);
    if (!path) groups.push(row);
    else if (last && "path" in last && last.path === path) last.steps.push(row);
    else groups.push({ key: `${path.id}:${row.step.id}`, path, steps: [row] });
  }
  return groups;
}

export const listed = computed(() => {
  const filter = {
    finished: finished.value,
    category: category.value,
    chapter: chapter.value,
    query: query.value,
  };
  const found = findSteps(summary.value, filter, ({ id }) => words.value.get(id) ?? "");
  return groupByPath(found, dataset.value?.paths ?? []);
});
