import { useEffect } from "preact/hooks";
import { pages } from "../pages/table";
import * as clients from "../state/clients";
import * as overlays from "../state/overlays";
import { page } from "../state/page";
import { togglePalette } from "../state/palette";
import { error, info } from "../state/toast";
import { BrandMark } from "../widgets/icons";
import { Overlays } from "./overlays";
import { Sidebar } from "./sidebar";
import { Toast } from "./toast";
import { UpdateBanner } from "./update-banner";

function NoClient() {
  return (
    <div class="stage-content">
      <div class="card empty-card">
        <BrandMark />
        <h2>No World of Warcraft client found</h2>
        <p>
          Point Tallowick to your World of Warcraft directory (or any flavor folder like <code>_retail_</code>{" "}
          or <code>__forever__</code>).
        </p>
        <button class="primary" onClick={clients.addFolder}>
          Select WoW Folder
        </button>
      </div>
    </div>
  );
}

function CurrentPage() {
  const current = pages.find(({ id }) => id === page.value);
  if (!clients.selected.value && !current?.needsNoClient) return clients.isKnown.value ? <NoClient /> : null;
  return current ? <current.draw /> : null;
}

function onKeyDown(event: KeyboardEvent): void {
  if (event.key.toLowerCase() === "k" && (event.ctrlKey || event.metaKey)) togglePalette();
  else if (event.key !== "Escape" || !overlays.closeTopmost()) return;
  event.preventDefault();
}

function closeMenuOutside(event: MouseEvent): void {
  const { value: menu } = overlays.menu;
  const pressed = (event.target as Element).closest<HTMLElement>("[data-menu]");
  if (menu && pressed?.dataset.menu !== menu) overlays.menu.value = "";
}

export function DesktopShell() {
  useEffect(() => {
    addEventListener("keydown", onKeyDown);
    addEventListener("mousedown", closeMenuOutside);
    return () => {
      removeEventListener("keydown", onKeyDown);
      removeEventListener("mousedown", closeMenuOutside);
    };
  }, []);
  const isCovered = overlays.anyOpen.value;
  useEffect(() => {
    if (!isCovered) overlays.returnFocus();
  }, [isCovered]);
  return (
    <>
      <div class={`app-shell ${info.value || error.value ? "toasting" : ""}`} inert={isCovered}>
        <Sidebar />
        <main class="main-stage">
          <UpdateBanner />
          <CurrentPage />
        </main>
      </div>
      <Overlays />
      <Toast />
    </>
  );
}
