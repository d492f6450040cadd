import { desktopApi } from "../../bridge/desktop";
import { loggedIn, openAccountModal, userId } from "../account";
import { selected } from "../clients";
import * as companion from "../companion";
import { loadZones } from "./search";

export { syncing, waiting as pendingCount } from "../companion";

/** The player asked for this. Without an account, the player is shown how to sign in. */
export async function sync(): Promise<void> {
  const status = await companion.syncCompanion();
  if (!status) return;
  if (status.requiresAuth || !loggedIn.value) return openAccountModal(sync);
  if (companion.isNews(status)) void loadZones();
}

let syncedFor = "";

/** Runs once for each client and player. */
export async function syncQuietly(): Promise<void> {
  const client = selected.value;
  const key = `${client?.id}:${userId.value ?? "anon"}`;
  if (!client || key === syncedFor) return;
  syncedFor = key;
  const isAnswered = await companion.syncQuietly(client);
  const status = companion.syncStatus.of(client).value;
  if (!isAnswered || !status || !companion.isNews(status)) return;
  companion.tellIfPublic(status);
  void loadZones();
}

/** Listens to the syncs that the core makes by itself. Returns a function that stops listening. */
export const followSyncs = () =>
  desktopApi.onCodexUploaded((news) => {
    if (companion.isNews(news)) void loadZones();
  });
