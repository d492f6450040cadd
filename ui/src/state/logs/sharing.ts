import { computed, effect, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { LogUpload, WowClient } from "../../bridge/records";
import {
  isWider,
  narrowed,
  type GuildEntry,
  type LogUploadResult,
  type Sharing,
  type Visibility,
} from "../../bridge/reports";
import { kindOf } from "../../bridge/shell";
import { readStoredJson, store } from "../../bridge/storage";
import { webApi } from "../../bridge/web";
import { loggedIn, openAccountModal } from "../account";
import { answer } from "../answer";
import { selected, selectedId } from "../clients";
import { goTo, page } from "../page";
import { attempt, showInfo } from "../toast";
import { mode } from "../warcraft-logs/connection";
import { during } from "../work";
import { logs, mayPackAway, reportsOf, reportTitle, rescan, selectedPath } from "./files";
import { closeTo, openReport, preview, readSharing, showReport } from "./report";
import { route } from "./route";
import { keepReports, sentReports, wholeLog } from "./sent";

const choiceKey = "tw:logSharing";
const stored = readStoredJson(choiceKey) as Partial<Sharing> | null;
export const visibility = signal<Visibility>(stored?.visibility ?? "public");
export const guilds = answer<GuildEntry[]>([]);
const chosenGuild = signal<number | null>(stored?.guildId ?? null);
/** The player's choice for uploads. It is still there after a restart. */
export const choice = computed<Sharing>(() => ({
  visibility: visibility.value,
  guildId: chosenGuild.value,
}));
effect(() => void store(choiceKey, JSON.stringify(choice.value)));
const guildFor = (chosen: number | null) =>
  guilds.value.find(({ id }) => id === chosen)?.id ?? guilds.value[0]?.id ?? null;
export const guildId = computed(() => guildFor(chosenGuild.value));
export const chooseGuild = (id: number) => void (chosenGuild.value = id);

/** Whether the log is archived after its upload. */
export const archivesAfterUpload = signal(true);
export const uploading = signal(false);

export async function loadGuilds(): Promise<void> {
  if (loggedIn.value) await guilds.ask(() => webApi.listMyGuilds<GuildEntry>());
  else guilds.forget();
}

/**
 * Who can see an upload with this choice. If the player has just signed in, the guilds may not have been known when it
 * was made.
 */
export async function sharingOfChoice({ visibility, guildId }: Sharing): Promise<Sharing> {
  if (visibility !== "guild") return { visibility, guildId: null };
  if (guilds.value.length === 0) await loadGuilds();
  return { visibility, guildId: guildFor(guildId) };
}

/** Who can see a new upload of a log that already has reports: never more people than can see each of these reports. */
export async function sharingAfter(codes: readonly string[], chosen = choice.value): Promise<Sharing> {
  let sharing = await sharingOfChoice(chosen);
  for (const code of codes) {
    const before = await readSharing(code).catch((failure) => {
      if (kindOf(failure) === "missing") return sharing;
      throw failure;
    });
    sharing = narrowed(before, sharing);
  }
  return sharing;
}

export async function send(client: WowClient, path: string, wishes: LogUpload): Promise<LogUploadResult> {
  const result = (await desktopApi.uploadLocalCombatLog(client, path, wishes)) as LogUploadResult;
  const file = logs.of(client).value?.files.find((file) => file.path === path);
  const own = { code: result.code, end: wishes.part?.end ?? file?.sizeBytes ?? wholeLog };
  // Reports of an archive stay known, and those of earlier evenings in this log. Otherwise, the game may have started
  // another log with the same name.
  const ofArchive = () => reportsOf(client, path).map((code) => ({ code, end: wholeLog }));
  const before = !file ? ofArchive() : wishes.part?.begin ? sentReports(path) : [];
  const others = before.filter(({ code }) => code !== own.code);
  keepReports(path, result.rotatedActiveLog ? [] : [...others, own]);
  return result;
}

export function describeUpload(result: LogUploadResult): string {
  const { merged, deduplicated, newFightsAdded = 0, duplicateFightsSkipped = 0 } = result;
  const fights = merged
    ? ` — merged (+${newFightsAdded} new, ${duplicateFightsSkipped} dupes skipped)`
    : deduplicated
      ? " — already uploaded (deduplicated)"
      : "";
  const archive = result.rotatedActiveLog
    ? " & rotated local log into TallowickArchive (.txt.gz)"
    : " & saved local .txt.gz archive";
  return `Cloud Report ${result.code} (${result.overview.title})${fights}${result.archivedLocalPath ? archive : ""}`;
}

/** Opens the page with our own combat logs. */
export function openLogs(): void {
  mode.value = "native";
  goTo("parses");
}

/** If the open log was archived after its upload, shows the archive from now on. */
function goOnWithArchive(path: string, { code, archivedLocalPath, rotatedActiveLog }: LogUploadResult): void {
  const read = preview.value;
  if (read?.sourcePath !== path) return;
  const isPackedAway = rotatedActiveLog && archivedLocalPath;
  preview.set({ ...read, code, sourcePath: isPackedAway ? archivedLocalPath : path });
}

/** Publishes the open log for the client that it belongs to. If it was published before, its report is updated. */
export async function publishPreview(): Promise<void> {
  const { client, code, sourcePath } = preview.value!;
  await (code ? openReport(code) : uploadLog(sourcePath, client));
}

export async function uploadLog(path = selectedPath.value, client = selected.value): Promise<void> {
  if (!client || !path) return;
  if (!loggedIn.value) {
    showInfo(
      "Sign in with Battle.net to upload combat logs to Tallowick Cloud. Local preview and local .txt.gz archiving remain available offline.",
    );
    return openAccountModal(() => void uploadLog(path, client));
  }
  const from = [route.value, selectedId.value];
  const upload = async (title: string) => {
    const sharing = await sharingAfter(reportsOf(client, path));
    const archiveAfterUpload = archivesAfterUpload.value && (await mayPackAway(path));
    // The list of logs is loaded again before the report opens. Later, it would move the buttons when the player
    // returns.
    const wishes = { ...sharing, title: title.trim() || null, archiveAfterUpload };
    const result = await send(client, path, wishes).finally(() => rescan(client));
    const { code, overview } = result;
    // If the server already had the log, more people may be able to see it than the player wants now.
    const isOpen = isWider(overview.visibility ?? "public", sharing.visibility);
    const report = isOpen ? { ...overview, ...(await closeTo(code, sharing)) } : overview;
    // If the player has opened something else meanwhile, that stays.
    const isWaiting = page.value === "parses" && route.value === from[0] && selectedId.value === from[1];
    if (isWaiting) showReport(report);
    else goOnWithArchive(path, result);
    const open = () => {
      openLogs();
      void openReport(code);
    };
    showInfo(describeUpload(result), isWaiting ? null : { label: "Open Report", open });
  };
  await during(uploading, true, () => reportTitle.send(({ title }) => attempt(() => upload(title))));
}
