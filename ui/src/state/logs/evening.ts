import type { LocalLogFile, LogPart, WowClient } from "../../bridge/records";
import { isSameSharing, isWider, nightSeconds, type Sharing } from "../../bridge/reports";
import { type Evening, idOf, isEvening, isOf, newReport, type Report, reports, type SentLog } from "./book";

// What belongs to which evening.

/** After such a break, another raid begins, unless the player follows both. */
export const breakSeconds = 3600;

const now = () => Date.now() / 1000;
/** Whether this was so short a time ago. If the clock was wrong, an old log can have a time that is still to come. */
const isWithin = (seconds: number, time: number) => Math.abs(now() - time) <= seconds;

/** Whether the evening may still continue. */
export const isTonight = ({ writtenAt }: Evening): boolean => isWithin(nightSeconds, writtenAt);

/** What live mode sends of a log begins at this byte. Nothing was read yet of what follows. */
export const unsent = ({ path }: LocalLogFile, begin: number): SentLog => ({
  path,
  begin,
  end: begin,
  size: 0,
  isOver: false,
});

export interface Wishes {
  client: WowClient;
  userId?: number;
  /** The player's choice for uploads. */
  chosen: Sharing;
}

/** A new evening with its own report. */
export const newEvening = (
  { client, userId, chosen }: Wishes,
  logs: Evening["logs"] = new Map(),
): Evening => ({
  ...newReport(chosen),
  client,
  userId,
  chosen,
  title: null,
  logs,
  since: Math.floor(now()),
  path: "",
  writtenAt: 0,
  syncedAt: null,
});

/**
 * An upload by hand that was cut off after the player had chosen fewer people for it. The server may have made the report
 * all the same. So the log is sent again like the end of an evening, which also restricts the report.
 */
export const eveningOfCutOff = (report: Report): Evening => ({
  ...newEvening({ client: report.client!, chosen: report.sharing }),
  ...report,
  client: report.client!,
});

/**
 * Finds the evening to upload when live mode starts. Tonight's report is continued, unless the player has deleted it. With
 * another title or another choice than at the last start, another group raids, and gets a report of its own. While the
 * server does not have tonight's, only a choice of more people begins another one.
 */
export function beginEvening(wishes: Wishes, title: string): Evening {
  const { client, userId, chosen } = wishes;
  const isOwn = (evening: Evening) => evening.client.id === client.id && isOf(evening, userId);
  const last = reports.value.filter(isEvening).find((evening) => isOwn(evening) && isTonight(evening));
  if (!last || last.isDeleted) return newEvening(wishes);

  const isSameChoice = isSameSharing(chosen, last.chosen);
  const begun = { ...last, client, userId, since: Math.floor(now()) };
  if (last.code === null) {
    const isForFewer = isWider(last.sharing.visibility, chosen.visibility);
    if (!isSameChoice && !isForFewer && !isSameSharing(chosen, last.sharing)) return newEvening(wishes);
    const named = { ...begun, title: title ? null : last.title };
    return isSameChoice ? named : { ...named, chosen, sharing: chosen };
  }
  const known = last.title?.trim();
  if (!isSameChoice || (title && known && title !== known)) return newEvening(wishes);
  return title && !known ? { ...begun, title, isRenamed: true } : begun;
}

export interface News {
  file: LocalLogFile;
  /** The part of the log that the report already has. */
  known: LogPart;
  isOver: boolean;
}

/** The logs with new fights, the oldest first, so that the fights are uploaded in the right order. */
export const newsOf = ({ logs }: Evening, files: readonly LocalLogFile[], isLast: boolean): News[] =>
  files
    .map((file, at) => ({ file, isOver: isLast || at > 0, seen: logs.get(idOf(file))! }))
    .filter(({ seen }) => seen)
    .filter(({ file, isOver, seen }) => file.sizeBytes !== seen.size || seen.due || (isOver && !seen.isOver))
    .map(({ file, isOver, seen: { begin, end } }) => ({ file, isOver, known: { begin, end } }))
    .reverse();

/** If the game starts a log long after the last one, it belongs to another evening. */
export const isOfAnother = ({ logs, path, writtenAt }: Evening, file: LocalLogFile): boolean =>
  writtenAt > 0 &&
  !(logs.has(idOf(file)) && file.path === path) &&
  file.modifiedUnix - writtenAt > nightSeconds;
