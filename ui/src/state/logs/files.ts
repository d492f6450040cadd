import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { ArchivedLogFile, CombatLogsOverview, LocalLogFile, WowClient } from "../../bridge/records";
import { countLabel } from "../../format";
import { askAloud } from "../answer";
import { perClient, selected } from "../clients";
import { draftIn } from "../drafts";
import { goTo } from "../page";
import { askFirst } from "../question";
import { attempt, showInfo } from "../toast";
import { mode } from "../warcraft-logs/connection";
import { codesOf, isHidden, reportOf } from "./book";
import { preview, showReport } from "./report";
import { localCode, route } from "./route";

/** The client's logs on this disk, including archived ones. */
export const logs = perClient<CombatLogsOverview | null>(null);

const chosenPath = signal("");
/** The log that is shown, uploaded or archived. If it is no longer in the list, the newest one is selected. */
export const selectedPath = computed(() => {
  const paths = (logs.value?.files ?? []).map(({ path }) => path);
  return paths.includes(chosenPath.value) ? chosenPath.value : (paths[0] ?? "");
});
export const select = (path: string) => void (chosenPath.value = path);

/** Opens the page with our own combat logs. */
export function openLogs(): void {
  mode.value = "native";
  goTo("parses");
}

/** The title that the player wrote for the next report. */
export const reportTitle = draftIn("report", { title: "" });
export const showsArchives = signal(false);

export async function rescan(client = selected.value): Promise<void> {
  if (client) await logs.of(client).ask(() => desktopApi.inspectLocalCombatLogs(client));
}

/** The logs of the list that the game has written, the newest first. */
export const writtenLogs = (client: WowClient): LocalLogFile[] =>
  (logs.of(client).value?.files ?? []).filter((file) => file.firstLine && !isPacked(file));

/** The list may be older than the last raid, so it is read again. */
export async function findWrittenLogs(client: WowClient): Promise<LocalLogFile[]> {
  logs.of(client).set(await desktopApi.inspectLocalCombatLogs(client));
  return writtenLogs(client);
}

export type LogFile = LocalLogFile | ArchivedLogFile;

/** The game only writes plain text. A packed file in its folder was put there by somebody else. */
export const isPacked = ({ path }: LogFile): boolean => /\.gz$/i.test(path);

/** Finds a log or an archive of the client. The game may have written more since the list was read. */
export async function findLog(client: WowClient, path: string): Promise<LogFile> {
  await rescan(client);
  const { files = [], archives = [] } = logs.of(client).value ?? {};
  const log = [...files, ...archives].find((log) => log.path === path);
  if (!log) throw `Combat log file not found: ${path}`;
  return log;
}

/** Reads a log on this computer and opens it. If the player has opened something else meanwhile, that stays. */
export async function previewLog(path = selectedPath.value): Promise<void> {
  const client = selected.value;
  if (!client || !path) return;
  const from = route.value;
  const { title } = reportTitle.fields;
  const fightsLater = true; // the details of a fight are loaded when it is opened
  const worked = await askAloud(preview, async () => ({
    ...(await desktopApi.previewLocalCombatLog(client, path, title, fightsLater)),
    client,
  }));
  const read = preview.value;
  if (!worked || !read) return void rescan(); // the log may have been deleted
  if (route.value !== from || selected.value?.id !== client.id) return preview.forget();
  showReport(read.overview, localCode);
  showInfo(
    `Opened instant local preview (${countLabel(read.overview.fights.length, "pull")} parsed offline).`,
  );
}

/** The codes of a log's reports. An archived log also has one in its file name. */
export function codesOfLog(log: LogFile): string[] {
  const codes = codesOf(log);
  const named = "reportCode" in log ? log.reportCode : null;
  const report = named && reportOf(named);
  return named && !codes.includes(named) && !(report && isHidden(report)) ? [named, ...codes] : codes;
}

export const askToDelete = ({ path, fileName }: ArchivedLogFile) =>
  askFirst({
    title: "Delete combat log?",
    text: `Delete ${fileName} from this computer? It may be the only copy of the log.`,
    answer: "Delete",
    run: () =>
      attempt(async () => {
        await desktopApi.deleteLocalCombatLogFile(selected.value!, path);
        showInfo(`Deleted local archive ${fileName}.`);
        await rescan();
      }),
  });

export const enableAdvancedLogging = () =>
  attempt(async () => {
    await desktopApi.enableClientAdvancedLogging(selected.value!);
    showInfo(
      'Enabled SET advancedCombatLogging "1" in WTF/Config.wtf! Type /combatlog in-game during raids.',
    );
    await rescan();
  });
