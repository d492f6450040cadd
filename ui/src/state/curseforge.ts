import { computed, signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { CurseForgeKeyState } from "../bridge/records";
import { answer } from "./answer";

export const consolePage = "https://console.curseforge.com/#/api-keys";
/** Authors upload their add-ons with such a token. Players find it first and take it for the key. */
export const isUploadToken = (text: string): boolean =>
  /^\s*[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}\s*$/i.test(text);
const beforeNextTryMs = 180_000;

/** What CurseForge answers about the player's key. Without a key it answers nothing, and most add-ons are there. */
export const key = answer<CurseForgeKeyState>("unknown");
export const isClosed = computed(() => key.value === "missing" || key.value === "refused");
/** CurseForge refuses to answer after too many requests. After a while it answers again. */
export const isBusy = computed(() => key.value === "busy");

/** Increases when CurseForge stops answering and when it answers again. */
export const returns = signal(0);

let isAwaited = false;
let nextTry: ReturnType<typeof setTimeout> | undefined;
let latest: Promise<unknown>;

/** Ends with the newest check, because only its answer counts. */
export async function checkKey(): Promise<void> {
  latest = key.ask(desktopApi.checkCurseforgeKey);
  do await latest;
  while (key.loading.value);
  if (isAwaited && key.value === "accepted") returns.value++;
  // CurseForge may be out of reach or busy. While it is busy, it also refuses new keys.
  isAwaited = key.value !== "accepted" && key.value !== "missing";
  clearTimeout(nextTry);
  if (isAwaited) nextTry = setTimeout(checkKey, beforeNextTryMs);
}
