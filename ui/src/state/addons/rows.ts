import type { InstalledAddon, Provider } from "../../bridge/records";
import { byWords } from "../../words";

// What a new scan and the list that the player sees make together.

export const isSame = (addon: InstalledAddon, provider: Provider, externalId: string | null): boolean =>
  externalId !== null && addon.provider === provider && addon.externalId === externalId;

/** An add-on that a catalogue has, so that it can be read about, updated and fetched again. */
export type CatalogueAddon = InstalledAddon & { externalId: string };
export const isOfCatalogue = (addon: InstalledAddon): addon is CatalogueAddon =>
  addon.provider !== "local" && addon.externalId !== null;

interface KnownAddon {
  provider: Provider;
  externalId: string;
  id?: string;
}

/** An add-on has the same key in every list and scan; one that no catalogue knows has that of its row. */
export const addonKey = ({ provider, externalId, id = "" }: KnownAddon | InstalledAddon): string =>
  externalId === null ? id : `${provider}:${externalId}`;

/** A scan that reaches no catalogue says nothing of pictures and updates: what was known of them still holds. */
function withKnownFacts(found: InstalledAddon[], known: InstalledAddon[]): InstalledAddon[] {
  const before = new Map(known.map((addon) => [addonKey(addon), addon]));
  return found.map((addon) => {
    const facts = before.get(addonKey(addon));
    return facts ? withFactsOf(facts, addon) : addon;
  });
}

/** The catalogues' facts of a row, where the new one has none. */
export function withFactsOf(before: InstalledAddon, addon: InstalledAddon): InstalledAddon {
  const isAnswered = addon.latestVersion !== null || Boolean(addon.notice);
  // The words of a catalogue stay until one answers anew. A local add-on has only those of its folder.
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

/** Updates first, then by name, as the core lists them. */
export function inOrder(rows: InstalledAddon[]): InstalledAddon[] {
  const place = ({ status }: InstalledAddon) => places.indexOf(status);
  return [...rows].sort((a, b) => place(a) - place(b) || byWords(a.name, b.name) || byWords(a.id, b.id));
}

/** Each row stays where the player sees it, whatever is found out about it. New ones follow at the end. */
function inPlace(found: InstalledAddon[], known: InstalledAddon[]): InstalledAddon[] {
  const place = new Map(known.map((addon, index) => [addonKey(addon), index]));
  const placeOf = (addon: InstalledAddon) => place.get(addonKey(addon)) ?? known.length;
  return [...found].sort((a, b) => placeOf(a) - placeOf(b));
}

/** Keeps the records that say the same as before, so that a scan draws only the rows that it changed. */
function withUnchanged(found: InstalledAddon[], known: InstalledAddon[]): InstalledAddon[] {
  const before = new Map(known.map((addon) => [JSON.stringify(addon), addon]));
  return found.map((addon) => before.get(JSON.stringify(addon)) ?? addon);
}

/** The list after a scan: nothing that was known is forgotten, and nothing moves. */
export const merged = (found: InstalledAddon[], known: InstalledAddon[]): InstalledAddon[] =>
  withUnchanged(inPlace(withKnownFacts(found, known), known), known);
