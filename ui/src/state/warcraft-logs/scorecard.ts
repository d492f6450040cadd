import { signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { WclCharacterProfile, WtfCharacter } from "../../bridge/records";
import { answer } from "../answer";
import { selected, selectedId } from "../clients";
import { reloadConfig } from "../config";
import { characters, findCharacters } from "./characters";
import * as coach from "./coach";
import { checkConnection, needsSetup } from "./connection";

/** Which side of Warcraft Logs is open: a report, or a character. */
export const view = signal<"report" | "character">("report");

export const regions = ["us", "eu", "kr", "tw"];

interface Lookup {
  characterId: number | null;
  name: string;
  realm: string;
  region: string;
  zoneId: number | null;
}
const nobody: Lookup = { characterId: null, name: "", realm: "", region: "us", zoneId: null };

/** Whom the form names. */
export const lookup = signal(nobody);
export const profile = answer<WclCharacterProfile | null>(null);

/** Whoever is typed has another id than the one that was found before. */
export function type(change: Partial<Lookup>): void {
  lookup.value = { ...lookup.value, characterId: null, ...change };
}

export async function loadProfile(change: Partial<Lookup> = {}): Promise<void> {
  const client = selected.value;
  if (!client) return;
  const { characterId, zoneId, ...texts } = { ...lookup.value, ...change };
  const [name, realm] = [texts.name.trim(), texts.realm.trim()];
  const isAnswered = await profile.ask(async () => {
    if (!characterId && !name)
      throw "Select a detected character or enter your character name / WCL character URL.";
    const region = texts.region.trim() || nobody.region;
    return await desktopApi.fetchWclCharacterProfile(
      client,
      characterId,
      name || null,
      realm || null,
      region,
      zoneId,
    );
  });
  if (!isAnswered) return;
  const found = profile.value!;
  const home = found.region.toLowerCase();
  lookup.value = {
    characterId: found.id,
    name: found.name,
    realm: found.serverName,
    region: regions.includes(home) ? home : texts.region,
    zoneId: found.zoneId,
  };
  await reloadConfig(); // the core has linked the character
  await findCharacters(client);
}

export const loadCharacter = ({ wclCharacterId, name, realm }: WtfCharacter): Promise<void> =>
  loadProfile({ characterId: wclCharacterId, name, realm, zoneId: null });

export function openScorecard(whom: Partial<Lookup>): void {
  view.value = "character";
  void loadProfile({ zoneId: null, ...whom });
}

/** The first linked character is shown without being asked for. */
export function openFirst(): void {
  const isBusy = profile.value || profile.loading.value || profile.problem.value;
  const linked = characters.value.find(({ wclCharacterId }) => wclCharacterId);
  if (linked && !isBusy && !needsSetup.value) void loadCharacter(linked);
}

let openedId = "";

/** Another game client has other characters. Who comes back to the same one finds all as it was. */
export async function openClient(): Promise<void> {
  if (openedId !== selectedId.value) {
    openedId = selectedId.value;
    profile.forget();
    lookup.value = { ...nobody, region: lookup.value.region };
    if (!coach.analysis.value) coach.playerName.value = "";
  }
  await Promise.all([checkConnection(), findCharacters()]);
  const [first] = characters.value;
  if (!first) return;
  coach.playerName.value ||= first.name;
  const { name, realm, wclCharacterId } = first;
  if (!lookup.value.name) lookup.value = { ...lookup.value, name, realm, characterId: wclCharacterId };
}
