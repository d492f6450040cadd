import type { CodexItem, CodexSpell } from "../../bridge/codex";
import { kindOf } from "../../bridge/shell";
import { webApi } from "../../bridge/web";
import { keyed } from "../keyed";
import { atMost } from "../work";

const anyFlavor = "forever";

/** A page may show hundreds of entries, so the server is only asked for a few at a time. */
const inTurn = atMost(8);

/**
 * The codex's entries of one kind. Each is loaded only once. Null means that it could not be loaded: the next time it
 * is tried again, unless the codex does not have it.
 */
function entries<Entry>(ask: (id: number, flavor: string) => Promise<Entry>) {
  const kept = keyed<Entry | null | undefined>(undefined);
  const loads = new Map<string, Promise<Entry | null>>();
  const failed = (key: string, failure: unknown) => {
    if (kindOf(failure) !== "missing") loads.delete(key);
    return null;
  };
  const keyOf = (id: number, flavor = anyFlavor) => `${flavor}:${id}`;
  return {
    cached: (id: number, flavor?: string): Entry | null | undefined => kept(keyOf(id, flavor)).value,
    put(id: number, flavor: string | undefined, entry: Entry): void {
      kept(keyOf(id, flavor)).value = entry;
    },
    async load(id: number, flavor = anyFlavor): Promise<Entry | null> {
      const key = keyOf(id, flavor);
      const entry = kept(key);
      if (entry.value) return entry.value;
      const load = loads.get(key) ?? inTurn(() => ask(id, flavor)).catch((failure) => failed(key, failure));
      loads.set(key, load);
      const loaded = await load;
      return (entry.value ??= loaded);
    },
  };
}

const items = entries((id, flavor) => webApi.getCodexItem<CodexItem>(id, flavor));
const spells = entries((id, flavor) => webApi.getCodexSpell<CodexSpell>(id, flavor));

export const { cached: cachedCodexItem, load: loadCodexItem } = items;
export const { cached: cachedCodexSpell, load: loadCodexSpell } = spells;

/** Stores an item that a page has already loaded. */
export function itemCachePut(item: CodexItem): void {
  if (item.id) items.put(item.id, item.flavor || undefined, item);
}
