import { signal } from "@preact/signals";

const infoLifetimeMs = 4500;

/** What the toast tells. An error stays until it is closed or replaced, and wins over an info text. */
export const info = signal("");
export const error = signal("");

let fading: ReturnType<typeof setTimeout> | undefined;

export function showInfo(text: string): void {
  clearTimeout(fading);
  info.value = text;
  fading = setTimeout(() => (info.value = ""), infoLifetimeMs);
}

export function showError(problem: unknown): void {
  error.value = friendlyError(problem);
}

export function showToast(text: string, isError = false): void {
  if (isError) error.value = text;
  else showInfo(text);
}

export function dismiss(): void {
  info.value = error.value = "";
}

/** Runs what the user asked for: the last failure leaves the screen, and this one's own is shown. */
export async function attempt(action: () => Promise<void>): Promise<boolean> {
  error.value = "";
  try {
    await action();
    return true;
  } catch (problem) {
    showError(problem);
    return false;
  }
}

/** The core's and the system's words for common troubles, and what a player can do about them. */
const troubles: [words: RegExp, sentence: string][] = [
  [/^$/, "Something went wrong. Please try again."],
  [
    /dns error|failed to lookup address|network|connect error|timed out/i,
    "Could not connect right now. Check your internet connection and try again.",
  ],
  [
    /os error 13|permission denied|access is denied/i,
    "Tallowick doesn't have permission to write to that WoW folder.",
  ],
  [
    /os error 32|sharing violation|being used by another process/i,
    "A file is currently locked by World of Warcraft. Try again after closing WoW.",
  ],
];

export function friendlyError(problem: unknown): string {
  const text = String(problem ?? "")
    .replace(/^Error:\s*/i, "")
    .trim();
  return troubles.find(([words]) => words.test(text))?.[1] ?? text;
}
