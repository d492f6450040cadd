import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { WclCharacterProfile, WtfCharacter } from "../../bridge/records";
import { answer } from "../answer";
import { perClient, selected, selectedId } from "../clients";
import { reloadConfig } from "../config";
import { characters, findCharacters } from "./characters";
import * as coach from "./coach";
import { checkConnection, needsSetup } from "./connection";

/** The open part of Warcraft Logs: a report or a character. */
export const view = signal<"report" | "character">("report");

export const regions = ["us", "eu", "kr", "tw", "cn"];

/** The region of the player's characters, if the game's files tell it. */
const homeRegion = perClient("us");

interface Lookup {
  characterId: number | null;
  /** The address of the character's page. It also shows on which site the character is. */
  page: string;
  name: string;
  realm: string;
  /** Empty until the player chooses one. Until then, the player's own region is used. */
  region: string;
  zoneId: number | null;
}
const nobody: Lookup = { characterId: null, page: "", name: "", realm: "", region: "", zoneId: null };

/** The character in the form. */
export const lookup = signal(nobody);
export const region = computed(() => lookup.value.region || homeRegion.value);
export const profile = answer<WclCharacterProfile | null>(null);

/**
 * The profile of the character in the form. If that character was not found, null and not the profile of the one
 * before.
 */
export const shownProfile = computed(() => {
  const isSomeoneElse = profile.value?.id !== lookup.value.characterId;
  return profile.problem.value && isSomeoneElse ? null : profile.value;
});

/** After the player types another name, the id of the former character no longer fits. */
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
  if (characterId || name) void checkConnection(); // the scorecard has used some of the hourly points
  if (!isAnswered) return void findCharacters(client); // the core may have removed a wrong link
  const found = profile.value!;
  const home = found.region.toLowerCase();
  const isStillAsked = lookup.value === asked; // otherwise the player is already typing the next name
  if (isStillAsked) {
    lookup.value = {
      characterId: found.id,
      page: found.webUrl,
      name: found.name,
      realm: found.serverName,
      region: regions.includes(home) ? home : texts.region,
      zoneId: found.zoneId || null,
    };
  }
  await reloadConfig(); // the core has linked the character
  await findCharacters(client);
}

const loadSomeone = (whom: Partial<Lookup>): Promise<void> =>
  loadProfile({ ...nobody, region: lookup.value.region, ...whom });

export const loadCharacter = ({ wclCharacterId, name, realm }: WtfCharacter): Promise<void> =>
  loadSomeone({ characterId: wclCharacterId, name, realm });

/** Finds a character of a report on the report's own site, even if another client is selected. */
export const pageBeside = (reportUrl: string, characterId: number): string =>
  new URL(`../character/id/${characterId}`, reportUrl).href;

export function openScorecard(whom: Partial<Lookup>): void {
  view.value = "character";
  void loadSomeone(whom);
}

/** Shows the first linked character when the page is opened. */
export function openFirst(): void {
  const isBusy = profile.value || profile.loading.value || profile.problem.value;
  const linked = characters.value.find(({ wclCharacterId }) => wclCharacterId);
  if (linked && !isBusy && !needsSetup.value) void loadCharacter(linked);
}

let openedId = "";

/** Another client has other characters. If the player returns to the same client, everything is still there. */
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
