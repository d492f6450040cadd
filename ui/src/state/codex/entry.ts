import type { CodexItemDetail, EntityKind } from "../../bridge/codex";
import { webApi } from "../../bridge/web";
import type { Question } from "../answer";
import { serviceFlavor as flavor } from "../clients";
import type { CodexEntityRef } from "../page";
import { cachedCodexItem, itemCachePut } from "./entries";

const readers: Record<EntityKind, <Entry>(id: number, flavor: string) => Promise<Entry>> = {
  item: webApi.getCodexItem,
  spell: webApi.getCodexSpell,
  quest: webApi.getCodexQuest,
  npc: webApi.getCodexNpc,
  object: webApi.getCodexObject,
  area: webApi.getCodexArea,
};
const isEntityKind = (kind: string): kind is EntityKind => kind in readers;

/** Loads an entry again. If a tooltip has loaded the item before, it is shown at once. */
export const readEntry =
  ({ kind, id }: CodexEntityRef): Question<unknown> =>
  async (showSoFar) => {
    if (!isEntityKind(kind)) throw `The codex knows no entries of the kind "${kind}".`;
    if (kind !== "item") return readers[kind](id, flavor.value);
    const known = cachedCodexItem(id, flavor.value);
    if (known) showSoFar(known);
    const item = await webApi.getCodexItem<CodexItemDetail>(id, flavor.value);
    itemCachePut(item);
    return item;
  };
