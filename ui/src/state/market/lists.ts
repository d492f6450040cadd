import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type {
  AppConfig,
  CustomMarketList,
  MarketListItem,
  MarketTrendItem,
  WowClient,
} from "../../bridge/records";
import { countLabel } from "../../format";
import { perClient, selected, selectedId } from "../clients";
import { changeConfig, config } from "../config";
import { draftIn } from "../drafts";
import * as overlays from "../overlays";
import { askFirst } from "../question";
import { attempt, friendlyError, showInfo } from "../toast";
import { during } from "../work";
import { askCodex, learnNames, withName } from "./names";
import { loadMarket, snapshot, watch, watched } from "./prices";
import { rowsOf, stapleCategoriesOf, type MarketRow } from "./rows";
import { finder } from "../../words";

export type MarketTab = "trends" | "cooldowns" | "raid";
export const tab = signal<MarketTab>("trends");

/** "staples", "watchlist", "all_ah", or the id of a list that the player made. */
export const shownList = signal("staples");
export const category = signal<string>("All");
export const filter = signal("");

export const catalogue = perClient<MarketListItem[]>([]);
export const customLists = computed(() => config.value?.customMarketLists ?? []);
export const customList = computed(() => customLists.value.find(({ id }) => id === shownList.value) ?? null);
export const listName = computed(
  () => customList.value?.name ?? (shownList.value === "watchlist" ? "Watchlist" : "Staples"),
);

const staples = computed(() => stapleCategoriesOf(selected.value?.flavor));
export const categories = computed(() => ["All", ...staples.value]);

/**
 * The rows of the chosen list. While the whole auction house is shown, which has its own search, these are the staples.
 */
const listed = computed<MarketRow[]>(() =>
  rowsOf({
    list: shownList.value,
    items: snapshot.value?.items ?? [],
    config: config.value,
    watched: watched.value,
    catalogue: catalogue.value,
    stapleCategories: staples.value,
  }).map(withName),
);

/** The catalogue's names are English. The shown ones are in the language of the player's game. */
const englishNames = computed(() => new Map(catalogue.value.map(({ itemId, name }) => [itemId, name])));

/** The rows that the page shows. */
export const rows = computed<MarketRow[]>(() => {
  const finds = finder(filter.value);
  const isShown = (row: MarketRow) =>
    (shownList.value !== "staples" || category.value === "All" || row.category === category.value) &&
    finds(row.name, englishNames.value.get(row.itemId));
  return listed.value.filter(isShown);
});

export const withSignal = (signal: string, among: readonly MarketRow[]): MarketRow[] =>
  among.filter(({ trend }) => trend?.signal === signal);
/** The items of the chosen list that are cheap now. The sidebar counts them on every page. */
export const dips = computed(() => withSignal("buy", listed.value));

export async function readCatalogue(client: WowClient): Promise<void> {
  const items = catalogue.of(client);
  if (!items.isKnown.value) await items.ask(() => desktopApi.getMarketCatalog(client.flavor));
}

export function openClient(): void {
  const client = selected.value;
  if (!client) return;
  void readCatalogue(client);
  void learnNames();
  void loadMarket(client);
}

// --- Changing the lists ---

/** Saves a change of the lists. The message appears after it was saved. */
const save = (change: (config: AppConfig) => Partial<AppConfig>, news?: string) =>
  attempt(async () => {
    await changeConfig(change(config.value!));
    if (news) showInfo(news);
    void loadMarket();
  });

const changeItems = (id: string, change: (items: MarketListItem[]) => MarketListItem[], news?: string) =>
  save(
    ({ customMarketLists }) => ({
      customMarketLists: customMarketLists.map((list) =>
        list.id === id ? { ...list, items: change(list.items) } : list,
      ),
    }),
    news,
  );

const without = (items: MarketListItem[], itemId: number) => items.filter((item) => item.itemId !== itemId);

