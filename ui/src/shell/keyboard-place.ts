interface Place {
  element: HTMLElement;
  /** The row that contains the element, and the list that contains the row. */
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

/**
 * Forgets the place after the player moved the focus away. If the element was disabled or removed, the place is still
 * needed.
 */
export function forgetPlace(): void {
  if (last?.element.isConnected && !last.element.matches(":disabled")) last = null;
}

/** Another page may draw the same list of choices again. Returns the same choice in the new list. */
function drawnAnew(choice: HTMLElement): Element | undefined {
  const list = choice.closest("[role=tablist], [role=group]");
  const lists = document.querySelectorAll(`[role=${list?.role}]`);
  const next = [...lists].find(({ ariaLabel }) => ariaLabel === list?.ariaLabel);
  return next?.children[[...list!.children].indexOf(choice)];
}

/**
 * After a key press, the pressed button may be disabled or removed. Then the keyboard focus would start again at the
 * top of the page. Instead it stays in the same row, or goes to the row that moved up.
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

/**
 * After a dialog closes, the focus returns to the element that had it before, or to its row. If another page was
 * opened, it goes to that page.
 */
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
