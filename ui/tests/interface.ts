import { vi } from "vitest";
import { FakeCore } from "./fake-core";

/** Resolves when all that waits for the played core has gone on. */
export const settled = (): Promise<void> => new Promise((resolve) => setTimeout(resolve));

/** Fresh stores over a fresh core, as after a start of the program. */
export async function freshStores(core = new FakeCore()) {
  vi.resetModules();
  localStorage.clear();
  window.__TALLOWICK_SHELL__ = core;
  const [
    account,
    background,
    browse,
    clients,
    config,
    installed,
    installing,
    overlays,
    settings,
    toast,
    updates,
  ] = await Promise.all([
    import("../src/state/account"),
    import("../src/state/background"),
    import("../src/state/browse"),
    import("../src/state/clients"),
    import("../src/state/config"),
    import("../src/state/installed"),
    import("../src/state/installing"),
    import("../src/state/overlays"),
    import("../src/state/settings"),
    import("../src/state/toast"),
    import("../src/state/updates"),
  ]);
  await config.reloadConfig();
  clients.open(core.clients);
  return {
    core,
    account,
    background,
    browse,
    clients,
    config,
    installed,
    installing,
    overlays,
    settings,
    toast,
    updates,
  };
}

/** An answer that comes when the test says so. */
export function later<Value>() {
  let answer!: (value: Value) => void;
  const promise = new Promise<Value>((resolve) => (answer = resolve));
  return { promise, answer };
}
