import { signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { CloudWtfBackupListResponse, LocalWtfBackup, WowClient } from "../bridge/records";
import { loggedIn } from "./account";
import { perClient, selected } from "./clients";
import { config } from "./config";
import { uninterrupted } from "./work";

const localBackups = perClient<LocalWtfBackup[]>([]);
export const local = localBackups.current;
export const isRead = localBackups.isKnown;

const nothingStored: CloudWtfBackupListResponse = {
  backups: [],
  totalBytes: 0,
  maxBackupsPerFlavor: 0,
  maxBytesPerBackup: 0,
};
export const cloud = signal(nothingStored);
export const cloudLoading = signal(false);
let latestListing = 0;

const loadLocal = (client: WowClient): Promise<void> =>
  localBackups.read(
    client,
    desktopApi.listWtfBackups(client).catch(() => []),
  );

type OnFailure = (problem: unknown) => void;

export async function loadLocalBackups(client: WowClient, onFailure?: OnFailure): Promise<void> {
  await loadLocal(client);
  await loadCloudBackups(onFailure);
}

export async function loadCloudBackups(onFailure: OnFailure = () => {}): Promise<void> {
  const listing = ++latestListing;
  cloudLoading.value = loggedIn.value;
  if (!loggedIn.value) {
    cloud.value = nothingStored;
    return;
  }
  // Without an answer, what was listed before is still the best that is known.
  const listed = await desktopApi.listCloudWtfBackups().catch((problem: unknown) => {
    onFailure(problem);
    return null;
  });
  if (listing !== latestListing) return;
  cloudLoading.value = false;
  if (!listed) return;
  cloud.value = listed;
  // The listing links local snapshots to the cloud's by their checksums.
  if (selected.value) await loadLocal(selected.value);
}

/** The snapshot that the user may have asked for before add-ons change. Its failure never stops what follows. */
export async function snapshotBefore(client: WowClient, label: string): Promise<void> {
  if (!config.value?.autoBackupWtf) return;
  try {
    await uninterrupted(() => desktopApi.createWtfBackup(client, label));
    void loadLocalBackups(client);
  } catch {
    // No settings folder yet, or a full disk: the add-ons can change all the same.
  }
}
