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
  /** The page from which this one was opened. The Back button returns to it. */
  from?: PageId;
}

/** The entry that the codex shows. Without one, it shows its search. */
export const codexEntity = signal<CodexEntityRef | null>(null);

export function openInCodex(entity: CodexEntityRef): void {
  codexEntity.value = { ...entity, from: page.value };
  goTo("codex");
}

/** The item that the market searches for, if another page named one: by its number, or by its name if that is all. */
export const marketItem = signal<{ name: string; id?: number } | null>(null);

export function jumpToMarket(name: string, id?: number): void {
  marketItem.value = { name, id };
  goTo("market");
}
