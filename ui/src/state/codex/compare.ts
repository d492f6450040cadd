import { computed, signal } from "@preact/signals";
import type { CodexItemDetail } from "../../bridge/codex";
import { serviceFlavor } from "../clients";

const atMost = 3;

const pinned = signal<readonly CodexItemDetail[]>([]);
const isOfThisGame = ({ flavor }: CodexItemDetail): boolean => flavor === serviceFlavor.value;

/** The items that stand side by side, the one pinned first before the others. Each game has its own. */
export const compared = computed(() => pinned.value.filter(isOfThisGame));
export const isOpen = signal(false);

const telling = /^(\+|equip:|use:|[\d,]* ?armor|speed|[\d,]+\s*-\s*[\d,]+ damage)/i;

/** What tells two items apart. */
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
