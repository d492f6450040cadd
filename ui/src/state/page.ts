import { signal } from "@preact/signals";
import { leaveError } from "./toast";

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
  if (id !== page.value) leaveError();
  page.value = id;
}

// --- What one page can tell another to show ---

export interface CodexEntityRef {
  kind: string;
  id: number;
}

/** The entry that the codex shows; without one it shows its search. */
export const codexEntity = signal<CodexEntityRef | null>(null);

export function openInCodex(entity: CodexEntityRef): void {
  codexEntity.value = entity;
  goTo("codex");
}

/** The item that the market looks for, when another page leads there. */
export const marketItem = signal("");

export function jumpToMarket(itemName: string): void {
  marketItem.value = itemName;
  goTo("market");
}
