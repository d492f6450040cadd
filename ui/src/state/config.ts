import { batch, computed, signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { AppConfig } from "../bridge/records";

type Change = (config: AppConfig) => Partial<AppConfig>;

/** What the core holds. */
export const saved = signal<AppConfig | null>(null);
const unsaved = signal<Change[]>([]);
let queue: Promise<unknown> = Promise.resolve();

/** The settings as the user sees them: what the core holds, with the changes that are on their way to it. */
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
 * Shows a change at once and saves it in its turn, on what the core holds by then: other writers lose nothing.
 * A change that cannot be saved is taken back, and the promise tells why.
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

/** The page goes away and nothing can wait any more: send what is not saved yet as it is. */
export function saveBeforeUnload(change: Partial<AppConfig> = {}): void {
  const isUnsaved = unsaved.value.length > 0 || Object.keys(change).length > 0;
  if (isUnsaved && config.value) void desktopApi.saveConfig({ ...config.value, ...change }).catch(() => {});
}
