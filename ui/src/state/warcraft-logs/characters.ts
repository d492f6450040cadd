import { desktopApi } from "../../bridge/desktop";
import type { WowClient, WtfCharacter } from "../../bridge/records";
import { perClient, selected } from "../clients";

/** The player's own characters, from the game's folders and from the links to Warcraft Logs. */
export const characters = perClient<WtfCharacter[]>([]);

export async function findCharacters(client: WowClient | null = selected.value): Promise<void> {
  if (client) await characters.of(client).ask(() => desktopApi.discoverWtfCharacters(client));
}
