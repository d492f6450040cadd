import { signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { AppConfig } from "../bridge/records";

/** The settings. A change is already visible while the core saves it. */
export const config = signal<AppConfig | null>(null);
let latest: Promise<AppConfig>;

/** The core answers in order, so its latest answer has all changes. Earlier answers are ignored. */
async function take(answer: Promise<AppConfig>): Promise<void> {
  latest = answer;
  const current = await answer;
  if (answer === latest) config.value = current;
}

export const reloadConfig = (): Promise<void> => take(desktopApi.getConfig());

/** Applies a change in the same way as the core. */
const changed = (before: AppConfig, changes: Partial<AppConfig>): AppConfig => ({
  ...before,
  ...changes,
  marketSelectedRealms: { ...before.marketSelectedRealms, ...changes.marketSelectedRealms },
});

/**
 * Changes only the given fields, and only the realms of the given clients, because the core may have changed others
 * meanwhile. If that fails, the change disappears again and the promise rejects with the reason.
 */
export async function changeConfig(changes: Partial<AppConfig>): Promise<void> {
  const saved = take(desktopApi.changeConfig(changes)); // sent before the page asks for anything that depends on it
  if (config.value) config.value = changed(config.value, changes);
  try {
    await saved;
  } catch (problem) {
    await reloadConfig().catch(() => {});
    throw problem;
  }
}
