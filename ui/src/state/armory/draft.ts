import { computed, effect, signal, untracked } from "@preact/signals";
import type { ArmoryBuildSave, ForeignTalents, TalentBuild } from "../../bridge/armory";
import { normalizeFlavor } from "../../bridge/flavors";
import { serviceFlavor } from "../clients";
import { keep, readKept } from "../drafts";
import { newId } from "../keyed";
import { classesFor, findClass, maxLevelFor, raceOptions } from "./gear";
import { armoryRoute, type PlannerSeed } from "./route";
import { gameOfOlder, talentsToPlan } from "./talents";

// The build that a player is making, with all steps. Everything that was changed or replaced can be undone, also on the
// next day.

export interface Build extends Omit<ArmoryBuildSave, "stats" | "code" | "talents"> {
  /** All steps of one build have the same id. */
  id: string;
  /** They can belong to another game than the build. Then they wait until the player chooses that game again. */
  talents: TalentBuild;
  /**
   * The talents of a published build until the player changes them. The program may not know all of them, so they are
   * kept as they came.
   */
  publishedTalents?: ForeignTalents | null;
  /** Set if the player has not changed anything yet. */
  isNew?: boolean;
  /** Set if the step to this build only took back the talent point that was learned last. */
  hasPointBack?: boolean;
}

export const newBuildId = () => newId("build");

function buildOf(seed: PlannerSeed | undefined, flavor: string): Build {
  const of = normalizeFlavor(seed?.flavor ?? flavor);
  const className = findClass(seed?.className, classesFor(of))?.name ?? (seed?.className || "Warrior");
  const races = raceOptions(of);
  const race = seed?.race || (races[0]?.name ?? "Human");
  return {
    id: newBuildId(),
    flavor: of,
    title: seed?.title || (seed ? `${className} Gear & Talent Build` : "Custom Gear & Talent Build"),
    notes: seed?.notes ?? "",
    className,
    race,
    faction: seed?.faction || (races.find(({ name }) => name === race)?.faction ?? ""),
    level: seed?.level || maxLevelFor(of),
    equipment: seed?.equipment ?? [],
    talents: talentsToPlan(of, className, seed?.talents),
    publishedTalents: seed?.code ? seed.talents : undefined,
    isNew: !seed,
  };
}

// --- Steps ---

interface History {
  /** The newest step is the last. */
  past: readonly Build[];
  now: Build;
  /** Steps that were undone. They can be redone until the player changes something else. */
  undone: readonly Build[];
  /** The codes of published builds, by the id of the build. */
  codes: Readonly<Record<string, string>>;
}

const place = "planner";
const mostKept = 10;

function begin(): History {
  const fresh = buildOf(undefined, "forever");
  const { now, past = [], codes = {} } = (readKept(place) ?? {}) as Partial<History>;
  // Older programs stored fewer fields.
  const whole = (stored: Partial<Build>): Build => {
    const build = { ...fresh, isNew: false, ...stored };
    return { ...build, talents: { game: gameOfOlder(build.flavor, build.talents), ...build.talents } };
  };
  return { past: past.map(whole), now: now ? whole(now) : fresh, undone: [], codes };
}

const history = signal(begin());
effect(() => {
  const { past, now, codes } = history.value;
  keep(place, now.isNew && past.length === 0 ? undefined : { past: past.slice(-mostKept), now, codes });
});

export const draft = computed(() => history.value.now);
/** Whether the planner contains anything. */
export const isBegun = computed(() => !draft.value.isNew);
/** The address of the published build. */
export const code = computed(() => history.value.codes[draft.value.id] ?? null);
/** The steps of the build, without those of others that were made before or after it. */
export const steps = computed(() => {
  const { past, now, undone } = history.value;
  return [...past, now, ...undone].filter(({ id }) => id === now.id);
});
export const canUndo = computed(() => history.value.past.length > 0);
export const canRedo = computed(() => history.value.undone.length > 0);

/** The fields that the current step changes. Further changes of the same fields belong to the same step. */
let changing = "";
/** Ends the current step, for example when the player leaves a field or publishes the build. */
export const endStep = () => void (changing = "");

function step(now: Build): void {
  const { past, now: before, codes } = history.value;
  history.value = { past: [...past, before], now, undone: [], codes };
}

/**
 * Changes the build. Everything that is typed into a field is one step, and so is trying one class after the other.
 * Each piece of gear and each talent point is a step of its own.
 */
export function changeDraft(news: Partial<Build>, hasPointBack?: boolean): void {
  const changed = Object.keys(news).join();
  const next = {
    ...draft.value,
    ...(news.talents && { publishedTalents: undefined }),
    isNew: false,
    hasPointBack,
    ...news,
  };
  if (changed === changing && !["equipment", "talents"].includes(changed))
    history.value = { ...history.value, now: next };
  else step(next);
  changing = changed;
}

export function undo(): void {
  const { past, now, undone, codes } = history.value;
  const before = past.at(-1);
  if (before) history.value = { past: past.slice(0, -1), now: before, undone: [...undone, now], codes };
  endStep();
}

export function redo(): void {
  const { past, now, undone, codes } = history.value;
  const next = undone.at(-1);
  if (next) history.value = { past: [...past, now], now: next, undone: undone.slice(0, -1), codes };
  endStep();
}

/**
 * Whether the last step changed this part of the talents or replaced the whole build. If it took back a point, the next
 * Undo takes back the point before and does not bring back the first.
 */
export function hasJustChanged(part: (talents: TalentBuild) => unknown): boolean {
  const { past, now } = history.value;
  const before = past.at(-1);
  if (!before || now.hasPointBack) return false;
  return before.id !== now.id || JSON.stringify(part(before.talents)) !== JSON.stringify(part(now.talents));
}

export function noteCode({ id }: Build, published: string): void {
  history.value = { ...history.value, codes: { ...history.value.codes, [id]: published } };
}

// --- Another build ---

function open(next: Build): void {
  if (isBegun.value) step(next);
  else history.value = { ...history.value, now: next };
  endStep();
}

export const beginAnew = (flavor = draft.value.flavor) => open(buildOf(undefined, flavor));

/** The planner's build is stored, so that the player finds it again later. */
effect(() => {
  const { mode, seed, flavor } = armoryRoute.value;
  if (mode !== "planner") return;
  untracked(() => {
    if (!seed) {
      if (!isBegun.value) beginAnew(flavor ?? serviceFlavor.value);
      return;
    }
    const opened = buildOf(seed, flavor ?? serviceFlavor.value);
    open(opened);
    if (seed.code) noteCode(opened, seed.code);
  });
});
