import { computed, signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { AddonDetails, AddonSearchResult, InstalledAddon, WowClient } from "../bridge/records";
import { selected } from "./clients";
import { isOfCatalogue } from "./installed";
import * as overlays from "./overlays";

export type DetailsTab = "description" | "gallery" | "files" | "changelog";

/** The add-on whose drawer is open, in the client it was opened for. */
export interface OpenAddon {
  client: WowClient;
  result: AddonSearchResult;
}

export const opened = signal<OpenAddon | null>(null);
export const details = signal<AddonDetails | null>(null);
export const loading = signal(false);
export const tab = signal<DetailsTab>("description");
export const changelog = signal<string | null>(null);
export const changelogLoading = signal(false);
export const galleryIndex = signal(0);

/** The details where they came, else what the search or the installed list knew. */
export const latestFileId = computed(() => (details.value ?? opened.value?.result)?.latestFileId ?? null);

export async function openAddonDetails(
  result: AddonSearchResult,
  firstTab: DetailsTab = "description",
): Promise<void> {
  const client = selected.value;
  if (!client) return;
  const addon = { client, result };
  opened.value = addon;
  details.value = changelog.value = null;
  changelogLoading.value = false;
  galleryIndex.value = 0;
  loading.value = true;
  overlays.open("addonDetails", () => (opened.value = null));
  chooseTab(firstTab);
  // Without details the drawer still shows what the list knew.
  const answer = await desktopApi
    .getAddonDetails(client, result.provider, result.externalId)
    .catch(() => null);
  if (opened.value !== addon) return;
  details.value = answer;
  loading.value = false;
}

export function chooseTab(chosen: DetailsTab): void {
  tab.value = chosen;
  if (chosen === "changelog" && changelog.value === null && !changelogLoading.value) void loadChangelog();
}

async function loadChangelog(): Promise<void> {
  const addon = opened.value;
  if (!addon) return;
  const { client, result } = addon;
  changelogLoading.value = true;
  const text = await desktopApi
    .getAddonChangelog(client, result.provider, result.externalId, latestFileId.value)
    .then((answer) => answer || "No changelog provided for this release.")
    .catch(() => "Changelog not available for this release.");
  if (opened.value !== addon) return;
  changelog.value = text;
  changelogLoading.value = false;
}

export function openInstalledAddonDetails(addon: InstalledAddon): void {
  if (!isOfCatalogue(addon)) return;
  const { provider, externalId, name, author, summary, thumbnailUrl, websiteUrl, manualDownloadUrl } = addon;
  const result: AddonSearchResult = {
    ...{ provider, externalId, name, author, summary, thumbnailUrl, websiteUrl, manualDownloadUrl },
    downloadCount: 0,
    sourceUrl: null,
    latestVersion: addon.latestVersion ?? addon.installedVersion,
    latestFileId: addon.latestFileId,
    allowModDistribution: true,
    installed: true,
    categories: [],
    gameVersions: addon.gameVersion ? [addon.gameVersion] : [],
    lastUpdated: null,
    screenshots: [],
  };
  void openAddonDetails(result, addon.status === "update_available" ? "changelog" : "description");
}
