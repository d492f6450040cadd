import { signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { AddonHealthIssue, WowClient } from "../../bridge/records";
import { countLabel } from "../../format";
import { askAloud } from "../answer";
import { perClient, selected } from "../clients";
import * as overlays from "../overlays";
import { attempt, showInfo } from "../toast";
import { during, uninterrupted } from "../work";
import { refresh } from "./installed";

export const issues = perClient<AddonHealthIssue[]>([]);
export const cleaning = signal(false);

const scan = (client: WowClient) => () => desktopApi.scanAddonHealth(client);
export const scanFolderHealth = (client: WowClient) => issues.of(client).ask(scan(client));

export function openFolderDoctor(): void {
  const client = selected.value;
  if (!client) return;
  overlays.open("folderDoctor");
  void askAloud(issues.of(client), scan(client));
}

export async function clean(folders: string[]): Promise<void> {
  const client = selected.value;
  if (!client || folders.length === 0) return;
  await during(cleaning, true, async () => {
    await attempt(async () => {
      const removed = await uninterrupted(() => desktopApi.cleanAddonFolders(client, folders));
      showInfo(`Removed ${countLabel(removed.length, "unused folder")}`);
    });
    await Promise.all([scanFolderHealth(client), refresh(client, false)]);
  });
}
