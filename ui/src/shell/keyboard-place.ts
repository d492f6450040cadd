interface Place {
  element: HTMLElement;
  /** The row that it is in, and the rows around that. */
  row: HTMLElement | null;
  list: HTMLElement | null;
  index: number;
}
let last: Place | null = null;

function remember(element: HTMLElement): void {
  const row = element.closest("li");
  const list = row?.parentElement ?? null;
  last = { element, row, list, index: row && list ? [...list.children].indexOf(row) : 0 };
}

export const rememberPlace = ({ target }: FocusEvent): void => remember(target as HTMLElement);

/** The player left it, unlike a button that was disabled or taken away. */
export function forgetPlace(): void {
  if (last?.element.isConnected && !last.element.matches(":disabled")) last = null;
}

/** The same choice where another page has drawn the list of choices anew. */
function drawnAnew(choice: HTMLElement): Element | undefined {
  const list = choice.closest("[role=tablist], [role=group]");
  const lists = document.querySelectorAll(`[role=${list?.role}]`);
  const next = [...lists].find(({ ariaLabel }) => ariaLabel === list?.ariaLabel);
  return next?.children[[...list!.children].indexOf(choice)];
}

/**
 * A button that is pressed by key may be disabled or gone a moment later, and the keyboard would start again at the top
 * of the page. It stays in the row instead, or goes to the row that moved up.
 */
function keepPlace(): void {
  if (!last || (document.activeElement ?? document.body) !== document.body) return;
  const { element, row, list, index } = last;
  const isUsable = element.isConnected && !element.matches(":disabled");
  const rest = row?.isConnected
    ? row
    : (list?.children[index] ?? list?.lastElementChild ?? drawnAnew(element));
  const next = isUsable ? element : (rest as HTMLElement | undefined);
  if (!next) return;
  if (!isUsable) next.tabIndex = -1;
  next.focus({ preventScroll: true });
}

/** What had the keyboard before a dialog gets it back, or its row; where another page has come up, that does. */
export function giveBack(place: HTMLElement | null): void {
  if (!place || place.contains(document.activeElement)) return;
  const next = place.isConnected ? place : document.querySelector("main")!;
  remember(next);
  next.focus({ preventScroll: true });
  keepPlace();
}

export function keepKeyboardPlace(root: HTMLElement): () => void {
  const observer = new MutationObserver(keepPlace);
  observer.observe(root, { subtree: true, childList: true, attributeFilter: ["disabled"] });
  return () => observer.disconnect();
}
