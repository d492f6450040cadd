import type { ActiveOtaUi } from "./bridge/records";
import { invoke } from "./bridge/shell";

/** Runs the downloaded interface. False if there is none, or if it has no mount function. */
async function mountDownloaded(element: HTMLElement): Promise<boolean> {
  const downloaded = await invoke<ActiveOtaUi | null>("get_active_ota_ui");
  if (!downloaded?.js) return false;
  if (downloaded.css) replaceStylesheets(downloaded);

  const address = URL.createObjectURL(new Blob([downloaded.js], { type: "text/javascript" }));
  try {
    await import(/* @vite-ignore */ address);
  } finally {
    URL.revokeObjectURL(address);
  }
  if (typeof window.__TALLOWICK_MOUNT__ !== "function") return false;
  window.__TALLOWICK_MOUNT__(element);
  return true;
}

function replaceStylesheets({ version, css }: ActiveOtaUi): void {
  document.querySelectorAll('link[rel="stylesheet"]').forEach((link) => link.remove());
  const style = document.createElement("style");
  style.setAttribute("data-tw-ota", version);
  style.textContent = css;
  document.head.append(style);
}

export async function boot(element: HTMLElement): Promise<void> {
  const mounted = await mountDownloaded(element).catch(async (error: unknown) => {
    console.error("OTA UI mount failed, rolling back to bundled UI:", error);
    await invoke("clear_ota_ui").catch(() => {});
    return false;
  });
  if (mounted) return;
  const { mountTallowick } = await import("./app-entry");
  mountTallowick(element);
}

const element = document.getElementById("app");
if (element) void boot(element);
