import { signal } from "@preact/signals";
import type { CodexSearchResult } from "../../bridge/codex";
import { desktopApi } from "../../bridge/desktop";
import { webApi } from "../../bridge/web";
import { perClient, selected, serviceFlavor } from "../clients";

// The auction house only has the items' numbers. Their names come from the companion, the codex, Wowhead and other
// pages.

/** Increases with every name that the search did not know before. */
export const learned = signal(0);

export async function learnNames(names: Record<string, string> = {}): Promise<void> {
  const client = selected.value;
  if (!client) return;
  const isNews = await desktopApi.learnMarketItemNames(client, names).catch(() => false);
  if (isNews) learned.value++;
}

export const isUnnamed = (name: string): boolean => name.startsWith("Item #");

const downloaded = perClient<Record<string, string>>({});
const underWay = new Set<string>();
const mostNames = 30;

/** The row with its item's name, if that was downloaded since the row was read. */
export const withName = <Row extends { itemId: number; name: string }>(row: Row): Row =>
  isUnnamed(row.name) ? { ...row, name: downloaded.value[row.itemId] ?? row.name } : row;

/** Downloads the names of all items that are shown without one. */
export async function nameShown(rows: readonly { itemId: number; name: string }[]): Promise<void> {
  const client = selected.value;
  if (!client) return;
  const keyOf = (itemId: number) => `${client.id} ${itemId}`;
  const unnamed = rows
    .filter(({ itemId, name }) => isUnnamed(name) && !underWay.has(keyOf(itemId)))
    .map(({ itemId }) => itemId);
  unnamed.forEach((itemId) => underWay.add(keyOf(itemId)));
  for (let first = 0; first < unnamed.length; first += mostNames) {
    const wanted = unnamed.slice(first, first + mostNames);
    const names = await desktopApi.resolveMarketItemNames(wanted, client.flavor).catch(() => ({}));
    const known = downloaded.of(client);
    if (Object.keys(names).length > 0) known.set({ ...known.value, ...names });
    wanted.forEach((itemId) => underWay.delete(keyOf(itemId)));
  }
}

const asked = new Set<string>();
const shortest = 3;
const atMost = 40;

/** Asks the codex for items with these words in their names. Each text is only asked once. */
export async function askCodex(words: string): Promise<void> {
  const q = words.trim().toLowerCase();
  const question = `${serviceFlavor.value}/${q}`;
  if (q.length < shortest || /^\d+$/.test(q) || asked.has(question)) return;
  asked.add(question);
  const wanted = { q, kind: "item", flavor: serviceFlavor.value, limit: atMost };
  const found = await webApi.searchCodex<CodexSearchResult>(wanted).catch(() => {
    asked.delete(question);
    return [];
  });
  if (found.length > 0) await learnNames(Object.fromEntries(found.map(({ id, name }) => [id, name])));
}
