import { computed, effect, signal, untracked } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { LocalLogFile, LogPart, WowClient } from "../../bridge/records";
import { isWider, narrowed, nightSeconds, type Sharing } from "../../bridge/reports";
import { kindOf } from "../../bridge/shell";
import { countLabel } from "../../format";
import { loggedIn, openAccountModal, readStatus, userId } from "../account";
import { selected } from "../clients";
import { page } from "../page";
import { attempt, friendlyError, showError, showInfo, type ToastLink } from "../toast";
import { during, endOf, tellOfUnsaved } from "../work";
import { beforePacking, logs, reportTitle } from "./files";
import {
  beginNight,
  isOf,
  isOfAnother,
  isTonight,
  keepNight,
  keepNights,
  keptNights,
  newNight,
  newsOf,
  type News,
  type Night,
  type Seen,
  unfinishedNight,
  unread,
} from "./night";
import { closeTo, decision, readSharing, removed, removeReport, renewReport } from "./report";
import { loadReports } from "./reports";
import { route } from "./route";
import { forgetReport, sentReports } from "./sent";
import { choice, openLogs, send, sharingAfter, sharingOfChoice } from "./sharing";

// Live logging uploads the fights of a log while the game writes it. Each evening has one report. Every upload also
// tells the server who can see the report, and restores it if it was deleted. So the program first asks the server who
// can see it. If the player decides something else during an upload, that decision wins. `tests/window/raids.mjs` plays
// weeks of evenings on two clients.

const everyMs = 30_000;
/**
 * A failed upload has sent much data for nothing. So after each failure the pause is twice as long, up to this number
 * of rounds.
 */
const mostRounds = 16;
const signedOut = "You are signed out. Sign in with Battle.net to go on.";

/** The evening whose logs are being uploaded. Null while live mode is off. */
export const live = signal<Night | null>(null);
tellOfUnsaved(() => live.value !== null);
export const syncing = signal(false);
export const starting = signal(false);
/** Whether live mode is ending. The last fights are still being uploaded. */
export const stopping = signal(false);
/** Why the last upload failed. */
export const problem = signal("");
let timer: ReturnType<typeof setInterval> | undefined;
let latest: Promise<unknown> = Promise.resolve();
let failures = 0;
let roundsLeft = 0;

/** Whether the fights are sent that the program could not send before it was closed. */
const sendingRest = signal(false);

/** While live logging runs, uploads leave the line to the game. What Stop sends may take all of it. */
const isLineSpared = computed(() => live.value !== null && (!stopping.value || sendingRest.value));
effect(() => void desktopApi.spareUploadLine(isLineSpared.value));

const update = (changes: Partial<Night>) => {
  if (live.value) live.value = { ...live.value, ...changes };
};

function end(): void {
  clearInterval(timer);
  live.value = null;
}

effect(() => {
  if (live.value?.code) keepNight(live.value);
});

function forget(deleted: string): void {
  if (live.value?.code === deleted) {
    end();
    showInfo(`Report ${deleted} was deleted, so Live Logging has ended.`);
  }
  keepNights(keptNights().filter(({ code }) => code !== deleted));
  forgetReport(deleted);
}
effect(() => forget(removed.value));

/** Who can see the report now. The player may also have changed that on the web site. */
const sharingOf = (code: string) =>
  readSharing(code).catch(async (failure) => {
    if (kindOf(failure) !== "missing") throw failure;
    await readStatus(true); // without a sign-in, the server does not show private reports
    if (!loggedIn.value) throw signedOut;
    forget(code);
    throw failure;
  });

/** If an upload has shown the report to more people than the player chose, restricts it again. */
async function keepOwed(): Promise<void> {
  const { code, owed } = live.value ?? {};
  if (!code || !owed) return;
  await closeTo(code, owed);
  update({ owed: null });
  showInfo(`Live Log ${code}: visibility is ${owed.visibility} now.`);
}

/**
 * A new choice for uploads also changes tonight's report, but only if fewer people can then see it. Reports of earlier
 * evenings stay as they are.
 */
