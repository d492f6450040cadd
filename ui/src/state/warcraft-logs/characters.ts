import { desktopApi } from "../../bridge/desktop";
import type { WowClient, WtfCharacter } from "../../bridge/records";
import { perClient, selected } from "../clients";

/** The player's own characters, from the game's folders and from the links to Warcraft Logs. */
export const characters = perClient<WtfCharacter[]>([]);

export async function findCharacters(client: WowClient | null = selected.value): Promise<void> {
  if (client) await characters.of(client).ask(() => desktopApi.discoverWtfCharacters(client));
}

/** Whether a report means this character. If players of several realms have the same name, it also tells the realm. */
export function isCalled({ name, realm }: WtfCharacter, told: string): boolean {
  // The services write name and realm in different ways.
  const plain = (text: string) => text.toLowerCase().replace(/[\s-]/g, "");
  return [name, `${name}-${realm}`].map(plain).includes(plain(told));
}
