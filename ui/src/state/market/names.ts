import { signal } from "@preact/signals";
import type { CodexSearchResult } from "../../bridge/codex";
import { desktopApi } from "../../bridge/desktop";
import { webApi } from "../../bridge/web";
import { selected, serviceFlavor } from "../clients";

// The auction house only has the items' numbers. Their names come from the companion, the codex and other pages.

/** Increases with every name that the search did not know before. */
export const learned = signal(0);

export async function learnNames(names: Record<string, string> = {}): Promise<void> {
  const client = selected.value;
  if (!client) return;
  const isNews = await desktopApi.learnMarketItemNames(client, names).catch(() => false);
  if (isNews) learned.value++;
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