async function followWish(chosen: Sharing): Promise<void> {
  const { code, wished } = live.value!;
  if (code && !isTonight(live.value!)) return;
  const isFollowed = chosen.visibility === wished.visibility && chosen.guildId === wished.guildId;
  if (isFollowed || !loggedIn.value) return;
  if (code) {
    const before = await sharingOf(code);
    const sharing = narrowed(before, await sharingOfChoice(chosen));
    if (sharing !== before) update({ owed: sharing });
  }
  update({ wished: chosen });
}

/**
 * An upload can take minutes, because it leaves the line to the game. A report that was public by mistake is restricted
 * before it ends. Then the server is told once more, because the upload has sent the old choice.
 */
async function restrictAtOnce(chosen: Sharing): Promise<void> {
  const { code } = live.value!;
  if (!syncing.value || !code || !isTonight(live.value!)) return;
  const [before, sharing] = [await sharingOf(code), await sharingOfChoice(chosen)];
  if (!isWider(before.visibility, sharing.visibility)) return;
  decision.value = { code, sharing };
  await closeTo(code, sharing);
}

// --- The title of tonight's report ---

/** Whether the title field is for the live log. Another client's logs, and what follows after Stop, get their own. */
const isTitleForLive = () => live.value?.client.id === selected.value?.id && !stopping.value;

/** The evening whose title the player sees and changes. Another evening gets its own. */
function titledNight(): Night | null {
  const night = live.value;
  return night?.code && isTitleForLive() && isTonight(night) ? night : null;
}

/** While tonight's report grows, this is its title. Otherwise the text waits for the next report. */
export const title = {
  get text() {
    const night = titledNight();
    return night ? (night.title ?? "") : reportTitle.fields.title;
  },
  write(title: string) {
    if (titledNight()) update({ title, isRenamed: true });
    else reportTitle.write({ title });
  },
};

/** The first upload of a report has carried this title. What the player has written until Stop also belongs to it. */
function takeTitle(sent: string): void {
  const written = reportTitle.fields.title;
  const title = isTitleForLive() ? written : (live.value!.title ?? sent);
  update({ title, isRenamed: title !== sent });
  if (title === written) reportTitle.discard();
}

/** If no upload has followed since the title was changed, the evening's last log is sent again with it. */
async function sendTitle(): Promise<void> {
  const { client, isRenamed, logs, path, writtenAt } = live.value!;
  const sent = logs.get(path);
  const file = writtenLogs(client).find((log) => log.path === path);
  const isThere = sent && file && file.sizeBytes >= sent.size; // else the game has started the log again
  if (isRenamed && isThere) await sendPart({ ...file, modifiedUnix: writtenAt }, sent);
}

// --- The fights ---

/** Uploads the evening's part of a log, up to the last fight that is over. */
async function sendPart({ path, modifiedUnix }: LocalLogFile, { begin, end }: LogPart): Promise<void> {
  if (!loggedIn.value) throw signedOut;
  const before = decision.value;
  const { client, code: reportCode, wished } = live.value!;
  const chosen = stopping.value ? wished : choice.value; // after Stop, a new choice is for the next report
  const sentBefore = sentReports(path)
    .filter((report) => report.end > begin)
    .map(({ code }) => code);
  const sharing = reportCode ? await sharingOf(reportCode) : await sharingAfter(sentBefore, chosen);
  const title = live.value!.title ?? (reportCode ? "" : reportTitle.fields.title);
  const sent = await send(client, path, {
    ...sharing,
    title: title.trim() || null,
    archiveAfterUpload: false,
    reportCode,
    autoMerge: true,
    part: { begin, end },
  }).catch((failure) => {
    roundsLeft = Math.min(2 ** failures++, mostRounds);
    throw failure;
  });
  failures = 0;
  const { code, overview: report, newFightsAdded = 0 } = sent;
  update({ code, path, writtenAt: modifiedUnix, syncedAt: Date.now() / 1000 });
  if (reportCode) update({ isRenamed: live.value?.title !== title });
  else takeTitle(title);

  // The upload has told the server the player's choice from its start. If the player has decided something else since
  // then, that is sent now.
  const now = decision.value;
  const decided = now !== before && now?.code === code ? now : null;
  if (decided && !decided.sharing) return removeReport(code);
  if (decided) update({ owed: decided.sharing });
  else if (!reportCode && isWider(report.visibility ?? "public", sharing.visibility))
    update({ owed: sharing });
  await keepOwed();

  if (!reportCode || newFightsAdded > 0) {
    const added = countLabel(newFightsAdded, "new fight");
    showInfo(`Live Log ${code}: +${added} (${report.fights.length} total)`);
  }
  if (route.value.reportCode === code) await renewReport(report);
  else void loadReports();
}

