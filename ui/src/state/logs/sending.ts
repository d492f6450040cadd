import { desktopApi } from "../../bridge/desktop";
import type { LocalLogFile, LogPart } from "../../bridge/records";
import { isWider, type LogUploadResult } from "../../bridge/reports";
import { kindOf } from "../../bridge/shell";
import { countLabel } from "../../format";
import { loggedIn } from "../account";
import { showInfo } from "../toast";
import { idOf, type SentLog } from "./book";
import { writtenLogs } from "./files";
import { decision, removeReport, renewReport } from "./report";
import { loadReports } from "./reports";
import { route } from "./route";
import { choice, sharingOf, sharingOfChoice, signedOut } from "./sharing";
import { keepOwed, live, noteTitle, stopping, titleToSend, update } from "./tonight";

// Uploads parts of the logs of tonight's evening.

/** The time between two rounds of live mode. */
export const roundMs = 30_000;

// A failed upload has sent much data for nothing. So after each failure the pause is twice as long.
const longestPauseMs = 16 * roundMs;
const dayMs = 86_400_000;
let failures = 0;
let tryAgainAt = 0;
export const mayTryAgain = (): boolean => performance.now() >= tryAgainAt;

/** The player has started live mode anew. */
export const tryAtOnce = (): void => void ([failures, tryAgainAt] = [0, 0]);

function waitLonger(failure: unknown): never {
  // After the raid, a log that the server refuses is only tried a few times a day.
  const isRefused = stopping.value && kindOf(failure) !== "offline";
  const pauseMs = Math.min(2 ** failures++ * roundMs, isRefused ? dayMs : longestPauseMs);
  tryAgainAt = performance.now() + pauseMs - roundMs / 2; // in the round that is nearest to this time
  throw failure;
}

/**
 * Writes down what is to be sent of a log, before anything is sent: if that fails or the program ends, the report gets it
 * later. It has the log up to the byte `sentTo`.
 */
export function notePart(file: LocalLogFile, sentTo: number, { begin, end }: LogPart, isOver: boolean): void {
  const from = Math.max(begin, sentTo);
  const due = end > from ? end : undefined;
  const { path, sizeBytes: size, modifiedUnix: writtenAt } = file;
  const tried = live.value?.logs.get(idOf(file))?.tried;
  noteLog(idOf(file), { path, begin, end: from, due, tried, size, isOver });
  if (due) update({ path, writtenAt });
}

/** Writes down what tonight's report has of a log. */
export const noteLog = (id: string, log: SentLog): void =>
  update({ logs: new Map(live.value?.logs).set(id, log) });

/** Uploads what is to be sent of a log. */
export async function sendDue(id: string): Promise<void> {
  const log = live.value?.logs.get(id);
  if (!live.value || !log?.due) return;
  const { path, begin, due, tried = due } = log;
  const isFirst = live.value.code === null;
  if (isFirst) {
    noteLog(id, { ...log, tried });
    await upload(path, { begin, end: tried });
  }
  if (!isFirst || tried < due) await upload(path, { begin, end: due });
  const end = isFirst ? Math.max(tried, due) : due;
  const now = live.value?.logs.get(id) ?? log; // Stop may have found more meanwhile
  noteLog(id, { ...now, end, due: now.due! > end ? now.due : undefined, tried: undefined });
}

async function upload(path: string, part: LogPart): Promise<void> {
  if (!live.value) return;
  if (!loggedIn.value) throw signedOut;
  const before = decision.value;
  const { client, code: reportCode, wished, owed } = live.value;
  const chosen = stopping.value ? (owed ?? wished) : choice.value; // after Stop, a new choice is for the next report
  // Every upload also tells the server who can see the report. So the server is asked first.
  const sharing = reportCode ? await sharingOf(reportCode) : await sharingOfChoice(chosen);
  const title = titleToSend();
  const wishes = { ...sharing, title: title.trim() || null, archiveAfterUpload: false, autoMerge: true };
  const answer = await desktopApi
    .uploadLocalCombatLog(client, path, { ...wishes, reportCode, part })
    .catch(waitLonger);
  tryAtOnce();
  const { code, overview, newFightsAdded = 0 } = answer as LogUploadResult;
  update({ code, syncedAt: Date.now() / 1000 });
  noteTitle(title, !reportCode);

  // What the player has decided since the upload began wins over what the upload has told the server.
  const decided = decision.value !== before && decision.value?.code === code ? decision.value : null;
  if (decided && !decided.sharing) return removeReport(code);
  const isWide = !reportCode && isWider(overview.visibility ?? "public", sharing.visibility);
  if (decided || isWide) update({ owed: decided?.sharing ?? sharing });
  await keepOwed();

  if (!reportCode || newFightsAdded > 0) {
    const added = countLabel(newFightsAdded, "new fight");
    showInfo(`Live Log ${code}: +${added} (${overview.fights.length} total)`);
  }
  if (route.value.reportCode === code) await renewReport(overview);
  else void loadReports();
}

/** If no upload has followed since the title was changed, the evening's last log is sent again with it. */
export async function sendTitle(): Promise<void> {
  const { client, isRenamed, logs, path } = live.value!;
  const file = writtenLogs(client).find((log) => log.path === path);
  const sent = file && logs.get(idOf(file));
  if (isRenamed && sent && !sent.due) await upload(path, sent);
}
