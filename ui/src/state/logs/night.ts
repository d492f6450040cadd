import type { LocalLogFile, WowClient } from "../../bridge/records";
import type { Sharing } from "../../bridge/reports";
import { readStoredJson, store } from "../../bridge/storage";

/** How much of a log was read and uploaded. */
interface Seen {
  /** The byte at which the evening begins, if the log also has an earlier one. */
  firstByte?: number;
  size: number;
  /** The report contains the log up to this byte. */
  sentBytes: number;
  /** Set if the game has started another log since, or live mode has ended. */
  isOver: boolean;
}

/** An evening: its logs are uploaded into one report while the game writes them. */
export interface Night {
  client: WowClient;
  /** The player who owns the report. Old records do not have this. */
  userId?: number;
  /** The code of the report; null before the first upload. */
  code: string | null;
  title: string | null;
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

/**
 * The evenings that were uploaded live, the newest first. After a crash of the computer, the same report is continued.
 */
export const keptNights = (): Night[] =>
  ((readStoredJson(keptKey) ?? []) as (Night & { logs: [string, Seen][] })[]).map((night) => ({
    ...night,
    logs: new Map(night.logs),
  }));

export const keepNights = (nights: readonly Night[]): void =>
  void store(
    keptKey,
    JSON.stringify(nights.slice(0, mostKept).map((night) => ({ ...night, logs: [...night.logs] }))),
  );

/**
 * The start of an evening inside a log: nothing of it was read yet, and everything before this byte belongs to earlier
 * evenings.
 */
const seenTo = (firstByte: number): Seen => ({ firstByte, size: 0, sentBytes: firstByte, isOver: false });

/** After a pause of this length, a new evening begins, in the same log or in a new one. */
export const nightSeconds = 6 * 3600;

/** If the game has not written to a log for so long, the log is not from tonight, unless the game continues it. */
const breakSeconds = 3600;

const secondsSince = (unix: number) => Date.now() / 1000 - unix;

/** Whether the evening may still continue. Only then a new choice of the player also changes its report. */
export const isTonight = ({ writtenAt }: Night) => secondsSince(writtenAt) <= nightSeconds;

export const isOf = (night: Night, userId?: number) => (night.userId ?? userId) === userId;

type Wishes = Pick<Night, "client" | "userId" | "title" | "wished">;

/** A new evening with its own report. It begins in this log. Older logs are left out. */
export const newNight = (wishes: Wishes, { path, modifiedUnix }: LocalLogFile, firstByte = 0): Night => ({
  ...wishes,
  code: null,
  owed: null,
  logs: new Map([[path, seenTo(firstByte)]]),
  since: modifiedUnix,
  path: "",
  writtenAt: 0,
  syncedAt: null,
});

/**
 * Finds the evening to upload when live mode starts. An evening that was uploaded before is continued. If the player
 * starts live mode before the raid, there are only old logs, and the program waits for a new one.
 */
export function beginNight(wishes: Wishes, newest: LocalLogFile, earlier: readonly Night[]): Night {
  const { client, userId, title } = wishes;
  const { path, sizeBytes, modifiedUnix } = newest;
  const isOfNow = secondsSince(modifiedUnix) <= breakSeconds;
  const own = earlier.filter((night) => night.client.id === client.id && isOf(night, userId));
  const tonight = own.find(isTonight);
  if (tonight) {
    const isNew = isOfNow && !tonight.logs.has(path);
    const logs = isNew ? new Map(tonight.logs).set(path, seenTo(0)) : tonight.logs;
    return { ...tonight, client, userId, title: title ?? tonight.title, logs };
  }
  const sent = own.map(({ logs }) => logs.get(path)).find(Boolean);
  const begun = seenTo(sent && sent.size <= sizeBytes ? sent.sentBytes : 0);
  const seen = isOfNow ? begun : { ...begun, size: sizeBytes, isOver: true };
  return { ...newNight(wishes, newest), logs: new Map([[path, seen]]) };
}

export interface News {
  file: LocalLogFile;
  /** The report already contains the log up to this byte. */
  from: number;
  isOver: boolean;
}

/** The logs with new fights, the oldest first, so that the fights are uploaded in the right order. */
export function newsOf({ logs, since }: Night, files: readonly LocalLogFile[], isLast: boolean): News[] {
  return files
    .map((file, at) => ({ file, isOver: isLast || at > 0 }))
    .filter(({ file: { path, modifiedUnix } }) => logs.has(path) || modifiedUnix > since)
    .map(({ file, isOver }) => ({ file, isOver, seen: logs.get(file.path) ?? seenTo(0) }))
    .filter(({ file, isOver, seen }) => file.sizeBytes !== seen.size || (isOver && !seen.isOver))
    .map(({ file, isOver, seen }) => ({
      file,
      isOver,
      from: file.sizeBytes < seen.size ? 0 : seen.sentBytes,
    }))
    .reverse();
}

/** If the game starts a log again long after the last one, it belongs to another evening. */
export function isOfAnother({ code, logs, path, writtenAt }: Night, file: LocalLogFile): boolean {
  if (!code) return false;
  const hasBegun = file.path !== path || file.sizeBytes < (logs.get(path)?.size ?? 0);
  return hasBegun && file.modifiedUnix - writtenAt > nightSeconds;
}
