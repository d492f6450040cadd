import { signal } from "@preact/signals";

export type PageId =
  | "installed"
  | "search"
  | "packs"
  | "companion"
  | "tradeskills"
  | "market"
  | "parses"
  | "guide"
  | "codex"
  | "armory"
  | "backups"
  | "settings";

export const page = signal<PageId>("installed");

export function goTo(id: PageId): void {
  page.value = id;
}
