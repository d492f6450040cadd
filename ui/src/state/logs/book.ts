import { effect, signal } from "@preact/signals";
import type { LocalLogFile, LogPart, WowClient } from "../../bridge/records";
import { isSameSharing, isWider, narrowed, type Sharing } from "../../bridge/reports";
import { loggedIn, userId } from "../account";
import { newId } from "../keyed";
import { readReports, storeReports } from "./kept-book";

// The book of all reports that were made of this computer's logs: who can see each of them, and which part of which log it
// has. Live logging and uploads by hand write into it, and whoever wants to know what was sent asks it. A deleted report
// stays in the book, so that nothing sends its fights again.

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
  /** The report has it from its beginning. */
  id: string;
  /** The server's name for the report. Null until the first upload has ended. */
  code: string | null;
  client?: WowClient;
  /** The player who owns the report. Old records do not have this. */
  userId?: number;
  isDeleted?: boolean;
  /** Who can see the report. How this changes is told in `sharing.ts`. */
  sharing: Sharing;
  /**
   * Who can see it as far as the server has heard. Null if the server does not show it. Without a code, the server may have
   * made the report for these people, and its answer was lost.
   */
  told: Sharing | null;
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
  /** The choice for uploads with which live mode was started for this report. With another one, it begins another. */
  chosen: Sharing;
  /** When the player started live mode. What was fought long before is of another evening. */
  since: number;
  /** The log of the last upload, and the time when the game had last written to it. 0 before the first one. */
  path: string;
  writtenAt: number;
  syncedAt: number | null;
}

export const isEvening = (report: Report): report is Evening => "since" in report;

type LogFile = Pick<LocalLogFile, "path" | "firstLine">;

/** The game may give the name of an old log to a new one, and an archive has another name. The first line stays. */
export const idOf = ({ firstLine, path }: LogFile): string => firstLine || path;

/** All reports, the newest first. */
export const reports = signal<readonly Report[]>(readReports());
effect(() => storeReports(reports.value));

// --- What is still to be sent ---

const lacksFights = ({ logs }: Report): boolean => [...logs.values()].some(({ due }) => due);
const hasNewTitle = (report: Report): boolean =>
  isEvening(report) && report.code !== null && report.isRenamed === true;

/** Whether the server has not heard yet who can see the report, or that nobody can any more. */
export const isUntold = ({ code, isDeleted, sharing, told }: Report): boolean =>
  code !== null && (isDeleted ? told !== null : !told || !isSameSharing(sharing, told));

/** Whether an upload without an answer may have made the report for more people than the player has chosen since. */
export const mayBeTooOpen = ({ code, sharing, told }: Report): boolean =>
  code === null && told !== null && isWider(told.visibility, sharing.visibility);

export const isUnsent = (report: Report): boolean =>
  !report.isDeleted && (lacksFights(report) || hasNewTitle(report));
export const isUnfinished = (report: Report): boolean => isUntold(report) || isUnsent(report);

/** Whether a whole log is on its way that the player has uploaded by hand. */
export const isSendingByHand = (): boolean =>
  reports.value.some((report) => !isEvening(report) && isUnsent(report));

// --- Writing ---

export const newReport = (sharing: Sharing): Report => ({
  id: newId("report"),
  code: null,
  sharing,
  told: null,
  logs: new Map(),
});

/** Writes down a report, in place of what was known before. */
export function note<Known extends Report>(report: Known): Known {
  const isKnown = reports.value.some(({ id }) => id === report.id);
  reports.value = isKnown
    ? reports.value.map((other) => (other.id === report.id ? report : other))
    : [report, ...reports.value];
  return report;
}

export const forget = (id: string): void =>
  void (reports.value = reports.value.filter((report) => report.id !== id));

export const reportWith = (id: string): Report | undefined =>
  reports.value.find((report) => report.id === id);
export const reportOf = (code: string): Report | undefined =>
  reports.value.find((report) => report.code === code);

export function change(id: string, changes: Partial<Evening>): void {
  const report = reportWith(id);
  if (report) note({ ...report, ...changes });
}

/** Forgets a report that the server does not have, if nothing is to be sent for it. */
export function forgetEmpty(id: string): void {
  const report = reportWith(id);
  if (report?.code === null && !lacksFights(report)) forget(id);
}

/**
 * The server has made the report, or it had one of the same log already. That one may be in the book, too: then both are
 * one from now on, and only those can see it who could see both. Returns it.
 */
export function noteCode(id: string, code: string, told: Sharing): Report {
  const report = { ...reportWith(id)!, code, told };
  const known = reportOf(code);
  if (!known || known.id === id) return note(report);
  const [kept, other] = isEvening(report) ? [report, known] : [known, report];
  forget(other.id);
  const sharing = known.isDeleted ? report.sharing : narrowed(other.sharing, kept.sharing);
  const logs = new Map([...other.logs, ...kept.logs]);
  return note({ ...kept, told, sharing, logs, isDeleted: report.isDeleted });
}

export const noteDeletion = (code: string): void =>
  void note({
    ...(reportOf(code) ?? newReport({ visibility: "private", guildId: null })),
    code,
    told: null,
    isDeleted: true,
  });

// --- Whose reports these are, and what they have ---

export const isOf = (report: Report, user?: number): boolean => (report.userId ?? user) === user;

/** Deleted reports are not shown, and neither are those of other players. */
export const isHidden = (report: Report): boolean =>
  report.isDeleted || (loggedIn.value && !isOf(report, userId.value));

/** Live mode also writes down logs in which it has found nothing. */
function hasFightsOf(report: Report, id: string): boolean {
  const { begin, end, due = end } = report.logs.get(id) ?? { begin: 0, end: 0 };
  return report.logs.has(id) && (!isEvening(report) || due > begin);
}

/** The reports that have fights of this log, the oldest first. */
export const reportsWith = (log: LogFile): Report[] =>
  reports.value.filter((report) => hasFightsOf(report, idOf(log)) && !isHidden(report)).reverse();

export const codesOf = (log: LogFile): string[] => reportsWith(log).flatMap(({ code }) => code ?? []);

/**
 * Up to this byte, a log belongs to its reports, also to those that were deleted since. This includes what an evening has
 * seen of a fight that was not over: it is no other group's.
 */
export function takenTo(logId: string, besides?: Report): number {
  const takenBy = (report: Report): number => {
    const { begin, end, due = end, size } = report.logs.get(logId) ?? { begin: 0, end: 0, size: 0 };
    return isEvening(report) && due > begin ? Math.max(due, size) : due;
  };
  return Math.max(0, ...reports.value.filter(({ id }) => id !== besides?.id).map(takenBy));
}
