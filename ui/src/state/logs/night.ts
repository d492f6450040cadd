import type { LocalLogFile, LogPart, WowClient } from "../../bridge/records";
import { nightSeconds, type Sharing } from "../../bridge/reports";
import { readStoredJson, store } from "../../bridge/storage";

/** The part of a log that the evening's report has. */
export interface Seen extends LogPart {
  /** The size of the log when it was last read. */
  size: number;
  /** Set if the game has started another log since, or live mode has ended. */
  isOver: boolean;
  /** Set while the log is uploaded up to this byte. It stays if the upload fails or the program ends. */
  due?: number;
}

/** An evening: its logs are uploaded into one report while the game writes them. */
export interface Night {
  client: WowClient;
  /** The player who owns the report. Old records do not have this. */
  userId?: number;
  /** The code of the report; null before the first upload. */
  code: string | null;
  title: string | null;
  /** Whether the title was changed since the last upload. */
  isRenamed?: boolean;
  /** The player's choice for uploads that was last used for this report. */
  wished: Sharing;
  /** The wished sharing, if the server has not confirmed it yet. */
  owed: Sharing | null;
  /** The evening's logs, by path. Logs from before are only uploaded if the game continues them. */
  logs: ReadonlyMap<string, Seen>;
  since: number;
  /** The log that was uploaded last, and the time when the game last wrote to it. */
  path: string;
  writtenAt: number;
  syncedAt: number | null;
}

const keptKey = "tw:liveNights";
const mostKept = 4;

/** The stored form has these names because earlier versions of the interface read it, too. */
type KeptLog = Omit<Seen, keyof LogPart> & { firstByte?: number; sentBytes: number };
type KeptNight = Omit<Night, "logs"> & { logs: [path: string, log: KeptLog][] };

const toKeep = (night: Night): KeptNight => ({
  ...night,
  logs: [...night.logs].map(([path, { begin, end, ...log }]) => [
    path,
    { ...log, firstByte: begin, sentBytes: end },
  ]),
});
const fromKept = (night: KeptNight): Night => ({
  ...night,
  logs: new Map(
    night.logs.map(([path, { firstByte = 0, sentBytes, ...log }]) => [
      path,
      { ...log, begin: firstByte, end: sentBytes },
    ]),
  ),
});

/**
 * The evenings that were uploaded live, the newest first. After a crash of the computer, the same report is continued.
 */
export const keptNights = (): Night[] => ((readStoredJson(keptKey) ?? []) as KeptNight[]).map(fromKept);
export const keepNights = (nights: readonly Night[]): void =>
  void store(keptKey, JSON.stringify(nights.slice(0, mostKept).map(toKeep)));

/** Stores the evening's newest state. */
export function keepNight(night: Night): void {
  const kept = keptNights();
  const at = kept.findIndex(({ code }) => code === night.code);
  if (at < 0) kept.unshift(night);
  else kept[at] = night;
  keepNights(kept);
}

/** Nothing was read yet of a log, or of what it has from this byte on. */
export const unread = (begin = 0): Seen => ({ begin, end: begin, size: 0, isOver: false });

/** If the game has not written to a log for so long, the log is not from tonight, unless the game continues it. */
const breakSeconds = 3600;

const secondsSince = (unix: number) => Date.now() / 1000 - unix;

/** Whether the evening may still continue. Only then a new choice of the player also changes its report. */
export const isTonight = ({ writtenAt }: Night) => secondsSince(writtenAt) <= nightSeconds;

export const isOf = (night: Night, userId?: number) => (night.userId ?? userId) === userId;

/** An evening of which an upload has failed, or has ended with the program. */
export const unfinishedNight = (userId?: number) =>
  keptNights().find((night) => isOf(night, userId) && [...night.logs.values()].some(({ due }) => due));

type Wishes = Pick<Night, "client" | "userId" | "wished">;

/** A new evening with its own report. It begins at this byte of the log. Older logs are left out. */
export const newNight = (wishes: Wishes, { path, modifiedUnix }: LocalLogFile, begin = 0): Night => ({
  ...wishes,
  code: null,
  title: null,
  owed: null,
  logs: new Map([[path, unread(begin)]]),
  since: modifiedUnix,
  path: "",
  writtenAt: 0,
  syncedAt: null,
});

/**
 * Finds the evening to upload when live mode starts. Tonight's report is continued, unless the player has written
 * another title: then another group raids, and gets a report with what follows. If the player starts live mode before
 * the raid, there are only old logs, and the program waits for a new one.
 */
export function beginNight(
  wishes: Wishes,
  title: string,
  newest: LocalLogFile,
  earlier: readonly Night[],
): Night {
  const { client, userId } = wishes;
  const { path, sizeBytes, modifiedUnix } = newest;
  const isOfNow = secondsSince(modifiedUnix) <= breakSeconds;
  const own = earlier.filter((night) => night.client.id === client.id && isOf(night, userId));
  const tonight = own.find(isTonight);
  if (tonight && (!title || title === tonight.title?.trim())) {
    const isNew = isOfNow && !tonight.logs.has(path);
    const logs = isNew ? new Map(tonight.logs).set(path, unread()) : tonight.logs;
    return { ...tonight, client, userId, logs };
  }
  const sent = own.map(({ logs }) => logs.get(path)).find(Boolean);
  const begun = unread(sent && sent.size <= sizeBytes ? (sent.due ?? sent.end) : 0);
  const seen = isOfNow ? begun : { ...begun, size: sizeBytes, isOver: true };
  return { ...newNight(wishes, newest), logs: new Map([[path, seen]]) };
}

export interface News {
  file: LocalLogFile;
  /** The part of the log that the report already has. */
  known: LogPart;
  isOver: boolean;
}

/** The logs with new fights, the oldest first, so that the fights are uploaded in the right order. */
export function newsOf({ logs, since }: Night, files: readonly LocalLogFile[], isLast: boolean): News[] {
  return files
    .map((file, at) => ({ file, isOver: isLast || at > 0 }))
    .filter(({ file: { path, modifiedUnix } }) => logs.has(path) || modifiedUnix > since)
    .map(({ file, isOver }) => ({ file, isOver, seen: logs.get(file.path) ?? unread() }))
    .filter(({ file, isOver, seen }) => file.sizeBytes !== seen.size || (isOver && !seen.isOver))
    .map(({ file, isOver, seen }) => {
      const { begin, end } = file.sizeBytes < seen.size ? unread() : seen; // the game may have started the log again
      return { file, isOver, known: { begin, end } };
    })
    .reverse();
}

/** If the game starts a log again long after the last one, it belongs to another evening. */
export function isOfAnother({ code, logs, path, writtenAt }: Night, file: LocalLogFile): boolean {
  if (!code) return false;
  const hasBegun = file.path !== path || file.sizeBytes < (logs.get(path)?.size ?? 0);
  return hasBegun && file.modifiedUnix - writtenAt > nightSeconds;
}
