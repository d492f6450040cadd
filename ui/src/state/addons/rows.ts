import type { InstalledAddon, Provider } from "../../bridge/records";
import { byWords } from "../../words";

// Joins a new scan with the list that the player sees.

export const isSame = (addon: InstalledAddon, provider: Provider, externalId: string | null): boolean =>
  externalId !== null && addon.provider === provider && addon.externalId === externalId;

/** Whether a catalogue has the add-on. Only then can the player read about it, update it and download it again. */
export type CatalogueAddon = InstalledAddon & { externalId: string };
export const isOfCatalogue = (addon: InstalledAddon): addon is CatalogueAddon =>
  addon.provider !== "local" && addon.externalId !== null;

interface KnownAddon {
  provider: Provider;
  externalId: string;
  id?: string;
}

/**
 * The key of an add-on, which is the same in every list and scan. If no catalogue has the add-on, it is the id of its
 * row.
 */
export const addonKey = ({ provider, externalId, id = "" }: KnownAddon | InstalledAddon): string =>
  externalId === null ? id : `${provider}:${externalId}`;

/**
 * The key of an add-on's row on the page: its main folder, because add-ons may share the others. When a catalogue
 * recognises an add-on, its id changes, and more folders may belong to it. If the row was made anew in that moment, a
 * press on one of its buttons would be lost.
 */
export const rowKey = ({ folders }: InstalledAddon): string => folders[0] ?? "";

/** A scan without the catalogues has no pictures and no updates, so the known ones are kept. */
function withKnownFacts(found: InstalledAddon[], known: InstalledAddon[]): InstalledAddon[] {
  const before = new Map(known.map((addon) => [addonKey(addon), addon]));
  return found.map((addon) => {
    const facts = before.get(addonKey(addon));
    return facts ? withFactsOf(facts, addon) : addon;
  });
}

/** Facts from the catalogues that the new row does not have. */
export function withFactsOf(before: InstalledAddon, addon: InstalledAddon): InstalledAddon {
  const isAnswered = addon.latestVersion !== null || Boolean(addon.notice);
  // Descriptions from a catalogue are kept until there is a new one. Local add-ons only have the text from their own
  // folder.
  const isNamedAnew = isAnswered || addon.provider === "local";
  const same = {
    ...addon,
    name: isNamedAnew ? addon.name : before.name,
    summary: isNamedAnew ? addon.summary || before.summary : before.summary || addon.summary,
    websiteUrl: addon.websiteUrl ?? before.websiteUrl,
    thumbnailUrl: addon.thumbnailUrl ?? before.thumbnailUrl,
    gameVersion: addon.gameVersion ?? before.gameVersion,
  };
  if (isAnswered || addon.installedVersion !== before.installedVersion) return same;
  const { latestVersion, latestFileId, manualDownloadUrl, notice } = before;
  const status = addon.status === "unknown" && before.status !== "pinned" ? before.status : addon.status;
  return { ...same, status, latestVersion, latestFileId, manualDownloadUrl, notice };
}

// --- The order of the rows ---

const places: InstalledAddon["status"][] = [
  "update_available",
  "manual_download_required",
  "up_to_date",
  "pinned",
  "unknown",
];

/** Sorts the list like the core does: updates first, then by name. */
export function inOrder(rows: InstalledAddon[]): InstalledAddon[] {
  const place = ({ status }: InstalledAddon) => places.indexOf(status);
  return [...rows].sort((a, b) => place(a) - place(b) || byWords(a.name, b.name) || byWords(a.id, b.id));
}

/**
 * Each row stays at the place where the player sees it, even if a scan changes its status. New rows are added at the
 * end.
 */
function inPlace(found: InstalledAddon[], known: InstalledAddon[]): InstalledAddon[] {
  const place = new Map(known.map((addon, index) => [addonKey(addon), index]));
  const placeOf = (addon: InstalledAddon) => place.get(addonKey(addon)) ?? known.length;
  return [...found].sort((a, b) => placeOf(a) - placeOf(b));
}

/** Keeps the old records of rows that did not change, so that a scan only redraws the other ones. */
function withUnchanged(found: InstalledAddon[], known: InstalledAddon[]): InstalledAddon[] {
  const before = new Map(known.map((addon) => [JSON.stringify(addon), addon]));
  return found.map((addon) => before.get(JSON.stringify(addon)) ?? addon);
}

/** The list after a scan. It keeps the catalogues' earlier facts, and no row moves. */
export const merged = (found: InstalledAddon[], known: InstalledAddon[]): InstalledAddon[] =>
  withUnchanged(inPlace(withKnownFacts(found, known), known), known);
