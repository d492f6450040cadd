import { batch, computed, signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { AppConfig } from "../bridge/records";

type Change = (config: AppConfig) => Partial<AppConfig>;

/** The settings as the core has stored them. */
export const saved = signal<AppConfig | null>(null);
const unsaved = signal<Change[]>([]);
let queue: Promise<unknown> = Promise.resolve();

/** The settings that the player sees: the stored ones, with the changes that are still being saved. */
export const config = computed(() =>
  unsaved.value.reduce((current, change) => current && { ...current, ...change(current) }, saved.value),
);

function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  const turn = queue.then(work);
  queue = turn.catch(() => {});
  return turn;
}

export const reloadConfig = (): Promise<void> =>
  inTurn(async () => {
    saved.value = await desktopApi.getConfig();
  });

/**
 * Shows a change at once and saves it after the changes before it. It is applied to the settings that the core has at
 * that moment, so changes from elsewhere are not lost. If saving fails, the change is taken back and the promise
 * rejects with the reason.
 */
export function changeConfig(change: Partial<AppConfig> | Change): Promise<void> {
  const apply: Change = typeof change === "function" ? change : () => change;
  const settle = (next: AppConfig | null) =>
    batch(() => {
      if (next) saved.value = next;
      unsaved.value = unsaved.value.filter((other) => other !== apply);
    });

  unsaved.value = [...unsaved.value, apply];
  return inTurn(async () => {
    try {
      const current = await desktopApi.getConfig();
      const next = { ...current, ...apply(current) };
      await desktopApi.saveConfig(next);
      settle(next);
    } catch (problem) {
      settle(null);
      throw problem;
    }
  });
}

/**
 * The page is about to close, so there is no time to wait for other changes. Everything that is not saved yet is sent
 * at once.
 */
export function saveBeforeUnload(change: Partial<AppConfig> = {}): void {
  const isUnsaved = unsaved.value.length > 0 || Object.keys(change).length > 0;
  if (isUnsaved && config.value) void desktopApi.saveConfig({ ...config.value, ...change }).catch(() => {});
}
