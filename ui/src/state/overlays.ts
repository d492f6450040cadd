import { computed, signal } from "@preact/signals";
import { tellOfUnsaved } from "./work";

/** The fields of a dialog's row in the table that are needed here. */
export interface Layer {
  id: string;
  /** Set if the dialog does not depend on the selected client. It then stays open when another client is selected. */
  outlivesClient?: boolean;
}
let layers: readonly Layer[] = [];

/**
 * Sets the list of everything that can be open over a page, in the order in which Escape closes it. The first one is on
 * top.
 */
export function arrange(table: readonly Layer[]): void {
  layers = table;
}

interface Opened {
  onClose: () => void;
  /** The element that had the keyboard focus before. It gets the focus back. */
  before: HTMLElement | null;
}
const opened = signal<ReadonlyMap<string, Opened>>(new Map());

export const isOpen = (overlay: string): boolean => opened.value.has(overlay);
/** Everything that is open, the topmost first. */
export const stack = computed(() => {
  const layer = (overlay: string) => layers.findIndex(({ id }) => id === overlay);
  return [...opened.value.keys()].reverse().sort((one, other) => layer(one) - layer(other));
});
/** The topmost one. Only this one can be used; the page and everything else that is open have to wait. */
export const topmost = computed(() => stack.value[0]);
tellOfUnsaved(() => topmost.value !== undefined);

/** The element that gets the keyboard focus after the closed dialog is gone from the page. */
let waiting: HTMLElement | null = null;

export function takeWaiting(): HTMLElement | null {
  const place = waiting;
  waiting = null;
  return place;
}

/**
 * Another page was opened, so the focus goes there. If a dialog is open over it, that happens after the dialog is
 * closed.
 */
export function leadFocusToPage(): void {
  const page = document.querySelector("main");
  const above = opened.value.get(topmost.value ?? "");
  if (above) above.before = page;
  else waiting = page;
}

export function open(overlay: string, onClose: () => void = () => {}): void {
  closeMenu();
  const focused = waiting ?? (document.activeElement as HTMLElement | null);
  const before = opened.value.get(overlay)?.before ?? focused;
  waiting = null;
  opened.value = new Map(opened.value).set(overlay, { onClose, before });
}

export function close(overlay: string): void {
  const closed = opened.value.get(overlay);
  if (!closed) return;
  if (topmost.value === overlay) waiting = closed.before;
  opened.value = new Map([...opened.value].filter(([other]) => other !== overlay));
  closed.onClose();
}

/**
 * For work that takes a while. Returns a function that closes the dialog that is open now, but not another one that was
 * opened since. That function returns whether it closed something.
 */
export function closerOf(overlay: string): () => boolean {
  const shown = opened.value.get(overlay);
  return () => {
    const isShown = shown !== undefined && opened.value.get(overlay) === shown;
    if (isShown) close(overlay);
    return isShown;
  };
}

/** The open menu. There is never more than one. */
export const menu = signal("");

export function toggleMenu(name: string): void {
  menu.value = menu.value === name ? "" : name;
}

/** If the focus is inside the menu, it returns to the menu's button. */
export function closeMenu(): void {
  const box = document.querySelector(`[data-menu="${menu.value}"]`);
  if (box?.contains(document.activeElement)) box.querySelector("button")?.focus();
  menu.value = "";
}

/** Closes the topmost thing. Returns false if nothing is open. */
export function closeTopmost(): boolean {
  const overlay = topmost.value;
  if (!menu.value && !overlay) return false;
  if (menu.value) closeMenu();
  else if (overlay) close(overlay);
  return true;
}

export function closeOfClient(): void {
  const stays = (overlay: string) =>
    layers.some(({ id, outlivesClient }) => id === overlay && outlivesClient);
  stack.value.filter((overlay) => !stays(overlay)).forEach(close);
}
