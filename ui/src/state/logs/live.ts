import { signal } from "@preact/signals";
import type { LocalLogFile, WowClient } from "../../bridge/records";
import { countLabel } from "../../format";
import { loggedIn, openAccountModal } from "../account";
import { selected } from "../clients";
import { friendlyError, showError, showInfo } from "../toast";
import { during, tellOfUnsaved } from "../work";
import { rescan, selectedLog } from "./files";
import { renewReport } from "./report";
import { loadReports } from "./reports";
import { route } from "./route";
import { send } from "./sharing";

const everyMs = 30_000;

/** The selected log is uploaded again and again while the game writes to it. */
interface Live {
  client: WowClient;
  /** The report that new fights are added to, from the first upload on. */
  code: string | null;
  /** The log that was sent last, how much of it, and when the game had last written to it. */
  path: string;
  size: number;
  writtenAt: number;
  syncedAt: number | null;
}

export const live = signal<Live | null>(null);
tellOfUnsaved(() => live.value !== null);
export const syncing = signal(false);
/** What came last is still being sent. */
export const stopping = signal(false);
let timer: ReturnType<typeof setInterval> | undefined;
let latest: Promise<unknown> = Promise.resolve();

/** Whether there is something to send: another log, or one that became longer, or shorter because it was begun anew. */
const hasChanged = ({ path, sizeBytes }: LocalLogFile, sent: Live): boolean =>
  sizeBytes > 0 && (path !== sent.path || sizeBytes !== sent.size);

/** The game begins a log at each login. One that begins this much later is that of another night. */
const nightSeconds = 6 * 3600;

const isAnotherNight = ({ path, sizeBytes, modifiedUnix }: LocalLogFile, sent: Live): boolean => {
  const hasBegun = path !== sent.path || sizeBytes < sent.size;
  return hasBegun && modifiedUnix - sent.writtenAt > nightSeconds;
};

async function sendNews(isFirst: boolean): Promise<void> {
  const followed = live.value;
  if (!followed || !loggedIn.value) return;
  const file = await rescan(followed.client);
  if (!file || !hasChanged(file, followed)) return;
  const reportCode = isAnotherNight(file, followed) ? null : followed.code;
  const wishes = { archive: false, reportCode, merges: true };
  const { code, overview: report, newFightsAdded = 0 } = await send(followed.client, file.path, wishes);
  live.value = {
    ...followed,
    code,
    path: file.path,
    size: file.sizeBytes,
    writtenAt: file.modifiedUnix,
    syncedAt: Date.now() / 1000,
  };
  if (isFirst || newFightsAdded > 0) {
    const added = countLabel(newFightsAdded, "new fight");
    showInfo(`Live Log ${code}: +${added} (${report.fights.length} total)`);
  }
  if (route.value.reportCode === code) await renewReport(report);
  else void loadReports();
}

/** Begins when the sync before has ended. */
function sync(isFirst = false): Promise<void> {
  const before = latest;
  const own = before
    .catch(() => {})
    .then(() => {
      syncing.value = true;
      return sendNews(isFirst).finally(() => (syncing.value = false));
    });
  latest = own;
  return own;
}

/** The next one tries again. */
const syncQuietly = () => {
  if (!syncing.value) sync().catch(() => {});
};

export function start(): void {
  const client = selected.value;
  if (!loggedIn.value) {
    showInfo("Sign in with Battle.net first to start Live Logging.");
    return openAccountModal(start);
  }
  if (!client || !selectedLog.value) return showError("Select an active WoWCombatLog.txt file to live log.");
  clearInterval(timer);
  live.value = { client, code: null, path: "", size: 0, writtenAt: 0, syncedAt: null };
  timer = setInterval(syncQuietly, everyMs);
  sync(true).catch(showError);
}

/** Ends live mode once everything that the log holds is in the report. */
export async function stop(): Promise<void> {
  const ending = live.value;
  if (!ending) return;
  clearInterval(timer);
  await during(stopping, true, async () => {
    const problem = await sync().then(() => "", friendlyError);
    const { code } = live.value ?? ending;
    live.value = null;
    const ended = code ? `Stopped Live Logging for ${code}.` : "Stopped Live Logging.";
    if (problem) showError(`${ended} What came last was not sent: ${problem}`);
    else showInfo(code ? `${ended} You can archive or rotate the local file now.` : ended);
  });
}

export const toggle = () => (live.value ? void stop() : start());
