import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import { gameOf } from "../../bridge/flavors";
import type { CombatLogPreview, EventPage, FightDetail, Game, WowClient } from "../../bridge/records";
import { fightOf, isWider, type SharedReport, type Sharing } from "../../bridge/reports";
import { webApi } from "../../bridge/web";
import { status } from "../account";
import { answer } from "../answer";
import { copyAloud } from "../clipboard";
import { openInBrowser } from "../machine";
import { askFirst } from "../question";
import { attempt, friendlyError, showInfo } from "../toast";
import { isEvening, isUnfinished, note, noteDeletion, reportOf } from "./book";
import { flavor, go, localCode, openReportList, route } from "./route";
import { readReport } from "./sharing";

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

export async function openReport(code: string, fightId: number | null = null): Promise<void> {
  preview.forget();
  overview.forget();
  fight.forget();
  go({ reportCode: code, fightId });
  await overview.ask(() => webApi.getLogReportOverview<SharedReport>(code));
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

// --- What can be done with a report ---

/** The player's last decision about a report: who can see it. Null means that it was deleted. */
export const decision = signal<{ code: string; sharing: Sharing | null } | null>(null);

/**
 * Sends a decision to the server. It is also stored here, so that a running upload does not undo it. If the request
 * fails, the decision is cleared.
 */
async function decide<Result>(
  code: string,
  sharing: Sharing | null,
  act: () => Promise<Result>,
): Promise<Result> {
  decision.value = { code, sharing };
  try {
    const result = await act();
    decision.value = { code, sharing };
    return result;
  } catch (failure) {
    decision.value = null;
    throw failure;
  }
}

/** Tells the server who can see a report. The answer says who can see it now. */
async function changeSharing(code: string, { visibility, guildId }: Sharing): Promise<SharedReport> {
  const change = { code, visibility, guildId: guildId ?? undefined };
  const changed = await webApi.updateLogReportVisibility<SharedReport>(change);
  const { visibility: now, guildId: id, guildName } = changed;
  if (overview.value?.code === code)
    overview.set({ ...overview.value, visibility: now, guildId: id, guildName });
  return changed;
}

/** If an upload has shown a report to more people than the player chose, restricts it again. */
export async function closeTo(code: string, sharing: Sharing): Promise<SharedReport> {
  const told = `Report ${code} may still be seen by more people than you chose`;
  const changed = await changeSharing(code, sharing).catch((failure) => {
    throw `${told}: ${friendlyError(failure)}`;
  });
  if (isWider(changed.visibility ?? "public", sharing.visibility)) throw `${told}.`;
  return changed;
}

export const setSharing = (sharing: Sharing) =>
  attempt(async () => {
    const { code, visibility: before = "public" } = overview.value!;
    const { visibility, guildName } = await decide(code, sharing, () => changeSharing(code, sharing));
    const known = reportOf(code);
    if (known && isEvening(known)) {
      const decided = { ...known, owed: null }; // this replaces an earlier choice
      // A running upload still tells the server the old one, and the program may end with it.
      const isUndone = isUnfinished(decided) && isWider(before, sharing.visibility);
      note(isUndone ? { ...decided, owed: sharing } : decided);
    }
    showInfo(`Updated report visibility to ${visibility}${guildName ? ` (<${guildName}>)` : ""}.`);
  });

export async function removeReport(code: string): Promise<void> {
  await webApi.deleteLogReport(code);
  noteDeletion(code);
  if (route.value.reportCode === code) openReportList();
}

export const deleteReport = (code: string) =>
  attempt(async () => {
    await decide(code, null, () => removeReport(code));
    showInfo(`Deleted report ${code}.`);
  });

export const askToDelete = ({ code, title }: SharedReport) =>
  askFirst({
    title: "Delete report?",
    text: `Delete "${title}" (${code}) from Tallowick Cloud? Then nobody can open it any more.`,
    answer: "Delete",
    run: () => deleteReport(code),
  });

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
