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
  await cooldowns.of(client).ask(() =>
    desktopApi.readTradeskillCooldowns(client).then(
      (read) => corrected(read, Date.now() / 1000),
      () => null,
    ),
  );
}

// --- What the game's clock got wrong ---

const day = 86_400;
const longestCooldown = 14 * day;
/** The game counts milliseconds in 32 bits: a time that went round is this many seconds too late. */
const clockRound = 4_294_967;

function readyTime({ readyAt, recordedAt }: TradeskillCooldown, lastSeen: number, now: number): number {
  const anchor = recordedAt > 0 ? recordedAt : lastSeen > 0 ? lastSeen : Math.floor(now);
  if (readyAt <= anchor + longestCooldown) return readyAt;
  const rounded = readyAt - clockRound;
  const isLikely = rounded >= anchor - 90 * day && rounded <= anchor + longestCooldown;
  return isLikely ? rounded : anchor;
}

function correctedCharacter(character: TradeskillCharacter, now: number): TradeskillCharacter {
  const byName = new Map<string, TradeskillCooldown>();
  for (const cooldown of character.cooldowns) {
    const name = cooldown.name.trim().toLowerCase();
    const readyAt = readyTime(cooldown, character.lastSeen, now);
    if (readyAt > (byName.get(name)?.readyAt ?? -Infinity)) byName.set(name, { ...cooldown, readyAt });
  }
  const sorted = [...byName.values()].sort((a, b) => a.readyAt - b.readyAt || a.name.localeCompare(b.name));
  return { ...character, cooldowns: sorted };
}

/** Before a character has a name, the game calls it "Unknown". */
const isNamed = ({ name, key }: TradeskillCharacter) =>
  !["", "unknown"].includes(name.trim().toLowerCase()) && !key.endsWith(" - Unknown");

export function corrected(read: TradeskillCooldowns, now: number): TradeskillCooldowns {
  const characters = read.characters.filter(isNamed).map((character) => correctedCharacter(character, now));
  return { ...read, characters, hasData: characters.some((character) => character.cooldowns.length > 0) };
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
