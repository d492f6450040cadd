import { computed, effect, signal, untracked } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { LocalLogFile, LogPart, WowClient } from "../../bridge/records";
import { nightSeconds, type Sharing } from "../../bridge/reports";
import { loggedIn, openAccountModal, userId } from "../account";
import { list, selected } from "../clients";
import { page } from "../page";
import { attempt, friendlyError, showError, showInfo, type ToastLink } from "../toast";
import { during, endOf, tellOfUnsaved } from "../work";
import {
  type Evening,
  idOf,
  isDeleted,
  isEvening,
  isOf,
  isSendingByHand,
  isUnfinished,
  newestOf,
  note,
  reportOf,
  reports,
} from "./book";
import { beginEvening, eveningFrom, isOfAnother, isTonight, type News, newsOf } from "./evening";
import { findWrittenLogs, logs as overviews, openLogs, reportTitle, writtenLogs } from "./files";
import { mayTryAgain, noteLog, notePart, roundMs, sendDue, sendTitle, tryAtOnce } from "./sending";
import { choice } from "./sharing";
import { followChoice, keepOwed, keepTitle, live, noteChoice, restrictAtOnce, stopping } from "./tonight";

// Live logging uploads the fights of a log while the game writes it. This is the story of such an evening, from Start to
// Stop, and of what is still missing after it. The evening itself is `live`, and each evening has one report.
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
  const [newest] = await findWrittenLogs(client);
  if (live.value || page.value !== "parses") return; // the player clicked twice, or has left the page meanwhile
  begin(client, newest);
  tryAtOnce();
  timer = setInterval(nextRound, roundMs);
  sync().catch(showError);
}

/** Goes on with tonight's report, or begins another one. */
function begin(client: WowClient, newest?: LocalLogFile): void {
  live.value = beginEvening(wishesFor(client), reportTitle.fields.title.trim(), newest);
  if (live.value.code) reportTitle.discard(); // it was empty, or the same
}

const wishesFor = (client: WowClient) => ({ client, userId: userId.value, wished: choice.value });

// --- Each round sends what is new ---

/** An error shows no message, because the next round tries again. */
function nextRound(): void {
  if (!syncing.value && mayTryAgain()) sync().catch(() => {});
}

/** Starts when the upload before it has ended, with the player's choice from now. */
function sync(isLast = false): Promise<void> {
  const [before, chosen] = [latest, choice.value];
  const own = before
    .catch(() => {})
    .then(() => {
      syncing.value = true;
      return sendNews(isLast, chosen).finally(() => (syncing.value = false));
    });
  own.then(
    () => (problem.value = ""),
    (failure) => (problem.value = friendlyError(failure)),
  );
  latest = own;
  return own;
}

async function sendNews(isLast: boolean, chosen: Sharing): Promise<void> {
  if (!live.value) return;
  const files = await findWrittenLogs(live.value.client);
  if (!live.value) return; // the report was deleted
  // If another player has signed in, the report of the former one is not continued.
  if (loggedIn.value && !isOf(live.value, userId.value)) begin(live.value.client, files[0]);
  const found = await findNews(files, isLast);
  if (!live.value) return;
  await followChoice(chosen);
  await keepOwed();
  for (const news of found) {
    if (!live.value) return;
    if (isOfAnother(live.value, news.file)) await goOnWithAnother(news.file, news.known.begin);
    await sendLog(news);
  }
  if (isLast && live.value) await sendTitle();
}

interface Found extends News {
  evenings: LogPart[];
}

/** Finds the new fights. Tonight's are all written down before the first one is sent, because that may fail. */
async function findNews(files: readonly LocalLogFile[], isLast: boolean): Promise<Found[]> {
  const found: Found[] = [];
  if (!live.value) return found;
  for (const news of newsOf(live.value, files, isLast)) {
    const { file, known, isOver } = news;
    const evenings = await desktopApi.findLogEvenings(file.path, known, nightSeconds, isOver);
    if (!live.value) return [];
    if (evenings.length === 1 && !isOfAnother(live.value, file))
      notePart(file, known.end, evenings[0]!, isOver);
    found.push({ ...news, evenings });
  }
  return found;
}

/** Writes down what is new, although an upload is still running. */
const noteRest = async () => findNews(await findWrittenLogs(live.value!.client), true);

/** Uploads what is new in a log. If the game continued the log on another evening, that gets its own report. */
async function sendLog({ file, known, isOver, evenings }: Found): Promise<void> {
  const [first, tonight] = [evenings[0]!, evenings.at(-1)!];
  if (evenings.length > 1) {
    const { writtenAt } = live.value!;
    if (writtenAt) {
      notePart({ ...file, sizeBytes: first.end, modifiedUnix: writtenAt }, known.end, first, true);
      await sendDue(idOf(file)).catch(() => {}); // the new evening does not wait for it
    }
    // Further evenings without live logging are left out.
    await goOnWithAnother(file, tonight.begin);
  }
  notePart(file, evenings.length > 1 ? tonight.begin : known.end, tonight, isOver);
  await sendDue(idOf(file));
}

