import { type ByGame, gameOf } from "../../bridge/flavors";
import type { AppConfig, MarketListItem, MarketTrendItem } from "../../bridge/records";

const ofRaids = ["Cooldowns & Mats", "Herbs & Flasks", "Consumables"];
const ofAllTrades = [...ofRaids, "Mining & Bars", "Cloth & Leather", "Enchanting"];

/** The categories of the staples. */
export const stapleCategories: ByGame<readonly string[]> = {
  forever: ofAllTrades,
  era: ofRaids,
  burning_crusade: ofAllTrades,
  mists: ofAllTrades,
  retail: ofAllTrades,
};

export const stapleCategoriesOf = (flavor: string | null | undefined): readonly string[] => {
  const game = gameOf(flavor);
  return game ? stapleCategories[game] : [];
};

/** An item of a list. Without a trend, nobody has seen it for sale. */
export interface MarketRow {
  itemId: number;
  name: string;
  category: string;
  trend: MarketTrendItem | null;
}

interface Source {
  list: string;
  items: readonly MarketTrendItem[];
  config: AppConfig | null;
  watched: readonly number[];
  catalogue: readonly MarketListItem[];
  stapleCategories: readonly string[];
}

export const rowOfTrend = (trend: MarketTrendItem): MarketRow => ({
  itemId: trend.itemId,
  name: trend.name,
  category: trend.category,
  trend,
});

export function rowsOf({ list, items, config, watched, catalogue, stapleCategories }: Source): MarketRow[] {
  const trends = new Map(items.map((item) => [item.itemId, item]));
  const listed = (
    itemId: number,
    fallback: string,
    ...known: (Partial<MarketListItem> | undefined)[]
  ): MarketRow => {
    const trend = trends.get(itemId) ?? null;
    return {
      itemId,
      name: known.find((item) => item?.name)?.name ?? `Item #${itemId}`,
      category: known.find((item) => item?.category)?.category ?? fallback,
      trend,
    };
  };

  if (list === "watchlist") {
    const known = new Map(catalogue.map((item) => [item.itemId, item]));
    return watched.map((itemId) => listed(itemId, "Watchlist", trends.get(itemId), known.get(itemId)));
  }
  const custom = config?.customMarketLists.find(({ id }) => id === list);
  if (custom) return custom.items.map((item) => listed(item.itemId, "Custom", item, trends.get(item.itemId)));

  const extra = config?.extraStapleItems ?? [];
  const isExtra = ({ itemId }: MarketTrendItem) => extra.some((item) => item.itemId === itemId);
  const isStaple = ({ category }: MarketTrendItem) => stapleCategories.includes(category);
  const staples = items.some(isStaple) ? items.filter((item) => isStaple(item) || isExtra(item)) : items;
  const shown = staples.filter(({ itemId }) => !config?.hiddenStapleIds.includes(itemId)).map(rowOfTrend);
  const missing = extra.filter(({ itemId }) => !shown.some((row) => row.itemId === itemId));
  return [...shown, ...missing.map((item) => listed(item.itemId, "Custom", item))];
}
