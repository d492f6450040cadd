import { signal } from "@preact/signals";
import type { CodexItemDetail } from "../../bridge/codex";

const atMost = 3;

/** The items that stand side by side, the one pinned first before the others. */
export const compared = signal<readonly CodexItemDetail[]>([]);
export const isOpen = signal(false);

export const isCompared = ({ id }: { id: number }): boolean => compared.value.some((item) => item.id === id);

export function toggleCompared(item: CodexItemDetail): void {
  if (isCompared(item)) {
    compared.value = compared.value.filter(({ id }) => id !== item.id);
    return;
  }
  compared.value = [...compared.value, item].slice(-atMost);
  isOpen.value = true;
}

export function clearCompared(): void {
  compared.value = [];
  isOpen.value = false;
}
