import { computed, effect, signal, untracked } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { LocalLogFile, LogPart, WowClient } from "../../bridge/records";
import { nightSeconds } from "../../bridge/reports";
import { kindOf } from "../../bridge/shell";
import { loggedIn, openAccountModal, userId } from "../account";
import { list, selected } from "../clients";
import { page } from "../page";
import { attempt, friendlyError, showError, showInfo, type ToastLink } from "../toast";
import { during, endOf, tellOfUnsaved } from "../work";
import {
  change,
  type Evening,
  forgetEmpty,
  idOf,
  isEvening,
  isOf,
  isSendingByHand,
  isUnsent,
  isUntold,
  mayBeTooOpen,
  note,
  type Report,
  reports,
  takenTo,
} from "./book";
import { choice, sharingOfChoice } from "./choice";
import {
  beginEvening,
  breakSeconds,
  isOfAnother,
  isTonight,
  newEvening,
  type News,
  newsOf,
  unsent,
  type Wishes,
} from "./evening";
import { findWrittenLogs, logs as overviews, openLogs, reportTitle, writtenLogs } from "./files";
import { mayTryAgain, mayTryLog, noteLog, notePart, roundMs, sendDue, sendTitle, tryAtOnce } from "./sending";
import { agree } from "./sharing";
import { keepTitle, live, stopping, tonight } from "./tonight";

// Live logging uploads the fights of a log while the game writes it. This is the story of such an evening, from Start to
// Stop, and of what is still missing after it. The evening itself is in the book, and each evening has one report.
// `tests/window/raids.mjs` plays weeks of evenings on two clients.

tellOfUnsaved(() => live.value !== null);
export const syncing = signal(false);
export const starting = signal(false);
/** Why the last upload failed. */
export const problem = signal("");
let timer: ReturnType<typeof setInterval> | undefined;
let latest: Promise<unknown> = Promise.resolve();

/** Whether fights are sent that could not be sent before live mode or the program ended. */
const sendingRest = signal(false);
/** How often that has failed. The server may refuse one evening, so the others take turns with it. */
let failedRests = 0;
/** While live logging runs, uploads leave the line to the game. What Stop sends may take all of it. */
const isLineSpared = computed(() => live.value !== null && (!stopping.value || sendingRest.value));
effect(() => void desktopApi.spareUploadLine(isLineSpared.value));

// --- The evening begins ---

/** Follows the log that the game is writing, even if the player has selected another one. */
export async function start(client = selected.value): Promise<void> {
  if (!loggedIn.value) {
    showInfo("Sign in with Battle.net first to start Live Logging.");
    return openAccountModal(() => void start(client));
  }
  if (client) await during(starting, true, async () => void (await attempt(() => follow(client))));
}

async function follow(client: WowClient): Promise<void> {
  await endOf(stopping); // the last report is complete before the next one begins
  const [wishes] = await Promise.all([wishesFor(client), findWrittenLogs(client)]);
  if (live.value || page.value !== "parses") return; // the player clicked twice, or has left the page meanwhile
  begin(wishes);
  tryAtOnce();
  timer = setInterval(nextRound, roundMs);
  sync().catch(showError);
}

/** Goes on with tonight's report, or begins another one. */
function begin(wishes: Wishes): void {
  const before = live.value;
  keepTitles();
  const evening = note(beginEvening(wishes, reportTitle.fields.title.trim()));
  live.value = evening.id;
  hasLookedBack = false;
  if (before) forgetEmpty(before);
  if (evening.code) reportTitle.discard(); // it was empty, or is the report's now
}

/** What the player has written for evenings that could not be sent yet stays their title. */
function keepTitles(): void {
  const isUntitled = (report: Report) => isEvening(report) && report.title === null;
  reports.value.filter(isUntitled).forEach(({ id }) => change(id, { title: reportTitle.fields.title }));
}
keepTitles(); // the program may have ended during an evening

const wishesFor = async (client: WowClient): Promise<Wishes> => ({
  client,
  chosen: await sharingOfChoice(choice.value),
  userId: userId.value,
});

