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
import { keepReports, mayPackAway, reportsOf, reportTitle, rescan, selectedPath } from "./files";
import { closeTo, openReport, preview, readSharing, showReport } from "./report";
import { route } from "./route";

const choiceKey = "tw:logSharing";
const stored = readStoredJson(choiceKey) as Partial<Sharing> | null;
export const visibility = signal<Visibility>(stored?.visibility ?? "public");
export const guilds = answer<GuildEntry[]>([]);
const chosenGuild = signal<number | null>(stored?.guildId ?? null);
/** What the player has chosen for uploads. Who wants them private wants that after a restart, too. */
export const choice = computed<Sharing>(() => ({
  visibility: visibility.value,
  guildId: chosenGuild.value,
}));
effect(() => void store(choiceKey, JSON.stringify(choice.value)));
export const guildId = computed(
  () => guilds.value.find(({ id }) => id === chosenGuild.value)?.id ?? guilds.value[0]?.id ?? null,
);
export const chooseGuild = (id: number) => void (chosenGuild.value = id);

/** After an upload the log is packed away, too. */
export const archivesAfterUpload = signal(true);
export const uploading = signal(false);

export async function loadGuilds(): Promise<void> {
  if (loggedIn.value) await guilds.ask(() => webApi.listMyGuilds<GuildEntry>());
  else guilds.forget();
}

/** Who may see the next upload. Somebody who has just signed in may have chosen a guild before any was known. */
export async function wishedSharing(): Promise<Sharing> {
  if (visibility.value === "guild" && !guildId.value) await loadGuilds();
  return { visibility: visibility.value, guildId: visibility.value === "guild" ? guildId.value : null };
}

/** Who may see a log of which there are reports already: never more people than may see each of them. */
export async function sharingAfter(codes: readonly string[]): Promise<Sharing> {
  let sharing = await wishedSharing();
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
  const before = wishes.firstByte ? reportsOf(client, path) : []; // they have what comes before in the log
  keepReports(path, result.rotatedActiveLog ? [] : [...new Set([...before, result.code])]);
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

/** Leads from any page to our own logs. */
export function openLogs(): void {
  mode.value = "native";
  goTo("parses");
}

/** If publishing has packed the log away, its preview goes on with the archive. */
function goOnWithArchive(path: string, { code, archivedLocalPath, rotatedActiveLog }: LogUploadResult): void {
  const read = preview.value;
  if (read?.sourcePath !== path) return;
  const isPackedAway = rotatedActiveLog && archivedLocalPath;
  preview.set({ ...read, code, sourcePath: isPackedAway ? archivedLocalPath : path });
}

/** Publishes the log that is read, for its own client. One that was published already has a report. */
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
    // The list of logs is renewed before the report opens. Later it would move the buttons of a player who comes back.
    const wishes = { ...sharing, title: title.trim() || null, archiveAfterUpload };
    const result = await send(client, path, wishes).finally(() => rescan(client));
    const { code, overview } = result;
    // The server may have known the log already, and have shown it to more people than may see it now.
    const isOpen = isWider(overview.visibility ?? "public", sharing.visibility);
    const report = isOpen ? { ...overview, ...(await closeTo(code, sharing)) } : overview;
    // A player who has opened something else meanwhile stays there.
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
