import { desktopApi } from "../../bridge/desktop";
import type { CloudWtfBackupListResponse, LocalWtfBackup, WowClient } from "../../bridge/records";
import { readStoredJson, store } from "../../bridge/storage";
import { loggedIn, userId } from "../account";
import { answer } from "../answer";
import { perClient, selected } from "../clients";
import { config } from "../config";
import { friendlyError } from "../toast";
import { uninterrupted } from "../work";

export const local = perClient<LocalWtfBackup[]>([]);
export const cloud = answer<CloudWtfBackupListResponse>({
  backups: [],
  totalBytes: 0,
  maxBackupsPerFlavor: 0,
  maxBytesPerBackup: 0,
});

export const loadLocal = (client: WowClient) => local.of(client).ask(() => desktopApi.listWtfBackups(client));

export async function loadLocalBackups(client: WowClient): Promise<void> {
  await loadLocal(client);
  await loadCloudBackups();
}

/** The account whose snapshots are listed. They must not be shown to another account. */
let listedFor: string | number | undefined;
const storageKey = () => `tw_cloud_backups_v1:${userId.value}`;

/** The last list of the cloud. It is shown until the server answers. */
export async function loadCloudBackups(): Promise<void> {
  if (!loggedIn.value || listedFor !== userId.value) cloud.forget();
  listedFor = userId.value;
  if (!loggedIn.value) return;
  const isListed = await cloud.ask((showSoFar) => {
    const before = readStoredJson(storageKey()) as CloudWtfBackupListResponse | null;
    if (before && !cloud.isKnown.value) showSoFar(before);
    return desktopApi.listCloudWtfBackups();
  });
  if (isListed) store(storageKey(), JSON.stringify(cloud.value));
  // Reading the list also connects local snapshots with those in the cloud, by their checksums.
  if (isListed && selected.value) await loadLocal(selected.value);
}

/**
 * Makes a snapshot before add-ons change, if the player wants that. If it fails, the change goes on. Returns a message
 * to show afterwards, if there is one.
 */
export async function snapshotBefore(client: WowClient, label: string): Promise<string> {
  if (!config.value?.autoBackupWtf) return "";
  try {
    await uninterrupted(() => desktopApi.createWtfBackup(client, label, true));
    void loadLocalBackups(client);
    return "";
  } catch (problem) {
    return `No settings snapshot was made: ${friendlyError(problem)}`;
  }
}
