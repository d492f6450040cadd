import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { MarketSearchResult } from "../../bridge/records";
import { ownFirst } from "../answer";
import { perClient, selected, selectedId } from "../clients";
import { filter, shownList, tab } from "./lists";
import { askCodex, learned } from "./names";
import { realm, snapshot } from "./prices";
import type { MarketRow } from "./rows";

const typingPauseMs = 100;
const mostResults = 80;
const mostNames = 30;
const isUnnamed = (name: string) => name.startsWith("Item #");

export const signalFilter = signal("all");
export const sort = signal("dip");
export const found = perClient<MarketSearchResult | null>(null);

/** Names that were looked up, by item. */
const names = signal<Record<string, string>>({});
export const learnName = (itemId: number, name: string) =>
  void (names.value = { ...names.value, [itemId]: name });

export const foundRows = computed<MarketRow[]>(() =>
  (found.value?.items ?? []).map((trend) => ({
    itemId: trend.itemId,
    name: names.value[trend.itemId] ?? trend.name,
    category: trend.category,
    trend,
  })),
);

/** Changes with whatever asks for a new search; empty while nobody looks at the results. */
export const question = computed(() =>
  tab.value === "trends" && shownList.value === "all_ah"
    ? JSON.stringify([
        selectedId.value,
        realm.value,
        filter.value,
        signalFilter.value,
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
  const words = filter.value;
  const isAnswered = await results.ask(
    ownFirst((atOnce) =>
      desktopApi.searchAllMarketItems(client, realm.value, atOnce, {
        query: words,
        signalFilter: signalFilter.value,
        sortBy: sort.value,
        limit: mostResults,
      }),
    ),
  );
  if (!isAnswered) return;
  void askCodex(words);
  const unnamed = (results.value?.items ?? [])
    .filter(({ itemId, name }) => isUnnamed(name) && !names.value[itemId])
    .map(({ itemId }) => itemId);
  if (unnamed.length === 0) return;
  const learned = await desktopApi.resolveMarketItemNames(unnamed.slice(0, mostNames)).catch(() => ({}));
  names.value = { ...names.value, ...learned };
}
