import type { LogPart } from "../../bridge/records";
import { readStoredJson, store } from "../../bridge/storage";
import type { Evening, Report, SentLog } from "./book";

// How the book of reports is stored. Earlier versions of the interface had two lists, one of live evenings and one of
// uploaded logs. These are written, too, for players who go back to such a version. What it has changed is taken over.

const mostKept = 100;
const key = "tw:logReports";

type Kept = Omit<Report, "logs"> & { logs: [id: string, log: SentLog][] };

// --- The two lists of earlier versions ---

const eveningsKey = "tw:liveNights";
const mostEvenings = 4;
type OldLog = Omit<SentLog, keyof LogPart | "path"> & { firstByte?: number; sentBytes: number };
type OldEvening = Omit<Evening, "logs"> & { logs: [path: string, log: OldLog][] };

const logsKey = "tw:sentLogs";
/** The log's path, then the code of each report and the byte up to which it has the log. */
type OldRow = [path: string, ...codesAndEnds: string[]];

const eveningsOf = (reports: readonly Report[]): OldEvening[] =>
  reports
    .filter((report): report is Evening => "wished" in report && report.code !== null && !report.isDeleted)
    .slice(0, mostEvenings)
    .map((evening) => ({
      ...evening,
      logs: [...evening.logs.values()].map(({ path, begin, end, ...log }) => [
        path,
        { ...log, firstByte: begin, sentBytes: end },
      ]),
    }));

function rowsOf(reports: readonly Report[]): OldRow[] {
  const rows = new Map<string, OldRow>();
  for (const { code, isDeleted, logs } of [...reports].reverse()) {
    if (!code || isDeleted) continue;
    for (const { path, end } of logs.values()) {
      if (!rows.has(path)) rows.set(path, [path]);
      rows.get(path)!.push(code, `${end}`);
    }
  }
  return [...rows.values()];
}

const fromOldEvening = (evening: OldEvening): Evening => ({
  ...evening,
  title: evening.title ?? "", // `null` was written for an empty title, which counted as a change
  logs: new Map(
    evening.logs.map(([path, { firstByte = 0, sentBytes, ...log }]) => [
      path,
      { ...log, path, begin: firstByte, end: sentBytes },
    ]),
  ),
});

function fromOldRows(rows: readonly OldRow[]): Report[] {
  const reports = new Map<string, Map<string, SentLog>>();
  for (const [path, ...texts] of rows) {
    for (const [, code = "", bytes = "0"] of texts.join(" ").matchAll(/([A-Z]\w*)(?: (\d+))?/g)) {
      // The number is missing or has no meaning if nobody knew how much of the log the report has.
      const end = Number(bytes) === Number.MAX_SAFE_INTEGER ? 0 : Number(bytes);
      const logs = reports.get(code) ?? new Map<string, SentLog>();
      reports.set(code, logs.set(path, { path, begin: 0, end, size: end, isOver: true }));
    }
  }
  return [...reports].map(([code, logs]) => ({ code, logs })).reverse();
}

/** The records of a stored list that are not among these. An earlier version has written them since. */
function newsIn<Row>(key: string, written: readonly Row[]): Row[] {
  const known = new Set(written.map((row) => JSON.stringify(row)));
  return ((readStoredJson(key) ?? []) as Row[]).filter((row) => !known.has(JSON.stringify(row)));
}

export function readReports(): Report[] {
  const kept = ((readStoredJson(key) ?? []) as Kept[]).map((report): Report => ({
    ...report,
    logs: new Map(report.logs),
  }));
  const evenings = newsIn(eveningsKey, eveningsOf(kept)).map(fromOldEvening);
  const isNew = ({ code }: Report) => ![...evenings, ...kept].some((report) => report.code === code);
  const uploads = fromOldRows(newsIn(logsKey, rowsOf(kept))).filter(isNew);
  const others = kept.filter(({ code }) => !evenings.some((evening) => evening.code === code));
  return [...evenings, ...uploads, ...others];
}

export function storeReports(reports: readonly Report[]): void {
  const kept = reports.slice(0, mostKept);
  store(key, JSON.stringify(kept.map((report) => ({ ...report, logs: [...report.logs] }))));
  store(eveningsKey, JSON.stringify(eveningsOf(kept)));
  store(logsKey, JSON.stringify(rowsOf(kept)));
}
