import type { Signal } from "@preact/signals";
import type { RefObject } from "preact";
import { useLayoutEffect } from "preact/hooks";

/**
 * Scrolls to the stored place, and returns the function that stores it while the player scrolls. If data are still
 * loading, the page must first become long enough. By then the player may have scrolled elsewhere, and that place is
 * kept.
 */
export function useScrollPlace(content: RefObject<HTMLElement | null>, place: Signal<number>): () => void {
  useLayoutEffect(() => {
    const page = content.current!;
    const wanted = place.peek();
    const reach = () => {
      page.scrollTop = wanted;
      if (page.scrollTop >= wanted - 1) stop();
    };
    const growth = new MutationObserver(reach);
    const moves = ["wheel", "pointerdown", "keydown"];
    const stop = () => {
      growth.disconnect();
      for (const move of moves) page.removeEventListener(move, stop);
    };
    growth.observe(page, { childList: true, subtree: true });
    for (const move of moves) page.addEventListener(move, stop);
    reach();
    return stop;
  }, [place]);
  return () => void (place.value = content.current!.scrollTop);
}
