import { computed, effect, signal, untracked } from "@preact/signals";
import type { ArmoryBuildSave, ForeignTalents, TalentBuild } from "../../bridge/armory";
import { normalizeFlavor } from "../../bridge/flavors";
import { serviceFlavor } from "../clients";
import { keep, readKept } from "../drafts";
import { newId } from "../keyed";
import { showInfo } from "../toast";
import { classesFor, findClass, maxLevelFor, raceOptions } from "./gear";
import { decisionsIn, wasSeen } from "./renewal";
import { armoryRoute, type PlannerSeed } from "./route";
import { gameOfOlder, talentsOf, talentsToPlan } from "./talents";

// The builds that a player is making. Each one has its own steps, which can be undone. One build is in the planner, and the
// last steps of that one are still there after a restart. The others are kept as they were left, and can be opened again.

export interface Build extends Omit<ArmoryBuildSave, "stats" | "code" | "talents"> {
  /** Another class or game has another id, because it is published as another build. */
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

/** Everything that the player has decided in a build, as it would be published. */
const contentOf = ({ publishedTalents, talents, ...build }: Build): string =>
  decisionsIn({
    ...build,
    talents: publishedTalents ?? talentsOf(build.flavor, build.className, talents),
  });

// --- All builds ---

/** A build with its steps. */
export interface Plan {
  /** The newest step is the last. */
  past: readonly Build[];
  now: Build;
  /** Steps that were undone. They can be redone until the player changes something else. */
  undone: readonly Build[];
}

const planOf = (now: Build): Plan => ({ past: [], now, undone: [] });

/**
 * Older programs had the steps of all builds in one row. Another class or game is a step of the same build, which keeps
 * its texts and its gear.
 */
function plansIn(steps: readonly Build[]): Plan[] {
  const made = ({ title, notes, equipment }: Build) => JSON.stringify([title, notes, equipment]);
  const plans: Plan[] = [];
  for (const now of steps) {
    const plan = plans.at(-1);
    if (plan && (plan.now.id === now.id || (!now.isNew && made(plan.now) === made(now))))
      plans[plans.length - 1] = { ...plan, past: [...plan.past, plan.now], now };
    else plans.push(planOf(now));
  }
  return plans;
}

const [place, placeOfOthers] = ["planner", "planner's other builds"];
const mostKept = 10;

type Codes = Readonly<Record<string, string>>;
interface Kept {
  past?: readonly Partial<Build>[];
  now?: Partial<Build>;
  codes?: Codes;
}
/** The codes are stored here, too, because older programs forget them while their planner is empty. */
interface KeptOthers {
  builds?: readonly Partial<Build>[];
  codes?: Codes;
}

function readPlans() {
  const fresh = buildOf(undefined, "forever");
  // Older programs stored fewer fields.
  const whole = (stored: Partial<Build>): Build => {
    const build = { ...fresh, isNew: false, ...stored };
    return { ...build, talents: { game: gameOfOlder(build.flavor, build.talents), ...build.talents } };
  };
  const { past = [], now, codes = {} } = (readKept(place) ?? {}) as Kept;
  const others = (readKept(placeOfOthers) ?? {}) as KeptOthers;
  const plans = now ? plansIn([...past, now].map(whole)) : [planOf(fresh)];
  return {
    plan: plans.pop()!,
    others: [
      ...plans.reverse().filter((one) => !one.now.isNew),
      ...(others.builds ?? []).map(whole).map(planOf),
    ],
    codes: { ...others.codes, ...codes },
  };
}

const kept = readPlans();
const plan = signal(kept.plan);
/** The builds that are not in the planner. The one that was left last comes first. */
export const others = signal<readonly Plan[]>(kept.others);
/** The codes of published builds, by the id of the build. */
const codes = signal(kept.codes);

effect(() => {
  const { past, now } = plan.value;
  const isNothing = now.isNew && past.length === 0 && others.value.length === 0;
  keep(place, isNothing ? undefined : { past: past.slice(-mostKept), now, codes: codes.value });
});
effect(() => {
  const builds = others.value.map(({ now }) => now);
  keep(placeOfOthers, builds.length > 0 ? { builds, codes: codes.value } : undefined);
});

// --- Steps ---

export const draft = computed(() => plan.value.now);
/** Whether the planner contains anything. */
export const isBegun = computed(() => !draft.value.isNew);
/** The address of the published build. */
export const code = computed(() => codes.value[draft.value.id] ?? null);
/** The steps of the build, without those with another class or game. */
export const steps = computed(() => {
  const { past, now, undone } = plan.value;
  return [...past, now, ...undone].filter(({ id }) => id === now.id);
});
export const canUndo = computed(() => plan.value.past.length > 0);
export const canRedo = computed(() => plan.value.undone.length > 0);

/** The fields that the current step changes. Further changes of the same fields belong to the same step. */
let changing = "";
/** Ends the current step, for example when the player leaves a field or publishes the build. */
export const endStep = () => void (changing = "");

function step(now: Build): void {
  const { past, now: before } = plan.value;
  plan.value = { past: [...past, before], now, undone: [] };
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
    plan.value = { ...plan.value, now: next };
  else step(next);
  changing = changed;
}

export function undo(): void {
  const { past, now, undone } = plan.value;
  const before = past.at(-1);
  if (before) plan.value = { past: past.slice(0, -1), now: before, undone: [...undone, now] };
  endStep();
}

export function redo(): void {
  const { past, now, undone } = plan.value;
  const next = undone.at(-1);
  if (next) plan.value = { past: [...past, now], now: next, undone: undone.slice(0, -1) };
  endStep();
}

/**
 * Whether the last step changed this part of the talents or chose another class or game. If it took back a point, the
 * next Undo takes back the point before and does not bring back the first.
 */
export function hasJustChanged(part: (talents: TalentBuild) => unknown): boolean {
  const { past, now } = plan.value;
  const before = past.at(-1);
  if (!before || now.hasPointBack) return false;
  return before.id !== now.id || JSON.stringify(part(before.talents)) !== JSON.stringify(part(now.talents));
}

export function noteCode({ id }: Build, published: string): void {
  codes.value = { ...codes.value, [id]: published };
}

// --- Another build ---

/** Opens a build. The one that was in the planner is kept. */
export function open(next: Plan): void {
  const closed = others.value.filter((one) => one !== next);
  others.value = isBegun.value ? [plan.value, ...closed] : closed;
  plan.value = next;
  endStep();
}

export function beginAnew(flavor = draft.value.flavor): void {
  const now = buildOf(undefined, flavor);
  if (isBegun.value) open(planOf(now));
  else plan.value = { ...plan.value, now };
}

export function remove(removed: Plan): void {
  others.value = others.value.filter((one) => one !== removed);
  const undo = { label: "Undo", open: () => void (others.value = [removed, ...others.value]) };
  showInfo(`Removed "${removed.now.title}"`, undo);
}

/** Whether the build was published and not changed since. */
export const isPublished = ({ now }: Plan): boolean => wasSeen(codes.value[now.id] ?? "", contentOf(now));

/**
 * Opens what the player has chosen elsewhere. If that build was begun before, it goes on. Changes that were not published
 * stay in a build of their own.
 */
function openSeed(seed: PlannerSeed, flavor: string): void {
  const opened = buildOf(seed, flavor);
  const begun = [plan.value, ...others.value].filter(({ now }) => codes.value[now.id] === seed.code);
  const same = begun.find(({ now }) => contentOf(now) === contentOf(opened));
  const older = seed.code ? begun.find(isPublished) : undefined;
  const next = same ?? older ?? planOf(opened);
  if (next !== plan.value) open(next);
  const now = { ...opened, id: next.now.id };
  if (same) plan.value = { ...same, now };
  else if (older) step(now);
  else if (seed.code && begun.length > 0)
    showInfo(
      `Your version of "${begun[0]!.now.title}" was not published. It is among your other builds (▾).`,
    );
  endStep();
  if (seed.code) noteCode(now, seed.code);
}

/** The planner's build is stored, so that the player finds it again later. */
effect(() => {
  const { mode, seed, flavor } = armoryRoute.value;
  if (mode !== "planner") return;
  untracked(() => {
    if (seed) openSeed(seed, flavor ?? serviceFlavor.value);
    else if (!isBegun.value) beginAnew(flavor ?? serviceFlavor.value);
  });
});
