import { computed, effect, untracked } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import { setServer } from "../bridge/http";
import type { DeepLinkInstall, WowClient } from "../bridge/records";
import * as account from "./account";
import { updateInBackground } from "./addons/background";
import * as browse from "./addons/browse";
import { scanFolderHealth } from "./addons/doctor";
import * as installed from "./addons/installed";
import { install, showProgress } from "./addons/installing";
import { scanSavedVariablesList } from "./backups/saved-variables";
import * as backups from "./backups/stored";
import * as clients from "./clients";
import { startClock } from "./clock";
import { showCodexUpload, syncQuietly, updateCompanions } from "./companion";
import { config, reloadConfig } from "./config";
import { announceReadyCrafts, loadCooldowns } from "./cooldowns";
import * as curseforge from "./curseforge";
import { isUnfinished, reports } from "./logs/book";
import { machine } from "./machine";
import { checkUpload, loadMarket, showUpload } from "./market/prices";
import * as overlays from "./overlays";
import { goTo, page } from "./page";
import { readApiKeyStatus, saveTexts, saveTextsBeforeUnload } from "./settings";
import { showError, showToast } from "./toast";
import { keepUnchanged } from "./unchanged";
import * as updates from "./updates";
import { doAllBeforeUnload } from "./work";

const halfMinute = 30_000;
const fiveMinutes = 300_000;
const oneHour = 3_600_000;
const betweenFocusesMs = 3000;
const beforeFirstSyncMs = 1800;

/** Loads the clients and everything else that the first list needs. */
async function load(): Promise<void> {
  // This comes before the search, so that no disk answers unnoticed between both.
  const silent = desktopApi.silentDisks([]);
  try {
    const [found, version] = await Promise.all([desktopApi.discoverWowClients(), desktopApi.getAppVersion()]);
    await reloadConfig(); // if a client was moved, the settings now have its new path
    updates.appVersion.value = version;
    clients.open(found);
    clients.waitForDisks(await silent).catch(showError);
  } catch (problem) {
    showError(problem);
    clients.show([]);
  }
  // There is no waiting here, so that the core reads the list while the page is being drawn.
  followChanges();
}

/** Sends the last fights of a raid, if an upload has failed or was cut off. */
async function sendRestOfRaid(): Promise<void> {
  if (reports.value.some(isUnfinished)) await (await import("./logs/live")).sendRest();
}

/** Loads what is not needed at once. */
function loadTheRest(): void {
  if (reports.value.some(isUnfinished))
    void import("./logs/upload").then(({ tellOfCutOff }) => tellOfCutOff());
  desktopApi.getMachineInfo().then(
    (info) => (machine.value = info),
    () => {},
  );
  readApiKeyStatus().catch(() => {});
  void curseforge.checkKey();
  void account.readStatus(true);
}

let firstSync: ReturnType<typeof setTimeout> | undefined;

/** Loads the data of a client after it was selected. */
function openClient(client: WowClient): void {
  void installed.visit(client);
  void scanFolderHealth(client);
  void backups.loadLocal(client);
  void scanSavedVariablesList(client);
  clearTimeout(firstSync);
  firstSync = setTimeout(() => {
    void syncQuietly(client);
    void loadMarket(client);
  }, beforeFirstSyncMs);
}

/**
 * Calls `react` now and whenever the value really changes. If a list is made again with the same content, that is no
 * change.
 */
function onChange<Value>(value: () => Value, react: (value: Value, before?: Value) => void): void {
  let before: Value | undefined;
  const current = computed(() => keepUnchanged(before, value()));
  effect(() => {
    const now = current.value;
    untracked(() => react(now, before));
    before = now;
  });
}

const waitingLinks: DeepLinkInstall[] = [];

async function installLink(link: DeepLinkInstall): Promise<void> {
  const client = clients.selected.value;
  if (!client) {
    waitingLinks.push(link);
    return;
  }
  const { addonId: externalId, fileId } = link;
  const wanted = {
    provider: "curse_forge" as const,
    externalId,
    fileId,
    name: "",
    key: `curse_forge:${externalId}`,
  };
  await install(wanted, client, ` in ${client.name}`, "Installing addon from CurseForge link...");
}

