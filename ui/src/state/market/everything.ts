import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { MarketListItem, MarketSearchResult } from "../../bridge/records";
import { ownFirst } from "../answer";
import { perClient, selected, selectedId } from "../clients";
import { marketItem } from "../page";
import { catalogue, filter, rows, shownList, tab } from "./lists";
import { askCodex, isUnnamed, learned, learnNames, withName } from "./names";
import { isForeign, realm, snapshot } from "./prices";
import { rowOfTrend, type MarketRow } from "./rows";
import { finder } from "../../words";

const typingPauseMs = 100;
const mostResults = 80;

export const signalFilter = signal("all");
export const sort = signal("dip");
/** The result of a search in the whole auction house, with the words that were searched for. */
export const found = perClient<(MarketSearchResult & { words: string }) | null>(null);

export const foundRows = computed<MarketRow[]>(() =>
  (found.value?.activeRealm === snapshot.value?.activeRealm ? (found.value?.items ?? []) : [])
    .map(rowOfTrend)
    .map(withName),
);

const isShown = computed(() => shownList.value === "all_ah");
const wantedSignal = computed(() =>
  isShown.value && !isForeign(snapshot.value) ? signalFilter.value : "all",
);

/** An item that is missing in a list may still be for sale. */
const isMissed = computed(() => filter.value.trim() !== "" && rows.value.length === 0);
export const foundElsewhere = computed(() =>
  isMissed.value && found.value?.words === filter.value ? found.value.totalMatched : 0,
);

export function showEverywhere(): void {
  signalFilter.value = "all";
  shownList.value = "all_ah";
}

/** If a search finds nothing, the items whose name nobody knows yet. Only their numbers find them. */
export const unnamed = computed(() =>
  found.value?.words === filter.value && !/^\s*\d+\s*$/.test(filter.value) ? (found.value.unnamed ?? 0) : 0,
);

const mostSuggestions = 40;

/** The items that a player may mean. The catalogue's come first, then all others that are for sale. */
export function suggested(words: string, named: readonly MarketListItem[]): MarketListItem[] {
  const finds = finder(words);
  const known = catalogue.value.filter(({ itemId, name, category }) => finds(name, category, `${itemId}`));
  const others = named.filter(({ itemId }) => !known.some((item) => item.itemId === itemId));
  return [...known, ...others].slice(0, mostSuggestions);
}

/** What is for sale under such a name, the most traded first. */
export async function readNamed(words: string): Promise<MarketListItem[]> {
  const client = selected.value;
  if (!client || !words.trim()) return [];
  const atOnce = true;
  const { items } = await desktopApi.searchAllMarketItems(client, realm.value, atOnce, {
    query: words,
    signalFilter: "all",
    sortBy: "qty",
    limit: mostResults,
    itemId: null,
  });
  return items.map(withName).filter(({ name }) => !isUnnamed(name));
}

/** The item that another page named. Its name there may be in another language than here, so its number is searched. */
const meant = signal<{ name: string; id?: number } | null>(null);
const wantedId = computed(() => (meant.value?.name === filter.value ? (meant.value.id ?? null) : null));

/** If another page named an item, searches for it. */
export function openPage(): void {
  if (!marketItem.value) return;
  const { name, id } = marketItem.value;
  meant.value = marketItem.value;
  marketItem.value = null;
  tab.value = "trends";
  showEverywhere();
  if (id) void learnNames({ [id]: name });
  filter.value = name;
}

/** Changes if a new search is needed. Empty while the results are not shown. */
export const question = computed(() =>
  tab.value === "trends" && (isShown.value || isMissed.value)
    ? JSON.stringify([
        selectedId.value,
        realm.value,
        filter.value,
        wantedId.value,
        wantedSignal.value,
        sort.value,
        snapshot.value?.lastScannedAt,
        learned.value,
      ])
    : "",
);

let pause: ReturnType<typeof setTimeout> | undefined;

export function searchSoon(): void {
  clearTimeout(pause);
  if (question.value) pause = setTimeout(search, typingPauseMs);
}

async function search(): Promise<void> {
  const client = selected.value;
  if (!client) return;
  const results = found.of(client);
  const [words, itemId] = [filter.value, wantedId.value];
  const isAnswered = await results.ask(
    ownFirst(async (atOnce) => ({
      ...(await desktopApi.searchAllMarketItems(client, realm.value, atOnce, {
        query: words,
        signalFilter: wantedSignal.value,
        sortBy: sort.value,
        limit: mostResults,
        itemId,
      })),
      words,
    })),
  );
  if (isAnswered && !itemId) void askCodex(words);
}
