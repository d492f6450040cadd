import type { CoreEvents } from "./records";

/** What the window puts into the page before any script runs: the only way to the program. */
export interface Shell {
  /**
   * Calls a command or a function of the window. Rejects with one sentence for the user; some failures are errors that
   * also say of what `kind` they are.
   */
  invoke(name: string, args?: object): Promise<unknown>;
  /** Returns the function that ends the subscription. */
  listen(event: string, callback: (payload: unknown) => void): () => void;
}

declare global {
  interface Window {
    __TALLOWICK_SHELL__?: Shell;
    __TALLOWICK_MOUNT__?: (element: HTMLElement) => void;
  }
}

/**
 * "offline" when nobody could be reached, "missing" when a service has no such thing, or not for this game, "called_off"
 * when the player has decided otherwise meanwhile, "no_copy" when nothing was done because it could not be undone.
 */
export const kindOf = (failure: unknown): string | undefined => (failure as { kind?: string } | null)?.kind;

export const isDesktop = (): boolean => window.__TALLOWICK_SHELL__ !== undefined;

export async function invoke<Result>(name: string, args?: object): Promise<Result> {
  const shell = window.__TALLOWICK_SHELL__;
  if (!shell) throw new Error("The desktop bridge is not registered.");
  return (await shell.invoke(name, args)) as Result;
}

export function listen<Name extends keyof CoreEvents>(
  event: Name,
  callback: (payload: CoreEvents[Name]) => void,
): () => void {
  const hear = (payload: unknown) => callback(payload as CoreEvents[Name]);
  return window.__TALLOWICK_SHELL__?.listen(event, hear) ?? (() => {});
}
