import type { CoreEvents, FailureKind } from "./records";

/** The window adds this object to the page before any script runs. It is the only way to the program. */
export interface Shell {
  /**
   * Calls a command or a function of the window. If it fails, the promise rejects with one sentence for the player, or
   * with an error that also has a `kind`.
   */
  invoke(name: string, args?: object): Promise<unknown>;
  /** Returns a function that ends the subscription. */
  listen(event: string, callback: (payload: unknown) => void): () => void;
}

declare global {
  interface Window {
    __TALLOWICK_SHELL__?: Shell;
    __TALLOWICK_MOUNT__?: (element: HTMLElement) => void;
  }
}

/**
 * The kind of a failure. "offline": no server could be reached. "missing": the service does not have it, or not for
 * this game. "called_off": the player cancelled it. "no_copy": nothing was done, because no copy for undoing it could
 * be made. "game_gone": the game's folder is no longer where it was.
 */
export const kindOf = (failure: unknown): FailureKind | undefined =>
  (failure as { kind?: FailureKind } | null)?.kind;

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
