import { computed, effect, signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import { gameOf, type ByGame } from "../bridge/flavors";
import type { TradeskillCharacter, TradeskillCooldown, TradeskillCooldowns } from "../bridge/records";
import { readStoredJson, store } from "../bridge/storage";
import { firstNames } from "../format";
import { list, perClient, selected } from "./clients";
import { now } from "./clock";
import { showInfo } from "./toast";

const wellKnown: ByGame<string> = {
  forever: "Transmutes, Mooncloth, Salt Shaker",
  era: "Transmutes, Mooncloth, Salt Shaker",
  burning_crusade: "Transmutes, Primal Mooncloth, Spellcloth",
  mists: "Transmutes, Imperial Silk, Lightning Steel Ingots",
  retail: "Transmutes, Arcanoweave, Sunfire Silk Bolts",
};

/**
 * Some crafts with a long cooldown that players of this game know. Empty if it is not known which ones the game has.
 */
export const exampleCrafts = computed(() => {
  const game = gameOf(selected.value?.flavor);
  return game ? wellKnown[game] : "";
});

/** The crafting cooldowns of the client's characters, as the companion saw them in the game. */
export const cooldowns = perClient<TradeskillCooldowns | null>(null);

export const characters = computed(
  () => cooldowns.value?.characters.filter((one) => one.cooldowns.length > 0 && !isDismissed(one)) ?? [],
);

/** Crafts that share a cooldown, such as all transmutes, count as one, because only one of them can be made. */
export type Craft = [TradeskillCooldown, ...TradeskillCooldown[]];

export function craftsOf({ cooldowns }: TradeskillCharacter): Craft[] {
  const crafts = new Map<string, Craft>();
  for (const cooldown of cooldowns) {
    const key = cooldown.group ? `group ${cooldown.group}` : cooldown.id;
    const known = crafts.get(key);
    if (known) known.push(cooldown);
    else crafts.set(key, [cooldown]);
  }
  return [...crafts.values()];
}

const all = computed(() => characters.value.flatMap(craftsOf));
export const isReady = ([{ readyAt }]: Craft): boolean => readyAt <= now.value;
export const readyCount = computed(() => all.value.filter(isReady).length);
export const totalCount = computed(() => all.value.length);

// --- Characters that are gone ---

const dismissedKey = "tallowick_dismissed_crafters";

/** When each of them had been seen last, by the game's number for it. Who was seen later is back. */
const dismissed = signal((readStoredJson(dismissedKey) ?? {}) as Readonly<Record<string, number>>);

const idOf = ({ guid, key }: TradeskillCharacter): string => guid || key;

function isDismissed(one: TradeskillCharacter): boolean {
  const seen = dismissed.value[idOf(one)];
  return seen !== undefined && one.lastSeen <= seen;
}

const longAway = 14 * 86_400;

/**
 * Whether a character may be gone: deleted, or moved to another realm, where the game gives it another number. Nobody
 * has seen it since its cooldowns ended, or for two weeks.
 */
export function mayBeGone(one: TradeskillCharacter): boolean {
  const end = Math.max(...one.cooldowns.map(({ readyAt }) => readyAt));
  return end <= now.value && (one.lastSeen <= end || now.value - one.lastSeen > longAway);
}

function changeDismissed(change: Record<string, number>): void {
  dismissed.value = change;
  store(dismissedKey, JSON.stringify(change));
}

export function dismissCharacter(one: TradeskillCharacter): void {
  changeDismissed({ ...dismissed.value, [idOf(one)]: one.lastSeen });
  const undo = () => {
    const { [idOf(one)]: _, ...others } = dismissed.value;
    changeDismissed(others);
  };
  showInfo(`${one.name} is no longer listed, until you play this character.`, { label: "Undo", open: undo });
}

export async function loadCooldowns(client = selected.value): Promise<void> {
  if (!client) return;
  await cooldowns.of(client).ask(() => desktopApi.readTradeskillCooldowns(client));
}

// --- Telling that something is ready, once ---

const pending = new Set<string>();
const notified = new Set<string>();

/**
 * The crafts whose cooldown has ended since the last check. If a craft was ready when it was seen for the first time,
 * it is left out.
 */
export function newlyReady(client: string, list: readonly TradeskillCharacter[], now: number): string[] {
  const news: string[] = [];
  for (const character of list) {
    for (const [{ name, group, readyAt }] of craftsOf(character)) {
      const id = [client, character.key, (group || name).trim().toLowerCase()].join(":");
      const ready = `${id}:${readyAt}`;
      if (readyAt > now) pending.add(id);
      else if (pending.delete(id) && !notified.has(ready)) {
        notified.add(ready);
        news.push(`${character.name}'s ${name}`);
      }
    }
  }
  return news;
}

/** Characters in two clients may have the same name and a Mooncloth ready. Then the message also names the client. */
export const withClients = (news: readonly { name: string; client: string }[]): { name: string }[] =>
  news.map((one) => {
    const isShared = news.some((other) => other !== one && other.name === one.name);
    return isShared ? { name: `${one.name} (${one.client})` } : one;
  });

export function announceReadyCrafts(): void {
  effect(() => {
    const news = list.value.flatMap((client) =>
      newlyReady(client.id, cooldowns.of(client).value?.characters ?? [], now.value).map((name) => ({
        name,
        client: client.name,
      })),
    );
    if (news.length > 0)
      void desktopApi.sendDesktopNotification(
        "Tallowick — Tradeskill Cooldown Ready!",
        firstNames(withClients(news)),
      );
  });
}
