import type { LocalLogFile, WowClient } from "../../bridge/records";
import type { Sharing } from "../../bridge/reports";
import { readStoredJson, store } from "../../bridge/storage";

/** How far a log was looked at. */
interface Seen {
  /** Where the evening begins in it, if the game wrote another evening before into the same one. */
  firstByte?: number;
  size: number;
  /** Up to here the report has it. */
  sentBytes: number;
  /** The game has begun another log since, or live mode has ended. */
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
  /** By path. Those that lay there before are only sent if the game goes on with them. */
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

/** A log of which this evening has nothing yet, and what comes before this byte belongs to earlier ones. */
const seenTo = (firstByte: number): Seen => ({ firstByte, size: 0, sentBytes: firstByte, isOver: false });

/** What the game writes after a pause of this length belongs to another evening, in the same log or a new one. */
export const nightSeconds = 6 * 3600;

/** A log that has been silent for so long is not tonight's, unless the game goes on with it. */
const breakSeconds = 3600;

const secondsSince = (unix: number) => Date.now() / 1000 - unix;

/** Whether the evening may still go on. Only then a new choice of the player is meant for its report, too. */
export const isTonight = ({ writtenAt }: Night) => secondsSince(writtenAt) <= nightSeconds;

export const isOf = (night: Night, userId?: number) => (night.userId ?? userId) === userId;

type Wishes = Pick<Night, "client" | "userId" | "title" | "wished">;

/** An evening with a report of its own. It begins in this log, and older ones are left alone. */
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
 * What is sent from now on, beginning with the newest log. An evening that was followed before goes on. Who starts before
 * the raid has only old logs, and waits for tonight's.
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
  /** Up to here the report has the log. */
  from: number;
  isOver: boolean;
}

/** The logs that have something new, the oldest first, so that their fights are sent in the order of the evening. */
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

/** A log that was begun anew is that of another night when it comes long after the one before. */
export function isOfAnother({ code, logs, path, writtenAt }: Night, file: LocalLogFile): boolean {
  if (!code) return false;
  const hasBegun = file.path !== path || file.sizeBytes < (logs.get(path)?.size ?? 0);
  return hasBegun && file.modifiedUnix - writtenAt > nightSeconds;
}
