import { computed, signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { CurseForgeKeyState } from "../bridge/records";
import { answer } from "./answer";

export const consolePage = "https://console.curseforge.com/";
const beforeNextTryMs = 180_000;

/** What CurseForge says of the player's key. Without one it tells nothing, and most add-ons come from there. */
export const key = answer<CurseForgeKeyState>("unknown");
export const isClosed = computed(() => key.value === "missing" || key.value === "refused");
/** It has had too many questions, and answers again by itself. */
export const isBusy = computed(() => key.value === "busy");

/** Counts the times when it was busy and answers again. */
export const returns = signal(0);

let nextTry: ReturnType<typeof setTimeout> | undefined;

export async function checkKey(): Promise<void> {
  const wasBusy = isBusy.value;
  await key.ask(desktopApi.checkCurseforgeKey);
  if (wasBusy && key.value === "accepted") returns.value++;
  // A new key may have been refused only because CurseForge was busy.
  clearTimeout(nextTry);
  if (isBusy.value || key.value === "refused") nextTry = setTimeout(checkKey, beforeNextTryMs);
}
