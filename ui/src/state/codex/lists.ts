import { computed, signal } from "@preact/signals";
import { readStoredJson, store } from "../../bridge/storage";
import { serviceFlavor as flavor } from "../clients";
import { countLabel } from "../../format";
import { newId } from "../keyed";
import { askFirst } from "../question";
import { showError, showInfo } from "../toast";

// Lists of items that the player watches. They are stored by the page, separately for each flavor.

export interface CodexList {
  id: string;
  name: string;
  /** The item that was added last comes first. */
  itemIds: number[];
  /** In milliseconds since 1970. */
  createdAt?: number;
}

const changed = "tw-codex-lists-changed";
export const longestName = 48;
const anyFlavor = "forever";
const storageKey = (flavor: string): string => `tw_market_lists_v1:${flavor || anyFlavor}`;

const tidyName = (name: string): string => name.trim().slice(0, longestName).trimEnd() || "Untitled List";
const tidyIds = (ids: readonly unknown[]): number[] => [
  ...new Set(ids.filter((id): id is number => typeof id === "number" && Number.isFinite(id) && id > 0)),
];

function tidyList(stored: unknown): CodexList[] {
  const { id, name, itemIds, createdAt } = (stored ?? {}) as Record<string, unknown>;
  if (typeof id !== "string" || typeof name !== "string" || !Array.isArray(itemIds)) return [];
  const list = { id, name: tidyName(name), itemIds: tidyIds(itemIds) };
  return [typeof createdAt === "number" ? { ...list, createdAt } : list];
}

export function readCodexLists(flavor: string): CodexList[] {
  const stored = readStoredJson(storageKey(flavor));
  return Array.isArray(stored) ? stored.flatMap(tidyList) : [];
}

/** Returns whether the lists were stored. */
function writeCodexLists(flavor: string, lists: readonly CodexList[]): boolean {
  if (!store(storageKey(flavor), JSON.stringify(lists))) return false;
  dispatchEvent(new CustomEvent(changed, { detail: { flavor: flavor || anyFlavor } }));
  return true;
}

// --- The lists of the client's flavor ---

const changes = signal(0);
const reread = () => void changes.value++;
addEventListener(changed, (event) => {
  if ((event as CustomEvent<{ flavor?: string }>).detail?.flavor === flavor.value) reread();
});
addEventListener("storage", ({ key }) => {
  if (key === null || key === storageKey(flavor.value)) reread();
});

/** The stored lists. Another page may change them, too. */
export const lists = computed(() => (changes.value, readCodexLists(flavor.value)));

/** Makes a change and shows a message after it was stored. */
function storeLists(next: readonly CodexList[], told: string): boolean {
  const isStored = writeCodexLists(flavor.value, next);
  if (isStored) showInfo(told);
  else showError("The list could not be saved: there is no room left for it.");
  return isStored;
}

/** Returns the new list, if it could be stored. */
export function createCodexList(name: string, itemIds: number[] = [], told?: string): CodexList | null {
  const list = {
    id: newId("list"),
    name: tidyName(name),
    itemIds: tidyIds(itemIds),
    createdAt: Date.now(),
  };
  return storeLists([list, ...lists.value], told ?? `Created list "${list.name}"`) ? list : null;
}

const deleteCodexList = ({ id, name }: CodexList): boolean =>
  storeLists(
    lists.value.filter((list) => list.id !== id),
    `Deleted list "${name}"`,
  );

const withItems = (id: string, next: (itemIds: number[]) => number[]): CodexList[] =>
  lists.value.map((list) => (list.id === id ? { ...list, itemIds: tidyIds(next(list.itemIds)) } : list));

export const addItemToList = ({ id, name }: CodexList, itemId: number, itemName: string): boolean =>
  storeLists(
    withItems(id, (ids) => (ids.includes(itemId) ? ids : [itemId, ...ids])),
    `Added ${itemName} to "${name}"`,
  );

export const removeItemFromList = ({ id, name }: CodexList, itemId: number, itemName: string): boolean =>
  storeLists(
    withItems(id, (ids) => ids.filter((one) => one !== itemId)),
    `Removed ${itemName} from "${name}"`,
  );

export const toggleItemInList = (list: CodexList, itemId: number, itemName: string): boolean =>
  (list.itemIds.includes(itemId) ? removeItemFromList : addItemToList)(list, itemId, itemName);

/** The list that the codex shows if there is no search. */
export const openListId = signal<string | null>(null);
/** Undefined if another game is selected, because each game has its own lists. */
export const openList = computed(() => lists.value.find(({ id }) => id === openListId.value));

export function askToDelete(list: CodexList): void {
  const forget = () => {
    if (deleteCodexList(list)) openListId.value = null;
  };
  if (list.itemIds.length === 0) return forget();
  askFirst({
    title: `Delete "${list.name}"?`,
    text: `The list with its ${countLabel(list.itemIds.length, "item")} is gone then.`,
    answer: "Delete",
    run: forget,
  });
}