/** The game only writes plain text. A packed file in its folder was put there by somebody else. */
const writtenLogs = (client: WowClient): LocalLogFile[] =>
  (logs.of(client).value?.files ?? []).filter(({ path }) => !/\.gz$/i.test(path));

/** The page's list may be older than the last raid, so it is read again. */
async function readLogs(client: WowClient): Promise<LocalLogFile[]> {
  logs.of(client).set(await desktopApi.inspectLocalCombatLogs(client));
  return writtenLogs(client);
}

const wishesFor = (client: WowClient) => ({ client, userId: userId.value, wished: choice.value });

/** Tonight's report, or a new one. */
function nightOf(client: WowClient, newest: LocalLogFile): Night {
  const night = beginNight(wishesFor(client), reportTitle.fields.title.trim(), newest, keptNights());
  if (night.code) reportTitle.discard(); // it was empty, or the same
  return night;
}

/** The game has begun another evening at this byte of the log. */
async function goOnWithAnother(log: LocalLogFile, begin: number): Promise<void> {
  await sendTitle().catch(() => {}); // the new evening does not wait for it
  if (live.value) live.value = newNight(wishesFor(live.value.client), log, begin);
}

async function sendNews(isLast: boolean, wish: Sharing): Promise<void> {
  if (!live.value) return;
  const [newest] = writtenLogs(live.value.client);
  // If another player has signed in, the report of the former one is not continued.
  if (newest && loggedIn.value && !isOf(live.value, userId.value))
    live.value = nightOf(live.value.client, newest);
  await followWish(wish);
  await keepOwed();
  const { client } = live.value;
  const files = await readLogs(client);
  for (const news of newsOf(live.value, files, isLast)) {
    if (isOfAnother(live.value, news.file)) await goOnWithAnother(news.file, news.known.begin);
    if (live.value) await sendLog(news);
    if (!live.value) return; // the report was deleted
  }
  if (isLast) await sendTitle();
}

/** Uploads what is new in a log. If the game continued the log on another evening, that gets its own report. */
async function sendLog({ file, known, isOver }: News): Promise<void> {
  const evenings = await desktopApi.findLogEvenings(file.path, known, nightSeconds, isOver);
  const tonight = evenings.at(-1)!;
  let { end } = known;
  if (evenings.length > 1) {
    const { code, writtenAt } = live.value!;
    if (code) await sendNewPart({ ...file, modifiedUnix: writtenAt }, end, evenings[0]!, true);
    // Further evenings without live logging are left out.
    if (live.value) await goOnWithAnother(file, tonight.begin);
    end = tonight.begin;
  }
  if (live.value) await sendNewPart(file, end, tonight, isOver);
}

function note(path: string, changes: Partial<Seen>): void {
  const { logs } = live.value!;
  update({ logs: new Map(logs).set(path, { ...(logs.get(path) ?? unread()), ...changes }) });
}

/** Uploads a part of a log if it has more than the report, which ends at this byte. */
async function sendNewPart(
  file: LocalLogFile,
  sentTo: number,
  part: LogPart,
  isOver: boolean,
): Promise<void> {
  if (part.end > sentTo) {
    note(file.path, { begin: part.begin, end: sentTo, due: part.end });
    await sendPart(file, part);
  }
  if (live.value) note(file.path, { ...part, size: file.sizeBytes, isOver, due: undefined });
}

let hasSentRest = false;

