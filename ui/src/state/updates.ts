import { signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { GithubAppUpdate, UpdaterProgress } from "../bridge/records";
import { invoke, listen } from "../bridge/shell";
import { openInBrowser } from "./machine";
import { askFirst } from "./question";
import { attempt, friendlyError, showInfo, showToast } from "./toast";
import { during, hasUnsaved, idle, isLeftAlone, mustNotBeInterrupted } from "./work";

type AppUpdateOffer = {
  version: string;
  /** Why the update cannot be installed, as a message. */
  obstacle?: string;
  /** Set if this update was installed before and did not work, so that the old version returned. */
  failed?: boolean;
} & ({ kind: "binary_ota" | "ota_ui" } | { kind: "fallback"; fallback: GithubAppUpdate });

export const appVersion = signal("");
/** The update that the page offers. */
export const offer = signal<AppUpdateOffer | null>(null);
/** Set if the player asked for updates and the servers are slow to answer. */
export const checking = signal(false);
export const updating = signal(false);
export const percent = signal<number | null>(null);

/** Set while an update is being installed that the player did not ask for. */
let isApplying = false;
let announced = "";

const appliedKey = "tw:appliedUpdate";

/**
 * Whether the page can restart without disturbing the player. A restart could lose unsaved work, or cover the game and
 * take its keyboard.
 */
async function mayBeginAnew(): Promise<boolean> {
  if (mustNotBeInterrupted.value || hasUnsaved() || !isLeftAlone()) return false;
  return !(await desktopApi.isWowRunning().catch(() => true));
}

/** If a version did not work after it was installed, it must not be installed automatically again and again. */
const wasApplied = ({ kind, version }: AppUpdateOffer): boolean =>
  localStorage.getItem(appliedKey) === `${kind}:${version}`;
const rememberApplied = ({ kind, version }: AppUpdateOffer): void =>
  localStorage.setItem(appliedKey, `${kind}:${version}`);

/** The sources of updates, the best one first. */
const sources: (() => Promise<AppUpdateOffer | null>)[] = [
  async () => {
    const update = await invoke<{ version: string; obstacle?: string } | null>("plugin:updater|check");
    return update && { kind: "binary_ota", version: update.version, obstacle: update.obstacle };
  },
  async () => {
    const update = await desktopApi.checkOtaUiUpdate();
    return update && { kind: "ota_ui", version: update.version };
  },
  async () => {
    const fallback = await desktopApi.checkGithubAppUpdate();
    return fallback && { kind: "fallback", version: fallback.latestVersion, fallback };
  },
];

/** Never fails. If a source cannot be reached, it offers nothing and gives the reason. */
export async function checkAppUpdate(
  onFailure: (problem: unknown) => void = () => {},
): Promise<AppUpdateOffer | null> {
  let outOfReach: AppUpdateOffer | null = null;
  for (const source of sources) {
    const found = await source().catch((problem: unknown) => {
      onFailure(problem);
      return null;
    });
    if (found && !found.obstacle) return found;
    outOfReach ??= found;
  }
  return outOfReach;
}

/** Turns the events of a download into whole percentages. 100 means that it is complete. */
export function downloadPercent(report: (percent: number) => void): (news: UpdaterProgress) => void {
  let total = 0;
  let downloaded = 0;
  return (news) => {
    if (news.stage === "started") {
      total = news.totalBytes ?? 0;
      downloaded = 0;
      report(0);
    } else if (news.stage === "progress") {
      downloaded += news.chunkBytes;
      if (total > 0) report(Math.min(99, Math.round((downloaded / total) * 100)));
    } else {
      report(100);
    }
  };
}

async function installSigned(report: (percent: number) => void): Promise<void> {
  const unsubscribe = listen("updater-progress", downloadPercent(report));
  try {
    await invoke("plugin:updater|download_and_install");
  } finally {
    unsubscribe();
  }
}

/**
 * Downloads and installs the update. It is used from the next start on, so the window does not have to restart while
 * the player is working.
 */
async function bring(update: AppUpdateOffer, report: (percent: number) => void): Promise<void> {
  if (update.kind === "binary_ota") {
    await installSigned(report);
  } else {
    report(50);
    await desktopApi.installOtaUiUpdate();
    report(100);
  }
  await idle();
}

async function beginAnew(update: AppUpdateOffer): Promise<void> {
  rememberApplied(update);
  if (update.kind === "binary_ota") await desktopApi.restart();
  else location.reload();
}

/** Returns false if the player uses the window again by now. Then the update waits for the next start. */
async function installUnseen(update: AppUpdateOffer): Promise<boolean> {
  await bring(update, () => {});
  if (!(await mayBeginAnew())) return false;
  await beginAnew(update);
  return true;
}

/**
 * Installs an update that was found automatically. If it would disturb the player or did not work before, it is only
 * offered.
 */
async function applyByItself(update: AppUpdateOffer): Promise<void> {
  if (isApplying || updating.value || update.obstacle) return;
  const failed = wasApplied(update);
  if (failed || !(await mayBeginAnew())) {
    offer.value = { ...update, failed };
    return;
  }
  showInfo(
    update.kind === "ota_ui"
      ? `Applying Tallowick v${update.version}...`
      : `Updating Tallowick to v${update.version} and restarting...`,
  );
  isApplying = true;
  const isInstalled = await installUnseen(update).catch(() => false);
  if (!isInstalled) offer.value = update;
  isApplying = false;
}

export async function checkByItself({ announce }: { announce: boolean }): Promise<void> {
  const found = await checkAppUpdate();
  if (!found) return;
  if (found.kind !== "fallback") return applyByItself(found);
  offer.value = found;
  if (!announce || found.version === announced) return;
  announced = found.version;
  const title = `Tallowick v${found.version} available`;
  await desktopApi.sendDesktopNotification(title, "Open Tallowick to download the new release.");
}

export const checkForUser = (): Promise<boolean> =>
  attempt(() =>
    during(checking, true, async () => {
      const failures: unknown[] = [];
      const found = await checkAppUpdate((problem) => failures.push(problem));
      if (found) offer.value = found;
      else if (failures.length > 0) throw failures[0];
      else showInfo("Tallowick is up to date.");
    }),
  );

/** Unsaved work is checked right before the restart, because players go on writing during the download. */
async function beginAnewForUser(update: AppUpdateOffer): Promise<void> {
  if (!hasUnsaved()) return beginAnew(update);
  askFirst({
    title: "Update now?",
    text: "Something is not saved yet, such as what you have chosen in an open window. The update may lose it. Without a restart it waits for the next start.",
    answer: "Update",
    run: () => idle().then(() => beginAnew(update)), // the player may have started something else before answering
  });
}

export async function applyOffer(): Promise<void> {
  const update = offer.value;
  if (!update || updating.value) return;
  if (update.kind === "fallback")
    return openInBrowser(update.fallback.downloadUrl ?? update.fallback.releaseUrl);
  updating.value = true;
  percent.value = 0;
  try {
    await bring(update, (reached) => (percent.value = reached));
    await beginAnewForUser(update);
  } catch (problem) {
    showToast(`Could not install update: ${friendlyError(problem)}`, true);
  }
  updating.value = false;
  percent.value = null;
}
