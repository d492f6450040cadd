import { signal, type Signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { AddonProgress, InstalledAddon, Provider, WowClient } from "../../bridge/records";
import { kindOf } from "../../bridge/shell";
import { countLabel, sentences, withVersion } from "../../format";
import { snapshotBefore } from "../backups/stored";
import { selected, selectedId } from "../clients";
import { keyed } from "../keyed";
import { askFirst } from "../question";
import {
  attempt,
  friendlyError,
  showError,
  showInfo,
  showToast,
  telling,
  type Tell,
  type ToastLink,
} from "../toast";
import { during, runWithConcurrency, uninterrupted } from "../work";
import { change, isAddonInstalled, isPending, open, refresh, rows, settledRows } from "./installed";
import { addonKey, identity, isOfCatalogue, isSame, withFactsOf } from "./rows";

// The same add-on may be installed in two clients, so what runs is kept by client and key. It shows wherever the add-on
// does: in its row, on its card and in its drawer, which also has a key for each file.
const running = keyed(false);
const downloads = keyed<AddonProgress | null>(null);
const placesOf = new Map<string, string[]>();

/** An install, update, rollback or removal runs for this add-on or file in the selected client. */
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
  /** Null is the latest file. */
  fileId: string | null;
  /** The player chose this file among others, and with it the channel of further updates. */
  isChoice?: boolean;
  /** The player may be away: no browser opens. */
  isUnasked?: boolean;
  key: string;
}

export const latestOf = (addon: { provider: Provider; externalId: string; name: string }): WantedAddon => ({
  provider: addon.provider,
  externalId: addon.externalId,
  name: addon.name,
  fileId: null,
  key: addonKey(addon),
});

async function whileBusy<Result>(
  client: WowClient,
  addon: string,
  work: () => Promise<Result>,
  key = addon,
): Promise<Result> {
  const places = [addon, key].map((name) => `${client.id} ${name}`);
  placesOf.set(key, places);
  places.forEach((place) => (running(place).value = true));
  try {
    return await uninterrupted(work);
  } finally {
    places.forEach((place) => (running(place).value = false));
    places.forEach((place) => (downloads(place).value = null));
  }
}

/** What turned out to be there for other games only, once it was downloaded. The next search knows it by itself. */
export const foreign = signal<ReadonlySet<string>>(new Set());

async function installInto(client: WowClient, wanted: WantedAddon): Promise<InstalledAddon> {
  const { provider, externalId, fileId, key, isChoice, isUnasked } = wanted;
  const work = () =>
    desktopApi.installAddon(client, {
      provider,
      externalId,
      fileId,
      progressKey: key,
      isChoice,
      isUnasked,
    });
  const addon = await whileBusy(client, addonKey(wanted), work, key).catch((problem: unknown) => {
    if (kindOf(problem) === "missing")
      foreign.value = new Set([...foreign.value, `${client.id} ${addonKey(wanted)}`]);
    throw problem;
  });
  change(client, (known) => withInstalled(known, wanted, addon));
  return addon;
}

export function withInstalled(
  known: InstalledAddon[],
  wanted: WantedAddon,
  addon: InstalledAddon,
): InstalledAddon[] {
  const before = known.find(
    (other) => other.id === wanted.key || isSame(other, wanted.provider, wanted.externalId),
  );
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

interface Failure {
  addon: WantedAddon;
  problem: unknown;
}

/** Installs a list, eight at a time. One that fails stops nothing; all failures come back. */
export async function installAll(
  client: WowClient,
  wanted: WantedAddon[],
  onEach: (done: number, addon: WantedAddon, failed: boolean) => void = () => {},
): Promise<Failure[]> {
  const failures: Failure[] = [];
  let done = 0;
  await uninterrupted(() =>
    runWithConcurrency(wanted, 8, async (addon) => {
      const failure = await installInto(client, addon).then(
        () => null,
        (problem: unknown) => ({ addon, problem }),
      );
      if (failure) failures.push(failure);
      onEach(++done, addon, failure !== null);
    }),
  );
  return failures;
}

/** The same, counting up: "Cloning addons… 3/8 done (Questie installed)". */
const installCounting = (client: WowClient, wanted: WantedAddon[], tell: Tell, doing: string, done: string) =>
  installAll(client, wanted, (count, { name }, failed) =>
    tell(`${doing} addons… ${count}/${wanted.length} done (${name} ${failed ? "failed" : done})`),
  );

/**
 * Tells what a run achieved ("Updated 3 addons"). Only successes are counted, and a failure stays on the screen, also
 * that of the snapshot before it.
 */
function reportRun(
  verb: string,
  total: number,
  failures: Failure[],
  unsaved: string,
  where = "",
  link: ToastLink | null = null,
): void {
  const done = countLabel(total - failures.length, "addon");
  const success = total > failures.length ? `${verb} ${done}${where}` : "";
  const [first] = failures;
  if (!first) return unsaved ? showToast(sentences(success, unsaved), true) : showInfo(success, link);
  const { name } = first.addon;
  const who =
    failures.length > 1
      ? `${countLabel(failures.length, "addon")} failed, among them ${name}`
      : `${name} failed`;
  const news = sentences(success, `${who}: ${friendlyError(first.problem)}`, unsaved);
  if (link) showInfo(news, link);
  else showToast(news, true);
}

// --- Updates ---

export const updatingAll = signal(false);

/** What it takes to bring the add-ons to their latest versions; one that no catalogue knows cannot be updated. */
export const updatesOf = (outdated: InstalledAddon[]): WantedAddon[] =>
  outdated
    .filter(isPending)
    .flatMap(({ provider, externalId, name, latestFileId, id }) =>
      externalId === null ? [] : [{ provider, externalId, name, fileId: latestFileId, key: id }],
    );

/** A check that runs may find more updates, or that the player has just pinned one, so its end is waited for. */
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
        const failures = await installCounting(client, wanted, tell, "Updating", "updated");
        reportRun("Updated", wanted.length, failures, unsaved);
      }),
    );
    await refresh(client, true);
  };
  await during(updatingAll, true, () => uninterrupted(run));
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
    await whileBusy(client, identity(addon), () => desktopApi.rollbackAddon(client, provider, externalId));
    showInfo(`Restored previous version of ${name} and pinned it`);
  }, name);
  await refresh(client, true);
}

