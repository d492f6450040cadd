import { computed, effect, signal } from "@preact/signals";
import type { GuildEntry, Sharing, Visibility } from "../../bridge/reports";
import { readStoredJson, store } from "../../bridge/storage";
import { webApi } from "../../bridge/web";
import { loggedIn } from "../account";
import { answer } from "../answer";

// The player's choice for the next upload.

const choiceKey = "tw:logSharing";
const stored = readStoredJson(choiceKey) as Partial<Sharing> | null;
export const visibility = signal<Visibility>(stored?.visibility ?? "public");
export const guilds = answer<GuildEntry[]>([]);
const chosenGuild = signal<number | null>(stored?.guildId ?? null);
/** The player's choice for uploads. It is still there after a restart. */
export const choice = computed<Sharing>(() => ({
  visibility: visibility.value,
  guildId: chosenGuild.value,
}));
effect(() => void store(choiceKey, JSON.stringify(choice.value)));
const guildFor = (chosen: number | null) =>
  guilds.value.find(({ id }) => id === chosen)?.id ?? guilds.value[0]?.id ?? null;
export const guildId = computed(() => guildFor(chosenGuild.value));
export const chooseGuild = (id: number) => void (chosenGuild.value = id);

export async function loadGuilds(): Promise<void> {
  if (loggedIn.value) await guilds.ask(() => webApi.listMyGuilds<GuildEntry>());
  else guilds.forget();
}

/**
 * Who can see an upload with this choice. If the player has just signed in, the guilds may not have been known when it
 * was made.
 */
export async function sharingOfChoice({ visibility, guildId }: Sharing): Promise<Sharing> {
  if (visibility !== "guild") return { visibility, guildId: null };
  if (guilds.value.length === 0) await loadGuilds();
  return { visibility, guildId: guildFor(guildId) };
}