// --- Each round sends what is new ---

/** An error shows no message, because the next round tries again. What cannot be sent yet is written down. */
function nextRound(): void {
  const work = !syncing.value && mayTryAgain() ? sync() : findNews(false);
  work.catch(() => {});
}

/** Starts when the upload before it has ended. `seen` is what is new, if that was found before. */
function sync(isLast = false, seen?: Promise<Found[]>): Promise<void> {
  const before = latest;
  const own = before
    .catch(() => {})
    .then(() => {
      syncing.value = true;
      return sendNews(isLast, seen).finally(() => (syncing.value = false));
    });
  own.then(
    () => (problem.value = ""),
    (failure) => (problem.value = friendlyError(failure)),
  );
  latest = own;
  return own;
}

async function sendNews(isLast: boolean, seen?: Promise<Found[]>): Promise<void> {
  if (!tonight.value) return; // the report was deleted
  // If another player has signed in, the report of the former one is not continued.
  if (loggedIn.value && !isOf(tonight.value, userId.value)) {
    if (seen) return void (await seen); // what was seen is the former player's, and is written down
    begin(await wishesFor(tonight.value.client));
  }
  const found = await (seen ?? findNews(isLast));
  if (!tonight.value) return;
  let unfinished: unknown;
  let isAway = false;
  // The news may be of another evening, so they are written down all the same. Each upload tries this again.
  await agree(tonight.value.id).catch((failure) => {
    if (tonight.value && isUntold(tonight.value)) unfinished = failure;
  });
  for (const news of found) {
    if (!tonight.value) return;
    await sendLog(news, !isAway).catch((failure) => {
      isAway = kindOf(failure) !== "refused"; // if the server refuses one log, the others do not wait for it
      unfinished ??= failure;
    });
  }
  if (isLast && tonight.value && !isAway) await sendTitle();
  if (unfinished) throw unfinished;
}

/** Whether the logs were searched for what was fought before the player started live mode. */
let hasLookedBack = false;

/**
 * Finds where tonight's raid begins in each log. Who starts late still gets all of it, also from the log before the last
 * login. What other reports have or had is left out, and so is what was fought long before the start.
 */
async function lookBack(files: readonly LocalLogFile[]): Promise<void> {
  if (!tonight.value) return;
  const now = Math.floor(Date.now() / 1000);
  let begun = Math.min(tonight.value.since, now); // the clock may have been set back since
  const latest = now + breakSeconds; // it may have been wrong when an old log was written
  for (const file of files) {
    const seen = tonight.value?.logs.get(idOf(file));
    const isOfNow = begun - breakSeconds <= file.modifiedUnix && file.modifiedUnix <= latest;
    const hasNews = seen ? !hasLookedBack && !seen.due && seen.size !== file.sizeBytes : isOfNow;
    if (!tonight.value || !hasNews) continue;
    const from = Math.max(seen?.end ?? 0, takenTo(idOf(file), tonight.value));
    const { place, startedAt } = await desktopApi.findLogBegin(file.path, from, begun, breakSeconds);
    begun = Math.min(begun, startedAt);
    if (!seen || place > seen.end) noteLog(idOf(file), unsent(file, place));
  }
  hasLookedBack = true;
}

interface Found extends News {
  evenings: LogPart[];
}

/** Finds the new fights. Tonight's are all written down before the first one is sent, because that may fail. */
async function findNews(isLast: boolean): Promise<Found[]> {
  const found: Found[] = [];
  if (!tonight.value) return found;
  const files = await findWrittenLogs(tonight.value.client);
  await lookBack(files);
  if (!tonight.value) return found;
  for (const news of newsOf(tonight.value, files, isLast)) {
    const { file, known, isOver } = news;
    const evenings = await desktopApi.findLogEvenings(file.path, known, nightSeconds, isOver);
    if (!tonight.value) return [];
    const isEmpty = evenings.at(-1)!.end <= known.end;
    if (evenings.length === 1 && (isEmpty || !isOfAnother(tonight.value, file)))
      notePart(file, known.end, evenings[0]!, isOver);
    found.push({ ...news, evenings });
  }
  return found;
}

