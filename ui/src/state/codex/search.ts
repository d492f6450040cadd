import { batch, effect, signal } from "@preact/signals";
import type {
  CodexSearchResult,
  EntityKind,
  QuickSearch,
  ZoneOverview,
  ZoneSummary,
} from "../../bridge/codex";
import { webApi } from "../../bridge/web";
import { afterPause, answer, askAloud } from "../answer";
import { serviceFlavor as flavor } from "../clients";
import { select } from "./route";

/** What is looked for. Factions have a list of their own, as zones do, and open nothing. */
export type SearchKind = EntityKind | "all" | "faction";

export const resultsAtMost = 60;
const typingPauseMs = 140;
const zonePauseMs = 10;

export const query = signal("");
export const kind = signal<SearchKind>("all");
/** Only what is found in this zone. */
export const zone = signal("");
/** With what nobody has seen in the game yet. */
export const includeUnverified = signal(true);
export const viewMode = signal<"list" | "cards">("list");

export const results = answer<CodexSearchResult[]>([]);
export const zones = answer<ZoneSummary[]>([]);

/** Of whom it is known where they are. */
const withPlaces: SearchKind[] = ["all", "quest", "npc", "object"];
const isItemOrSpell = (wanted: SearchKind): boolean => wanted === "item" || wanted === "spell";

/** A new word closes the open entry, so that the player sees what is found. */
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

/** Leads from the name of a zone to everything that is known there, whatever was looked for. */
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
/** What the results answer, or will. */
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
  // A player who comes back from an entry finds the results as they were.
  const question = JSON.stringify(wanted);
  if (question === asked && !results.problem.value) return;
  asked = question;
  whenTyped.stop();
  if (!text && !zone.value) return results.forget();
  arriving = askAloud(results, () =>
    whenTyped.ask(text ? typingPauseMs : zonePauseMs, async () => webApi.searchCodex(wanted)),
  );
}

/** Opens what has the wanted name, or else what is found first, as soon as that is known. */
export async function openFirst(): Promise<void> {
  if (kind.value === "faction" || !query.value.trim()) return;
  if (kind.value === "area") {
    const [area] = await readAreas().catch(() => []); // the list tells why there are none
    return area && select({ kind: "area", id: area.areaId });
  }
  search();
  const wanted = asked;
  await arriving;
  const named = query.value.trim().toLowerCase();
  const first = results.value.find(({ name }) => name.toLowerCase() === named) ?? results.value[0];
  if (first && asked === wanted) select({ kind: first.kind, id: first.id });
}

/** Asks the same question once more. */
export function searchAgain(): void {
  asked = "";
  search();
}

export const findItems = async (text: string): Promise<CodexSearchResult[]> => {
  const wanted = { q: text, kind: "item", flavor: flavor.value, limit: 8 };
  return webApi.searchCodex(wanted);
};

export const loadZones = () => zones.ask(() => webApi.listCodexZones(flavor.value));

export const readZone = () => webApi.getCodexZoneOverview<ZoneOverview>(zone.value, flavor.value);

export async function readQuickSearches(): Promise<QuickSearch[]> {
  const config = await webApi.getCodexConfig<{ quickSearches?: QuickSearch[] | null }>(flavor.value);
  return config.quickSearches ?? [];
}

export const readAreas = () => webApi.listCodexAreas({ flavor: flavor.value, q: query.value, limit: 200 });
export const readFactions = () =>
  webApi.listCodexFactions({ flavor: flavor.value, q: query.value, limit: 150 });
