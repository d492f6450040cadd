const ours = new WeakSet<Element>();

/** If a text is cut off, shows all of it while the pointer rests on it. */
export function tellWholeText(event: MouseEvent): void {
  let element = event.target as HTMLElement;
  // A bold word is cut off together with the line that contains it, so the line's whole text is shown.
  while (element.parentElement && getComputedStyle(element).display === "inline")
    element = element.parentElement;
  if (ours.has(element)) element.removeAttribute("title");
  const isCut = element.scrollWidth > element.clientWidth || element.scrollHeight > element.clientHeight + 1;
  if (!isCut || element.closest("[title]")) return;
  const { textOverflow, webkitLineClamp } = getComputedStyle(element);
  if (textOverflow !== "ellipsis" && webkitLineClamp === "none") return;
  element.title = element.textContent ?? "";
  ours.add(element);
}