export function addItem({ itemId, name, category }: MarketListItem | MarketTrendItem): Promise<boolean> {
  const item: MarketListItem = { itemId, name, category };
  const add = (items: MarketListItem[]) =>
    items.some((other) => other.itemId === itemId) ? items : [...items, item];
  const shownName = name || `Item #${itemId}`;
  if (listed.value.some((row) => row.itemId === itemId)) {
    showInfo(`${shownName} is already in ${listName.value}`);
    return Promise.resolve(true);
  }
  const told = `Added ${shownName}`;
  if (customList.value) return changeItems(customList.value.id, add, told);
  if (shownList.value === "watchlist" && !watched.value.includes(itemId)) watch(itemId, true);
  return save(
    ({ hiddenStapleIds, extraStapleItems }) => ({
      hiddenStapleIds: hiddenStapleIds.filter((id) => id !== itemId),
      extraStapleItems: add(extraStapleItems),
    }),
    `${told} to Staples`,
  );
}

export function removeItem(itemId: number): void {
  if (shownList.value === "watchlist") return watch(itemId, false);
  if (customList.value) return void changeItems(customList.value.id, (items) => without(items, itemId));
  void save(({ hiddenStapleIds, extraStapleItems }) => ({
    hiddenStapleIds: [...new Set([...hiddenStapleIds, itemId])],
    extraStapleItems: without(extraStapleItems, itemId),
  }));
}

const resetStaples = () =>
  save(() => ({ hiddenStapleIds: [], extraStapleItems: [] }), "Restored the built-in Staples");

/** Asks first if the player has added items, because these would be lost. */
export function askToResetStaples(): void {
  const own = config.value?.extraStapleItems ?? [];
  if (own.length === 0) return void resetStaples();
  askFirst({
    title: "Restore the built-in Staples?",
    text: `${countLabel(own.length, "item")} that you added leave the list.`,
    answer: "Restore",
    run: resetStaples,
  });
}

async function deleteList({ id, name }: CustomMarketList): Promise<void> {
  const isDeleted = await save(
    ({ customMarketLists }) => ({ customMarketLists: customMarketLists.filter((list) => list.id !== id) }),
    `Deleted "${name}"`,
  );
  if (isDeleted && shownList.value === id) shownList.value = "staples";
}

export function askToDeleteList(list: CustomMarketList): void {
  if (list.items.length === 0) return void deleteList(list);
  askFirst({
    title: `Delete "${list.name}"?`,
    text: `The list with its ${countLabel(list.items.length, "item")} is gone then.`,
    answer: "Delete",
    run: () => deleteList(list),
  });
}

// --- The dialog that names a list ---

/** The list whose name is being changed; null for a new list. */
export const renamed = signal<string | null>(null);
export const listDraft = () =>
  draftIn(`market list ${renamed.value ?? ""}`, {
    name: customLists.value.find(({ id }) => id === renamed.value)?.name ?? "",
  });

export function openListDialog(id: string | null = null): void {
  renamed.value = id;
  overlays.open("marketList");
}

export async function saveListName(): Promise<void> {
  const draft = listDraft();
  const name = draft.fields.name.trim();
  if (!name) return;
  const renamedId = renamed.value; // by the time the disk is ready, the dialog may be open for another list
  const id = renamedId ?? `ml-${Date.now()}`;
  const closeDialog = overlays.closerOf("marketList");
  const isSaved = await draft.send(() =>
    save(
      ({ customMarketLists: lists }) => ({
        customMarketLists: renamedId
          ? lists.map((list) => (list.id === id ? { ...list, name } : list))
          : [...lists, { id, name, items: [] }],
      }),
      renamedId ? `Renamed list to "${name}"` : `Created market list "${name}"`,
    ),
  );
  if (isSaved && closeDialog()) shownList.value = id;
}

// --- The dialog that adds an item ---

export const itemInput = signal("");
export const lookingUp = signal(false);
export const lookupProblem = signal("");

export function openAddDialog(): void {
  itemInput.value = lookupProblem.value = "";
  overlays.open("marketAddItem");
}

export async function lookUpItem(): Promise<void> {
  const wanted = itemInput.value; // the player may have typed more meanwhile
  if (!wanted.trim()) return;
  const client = selected.value;
  const closeDialog = overlays.closerOf("marketAddItem");
  await during(lookingUp, true, async () => {
    lookupProblem.value = "";
    try {
      if (!wanted.includes("item=")) await askCodex(wanted); // the codex knows more names than the core
      const item = await desktopApi.resolveMarketItem(wanted, client);
      // If the player has closed the dialog or selected another game meanwhile, the item is not added.
      if (client?.id !== selectedId.value || !closeDialog()) return;
      await addItem(item);
    } catch (failure) {
      lookupProblem.value = friendlyError(failure);
    }
  });
}
