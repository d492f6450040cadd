import { signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { AddonHealthIssue, WowClient } from "../bridge/records";
import { countLabel } from "../format";
import { perClient, selected } from "./clients";
import { refresh } from "./installed";
import * as overlays from "./overlays";
import { attempt, showInfo } from "./toast";
import { uninterrupted } from "./work";

const found = perClient<AddonHealthIssue[]>([]);
export const issues = found.current;
export const cleaning = signal(false);

export async function scanFolderHealth(client: WowClient): Promise<void> {
  found.keep(client, await desktopApi.scanAddonHealth(client).catch(() => []));
}

export function openFolderDoctor(): void {
  if (!selected.value) return;
  overlays.open("folderDoctor");
  void scanFolderHealth(selected.value);
}

export async function clean(folders: string[]): Promise<void> {
  const client = selected.value;
  if (!client || folders.length === 0) return;
  cleaning.value = true;
  await attempt(async () => {
    const removed = await uninterrupted(() => desktopApi.cleanAddonFolders(client, folders));
    showInfo(`Removed ${countLabel(removed.length, "unused folder")}`);
  });
  await Promise.all([scanFolderHealth(client), refresh(client, false)]);
  cleaning.value = false;
}
