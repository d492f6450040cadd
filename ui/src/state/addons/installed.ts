import { computed, signal, type ReadonlySignal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import { isOnline } from "../../bridge/http";
import type { ExportedAddonEntry, InstalledAddon, WowClient } from "../../bridge/records";
import { readStoredJson, store } from "../../bridge/storage";
import { firstNames, formatTime } from "../../format";
import { perClient, selected, selectedId } from "../clients";
import * as curseforge from "../curseforge";
import { byKey } from "../keyed";
import { attempt, error, showError, showInfo, telling } from "../toast";
import { endOf } from "../work";
import { addonKey, inOrder, isOfCatalogue, merged } from "./rows";
import { suggestedAddon } from "./suggested";
import { finder, folded } from "../../words";

const addons = perClient<InstalledAddon[]>([]);

export const rows: ReadonlySignal<InstalledAddon[]> = addons;
export const isRead = addons.isKnown;

// --- Reading the list ---

interface Scan {
  checkRemote: boolean;
}
const scans = signal<ReadonlyMap<string, Scan>>(new Map());
export const scanning = computed(() => scans.value.has(selectedId.value));

/** The client's list after all running scans have ended. */
export async function settledRows(client: WowClient): Promise<InstalledAddon[]> {
  await endOf(computed(() => scans.value.has(client.id)));
  return addons.of(client).value;
}

function setScan(client: WowClient, scan: Scan | null): void {
  const others = [...scans.value].filter(([id]) => id !== client.id);
  scans.value = new Map(scan ? [...others, [client.id, scan]] : others);
}

/**
 * Clients whose list must be sorted again, as soon as the catalogues have answered and the pointer is not on the list.
 */
const awaitingOrder = new Set<string>();
let isHeld = false;

function orderIfDue(client: WowClient): void {
  if (isHeld && client.id === selectedId.value) return;
  if (awaitingOrder.delete(client.id)) putInOrder(client);
}

/** Called when the pointer enters or leaves the list. */
export function hold(isOnList: boolean): void {
  isHeld = isOnList;
  if (selected.value && !scanning.value) orderIfDue(selected.value);
}

/**
 * Reads a client's list again: first what is on the disk, then what the catalogues know about it. Only the newest scan
 * counts, because an earlier one may still show what was changed since. The newest one then also asks the catalogues.
 * Returns the add-ons about which no catalogue answered.
 */
export async function refresh(
  client: WowClient,
  checkRemote: boolean,
  onFailure: (problem: unknown) => void = showError,
): Promise<InstalledAddon[]> {
  const scan = { checkRemote: checkRemote || scans.value.get(client.id)?.checkRemote === true };
  const isLatest = () => scans.value.get(client.id) === scan;
  setScan(client, scan);
  try {
    const onDisk = await desktopApi.scanInstalledAddons(client, false);
    if (!isLatest()) return [];
    show(client, onDisk);
    if (!scan.checkRemote) return [];

    const answered = await desktopApi.scanInstalledAddons(client, true);
    if (!isLatest()) return [];
    show(client, answered);
    orderIfDue(client);
    store(storageKey(client), JSON.stringify(addons.of(client).value));
    const silent = unanswered(answered, onDisk);
    if (silent.length === 0 && error.value === complaint) error.value = "";
    return silent;
  } catch (problem) {
    if (isLatest()) onFailure(problem);
    return [];
  } finally {
    if (isLatest()) setScan(client, null);
  }
}

/** The add-ons for which the catalogues returned no version and nothing else that is not on the disk, too. */
function unanswered(answered: InstalledAddon[], onDisk: InstalledAddon[]): InstalledAddon[] {
  const notes = new Map(onDisk.map((addon) => [addonKey(addon), addon.summary]));
  const isSilent = (addon: InstalledAddon) =>
    addon.latestVersion === null &&
    !addon.notice &&
    (!addon.summary || addon.summary === notes.get(addonKey(addon)));
  return answered.filter((addon) => isOfCatalogue(addon) && isSilent(addon));
}

const storageKey = ({ id }: WowClient): string => `tw_installed_v1:${id}`;

/** The catalogues' last answers. They are shown after a start until new ones arrive. */
const remembered = (client: WowClient): InstalledAddon[] =>
  (readStoredJson(storageKey(client)) as InstalledAddon[] | null) ?? [];

function show(client: WowClient, found: InstalledAddon[]): void {
  const list = addons.of(client);
  list.set(list.isKnown.value ? merged(found, list.value) : inOrder(merged(found, remembered(client))));
}

/** Reads the list when the player opens the page. It is sorted as soon as the catalogues have answered. */
export function open(client: WowClient): Promise<InstalledAddon[]> {
  awaitingOrder.add(client.id);
  return refresh(client, true);
}

/** The last message about add-ons that could not be checked. It is removed when all of them were checked. */
let complaint = "";

/** If no catalogue answered, the server tells whether that is due to the player's connection. */
async function complain(client: WowClient, silent: InstalledAddon[]): Promise<void> {
  const isOffline = isAll(client, silent) && !(await isOnline());
  complaint = isOffline
    ? "No catalogue can be reached. Check your internet connection."
    : `Could not check ${firstNames(silent)} for updates. Please try again later.`;
  if (client.id === selectedId.value) error.value = complaint;
}

/** CurseForge does not answer for its add-ons while it refuses the key or is busy. A notice above the list says so. */
const isExplained = ({ provider }: InstalledAddon): boolean =>
  provider === "curse_forge" && (curseforge.isClosed.value || curseforge.isBusy.value);

/** Whether these are all add-ons of the client for which a catalogue could have answered. */
function isAll(client: WowClient, some: InstalledAddon[]): boolean {
  const keys = new Set(some.map(addonKey));
  const isAmong = (addon: InstalledAddon) => keys.has(addonKey(addon));
  return addons
    .of(client)
    .value.every((addon) => !isOfCatalogue(addon) || isExplained(addon) || isAmong(addon));
}

async function unexplained(silent: InstalledAddon[]): Promise<InstalledAddon[]> {
  if (silent.some(({ provider }) => provider === "curse_forge")) await curseforge.checkKey();
  return silent.filter((addon) => !isExplained(addon));
}

function tellNothingNew(client: WowClient): void {
  const newer = addons.of(client).value.filter(({ status }) => status === "update_available");
  if (newer.some(isPending)) return;
  const what = newer.length > 0 ? "Everything but your pinned addons" : "Everything";
  showInfo(`${what} is up to date. Checked at ${formatTime(Date.now())}.`);
}

/** The player asked for updates, so there is a message about add-ons that could not be checked, or if nothing is new. */
export async function checkForUpdates(): Promise<void> {
  const client = selected.value;
  if (!client) return;
  await attempt(() =>
    telling(async (tell) => {
      tell("Checking for updates…");
      const silent = await unexplained(await open(client));
      if (silent.length > 0) await complain(client, silent);
      else if (!error.value) tellNothingNew(client);
    }),
  );
}

/** Without a connection nothing was checked, and the player must know that. */
export async function visit(client: WowClient): Promise<void> {
  const silent = await open(client);
  const told = isAll(client, silent) ? await unexplained(silent) : [];
  if (told.length > 0) await complain(client, told);
}

/** Shows a change at once. Scans that started before it are out of date; the next one replaces them. */
export function changeRows(client: WowClient, changed: (addons: InstalledAddon[]) => InstalledAddon[]): void {
  const outdated = scans.value.get(client.id);
  if (outdated) setScan(client, { ...outdated });
  const list = addons.of(client);
  list.set(changed(list.value));
}

/** Sorts the list. This must only happen while the pointer is not on it, or a click would hit another row. */
export function putInOrder(client: WowClient): void {
  const rows = addons.of(client).value;
  if (rows.length > 0) addons.of(client).set(inOrder(rows));
}

/** The results of a search are compared with all installed add-ons, so each name is only read once. */
const lettersOf = byKey((text) => folded(text).replace(/[^\p{L}\p{N}]/gu, ""));

/**
 * Finds an add-on of a list among the installed ones. It may come from another catalogue, which has other names for the
 * same add-ons: RaiderIO is also called "Raider.IO". If the list tells the add-on's folders, these are compared, too.
 */
export function findInstalled(
  { provider, externalId, name, folders = [] }: ExportedAddonEntry & { folders?: string[] },
  client: WowClient | null = selected.value,
): InstalledAddon | undefined {
  const mainFolder = suggestedAddon(externalId, client?.flavor)?.folder ?? "";
  const names = [externalId.split("/").at(-1) ?? "", name, mainFolder].map(lettersOf).filter(Boolean);
  const isNamed = (text: string) => names.includes(lettersOf(text));
  const own = folders.map((folder) => folder.toLowerCase());
  const isSameAddon = (addon: InstalledAddon): boolean => {
    if (own.length === 0) return [addon.name, ...addon.folders].some(isNamed);
    const common = addon.folders.filter((folder) => own.includes(folder.toLowerCase())).length;
    const isOneFolder = own.length === 1 && addon.folders.length === 1;
    // Different add-ons may have the same name, and one common folder may be a library that both contain. Two are enough,
    // because boss mods have other folders in each season.
    return common > (isNamed(addon.name) || isOneFolder ? 0 : 1);
  };
  return (client ? addons.of(client).value : []).find(
    (addon) =>
      (addon.provider === provider && addon.externalId?.toLowerCase() === externalId.toLowerCase()) ||
      isSameAddon(addon),
  );
}

export const isAddonInstalled = (...wanted: Parameters<typeof findInstalled>): boolean =>
  findInstalled(...wanted) !== undefined;

export const isPending = (addon: InstalledAddon): boolean =>
  addon.status === "update_available" && !addon.pinned;
export const pending = computed(() => rows.value.filter(isPending));

// --- Filtering ---

export const chips = {
  updates: isPending,
  pinned: (addon: InstalledAddon) => addon.pinned,
  local: (addon: InstalledAddon) => addon.provider === "local",
};
export type Chip = keyof typeof chips;

export const filterText = signal("");
export const filterChips = signal<ReadonlySet<Chip>>(new Set());

export function toggleChip(chip: Chip): void {
  const chosen = new Set(filterChips.value);
  if (!chosen.delete(chip)) chosen.add(chip);
  filterChips.value = chosen;
}

export function clearFilter(): void {
  filterText.value = "";
  filterChips.value = new Set();
}

export function passesFilter(addon: InstalledAddon, text: string, chosen: ReadonlySet<Chip>): boolean {
  // Some catalogues use the folder as the add-on's name.
  const repository = addon.provider === "git_hub" ? addon.externalId : "";
  const isFound = finder(text)([addon.name, addon.author, ...addon.folders, repository].join(" "));
  return isFound && (chosen.size === 0 || [...chosen].some((chip) => chips[chip](addon)));
}

export const filtered = computed(() =>
  rows.value.filter((addon) => passesFilter(addon, filterText.value, filterChips.value)),
);
