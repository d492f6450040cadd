import { render } from "preact";
import { DesktopShell } from "./shell/desktop-shell";
import { start } from "./state/start";
import "./theme/index.css";

let isStarted = false;

/** Draws the interface into the element. A second call draws again into the same root. */
export function mountTallowick(element: HTMLElement): void {
  // The core searches for the game while the first page is being drawn.
  if (!isStarted) void start();
  isStarted = true;
  render(<DesktopShell />, element);
}

window.__TALLOWICK_MOUNT__ = mountTallowick;
