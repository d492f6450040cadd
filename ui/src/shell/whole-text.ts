const ours = new WeakSet<Element>();

/** A text that is cut off tells itself whole where the pointer rests on it. */
export function tellWholeText(event: MouseEvent): void {
  let element = event.target as HTMLElement;
  // A bold word is cut with the line that it stands in.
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