function followChanges(): void {
  onChange(
    () => clients.selectedId.value,
    () => {
      const client = clients.selected.value;
      overlays.closeOfClient();
      if (!client) return;
      openClient(client);
      waitingLinks.splice(0).forEach(installLink);
    },
  );
  onChange(
    () => account.status.value?.user?.id,
    (user) => {
      void backups.loadCloudBackups();
      void account.checkProfileAccess();
      void sendRestOfRaid();
      // Data that could not be sent without a sign-in are sent now.
      for (const client of user ? clients.list.value : []) {
        void checkUpload(client);
        void syncQuietly(client);
      }
    },
  );
  onChange(
    () => config.value?.marketServerUrl ?? null,
    (address) => {
      setServer(address);
      if (!account.status.isKnown.value) return;
      account.status.forget(); // each server has its own sessions
      void account.readStatus(true);
    },
  );
  onChange(
    () => curseforge.returns.value,
    (times) => {
      if (times === 0) return;
      if (clients.selected.value) void installed.refresh(clients.selected.value, true);
      if (page.value === "search") browse.searchSoon();
    },
  );
  onChange(
    () => clients.list.value,
    (list, before = []) =>
      list
        .filter(({ id }) => !before.some((other) => other.id === id))
        .forEach((client) => void loadCooldowns(client)),
  );
  // The companion is updated after the first list of add-ons was shown, because nobody is waiting for it.
  onChange(
    () => (installed.isRead.value ? clients.list.value : []),
    (list) => void updateCompanions(list, updates.appVersion.value),
  );
  onChange(
    () => page.value,
    (id) => {
      void saveTexts();
      if (id === "installed" && clients.selected.value) installed.putInOrder(clients.selected.value);
      if (id === "settings") void curseforge.checkKey(); // it says whether CurseForge can be reached
    },
  );
  onChange(
    () => page.value === "search" && browse.question.value,
    (wanted) => wanted && browse.searchSoon(),
  );
}

function listenToCore(): void {
  desktopApi.onAddonProgress(showProgress);
  desktopApi.onTrayCheckUpdates(() => {
    goTo("installed");
    void installed.checkForUpdates();
  });
  desktopApi.onBackgroundUpdateTick((gameRuns) =>
    updateInBackground(
      async () => gameRuns,
      (count, client) => `Updated ${count} in the background for ${client}`,
    ),
  );
  for (const onTrouble of [desktopApi.onFileKept, desktopApi.onNotDone])
    onTrouble((sentence) => showToast(sentence, true));
  desktopApi.onCodexUploaded(showCodexUpload);
  desktopApi.onMarketAutoUploaded(showUpload);
  desktopApi.onBackupsSent(() => clients.selected.value && backups.loadLocalBackups(clients.selected.value));
  desktopApi.subscribeTallowickAuth((status) =>
    status.loggedIn ? account.signedIn(status) : account.signedOut(status),
  );
  desktopApi.subscribeDeeplinks(installLink);
}

let lastFocus = -Infinity;

/** When players return to the window, the game may have written new data, or there may be another game. */
function lookAgain(): void {
  if (performance.now() - lastFocus < betweenFocusesMs) return;
  lastFocus = performance.now();
  if (clients.isKnown.value) void clients.searchAgain();
  const client = clients.selected.value;
  if (!client) return;
  void loadMarket(client);
  void loadCooldowns(client);
  void checkUpload(client);
  void syncQuietly(client);
}

function startTimers(): void {
  // Players who do not open the window for days still want to know when a cooldown has ended.
  const rescan = () => {
    clients.list.value.forEach((client) => void loadCooldowns(client));
    void loadMarket();
    void updateInBackground(
      desktopApi.isWowRunning,
      (count, client) => `Automatically updated ${count} for ${client}`,
    );
  };
  setInterval(rescan, fiveMinutes);
  setInterval(() => void sendRestOfRaid(), halfMinute);
  setInterval(() => updates.checkByItself({ announce: true }), oneHour);
  startClock();
  announceReadyCrafts();
  addEventListener("focus", lookAgain);
  addEventListener("beforeunload", saveTextsBeforeUnload);
  addEventListener("beforeunload", doAllBeforeUnload);
}

/** Starts the interface. This happens once for each page. */
export async function start(): Promise<void> {
  // This must be the first call, because the core answers in order.
  const loaded = load();
  listenToCore();
  startTimers();
  await loaded;
  loadTheRest();
  await updates.checkByItself({ announce: false });
}
