import { desktopApi } from "../../bridge/desktop";
import type { LocalLogFile, LogPart } from "../../bridge/records";
import { isWider, type LogUploadResult } from "../../bridge/reports";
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
let failures = 0;
let tryAgainAt = 0;
export const mayTryAgain = (): boolean => Date.now() >= tryAgainAt;

function waitLonger(failure: unknown): never {
  const pauseMs = Math.min(2 ** failures++ * roundMs, longestPauseMs);
  tryAgainAt = Date.now() + pauseMs - roundMs / 2; // in the round that is nearest to this time
  throw failure;
}

/** Uploads a part of a log if it has more than the report, which has the log up to this byte. */
export async function sendPart(
  file: LocalLogFile,
  sentTo: number,
  part: LogPart,
  isOver: boolean,
): Promise<void> {
  if (part.end > sentTo) {
    noteLog(file, { begin: part.begin, end: sentTo, due: part.end });
    update({ path: file.path, writtenAt: file.modifiedUnix });
    await upload(file, part);
  }
  noteLog(file, { ...part, size: file.sizeBytes, isOver, due: undefined });
}

/** Writes down what tonight's report has of a log. */
export function noteLog(file: LocalLogFile, changes: Partial<SentLog> & LogPart): void {
  const { logs } = live.value ?? {};
  const before = logs?.get(idOf(file)) ?? { size: 0, isOver: false };
  update({ logs: new Map(logs).set(idOf(file), { ...before, path: file.path, ...changes }) });
}

async function upload({ path }: LocalLogFile, part: LogPart): Promise<void> {
  if (!live.value) return;
  if (!loggedIn.value) throw signedOut;
  const before = decision.value;
  const { client, code: reportCode, wished } = live.value;
  const chosen = stopping.value ? wished : choice.value; // after Stop, a new choice is for the next report
  // Every upload also tells the server who can see the report. So the server is asked first.
  const sharing = reportCode ? await sharingOf(reportCode) : await sharingOfChoice(chosen);
  const title = titleToSend();
  const wishes = { ...sharing, title: title.trim() || null, archiveAfterUpload: false, autoMerge: true };
  const answer = await desktopApi
    .uploadLocalCombatLog(client, path, { ...wishes, reportCode, part })
    .catch(waitLonger);
  [failures, tryAgainAt] = [0, 0];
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
  if (isRenamed && sent && !sent.due) await upload(file, sent);
}
