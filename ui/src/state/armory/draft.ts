import { computed, effect, signal, untracked } from "@preact/signals";
import type { ArmoryBuildSave, ForeignTalents, TalentBuild } from "../../bridge/armory";
import { normalizeFlavor } from "../../bridge/flavors";
import { serviceFlavor } from "../clients";
import { keep, readKept } from "../drafts";
import { newId } from "../keyed";
import { showInfo } from "../toast";
import { classesFor, findClass, maxLevelFor, raceFor, raceOptions } from "./gear";
import { decisionsIn, wasSeen } from "./renewal";
import { armoryRoute, type PlannerSeed } from "./route";
import { plannedTalents, spentIn, talentsToPlan } from "./talents";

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
  /** Builds that were made from one another by choosing another class or game have the same one. */
  family?: string;
  /** The build from which this one was made in that way. Only set until the player changes anything else. */
  madeFrom?: string;
}

const newBuildId = () => newId("build");

function buildOf(seed: PlannerSeed | undefined, flavor: string): Build {
  const of = normalizeFlavor(seed?.flavor ?? flavor);
  const className = findClass(seed?.className, classesFor(of))?.name ?? (seed?.className || "Warrior");
  const races = raceOptions(of);
  const race = seed?.race || raceFor(of, className, seed).name;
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
    talents: publishedTalents ?? plannedTalents(build.flavor, build.className, talents),
  });

/** Whether the build has anything that the player would miss. */
const isOwn = ({ equipment, notes, talents: { trees, legacyTrees } }: Build): boolean =>
  equipment.length > 0 || notes.trim() !== "" || spentIn([...trees, ...legacyTrees]) > 0;

const familyOf = ({ id, family = id }: Build): string => family;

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
 * The plan after the player has left it for another one. From then on, it is more than a look at another class, and Undo
 * stays in it.
 */
const left = (plan: Plan): Plan => ({ ...plan, now: { ...plan.now, madeFrom: undefined } });

/**
 * The version before this one had one row of steps for a build and for those that were made from it by choosing another class
 * or game. Now these are in a row only if the player would not miss the former one.
 */
function plansIn(steps: readonly Build[]): Plan[] {
  const plans: Plan[] = [];
  for (const now of steps) {
    const plan = plans.at(-1);
    if (!plan) plans.push(planOf(now));
    else if (plan.now.id === now.id || !isOwn(plan.now))
      plans[plans.length - 1] = { ...plan, past: [...plan.past, plan.now], now };
    else plans.push(planOf({ ...now, family: familyOf(plan.now), madeFrom: plan.now.id }));
  }
  return plans;
}

const [place, placeOfOthers] = ["planner", "planner's other builds"];
const mostKept = 10;

interface Kept {
  past: readonly Build[];
  now: Build;
  codes: Readonly<Record<string, string>>;
}

function readPlans() {
  const { past, now, codes } = (readKept(place) ?? {
    past: [],
    now: buildOf(undefined, "forever"),
    codes: {},
  }) as Kept;
  const others = (readKept(placeOfOthers) ?? { builds: [] }) as { builds: readonly Build[] };
  const plans = plansIn([...past, now]);
  return {
    plan: plans.pop()!,
    others: [...plans.reverse().map(left), ...others.builds.map(planOf)],
    codes,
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
  keep(placeOfOthers, builds.length > 0 ? { builds } : undefined);
});

// --- Steps ---

export const draft = computed(() => plan.value.now);
/** Whether the planner contains anything. */
export const isBegun = computed(() => !draft.value.isNew);
/** The address of the published build. */
export const code = computed(() => codes.value[draft.value.id] ?? null);
/** The build as it was before the last step. The first step of a build may have made it from another one. */
const before = computed(
  () => plan.value.past.at(-1) ?? others.value.find(({ now }) => now.id === draft.value.madeFrom)?.now,
);
export const canUndo = computed(() => before.value !== undefined);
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
 * Changes the build. Everything that is typed into a field is one step. Each piece of gear and each talent point is a step
 * of its own.
 */
