import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import { selected } from "../clients";
import { realm, snapshot } from "./prices";

const prices = signal<ReadonlyMap<number, number>>(new Map());
let asked = new Set<number>();
let waiting: number[] = [];

/** Empty while the client has none. */
const market = computed(() =>
  snapshot.value?.hasData ? `${selected.value?.id}/${snapshot.value.activeRealm}` : "",
);
/** Whose prices these are; empty where they may be from any market. */
export const pricedRealm = computed(() => (market.value ? (snapshot.value?.activeRealm ?? "") : ""));
const scan = computed(() => market.value && `${market.value}/${snapshot.value?.lastScannedAt}`);

// A new scan is asked for everything again, and the old prices stay until then.
market.subscribe(() => void (prices.value = new Map()));
scan.subscribe(() => void (asked = new Set()));

/**
 * What an item costs on the market that one plays on, in copper; 0 while nobody is known to offer it there. Once it is
 * certain that there is no such market, it is what the codex says, which may be from any.
 */
export function priceOf(itemId: number, inCodex: number | null | undefined): number {
  if (!scan.value) return snapshot.loading.value ? 0 : (inCodex ?? 0);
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
  const found = await desktopApi.readMarketPrices(client, realm.value, itemIds).catch(() => null);
  if (!found || wanted !== market.value) return;
  prices.value = new Map([...prices.value, ...itemIds.map((id) => [id, found[id] ?? 0] as const)]);
}
