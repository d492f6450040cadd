import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { LogUpload, WowClient } from "../../bridge/records";
import {
  isWider,
  type GuildEntry,
  type LogUploadResult,
  type Sharing,
  type Visibility,
} from "../../bridge/reports";
import { kindOf } from "../../bridge/shell";
import { webApi } from "../../bridge/web";
import { loggedIn, openAccountModal } from "../account";
import { answer } from "../answer";
import { selected } from "../clients";
import { goTo, page } from "../page";
import { attempt, showInfo } from "../toast";
import { mode } from "../warcraft-logs/connection";
import { during, uninterrupted } from "../work";
import { allHaveTheirPart, keepReport, reportOf, reportTitle, rescan, selectedPath } from "./files";
import { closeTo, openReport, readSharing, showReport } from "./report";
import { route } from "./route";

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

/** Who may see the next upload. Somebody who has just signed in may have chosen a guild before any was known. */
export async function wishedSharing(): Promise<Sharing> {
  if (visibility.value === "guild" && !guildId.value) await loadGuilds();
  return { visibility: visibility.value, guildId: visibility.value === "guild" ? guildId.value : null };
}

/** Who may see a log that is sent once more: its report opens to nobody else by that. */
export async function sharingFor(path: string): Promise<Sharing> {
  const wished = await wishedSharing();
  const code = reportOf(path);
  if (!code) return wished;
  const kept = await readSharing(code).catch((failure) => {
    if (kindOf(failure) === "missing") return wished;
    throw failure;
  });
  return isWider(wished.visibility, kept.visibility) ? kept : wished;
}

export async function send(client: WowClient, path: string, wishes: LogUpload): Promise<LogUploadResult> {
  const result = (await desktopApi.uploadDesktopCombatLog(client, path, wishes)) as LogUploadResult;
  keepReport(path, result.code);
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

function openElsewhere(code: string): void {
  mode.value = "native";
  goTo("parses");
  void openReport(code);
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
  const from = route.value;
  const upload = async () => {
    const sharing = await sharingFor(path);
    const title = reportTitle.value.trim() || null;
    if (archivesAfterUpload.value) await allHaveTheirPart();
    // A player who comes back from the report finds the logs as they are now, and no button that still moves.
    const wishes = { ...sharing, title, archiveAfterUpload: archivesAfterUpload.value };
    const result = await send(client, path, wishes).finally(() => rescan());
    reportTitle.value = "";
    const { code, overview } = result;
    // The server may have known the log already, and have shown it to more people than may see it now.
    const isOpen = isWider(overview.visibility ?? "public", sharing.visibility);
    const report = isOpen ? { ...overview, ...(await closeTo(code, sharing)) } : overview;
    // Whoever reads something else by now stays there.
    const isWaiting = route.value === from && page.value === "parses" && selected.value?.id === client.id;
    if (isWaiting) showReport(report);
    showInfo(
      describeUpload(result),
      isWaiting ? null : { label: "Open Report", open: () => openElsewhere(code) },
    );
  };
  await during(uploading, true, () => attempt(() => uninterrupted(upload)));
}
