import { desktopApi } from "../../bridge/desktop";
import type { InstalledAddon, WowClient } from "../../bridge/records";
import { countLabel, firstNames, sentences } from "../../format";
import { snapshotBefore } from "../backups/stored";
import { selected, selectedId } from "../clients";
import { config } from "../config";
import { showInfo } from "../toast";
import { mustNotBeInterrupted } from "../work";
import { isPending, putInOrder, refresh, rows, scanning } from "./installed";
import { installAll, updatesOf } from "./installing";
import { addonKey } from "./rows";

const versionOf = (addon: InstalledAddon): string => `${addon.id}:${addon.latestVersion ?? ""}`;

/**
 * Versions that could not be installed. A lost connection may be the reason, so the next run tries again. After each
 * further failure the pause is twice as long, because some versions will never work.
 */
const failures = new Map<string, { count: number; until: number }>();
const firstPauseMs = 240_000; // this runs every five minutes

function noteFailure(version: string): void {
  const count = failures.get(version)?.count ?? 0;
  failures.set(version, { count: count + 1, until: performance.now() + firstPauseMs * 2 ** count });
}

const isDue = (version: string): boolean => performance.now() >= (failures.get(version)?.until ?? 0);
const ignore = () => {};
let announced = "";
let isRunning = false;

function announceUpdates(client: WowClient, ready: InstalledAddon[]): void {
  const key = ready.map(versionOf).sort().join("|");
  if (key === announced) return;
  announced = key;
  const title = `Tallowick — ${ready.length} ${ready.length === 1 ? "update" : "updates"} ready`;
  void desktopApi.sendDesktopNotification(title, `${firstNames(ready)} for ${client.name}`);
}

async function installQuietly(
  client: WowClient,
  ready: InstalledAddon[],
  wording: (count: string) => string,
) {
  const unsaved = await snapshotBefore(client, "auto-update");
  const wanted = updatesOf(ready).map((addon) => ({ ...addon, isUnasked: true }));
  const outcome = await installAll(client, wanted);
  const failed = new Set(outcome.failures.map(({ addon }) => addonKey(addon)));
  ready.filter((addon) => failed.has(addonKey(addon))).forEach((addon) => noteFailure(versionOf(addon)));
  await refresh(client, true, ignore);
  if (outcome.done === 0) return;
  const text = sentences(wording(countLabel(outcome.done, "addon")), unsaved);
  showInfo(text);
  void desktopApi.sendDesktopNotification("Tallowick — Addons Updated", text);
}

/**
 * Looks for updates by itself. Installs them if the player wants that and the game is not running, or else shows one
 * message about them. It never shows an error, because the next run tries again.
 */
export async function updateInBackground(
  gameRuns: () => Promise<boolean>,
  wording: (count: string, client: string) => string,
): Promise<void> {
  const client = selected.value;
  if (!client || !config.value || isRunning || scanning.value || mustNotBeInterrupted.value) return;
  const work = async () => {
    let isRead = true; // the disk with the game may not be connected
    const silent = await refresh(client, true, () => (isRead = false));
    // While the player uses another window, rows may move, so add-ons with updates go to the top.
    if (!document.hasFocus()) putInOrder(client);
    if (!isRead || selectedId.value !== client.id || mustNotBeInterrupted.value) return;
    const ready = rows.value.filter((addon) => isPending(addon) && addon.externalId !== null);
    const isAnswered = ({ id }: InstalledAddon) => !silent.some((other) => other.id === id);
    const installable = ready.filter(
      (addon) => !addon.manualDownloadUrl && isAnswered(addon) && isDue(versionOf(addon)),
    );
    const mayInstall = config.value?.autoUpdateInBackground && installable.length > 0;
    if (mayInstall && !(await gameRuns().catch(() => true))) {
      await installQuietly(client, installable, (count) => wording(count, client.name));
    } else if (ready.length > 0) {
      announceUpdates(client, ready);
    }
  };
  isRunning = true;
  await work().catch(ignore); // the next run tries again
  isRunning = false;
}