/**
 * Uploads what is new in a log, or only writes it down. If the game continued the log on another evening, that gets its own
 * report.
 */
async function sendLog({ file, known, isOver, evenings }: Found, isServerThere: boolean): Promise<void> {
  const [first, last] = [evenings[0]!, evenings.at(-1)!];
  if (evenings.length === 1 && last.end <= known.end && !tonight.value!.logs.get(idOf(file))?.due) return;
  if (isOfAnother(tonight.value!, file)) await goOnWithAnother(file, known.begin);
  if (evenings.length > 1) {
    const { writtenAt } = tonight.value!;
    if (writtenAt) {
      notePart({ ...file, sizeBytes: first.end, modifiedUnix: writtenAt }, known.end, first, true);
      await sendDue(idOf(file)).catch(() => {}); // the new evening does not wait for it
    }
    // Further evenings without live logging are left out.
    await goOnWithAnother(file, last.begin);
  }
  notePart(file, evenings.length > 1 ? last.begin : known.end, last, isOver);
  if (isServerThere) await sendDue(idOf(file));
}

/** The game has begun another evening at this byte of the log. */
async function goOnWithAnother(log: LocalLogFile, begin: number): Promise<void> {
  await sendTitle().catch(() => {}); // the new evening does not wait for it
  const wishes = tonight.value && (await wishesFor(tonight.value.client));
  if (!wishes || !tonight.value) return; // the report was deleted
  live.value = note(newEvening(wishes, new Map([[idOf(log), unsent(log, begin)]]))).id;
}

effect(() => {
  const evening = tonight.value;
  if (!evening?.isDeleted) return;
  untracked(() => {
    end();
    showInfo(`Report ${evening.code} was deleted, so Live Logging has ended.`);
    leaveOutRest(evening).catch(() => {});
  });
});

/** Notes that a deleted report has all that was logged until now, so that no other report gets it. */
async function leaveOutRest({ id, client, logs }: Evening): Promise<void> {
  const files = await findWrittenLogs(client);
  const seen = files.filter((file) => logs.has(idOf(file)));
  const rest = seen.map((file) => [idOf(file), { ...logs.get(idOf(file))!, size: file.sizeBytes }] as const);
  change(id, { logs: new Map([...logs, ...rest]) });
}

/**
 * Archiving a log may delete the file. So live mode first sends the rest of it. Returns whether the reports of the log
 * have everything then.
 */
export async function sendAllOf(client: WowClient, path: string): Promise<boolean> {
  if (stopping.value) await endOf(stopping);
  else if (live.value) await sync(true).catch(() => {});
  const isIt = (file: LocalLogFile) => file.path === path;
  const id = writtenLogs(client).filter(isIt).map(idOf)[0] ?? "";
  if (reports.value.some(({ isDeleted, logs }) => !isDeleted && logs.get(id)?.due)) return false;
  const evening = tonight.value;
  return !evening || !newsOf(evening, writtenLogs(evening.client), true).some(({ file }) => isIt(file));
}

// --- The evening ends ---

function end(): void {
  clearInterval(timer);
  const id = live.value;
  live.value = null;
  if (id) forgetEmpty(id);
}

/**
 * Ends live mode after all finished fights were uploaded. That may take a while. What the player chooses meanwhile is for
 * the next report.
 */
export async function stop(link: ToastLink | null = null): Promise<void> {
  if (!live.value || stopping.value) return;
  clearInterval(timer);
  keepTitle();
  await during(stopping, true, async () => {
    // The running upload may take longer than the program runs. What is fought until then is not for this report.
    const seen = syncing.value ? findNews(true) : undefined;
    seen?.catch(() => {});
    const failure = await sync(true, seen).then(() => "", friendlyError);
    if (!tonight.value) return;
    const { code } = tonight.value;
    end();
    const ended = code ? `Stopped Live Logging for ${code}.` : "Stopped Live Logging.";
    if (failure) showError(`${ended} What came last was not sent: ${failure}`);
    else showInfo(code ? `${ended} You can archive or rotate the local file now.` : ended, link);
  });
}

