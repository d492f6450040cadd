import { computed, effect, signal, untracked } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type {
  AddonDetails,
  AddonFileEntry,
  AddonSearchResult,
  InstalledAddon,
  WowClient,
} from "../../bridge/records";
import { gameVersions } from "../../format";
import { answer } from "../answer";
import { selected } from "../clients";
import { isClosed } from "../curseforge";
import * as overlays from "../overlays";
import { install } from "./installing";
import { rows } from "./installed";
import { addonKey, isOfCatalogue, isSame } from "./rows";

type DetailsTab = "description" | "gallery" | "files" | "changelog";

/** The add-on whose details are open, and the client for which they were opened. */
export interface OpenAddon {
  client: WowClient;
  result: AddonSearchResult;
}

export const opened = signal<OpenAddon | null>(null);
export const details = answer<AddonDetails | null>(null);
export const changelog = answer("");
export const tab = signal<DetailsTab>("description");
export const galleryIndex = signal(0);

/** The open add-on's row in the list of installed ones. */
export const installedAs = computed(() => {
  const { provider, externalId } = opened.value?.result ?? {};
  return provider && rows.value.find((addon) => isSame(addon, provider, externalId!));
});

/** The file that is installed, if that is certain. An add-on that is up to date has the newest one. */
export const installedFileId = computed(() => {
  const { status, latestFileId, installedFileId: known } = installedAs.value ?? {};
  return known ?? (status === "up_to_date" ? latestFileId : null);
});

/** From the details if they were loaded, else from the search result or the installed list. */
export const latestFileId = computed(() => (details.value ?? opened.value?.result)?.latestFileId ?? null);

export async function openAddonDetails(
  result: AddonSearchResult,
  firstTab: DetailsTab = "description",
): Promise<void> {
  const client = selected.value;
  if (!client) return;
  opened.value = { client, result };
  details.forget();
  changelog.forget();
  galleryIndex.value = 0;
  overlays.open("addonDetails", () => (opened.value = null));
  chooseTab(firstTab);
  await readDetails(opened.value);
}

/** If the details cannot be loaded, the data of the list are shown. */
const readDetails = ({ client, result }: OpenAddon) =>
  details.ask(() => desktopApi.getAddonDetails(client, result.provider, result.externalId));

async function readAgain(addon: OpenAddon): Promise<void> {
  if (opened.value !== addon || !(await readDetails(addon))) return;
  changelog.forget();
  chooseTab(tab.value);
}

function retry(): void {
  if (opened.value && details.problem.value) void readAgain(opened.value);
}

/** The player may have opened the details without a key for CurseForge and then added one. */
effect(() => {
  if (!isClosed.value) untracked(retry);
});

export const keyOfFile = ({ result }: OpenAddon, { fileId }: AddonFileEntry): string =>
  `${addonKey(result)}:${fileId}`;

/**
 * From now on the add-on uses the release channel of this file. In that channel, another file may be the newest one.
 */
export async function installFile(addon: OpenAddon, file: AddonFileEntry): Promise<void> {
  const fileKey = keyOfFile(addon, file);
  await install({ ...addon.result, fileId: file.fileId, fileKey, isChoice: true }, addon.client);
  await readAgain(addon);
}

export function chooseTab(chosen: DetailsTab): void {
  tab.value = chosen;
  if (chosen === "changelog" && !changelog.isKnown.value && !changelog.loading.value) void loadChangelog();
}

async function loadChangelog(): Promise<void> {
  const addon = opened.value;
  if (!addon) return;
  const { client, result } = addon;
  await changelog.ask(() =>
    desktopApi
      .getAddonChangelog(client, result.provider, result.externalId, latestFileId.value)
      .then((text) => text || "No changelog provided for this release.")
      .catch(() => "Changelog not available for this release."),
  );
}

export function openInstalledAddonDetails(addon: InstalledAddon): void {
  if (!isOfCatalogue(addon)) return;
  const result: AddonSearchResult = {
    provider: addon.provider,
    externalId: addon.externalId,
    name: addon.name,
    author: addon.author,
    summary: addon.summary,
    downloadCount: 0,
    thumbnailUrl: addon.thumbnailUrl,
    websiteUrl: addon.websiteUrl,
    manualDownloadUrl: addon.manualDownloadUrl,
    sourceUrl: null,
    latestVersion: addon.latestVersion ?? addon.installedVersion,
    latestFileId: addon.latestFileId,
    allowModDistribution: true,
    installed: true,
    hasBuild: "yes",
    categories: [],
    gameVersions: gameVersions(addon.gameVersion),
    lastUpdated: null,
    screenshots: [],
    folders: addon.folders,
  };
  void openAddonDetails(result, addon.status === "update_available" ? "changelog" : "description");
}