export async function uninstall(addon: InstalledAddon): Promise<void> {
  const client = selected.value;
  if (!client) return;
  const place = rows.value.findIndex(({ id }) => id === addon.id);
  await attempt(async () => {
    await whileBusy(client, identity(addon), () =>
      desktopApi.uninstallAddon(client, addon.provider, addon.externalId, addon.folders),
    );
    change(client, (known) => known.filter(({ id }) => id !== addon.id));
    const undo = () => void undoUninstall(client, addon, place);
    showInfo(`Removed ${addon.name}`, { label: "Undo", open: undo });
  }, addon.name);
  await refresh(client, false);
}

/** The row comes back to its place. */
async function undoUninstall(client: WowClient, addon: InstalledAddon, place: number): Promise<void> {
  await attempt(async () => {
    await whileBusy(client, identity(addon), () =>
      desktopApi.undoUninstall(client, addon.provider, addon.externalId, addon.folders),
    );
    change(client, (known) => [...known.slice(0, place), addon, ...known.slice(place)]);
    showInfo(`${addon.name} is back`);
  }, addon.name);
  await refresh(client, true);
}

/** What no catalogue has, or has no more, cannot be fetched again. */
export function askToUninstall(addon: InstalledAddon): void {
  if (isOfCatalogue(addon) && !addon.notice) return void uninstall(addon);
  const { folders } = addon;
  const all = folders.length > 1 ? `the folders ${folders.join(", ")} are` : `the folder ${folders[0]} is`;
  askFirst({
    title: `Uninstall ${addon.name}?`,
    text: `No catalogue has this addon: once ${all} deleted, only "Undo" right afterwards brings it back.`,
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
  /** "Cloning" and "Cloned". */
  doing: string;
  done: string;
  /** " from My Pack" */
  where?: string;
}

/**
 * Brings a list of add-ons into a client. For a clean install the others leave, but only once the new ones are there:
 * without a connection nothing would be left.
 */
export async function installSetup(
  client: WowClient,
  wanted: WantedAddon[],
  isClean: boolean,
  words: SetupWords,
): Promise<void> {
  const run = async (tell: Tell) => {
    tell(words.start);
    const unsaved = isClean ? await snapshotBefore(client, words.snapshot) : "";
    const failures = await installCounting(client, wanted, tell, words.doing, "installed");
    // What there is for other games only will never be installed. It may be here from another catalogue.
    const isSettled = ({ addon, problem }: Failure) =>
      kindOf(problem) === "missing" && !isAddonInstalled(addon, client);
    const isWhole = failures.length < wanted.length && failures.every(isSettled);
    let others: InstalledAddon[] = [];
    if (isClean && isWhole) {
      tell("Removing the other addons…");
      const kept = wanted.map(({ provider, externalId, name }) => ({ provider, externalId, name }));
      others = await uninterrupted(() => desktopApi.removeOtherAddons(client, kept));
    }
    const stays = isClean && !isWhole ? "The other addons stay until all of these are installed" : "";
    const undo = { label: "Bring Back the Others", open: () => void bringBack(client, others) };
    const link = others.length > 0 ? undo : null;
    reportRun(words.done, wanted.length, failures, sentences(stays, unsaved), words.where, link);
  };
  try {
    await telling(run);
  } finally {
    await open(client);
  }
}

/** The last one first, since they may have had folders in common. */
async function bringBack(client: WowClient, removed: InstalledAddon[]): Promise<void> {
  await attempt(() =>
    uninterrupted(async () => {
      for (const { provider, externalId, folders } of [...removed].reverse())
        await desktopApi.undoUninstall(client, provider, externalId, folders);
      showInfo(`Brought back ${countLabel(removed.length, "addon")}`);
    }),
  );
  await open(client);
}
