import { effect, signal } from "@preact/signals";
import type { CombatLogsOverview, LocalLogFile, LogPart, WowClient } from "../../bridge/records";
import type { Sharing, Visibility } from "../../bridge/reports";
import { loggedIn, userId } from "../account";
import { readReports, storeReports } from "./kept-book";

// The book of all reports that were made of this computer's logs: which part of which log each of them has. Live logging
// and uploads by hand write into it, and whoever wants to know what was sent asks it. A deleted report stays in the book,
// so that nothing sends its fights again.

/** The part of a log that a report has. */
export interface SentLog extends LogPart {
  /** Where the log was. */
  path: string;
  /** The size of the log when it was last read. */
  size: number;
  /** Set if the game has started another log since, or live mode has ended. */
  isOver: boolean;
  /** Set while the log is uploaded up to this byte. It stays if the upload fails or the program ends. */
  due?: number;
  /**
   * Up to this byte, the log was sent without a known answer, when the report had no code yet. The server may have made
   * the report all the same. It only recognises the same bytes, so these are sent again before more.
   */
  tried?: number;
}

export interface Report {
  /** Null until the first upload has ended. */
  code: string | null;
  client?: WowClient;
  /** The player who owns the report. Old records do not have this. */
  userId?: number;
  isDeleted?: boolean;
  /** Set while a log is uploaded by hand: who can see the report that the server makes of it. */
  sentFor?: Visibility;
  /** By what tells each log from the others: see `idOf`. */
  logs: ReadonlyMap<string, SentLog>;
}

/** An evening: its logs are uploaded into one report while the game writes them. */
export interface Evening extends Report {
  client: WowClient;
  /** Null until the first upload: the report then gets what the player has written by that time. */
  title: string | null;
  /** Whether the title was changed since the last upload. */
  isRenamed?: boolean;
  /** The player's choice for uploads that was last used for this report. */
  wished: Sharing;
  /** The wished sharing, if the server has not confirmed it yet. */
  owed: Sharing | null;
  /** Logs from before this time are only uploaded if the game continues them. */
  since: number;
  /** The log of the last upload, and the time when the game had last written to it. 0 before the first one. */
  path: string;
  writtenAt: number;
  syncedAt: number | null;
}

export const isEvening = (report: Report): report is Evening => "wished" in report;

type LogFile = Pick<LocalLogFile, "path" | "firstLine">;

/** The game may give the name of an old log to a new one, and an archive has another name. The first line stays. */
export const idOf = ({ firstLine, path }: LogFile): string => firstLine || path;

/** All reports, the newest first. */
export const reports = signal<readonly Report[]>(readReports());
effect(() => storeReports(reports.value));

/** Whether the report lacks fights, or the server has not heard yet who can see it. */
export const isUnfinished = (report: Report): boolean =>
  (isEvening(report) && report.code !== null && report.owed !== null) ||
  [...report.logs.values()].some(({ due }) => due);

/** Whether a whole log is on its way that the player has uploaded by hand. */
export const isSendingByHand = (): boolean =>
  reports.value.some((report) => !isEvening(report) && isUnfinished(report));

/** Writes down a report, in place of what was known before. One that has nothing and gets nothing is forgotten. */
export function note<Known extends Report>(report: Known, before?: Report): Known {
  const isIt = (other: Report) => other === before || (report.code !== null && other.code === report.code);
  const place = Math.max(reports.value.findIndex(isIt), 0);
  const all = reports.value.filter((other) => !isIt(other));
  if (report.code !== null || isUnfinished(report)) all.splice(place, 0, report);
  reports.value = all;
  return report;
}

export const reportOf = (code: string): Report | undefined =>
  reports.value.find((report) => report.code === code);

/** What the book has about a report now. */
export const newestOf = <Known extends Report>(report: Known): Known =>
  ((report.code && reportOf(report.code)) || report) as Known;

export const isDeleted = (code: string): boolean => reportOf(code)?.isDeleted ?? false;

export const noteDeletion = (code: string): void =>
  void note({ ...(reportOf(code) ?? { code, logs: new Map() }), isDeleted: true });

export const isOf = (report: Report, user?: number): boolean => (report.userId ?? user) === user;

/** Deleted reports are not shown, and neither are those of other players. */
export const isHidden = (report: Report): boolean =>
  report.isDeleted || (loggedIn.value && !isOf(report, userId.value));

/** The codes of the reports that have fights of this log, the oldest first. */
export const codesOf = (log: LogFile): string[] =>
  reports.value
    .filter((report) => report.logs.has(idOf(log)) && !isHidden(report))
    .flatMap(({ code }) => code ?? [])
    .reverse();

/**
 * Up to this byte, a log belongs to its reports, also to those that were deleted since. This includes what an evening has
 * seen of a fight that was not over: it is no other group's.
 */
export function takenTo(id: string, besides?: Report): number {
  const takenBy = (report: Report): number => {
    const { begin, end, due = end, size } = report.logs.get(id) ?? { begin: 0, end: 0, size: 0 };
    return isEvening(report) && due > begin ? Math.max(due, size) : due;
  };
  return Math.max(0, ...reports.value.filter((report) => report !== besides).map(takenBy));
}

/**
 * Earlier versions of the interface knew a log by its path alone. When it is listed, its first line is noted. If it has
 * gone, its path says nothing any more.
 */
export function recogniseLogs({ logsDir, files, archives }: CombatLogsOverview): void {
  const isPath = (id: string) => id.startsWith(`${logsDir}/`);
  const recognise = ([id, log]: [string, SentLog]): [string, SentLog][] => {
    if (!isPath(id)) return [[id, log]];
    const found =
      archives.find(({ path }) => path === id) ??
      files.find(({ path, sizeBytes }) => path === id && sizeBytes >= log.end);
    return found ? [[idOf(found), log]] : [];
  };
  const isOld = ({ code, logs }: Report) => code !== null && [...logs.keys()].some(isPath);
  if (!reports.value.some(isOld)) return;
  reports.value = reports.value.map((report) =>
    isOld(report) ? { ...report, logs: new Map([...report.logs].flatMap(recognise)) } : report,
  );
}

/** The log now lies here. Only earlier versions of the interface need to know that. */
export function noteArchive(log: LogFile, path: string): void {
  for (const report of reports.value) {
    const sent = report.logs.get(idOf(log));
    if (sent) note({ ...report, logs: new Map(report.logs).set(idOf(log), { ...sent, path }) }, report);
  }
}
