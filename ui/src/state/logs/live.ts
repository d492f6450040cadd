import { effect, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { LocalLogFile, LogUpload, WowClient } from "../../bridge/records";
import { isWider, narrowed } from "../../bridge/reports";
import { kindOf } from "../../bridge/shell";
import { countLabel } from "../../format";
import { loggedIn, openAccountModal, readStatus, userId } from "../account";
import { selected } from "../clients";
import { page } from "../page";
import { attempt, friendlyError, showError, showInfo, type ToastLink } from "../toast";
import { during, tellOfUnsaved } from "../work";
import { beforePacking, logs, reportsOf, takeTitle } from "./files";
import {
  beginNight,
  isOf,
  isOfAnother,
  isTonight,
  keepNights,
  keptNights,
  newNight,
  newsOf,
  nightSeconds,
  type News,
  type Night,
} from "./night";
import { closeTo, decision, readSharing, removed, removeReport, renewReport } from "./report";
import { loadReports } from "./reports";
import { route } from "./route";
import { choice, openLogs, send, sharingAfter, wishedSharing } from "./sharing";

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

const update = (changes: Partial<Night>) => {
  if (live.value) live.value = { ...live.value, ...changes };
};

function end(): void {
  clearInterval(timer);
  live.value = null;
}

const nightsWithout = (report: string): Night[] => keptNights().filter(({ code }) => code !== report);
effect(() => {
  const night = live.value;
  if (night?.code) keepNights([night, ...nightsWithout(night.code)]);
});

function forget(deleted: string): void {
  if (live.value?.code === deleted) {
    end();
    showInfo(`Report ${deleted} was deleted, so Live Logging has ended.`);
  }
  keepNights(nightsWithout(deleted));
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
async function followWish(): Promise<void> {
  const { code, wished } = live.value!;
  if (code && !isTonight(live.value!)) return;
  const chosen = choice.value;
  const isFollowed = chosen.visibility === wished.visibility && chosen.guildId === wished.guildId;
  if (isFollowed || !loggedIn.value) return;
  if (code) {
    const before = await sharingOf(code);
    const sharing = narrowed(before, await wishedSharing());
    if (sharing !== before) update({ owed: sharing });
  }
  update({ wished: chosen });
}

type LogPart = Pick<LogUpload, "firstByte" | "mostBytes">;

/**
 * Reports that may already contain these fights. If the log has several evenings, the reports of the others do not
 * count: they have earlier parts of the log.
 */
function sentBefore({ client }: Night, { path }: LocalLogFile, { firstByte }: LogPart): string[] {
  const evenings = firstByte ? keptNights().map(({ code }) => code) : [];
  return reportsOf(client, path).filter((code) => !evenings.includes(code));
}

/** Uploads the evening's part of a log, up to the last fight that is over. */
async function sendFights(night: Night, file: LocalLogFile, part: LogPart): Promise<void> {
  if (!loggedIn.value) throw signedOut;
  const before = decision.value;
  const { client, code: reportCode } = night;
  const sharing = reportCode
    ? await sharingOf(reportCode)
    : await sharingAfter(sentBefore(night, file, part));
  if (!reportCode) update({ title: takeTitle() ?? night.title });
  const sent = await send(client, file.path, {
    ...sharing,
    title: live.value?.title ?? night.title,
    archiveAfterUpload: false,
    reportCode,
    autoMerge: true,
    ...part,
  }).catch((failure) => {
    roundsLeft = Math.min(2 ** failures++, mostRounds);
    throw failure;
  });
  failures = 0;
  const { code, overview: report, newFightsAdded = 0 } = sent;
  update({ code, path: file.path, writtenAt: file.modifiedUnix, syncedAt: Date.now() / 1000 });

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

const wishesFor = (client: WowClient) => ({
  client,
  userId: userId.value,
  title: takeTitle(),
  wished: choice.value,
});

async function sendNews(isLast: boolean): Promise<void> {
  if (!live.value) return;
  const [newest] = writtenLogs(live.value.client);
  // If another player has signed in, the report of the former one is not continued.
  if (newest && loggedIn.value && !isOf(live.value, userId.value))
    live.value = beginNight(wishesFor(live.value.client), newest, keptNights());
  await followWish();
  await keepOwed();
  const { client } = live.value;
  const files = await readLogs(client);
  for (const news of newsOf(live.value, files, isLast)) {
    if (isOfAnother(live.value, news.file)) live.value = newNight(wishesFor(client), news.file, news.from);
    await sendLog(news);
    if (!live.value) return; // the report was deleted
  }
}

/**
 * Undefined if a newer interface runs with an older core. Such a core does not know evenings, and uploads each log from
 * its start.
 */
const findNextEvening = (path: string, from: number) =>
  desktopApi.findNextEvening(path, from, nightSeconds).catch((failure) => {
    if (/^Command .* not found/.test(friendlyError(failure))) return undefined;
    throw failure;
  });

/** Uploads what is new in a log. If the game continued the log on another evening, the rest gets its own report. */
async function sendLog({ file, from, isOver }: News): Promise<void> {
  const { client, code, logs, writtenAt } = live.value!;
  // The game has started this log again, so it is uploaded from its start.
  const begin = from && (logs.get(file.path)?.firstByte ?? 0);
  const behind = from > begin ? from : from + 1; // the pause before the evening does not count as its end
  const nextEvening = await findNextEvening(file.path, behind);
  const firstByte = nextEvening === undefined ? 0 : begin;
  const isPast = typeof nextEvening === "number";
  // The part of the log before this evening is not uploaded.
  if (code || !isPast) {
    const sentBytes = await desktopApi.findSendableFights(file.path, from, isOver || isPast, nextEvening);
    const written = isPast ? { ...file, modifiedUnix: writtenAt } : file;
    if (sentBytes > from) await sendFights(live.value!, written, { firstByte, mostBytes: sentBytes });
    if (!live.value) return;
    const seen = { firstByte, size: file.sizeBytes, sentBytes, isOver };
    update({ logs: new Map(live.value.logs).set(file.path, seen) });
  }
  if (!isPast) return;
  live.value = newNight(code ? wishesFor(client) : live.value!, file, nextEvening);
  await sendLog({ file, from: nextEvening, isOver });
}

/** Starts when the upload before it has ended. */
function sync(isLast = false): Promise<void> {
  const before = latest;
  const own = before
    .catch(() => {})
    .then(() => {
      syncing.value = true;
      return sendNews(isLast).finally(() => (syncing.value = false));
    });
  own.then(
    () => (problem.value = ""),
    (failure) => (problem.value = friendlyError(failure)),
  );
  latest = own;
  return own;
}

beforePacking(async (path) => {
  if (live.value) await sync(true).catch(() => {});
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
  if (night && night.wished !== wish) sync().catch(showError);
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
  const [newest] = client ? await readLogs(client) : [];
  if (!client || !newest) throw "Select an active WoWCombatLog.txt file to live log.";
  if (live.value || page.value !== "parses") return; // the player clicked twice, or has left the page meanwhile
  live.value = beginNight(wishesFor(client), newest, keptNights());
  timer = setInterval(syncQuietly, everyMs);
  sync().catch(showError);
}

/** Ends live mode after all finished fights were uploaded. */
export async function stop(link: ToastLink | null = null): Promise<void> {
  if (!live.value) return;
  clearInterval(timer);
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

export const toggle = () => void (live.value ? stop() : start());
