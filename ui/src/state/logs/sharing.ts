import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { WowClient } from "../../bridge/records";
import type { GuildEntry, LogUploadResult, Visibility } from "../../bridge/reports";
import { webApi } from "../../bridge/web";
import { loggedIn, openAccountModal } from "../account";
import { answer } from "../answer";
import { selected } from "../clients";
import { attempt, showError, showInfo } from "../toast";
import { during, uninterrupted } from "../work";
import { reportTitle, rescan, selectedPath } from "./files";
import { showReport } from "./report";

export const visibility = signal<Visibility>("public");
export const guilds = answer<GuildEntry[]>([]);
const chosenGuild = signal<number | null>(null);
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

export function chooseVisibility(wished: Visibility): void {
  if (wished !== "public" && !loggedIn.value) {
    return showError("Sign in with Battle.net first to upload Private or Guild logs.");
  }
  visibility.value = wished;
}

interface UploadWishes {
  archive: boolean;
  reportCode?: string | null;
  merges?: boolean;
}

/** Sends a log with what the player chose for it. */
export function send(client: WowClient, path: string, { archive, reportCode, merges }: UploadWishes) {
  const title = reportTitle.value.trim() || null;
  const guild = visibility.value === "guild" ? guildId.value : null;
  return desktopApi.uploadDesktopCombatLog(client, path, {
    title,
    visibility: visibility.value,
    guildId: guild,
    archiveAfterUpload: archive,
    reportCode,
    autoMerge: merges,
  }) as Promise<LogUploadResult>;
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

export async function uploadLog(path = selectedPath.value): Promise<void> {
  const client = selected.value;
  if (!client || !path) return;
  if (!loggedIn.value) {
    showInfo(
      "Sign in with Battle.net to upload combat logs to Tallowick Cloud. Local preview and local .txt.gz archiving remain available offline.",
    );
    return openAccountModal(() => void uploadLog(path));
  }
  const upload = async () => {
    // A player who comes back from the report finds the logs as they are now, and no button that still moves.
    const result = await send(client, path, { archive: archivesAfterUpload.value }).finally(() => rescan());
    reportTitle.value = "";
    showInfo(describeUpload(result));
    if (selected.value?.id === client.id) showReport(result.overview);
  };
  await during(uploading, true, () => attempt(() => uninterrupted(upload)));
}
