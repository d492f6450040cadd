import { computed, signal } from "@preact/signals";
import type {
  ArmoryBuild,
  ArmoryBuildSave,
  EquippedItem,
  TreeAllocation,
  PointOrderEntry,
} from "../../bridge/armory";
import { webApi } from "../../bridge/web";
import { answer } from "../answer";
import { draftIn } from "../drafts";
import * as overlays from "../overlays";
import { showInfo } from "../toast";
import { takenOffFor } from "../wearing";
import { changeDraft, chooseKind, code, draft, endStep, model, noteCode } from "./draft";
import { enchantOf } from "./enchants";
import {
  averageItemLevel,
  classesFor,
  defaultLevel,
  findClass,
  maxLevelFor,
  raceFor,
  type Race,
} from "./gear";
import { changedElsewhere, noteSaved, noteSeen } from "./renewal";
import { buildWebPath, copyLink, openPlanner, type PlannerSeed } from "./route";
import type { Sheet, Shown } from "./sheet";
import { estimateCharacterStats } from "./stats";
import { normalizeLegacyPerks, plannedTalents, talentsOf } from "./talents";

/** The talents for the chosen game. */
export const talents = computed(() => {
  const { flavor, className, talents } = draft.value;
  return plannedTalents(flavor, className, talents);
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

export const chooseRace = (race: Race | undefined) =>
  race && changeDraft({ race: race.name, faction: race.faction });

/**
 * Chooses the class and the game. Another class means new talents. The legacy perks belong to the player and stay. If a race
 * can't be the class there, another one is chosen.
 */
function choose(flavor: string, className: string): void {
  const from = model.value;
  const { legacyTrees, legacyOrder } = from.talents;
  const ofSameClass = [draft.value, from].find((one) => one.className === className);
  const { name: race, faction } = raceFor(flavor, className, from);
  const level = flavor === from.flavor ? from.level : maxLevelFor(flavor);
  const talents = ofSameClass?.talents ?? talentsOf(flavor, className, { legacyTrees, legacyOrder });
  chooseKind({ flavor, className }, { race, faction, level, talents });
}

export const chooseClass = (className: string) => choose(draft.value.flavor, className);

/** Chooses the game. If it does not have the class, the first one is used until the player chooses yet another game. */
export function chooseFlavor(flavor: string): void {
  const [classesThere, classesHere] = [classesFor(flavor), classesFor(draft.value.flavor)];
  const wanted = findClass(model.value.className, classesHere)
    ? draft.value.className
    : model.value.className;
  choose(flavor, (findClass(wanted, classesThere) ?? classesThere[0]!).name);
}

export function chooseLevel(text: string): void {
  const level = Math.floor(Number(text)) || defaultLevel;
  changeDraft({ level: Math.min(maxLevelFor(draft.value.flavor), Math.max(1, level)) });
}

type Spend = (trees: TreeAllocation[], order: PointOrderEntry[], hasPointBack?: boolean) => void;
export const spendTalents: Spend = (trees, pointOrder, hasPointBack) => {
  const { flavor, className } = draft.value;
  const { legacyTrees, legacyOrder } = draft.value.talents;
  const spent = { ...talents.value, trees, pointOrder, legacyTrees, legacyOrder };
  changeDraft({ talents: talentsOf(flavor, className, spent) }, hasPointBack);
};
export const spendLegacy: Spend = (trees, order, hasPointBack) =>
  changeDraft({ talents: { ...draft.value.talents, ...normalizeLegacyPerks(trees, order) } }, hasPointBack);

// --- Gear ---

export const wornIn = (slot: number): EquippedItem | undefined =>
  draft.value.equipment.find((item) => item.slot === slot);

const without = (...slots: number[]): EquippedItem[] =>
  draft.value.equipment.filter((item) => !slots.includes(item.slot));

export function equip(item: EquippedItem): void {
  const laidDown = takenOffFor(draft.value, item, item.slot, draft.value.equipment);
  if (laidDown) showInfo(`${laidDown.name} is taken off: a two-handed weapon needs both hands.`);
  const others = without(item.slot, ...(laidDown ? [laidDown.slot] : []));
  changeDraft({ equipment: [...others, item].sort((one, other) => one.slot - other.slot) });
}
export const unequip = (slot: number) => changeDraft({ equipment: without(slot) });
export const clearGear = () => changeDraft({ equipment: [] });

/** The text that the player types as the enchant for a slot. It is kept until the slot has an item with it. */
export const typedEnchant = (slot: number) =>
  draftIn(`enchant ${draft.value.id} ${slot}`, { enchantText: wornIn(slot)?.enchantText ?? "" });

export function enchant(slot: number, enchantText: string): void {
  const item = wornIn(slot);
  if (item) equip({ ...item, ...enchantOf(enchantText, draft.value.flavor) });
  typedEnchant(slot).discard();
}

/** The slot for which the player is choosing an item. */
export const pickedSlot = signal(0);

export function pickFor(slot: number): void {
  pickedSlot.value = slot;
  overlays.open("gearPicker");
}

// --- Publishing ---

interface Published {
  code: string;
  flavor: string;
}
const answered = answer<Published | null>(null);
/** The build that was published last. Its answer must not be shown beside another build. */
const sentId = signal("");
const isOfThis = () => sentId.value === draft.value.id;

export const isPublishing = answered.loading;
export const published = computed(() => (isOfThis() ? answered.value : null));
export const problem = computed(() => (isOfThis() ? answered.problem.value : ""));

const changed = signal<Shown<ArmoryBuild> | null>(null);
/** The newer version that publishing the build now would replace. */
export const newer = computed(() => (isOfThis() ? changed.value : null));

/** The fields to publish. Talents that the player did not change are sent exactly as they came. */
function buildToSave(): ArmoryBuildSave {
  const { id, isNew, hasPointBack, family, madeFrom, title, notes, publishedTalents, ...build } = draft.value;
  const { masteryPct, versatilityPct, ...told } = stats.value;
  const { cameFrom, ...own } = talents.value;
  return {
    code: code.value,
    ...build,
    title: title.trim(),
    notes: notes.trim(),
    talents: publishedTalents ?? own,
    stats: told,
  };
}

/** Opens a build that the player has published. */
export function editPublished({ record, sheet }: Shown<ArmoryBuild>): void {
  const { code, title, notes, talents } = record;
  openPlanner({ ...seedFrom(sheet), code, title, notes: notes ?? "", talents: talents ?? undefined });
  noteSeen(record, draft.value.id); // only now, because the planner compares what was seen before with its own build
  if (newer.value) {
    answered.forget();
    changed.value = null;
  }
}

/** `told` is the newer version that the player wants to replace. */
async function send(told: Shown<ArmoryBuild> | null): Promise<void> {
  if (isPublishing.value) return;
  const sent = draft.value;
  endStep();
  if (!isOfThis()) {
    answered.forget();
    changed.value = null;
  }
  sentId.value = sent.id;
  await answered.ask(async () => {
    const build = buildToSave();
    if (!build.title) throw "Enter a title for your build before saving.";
    changed.value = build.code ? await changedElsewhere(build.code, told, sent.id) : null;
    if (changed.value)
      throw `Nothing was published: the public "${changed.value.record.title}" is newer than this build.`;
    const saved = await webApi.saveArmoryBuild<Published>(build);
    noteCode(sent, saved.code);
    await copyLink(buildWebPath(saved.flavor, saved.code), "Build saved & public share link copied!");
    await noteSaved({ ...build, code: saved.code }, sent.id);
    return saved;
  });
}

/**
 * Publishes the build. If it was published before, the server's copy is updated. If that copy is newer than the
 * build, nothing is sent, and the player is told.
 */
export const publish = (): Promise<void> => send(null);
export const replaceNewer = (): Promise<void> => send(newer.value);
