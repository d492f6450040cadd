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
import { countLabel } from "../../format";
import { ownFirst } from "../answer";
import { perClient, selected, selectedId } from "../clients";
import { changeConfig, config } from "../config";
import { showError, showInfo } from "../toast";
import { during } from "../work";
import { raidItems } from "./raid-shopping";

export const snapshot = perClient<MarketSnapshot | null>(null);
export const refreshing = signal(false);

/** The realm that the player chose; without a choice the core takes the one that is played. */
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

/** All that is followed beyond the staples: of two entries for an item the first one holds. */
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

/** Sends new scans to the server, if there are any. Its event tells of them; a failure waits for the next time. */
export const checkUpload = (client: WowClient, preferred: string | null = null) =>
  desktopApi.checkMarketAutoSync(client, preferred).catch(() => null);

/** No price of the old realm stands under the new one's name, however long the server takes. */
function leaveRealm(client: WowClient, chosen: string): void {
  const market = snapshot.of(client);
  const unknown = { hasData: false, source: "", lastScannedAt: null, totalScannedItems: 0 };
  const { value } = market;
  market.forget(value && { ...value, ...unknown, activeRealm: chosen, items: [], cooldownProfits: [] });
}

/** The market that one plays on, for every page. */
export async function chooseRealm(chosen: string): Promise<void> {
  const client = selected.value;
  if (!client) return;
  const saved = changeConfig(({ marketSelectedRealms }) => ({
    marketSelectedRealms: { ...marketSelectedRealms, [client.id]: chosen },
  }));
  saved.catch(showError);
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

export function showUpload({ clientId, uploaded, uploadedRealms, totalAccepted }: MarketAutoUpload): void {
  if (!uploaded) return;
  if (clientId === selectedId.value) void loadMarket();
  const realms = uploadedRealms.length > 0 ? ` for ${uploadedRealms.join(", ")}` : "";
  showInfo(`Auto-uploaded market scan${realms} (${countLabel(totalAccepted, "item")})`);
}
