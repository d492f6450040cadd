import { computed } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { CurseForgeKeyState } from "../bridge/records";
import { answer } from "./answer";

export const consolePage = "https://console.curseforge.com/";

/** What CurseForge says of the player's key. Without one it tells nothing, and most add-ons come from there. */
export const key = answer<CurseForgeKeyState>("unknown");
export const isClosed = computed(() => key.value === "missing" || key.value === "refused");

export const checkKey = (): Promise<boolean> => key.ask(desktopApi.checkCurseforgeKey);
