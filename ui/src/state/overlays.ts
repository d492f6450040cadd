import { computed, signal } from "@preact/signals";
import { tellOfUnsaved } from "./work";

/** A row of the table of dialogs, as far as it matters here. */
export interface Layer {
  id: string;
  /** Shows nothing of the selected client, and stays when another one is selected. */
  outlivesClient?: boolean;
}
let layers: readonly Layer[] = [];

/** Tells what can lie over a page, in the order in which Escape closes it: the first lies on top. */
export function arrange(table: readonly Layer[]): void {
  layers = table;
}

interface Opened {
  onClose: () => void;
  /** What had the keyboard before, and gets it back. */
  before: HTMLElement | null;
}
const opened = signal<ReadonlyMap<string, Opened>>(new Map());

export const isOpen = (overlay: string): boolean => opened.value.has(overlay);
/** All that is open, the topmost first. */
export const stack = computed(() => {
  const place = (overlay: string) => layers.findIndex(({ id }) => id === overlay);
  return [...opened.value.keys()].reverse().sort((one, other) => place(one) - place(other));
});
/** The one that can be used. The page and whatever else is open wait below it. */
export const topmost = computed(() => stack.value[0]);
tellOfUnsaved(() => topmost.value !== undefined);

/** Gets the keyboard as soon as the page is drawn without the overlay that was closed. */
let waiting: HTMLElement | null = null;

export function takeWaiting(): HTMLElement | null {
  const place = waiting;
  waiting = null;
  return place;
}

/** Another page has come up: the keyboard goes on there, after whatever lies over it. */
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

/** For work that takes a while: closes what is open now, and nothing that was opened in its place. Says whether it did. */
export function closerOf(overlay: string): () => boolean {
  const shown = opened.value.get(overlay);
  return () => {
    const isShown = shown !== undefined && opened.value.get(overlay) === shown;
    if (isShown) close(overlay);
    return isShown;
  };
}

/** The one menu that is open. */
export const menu = signal("");

export function toggleMenu(name: string): void {
  menu.value = menu.value === name ? "" : name;
}

/** The menu's button takes the keyboard back from what is inside. */
export function closeMenu(): void {
  const box = document.querySelector(`[data-menu="${menu.value}"]`);
  if (box?.contains(document.activeElement)) box.querySelector("button")?.focus();
  menu.value = "";
}

/** Closes the one thing that lies on top. False if nothing is open. */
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