export function changeDraft(news: Partial<Build>, hasPointBack?: boolean): void {
  const changed = Object.keys(news).join();
  const next = {
    ...draft.value,
    ...(news.talents && { publishedTalents: undefined }),
    isNew: false,
    hasPointBack,
    madeFrom: undefined,
    ...news,
  };
  if (changed === changing && !["equipment", "talents"].includes(changed))
    plan.value = { ...plan.value, now: next };
  else step(next);
  changing = changed;
}

export function undo(): void {
  const { past, now, undone } = plan.value;
  const origin = others.value.find((one) => one.now === before.value);
  if (origin) put(isLook.value ? { ...origin, undone: [...undone, now] } : origin, !isLook.value);
  else if (before.value)
    plan.value = { past: past.slice(0, -1), now: before.value, undone: [...undone, now] };
  endStep();
}

export function redo(): void {
  const { past, now, undone } = plan.value;
  const next = undone.at(-1);
  if (!next) return;
  const rest = undone.slice(0, -1);
  if (next.id === now.id || !isOwn(now)) plan.value = { past: [...past, now], now: next, undone: rest };
  else {
    plan.value = { past, now, undone: [] };
    put({ past: [], now: next, undone: rest }, true);
  }
  endStep();
}

/**
 * Whether the last step changed this part of the talents or chose another class or game. If it took back a point, the
 * next Undo takes back the point before and does not bring back the first.
 */
export function hasJustChanged(part: (talents: TalentBuild) => unknown): boolean {
  const [last, now] = [before.value, draft.value];
  if (!last || now.hasPointBack) return false;
  return last.id !== now.id || JSON.stringify(part(last.talents)) !== JSON.stringify(part(now.talents));
}

export function noteCode({ id }: Build, published: string): void {
  codes.value = { ...codes.value, [id]: published };
}

// --- Another build ---

/** Puts a build in the planner, in place of the former one. */
function put(next: Plan, isFormerKept: boolean): void {
  const closed = others.value.filter(({ now }) => now.id !== next.now.id);
  others.value = isFormerKept ? [plan.value, ...closed] : closed;
  plan.value = next;
  endStep();
}

/** Opens a build. The one that was in the planner is kept. */
export function open(next: Plan): void {
  plan.value = left(plan.value);
  put(left(next), isBegun.value);
}

/** Whether the player has only chosen another class or game for a build, and not changed or published the new one yet. */
const isLook = computed(() => {
  const { madeFrom } = draft.value;
  return madeFrom !== undefined && madeFrom === before.value?.id && !code.value;
});
/** The build for which the player is looking at classes and games. */
export const model = computed(() => (isLook.value ? before.value! : draft.value));

/**
 * Chooses another class or game. That is another build, with what `changed` tells. If the player has made anything for the
 * former one, that is kept, and he gets it back when he chooses its class and game again.
 */
export function chooseKind(kind: Pick<Build, "flavor" | "className">, changed: Partial<Build>): void {
  const isOf = ({ flavor, className }: Build) => flavor === kind.flavor && className === kind.className;
  const from = model.value;
  if (isOf(draft.value)) return;
  if (isOf(from)) return undo();
  const family = familyOf(from);
  const known = others.value.find(({ now }) => familyOf(now) === family && isOf(now));
  const id = newBuildId();
  const now = {
    ...from,
    publishedTalents: undefined,
    isNew: false,
    ...kind,
    ...changed,
    id,
    family,
    madeFrom: from.id,
  };
  if (known || isOwn(from)) return put(known ? left(known) : planOf(now), !isLook.value);
  const past = isLook.value ? plan.value.past : [...plan.value.past, from];
  plan.value = { past, now, undone: [] };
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
  const now = { ...opened, id: next.now.id, family: next.now.family };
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
