import { batch, effect, signal } from "@preact/signals";
import type {
  CodexSearchResult,
  EntityKind,
  QuickSearch,
  ZoneOverview,
  ZoneSummary,
} from "../../bridge/codex";
import { desktopApi } from "../../bridge/desktop";
import type { MarketListItem } from "../../bridge/records";
import { webApi } from "../../bridge/web";
import { hasCloud } from "../account";
import { afterPause, answer, askAloud } from "../answer";
import { selected, serviceFlavor as flavor } from "../clients";
import { readNamed, suggested } from "../market/everything";
import { readCatalogue } from "../market/lists";
import { select } from "./route";

/** The kinds that can be searched. Factions, like zones, have their own list and no pages. */
export type SearchKind = EntityKind | "all" | "faction";

export const resultsAtMost = 60;
const typingPauseMs = 140;
const zonePauseMs = 10;

export const query = signal("");
export const kind = signal<SearchKind>("all");
/** Only results from this zone. */
export const zone = signal("");
/** Includes entries that no player has seen in the game yet. */
export const includeUnverified = signal(true);
export const viewMode = signal<"list" | "cards">("list");

export const results = answer<CodexSearchResult[]>([]);
export const zones = answer<ZoneSummary[]>([]);

/** Only these kinds have places in the game's world. */
const withPlaces: SearchKind[] = ["all", "quest", "npc", "object"];
const isItemOrSpell = (wanted: SearchKind): boolean => wanted === "item" || wanted === "spell";

/** A new search text closes the open entry, so that the player sees the results. */
let typed = "";
effect(() => {
  if (query.value === typed) return;
  typed = query.value;
  select(null);
});

export function chooseKind(wanted: SearchKind): void {
  batch(() => {
    kind.value = wanted;
    if (isItemOrSpell(wanted)) zone.value = "";
    select(null);
  });
}

export function searchQuickly({ kind: wanted, q }: QuickSearch): void {
  kind.value = wanted;
  query.value = q;
}

export function chooseZone(name: string): void {
  zone.value = zone.value === name ? "" : name;
  select(null);
}

/** Opens everything that is known in a zone, and clears the search. */
export function openZone(name: string): void {
  if (!name.trim()) return;
  batch(() => {
    if (!withPlaces.includes(kind.value)) kind.value = "all";
    zone.value = name.trim();
    query.value = "";
    select(null);
  });
}

const whenTyped = afterPause();
/** The question to which the results belong, or will belong. */
let asked = "";
let arriving: Promise<unknown> = Promise.resolve();

export function search(): void {
  const text = query.value.trim();
  const wanted = {
    q: text,
    kind: kind.value,
    flavor: flavor.value,
    zone: zone.value,
    limit: resultsAtMost,
    includeUnverified: includeUnverified.value,
  };
  // If the player returns from an entry, the old results are shown.
  const question = JSON.stringify(wanted);
  if (question === asked && !results.problem.value) return;
  asked = question;
  whenTyped.stop();
  if (!text && !zone.value) return results.forget();
  arriving = askAloud(results, () =>
    whenTyped.ask(text ? typingPauseMs : zonePauseMs, async () => webApi.searchCodex(wanted)),
  );
}

/** Opens the entry with exactly this name, or else the first result, as soon as the search has ended. */
export async function openFirst(): Promise<void> {
  if (kind.value === "faction" || !query.value.trim()) return;
  if (kind.value === "area") {
    const [area] = await readAreas().catch(() => []); // the list says why there are no results
    return area && select({ kind: "area", id: area.areaId });
  }
  search();
  const wanted = asked;
  await arriving;
  const named = query.value.trim().toLowerCase();
  const first = results.value.find(({ name }) => name.toLowerCase() === named) ?? results.value[0];
  if (first && asked === wanted) select({ kind: first.kind, id: first.id });
}

/** Repeats the last search. */
export function searchAgain(): void {
  asked = "";
  search();
}

const fewItems = 8;

/** The market knows only the names of items. */
const asResult = ({ itemId, name, category }: MarketListItem): CodexSearchResult => ({
  kind: "item",
  id: itemId,
  name,
  subtitle: category ?? "",
  quality: 1,
  icon: "",
  level: 0,
  reqLevel: 0,
  zone: "",
  matchedLine: "",
  faction: "",
});

/** Finds items by name. Without a Tallowick Cloud, these are the market's, and others by their number or link. */
export async function findItems(text: string): Promise<CodexSearchResult[]> {
  if (hasCloud.value)
    return webApi.searchCodex({ q: text, kind: "item", flavor: flavor.value, limit: fewItems });
  const client = selected.value;
  if (client) await readCatalogue(client);
  const named = suggested(text, await readNamed(text)).slice(0, fewItems);
  const found = named.length > 0 ? named : [await desktopApi.resolveMarketItem(text, client)];
  return found.map(asResult);
}

export const loadZones = () => zones.ask(() => webApi.listCodexZones(flavor.value));

export const readZone = () => webApi.getCodexZoneOverview<ZoneOverview>(zone.value, flavor.value);

export async function readQuickSearches(): Promise<QuickSearch[]> {
  const config = await webApi.getCodexConfig<{ quickSearches?: QuickSearch[] | null }>(flavor.value);
  return config.quickSearches ?? [];
}

export const readAreas = () => webApi.listCodexAreas({ flavor: flavor.value, q: query.value, limit: 200 });
export const readFactions = () =>
  webApi.listCodexFactions({ flavor: flavor.value, q: query.value, limit: 150 });
