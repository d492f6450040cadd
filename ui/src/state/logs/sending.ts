import { desktopApi } from "../../bridge/desktop";
import type { LocalLogFile, LogPart } from "../../bridge/records";
import type { LogUploadResult } from "../../bridge/reports";
import { kindOf } from "../../bridge/shell";
import { countLabel } from "../../format";
import { loggedIn } from "../account";
import { showInfo } from "../toast";
import { type Evening, idOf, type SentLog } from "./book";
import { writtenLogs } from "./files";
import { renewReport, signedOut } from "./report";
import { loadReports } from "./reports";
import { route } from "./route";
import { tellRest, uploadFor } from "./sharing";
import { live, noteTitle, stopping, titleToSend, tonight, update } from "./tonight";

// Uploads parts of the logs of tonight's evening.

/** The time between two rounds of live mode. */
export const roundMs = 30_000;

// A failed upload has sent much data for nothing. So after each failure the pause is twice as long.
const longestPauseMs = 16 * roundMs;
const dayMs = 86_400_000;

class Patience {
  private failures = 0;
  private until = 0;
  mayTry = (): boolean => performance.now() >= this.until;
  waitLonger(longestMs: number): void {
    const pauseMs = Math.min(2 ** this.failures++ * roundMs, longestMs);
    this.until = performance.now() + pauseMs - roundMs / 2; // in the round that is nearest to this time
  }
}
let server = new Patience();
/** The logs that the server has refused, by their ids. Each waits alone, so that the others do not wait for it. */
const refused = new Map<string, Patience>();

export const mayTryAgain = (): boolean => server.mayTry();
export const mayTryLog = (logId: string): boolean => refused.get(logId)?.mayTry() ?? true;

/** The player has started live mode anew. */
export function tryAtOnce(): void {
  server = new Patience();
  refused.clear();
}

function waitLonger(logId: string, failure: unknown): never {
  if (kindOf(failure) === "refused") {
    if (!refused.has(logId)) refused.set(logId, new Patience());
    refused.get(logId)!.waitLonger(dayMs);
  } else {
    // After the raid, a log at which the server fails is only tried a few times a day.
    server.waitLonger(stopping.value && kindOf(failure) !== "offline" ? dayMs : longestPauseMs);
  }
  throw failure;
}

/**
 * Writes down what is to be sent of a log, before anything is sent: if that fails or the program ends, the report gets it
 * later. It has the log up to the byte `sentTo`.
 */
export function notePart(file: LocalLogFile, sentTo: number, { begin, end }: LogPart, isOver: boolean): void {
  const known = tonight.value?.logs.get(idOf(file));
  const sentNow = known?.begin === begin ? known.end : 0; // an upload may have ended meanwhile
  const from = Math.max(begin, sentTo, sentNow);
  const due = end > from ? end : undefined;
  const { path, sizeBytes: size, modifiedUnix: writtenAt } = file;
  const tried = known?.tried;
  noteLog(idOf(file), { path, begin, end: from, due, tried, size, isOver });
  if (due) update({ path, writtenAt });
}

/** Writes down what tonight's report has of a log. */
export const noteLog = (logId: string, log: SentLog): void =>
  update({ logs: new Map(tonight.value?.logs).set(logId, log) });

/** Stop may have found more meanwhile, so this only changes what the upload is about. */
function noteSent(logId: string, end: number): void {
  const log = tonight.value?.logs.get(logId);
  if (log) noteLog(logId, { ...log, end, due: log.due! > end ? log.due : undefined, tried: undefined });
}

/** Returns the id of the log whose upload may have made the report, if it can be sent again. */
const triedLog = ({ client, logs }: Evening): string | undefined =>
  writtenLogs(client)
    .map(idOf)
    .find((id) => logs.get(id)?.tried && logs.get(id)?.due && mayTryLog(id));

/**
 * Uploads what is to be sent of a log. If the server may have made the report of another one, that is sent first: else
 * there would be two reports.
 */
export async function sendDue(logId: string): Promise<void> {
  const log = tonight.value?.logs.get(logId);
  if (!tonight.value || !log?.due || !mayTryLog(logId)) return;
  const { path, begin, due } = log;
  const isFirst = tonight.value.code === null;
  const before = isFirst && !log.tried ? triedLog(tonight.value) : undefined;
  if (before) {
    await sendDue(before);
    return sendDue(logId);
  }
  const end = isFirst ? (log.tried ?? due) : due;
  if (isFirst) noteLog(logId, { ...log, tried: end });
  await upload(logId, path, { begin, end });
  if (end < due) await sendDue(logId);
}

async function upload(logId: string, path: string, part: LogPart): Promise<void> {
  if (!loggedIn.value) throw signedOut;
  const { id, client, code: before } = tonight.value!;
  const title = titleToSend();
  const wishes = { title: title.trim() || null, archiveAfterUpload: false, autoMerge: true, part };
  const { result } = await uploadFor(id, (sharing, reportCode) =>
    desktopApi
      .uploadLocalCombatLog(client, path, { ...sharing, ...wishes, reportCode })
      .then((answer) => answer as LogUploadResult)
      .catch((failure) => {
        const log = tonight.value?.logs.get(logId);
        if (kindOf(failure) === "refused" && log) noteLog(logId, { ...log, tried: undefined });
        return waitLonger(logId, failure);
      }),
  );
  server = new Patience();
  refused.delete(logId);
  if (live.value === id) {
    noteSent(logId, part.end);
    update({ syncedAt: Date.now() / 1000 });
    noteTitle(title, !before, result.deduplicated ?? false);
  }
  await tellRest(id);
  if (live.value === id) await show(result, !before);
}

/** What was sent stays sent, whatever cannot be shown of it. */
async function show(
  { code, overview, newFightsAdded = 0 }: LogUploadResult,
  isFirst: boolean,
): Promise<void> {
  if (isFirst || newFightsAdded > 0) {
    const added = countLabel(newFightsAdded, "new fight");
    showInfo(`Live Log ${code}: +${added} (${overview.fights.length} total)`);
  }
  if (route.value.reportCode === code) await renewReport(overview).catch(() => {});
  else void loadReports();
}

/** If no upload has followed since the title was changed, the evening's last log is sent again with it. */
export async function sendTitle(): Promise<void> {
  const { client, code, isRenamed, logs, path } = tonight.value!;
  if (!code || !isRenamed) return;
  const file = writtenLogs(client).find((log) => log.path === path);
  const sent = file && logs.get(idOf(file));
  if (!sent) return update({ isRenamed: false }); // the log was deleted, and the title goes only with a log
  if (!sent.due) await upload(idOf(file), path, { begin: sent.begin, end: sent.end });
}
