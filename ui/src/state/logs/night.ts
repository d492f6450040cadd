import type { LocalLogFile, WowClient } from "../../bridge/records";
import type { Sharing } from "../../bridge/reports";
import { readStoredJson, store } from "../../bridge/storage";

/** How far a log was looked at. */
interface Seen {
  size: number;
  /** Up to here the report has it. */
  sentBytes: number;
  /** The game had gone on to another one. */
  isOver: boolean;
}

/** The logs of an evening, which are sent into one report while the game writes them. */
export interface Night {
  client: WowClient;
  /** Whose report it is. Nights that were kept long ago do not tell. */
  userId?: number;
  /** The report, from the first upload on. */
  code: string | null;
  title: string | null;
  /** The player's choice for uploads that the report last followed. */
  wished: Sharing;
  /** Who alone may see the report, where the server does not know it yet. */
  owed: Sharing | null;
  /** By path. Those that lay there before are left alone, unless the game goes on with one. */
  logs: ReadonlyMap<string, Seen>;
  since: number;
  /** The log that was sent last, and when the game had last written to it. */
  path: string;
  writtenAt: number;
  syncedAt: number | null;
}

const keptKey = "tw:liveNights";
const mostKept = 4;

/** The evenings that were followed, the latest first. A raider whose computer crashes goes on with the same report. */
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

const unseen: Seen = { size: 0, sentBytes: 0, isOver: false };

/** The game begins a log at each login. One that begins this much later is that of another night. */
const nightSeconds = 6 * 3600;

/** A log to which nothing was written for so long tells of something else, unless the game goes on with it. */
const breakSeconds = 3600;

const secondsSince = (unix: number) => Date.now() / 1000 - unix;

/** Whether the evening may still go on, and what the player chooses now is meant for it. */
export const isTonight = ({ writtenAt }: Night) => secondsSince(writtenAt) <= nightSeconds;

export const isOf = (night: Night, userId?: number) => (night.userId ?? userId) === userId;

type Wishes = Pick<Night, "client" | "userId" | "title" | "wished">;

/** An evening with a report of its own. Logs that are older than its first one are left alone. */
export const newNight = (wishes: Wishes, { path, modifiedUnix }: LocalLogFile, isOfNow = true): Night => ({
  ...wishes,
  code: null,
  owed: null,
  logs: new Map(isOfNow ? [[path, unseen]] : []),
  since: modifiedUnix,
  path: "",
  writtenAt: 0,
  syncedAt: null,
});

/**
 * What is sent from now on, beginning with the newest log. An evening that was followed before goes on. Who starts before
 * the raid has only old logs, and waits for tonight's.
 */
export function beginNight(wishes: Wishes, newest: LocalLogFile, earlier: readonly Night[]): Night {
  const { client, userId, title } = wishes;
  const { path, modifiedUnix } = newest;
  const isOfNow = secondsSince(modifiedUnix) <= breakSeconds;
  const goesOn = (night: Night) => isTonight(night) || (isOfNow && night.logs.has(path));
  const night = earlier.find((one) => one.client.id === client.id && isOf(one, userId) && goesOn(one));
  if (!night) return newNight(wishes, newest, isOfNow);
  const logs = new Map(night.logs);
  if (isOfNow) logs.set(path, logs.get(path) ?? unseen);
  return { ...night, client, userId, title: title ?? night.title, logs };
}

interface News {
  file: LocalLogFile;
  /** Up to here the report has the log. */
  from: number;
  isOver: boolean;
}

/** The logs to look into, the oldest first: the end of one comes before what the game has begun since. */
export function newsOf({ logs, since }: Night, files: readonly LocalLogFile[], isLast: boolean): News[] {
  return files
    .map((file, at) => ({ file, isOver: isLast || at > 0 }))
    .filter(({ file: { path, modifiedUnix } }) => logs.has(path) || modifiedUnix > since)
    .map(({ file, isOver }) => ({ file, isOver, seen: logs.get(file.path) ?? unseen }))
    .filter(({ file, isOver, seen }) => file.sizeBytes !== seen.size || (isOver && !seen.isOver))
    .map(({ file, isOver, seen }) => ({
      file,
      isOver,
      from: file.sizeBytes < seen.size ? 0 : seen.sentBytes,
    }))
    .reverse();
}

/** A log that was begun anew is that of another night when it comes long after the one before. */
export function isOfAnother({ code, logs, path, writtenAt }: Night, file: LocalLogFile): boolean {
  if (!code) return false;
  const hasBegun = file.path !== path || file.sizeBytes < (logs.get(path)?.size ?? 0);
  return hasBegun && file.modifiedUnix - writtenAt > nightSeconds;
}
