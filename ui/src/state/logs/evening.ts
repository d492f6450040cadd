import type { LocalLogFile, LogPart } from "../../bridge/records";
import { nightSeconds, type Sharing } from "../../bridge/reports";
import { type Evening, idOf, isEvening, isOf, type Report, reports, type SentLog, takenTo } from "./book";

// What belongs to which evening.

/** If the game has not written to a log for so long, the log is not from tonight, unless the game continues it. */
const breakSeconds = 3600;

const now = () => Date.now() / 1000;
/** Whether this was so short a time ago. If the clock was wrong, an old log can have a time that is still to come. */
const isWithin = (seconds: number, time: number) => Math.abs(now() - time) <= seconds;

/** Whether the evening may still continue. Only then a new choice of the player also changes its report. */
export const isTonight = ({ writtenAt }: Evening): boolean => isWithin(nightSeconds, writtenAt);

/** What live mode sends of a log begins at this byte. Nothing was read yet of what follows. */
const unsent = (log: LocalLogFile, begin = takenTo(idOf(log))): SentLog => ({
  path: log.path,
  begin,
  end: begin,
  size: 0,
  isOver: false,
});

type Wishes = Pick<Evening, "client" | "userId" | "wished">;

/** A new evening with its own report. Logs from before it are left out. */
const newEvening = (wishes: Wishes, logs: Evening["logs"], since: number): Evening => ({
  ...wishes,
  code: null,
  title: null,
  owed: null,
  logs,
  since,
  path: "",
  writtenAt: 0,
  syncedAt: null,
});

/**
 * An upload by hand that was cut off after the player had chosen fewer people for it. The server may have made the report
 * all the same. So the log is sent again like the end of an evening, which also restricts the report.
 */
export const eveningOfCutOff = ({ client, userId, logs }: Report, wished: Sharing): Evening => ({
  ...newEvening({ client: client!, userId, wished }, logs, 0),
  owed: wished,
});

/** A new evening that begins at this byte of the log. */
export const eveningFrom = (wishes: Wishes, log: LocalLogFile, begin: number): Evening =>
  newEvening(wishes, new Map([[idOf(log), unsent(log, begin)]]), log.modifiedUnix);

/**
 * Finds the evening to upload when live mode starts. Tonight's report is continued, unless the player has deleted it or
 * chosen another title or guild: then another group raids, and gets a report with what follows. No report gets what
 * another one has or had. If the player starts live mode before the raid, the program waits for a new log.
 */
export function beginEvening(wishes: Wishes, title: string, newest?: LocalLogFile): Evening {
  const isOwn = (evening: Evening) => evening.client.id === wishes.client.id && isOf(evening, wishes.userId);
  const last = reports.value.filter(isEvening).find((evening) => isOwn(evening) && isTonight(evening));
  const isOfNow = newest && isWithin(breakSeconds, newest.modifiedUnix);
  const goesOn = last && !last.isDeleted && isNameOf(last, title);
  if (goesOn && !isForOtherGuild(last, wishes)) {
    const logs = new Map([...last.logs].map(([id, log]) => [id, withoutOthers(last, id, log)]));
    if (isOfNow && !logs.has(idOf(newest))) logs.set(idOf(newest), unsent(newest));
    return { ...last, ...wishes, wished: last.wished, logs };
  }
  if (!newest) return newEvening(wishes, new Map(), Math.floor(now()) - 1); // the times of files are whole seconds
  const log = isOfNow ? unsent(newest) : { ...unsent(newest), size: newest.sizeBytes, isOver: true };
  return newEvening(wishes, new Map([[idOf(newest), log]]), newest.modifiedUnix);
}

/** Until the first upload, the report gets what the player writes. */
const isNameOf = (evening: Evening, title: string) =>
  !title || evening.title === null || evening.title.trim() === title;

const isForOtherGuild = ({ wished: before }: Evening, { wished }: Wishes) =>
  before.visibility === "guild" && wished.visibility === "guild" && before.guildId !== wished.guildId;

/** If other reports have got more of the log since, the evening continues after that. */
function withoutOthers(evening: Evening, id: string, log: SentLog): SentLog {
  const taken = takenTo(id, evening);
  return log.due || taken <= log.end ? log : { ...log, begin: taken, end: taken };
}

export interface News {
  file: LocalLogFile;
  /** The part of the log that the report already has. */
  known: LogPart;
  isOver: boolean;
}

/** The logs with new fights, the oldest first, so that the fights are uploaded in the right order. */
export const newsOf = ({ logs, since }: Evening, files: readonly LocalLogFile[], isLast: boolean): News[] =>
  files
    .map((file, at) => ({ file, isOver: isLast || at > 0, seen: logs.get(idOf(file)) }))
    .filter(({ file, seen }) => seen || file.modifiedUnix > since)
    .filter(({ file, isOver, seen }) => file.sizeBytes !== seen?.size || seen.due || (isOver && !seen.isOver))
    .map(({ file, isOver, seen = unsent(file) }) => ({
      file,
      isOver,
      known: { begin: seen.begin, end: seen.end },
    }))
    .reverse();

/** If the game starts a log long after the last one, it belongs to another evening. */
export const isOfAnother = ({ logs, path, writtenAt }: Evening, file: LocalLogFile): boolean =>
  writtenAt > 0 &&
  !(logs.has(idOf(file)) && file.path === path) &&
  file.modifiedUnix - writtenAt > nightSeconds;
