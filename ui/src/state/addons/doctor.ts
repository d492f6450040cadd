import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { AddonHealthIssue, WowClient } from "../../bridge/records";
import { countLabel } from "../../format";
import { askAloud } from "../answer";
import { perClient, selected } from "../clients";
import * as overlays from "../overlays";
import { askFirst } from "../question";
import { attempt, showInfo } from "../toast";
import { during } from "../work";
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

/** Changes folders, then reads the lists again. The next change does not wait for that, since the disk may be slow. */
async function changeFolders(
  work: (client: WowClient) => Promise<void>,
  client = selected.value,
): Promise<boolean> {
  if (!client) return false;
  const isDone = await attempt(() => during(cleaning, true, () => work(client)));
  await Promise.all([scanFolderHealth(client), refresh(client, false)]);
  return isDone;
}

/** Removes folders without asking the player, so it must only get folders that contain nothing. */
const clean = (found: AddonHealthIssue[]): Promise<boolean> =>
  changeFolders(async (client) => {
    const folders = found.map(({ folderName }) => folderName);
    const removed = await desktopApi.cleanAddonFolders(client, folders, true);
    showInfo(`Removed ${countLabel(removed.length, "folder")}`);
  });

export const cleanEmpty = (): Promise<boolean> => clean(empty.value);

const removeFolder = (name: string): Promise<boolean> =>
  changeFolders(async (client) => {
    const canUndo = await desktopApi.uninstallAddon(client, "local", null, [name], true);
    showInfo(`Removed ${name}`, canUndo ? { label: "Undo", open: () => bringBack(client, name) } : null);
  });

const bringBack = (client: WowClient, name: string): Promise<boolean> =>
  changeFolders(async () => {
    await desktopApi.undoUninstall(client, "local", null, [name]);
    showInfo(`${name} is back`);
  }, client);

export function remove(issue: AddonHealthIssue): void {
  if (isEmpty(issue)) return void clean([issue]);
  askFirst({
    title: `Delete ${issue.folderName}?`,
    text: `The folder ${issue.folderName} and all that is in it will be deleted. Addons may play sounds or show pictures from it.`,
    answer: "Delete Folder",
    run: () => removeFolder(issue.folderName),
  });
}
