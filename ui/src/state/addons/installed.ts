import { computed, signal, type ReadonlySignal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { InstalledAddon, Provider, WowClient } from "../../bridge/records";
import { firstNames } from "../../format";
import { perClient, selected, selectedId } from "../clients";
import { attempt, showError } from "../toast";

const addons = perClient<InstalledAddon[]>([]);

export const rows: ReadonlySignal<InstalledAddon[]> = addons;
export const isRead = addons.isKnown;

// --- Reading the list ---

interface Scan {
  checkRemote: boolean;
}
const scans = signal<ReadonlyMap<string, Scan>>(new Map());
export const scanning = computed(() => scans.value.has(selectedId.value));

function setScan(client: WowClient, scan: Scan | null): void {
  const others = [...scans.value].filter(([id]) => id !== client.id);
  scans.value = new Map(scan ? [...others, [client.id, scan]] : others);
}

/** Clients whose next answer of the catalogues puts the list in order. */
const awaitingOrder = new Set<string>();

/**
 * Reads a client's list anew: at once what is on the disk, then what the catalogues know of it. Only the latest scan
 * counts, because an earlier one may still hold what was changed since; it takes over the question to the catalogues.
 * Returns the add-ons that no catalogue said anything about.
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
    const onDisk = await desktopApi.scanInstalled(client, false);
    if (!isLatest()) return [];
    show(client, onDisk);
    if (!scan.checkRemote) return [];

    const answered = await desktopApi.scanInstalled(client, true);
    if (!isLatest()) return [];
    show(client, answered);
    if (awaitingOrder.delete(client.id)) putInOrder(client);
    const silent = new Set(onDisk.map((addon) => JSON.stringify(addon)));
    return answered.filter((addon) => isOfCatalogue(addon) && silent.has(JSON.stringify(addon)));
  } catch (problem) {
    if (isLatest()) onFailure(problem);
    return [];
  } finally {
    if (isLatest()) setScan(client, null);
  }
}

function show(client: WowClient, found: InstalledAddon[]): void {
  const known = addons.of(client).value;
  addons.of(client).set(withUnchanged(inPlace(withKnownFacts(found, known), known), known));
}

/** Keeps the records that say the same as before, so that a scan draws only the rows that it changed. */
function withUnchanged(found: InstalledAddon[], known: InstalledAddon[]): InstalledAddon[] {
  const before = new Map(known.map((addon) => [JSON.stringify(addon), addon]));
  return found.map((addon) => before.get(JSON.stringify(addon)) ?? addon);
}

/** Reads the list for a player who comes to it: it is put in order as soon as the catalogues have answered. */
export function open(client: WowClient): Promise<InstalledAddon[]> {
  awaitingOrder.add(client.id);
  return refresh(client, true);
}

/** The player asked for updates, and hears of the add-ons that could not be checked. */
export async function checkForUpdates(): Promise<void> {
  const client = selected.value;
  if (!client) return;
  await attempt(async () => {
    const silent = await open(client);
    if (silent.length > 0) throw `Could not check ${firstNames(silent)} for updates. Please try again later.`;
  });
}

/** Shows a change that was just made. A scan that began before it is out of date; the next one does its work. */
export function change(client: WowClient, changed: (addons: InstalledAddon[]) => InstalledAddon[]): void {
  const outdated = scans.value.get(client.id);
  if (outdated) setScan(client, { ...outdated });
  const list = addons.of(client);
  list.set(changed(list.value));
}

export const isSame = (addon: InstalledAddon, provider: Provider, externalId: string | null): boolean =>
  externalId !== null && addon.provider === provider && addon.externalId === externalId;

/** An add-on that a catalogue has, so that it can be read about, updated and fetched again. */
export type CatalogueAddon = InstalledAddon & { externalId: string };
export const isOfCatalogue = (addon: InstalledAddon): addon is CatalogueAddon =>
  addon.provider !== "local" && addon.externalId !== null;

/** The same add-on has the same one in every scan, also when it was recognised meanwhile. */
export const identity = ({ id, provider, externalId }: InstalledAddon): string =>
  externalId === null ? id : `${provider}:${externalId}`;

/** A scan that reaches no catalogue says nothing of pictures and updates: what was known of them still holds. */
export function withKnownFacts(found: InstalledAddon[], known: InstalledAddon[]): InstalledAddon[] {
  const before = new Map(known.map((addon) => [identity(addon), addon]));
  return found.map((addon) => {
    const facts = before.get(identity(addon));
    return facts ? withFactsOf(facts, addon) : addon;
  });
}

/** The catalogues' facts of a row, where the new one has none. */
export function withFactsOf(before: InstalledAddon, addon: InstalledAddon): InstalledAddon {
  const same = {
    ...addon,
    summary: addon.summary || before.summary,
    websiteUrl: addon.websiteUrl ?? before.websiteUrl,
    thumbnailUrl: addon.thumbnailUrl ?? before.thumbnailUrl,
    gameVersion: addon.gameVersion ?? before.gameVersion,
  };
  if (addon.latestVersion !== null || addon.installedVersion !== before.installedVersion) return same;
  const { latestVersion, latestFileId, manualDownloadUrl } = before;
  const status = addon.status === "unknown" && before.status !== "pinned" ? before.status : addon.status;
  return { ...same, status, latestVersion, latestFileId, manualDownloadUrl };
}

// --- The order of the rows ---

const places: InstalledAddon["status"][] = [
  "update_available",
  "manual_download_required",
  "up_to_date",
  "pinned",
  "unknown",
];

/** Updates first, then by name, as the core lists them. */
export function inOrder(rows: InstalledAddon[]): InstalledAddon[] {
  const key = ({ status, name }: InstalledAddon) => `${places.indexOf(status)} ${name.toLowerCase()}`;
  const keys = new Map(rows.map((addon) => [addon, key(addon)]));
  return [...rows].sort((a, b) => (keys.get(a)! < keys.get(b)! ? -1 : 1));
}

/** Each row stays where the player sees it, whatever is found out about it. New ones follow at the end. */
function inPlace(found: InstalledAddon[], known: InstalledAddon[]): InstalledAddon[] {
  const place = new Map(known.map((addon, index) => [identity(addon), index]));
  const placeOf = (addon: InstalledAddon) => place.get(identity(addon)) ?? known.length;
  return [...found].sort((a, b) => placeOf(a) - placeOf(b));
}

/** For moments when no hand is on the list. */
export function putInOrder(client: WowClient): void {
  const rows = addons.of(client).value;
  if (rows.length > 0) addons.of(client).set(inOrder(rows));
}

/** By name and folder too, because another catalogue may have brought the same add-on. */
export function isAddonInstalled(provider: Provider, externalId: string): boolean {
  const wanted = externalId.toLowerCase();
  const name = wanted.split("/").at(-1);
  return rows.value.some(
    (addon) =>
      (addon.provider === provider && addon.externalId?.toLowerCase() === wanted) ||
      addon.name.toLowerCase() === name ||
      addon.folders.some((folder) => folder.toLowerCase() === name),
  );
}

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
  const wanted = text.trim().toLowerCase();
  const about = `${addon.name} ${addon.author} ${addon.folders.join(" ")}`.toLowerCase();
  return about.includes(wanted) && (chosen.size === 0 || [...chosen].some((chip) => chips[chip](addon)));
}

export const filtered = computed(() =>
  rows.value.filter((addon) => passesFilter(addon, filterText.value, filterChips.value)),
);
