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

/** A press outside the open menu closes it, and so does the keyboard when it leaves. */
function closeMenuOutside(event: Event): void {
  const { value: menu } = overlays.menu;
  const reached = (event.target as Element).closest<HTMLElement>("[data-menu]");
  if (menu && reached?.dataset.menu !== menu) overlays.closeMenu();
}

export function DesktopShell() {
  useEffect(() => {
    addEventListener("keydown", onKeyDown);
    addEventListener("mousedown", closeMenuOutside);
    addEventListener("focusin", closeMenuOutside);
    return () => {
      removeEventListener("keydown", onKeyDown);
      removeEventListener("mousedown", closeMenuOutside);
      removeEventListener("focusin", closeMenuOutside);
    };
  }, []);
  return (
    <>
      <div
        class={`app-shell ${info.value || error.value ? "toasting" : ""}`}
        inert={overlays.topmost.value !== undefined}
      >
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
