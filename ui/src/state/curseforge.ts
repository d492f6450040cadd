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

/** Counts the times when it refused to answer and answers again. */
export const returns = signal(0);

let isAwaited = false;
let nextTry: ReturnType<typeof setTimeout> | undefined;

export async function checkKey(): Promise<void> {
  await key.ask(desktopApi.checkCurseforgeKey);
  if (isAwaited && key.value === "accepted") returns.value++;
  // A new key may have been refused only because CurseForge was busy. Who is busy may also fail to answer at all.
  if (key.value !== "unknown") isAwaited = isBusy.value || key.value === "refused";
  clearTimeout(nextTry);
  if (isAwaited) nextTry = setTimeout(checkKey, beforeNextTryMs);
}
