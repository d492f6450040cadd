import { signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { GithubAppUpdate, UpdaterProgress } from "../bridge/records";
import { invoke, listen } from "../bridge/shell";
import { openInBrowser } from "./machine";
import { askFirst } from "./question";
import { attempt, friendlyError, showInfo, showToast } from "./toast";
import { during, hasUnsaved, idle, isLeftAlone, mustNotBeInterrupted } from "./work";

export type AppUpdateOffer = {
  version: string;
  /** Why it cannot be installed, as a sentence. */
  obstacle?: string;
  /** It was applied before, and the program or the interface went back to the old one. */
  failed?: boolean;
} & ({ kind: "binary_ota" | "ota_ui" } | { kind: "fallback"; fallback: GithubAppUpdate });

export const appVersion = signal("");
/** The offer in the banner. */
export const offer = signal<AppUpdateOffer | null>(null);
/** The user asked for updates, and the sources are slow to answer. */
export const checking = signal(false);
export const updating = signal(false);
export const percent = signal<number | null>(null);

/** An update that nobody asked for is on its way. */
let isApplying = false;
let announced = "";

const appliedKey = "tw:appliedUpdate";

/** The player would lose nothing and notice nothing. A restart may cover the game and take its keyboard. */
async function mayBeginAnew(): Promise<boolean> {
  if (mustNotBeInterrupted.value || hasUnsaved() || !isLeftAlone()) return false;
  return !(await desktopApi.isWowRunning().catch(() => true));
}

/** A version that did not stay after it was applied must not be applied again and again by itself. */
const wasApplied = ({ kind, version }: AppUpdateOffer): boolean =>
  localStorage.getItem(appliedKey) === `${kind}:${version}`;
const rememberApplied = ({ kind, version }: AppUpdateOffer): void =>
  localStorage.setItem(appliedKey, `${kind}:${version}`);

/** The sources of updates, the best first. */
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

/** Never fails: a source that cannot be asked offers nothing, and tells why. */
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

/** Turns the events of a download into whole percentages. 100 means finished. */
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

/** Brings the update. The next start has it, too, so the window can wait for who is in the midst of something. */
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

/** Returns false if the player has come back meanwhile: the update waits for the next start. */
async function installUnseen(update: AppUpdateOffer): Promise<boolean> {
  await bring(update, () => {});
  if (!(await mayBeginAnew())) return false;
  await beginAnew(update);
  return true;
}

/** Applies what a timer found. What would disturb the player or was tried before is only offered. */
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

/** What is not saved is looked for when the window would go: the download takes a while, and players go on writing. */
async function beginAnewForUser(update: AppUpdateOffer): Promise<void> {
  if (!hasUnsaved()) return beginAnew(update);
  askFirst({
    title: "Update now?",
    text: "Something is not saved yet, such as what you have chosen in an open window. The update may lose it. Without a restart it waits for the next start.",
    answer: "Update",
    run: () => idle().then(() => beginAnew(update)), // the player may have begun something else before the answer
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
