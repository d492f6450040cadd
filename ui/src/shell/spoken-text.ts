import { lineAround } from "./whole-text";

function nameLine(text: Node): void {
  if (!text.parentElement || !text.nodeValue?.trim()) return;
  let line = lineAround(text.parentElement);
  const isNamed = () => line.closest("a, button, h1, h2, h3, label, svg") !== null;
  // The name of an element with a title would be its title, so its text is told with what stands around it.
  while (line.title && line.parentElement && !isNamed()) line = lineAround(line.parentElement);
  if (!isNamed() && !line.matches("[aria-label], [aria-labelledby]")) line.ariaLabelledByElements = [line];
}

function nameLines(place: Node): void {
  const texts = document.createTreeWalker(place, NodeFilter.SHOW_TEXT);
  for (let text: Node | null = place; text; text = texts.nextNode()) nameLine(text);
}

/**
 * Lets screen readers read all texts. The web view gives them no lines of text, because nothing on the page can be
 * selected, but it gives them names. So each element with text is named by its content, also when that changes later.
 */
export function nameTexts(root: HTMLElement): () => void {
  const fresh: Node[] = [];
  const nameFresh = () => fresh.splice(0).forEach((place) => place.isConnected && nameLines(place));
  let soon: ReturnType<typeof setTimeout>;
  // A new page is shown before its texts are named, so that nobody waits for the names.
  const add = (...places: Node[]) => {
    if (fresh.length === 0) soon = setTimeout(nameFresh, 100);
    fresh.push(...places);
  };
  const observer = new MutationObserver((changes) => {
    for (const { type, target, addedNodes } of changes)
      add(...(type === "characterData" ? [target] : addedNodes));
  });
  add(root);
  observer.observe(root, { subtree: true, childList: true, characterData: true });
  return () => {
    observer.disconnect();
    clearTimeout(soon);
  };
}
