import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { AddonSearchResult, InstalledAddon, Provider, WowClient } from "../../bridge/records";
import { providerLabel } from "../../format";
import { afterPause, askAloud } from "../answer";
import { perClient, selected, selectedId } from "../clients";
import { config } from "../config";
import { checkKey, isClosed } from "../curseforge";
import { goTo } from "../page";
import * as installed from "./installed";
import { foreign } from "./installing";
import { addonKey, isSame } from "./rows";
import { suggestedAddon } from "./suggested";

/** The name of a category here, on CurseForge and on WoWInterface. */
export const categories: readonly [label: string, curseForge: number, wowInterface: number][] = [
  ["Boss Encounters", 1014, 45],
  ["Action Bars", 1018, 19],
  ["Bags & Inventory", 1009, 20],
  ["Combat", 1019, 25],
  ["Unit Frames", 1016, 21],
  ["Map & Minimap", 1011, 24],
  ["Quests & Leveling", 1013, 18],
  ["Auction & Economy", 1002, 94],
  ["Buffs & Debuffs", 1005, 22],
  ["Professions", 1015, 40],
  ["Chat", 1001, 55],
  ["PvP", 1004, 96],
  ["UI & Misc", 1017, 27],
];

export const defaultSort = 2;
export const sorts: readonly [field: number, label: string][] = [
  [defaultSort, "Popular"],
  [6, "Most Downloaded"],
  [3, "Recently Updated"],
];

/** A catalogue's answer of at least this length means that there are more results. */
const fullAnswer = 18;
const typingPauseMs = 200;

export const query = signal("");
export const sortField = signal(defaultSort);
/** A search text that came from another page by keyboard. After the search, the first result gets the focus. */
const awaited = signal("");
/** The positions of the chosen categories in their table, in the order in which the player chose them. */
export const chosenCategories = signal<readonly number[]>([]);
export const view = signal<"grid" | "list">("grid");

/** Everything that a search depends on. The release channel is part of it, because each channel has other files. */
export const question = computed(() => {
  const words = [selectedId.value, query.value, sortField.value, chosenCategories.value];
  return JSON.stringify([...words, isClosed.value, config.value?.defaultChannel]);
});

interface Found {
  /** The question that the shown results belong to. */
  question: string;
  results: AddonSearchResult[];
  /** The catalogues that did not answer, also those that are only missing on one of the pages. */
  silent: Provider[];
  page: number;
  hasMore: boolean;
}
const nothing: Found = { question: "", results: [], silent: [], page: 0, hasMore: false };
const found = perClient(nothing);
export const results = computed(() => found.value.results);
export const silent = computed(() => found.value.silent);
export const answered = computed(() => found.value.question);
export const hasMore = computed(() => found.value.hasMore);
export const searching = found.loading;
/**
 * Why the last search failed. If only the next page of results failed, the results before it stay and count as an
 * answer.
 */
export const problem = computed(() =>
  answered.value === question.value && results.value.length > 0 ? "" : found.problem.value,
);

/** Opens the page with the results for a text. */
export function searchFor(text: string): void {
  query.value = awaited.value = text;
  goTo("search");
}

/**
 * Searches all catalogues for an add-on that was recognised as none of theirs. Then it can get updates from one. The
 * catalogues do not know what authors put in brackets for the game's own list, as in "<DBM Mod> Dungeons (BC)".
 */
export function searchForLocal({ name }: InstalledAddon): void {
  const whole = name.replace(/^Parts of /, "").replaceAll("_", " ");
  const words = whole.replace(/<[^<>]*>|\([^()]*\)|\[[^[\]]*\]/g, " ").replace(/\s+/g, " ");
  searchFor(words.trim() || whole);
}

/**
 * Whether the first result gets the keyboard focus now. It does not if the player has typed or chosen something
 * meanwhile.
 */
export function takeKeyboard(): boolean {
  const isThere = results.value.length > 0 && answered.value === question.value;
  if (!isThere || !awaited.value) return false;
  const isWanted = awaited.value === query.value;
  awaited.value = "";
  return isWanted;
}

let searches = 0;
const whenTyped = afterPause();

export function toggleCategory(index: number): void {
  const others = chosenCategories.value.filter((other) => other !== index);
  const wasChosen = others.length < chosenCategories.value.length;
  chosenCategories.value = wasChosen ? others : [...others, index];
}

