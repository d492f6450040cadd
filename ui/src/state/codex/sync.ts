import { desktopApi } from "../../bridge/desktop";
import type { CodexSyncStatus } from "../../bridge/records";
import { countsOf, formatNumber } from "../../format";
import { loggedIn, openAccountModal, userId } from "../account";
import { askAloud } from "../answer";
import { selected } from "../clients";
import { isNews, showUploadNews, syncStatus, waiting } from "../companion";
import { showInfo } from "../toast";
import { loadZones } from "./search";

export { syncing, waiting as pendingCount } from "../companion";

const uploadedOf = ({ uploadedItems, uploadedQuests, uploadedNpcs, uploadedDropSamples }: CodexSyncStatus) =>
  countsOf(
    [uploadedItems, "item"],
    [uploadedQuests, "quest"],
    [uploadedNpcs, "NPC"],
    [uploadedDropSamples, "drop sample"],
  );

/** What the player asked for: whatever comes of it is told. */
export async function sync(): Promise<void> {
  const client = selected.value;
  if (!client) return;
  const status = syncStatus.of(client);
  await askAloud(status, () => desktopApi.syncCodexFromClient(client));
  const now = status.value;
  if (!now || status.problem.value) return;
  if (now.requiresAuth || !loggedIn.value) {
    const count = waiting.value;
    showInfo(
      count > 0
        ? `Saved ${formatNumber(count)} Companion discoveries locally on disk — sign in with Battle.net to sync them to Tallowick Codex.`
        : "Sign in with Battle.net to sync Companion discoveries to Tallowick Codex.",
    );
    return openAccountModal(sync);
  }
  if (!isNews(now)) {
    const { localItemsTracked: items, localQuestsTracked: quests, localNpcsTracked: npcs } = now;
    const known = countsOf([items, "item"], [quests, "quest"], [npcs, "NPC"]);
    return showInfo(`Codex is up to date${known && ` (${known} seen on this computer)`}.`);
  }
  showUploadNews(`Uploaded ${uploadedOf(now)}.`);
  void loadZones();
}

let syncedFor = "";

/** Once for each client and player, without a word unless something was sent. */
export async function syncQuietly(): Promise<void> {
  const client = selected.value;
  const key = `${client?.id}:${userId.value ?? "anon"}`;
  if (!client || key === syncedFor) return;
  syncedFor = key;
  const status = syncStatus.of(client);
  const now = (await status.ask(() => desktopApi.syncCodexFromClient(client))) && status.value;
  if (!now || !isNews(now)) return;
  showUploadNews(`Uploaded ${uploadedOf(now)} to the codex.`);
  void loadZones();
}

/** The core also syncs by itself. Returns the function that ends listening. */
export const followSyncs = () =>
  desktopApi.onCodexUploaded((news) => {
    if (isNews(news) || news.uploadedObjects + news.uploadedSpells > 0) void loadZones();
  });
