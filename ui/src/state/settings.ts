import { signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { ApiKeyStatus, AppConfig } from "../bridge/records";
import * as installed from "./addons/installed";
import { selected } from "./clients";
import { changeConfig, config } from "./config";
import { checkKey, key } from "./curseforge";
import { attempt, showInfo } from "./toast";
import { atMost } from "./work";

const typingPauseMs = 450;
const savedShownMs = 1800;

export const saving = signal<"idle" | "saving" | "saved">("idle");
export const apiKeyStatus = signal<ApiKeyStatus | null>(null);

let fading: ReturnType<typeof setTimeout> | undefined;

export async function readApiKeyStatus(): Promise<void> {
  apiKeyStatus.value = await desktopApi.getApiKeyStatus();
}

/** What else must happen after a setting was saved. */
const followUps: Partial<Record<keyof AppConfig, () => void | Promise<void>>> = {
  preferredProvider: rescan,
  defaultChannel: rescan,
  curseforgeApiKey: async () => {
    await readApiKeyStatus();
    void tryKey();
    rescan();
  },
  wclClientId: syncWarcraftLogs,
  wclClientSecret: syncWarcraftLogs,
};

function rescan(): void {
  if (selected.value) void installed.open(selected.value);
}

async function tryKey(): Promise<void> {
  await checkKey();
  if (key.value === "accepted" && config.value?.curseforgeApiKey) showInfo("Connected to CurseForge!");
}

function syncWarcraftLogs(): void {
  const { wclClientId = null, wclClientSecret = null } = config.value ?? {};
  if (selected.value) {
    desktopApi.saveWclCredentials(wclClientId, wclClientSecret, selected.value.flavor).catch(() => {});
  }
}

/**
 * Saves settings that the player changed. The core's own check for updates is switched off, because the interface has
 * its own timers.
 */
export async function patchConfig(patch: Partial<AppConfig>): Promise<boolean> {
  clearTimeout(fading);
  saving.value = "saving";
  const isSaved = await attempt(async () => {
    await changeConfig({ ...patch, backgroundCheckMinutes: 0 });
    const next = new Set((Object.keys(patch) as (keyof AppConfig)[]).map((key) => followUps[key]));
    for (const followUp of next) await followUp?.();
  });
  saving.value = isSaved ? "saved" : "idle";
  if (isSaved) fading = setTimeout(() => (saving.value = "idle"), savedShownMs);
  return isSaved;
}

// --- Text fields: saved when the user pauses or leaves them ---

export type TextSetting = "curseforgeApiKey" | "marketServerUrl" | "wclClientId" | "wclClientSecret";

/** Texts that were typed but not saved yet. If saving fails, the text stays here, so that nothing is lost. */
const drafts = signal<Partial<Record<TextSetting, string>>>({});
let pause: ReturnType<typeof setTimeout> | undefined;

export const textOf = (key: TextSetting): string => drafts.value[key] ?? config.value?.[key] ?? "";

export function type(key: TextSetting, text: string): void {
  drafts.value = { ...drafts.value, [key]: text };
  clearTimeout(pause);
  pause = setTimeout(saveTexts, typingPauseMs);
}

function changedTexts(): Partial<AppConfig> {
  const typed = Object.entries(drafts.value).map(([key, text]) => [key, text.trim() || null] as const);
  return Object.fromEntries(
    typed.filter(([key, text]) => text !== (config.value?.[key as TextSetting] ?? null)),
  );
}

const inTurn = atMost(1);

/** The next save waits for a running one. That one may fail, and its text must then be saved, too. */
export function saveTexts(): Promise<void> {
  clearTimeout(pause);
  return inTurn(saveDrafts);
}

async function saveDrafts(): Promise<void> {
  const sent = drafts.value;
  const patch = changedTexts();
  if (Object.keys(patch).length > 0 && !(await patchConfig(patch))) return;
  // If the player typed more while saving, that text is saved next.
  const later = Object.entries(drafts.value).filter(([key, text]) => sent[key as TextSetting] !== text);
  drafts.value = Object.fromEntries(later);
}

export function saveTextsBeforeUnload(): void {
  clearTimeout(pause);
  const patch = changedTexts();
  if (Object.keys(patch).length > 0) changeConfig(patch).catch(() => {});
  drafts.value = {};
}

export const uninstall = () => attempt(async () => showInfo(await desktopApi.launchUninstaller()));
