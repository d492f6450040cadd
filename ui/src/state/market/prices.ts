import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type {
  AppConfig,
  MarketAutoUpload,
  MarketListItem,
  MarketSnapshot,
  WowClient,
} from "../../bridge/records";
import { readStoredJson, store } from "../../bridge/storage";
import { ownFirst } from "../answer";
import { perClient, selected, selectedId } from "../clients";
import { changeConfig, config } from "../config";
import { showError } from "../toast";
import { during } from "../work";
import { raidItems } from "./raid-shopping";

export const snapshot = perClient<MarketSnapshot | null>(null);
export const refreshing = signal(false);

/**
 * Whether the prices are another realm's, because there are none of the player's own. They are only a guide then, without
 * advice to buy or to sell.
 */
export const isForeign = (market: MarketSnapshot | null): boolean => typeof market?.missingRealm === "string";

/** The realm that the player chose. Without a choice, the core uses the one on which the player plays. */
const realmOf = (clientId: string): string | null => config.value?.marketSelectedRealms[clientId] ?? null;
export const realm = computed(() => realmOf(selectedId.value));

// --- The items that the player follows ---

const watchlistKey = "tw:marketWatchlist";

function readWatchlist(): number[] {
  const stored = readStoredJson(watchlistKey);
  return Array.isArray(stored) ? stored.filter((id) => typeof id === "number") : [];
}

export const watched = signal(readWatchlist());

export function watch(itemId: number, wanted: boolean): void {
  const others = watched.value.filter((id) => id !== itemId);
  watched.value = wanted ? [...others, itemId] : others;
  store(watchlistKey, JSON.stringify(watched.value));
  if (wanted) void loadMarket();
}

/** All items that the player watches, without the staples. If an item is there twice, the first entry counts. */
function followedItems(settings: AppConfig | null, watchedIds: readonly number[]): MarketListItem[] {
  const items = new Map<number, MarketListItem>();
  const listed = [
    ...(settings?.extraStapleItems ?? []),
    ...(settings?.customMarketLists ?? []).flatMap((list) => list.items),
    ...watchedIds.map((itemId) => ({ itemId, name: "", category: "Watchlist" })),
  ];
  for (const item of listed) if (!items.has(item.itemId)) items.set(item.itemId, item);
  return [...items.values()];
}

// --- Prices ---

export async function loadMarket(client = selected.value): Promise<void> {
  if (!client) return;
  const followed = followedItems(config.value, watched.value);
  const ofRaids = raidItems(client.flavor).map((itemId) => ({ itemId, name: "", category: "Raid" }));
  const wanted = [...followed, ...ofRaids];
  await snapshot
    .of(client)
    .ask(ownFirst((atOnce) => desktopApi.readMarketSnapshot(client, realmOf(client.id), wanted, atOnce)));
}

/** Uploads new scans, if there are any. After a failure it is tried again later. */
export const checkUpload = (client: WowClient, preferred: string | null = null) =>
  desktopApi.checkMarketAutoSync(client, preferred).catch(() => null);

/** Removes the former realm's prices at once, so that they never appear under the name of the new realm. */
function leaveRealm(client: WowClient, chosen: string): void {
  const market = snapshot.of(client);
  const unknown = {
    hasData: false,
    source: "",
    missingRealm: null,
    lastScannedAt: null,
    totalScannedItems: 0,
  };
  const { value } = market;
  market.forget(value && { ...value, ...unknown, activeRealm: chosen, items: [], cooldownProfits: [] });
}

/** The market of the realm on which the player plays. All pages use it. */
export async function chooseRealm(chosen: string): Promise<void> {
  const client = selected.value;
  if (!client) return;
  changeConfig({ marketSelectedRealms: { [client.id]: chosen } }).catch(showError);
  leaveRealm(client, chosen);
  await loadMarket(client);
  await checkUpload(client, chosen);
}

export async function refresh(): Promise<void> {
  const client = selected.value;
  if (!client) return;
  const both = () => Promise.all([loadMarket(client), checkUpload(client, realm.value)]);
  await during(refreshing, true, both);
}

/** The core has uploaded scans. The market's page tells when. */
export function showUpload({ clientId, uploaded }: MarketAutoUpload): void {
  if (uploaded && clientId === selectedId.value) void loadMarket();
}
