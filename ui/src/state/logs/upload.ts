import { signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { LogUpload, WowClient } from "../../bridge/records";
import {
  narrowed,
  nightSeconds,
  type LogUploadResult,
  type SharedReport,
  type Sharing,
} from "../../bridge/reports";
import { kindOf } from "../../bridge/shell";
import { formatFileSize } from "../../format";
import { loggedIn, openAccountModal, userId } from "../account";
import { selected, selectedId } from "../clients";
import { page } from "../page";
import { askFirst } from "../question";
import { attempt, showError, showInfo } from "../toast";
import { during } from "../work";
import {
  change,
  forget,
  forgetEmpty,
  idOf,
  isEvening,
  isOf,
  isUnsent,
  mayBeTooOpen,
  newReport,
  note,
  reports,
  reportsWith,
  reportWith,
  type SentLog,
} from "./book";
import { choice, sharingOfChoice } from "./choice";
import { eveningOfCutOff } from "./evening";
import {
  codesOfLog,
  findLog,
  isPacked,
  type LogFile,
  logs,
  openLogs,
  reportTitle,
  rescan,
  selectedPath,
  showsArchives,
} from "./files";
import { findReportOf, sendAllOf } from "./live";
import { openReport, preview, readReport, sharingIn, showReport } from "./report";
import { route } from "./route";
import { tellRest, uploadFor } from "./sharing";
import { tonight } from "./tonight";

// What the player does with a whole log by hand: uploading and archiving it.

/** Whether the log is archived after its upload. */
export const archivesAfterUpload = signal(true);
export const uploading = signal(false);
export const archiving = signal(false);

const openInLogs = (code: string): void => {
  openLogs();
  void openReport(code);
};

/** The reports that have fights of this log. Those that were deleted on the web site are left out. */
async function readReportsWith(client: WowClient, log: LogFile): Promise<SharedReport[]> {
  const { code, logs } = tonight.value ?? {};
  if (code === null && logs?.has(idOf(log))) await sendAllOf(client, log.path); // its first report is being made
  await findReportOf(idOf(log));
  const unlessMissing = (failure: unknown) => {
    if (kindOf(failure) !== "missing") throw failure;
    return [];
  };
  const found = codesOfLog(log).map((code) => readReport(code).then((report) => [report], unlessMissing));
  return (await Promise.all(found)).flat();
}

/** Another report of the same fights is only made if the player wants it. */
function askForAnother(known: readonly SharedReport[], makeAnother: () => void): void {
  const names = known.map(({ title, code }) => `"${title}" (${code})`).join(", ");
  const { code } = known.at(-1)!;
  askFirst({
    title: "This log has a report already",
    text: `Fights of this log are in ${names}. You can open ${known.length > 1 ? "the last one" : "it"}, or make another report with the whole log.`,
    answer: "Make Another Report",
    run: makeAnother,
    instead: { answer: "Open Report", run: () => openInLogs(code) },
  });
}

/** If the game has not written to a log for so long, nobody is fighting. */
const quietSeconds = 60;

/** The byte up to which an upload has a log's fights. One that is not over yet belongs to what follows. */
async function endOfFights(log: LogFile): Promise<number> {
  const isQuiet = Date.now() / 1000 - log.modifiedUnix > quietSeconds;
  if (isQuiet && !isPacked(log)) return log.sizeBytes;
  const evenings = await desktopApi
    .findLogEvenings(log.path, { begin: 0, end: 0 }, nightSeconds, isPacked(log))
    .catch(() => []);
  return evenings.at(-1)?.end ?? log.sizeBytes;
}

/** Who may see another report of this log: nobody who cannot see those that there are. */
const narrowedBy = (wished: Sharing, log: LogFile, known: readonly SharedReport[]): Sharing =>
  [...reportsWith(log).map(({ sharing }) => sharing), ...known.map(sharingIn)].reduce(
    (sharing, other) => narrowed(other, sharing),
    wished,
  );

/**
 * An evening that could not be sent at all has its report now, with this log up to the byte `end`. Only what follows is
 * still sent for it. If the server may have made the evening's own report for too many people, all is sent, which finds it.
 */
function takeFromUnsent(logId: string, end: number): void {
  for (const report of reports.value.filter(({ code }) => code === null)) {
    const log = report.logs.get(logId);
    if (!log || mayBeTooOpen(report) || !isOf(report, userId.value)) continue;
    const logs = new Map(report.logs);
    if ((log.due ?? 0) <= end) logs.delete(logId);
    else if (log.begin < end) logs.set(logId, { ...log, begin: end, end, tried: undefined });
    change(report.id, { logs });
    if (report.id !== tonight.value?.id) forgetEmpty(report.id);
  }
}

/**
 * Uploads the log. Until that has ended, the book says what is on its way, so that the next start can tell of an upload
 * that was cut off.
 */
async function send(
  client: WowClient,
  log: LogFile,
  sharing: Sharing,
  wishes: LogUpload,
): Promise<LogUploadResult> {
  const { path, sizeBytes: size } = log;
  const sent = { path, begin: 0, end: await endOfFights(log), size, isOver: true };
  const due = { ...sent, end: 0, due: sent.end || size, tried: Math.max(sent.end, size) };
  const { id } = note({
    ...newReport(sharing),
    client,
    userId: userId.value,
    logs: new Map([[idOf(log), due]]),
  });
  try {
    const { report, result } = await uploadFor(id, (sharing) =>
      desktopApi
        .uploadLocalCombatLog(client, path, { ...wishes, ...sharing })
        .then((answer) => answer as LogUploadResult),
    );
    const known = report.logs.get(idOf(log)); // the server may have had the log already
    const logs = new Map(report.logs).set(idOf(log), !known || known === due ? sent : known);
    change(report.id, { logs, sharing: narrowed(report.told!, report.sharing) });
    takeFromUnsent(idOf(log), sent.end);
    const changed = await tellRest(report.id).catch(showError);
    return { ...result, overview: { ...result.overview, ...changed } };
  } catch (failure) {
    const report = reportWith(id);
    if (report && mayBeTooOpen(report))
      note(eveningOfCutOff(report)); // only the answer may have been lost
    else forget(id);
    void rescan(client); // the log may have been deleted
    throw failure;
  }
}

export function describeUpload(result: LogUploadResult): string {
  const { merged, deduplicated, newFightsAdded = 0, duplicateFightsSkipped = 0 } = result;
  const fights = merged
    ? ` — merged (+${newFightsAdded} new, ${duplicateFightsSkipped} dupes skipped)`
    : deduplicated
      ? " — already uploaded (deduplicated)"
      : "";
  const archive = result.rotatedActiveLog
    ? " & rotated local log into TallowickArchive (.txt.gz)"
    : " & saved local .txt.gz archive";
  return `Cloud Report ${result.code} (${result.overview.title})${fights}${result.archivedLocalPath ? archive : ""}`;
}

/** If the open log was archived after its upload, shows the archive from now on. */
function goOnWithArchive(path: string, { code, archivedLocalPath, rotatedActiveLog }: LogUploadResult): void {
  const read = preview.value;
  if (read?.sourcePath !== path) return;
  const isPackedAway = rotatedActiveLog && archivedLocalPath;
  preview.set({ ...read, code, sourcePath: isPackedAway ? archivedLocalPath : path });
}

/** Publishes the open log for the client that it belongs to. If it was published before, its report is opened. */
export async function publishPreview(): Promise<void> {
  const { client, code, sourcePath } = preview.value!;
  await (code ? openReport(code) : uploadLog(sourcePath, client));
}

export async function uploadLog(
  path = selectedPath.value,
  client = selected.value,
  isAnother = false,
): Promise<void> {
  if (!client || !path) return;
  if (!loggedIn.value) {
    showInfo(
      "Sign in with Battle.net to upload combat logs to Tallowick Cloud. Local preview and local .txt.gz archiving remain available offline.",
    );
    return openAccountModal(() => void uploadLog(path, client, isAnother));
  }
  const from = [route.value, selectedId.value];
  const upload = async (title: string, log: LogFile, known: readonly SharedReport[]) => {
    const sharing = narrowedBy(await sharingOfChoice(choice.value), log, known);
    const archiveAfterUpload = archivesAfterUpload.value && (await sendAllOf(client, path));
    const result = await send(client, log, sharing, { title: title.trim() || null, archiveAfterUpload });
    // The list of logs is loaded again before the report opens. Later, it would move the buttons when the player
    // returns.
    await rescan(client);
    // If the player has opened something else meanwhile, that stays.
    const isWaiting = page.value === "parses" && route.value === from[0] && selectedId.value === from[1];
    if (isWaiting) showReport(result.overview);
    else goOnWithArchive(path, result);
    const link = { label: "Open Report", open: () => openInLogs(result.code) };
    showInfo(describeUpload(result), isWaiting ? null : link);
  };
  await during(uploading, true, () =>
    attempt(async () => {
      const log = await findLog(client, path);
      const known = await readReportsWith(client, log);
      if (known.length > 0 && !isAnother)
        return askForAnother(known, () => void uploadLog(path, client, true));
      await reportTitle.send(({ title }) => attempt(() => upload(title, log, known)));
    }),
  );
}

/** Tells of the upload that ended with the program. This is called once, after the start. */
export function tellOfCutOff(): void {
  for (const report of reports.value.filter((report) => !isEvening(report) && isUnsent(report))) {
    if (mayBeTooOpen(report)) {
      note(eveningOfCutOff(report));
      continue;
    }
    forget(report.id);
    const [{ path }] = [...report.logs.values()] as [SentLog];
    const open = () => {
      openLogs();
      void uploadLog(path, report.client);
    };
    showInfo(`Tallowick was closed while it uploaded ${path.split("/").at(-1)}.`, {
      label: "Upload Again",
      open,
    });
  }
}

export async function archiveLog(): Promise<void> {
  const client = selected.value;
  const path = selectedPath.value;
  if (!client || !path) return;
  await during(archiving, true, async () => {
    await attempt(async () => {
      await findLog(client, path);
      const mayGo = await sendAllOf(client, path);
      const pack = () => desktopApi.archiveLocalCombatLog(client, path, mayGo);
      const archive = await pack().finally(() => rescan(client));
      const isKept = logs.of(client).value?.files.some((file) => file.path === path);
      const reason = mayGo ? "the game still writes to the log" : "the live report lacks the end of the log";
      const done = isKept ? `Archived a copy (${reason})` : "Archived & rotated";
      const { fileName, sizeBytes } = archive;
      showInfo(`${done} to TallowickArchive/${fileName} (${formatFileSize(sizeBytes)})!`);
      showsArchives.value = true;
    });
  });
}
