import { computed, effect, signal, untracked } from "@preact/signals";
import type {
  ArmoryBuildSave,
  EquippedItem,
  TalentBuild,
  TreeAllocation,
  PointOrderEntry,
} from "../../bridge/armory";
import { normalizeFlavor } from "../../bridge/flavors";
import { webApi } from "../../bridge/web";
import { answer } from "../answer";
import { serviceFlavor } from "../clients";
import * as overlays from "../overlays";
import { showInfo } from "../toast";
import { takenOffFor } from "../wearing";
import { tellOfUnsaved } from "../work";
import {
  averageItemLevel,
  classesFor,
  defaultLevel,
  findClass,
  maxLevelFor,
  raceOptions,
  type Race,
} from "./gear";
import { armoryRoute, buildWebPath, copyLink, type PlannerSeed } from "./route";
import type { Sheet } from "./sheet";
import { estimateCharacterStats } from "./stats";
import {
  emptyTalentBuild,
  normalizeLegacyPerks,
  normalizeTalents,
  onlyKnownTalents,
  sumRanks,
  talentsOf,
} from "./talents";
import { hasTreesFor } from "./trees";

type Draft = Omit<ArmoryBuildSave, "stats">;

function draftOf(seed: PlannerSeed | null | undefined, flavor: string): Draft {
  const of = normalizeFlavor(seed?.flavor ?? flavor);
  const className = findClass(seed?.className, classesFor(of))?.name ?? (seed?.className || "Warrior");
  const races = raceOptions(of);
  const race = seed?.race || (races[0]?.name ?? "Human");
  return {
    code: seed?.code ?? null,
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

export const draft = signal(draftOf(null, "forever"));
/** A build that is not published is still there when the player has looked something up elsewhere. */
let isUnfinished = false;
tellOfUnsaved(() => isUnfinished);
/** Where the build was published last. */
export const published = answer<{ code: string; flavor: string } | null>(null);

effect(() => {
  const { mode, seed, flavor } = armoryRoute.value;
  if (mode !== "planner" || (isUnfinished && !seed)) return;
  isUnfinished = false;
  untracked(() => {
    draft.value = draftOf(seed, flavor ?? serviceFlavor.value);
    published.forget();
  });
});

/** Points that were spent in another game's trees wait for its return. */
export const talents = computed(() => {
  const { flavor, className, talents } = draft.value;
  if (hasTreesFor(flavor)) return talents;
  const isFromElsewhere = talents.trees.some(({ ranks }) => sumRanks(ranks) > 0);
  return talentsOf(flavor, className, isFromElsewhere ? { ...talents, specName: "", trees: [] } : talents);
});
export const averageLevel = computed(() => averageItemLevel(draft.value.equipment));
export const stats = computed(() => {
  const { className, level, equipment, flavor } = draft.value;
  return estimateCharacterStats(className, level, equipment, flavor);
});

export const seedFrom = ({
  flavor,
  className,
  race,
  faction,
  level,
  equipment,
  talents,
}: Sheet): PlannerSeed => ({
  flavor,
  className,
  race,
  faction,
  level,
  equipment,
  talents,
});

// --- Changes ---

export function change(news: Partial<Draft>): void {
  draft.value = { ...draft.value, ...news };
  isUnfinished = true;
}

export const chooseRace = (race: Race | undefined) =>
  race && change({ race: race.name, faction: race.faction });
export function chooseFlavor(flavor: string): void {
  const { className, talents } = draft.value;
  const known = hasTreesFor(flavor) ? onlyKnownTalents(className, talents) : talents;
  change({ flavor, level: maxLevelFor(flavor), talents: known });
}

export function chooseLevel(text: string): void {
  const level = Math.floor(Number(text)) || defaultLevel;
  change({ level: Math.min(maxLevelFor(draft.value.flavor), Math.max(1, level)) });
}

/** Another class has other talents; the legacy is the player's. */
export function chooseClass(className: string): void {
  if (className === draft.value.className) return;
  const { legacySummary, legacyTrees, legacyOrder } = draft.value.talents;
  const talents = { ...emptyTalentBuild(className), legacySummary, legacyTrees, legacyOrder };
  change({ className, talents });
}

function changeTalents(news: Partial<TalentBuild>): void {
  const { className, talents } = draft.value;
  change({ talents: normalizeTalents(className, { ...talents, ...news }) });
}

export const spendTalents = (trees: TreeAllocation[], pointOrder: PointOrderEntry[]) =>
  changeTalents({ trees, pointOrder });
export const spendLegacy = (trees: TreeAllocation[], order: PointOrderEntry[]) =>
  changeTalents(normalizeLegacyPerks(trees, order));

// --- Gear ---

export const wornIn = (slot: number): EquippedItem | undefined =>
  draft.value.equipment.find((item) => item.slot === slot);

const without = (...slots: number[]): EquippedItem[] =>
  draft.value.equipment.filter((item) => !slots.includes(item.slot));

export function equip(item: EquippedItem): void {
  const laidDown = takenOffFor(draft.value, item, item.slot, draft.value.equipment);
  if (laidDown) showInfo(`${laidDown.name} is taken off: a two-handed weapon needs both hands.`);
  const others = without(item.slot, ...(laidDown ? [laidDown.slot] : []));
  change({ equipment: [...others, item].sort((one, other) => one.slot - other.slot) });
}
export const unequip = (slot: number) => change({ equipment: without(slot) });
export const clearGear = () => change({ equipment: [] });

export function enchant(slot: number, enchantText: string): void {
  const item = wornIn(slot);
  if (item) equip({ ...item, enchantId: 0, enchantText: enchantText.trim() });
}

/** The place that gear is looked for. */
export const pickedSlot = signal(0);

export function pickFor(slot: number): void {
  pickedSlot.value = slot;
  overlays.open("gearPicker");
}

// --- Publishing ---

function buildToSave(): ArmoryBuildSave {
  const { title, notes, ...build } = draft.value;
  return { ...build, title: title.trim(), notes: notes.trim(), talents: talents.value, stats: stats.value };
}

/** The next time the same build is changed. */
export async function publish(): Promise<void> {
  if (published.loading.value) return;
  const sent = draft.value;
  const isSaved = await published.ask(async () => {
    const build = buildToSave();
    if (!build.title) throw "Enter a title for your build before saving.";
    return webApi.saveArmoryBuild<{ code: string; flavor: string }>(build);
  });
  const saved = published.value;
  if (!isSaved || !saved) return;
  const hasMore = draft.value !== sent;
  change({ code: saved.code });
  isUnfinished = hasMore;
  await copyLink(buildWebPath(saved.flavor, saved.code), "Build saved & public share link copied!");
}
