import { vi } from "vitest";
import { FakeCore } from "./fake-core";

/** Resolves after everything that waited for the stand-in core has run. */
export const settled = (): Promise<void> => new Promise((resolve) => setTimeout(resolve));

/** New stores with a new core, as after a start of the program. */
export async function freshStores(core = new FakeCore()) {
  vi.resetModules();
  localStorage.clear();
  window.__TALLOWICK_SHELL__ = core;
  const stores = {
    account: await import("../src/state/account"),
    background: await import("../src/state/addons/background"),
    browse: await import("../src/state/addons/browse"),
    clients: await import("../src/state/clients"),
    config: await import("../src/state/config"),
    installed: await import("../src/state/addons/installed"),
    installing: await import("../src/state/addons/installing"),
    overlays: await import("../src/state/overlays"),
    page: await import("../src/state/page"),
    settings: await import("../src/state/settings"),
    toast: await import("../src/state/toast"),
    updates: await import("../src/state/updates"),
  };
  await stores.config.reloadConfig();
  stores.clients.open(core.clients);
  return { core, ...stores };
}

/** An answer that arrives when the test says so. */
export function later<Value>() {
  let answer!: (value: Value) => void;
  const promise = new Promise<Value>((resolve) => (answer = resolve));
  return { promise, answer };
}
