const paging = ["PageUp", "PageDown"];
/** On a control, these keys have another meaning. */
const others = ["Home", "End", "ArrowUp", "ArrowDown", " "];

/**
 * Lets keys scroll the page or a long dialog, also while the focus is elsewhere, such as in the sidebar. The part to
 * scroll gets the focus, and the web view does the rest.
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
