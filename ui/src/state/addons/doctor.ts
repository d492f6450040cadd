import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { AddonHealthIssue, WowClient } from "../../bridge/records";
import { countLabel } from "../../format";
import { askAloud } from "../answer";
import { perClient, selected } from "../clients";
import * as overlays from "../overlays";
import { askFirst } from "../question";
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

const isEmpty = ({ kind }: AddonHealthIssue): boolean => kind === "empty_folder";
export const empty = computed(() => issues.value.filter(isEmpty));

async function clean(found: AddonHealthIssue[], onlyEmpty: boolean): Promise<void> {
  const client = selected.value;
  if (!client) return;
  const folders = found.map(({ folderName }) => folderName);
  await during(cleaning, true, async () => {
    await attempt(async () => {
      const removed = await uninterrupted(() => desktopApi.cleanAddonFolders(client, folders, onlyEmpty));
      showInfo(`Removed ${countLabel(removed.length, "folder")}`);
    });
    await Promise.all([scanFolderHealth(client), refresh(client, false)]);
  });
}

/** Without a question, so it takes nothing that holds anything. */
export const cleanEmpty = (): Promise<void> => clean(empty.value, true);

export function remove(issue: AddonHealthIssue): void {
  if (isEmpty(issue)) return void clean([issue], true);
  askFirst({
    title: `Delete ${issue.folderName}?`,
    text: `The folder ${issue.folderName} and all that is in it will be gone for good. Addons may play sounds or show pictures from it.`,
    answer: "Delete Folder",
    run: () => clean([issue], false),
  });
}
