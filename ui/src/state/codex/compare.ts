import { computed, signal } from "@preact/signals";
import type { CodexItemDetail } from "../../bridge/codex";
import { serviceFlavor } from "../clients";

const atMost = 3;

const pinned = signal<readonly CodexItemDetail[]>([]);
const isOfThisGame = ({ flavor }: CodexItemDetail): boolean => flavor === serviceFlavor.value;

/** The items that are compared. The one that was pinned first comes first. Each game has its own list. */
export const compared = computed(() => pinned.value.filter(isOfThisGame));
export const isOpen = signal(false);

const telling = /^(\+|equip:|use:|[\d,]* ?armor|speed|[\d,]+\s*-\s*[\d,]+ damage)/i;

/** The differences between two items. */
export const tellingLines = ({ tooltipLines }: Pick<CodexItemDetail, "tooltipLines">): string[] =>
  (tooltipLines ?? [])
    .map((line) => line.trim())
    .filter((line) => telling.test(line))
    .slice(0, 6);

const setCompared = (items: readonly CodexItemDetail[]): void =>
  void (pinned.value = [...pinned.value.filter((item) => !isOfThisGame(item)), ...items]);

export const isCompared = ({ id }: { id: number }): boolean => compared.value.some((item) => item.id === id);

export function toggleCompared(item: CodexItemDetail): void {
  if (isCompared(item)) return setCompared(compared.value.filter(({ id }) => id !== item.id));
  setCompared([...compared.value, item].slice(-atMost));
  isOpen.value = true;
}

export function clearCompared(): void {
  setCompared([]);
  isOpen.value = false;
}
