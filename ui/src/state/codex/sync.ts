import { desktopApi } from "../../bridge/desktop";
import { loggedIn, openAccountModal, userId } from "../account";
import { selected } from "../clients";
import * as companion from "../companion";
import { loadZones } from "./search";

export { syncing, waiting as pendingCount } from "../companion";

/** What the player asked for: who is not signed in finds the way to it. */
export async function sync(): Promise<void> {
  const status = await companion.syncCompanion();
  if (!status) return;
  if (status.requiresAuth || !loggedIn.value) return openAccountModal(sync);
  if (companion.isNews(status)) void loadZones();
}

let syncedFor = "";

/** Once for each client and player, without a word unless something was sent. */
export async function syncQuietly(): Promise<void> {
  const client = selected.value;
  const key = `${client?.id}:${userId.value ?? "anon"}`;
  if (!client || key === syncedFor) return;
  syncedFor = key;
  const isAnswered = await companion.syncQuietly(client);
  const status = companion.syncStatus.of(client).value;
  if (!isAnswered || !status || !companion.isNews(status)) return;
  companion.showUploadNews(status);
  void loadZones();
}

/** The core also syncs by itself. Returns the function that ends listening. */
export const followSyncs = () =>
  desktopApi.onCodexUploaded((news) => {
    if (companion.isNews(news)) void loadZones();
  });
