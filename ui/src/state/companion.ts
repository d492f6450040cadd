import { computed, signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import {
  companionFolders,
  type CodexSyncStatus,
  type InstalledAddon,
  type WowClient,
} from "../bridge/records";
import { readStored, store } from "../bridge/storage";
import { countLabel, countsOf } from "../format";
import { userId } from "./account";
import { isRead, refresh, rows } from "./addons/installed";
import { perClient, selected, selectedId } from "./clients";
import { loadCooldowns } from "./cooldowns";
import { attempt, showInfo } from "./toast";
import { during, uninterrupted } from "./work";

const owns = (addon: InstalledAddon, folder: string): boolean =>
  addon.folders.some((name) => name.toLowerCase() === folder.toLowerCase());
const companionIn = (addons: InstalledAddon[]) =>
  addons.find((addon) => owns(addon, companionFolders[0])) ?? null;

export const companion = computed(() => companionIn(rows.value));
/** Undefined while the add-ons cannot be read, for example because their disk is not connected. */
export const isMissing = computed(() => isRead.value && !companion.value);
export const installing = signal(false);

export async function installCompanion(): Promise<void> {
  const client = selected.value;
  if (!client) return;
  const install = async () => {
    await desktopApi.installCompanionAddon(client);
    showInfo(
      `Installed Tallowick Companion suite in ${client.name} ` +
        "(Codex Collector, Leveling Guide HUD & Cooldowns). Type /reload or /tc in-game.",
    );
  };
  await attempt(() => during(installing, true, install));
  await Promise.all([refresh(client, false), loadCooldowns(client)]);
}

/** A module runs in the game if its folder exists. */
export const hasModule = (folder: string): boolean => rows.value.some((addon) => owns(addon, folder));

// --- What the companion saw, on its way to the server ---

export const syncStatus = perClient<CodexSyncStatus | null>(null);
export const waiting = computed(() => {
  const {
    pendingItems = 0,
    pendingQuests = 0,
    pendingNpcs = 0,
    pendingObjects = 0,
    pendingSpells = 0,
  } = syncStatus.value ?? {};
  return pendingItems + pendingQuests + pendingNpcs + pendingObjects + pendingSpells;
});
export const syncing = syncStatus.loading;

/** What was just uploaded: "2 items and 1 quest". */
const uploadedOf = (status: CodexSyncStatus): string =>
  countsOf(
    [status.uploadedItems, "item"],
    [status.uploadedQuests, "quest"],
    [status.uploadedNpcs, "NPC"],
    [status.uploadedObjects, "object"],
    [status.uploadedSpells, "spell"],
    [status.uploadedDropSamples, "drop sample"],
  );

const toldKey = "tallowick.public-armory.told";
const player = (): string => String(userId.value ?? "");
/**
 * Many players only sign in for their backups. So they are told when the first characters are uploaded to the armory,
 * where everybody can see them.
 */
const isFirstInArmory = ({ uploadedCharacters }: CodexSyncStatus): boolean =>
  uploadedCharacters > 0 && readStored(toldKey) !== player();

export const isNews = (status: CodexSyncStatus): boolean =>
  uploadedOf(status) !== "" || isFirstInArmory(status);

/** Reads what the game has written and uploads what is new. The result is only told if the player asked for this. */
export const syncQuietly = (client: WowClient) =>
  syncStatus.of(client).ask(() => desktopApi.syncCodexFromClient(client));

/** The clients whose result the player waits for. */
const awaited = new Set<string>();

/** The player asked for this, so every result is shown. Returns nothing if it was already shown. */
export async function syncCompanion(): Promise<CodexSyncStatus | null> {
  const client = selected.value;
  if (!client) return null;
  void loadCooldowns(client);
  const answer = syncStatus.of(client);
  let isAnswered = false;
  awaited.add(client.id);
  await attempt(async () => {
    isAnswered = await syncQuietly(client);
    if (answer.problem.value) throw answer.problem.value;
  });
  awaited.delete(client.id);
  const status = answer.value;
  if (!isAnswered || !status) return null;
  tell(status);
  return status;
}

function tell(status: CodexSyncStatus): void {
  const uploaded = uploadedOf(status);
  if (uploaded) showInfo(`Uploaded ${uploaded} to the Codex.`);
  else if (!isFirstInArmory(status)) showInfo(nothingNew(status));
  tellIfPublic(status);
}

function nothingNew(status: CodexSyncStatus): string {
  if (status.requiresAuth) {
    const found = countLabel(waiting.value, "discovery", "discoveries");
    const what = waiting.value > 0 ? `the ${found} of your companion` : "what your companion discovers";
    return `Sign in with Battle.net to share ${what} in the Codex.`;
  }
  const { localItemsTracked: items, localQuestsTracked: quests, localNpcsTracked: npcs } = status;
  const known = countsOf([items, "item"], [quests, "quest"], [npcs, "NPC"]);
  return `The Codex is up to date${known && ` (${known} seen on this computer)`}.`;
}

export function tellIfPublic(status: CodexSyncStatus): void {
  if (!isFirstInArmory(status)) return;
  showInfo("Your characters with gear and guild are in the public Armory now.");
  store(toldKey, player());
}

/**
 * What was uploaded last, by a sync of any client: each also sends what waits for the others. It stays when later syncs
 * find nothing new. The time is in Unix seconds.
 */
export const lastUpload = signal<{ time: number; uploaded: string } | null>(null);

/** The core has uploaded something. The companion's page tells of it, and a message only if it is awaited. */
export function showCodexUpload(status: CodexSyncStatus): void {
  const client = selected.value;
  const isShown = client !== null && (!status.clientId || status.clientId === client.id);
  const uploaded = uploadedOf(status);
  if (uploaded) lastUpload.value = { time: Date.now() / 1000, uploaded };
  if (isShown) syncStatus.of(client).set(status);
  if (isShown && awaited.has(client.id)) tell(status);
  else tellIfPublic(status);
}

const numbersOf = (version: string): number[] => {
  const parts = version.trim().replace(/^v/i, "").split(".");
  return [0, 1, 2].map((index) => parseInt(parts[index] ?? "", 10) || 0);
};

function isNewer(version: string, than: string): boolean {
  const old = numbersOf(than);
  const difference = numbersOf(version).map((number, index) => number - old[index]!);
  return (difference.find((number) => number !== 0) ?? 0) > 0;
}

export function needsUpdate(addon: InstalledAddon, appVersion: string): boolean {
  const isComplete = companionFolders.every((folder) => owns(addon, folder));
  return !isComplete || (addon.installedVersion !== "" && isNewer(appVersion, addon.installedVersion));
}

const attempted = new Set<string>();
let latestRun = 0;

/** The companion belongs to the program. If it is installed, it is updated together with the program. */
export async function updateCompanions(clients: WowClient[], appVersion: string): Promise<void> {
  const run = ++latestRun;
  const version = appVersion.trim().replace(/^v/, "");
  for (const client of version ? clients : []) {
    if (run !== latestRun) return;
    const key = `${client.id}:${version}`;
    if (attempted.has(key)) continue;
    attempted.add(key);
    await updateCompanion(client, version).catch(() => attempted.delete(key));
  }
}

async function updateCompanion(client: WowClient, version: string): Promise<void> {
  const addon = companionIn(await desktopApi.scanInstalledAddons(client, false));
  if (!addon || !needsUpdate(addon, version)) return;
  await uninterrupted(() => desktopApi.installCompanionAddon(client));
  if (selectedId.value !== client.id) return;
  showInfo(`Auto-updated Tallowick Companion to v${version} in ${client.name}.`);
  await refresh(client, false);
}
