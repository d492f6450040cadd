import { signal } from "@preact/signals";
import { countLabel } from "../../format";
import { loggedIn, openAccountModal } from "../account";
import { selected } from "../clients";
import { showError, showInfo } from "../toast";
import { logs, rescan, selectedPath } from "./files";
import { overview } from "./report";
import { loadReports } from "./reports";
import { route } from "./route";
import { send } from "./sharing";

const everyMs = 30_000;

/** A log that is uploaded again and again while the game writes to it. */
interface Live {
  clientId: string;
  path: string;
  /** The report that new fights are added to, from the first upload on. */
  code: string | null;
  /** As much of the log as was sent. */
  size: number;
  syncedAt: number | null;
}

export const live = signal<Live | null>(null);
export const syncing = signal(false);
let timer: ReturnType<typeof setInterval> | undefined;

/** Whether there is something to send: a log that became smaller was begun anew. */
export const hasChanged = (size: number, sentSize: number): boolean => size > 0 && size !== sentSize;

async function sync(isFirst: boolean): Promise<void> {
  const followed = live.value;
  const client = selected.value;
  if (!followed || !loggedIn.value || syncing.value || client?.id !== followed.clientId) return;
  const isCurrent = () => live.value?.path === followed.path && live.value.clientId === followed.clientId;
  syncing.value = true;
  try {
    await rescan();
    const files = logs.of(client).value?.files ?? [];
    const file = files.find(({ path }) => path === followed.path) ?? files[0];
    if (!file || !hasChanged(file.sizeBytes, followed.size)) return;
    const wishes = { archive: false, reportCode: followed.code, merges: true };
    const { code, overview: report, newFightsAdded = 0 } = await send(client, file.path, wishes);
    if (!isCurrent()) return;
    live.value = { ...live.value!, code, size: file.sizeBytes, syncedAt: Date.now() / 1000 };
    if (route.value.reportCode === code) overview.set(report);
    else void loadReports();
    if (isFirst || newFightsAdded > 0) {
      const added = countLabel(newFightsAdded, "new fight");
      showInfo(`Live Log ${code}: +${added} (${report.fights.length} total)`);
    }
  } catch (failure) {
    if (isFirst && isCurrent()) showError(failure);
  } finally {
    syncing.value = false;
  }
}

export function start(): void {
  const client = selected.value;
  if (!loggedIn.value) {
    showInfo("Sign in with Battle.net first to start Live Logging.");
    return openAccountModal(start);
  }
  if (!client || !selectedPath.value) return showError("Select an active WoWCombatLog.txt file to live log.");
  clearInterval(timer);
  live.value = { clientId: client.id, path: selectedPath.value, code: null, size: 0, syncedAt: null };
  timer = setInterval(() => void sync(false), everyMs);
  void sync(true);
}

/** Ends live mode and says which report it made. */
export function stop(): string | null {
  clearInterval(timer);
  const code = live.value?.code ?? null;
  live.value = null;
  return code;
}

export function toggle(): void {
  if (!live.value) return start();
  const code = stop();
  showInfo(
    code
      ? `Stopped Live Logging for ${code}. You can archive or rotate the local file now.`
      : "Stopped Live Logging.",
  );
}
