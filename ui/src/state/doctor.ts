import { signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { AddonHealthIssue, WowClient } from "../bridge/records";
import { countLabel } from "../format";
import { perClient, selected } from "./clients";
import { refresh } from "./installed";
import * as overlays from "./overlays";
import { attempt, showError, showInfo } from "./toast";
import { uninterrupted } from "./work";

const found = perClient<AddonHealthIssue[]>([]);
export const issues = found.current;
export const isScanned = found.isKnown;
export const cleaning = signal(false);

/** A folder that cannot be read says nothing of its health. */
export const scanFolderHealth = (client: WowClient): Promise<void> =>
  found.read(client, desktopApi.scanAddonHealth(client));

export function openFolderDoctor(): void {
  const client = selected.value;
  if (!client) return;
  overlays.open("folderDoctor");
  void attempt(() => scanFolderHealth(client));
}

export async function clean(folders: string[]): Promise<void> {
  const client = selected.value;
  if (!client || folders.length === 0) return;
  cleaning.value = true;
  await attempt(async () => {
    const removed = await uninterrupted(() => desktopApi.cleanAddonFolders(client, folders));
    showInfo(`Removed ${countLabel(removed.length, "unused folder")}`);
  });
  await Promise.all([scanFolderHealth(client).catch(showError), refresh(client, false)]);
  cleaning.value = false;
}
