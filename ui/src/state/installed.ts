import { computed, signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { InstalledAddon, Provider, WowClient } from "../bridge/records";
import { perClient, selectedId } from "./clients";
import { showError } from "./toast";

const addons = perClient<InstalledAddon[]>([]);

export const rows = addons.current;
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

/**
 * Reads a client's list anew: at once what is on the disk, then what the catalogues know of it. Only the latest scan
 * counts, because an earlier one may still hold what was changed since; it takes over the question to the catalogues.
 */
export async function refresh(
  client: WowClient,
  checkRemote: boolean,
  onFailure: (problem: unknown) => void = showError,
): Promise<void> {
  const scan = { checkRemote: checkRemote || scans.value.get(client.id)?.checkRemote === true };
  const isLatest = () => scans.value.get(client.id) === scan;
  setScan(client, scan);
  try {
    for (const remote of scan.checkRemote ? [false, true] : [false]) {
      const found = await desktopApi.scanInstalled(client, remote);
      if (!isLatest()) return;
      const known = addons.of(client);
      addons.keep(client, withUnchanged(withKnownUpdates(found, known), known));
    }
  } catch (problem) {
    if (isLatest()) onFailure(problem);
  } finally {
    if (isLatest()) setScan(client, null);
  }
}

/** Keeps the records that say the same as before, so that a scan draws only the rows that it changed. */
function withUnchanged(found: InstalledAddon[], known: InstalledAddon[]): InstalledAddon[] {
  const before = new Map(known.map((addon) => [JSON.stringify(addon), addon]));
  return found.map((addon) => before.get(JSON.stringify(addon)) ?? addon);
}

/** Shows a change that was just made. A scan that began before it is out of date; the next one does its work. */
export function change(client: WowClient, changed: (addons: InstalledAddon[]) => InstalledAddon[]): void {
  const outdated = scans.value.get(client.id);
  if (outdated) setScan(client, { ...outdated });
  addons.keep(client, changed(addons.of(client)));
}

export const isSame = (addon: InstalledAddon, provider: Provider, externalId: string | null): boolean =>
  externalId !== null && addon.provider === provider && addon.externalId === externalId;

/** A scan that reaches no catalogue says nothing of updates: what was known of an unchanged add-on still holds. */
export function withKnownUpdates(found: InstalledAddon[], known: InstalledAddon[]): InstalledAddon[] {
  return found.map((addon) => {
    const before = known.find((other) => isSame(other, addon.provider, addon.externalId));
    const isUnchanged = before?.installedVersion === addon.installedVersion && before.status !== "pinned";
    if (!before || !isUnchanged || addon.status !== "unknown") return addon;
    const { status, latestVersion, latestFileId, manualDownloadUrl } = before;
    return { ...addon, status, latestVersion, latestFileId, manualDownloadUrl };
  });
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
