import { computed, effect, signal, untracked, type Signal } from "@preact/signals";
import type { ArmoryBuildSave } from "../../bridge/armory";
import { normalizeFlavor } from "../../bridge/flavors";
import { serviceFlavor } from "../clients";
import { tellOfUnsaved } from "../work";
import { classesFor, findClass, maxLevelFor, raceOptions } from "./gear";
import { armoryRoute, type PlannerSeed } from "./route";
import { onlyKnownTalents, talentsOf } from "./talents";
import { hasTreesFor } from "./trees";

// The build that a player makes, and every step of it: what is changed or replaced can be had back.

/** The code that a build is published under. All steps of the build share it, and another build has its own. */
type Link = Signal<string | null>;

export type Draft = Omit<ArmoryBuildSave, "stats" | "code"> & { link: Link };

export const noLink = (): Link => signal(null);

function draftOf(seed: PlannerSeed | undefined, flavor: string): Draft {
  const of = normalizeFlavor(seed?.flavor ?? flavor);
  const className = findClass(seed?.className, classesFor(of))?.name ?? (seed?.className || "Warrior");
  const races = raceOptions(of);
  const race = seed?.race || (races[0]?.name ?? "Human");
  return {
    link: signal(seed?.code ?? null),
    flavor: of,
    title: seed?.title || (seed ? `${className} Gear & Talent Build` : "Custom Gear & Talent Build"),
    notes: seed?.notes ?? "",
    className,
    race,
    faction: seed?.faction || (races.find(({ name }) => name === race)?.faction ?? ""),
    level: seed?.level || maxLevelFor(of),
    equipment: seed?.equipment ?? [],
    talents: hasTreesFor(of)
      ? onlyKnownTalents(className, seed?.talents)
      : talentsOf(of, className, seed?.talents),
  };
}

export const draft = signal(draftOf(undefined, "forever"));
const untouched = new WeakSet([draft.value]);
/** There is something in the planner. */
export const isBegun = computed(() => !untouched.has(draft.value));

// --- Steps ---

interface Step {
  before: Draft;
  changed: string[];
}
const steps = signal<readonly Step[]>([]);
const lastStep = computed(() => steps.value.at(-1));
export const canUndo = computed(() => lastStep.value !== undefined);

const replaces = (step: Step | undefined): boolean => step?.changed.includes("link") ?? false;
/** The last step was no change of the build, but put another one in its place. */
export const isReplaced = computed(() => replaces(lastStep.value));

const remember = (changed: string[]) =>
  void (steps.value = [...steps.value, { before: draft.value, changed }]);

/** What is typed is one step, and so is a look at one class after the other. Each piece of gear and each point counts. */
export function change(news: Partial<Draft>): void {
  const changed = Object.keys(news).join();
  const isSame = changed === lastStep.value?.changed.join() && !["equipment", "talents"].includes(changed);
  const leavesPublished = news.link !== undefined && draft.value.link.value !== null;
  if (!isSame || leavesPublished) remember(Object.keys(news));
  draft.value = { ...draft.value, ...news };
}

export function undo(): void {
  if (!lastStep.value) return;
  draft.value = lastStep.value.before;
  steps.value = steps.value.slice(0, -1);
}

/** Nothing is lost with these: they are published, or still as they were opened. */
const safe = new WeakSet([draft.value]);
export const keepSafe = (published: Draft) => void safe.add(published);
tellOfUnsaved(() => {
  const replaced = steps.value.filter(replaces).map(({ before }) => before);
  return [draft.value, ...replaced].some((one) => !safe.has(one));
});

// --- Another build ---

function open(next: Draft): void {
  if (isBegun.value) remember(Object.keys(next));
  draft.value = next;
  safe.add(next);
}

export function beginAnew(flavor = draft.value.flavor): void {
  const next = draftOf(undefined, flavor);
  untouched.add(next);
  open(next);
}

/** Who comes back to the planner finds the build as it was left. */
effect(() => {
  const { mode, seed, flavor } = armoryRoute.value;
  if (mode !== "planner") return;
  untracked(() => {
    if (seed) open(draftOf(seed, flavor ?? serviceFlavor.value));
    else if (!isBegun.value) beginAnew(flavor ?? serviceFlavor.value);
  });
});
