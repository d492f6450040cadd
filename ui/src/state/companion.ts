import { computed, signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { InstalledAddon, WowClient } from "../bridge/records";
import { refresh, rows } from "./addons/installed";
import { selected, selectedId } from "./clients";
import { attempt, showInfo } from "./toast";
import { uninterrupted } from "./work";

const core = "tallowickcompanion";
/** Every folder of the companion add-on that runs in the game. */
const folders = [
  core,
  ..."codex guide cooldowns armory lootcouncil".split(" ").map((module) => `${core}_${module}`),
];

const owns = (addon: InstalledAddon, folder: string): boolean =>
  addon.folders.some((name) => name.toLowerCase() === folder);
const companionIn = (addons: InstalledAddon[]) => addons.find((addon) => owns(addon, core)) ?? null;

export const companion = computed(() => companionIn(rows.value));
export const installing = signal(false);

export async function installCompanion(): Promise<void> {
  const client = selected.value;
  if (!client || installing.value) return;
  installing.value = true;
  await attempt(async () => {
    await uninterrupted(() => desktopApi.installCompanionAddon(client));
    showInfo(
      `Installed Tallowick Companion suite in ${client.name} ` +
        "(Codex Collector, Leveling Guide HUD & Cooldowns). Type /reload or /tc in-game.",
    );
  });
  await refresh(client, false);
  installing.value = false;
}

const numbersOf = (version: string): number[] => {
  const parts = version.trim().replace(/^v/i, "").split(".");
  return [0, 1, 2].map((place) => parseInt(parts[place] ?? "", 10) || 0);
};

export function isNewer(version: string, than: string): boolean {
  const old = numbersOf(than);
  const difference = numbersOf(version).map((number, place) => number - old[place]!);
  return (difference.find((number) => number !== 0) ?? 0) > 0;
}

export function needsUpdate(addon: InstalledAddon, appVersion: string): boolean {
  const isComplete = folders.every((folder) => owns(addon, folder));
  return !isComplete || (addon.installedVersion !== "" && isNewer(appVersion, addon.installedVersion));
}

const attempted = new Set<string>();
let latestRun = 0;

/** The companion belongs to the program: where it is installed, it follows the program's version by itself. */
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
  const addon = companionIn(await desktopApi.scanInstalled(client, false));
  if (!addon || !needsUpdate(addon, version)) return;
  await uninterrupted(() => desktopApi.installCompanionAddon(client));
  if (selectedId.value !== client.id) return;
  showInfo(`Auto-updated Tallowick Companion to v${version} in ${client.name}.`);
  await refresh(client, false);
}
