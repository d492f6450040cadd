import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { MarketPrice } from "../../bridge/records";
import { selected } from "../clients";
import { realm, snapshot } from "./prices";

const prices = signal<ReadonlyMap<number, MarketPrice | undefined>>(new Map());
let asked = new Set<number>();
let waiting: number[] = [];

/** The client's market; empty if it has none. */
const market = computed(() =>
  snapshot.value?.hasData ? `${selected.value?.id}/${snapshot.value.activeRealm}` : "",
);
/** The realm of the prices. Empty if they may come from any market. */
export const pricedRealm = computed(() => (market.value ? (snapshot.value?.activeRealm ?? "") : ""));
const scan = computed(() => market.value && `${market.value}/${snapshot.value?.lastScannedAt}`);

// After a new scan, all prices are asked for again. The old ones stay until the new ones arrive.
market.subscribe(() => void (prices.value = new Map()));
scan.subscribe(() => void (asked = new Set()));

/**
 * An item's price in copper on the player's own market, or 0 if nobody is known to sell it there. If there is no such
 * market, the price from the codex is used, which may come from any market.
 */
export function priceOf(itemId: number, inCodex: number | null | undefined): number {
  if (!scan.value) return snapshot.loading.value ? 0 : (inCodex ?? 0);
  if (!asked.has(itemId)) {
    asked.add(itemId);
    if (waiting.push(itemId) === 1) queueMicrotask(askForAll);
  }
  return prices.value.get(itemId)?.copper ?? 0;
}

/** When an old price was seen. Nothing for today's prices, and for those from the codex. */
export function oldPriceOf(itemId: number): MarketPrice | null {
  const price = scan.value ? prices.value.get(itemId) : undefined;
  return price?.isOld ? price : null;
}

async function askForAll(): Promise<void> {
  const [client, wanted, itemIds] = [selected.value, market.value, waiting];
  waiting = [];
  if (!client) return;
  const found = await desktopApi.readMarketPrices(client, realm.value, itemIds).catch(() => null);
  if (!found || wanted !== market.value) return;
  prices.value = new Map([...prices.value, ...itemIds.map((id) => [id, found[id]] as const)]);
}