export function categoryIds(chosen: readonly number[]): number[] {
  const ids = chosen.flatMap((index) => categories[index]?.slice(1) as number[]);
  return [...new Set(ids)];
}

/** The installed list also knows what was installed or removed after the search. */
const isInstalled = (result: AddonSearchResult): boolean =>
  installed.isRead.value
    ? installed.rows.value.some((addon) => isSame(addon, result.provider, result.externalId))
    : result.installed;

/** Whether the same add-on is there, from this catalogue or from another one. */
export function isThere(result: AddonSearchResult): boolean {
  if (isInstalled(result)) return true;
  const other = installed.findInstalled(result);
  // Anybody can give a repository the name of a well-known add-on.
  const isKnown =
    result.provider !== "git_hub" || suggestedAddon(result.externalId, selected.value?.flavor) !== undefined;
  return other !== undefined && other.provider !== result.provider && isKnown;
}

/** An installed add-on has its own release channel, which the search does not know. */
export const latestFileOf = (result: AddonSearchResult): string | null =>
  isInstalled(result) ? null : result.latestFileId;

/** If a file is known to be for other games, it is not offered. */
export const buildOf = (result: AddonSearchResult): AddonSearchResult["hasBuild"] =>
  foreign.value.has(`${selectedId.value} ${addonKey(result)}`) ? "no" : result.hasBuild;

/** Whether the add-on can only be installed after the player has added a key. */
export const needsKey = ({ provider }: AddonSearchResult): boolean =>
  provider === "curse_forge" && isClosed.value;

/** What the button for installing it would do. */
export function installWord(result: AddonSearchResult): string {
  if (!isInstalled(result)) {
    if (isThere(result)) return `Get Updates from ${providerLabel(result.provider)}`;
    return buildOf(result) === "perhaps" ? "Try to Install" : "Install";
  }
  const isOutdated = installed.pending.value.some((addon) =>
    isSame(addon, result.provider, result.externalId),
  );
  return isOutdated ? "Update" : "Reinstall";
}

/** Asks the catalogues for a page of results. If one of them is slow, the results of the others arrive as events. */
async function find(client: WowClient, page: number, showSoFar: (part: Found) => void): Promise<Found> {
  const asked = question.value;
  const before = page === 0 ? nothing : found.of(client).value;
  const shown = new Set(before.results.map(addonKey));
  const withBefore = (results: AddonSearchResult[], silent: Provider[] = []): Found => ({
    question: asked,
    results: [...before.results, ...results.filter((result) => !shown.has(addonKey(result)))],
    silent: [...new Set([...before.silent, ...silent])],
    page,
    hasMore: results.length >= fullAnswer,
  });
  const progressKey = `search ${++searches}`;
  if (page === 0) foreign.value = new Set();
  let missing: Provider[] = [];
  const ignoreLater = desktopApi.onAddonSearchProgress(({ key, results, silent }) => {
    if (key !== progressKey) return;
    missing = silent;
    showSoFar(withBefore(results, silent));
  });
  return desktopApi
    .searchAddons(client, {
      query: query.value,
      provider: "all",
      sortField: sortField.value,
      categoryIds: categoryIds(chosenCategories.value),
      page,
      progressKey,
    })
    .then((results) => {
      if (missing.includes("curse_forge")) void checkKey(); // perhaps it refuses the key now
      return withBefore(results, missing);
    })
    .finally(ignoreLater);
}

async function show(page: number): Promise<void> {
  const client = selected.value;
  whenTyped.stop();
  if (client) await askAloud(found.of(client), (showSoFar) => find(client, page, showSoFar));
}

export const search = () => show(0);

export async function loadMore(): Promise<void> {
  if (!searching.value) await show(found.value.page + 1);
}

/**
 * Searches when the player has stopped typing. If the player only returns to the page, the old results are shown, unless
 * some are missing.
 */
export function searchSoon(): void {
  const client = selected.value;
  whenTyped.stop();
  if (!client) return;
  const list = found.of(client);
  if (question.value === answered.value && silent.value.length === 0) list.set(list.value);
  else void askAloud(list, (showSoFar) => whenTyped.ask(typingPauseMs, () => find(client, 0, showSoFar)));
}
