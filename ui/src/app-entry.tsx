import { render } from "preact";
import "./theme/index.css";

/** Draws the interface into the element. A second call draws again into the same root. */
export function mountTallowick(element: HTMLElement): void {
  render(<main class="main-stage">Tallowick</main>, element);
}

window.__TALLOWICK_MOUNT__ = mountTallowick;