// The window may also be closed right after the last kill. What cannot be sent by then follows after the next start.
addEventListener("beforeunload", () => void stop());

/** If the player leaves the page and returns, the same report is continued. */
export function leave(): void {
  const client = tonight.value?.client;
  const open = () => {
    openLogs();
    void start(client);
  };
  void stop({ label: "Resume", open });
}

export const toggle = () => void (live.value && !stopping.value ? stop() : start());

// --- What is still missing afterwards ---

const isOwn = (report: Report) => isOf(report, userId.value);

/** If the server could not be told who can see a report, it is told as soon as possible. */
const tellUntold = () =>
  Promise.all(reports.value.filter((report) => isUntold(report) && isOwn(report)).map(({ id }) => agree(id)));

const isBusy = () => live.value !== null || starting.value || isSendingByHand();

/**
 * If an upload has failed or was cut off, its report lacks the last fights or its title. They are sent as soon as possible,
 * but nothing that was logged later: the player may not want that. While the raid may still go on, live mode sends them.
 */
export async function sendRest(): Promise<void> {
  if (!loggedIn.value) return;
  await tellUntold().catch(() => {}); // the player knows, and the next round tries again
  const isThere = ({ client }: Evening) => list.value.some(({ id }) => id === client.id);
  const mayBeSent = ({ isRenamed, logs }: Evening) =>
    isRenamed || [...logs].some(([id, { due }]) => due && mayTryLog(id));
  const unsent = reports.value
    .filter(isEvening)
    .filter((evening) => isUnsent(evening) && isOwn(evening) && isThere(evening) && mayBeSent(evening));
  const evening = unsent[failedRests % unsent.length];
  if (!evening || isBusy() || !mayTryAgain()) return;
  if (isTonight(evening) && !mayBeTooOpen(evening) && (await desktopApi.isWowRunning())) return;
  if (isBusy()) return;
  const failure = await finish(evening).then(() => "", friendlyError);
  if (failure) ++failedRests;
  const report = evening.code ? `report ${evening.code}` : "a raid";
  const before = problem.value;
  problem.value = failure && `The last fights of ${report} were not sent yet: ${failure}`;
  if (failure && problem.value !== before) showError(problem.value); // the player hears of it once
}

/**
 * The answer to an evening's first upload may have been lost. Before the player makes another report of the log, the server
 * is asked for that one: it knows the same bytes again.
 */
export async function findReportOf(logId: string): Promise<void> {
  const isIt = (evening: Evening) =>
    evening.code === null && evening.logs.get(logId)?.tried && isOwn(evening);
  const evening = reports.value.filter(isEvening).find(isIt);
  if (evening && !isBusy()) await finish(evening).catch(() => {}); // it is tried again later
}

function finish(evening: Evening): Promise<void> {
  live.value = evening.id;
  const send = () => during(stopping, true, () => sendRestOf(evening).finally(end));
  return during(sendingRest, true, send);
}

async function sendRestOf({ client, logs }: Evening): Promise<void> {
  const files = await findWrittenLogs(client);
  const { archives = [] } = overviews.of(client).value ?? {};
  let refusal: unknown;
  for (const id of logs.keys()) {
    const log = tonight.value?.logs.get(id);
    if (!log?.due) continue;
    const { due, path } = log;
    const file =
      files.find((file) => idOf(file) === id && file.sizeBytes >= due) ??
      archives.find((archive) => archive.path === path); // the player had uploaded it by hand
    noteLog(id, { ...log, path: file?.path ?? path, due: file && due }); // the log may have been deleted
    await sendDue(id).catch((failure) => {
      if (kindOf(failure) !== "refused") throw failure;
      refusal ??= failure;
    });
  }
  if (tonight.value) await sendTitle();
  if (refusal) throw refusal;
}
