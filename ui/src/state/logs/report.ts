import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import { gameOf } from "../../bridge/flavors";
import type { CombatLogPreview, EventPage, FightDetail, Game, WowClient } from "../../bridge/records";
import { fightOf, isSameSharing, type SharedReport, type Sharing } from "../../bridge/reports";
import { kindOf } from "../../bridge/shell";
import { webApi } from "../../bridge/web";
import { loggedIn, readStatus, status, userId } from "../account";
import { answer } from "../answer";
import { copyAloud } from "../clipboard";
import { openInBrowser } from "../machine";
import { change, isOf, isUntold, noteDeletion, reportOf } from "./book";
import { flavor, go, localCode, openReportList, route } from "./route";

/** The open report, without the details of its fights. */
export const overview = answer<SharedReport | null>(null);
interface LocalReport extends CombatLogPreview {
  /** The client that the log belongs to. Another client may be selected by now. */
  client: WowClient;
  /** The code of its report on the server, if it was published. */
  code?: string;
}
/** A log on this computer. The core keeps its fights until they are needed. */
export const preview = answer<LocalReport | null>(null);
export const fight = answer<FightDetail | null>(null);

/**
 * The game in which a log was written. Reports on the server only name the client, which may have another game by now.
 */
export const gameOfReport = (report: SharedReport): Game | undefined =>
  report.game ?? gameOf(report.flavor || flavor.value);

export const isLocal = computed(() => route.value.reportCode === localCode);
export const isMine = computed(() => {
  const author = overview.value?.authorUserId;
  return typeof author === "number" && author === status.value?.user?.id;
});

export type FightTab =
  | "summary"
  | "damage"
  | "healing"
  | "taken"
  | "deaths"
  | "replay"
  | "compare"
  | "buffs"
  | "casts"
  | "events"
  | "coach";
export const tab = signal<FightTab>("damage");
export const expandedPlayer = signal<string | null>(null);
export const expandedDeath = signal<number | null>(null);

/** Loads a fight of the open report, from the core or from the server. */
export async function readFight(fightId: number): Promise<FightDetail> {
  if (!isLocal.value) return webApi.getLogFightDetail<FightDetail>(route.value.reportCode!, fightId);
  return desktopApi.readLocalFight(preview.value!.sourcePath, fightId);
}

/** Opens a fight of the report: the wished one, or else the most interesting one. */
export function openFight(wished: number | null): void {
  const chosen = fightOf(overview.value?.fights ?? [], wished);
  go({ reportCode: route.value.reportCode, fightId: chosen?.fightId ?? null });
  expandedPlayer.value = expandedDeath.value = null;
  if (chosen) void fight.ask(() => readFight(chosen.fightId));
}

/** Opens a report whose data are already here, for example after its upload. */
export function showReport(report: SharedReport, code = report.code): void {
  if (code !== localCode) preview.forget();
  fight.forget();
  go({ reportCode: code });
  overview.set(report);
  openFight(null);
}

export const signedOut = "You are signed out. Sign in with Battle.net to go on.";

/** Who can see a report by the server's answer. */
export const sharingIn = ({ visibility = "public", guildId = null }: SharedReport): Sharing => ({
  visibility,
  guildId,
});

/**
 * Reads a report from the server. The book follows what the player has changed on the web site: who can see it, or that it
 * was deleted. The failure is thrown then. The server does not show the private reports of other players, who may use
 * this computer, too. So a report that seemed to be deleted may be there after all.
 */
export async function readReport(code: string): Promise<SharedReport> {
  const before = reportOf(code);
  try {
    const report = await webApi.getLogReportOverview<SharedReport>(code);
    const [seen, known] = [sharingIn(report), reportOf(code)];
    const isSettled = known && known.sharing === before?.sharing && known.told === before.told;
    if (isSettled && !isUntold(known) && (known.isDeleted || !isSameSharing(seen, known.sharing)))
      change(known.id, { sharing: seen, told: seen, isDeleted: false });
    return report;
  } catch (failure) {
    if (kindOf(failure) !== "missing") throw failure;
    await readStatus(true); // without a sign-in, the server does not show private reports
    if (!loggedIn.value) throw signedOut;
    const known = reportOf(code);
    if (!known || isOf(known, userId.value)) noteDeletion(code);
    throw failure;
  }
}

export async function openReport(code: string, fightId: number | null = null): Promise<void> {
  preview.forget();
  overview.forget();
  fight.forget();
  go({ reportCode: code, fightId });
  await overview.ask(() =>
    reportOf(code) ? readReport(code) : webApi.getLogReportOverview<SharedReport>(code),
  );
  if (overview.problemKind.value === "missing") void readReport(code).catch(() => {}); // notes that it was deleted
  if (overview.value && route.value.reportCode === code) openFight(fightId);
}

/** Closes a private report when its player signs out or another one signs in. */
export function closeHidden(): void {
  const shown = overview.value;
  const isPublic = shown !== null && (shown.visibility ?? "public") === "public";
  if (isPublic || isLocal.value || !route.value.reportCode) return;
  overview.forget();
  fight.forget();
  openReportList();
}

/** Shows new fights of the open report, and the newest state of the open fight. */
export async function renewReport(report: SharedReport): Promise<void> {
  overview.set(report);
  const from = route.value;
  const grown = report.fights.find(({ fightId }) => fightId === from.fightId);
  if (!grown || grown.rawEndLine === fight.value?.summary.rawEndLine) return;
  const read = await readFight(grown.fightId);
  if (route.value === from) fight.set(read);
}

// --- What everybody can do with a report ---

const webAddress = (): string => {
  const { code, flavor: own } = overview.value!;
  return webApi.getWebReportUrl(code, route.value.fightId ?? undefined, own || flavor.value);
};

export const openWebView = () => openInBrowser(webAddress());
export const downloadRawLog = () => openInBrowser(webApi.getRawLogDownloadUrl(overview.value!.code));

export const shareLink = () => copyAloud(webAddress(), `Copied Cloud Web link: ${webAddress()}`);

// --- The lines of the log ---

export interface EventFilter {
  eventType: string;
  actor: string;
  q: string;
  /** Whether all lines of the log are searched, not only those of the fight. */
  isWhole: boolean;
  offset: number;
}

export const eventsOfPage = 150;

export function readEvents({ eventType, actor, q, isWhole, offset }: EventFilter): Promise<EventPage> {
  const range = isWhole ? undefined : fight.value?.summary;
  const limit = eventsOfPage;
  if (preview.value) {
    const { sourcePath } = preview.value;
    const lines = { startLine: range?.rawStartLine, endLine: range?.rawEndLine };
    return desktopApi.queryLocalCombatLogEvents(sourcePath, {
      ...lines,
      eventType,
      actor,
      q,
      offset,
      limit,
    });
  }
  const code = route.value.reportCode!;
  return webApi.getLogRawEvents({ code, fightId: range?.fightId, eventType, actor, q, offset, limit });
}
