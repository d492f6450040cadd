import { signal, type Signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { AddonProgress, InstalledAddon, Provider, RemovedAddons, WowClient } from "../../bridge/records";
import { kindOf } from "../../bridge/shell";
import { countLabel, firstNames, sentences, withVersion } from "../../format";
import { snapshotBefore } from "../backups/stored";
import { selected, selectedId } from "../clients";
import { isClosed } from "../curseforge";
import { keyed } from "../keyed";
import { askFirst } from "../question";
import {
  attempt,
  friendlyError,
  leaveError,
  showError,
  showInfo,
  showToast,
  telling,
  type Tell,
  type ToastLink,
} from "../toast";
import { during, runWithConcurrency, uninterrupted } from "../work";
import { changeRows, isAddonInstalled, isPending, open, refresh, rows, settledRows } from "./installed";
import { addonKey, isOfCatalogue, isSame, withFactsOf } from "./rows";

// Running installations, by client and add-on, since an add-on may be installed in two clients. The progress is shown
// at all places where the add-on appears: its row, its card and its details. The details also have a key for each file.
const running = keyed(false);
const downloads = keyed<AddonProgress | null>(null);
const placesOf = new Map<string, string[]>();

/** Whether an installation, update, rollback or removal is running for this add-on or file in the selected client. */
export const busy = (key: string): Signal<boolean> => running(`${selectedId.value} ${key}`);
export const progress = (key: string): Signal<AddonProgress | null> =>
  downloads(`${selectedId.value} ${key}`);

export function showProgress(news: AddonProgress): void {
  const shown = news.stage === "done" ? null : news;
  placesOf.get(news.key)?.forEach((place) => (downloads(place).value = shown));
}

interface WantedAddon {
  provider: Provider;
  externalId: string;
  name: string;
  /** Null means the newest file. */
  fileId: string | null;
  /** Set if the player chose this file from the list of files. Its release channel is then used for later updates. */
  isChoice?: boolean;
  /** Set if the player may not be at the computer. Then no browser is opened. */
  isUnasked?: boolean;
  /**
   * The folders of the add-on to update. If they are gone or the add-on was pinned meanwhile, the update is cancelled.
   */
  foldersBefore?: string[];
  /** The key of the file is marked as well, if the file's own button shows the progress. */
  fileKey?: string;
}

export const latestOf = (addon: { provider: Provider; externalId: string; name: string }): WantedAddon => ({
  provider: addon.provider,
  externalId: addon.externalId,
  name: addon.name,
  fileId: null,
});

async function whileBusy<Result>(
  client: WowClient,
  key: string,
  work: () => Promise<Result>,
  fileKey = key,
): Promise<Result> {
  const places = [key, fileKey].map((name) => `${client.id} ${name}`);
  placesOf.set(fileKey, places);
  places.forEach((place) => (running(place).value = true));
  try {
    return await uninterrupted(work);
  } finally {
    places.forEach((place) => (running(place).value = false));
    places.forEach((place) => (downloads(place).value = null));
  }
}

/** Add-ons that turned out to be for other games after the download. The next search leaves them out by itself. */
export const foreign = signal<ReadonlySet<string>>(new Set());

async function installInto(client: WowClient, wanted: WantedAddon): Promise<InstalledAddon> {
  const { provider, externalId, fileId, isChoice, isUnasked, foldersBefore } = wanted;
  const key = addonKey(wanted);
  const progressKey = wanted.fileKey ?? key;
  const asked = { provider, externalId, fileId, progressKey, isChoice, isUnasked, foldersBefore };
  const work = () => desktopApi.installAddon(client, asked);
  const addon = await whileBusy(client, key, work, progressKey).catch((problem: unknown) => {
    if (kindOf(problem) === "missing") foreign.value = new Set([...foreign.value, `${client.id} ${key}`]);
    throw problem;
  });
  changeRows(client, (known) => withInstalled(known, wanted, addon));
  return addon;
}

export function withInstalled(
  known: InstalledAddon[],
  wanted: WantedAddon,
  addon: InstalledAddon,
): InstalledAddon[] {
  const before = known.find((other) => isSame(other, wanted.provider, wanted.externalId));
  if (!before) return [...known, { ...addon, status: "up_to_date" }];
  const status = before.pinned ? ("pinned" as const) : ("up_to_date" as const);
  const after = withFactsOf(before, { ...before, ...addon, id: before.id, status });
  return known.map((other) => (other === before ? after : other));
}

export async function install(
  wanted: WantedAddon,
  client = selected.value,
  where = "",
  news = "",
): Promise<void> {
  if (!client) return;
  const run = async (tell: Tell) => {
    if (news) tell(news);
    const { name, installedVersion } = await installInto(client, wanted);
    showInfo(`Installed ${withVersion(name, installedVersion)}${where}`);
  };
  await attempt(() => telling(run), wanted.name);
  await refresh(client, true);
}

interface Failure<About = { name: string }> {
  addon: About;
  problem: unknown;
}

/** The results for several add-ons. If the player cancelled one meanwhile, it is in neither list. */
interface Outcome<About = { name: string }> {
  done: number;
  failures: Failure<About>[];
}

/** Runs a task for each add-on of a list, a few at a time. If one fails, the others go on. */
async function forEach<About>(
  addons: readonly About[],
  limit: number,
  task: (addon: About) => Promise<unknown>,
  tell: (turn: number, addon: About, end: "done" | "failed" | "skipped") => void = () => {},
): Promise<Outcome<About>> {
  const outcome: Outcome<About> = { done: 0, failures: [] };
  let turn = 0;
  const run = async (addon: About) => {
    try {
      await task(addon);
      outcome.done++;
      tell(++turn, addon, "done");
    } catch (problem) {
      const isCalledOff = kindOf(problem) === "called_off";
      if (!isCalledOff) outcome.failures.push({ addon, problem });
      tell(++turn, addon, isCalledOff ? "skipped" : "failed");
    }
  };
  await uninterrupted(() => runWithConcurrency(addons, limit, run));
  return outcome;
}

export const installAll = (
  client: WowClient,
  wanted: WantedAddon[],
  tell?: Parameters<typeof forEach<WantedAddon>>[3],
) => forEach(wanted, 8, (addon) => installInto(client, addon), tell);

/** Installs several add-ons and shows a message that counts: "Cloning addons… 3/8 done (Questie installed)". */
const installCounting = (client: WowClient, wanted: WantedAddon[], tell: Tell, doing: string, done: string) =>
  installAll(client, wanted, (count, { name }, end) =>
    tell(`${doing} addons… ${count}/${wanted.length} done (${name} ${end === "done" ? done : end})`),
  );

/**
 * Shows the result of a run ("Updated 3 addons"). Only successes are counted. Failures stay on the screen, also a
 * failure of the snapshot that was made before.
 */
function reportRun(
  verb: string,
  { done, failures }: Outcome,
  unsaved = "",
  where = "",
  link: ToastLink | null = null,
): void {
  const success = done > 0 ? `${verb} ${countLabel(done, "addon")}${where}` : "";
  const news = sentences(success, troubleOf(failures), unsaved);
  if (link || news === success) showInfo(news, link);
  else showToast(news, true);
}

function troubleOf([first, ...others]: Failure[]): string {
  if (!first) return "";
  const { name } = first.addon;
  const who =
    others.length > 0
      ? `${countLabel(others.length + 1, "addon")} failed, among them ${name}`
      : `${name} failed`;
  return `${who}: ${friendlyError(first.problem)}`;
}

// --- Updates ---

export const updatingAll = signal(false);

/** The work for updating the add-ons. Add-ons that are in no catalogue are left out. */
export const updatesOf = (outdated: InstalledAddon[]): WantedAddon[] =>
  outdated
    .filter(isPending)
    .flatMap(({ provider, externalId, name, latestFileId, folders }) =>
      externalId === null
        ? []
        : [{ provider, externalId, name, fileId: latestFileId, foldersBefore: folders }],
    );

/**
 * A running check may find more updates, and the player may just have pinned an add-on. So the update waits until the
 * check has ended.
 */
export async function updateAll(): Promise<void> {
  const client = selected.value;
  if (!client) return;
  const isFree = (addon: WantedAddon) => !running(`${client.id} ${addonKey(addon)}`).value;
  const run = async () => {
    const wanted = updatesOf(await settledRows(client)).filter(isFree);
    if (wanted.length === 0) return;
    await attempt(() =>
      telling(async (tell) => {
        tell(`Updating 0/${wanted.length} addons in parallel…`);
        const unsaved = await snapshotBefore(client, "pre-update");
        const outcome = await installCounting(client, wanted, tell, "Updating", "updated");
        reportRun("Updated", outcome, unsaved);
      }),
    );
    await refresh(client, true);
  };
  await during(updatingAll, true, run);
}

// --- What a row offers ---

export async function togglePin(addon: InstalledAddon): Promise<void> {
  const client = selected.value;
  const { provider, externalId, name } = addon;
  if (!client || externalId === null) return;
  await attempt(async () => {
    const pinned = await desktopApi.togglePinAddon(client, provider, externalId, !addon.pinned);
    showInfo(pinned ? `Pinned ${name} (skipped during Update All)` : `Unpinned ${name}`);
  }, name);
  await refresh(client, true);
}

export async function rollback(addon: InstalledAddon): Promise<void> {
  const client = selected.value;
  const { provider, externalId, name } = addon;
  if (!client || externalId === null) return;
  await attempt(async () => {
    const folders = await whileBusy(client, addonKey(addon), () =>
      desktopApi.rollbackAddon(client, provider, externalId),
    );
    showInfo(
      folders.length > 0
        ? `Restored previous version of ${name} and pinned it`
        : `Removed ${name}, which was not installed before`,
    );
  }, name);
  await refresh(client, true);
}

/** Whether a catalogue has the add-on, so that it can be downloaded again. */
const comesBack = (addon: InstalledAddon): boolean => isOfCatalogue(addon) && !addon.notice;

/**
 * Without room for a copy there is no "Undo". An add-on that cannot be downloaded again then only goes if the player
 * agrees to that.
 */
export async function uninstall(
  addon: InstalledAddon,
  withoutCopy = comesBack(addon),
  client = selected.value,
): Promise<void> {
  if (!client) return;
  const { name, provider, externalId, folders } = addon;
  const index = rows.value.findIndex(({ id }) => id === addon.id);
  const remove = () => desktopApi.uninstallAddon(client, provider, externalId, folders, withoutCopy);
  await attempt(async () => {
    try {
      const canUndo = await whileBusy(client, addonKey(addon), remove);
      changeRows(client, (known) => known.filter(({ id }) => id !== addon.id));
      const undo = { label: "Undo", open: () => undoUninstall(client, addon, index) };
      showInfo(`Removed ${name}`, canUndo ? undo : null);
    } catch (problem) {
      if (kindOf(problem) !== "no_copy") throw problem;
      askFirst({
        title: `Uninstall ${name} for good?`,
        text: sentences(
          "The disk has no room for a copy",
          whyGone(addon),
          isClosed.value ? "" : "Nothing will bring it back.",
        ),
        answer: "Uninstall",
        run: () => uninstall(addon, true, client),
      });
    }
  }, name);
  await refresh(client, false);
}

/** Installs a removed add-on again and puts its row back to its old place. Returns whether that worked. */
async function undoUninstall(client: WowClient, addon: InstalledAddon, index: number): Promise<boolean> {
  const isBack = await attempt(async () => {
    const sharing = await whileBusy(client, addonKey(addon), () =>
      desktopApi.undoUninstall(client, addon.provider, addon.externalId, addon.folders),
    );
    changeRows(client, (known) => {
      const others = known.filter(({ id }) => id !== addon.id); // the player may have installed it again already
      return [...others.slice(0, index), addon, ...others.slice(index)];
    });
    const left = `What it shares with ${sharing.join(", ")} stays as it is now`;
    showInfo(sentences(`${addon.name} is back`, sharing.length > 0 ? left : ""));
  }, addon.name);
  void refresh(client, true);
  return isBack;
}

/** Why an add-on may not come back. Without a key, CurseForge does not tell which add-ons it has. */
function whyGone(addon: InstalledAddon): string {
  if (isOfCatalogue(addon)) return "This addon can't be downloaded again";
  return isClosed.value
    ? "Other catalogues don't have this addon, and CurseForge tells nothing without an API key"
    : "No catalogue has this addon";
}

/** An add-on that is in no catalogue cannot be downloaded again. */
export function askToUninstall(addon: InstalledAddon): void {
  if (comesBack(addon)) return void uninstall(addon);
  const { folders } = addon;
  const all = folders.length > 1 ? `the folders ${folders.join(", ")} are` : `the folder ${folders[0]} is`;
  askFirst({
    title: `Uninstall ${addon.name}?`,
    text: `${whyGone(addon)}: once ${all} deleted, only "Undo" right afterwards brings it back.`,
    answer: "Uninstall",
    run: () => uninstall(addon),
  });
}

export async function installFromZip(): Promise<void> {
  const client = selected.value;
  const zipPath = client && (await desktopApi.pickZipFile().catch(showError));
  if (!client || !zipPath) return;
  await attempt(() =>
    telling(async (tell) => {
      tell("Installing from .zip...");
      const [first = "addon", ...others] = await uninterrupted(() =>
        desktopApi.installLocalZip(client, zipPath),
      );
      showInfo(
        `Installed ${first} from .zip${others.length > 0 ? ` (+${countLabel(others.length, "other folder")})` : ""}`,
      );
    }),
  );
  await open(client);
}

// --- Whole setups ---

interface SetupWords {
  snapshot: string;
  start: string;
  /** The words for running and finished work, such as "Cloning" and "Cloned". */
  doing: string;
  done: string;
  /** The end of the message, such as " from My Pack". */
  where?: string;
}

const settingUp = signal(false);

/**
 * Installs a list of add-ons into a client. A clean install also removes all others, but only after the new ones are
 * installed: without a connection, nothing would be left. A second list has to wait, or its add-ons would be removed as
 * well.
 */
export const installSetup = (...setup: Parameters<typeof installList>): Promise<void> =>
  during(settingUp, true, () => installList(...setup));

async function installList(
  client: WowClient,
  wanted: WantedAddon[],
  isClean: boolean,
  words: SetupWords,
): Promise<void> {
  const run = async (tell: Tell) => {
    tell(words.start);
    const unsaved = isClean ? await snapshotBefore(client, words.snapshot) : "";
    const outcome = await installCounting(client, wanted, tell, words.doing, "installed");
    const { done, failures } = outcome;
    // If an add-on only exists for other games, trying again does not help. It may be installed from another catalogue
    // already.
    const isSettled = ({ addon, problem }: Failure<WantedAddon>) =>
      kindOf(problem) === "missing" && !isAddonInstalled(addon, client);
    const isWhole = done > 0 && failures.every(isSettled);
    let removed: RemovedAddons = { addons: [], problem: "" };
    if (isClean && isWhole) {
      tell("Removing the other addons…");
      const kept = wanted.map(({ provider, externalId, name }) => ({ provider, externalId, name }));
      removed = await desktopApi
        .removeOtherAddons(client, kept)
        .catch((problem: unknown) => ({ addons: [], problem: friendlyError(problem) }));
    }
    const stays = isClean && !isWhole ? "The other addons stay until all of these are installed" : "";
    const news = sentences(stays, removed.problem, unsaved);
    reportRun(words.done, outcome, news, words.where, wayBackFor(client, removed.addons));
  };
  try {
    await telling(run);
  } finally {
    await open(client);
  }
}

const wayBackFor = (client: WowClient, removed: InstalledAddon[]): ToastLink | null =>
  removed.length > 0 ? { label: "Bring Back the Others", open: () => void bringBack(client, removed) } : null;

/**
 * Restores them in reverse order, since they may have had folders in common. If one fails, the player can try it again.
 */
async function bringBack(client: WowClient, removed: InstalledAddon[]): Promise<void> {
  leaveError();
  const undo = ({ provider, externalId, folders }: InstalledAddon) =>
    desktopApi.undoUninstall(client, provider, externalId, folders);
  const outcome = await forEach([...removed].reverse(), 1, undo);
  const failed = outcome.failures.map(({ addon }) => addon).reverse();
  reportRun("Brought back", outcome);
  if (failed.length > 0) showInfo(`Not back yet: ${firstNames(failed)}`, wayBackFor(client, failed));
  await open(client);
}
