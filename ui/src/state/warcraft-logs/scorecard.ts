import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { WclCharacterProfile, WtfCharacter } from "../../bridge/records";
import { answer } from "../answer";
import { perClient, selected, selectedId } from "../clients";
import { reloadConfig } from "../config";
import { characters, findCharacters } from "./characters";
import * as coach from "./coach";
import { checkConnection, needsSetup } from "./connection";

/** Which side of Warcraft Logs is open: a report, or a character. */
export const view = signal<"report" | "character">("report");

export const regions = ["us", "eu", "kr", "tw", "cn"];

/** Where the player's characters are at home, as far as the game tells. */
const homeRegion = perClient("us");

interface Lookup {
  characterId: number | null;
  /** The character's page, which also tells the site. */
  page: string;
  name: string;
  realm: string;
  /** Empty until one was chosen: then it is the player's own. */
  region: string;
  zoneId: number | null;
}
const nobody: Lookup = { characterId: null, page: "", name: "", realm: "", region: "", zoneId: null };

/** Whom the form names. */
export const lookup = signal(nobody);
export const region = computed(() => lookup.value.region || homeRegion.value);
export const profile = answer<WclCharacterProfile | null>(null);

/** The profile of the character in the form. Null if that one was not found and the profile is that of another. */
export const shownProfile = computed(() => {
  const isSomeoneElse = profile.value?.id !== lookup.value.characterId;
  return profile.problem.value && isSomeoneElse ? null : profile.value;
});

/** A typed name has another id than the character that was found before. */
export function type(change: Partial<Lookup>): void {
  lookup.value = { ...lookup.value, characterId: null, page: "", ...change };
}

export async function loadProfile(change: Partial<Lookup> = {}): Promise<void> {
  const client = selected.value;
  if (!client) return;
  lookup.value = { ...lookup.value, ...change };
  const asked = lookup.value;
  const { characterId, page, zoneId, ...texts } = asked;
  const [name, realm] = [texts.name.trim(), texts.realm.trim()];
  const isAnswered = await profile.ask(async () => {
    if (!characterId && !name)
      throw "Select a detected character or enter your character name / WCL character URL.";
    return await desktopApi.fetchWclCharacterProfile(client, {
      characterId,
      name: page || name || null,
      realm: realm || null,
      region: region.value,
      zoneId,
    });
  });
  if (!isAnswered) return void findCharacters(client); // a link that was wrong is gone
  const found = profile.value!;
  const home = found.region.toLowerCase();
  const isStillAsked = lookup.value === asked; // else the next one is being typed
  if (isStillAsked) {
    lookup.value = {
      characterId: found.id,
      page: found.webUrl,
      name: found.name,
      realm: found.serverName,
      region: regions.includes(home) ? home : texts.region,
      zoneId: found.zoneId,
    };
  }
  await reloadConfig(); // the core has linked the character
  await findCharacters(client);
}

const loadSomeone = (whom: Partial<Lookup>): Promise<void> =>
  loadProfile({ ...nobody, region: lookup.value.region, ...whom });

export const loadCharacter = ({ wclCharacterId, name, realm }: WtfCharacter): Promise<void> =>
  loadSomeone({ characterId: wclCharacterId, name, realm });

/** Where a character of a report is found: on the report's site, whatever client is selected. */
export const pageBeside = (reportUrl: string, characterId: number): string =>
  new URL(`../character/id/${characterId}`, reportUrl).href;

export function openScorecard(whom: Partial<Lookup>): void {
  view.value = "character";
  void loadSomeone(whom);
}

/** The first linked character is shown without being asked for. */
export function openFirst(): void {
  const isBusy = profile.value || profile.loading.value || profile.problem.value;
  const linked = characters.value.find(({ wclCharacterId }) => wclCharacterId);
  if (linked && !isBusy && !needsSetup.value) void loadCharacter(linked);
}

let openedId = "";

/** Another game client has other characters. A player who comes back to the same one finds all as it was. */
export async function openClient(): Promise<void> {
  if (openedId !== selectedId.value) {
    openedId = selectedId.value;
    profile.forget();
    lookup.value = { ...nobody, region: lookup.value.region };
    if (!coach.analysis.value) coach.playerName.value = "";
  }
  const client = selected.value;
  const findRegion =
    client && homeRegion.of(client).ask(() => desktopApi.readMarketRegion(client).catch(() => "us"));
  await Promise.all([checkConnection(), findCharacters(), findRegion]);
  const [first] = characters.value;
  if (!first) return;
  coach.playerName.value ||= first.name;
  const { name, realm, wclCharacterId } = first;
  if (!lookup.value.name && !lookup.value.realm)
    lookup.value = { ...lookup.value, name, realm, characterId: wclCharacterId };
}
