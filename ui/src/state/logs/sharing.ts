import { computed, effect, signal } from "@preact/signals";
import type { GuildEntry, SharedReport, Sharing, Visibility } from "../../bridge/reports";
import { kindOf } from "../../bridge/shell";
import { readStoredJson, store } from "../../bridge/storage";
import { webApi } from "../../bridge/web";
import { loggedIn, readStatus, userId } from "../account";
import { answer } from "../answer";
import { isOf, noteDeletion, reportOf } from "./book";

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

export const signedOut = "You are signed out. Sign in with Battle.net to go on.";

/**
 * Reads a report from the server. If the player has deleted it on the web site, that is noted, and the failure is thrown.
 * The server does not show the private reports of other players, who may use this computer, too.
 */
export const readReport = (code: string): Promise<SharedReport> =>
  webApi.getLogReportOverview<SharedReport>(code).catch(async (failure) => {
    if (kindOf(failure) !== "missing") throw failure;
    await readStatus(true); // without a sign-in, the server does not show private reports
    if (!loggedIn.value) throw signedOut;
    const known = reportOf(code);
    if (!known || isOf(known, userId.value)) noteDeletion(code);
    throw failure;
  });

export const sharingIn = ({ visibility = "public", guildId = null }: SharedReport): Sharing => ({
  visibility,
  guildId,
});

/** Who can see a report now. The player may also have changed that on the web site. */
export const sharingOf = async (code: string): Promise<Sharing> => sharingIn(await readReport(code));
