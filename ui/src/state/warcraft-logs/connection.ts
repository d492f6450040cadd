import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { WclAuthStatus } from "../../bridge/records";
import { callbackAddress } from "../../bridge/warcraft-logs";
import { answer } from "../answer";
import { selected } from "../clients";
import { copyText } from "../clipboard";
import { changeConfig, config } from "../config";
import * as overlays from "../overlays";
import { goTo } from "../page";
import { attempt, showInfo, showToast } from "../toast";
import { during } from "../work";

const copiedShownMs = 2000;

/** What the page "Parses" shows: our own logs, or those of Warcraft Logs. */
export const mode = signal<"native" | "wcl">("native");

export const status = answer<WclAuthStatus | null>(null);
export const problem = computed(() => status.value?.error || status.problem.value);
/** Whether the credentials are missing or wrong. A lost connection does not count, so that an open analysis stays. */
export const needsSetup = computed(() => !status.value?.configured || Boolean(status.value.rejected));

export async function checkConnection(): Promise<void> {
  const client = selected.value;
  if (client) await status.ask(() => desktopApi.getWclAuthStatus(client.flavor, true));
}

const rest = (limit: number | null = null, spent: number | null = 0): number | null =>
  limit === null ? null : Math.max(0, limit - Math.round(spent ?? 0));

/** The rest of this hour's points. Null if the service does not tell it. */
export const pointsLeft = computed(() => rest(status.value?.limitPerHour, status.value?.pointsSpentThisHour));
/** How many of them can be used for rankings. Null if there is no such limit. */
export const rankingPointsLeft = computed(() =>
  rest(status.value?.rankingLimitPerHour, status.value?.rankingPointsSpentThisHour),
);

// --- Credentials ---

type Credential = "wclClientId" | "wclClientSecret";

/** Credentials that were typed but not saved yet. */
const typed = signal<Partial<Record<Credential, string>>>({});
export const saving = signal(false);
export const copied = signal(false);

export const textOf = (key: Credential): string => typed.value[key] ?? config.value?.[key] ?? "";

export function type(key: Credential, text: string): void {
  typed.value = { ...typed.value, [key]: text };
}

async function save(clientId: string | null, clientSecret: string | null): Promise<WclAuthStatus> {
  // First saves them, because the program does not wait for Warcraft Logs if the window is closed.
  await changeConfig({ wclClientId: clientId, wclClientSecret: clientSecret });
  const saved = await desktopApi.saveWclCredentials(clientId, clientSecret, selected.value!.flavor);
  typed.value = {};
  status.set(saved);
  return saved;
}

export async function saveCredentials(): Promise<void> {
  const [id, secret] = [textOf("wclClientId").trim(), textOf("wclClientSecret").trim()];
  if (!id || !secret) return showToast("Paste both your Client ID and Client Secret first.", true);
  await during(saving, true, async () => {
    await attempt(async () => {
      const { verified, error } = await save(id, secret);
      if (verified) showInfo("Connected to Warcraft Logs v2 API!");
      else if (error) throw error;
    });
  });
}

export const clearCredentials = () =>
  attempt(async () => {
    await save(null, null);
    showInfo("Cleared saved Warcraft Logs credentials.");
  });

export async function copyCallback(): Promise<void> {
  if (!(await copyText(callbackAddress))) return showInfo(`Copy manually: ${callbackAddress}`);
  copied.value = true;
  setTimeout(() => (copied.value = false), copiedShownMs);
}

// --- Help ---

type HelpTab = "api" | "logging" | "claim" | "coaching";
export const helpTab = signal<HelpTab>("api");

export function openHelp(tab: HelpTab): void {
  helpTab.value = tab;
  overlays.open("warcraftLogsHelp");
}

/** Opens the page with the help for the setup, from anywhere. */
export function openSetup(): void {
  mode.value = "wcl";
  goTo("parses");
  openHelp("api");
}
