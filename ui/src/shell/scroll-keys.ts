const paging = ["PageUp", "PageDown"];
/** These do something else on a control. */
const others = ["Home", "End", "ArrowUp", "ArrowDown", " "];

/**
 * Keys scroll the page, or what is long in a dialog, also from beside it, as from the sidebar: it gets the keyboard, and
 * the web view does the rest.
 */
export function leadToScroller({ key, target, defaultPrevented }: KeyboardEvent): void {
  const from = target as Element;
  const isFree = !from.matches("button, a, input, summary");
  const isScrolling = paging.includes(key) || (isFree && others.includes(key));
  if (!isScrolling || defaultPrevented || from.matches("select, textarea")) return;
  const layer = from.closest("[role=dialog]") ?? document;
  const scroller = layer.querySelector<HTMLElement>(".stage-content, .detail-tab-body");
  if (!scroller || scroller.contains(from)) return;
  if (scroller.tabIndex < 0) scroller.tabIndex = -1;
  scroller.focus({ preventScroll: true });
}
