import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { ArchivedLogFile, CombatLogsOverview, WowClient } from "../../bridge/records";
import { countLabel, formatFileSize } from "../../format";
import { askAloud } from "../answer";
import { perClient, selected } from "../clients";
import { draftIn } from "../drafts";
import { askFirst } from "../question";
import { attempt, showInfo } from "../toast";
import { during } from "../work";
import { preview, showReport } from "./report";
import { localCode, route } from "./route";
import { keepReports, sentReports } from "./sent";

/** The client's logs on this disk, including archived ones. */
export const logs = perClient<CombatLogsOverview | null>(null);

const chosenPath = signal("");
/** The log that is shown, uploaded or archived. If it is no longer in the list, the newest one is selected. */
export const selectedPath = computed(() => {
  const paths = (logs.value?.files ?? []).map(({ path }) => path);
  return paths.includes(chosenPath.value) ? chosenPath.value : (paths[0] ?? "");
});
export const select = (path: string) => void (chosenPath.value = path);

/** The title that the player wrote for the next report. */
export const reportTitle = draftIn("report", { title: "" });
export const archiving = signal(false);
export const showsArchives = signal(false);

export async function rescan(client = selected.value): Promise<void> {
  if (client) await logs.of(client).ask(() => desktopApi.inspectLocalCombatLogs(client));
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
export function reportsOf(client: WowClient, path: string): readonly string[] {
  const archive = logs.of(client).value?.archives.find((archive) => archive.path === path);
  const sent = sentReports(path).map(({ code }) => code);
  return sent.length === 0 && archive?.reportCode ? [archive.reportCode] : sent;
}

/**
 * Archiving a log may delete the original file. So live mode sends the rest of it first. Returns whether the report
 * then has everything.
 */
let hasTakenAll = async (_path: string): Promise<boolean> => true;
export const beforePacking = (task: typeof hasTakenAll) => void (hasTakenAll = task);
export const mayPackAway = (path: string) => hasTakenAll(path);

export async function archiveLog(): Promise<void> {
  const client = selected.value;
  const path = selectedPath.value;
  if (!client || !path) return;
  await during(archiving, true, async () => {
    await attempt(async () => {
      const mayGo = await mayPackAway(path);
      const pack = async () => {
        const archive = await desktopApi.archiveLocalCombatLog(client, path, mayGo);
        keepReports(archive.path, sentReports(path));
        return archive;
      };
      const { fileName, sizeBytes } = await pack().finally(() => rescan(client));
      const isKept = logs.of(client).value?.files.some((file) => file.path === path);
      if (!isKept) keepReports(path); // the game may start a new log with the same name
      const reason = mayGo ? "the game still writes to the log" : "the live report lacks the end of the log";
      const done = isKept ? `Archived a copy (${reason})` : "Archived & rotated";
      showInfo(`${done} to TallowickArchive/${fileName} (${formatFileSize(sizeBytes)})!`);
      showsArchives.value = true;
    });
  });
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
