/** The element whose lines contain this one. A bold word, for example, lies in the line of its paragraph. */
export function lineAround(element: HTMLElement): HTMLElement {
  const isInLine = /^(inline|contents)$/.test(getComputedStyle(element).display);
  return isInLine && element.parentElement ? lineAround(element.parentElement) : element;
}

const ours = new WeakSet<Element>();

/** If a text is cut off, shows all of it while the pointer rests on it. */
export function tellWholeText(event: MouseEvent): void {
  // A bold word is cut off together with the line that contains it, so the line's whole text is shown.
  const element = lineAround(event.target as HTMLElement);
  if (ours.has(element)) element.removeAttribute("title");
  const isCut = element.scrollWidth > element.clientWidth || element.scrollHeight > element.clientHeight + 1;
  if (!isCut || element.closest("[title]")) return;
  const { textOverflow, webkitLineClamp } = getComputedStyle(element);
  if (textOverflow !== "ellipsis" && webkitLineClamp === "none") return;
  element.title = element.textContent ?? "";
  ours.add(element);
}