/** The game has begun another evening at this byte of the log. */
async function goOnWithAnother(log: LocalLogFile, begin: number): Promise<void> {
  await sendTitle().catch(() => {}); // the new evening does not wait for it
  if (live.value) live.value = eveningFrom(wishesFor(live.value.client), log, begin);
}

// --- What the player decides meanwhile ---

effect(() => {
  const chosen = choice.value;
  const evening = live.peek();
  if (!evening || stopping.peek() || evening.wished === chosen) return;
  untracked(() => noteChoice(chosen));
  if (syncing.peek()) untracked(() => restrictAtOnce(chosen)).catch(() => {}); // the next upload tries again
  sync().catch(showError);
});

effect(() => {
  const evening = live.value;
  if (!evening?.code || !isDeleted(evening.code)) return;
  end();
  showInfo(`Report ${evening.code} was deleted, so Live Logging has ended.`);
  untracked(() => leaveOutRest(evening)).catch(() => {});
});

/** What was logged until the report was deleted is in no other one either. */
async function leaveOutRest({ client, code }: Evening): Promise<void> {
  const files = await findWrittenLogs(client);
  const deleted = reportOf(code!)!;
  const seen = files.filter((file) => deleted.logs.has(idOf(file)));
  const rest = seen.map(
    (file) => [idOf(file), { ...deleted.logs.get(idOf(file))!, size: file.sizeBytes }] as const,
  );
  note({ ...deleted, logs: new Map([...deleted.logs, ...rest]) });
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
  const evening = live.value;
  return !evening || !newsOf(evening, writtenLogs(evening.client), true).some(({ file }) => isIt(file));
}

// --- The evening ends ---

function end(): void {
  clearInterval(timer);
  live.value = null;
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
    if (syncing.value) noteRest().catch(() => {}); // the running upload may take longer than the program runs
    const failure = await sync(true).then(() => "", friendlyError);
    if (!live.value) return;
    const { code } = live.value;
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
  const client = live.value?.client;
  const open = () => {
    openLogs();
    void start(client);
  };
  void stop({ label: "Resume", open });
}

export const toggle = () => void (live.value && !stopping.value ? stop() : start());

// --- What is still missing afterwards ---

/**
 * If an upload has failed or was cut off, its report lacks the last fights. They are sent as soon as possible, but
 * nothing that was logged later: the player may not want that. While the raid may still go on, live mode sends them.
 */
export async function sendRest(): Promise<void> {
  const isBusy = () => live.value !== null || starting.value || isSendingByHand();
  const isThere = ({ client }: Evening) => list.value.some(({ id }) => id === client.id);
  const lacksFights = (evening: Evening) =>
    !evening.isDeleted && isOf(evening, userId.value) && isUnfinished(evening) && isThere(evening);
  const unfinished = reports.value.filter(isEvening).filter(lacksFights);
  const evening = unfinished[failedRests % unfinished.length];
  if (!evening || !loggedIn.value || isBusy() || !mayTryAgain()) return;
  if (!evening.owed && isTonight(evening) && (await desktopApi.isWowRunning())) return;
  if (isBusy()) return;
  live.value = evening;
  const send = () => during(stopping, true, () => sendRestOf(evening).finally(end));
  const failure = await during(sendingRest, true, send).then(() => "", friendlyError);
  if (failure) ++failedRests;
  const report = evening.code ? `report ${evening.code}` : "a raid";
  const before = problem.value;
  problem.value = failure && `The last fights of ${report} were not sent yet: ${failure}`;
  if (failure && problem.value !== before) showError(problem.value); // the player hears of it once
}

async function sendRestOf(evening: Evening): Promise<void> {
  const files = await findWrittenLogs(evening.client);
  const { archives = [] } = overviews.of(evening.client).value ?? {};
  // An earlier version may have written the evening down. Then its logs were only recognised now.
  const { logs } = (live.value = newestOf(evening));
  for (const [id, log] of logs) {
    const { due, path } = log;
    if (!due || !live.value) continue;
    const file =
      files.find((file) => idOf(file) === id && file.sizeBytes >= due) ??
      archives.find((archive) => archive.path === path); // the player had uploaded it by hand
    noteLog(id, { ...log, path: file?.path ?? path, due: file && due }); // the log may have been deleted
    await sendDue(id);
  }
  await keepOwed();
}
