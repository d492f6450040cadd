import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { CloudWtfBackupSummary, LocalWtfBackup, WowClient } from "../../bridge/records";
import { kindOf } from "../../bridge/shell";
import { countLabel, formatBytes } from "../../format";
import { loggedIn, openAccountModal } from "../account";
import { list, selected } from "../clients";
import { config } from "../config";
import { loadCooldowns } from "../cooldowns";
import { draftIn } from "../drafts";
import { loadMarket } from "../market/prices";
import * as overlays from "../overlays";
import { askFirst } from "../question";
import { patchConfig } from "../settings";
import { attempt, friendlyError, showInfo } from "../toast";
import { during } from "../work";
import { scanSavedVariablesList } from "./saved-variables";
import { cloud, loadLocalBackups, local } from "./stored";

/** A snapshot that is on this disk, in the cloud, or at both places. */
export interface BackupRow {
  key: string;
  local: LocalWtfBackup | null;
  cloud: CloudWtfBackupSummary | null;
  createdAt: number;
}

export const isOfClient = (entry: CloudWtfBackupSummary, client: WowClient): boolean =>
  entry.flavor === client.flavor || entry.flavorDir.toLowerCase() === client.flavorDir.toLowerCase();

/**
 * The client whose settings are in a snapshot on the disk. A snapshot may belong to several; if `here` is one of them,
 * it is used.
 */
export function makerOf({ clients }: LocalWtfBackup, here: WowClient): WowClient | undefined {
  return clients.includes(here.id) ? here : list.value.find(({ id }) => clients.includes(id));
}

function partnerOf(backup: LocalWtfBackup, stored: CloudWtfBackupSummary[], client: WowClient) {
  const same = stored.filter(({ sha256 }) => sha256 === backup.sha256);
  return (
    stored.find(({ id }) => id === backup.cloudId) ??
    same.findLast(({ flavor }) => flavor === client.flavor) ??
    same[0] ??
    null
  );
}

/** Joins the snapshots on the disk with those in the cloud, the newest first. */
export function mergeBackups(
  onDisk: LocalWtfBackup[],
  stored: CloudWtfBackupSummary[],
  client: WowClient,
  scope: "client" | "all",
): BackupRow[] {
  const rows: BackupRow[] = onDisk.map((backup) => {
    const partner = partnerOf(backup, stored, client);
    const createdAt = backup.createdAt || partner?.originalTs || 0;
    return { key: `local:${backup.id}`, local: backup, cloud: partner, createdAt };
  });
  const joined = new Set(rows.map((row) => row.cloud));
  const cloudOnly = stored
    .filter((entry) => !joined.has(entry) && (scope === "all" || isOfClient(entry, client)))
    .map((entry) => ({
      key: `cloud:${entry.id}`,
      local: null,
      cloud: entry,
      createdAt: entry.originalTs || entry.uploadedAt || 0,
    }));
  return [...rows, ...cloudOnly].sort((a, b) => b.createdAt - a.createdAt);
}

export const scope = signal<"client" | "all">("client");
export const rows = computed(() =>
  selected.value ? mergeBackups(local.value, cloud.value.backups, selected.value, scope.value) : [],
);
/** Whether a snapshot is in the cloud. As long as the server has not answered, the snapshot's own record tells. */
export const isInCloud = (row: BackupRow): boolean =>
  row.cloud !== null || ((cloud.problem.value !== "" || cloud.loading.value) && Boolean(row.local?.cloudId));
/** Snapshots that are being uploaded or wait for their upload. */
export const uploading = signal<ReadonlySet<string>>(new Set());
const isSending = signal(false);
export const unsynced = computed(() =>
  rows.value.flatMap((row) =>
    row.local && !isInCloud(row) && !uploading.value.has(row.local.id) ? [row.local] : [],
  ),
);
export const ofClient = computed(() =>
  cloud.value.backups.filter((entry) => selected.value && isOfClient(entry, selected.value)),
);
export const syncsToCloud = computed(() => config.value?.cloudSyncWtfBackups !== false);

/** The name of a snapshot without a label. */
export const withoutLabel = "snapshot";
/**
 * Older snapshots only have their label in the file's name, in which blanks and special characters became underscores.
 */
const inWords = (label = ""): string =>
  (/^[\w-]*$/.test(label) ? label.replace(/_+/g, " ").trim() : label) || withoutLabel;
export const labelOf = (row: BackupRow): string => inWords(row.local?.label || row.cloud?.label);
/** The name as it appears in a sentence after "snapshot". */
const quoted = (label: string): string => (label === withoutLabel ? "" : ` "${label}"`);
export const sizeOf = (row: BackupRow): number => row.local?.sizeBytes ?? row.cloud?.sizeBytes ?? 0;

// --- Actions: one at a time, and the lists are read again after each, failed or not ---

export const newLabel = draftIn("snapshot", { label: "" });
export const busy = signal(false);

async function changeBackups(
  work: (client: WowClient) => Promise<void>,
  client: WowClient | null = selected.value,
): Promise<void> {
  if (!client) return;
  await attempt(() => during(busy, true, () => work(client)));
  void loadLocalBackups(client);
}