/**
 * If the program was closed during an upload, the report lacks its last fights. They are sent after the next start, but
 * nothing that was logged later: the player may not want that. While the raid may still go on, live mode sends them.
 */
export async function sendRest(): Promise<void> {
  const night = unfinishedNight(userId.value);
  if (!night || !loggedIn.value || hasSentRest) return;
  if (isTonight(night) && (await desktopApi.isWowRunning())) return;
  if (live.value || hasSentRest) return;
  hasSentRest = true;
  const send = () => during(stopping, true, () => sendDue(night).finally(end));
  await during(sendingRest, true, send).catch((failure) =>
    showError(`The last fights of report ${night.code} were not sent: ${friendlyError(failure)}`),
  );
}

async function sendDue(night: Night): Promise<void> {
  live.value = night;
  const files = await readLogs(night.client);
  for (const [path, { begin, end, due }] of night.logs) {
    if (!due || !live.value) continue;
    const file = files.find((file) => file.path === path && file.sizeBytes >= due);
    const sent = { path, fileName: "", sizeBytes: due, modifiedUnix: night.writtenAt };
    if (file) await sendNewPart(sent, end, { begin, end: due }, true);
    else note(path, { due: undefined });
  }
}

/** Starts when the upload before it has ended, with the player's choice from now. */
function sync(isLast = false): Promise<void> {
  const [before, wish] = [latest, choice.value];
  const own = before
    .catch(() => {})
    .then(() => {
      syncing.value = true;
      return sendNews(isLast, wish).finally(() => (syncing.value = false));
    });
  own.then(
    () => (problem.value = ""),
    (failure) => (problem.value = friendlyError(failure)),
  );
  latest = own;
  return own;
}

beforePacking(async (path) => {
  if (stopping.value) await endOf(stopping);
  else if (live.value) await sync(true).catch(() => {});
  if (keptNights().some(({ logs }) => logs.get(path)?.due)) return false;
  const night = live.value;
  return !night || newsOf(night, writtenLogs(night.client), true).every(({ file }) => file.path !== path);
});

/** An error shows no message, because the next round tries again. */
const syncQuietly = () => {
  if (!syncing.value && --roundsLeft <= 0) sync().catch(() => {});
};

effect(() => {
  const wish = choice.value;
  const night = live.peek();
  if (!night || stopping.peek() || night.wished === wish) return;
  untracked(() => restrictAtOnce(wish)).catch(() => {}); // the next upload tries again
  sync().catch(showError);
});

/** Follows the log that the game is writing, even if the player has selected another one. */
export async function start(client = selected.value): Promise<void> {
  if (!loggedIn.value) {
    showInfo("Sign in with Battle.net first to start Live Logging.");
    return openAccountModal(() => void start(client));
  }
  await during(starting, true, async () => void (await attempt(() => follow(client))));
}

async function follow(client: WowClient | null): Promise<void> {
  await endOf(stopping); // the last report is complete before the next one begins
  const [newest] = client ? await readLogs(client) : [];
  if (!client || !newest) throw "Select an active WoWCombatLog.txt file to live log.";
  if (live.value || page.value !== "parses") return; // the player clicked twice, or has left the page meanwhile
  live.value = nightOf(client, newest);
  timer = setInterval(syncQuietly, everyMs);
  sync().catch(showError);
}

/**
 * Ends live mode after all finished fights were uploaded. That may take a while. What the player chooses meanwhile is for
 * the next report.
 */
export async function stop(link: ToastLink | null = null): Promise<void> {
  if (!live.value || stopping.value) return;
  clearInterval(timer);
  if (!live.value.code && isTitleForLive()) update({ title: reportTitle.fields.title });
  await during(stopping, true, async () => {
    const failure = await sync(true).then(() => "", friendlyError);
    if (!live.value) return;
    const { code } = live.value;
    end();
    const ended = code ? `Stopped Live Logging for ${code}.` : "Stopped Live Logging.";
    if (failure) showError(`${ended} What came last was not sent: ${failure}`);
    else showInfo(code ? `${ended} You can archive or rotate the local file now.` : ended, link);
  });
}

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
