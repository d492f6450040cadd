import { signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { ItemCandleHistory, MarketListItem } from "../../bridge/records";
import { answer, ownFirst } from "../answer";
import { selected } from "../clients";
import * as overlays from "../overlays";
import { realm } from "./prices";

export const shownItem = signal<MarketListItem | null>(null);
export const days = signal(30);
export const history = answer<ItemCandleHistory | null>(null);

export function openCandles(item: MarketListItem, span = 30): void {
  const client = selected.value;
  if (!client) return;
  if (shownItem.value?.itemId !== item.itemId) history.forget();
  shownItem.value = item;
  days.value = span;
  if (!overlays.isOpen("marketCandles")) overlays.open("marketCandles", history.forget);
  void history.ask(
    ownFirst((atOnce) => desktopApi.getItemCandles(client, realm.value, item.itemId, span, atOnce)),
  );
}
