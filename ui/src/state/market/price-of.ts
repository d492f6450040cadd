import { computed, effect, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import { selected } from "../clients";
import { realm, snapshot } from "./prices";

const prices = signal<ReadonlyMap<number, number>>(new Map());
let asked = new Set<number>();
let waiting: number[] = [];

/** Changes with whatever changes the prices; empty while the client has no market. */
const market = computed(() => {
  const { hasData = false, activeRealm = "", lastScannedAt = 0 } = snapshot.value ?? {};
  return hasData ? `${selected.value?.id}/${activeRealm}/${lastScannedAt}` : "";
});

effect(() => {
  if (market.value) asked = new Set();
  prices.value = new Map();
});

/**
 * What an item costs on the market that one plays on, in copper; 0 while nobody is known to offer it there. Without a
 * market it is what the codex says, which may be from any.
 */
export function priceOf(itemId: number, inCodex: number | null | undefined): number {
  if (!market.value) return inCodex ?? 0;
  if (!asked.has(itemId)) {
    asked.add(itemId);
    if (waiting.push(itemId) === 1) queueMicrotask(askForAll);
  }
  return prices.value.get(itemId) ?? 0;
}

async function askForAll(): Promise<void> {
  const [client, wanted, itemIds] = [selected.value, market.value, waiting];
  waiting = [];
  if (!client) return;
  const found = await desktopApi.readMarketPrices(client, realm.value, itemIds).catch(() => ({}));
  if (wanted !== market.value) return;
  const news = Object.entries(found).map(([id, copper]) => [Number(id), copper] as const);
  if (news.length > 0) prices.value = new Map([...prices.value, ...news]);
}
