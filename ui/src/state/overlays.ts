import { computed, signal } from "@preact/signals";

/** What can lie over a page, in the order in which Escape closes it. The first lies on top. */
export const overlayOrder = [
  "palette",
  "account",
  "addonDetails",
  "confirmBackup",
  "cloneSetup",
  "folderDoctor",
  "shareList",
] as const;
export type Overlay = (typeof overlayOrder)[number];

interface Opened {
  onClose: () => void;
  /** What had the keyboard before, and gets it back. */
  before: HTMLElement | null;
}
const opened = signal<ReadonlyMap<Overlay, Opened>>(new Map());

export const isOpen = (overlay: Overlay): boolean => opened.value.has(overlay);
/** The one that can be used. The page and whatever else is open wait below it. */
export const topmost = computed(() => overlayOrder.find(isOpen));

/** Gets the keyboard as soon as the page is drawn without the overlay that was closed. */
let waiting: HTMLElement | null = null;

export function returnFocus(): void {
  waiting?.focus({ preventScroll: true });
  waiting = null;
}

export function open(overlay: Overlay, onClose: () => void = () => {}): void {
  closeMenu();
  const focused = waiting ?? (document.activeElement as HTMLElement | null);
  const before = opened.value.get(overlay)?.before ?? focused;
  waiting = null;
  opened.value = new Map(opened.value).set(overlay, { onClose, before });
}

export function close(overlay: Overlay): void {
  const closed = opened.value.get(overlay);
  if (!closed) return;
  if (topmost.value === overlay) waiting = closed.before;
  opened.value = new Map([...opened.value].filter(([other]) => other !== overlay));
  closed.onClose();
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

/** These show something of the selected client, and go with it. */
const ofClient: readonly Overlay[] = [
  "addonDetails",
  "confirmBackup",
  "cloneSetup",
  "folderDoctor",
  "shareList",
];

export function closeOfClient(): void {
  ofClient.filter(isOpen).forEach(close);
}
