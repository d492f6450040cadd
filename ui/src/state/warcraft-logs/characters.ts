import { desktopApi } from "../../bridge/desktop";
import type { WowClient, WtfCharacter } from "../../bridge/records";
import { perClient, selected } from "../clients";

/** The player's own characters, as the game's folders and the links to Warcraft Logs tell. */
export const characters = perClient<WtfCharacter[]>([]);

export async function findCharacters(client: WowClient | null = selected.value): Promise<void> {
  if (client) await characters.of(client).ask(() => desktopApi.discoverWtfCharacters(client));
}