export const createSnapshot = (): Promise<void> =>
  changeBackups(async (client) => {
    let backup!: LocalWtfBackup;
    await newLabel.send(async ({ label }) => {
      backup = await desktopApi.createWtfBackup(client, label.trim() || null, false);
      return true;
    });
    const size = formatBytes(backup.sizeBytes);
    const isStored = backup.cloudId && loggedIn.value && syncsToCloud.value;
    showInfo(
      isStored
        ? `Saved WTF snapshot (${size}) locally & to Tallowick Cloud`
        : `Saved WTF snapshot (${size}) for ${client.name}`,
    );
    if (await desktopApi.isWowRunning().catch(() => false))
      showInfo("The game writes its settings at logout or /reload. Newer changes are not in this snapshot.");
  });

/** Other computers see in the cloud whose settings these are. */
const uploadAsItsMaker = (backup: LocalWtfBackup, here: WowClient) =>
  desktopApi.uploadWtfBackupToCloud(makerOf(backup, here) ?? here, backup.id);

/** Uploads one snapshot after the other. Each stays marked until the list shows that it is in the cloud. */
async function send(backup: LocalWtfBackup, here: WowClient): Promise<CloudWtfBackupSummary> {
  uploading.value = new Set([...uploading.value, backup.id]);
  try {
    return await during(isSending, true, () => uploadAsItsMaker(backup, here));
  } finally {
    void loadLocalBackups(here).then(() => {
      uploading.value = new Set([...uploading.value].filter((id) => id !== backup.id));
    });
  }
}

export async function upload(backup: LocalWtfBackup): Promise<void> {
  const client = selected.value;
  if (!client) return;
  if (!loggedIn.value) {
    showInfo("Sign in with Battle.net to save WTF backups to Tallowick Cloud");
    return openAccountModal(() => void upload(backup));
  }
  await attempt(async () => {
    const label = quoted(inWords(backup.label));
    const stored = await send(backup, client);
    showInfo(
      stored.deduplicated
        ? `Snapshot${label} is already up to date in Tallowick Cloud`
        : `Saved snapshot${label} (${formatBytes(stored.sizeBytes)}) to Tallowick Cloud`,
    );
  });
}

export async function uploadUnsynced(): Promise<void> {
  const client = selected.value;
  if (!client) return;
  if (!loggedIn.value) return openAccountModal(() => void uploadUnsynced());
  await attempt(async () => {
    const sent = await Promise.allSettled(unsynced.value.map((backup) => send(backup, client)));
    const failed = sent.filter(({ status }) => status === "rejected") as PromiseRejectedResult[];
    const done = sent.length - failed.length;
    if (done > 0) showInfo(`Synced ${countLabel(done, "WTF snapshot")} to Tallowick Cloud`);
    if (failed[0]) throw failed[0].reason;
  });
}

export async function setCloudSync(isOn: boolean): Promise<void> {
  if (!(await patchConfig({ cloudSyncWtfBackups: isOn }))) return;
  showInfo(
    isOn
      ? "Enabled automatic Cloud WTF backup sync"
      : "Paused automatic Cloud WTF backup sync (manual uploads still available)",
  );
}

// --- What asks before it acts ---

export const question = signal<{ kind: "restore" | "delete"; row: BackupRow } | null>(null);

export function ask(kind: "restore" | "delete", row: BackupRow): void {
  question.value = { kind, row };
  overlays.open("confirmBackup");
}

/**
 * Restores a snapshot. The present settings are first saved as another snapshot. If that fails, the player decides
 * whether to go on.
 */
export function restore(row: BackupRow, withoutCopy = false, into = selected.value): Promise<void> {
  const closeDialog = overlays.closerOf("confirmBackup");
  return changeBackups(async (client) => {
    try {
      await putBack(row, client, withoutCopy);
    } catch (problem) {
      if (kindOf(problem) !== "no_copy") throw problem;
      askFirst({
        title: "Restore without a copy?",
        text: `The present settings of ${client.name} would be gone for good, because they can't be saved first: ${friendlyError(problem)}`,
        answer: "Restore",
        run: () => restore(row, true, client), // the player may have selected another client by then
      });
    }
    closeDialog();
    // The add-ons' saved data were replaced, too, so everything that was read from them is read again.
    void loadCooldowns(client);
    void loadMarket(client);
    void scanSavedVariablesList(client);
  }, into);
}

async function putBack(row: BackupRow, client: WowClient, withoutCopy: boolean): Promise<void> {
  const label = quoted(labelOf(row));
  if (row.local) {
    await desktopApi.restoreWtfBackup(client, row.local.id, withoutCopy);
    showInfo(`Restored WTF snapshot${label} for ${client.name}`);
  } else if (row.cloud) {
    await desktopApi.restoreCloudWtfBackup(client, row.cloud, true, withoutCopy);
    const from = row.cloud.machineName || "Cloud";
    showInfo(`Downloaded & restored Cloud WTF snapshot${label} (from ${from})`);
  }
}

const deletedWords = {
  both: "Deleted WTF snapshot from disk and Tallowick Cloud",
  cloud: "Removed WTF snapshot from Tallowick Cloud",
  local: "Deleted local WTF snapshot from disk",
};

export function remove(row: BackupRow, where: keyof typeof deletedWords): Promise<void> {
  const closeDialog = overlays.closerOf("confirmBackup");
  return changeBackups(async () => {
    if (row.local && where !== "cloud") await desktopApi.deleteWtfBackup(row.local.id);
    if (row.cloud && where !== "local") await desktopApi.deleteCloudWtfBackup(row.cloud.id);
    closeDialog();
    showInfo(deletedWords[where]);
  });
}
