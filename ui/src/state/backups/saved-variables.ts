import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { SavedVariablesFile, WowClient } from "../../bridge/records";
import { formatBytes } from "../../format";
import { perClient, selected } from "../clients";
import { attempt, showInfo } from "../toast";
import { during } from "../work";
import { loadLocalBackups } from "./stored";

export const files = perClient<SavedVariablesFile[]>([]);
export const bloated = computed(() => files.value.filter(({ isBloated }) => isBloated));
/** The file whose reset needs a second click, and the file that is being reset. */
export const asked = signal("");
export const resetting = signal("");

export async function scanSavedVariablesList(client = selected.value): Promise<void> {
  if (client) await files.of(client).ask(() => desktopApi.scanSavedVariables(client));
}

export async function reset(
  file: SavedVariablesFile,
  client: WowClient | null = selected.value,
): Promise<void> {
  if (!client) return;
  const work = async () => {
    await desktopApi.resetSavedVariable(client, file.path, true);
    if (asked.value === file.path) asked.value = "";
    showInfo(`Backed up settings and reset ${file.addonName} (${formatBytes(file.sizeBytes)} freed)`);
  };
  await attempt(() => during(resetting, file.path, work));
  await Promise.all([scanSavedVariablesList(client), loadLocalBackups(client)]);
}
