import { readStoredJson, store } from "../../bridge/storage";
import { keptNights } from "./night";

/** A report that has the fights of a log up to this byte. */
interface SentReport {
  code: string;
  end: number;
}

/** Used if a report has the whole log, or may have it. */
export const wholeLog = Number.MAX_SAFE_INTEGER;

const keptKey = "tw:sentLogs";
const mostKept = 100;

/**
 * The stored form is a list of texts: the log's path, then each code and its byte. Earlier versions of the interface
 * stored no bytes. They read ours as codes of deleted reports.
 */
type KeptLog = [path: string, ...codesAndEnds: string[]];

const endIn = (path: string, code: string): number | undefined =>
  keptNights()
    .find((night) => night.code === code)
    ?.logs.get(path)?.end;

const reportsIn = ([path, ...texts]: KeptLog): SentReport[] =>
  [...texts.join(" ").matchAll(/([A-Z]\w*)(?: (\d+))?/g)].map(([, code = "", end]) => ({
    code,
    end: Number(end ?? endIn(path, code) ?? wholeLog),
  }));

const keptLogs = () => (readStoredJson(keptKey) ?? []) as KeptLog[];

/** The reports of an uploaded log. If the game wrote several evenings into it, each has its own. */
export function sentReports(path: string): readonly SentReport[] {
  const log = keptLogs().find(([kept]) => kept === path);
  return log ? reportsIn(log) : [];
}

/** Without reports, the log is forgotten. */
export function keepReports(path: string, reports: readonly SentReport[] = []): void {
  const others = keptLogs().filter(([kept]) => kept !== path);
  const log: KeptLog = [path, ...reports.flatMap(({ code, end }) => [code, `${end}`])];
  store(keptKey, JSON.stringify([...others, ...(reports.length > 0 ? [log] : [])].slice(-mostKept)));
}

/** Called when a report was deleted. */
export function forgetReport(deleted: string): void {
  for (const log of keptLogs()) {
    const reports = reportsIn(log);
    const others = reports.filter(({ code }) => code !== deleted);
    if (others.length < reports.length) keepReports(log[0], others);
  }
}
