import { computed, effect, signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { TradeskillCharacter, TradeskillCooldown, TradeskillCooldowns } from "../bridge/records";
import { firstNames } from "../format";
import { list, perClient, selected } from "./clients";

const clockTickMs = 30_000;

/** The trade-skill cooldowns of the client's characters, as the companion saw them in the game. */
export const cooldowns = perClient<TradeskillCooldowns | null>(null);

/** In whole seconds since 1970. It goes on in steps of half a minute. */
export const now = signal(Math.floor(Date.now() / 1000));

export const characters = computed(
  () => cooldowns.value?.characters.filter((one) => one.cooldowns.length > 0) ?? [],
);
const all = computed(() => characters.value.flatMap((character) => character.cooldowns));
export const isReady = ({ readyAt }: TradeskillCooldown): boolean => readyAt <= now.value;
export const readyCount = computed(() => all.value.filter(isReady).length);
export const totalCount = computed(() => all.value.length);

export async function loadCooldowns(client = selected.value): Promise<void> {
  if (!client) return;
  await cooldowns.of(client).ask(() => desktopApi.readTradeskillCooldowns(client).catch(() => null));
}

// --- Telling that something is ready, once ---

const pending = new Set<string>();
const notified = new Set<string>();

/** The cooldowns that ran out since the last look. One that was ready before it was ever seen is no news. */
export function newlyReady(
  client: string,
  list: readonly TradeskillCharacter[],
  now: number,
): { name: string }[] {
  const news: { name: string }[] = [];
  for (const { account, key, name, cooldowns } of list) {
    for (const cooldown of cooldowns) {
      const id = [client, account, key, cooldown.name.trim().toLowerCase()].join(":");
      const ready = `${id}:${cooldown.readyAt}`;
      if (cooldown.readyAt > now) pending.add(id);
      else if (pending.delete(id) && !notified.has(ready)) {
        notified.add(ready);
        news.push({ name: `${name}'s ${cooldown.name}` });
      }
    }
  }
  return news;
}

export function startCooldownClock(): void {
  setInterval(() => (now.value = Math.floor(Date.now() / 1000)), clockTickMs);
  effect(() => {
    const news = list.value.flatMap((client) =>
      newlyReady(client.id, cooldowns.of(client).value?.characters ?? [], now.value),
    );
    if (news.length > 0)
      void desktopApi.sendDesktopNotification("Tallowick — Tradeskill Cooldown Ready!", firstNames(news));
  });
}
