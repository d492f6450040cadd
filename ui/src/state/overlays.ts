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

const closers = signal<ReadonlyMap<Overlay, () => void>>(new Map());

/** The one menu that is open. */
export const menu = signal("");

export const isOpen = (overlay: Overlay): boolean => closers.value.has(overlay);
export const anyOpen = computed(() => closers.value.size > 0);

/** What had the keyboard before anything lay over the page; it gets it back. */
let focused: HTMLElement | null = null;
export const returnFocus = (): void => focused?.focus({ preventScroll: true });

export function open(overlay: Overlay, onClose: () => void = () => {}): void {
  menu.value = "";
  if (!anyOpen.value) focused = document.activeElement as HTMLElement | null;
  closers.value = new Map(closers.value).set(overlay, onClose);
}

export function close(overlay: Overlay): void {
  const onClose = closers.value.get(overlay);
  closers.value = new Map([...closers.value].filter(([other]) => other !== overlay));
  onClose?.();
}

export function toggleMenu(name: string): void {
  menu.value = menu.value === name ? "" : name;
}

/** Closes the one thing that lies on top. False if nothing is open. */
export function closeTopmost(): boolean {
  if (menu.value) {
    menu.value = "";
    return true;
  }
  const topmost = overlayOrder.find(isOpen);
  if (topmost) close(topmost);
  return topmost !== undefined;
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
