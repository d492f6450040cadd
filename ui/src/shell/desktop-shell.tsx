import { useEffect } from "preact/hooks";
import { pages } from "../pages/table";
import * as clients from "../state/clients";
import * as overlays from "../state/overlays";
import { page } from "../state/page";
import { togglePalette } from "../state/palette";
import { touch } from "../state/work";
import { Boundary } from "../widgets/boundary";
import { BrandMark } from "../widgets/icons";
import { dropStraySecondClick } from "./double-click";
import { forgetPlace, keepKeyboardPlace, rememberPlace } from "./keyboard-place";
import { Overlays } from "./overlays";
import { ProfileBanner } from "./profile-banner";
import { isShortcut } from "./shortcut";
import { leadToScroller } from "./scroll-keys";
import { Sidebar } from "./sidebar";
import { nameTexts } from "./spoken-text";
import { Toast } from "./toast";
import { UpdateBanner } from "./update-banner";
import { tellWholeText } from "./whole-text";

function NoClient() {
  const disks = clients.silentDisks.value;
  return (
    <div class="stage-content">
      <div class="card empty-card">
        <BrandMark />
        <h2>{disks.length > 0 ? "Waiting for a disk" : "No World of Warcraft client found"}</h2>
        {disks.length > 0 && (
          <p role="status">
            The network disk at <code>{disks.join(", ")}</code> does not answer yet. If World of Warcraft lies
            there, it appears as soon as the disk answers.
          </p>
        )}
        <p>
          Point Tallowick to your World of Warcraft directory (or any flavor folder like <code>_retail_</code>{" "}
          or <code>_forever_</code>).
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
  if (!current) return null;
  return (
    <Boundary key={current.id}>
      <current.draw />
    </Boundary>
  );
}

function onKeyDown(event: KeyboardEvent): void {
  if (isShortcut(event, "k")) togglePalette();
  else if (event.key !== "Escape" || !overlays.closeTopmost()) return;
  event.preventDefault();
}

/** Closes the open menu if the player presses or moves the keyboard focus outside it. */
function closeMenuOutside(event: Event): void {
  const { value: menu } = overlays.menu;
  const reached = (event.target as Element).closest<HTMLElement>("[data-menu]");
  if (menu && reached?.dataset.menu !== menu) overlays.closeMenu();
}

/**
 * The web view also sends a move event if the page changes below a pointer that does not move. That is no sign of the
 * player.
 */
function noticePlayer({ type, movementX, movementY }: PointerEvent): void {
  if (type !== "pointermove" || movementX || movementY) touch();
}

/** An event of the window. With `before`, the window gets it before the elements of the page. */
type Hearing = [event: string, listener: (event: any) => void, before?: boolean];
const touches = ["pointermove", "pointerdown", "wheel", "keydown"];
const listeners: Hearing[] = [
  ["keydown", onKeyDown],
  ["keydown", leadToScroller],
  ["mousedown", closeMenuOutside],
  ["focusin", closeMenuOutside],
  ["mouseover", tellWholeText],
  ["focusin", rememberPlace],
  ["focusout", forgetPlace],
  ["mousedown", dropStraySecondClick, true],
  ["click", dropStraySecondClick, true],
  ...touches.map((event): Hearing => [event, noticePlayer, true]),
];

export function DesktopShell() {
  useEffect(() => {
    listeners.forEach((row) => addEventListener(...row));
    const stops = [keepKeyboardPlace(document.body), nameTexts(document.body)];
    return () => {
      listeners.forEach((row) => removeEventListener(...row));
      stops.forEach((stop) => stop());
    };
  }, []);
  return (
    <div class="app-shell">
      <div class="app-pages" inert={overlays.topmost.value !== undefined}>
        <Sidebar />
        <main class="main-stage" tabIndex={-1}>
          <ProfileBanner />
          <UpdateBanner />
          <CurrentPage />
        </main>
      </div>
      <Overlays />
      <Toast />
    </div>
  );
}
