import type { ActiveOtaUi } from "./bridge/records";
import { invoke } from "./bridge/shell";

/** Runs the downloaded interface. Returns false if there is none or if it has no mount function. */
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
  if (!(await showsText(element))) throw new Error("It draws nothing.");
  return true;
}

function replaceStylesheets({ version, css }: ActiveOtaUi): void {
  document.querySelectorAll('link[rel="stylesheet"]').forEach((link) => link.remove());
  const style = document.createElement("style");
  style.setAttribute("data-tw-ota", version);
  style.textContent = css;
  document.head.append(style);
}

/** Whether any text appears within a few seconds. */
async function showsText(element: HTMLElement): Promise<boolean> {
  for (let look = 0; look < 100; look++) {
    if (element.innerText.trim()) return true;
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  return false;
}

export async function boot(element: HTMLElement): Promise<void> {
  let mounted = false;
  try {
    mounted = await mountDownloaded(element);
  } catch (error) {
    console.error("OTA UI mount failed, rolling back to bundled UI:", error);
    const isCleared = await invoke("clear_ota_ui").then(
      () => true,
      () => false,
    );
    // The page is loaded again, so that the interface's timers and listeners are gone.
    if (isCleared) return location.reload();
  }
  if (!mounted) {
    document.querySelector("style[data-tw-ota]")?.remove();
    const { mountTallowick } = await import("./app-entry");
    mountTallowick(element);
  }
  if (await showsText(element)) await invoke("page_has_drawn");
}

const element = document.getElementById("app");
if (element) void boot(element);
