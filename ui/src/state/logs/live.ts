import { signal } from "@preact/signals";
import type { LocalLogFile } from "../../bridge/records";
import { countLabel } from "../../format";
import { loggedIn, openAccountModal } from "../account";
import { selected } from "../clients";
import { showError, showInfo } from "../toast";
import { rescan, selectedLog } from "./files";
import { overview } from "./report";
import { loadReports } from "./reports";
import { route } from "./route";
import { send } from "./sharing";

const everyMs = 30_000;

/** The selected log is uploaded again and again while the game writes to it. */
interface Live {
  clientId: string;
  /** The report that new fights are added to, from the first upload on. */
  code: string | null;
  /** The log that was sent last, and how much of it. */
  path: string;
  size: number;
  syncedAt: number | null;
}

export const live = signal<Live | null>(null);
export const syncing = signal(false);
let timer: ReturnType<typeof setInterval> | undefined;

/** Whether there is something to send: another log, or one that became longer, or shorter because it was begun anew. */
const hasChanged = ({ path, sizeBytes }: LocalLogFile, sent: Live): boolean =>
  sizeBytes > 0 && (path !== sent.path || sizeBytes !== sent.size);

async function sync(isFirst: boolean): Promise<void> {
  const followed = live.value;
  const client = selected.value;
  if (!followed || !loggedIn.value || syncing.value || client?.id !== followed.clientId) return;
  const isCurrent = () => live.value === followed;
  syncing.value = true;
  try {
    await rescan();
    const file = selectedLog.value;
    if (selected.value?.id !== client.id || !file || !hasChanged(file, followed)) return;
    const wishes = { archive: false, reportCode: followed.code, merges: true };
    const { code, overview: report, newFightsAdded = 0 } = await send(client, file.path, wishes);
    if (!isCurrent()) return;
    live.value = { ...followed, code, path: file.path, size: file.sizeBytes, syncedAt: Date.now() / 1000 };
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
  if (!client || !selectedLog.value) return showError("Select an active WoWCombatLog.txt file to live log.");
  clearInterval(timer);
  live.value = { clientId: client.id, code: null, path: "", size: 0, syncedAt: null };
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
