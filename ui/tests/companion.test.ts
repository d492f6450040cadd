import { expect, test } from "vitest";
import { addon, FakeCore } from "./fake-core";
import { freshStores, later, settled } from "./interface";

const core = "TallowickCompanion";
const folders = ["", "_Codex", "_Guide", "_Cooldowns", "_Armory", "_LootCouncil"].map(
  (module) => core + module,
);

test("an old or incomplete companion is installed anew, once a version; a client without one is left alone", async () => {
  await freshStores();
  const { needsUpdate } = await import("../src/state/companion");
  const cases = [
    ["1.2.10", folders, "1.2.9", false],
    ["v1.2", folders, "1.2.1", true],
    ["9.0.0", folders.slice(0, 4), "1.2.1", true],
  ] as const;
  for (const [installedVersion, owned, appVersion, expected] of cases) {
    expect(needsUpdate(addon(core, { installedVersion, folders: [...owned] }), appVersion)).toBe(expected);
  }
});

test("a companion that could not be updated is tried again at the next occasion", async () => {
  const played = new FakeCore();
  played.addons[played.clients[1]!.id] = [addon(core)];
  played.answers.install_companion_addon = () => Promise.reject("The folder is locked.");
  const { toast } = await freshStores(played);
  const { updateCompanions } = await import("../src/state/companion");
  await updateCompanions(played.clients, "2.0.0");
  played.answers.install_companion_addon = () => null;
  await updateCompanions(played.clients, "2.0.0");
  await updateCompanions(played.clients, "2.0.0");
  expect(played.called("install_companion_addon").map(({ client }) => client.id)).toEqual([
    played.clients[1]!.id,
    played.clients[1]!.id,
  ]);
  expect(toast.error.value).toBe("");
});

test("what waited while nobody was signed in is sent for every client after the sign-in", async () => {
  const { core: played, account } = await freshStores();
  const { start } = await import("../src/state/start");
  await start();
  played.calls.length = 0;
  account.signedIn({ loggedIn: true, user: { id: 1, battletag: "Chromie#1" } } as never);
  await settled();
  const ids = played.clients.map(({ id }) => id);
  for (const command of ["check_market_auto_sync", "sync_codex_from_client"]) {
    expect(played.called(command).map(({ client }) => client.id)).toEqual(ids);
  }
});

test("of what is sent by itself only the first characters are told, because they are public from now on", async () => {
  const { toast } = await freshStores();
  const { showCodexUpload } = await import("../src/state/companion");
  const found = { uploadedItems: 2, uploadedDropSamples: 0 } as never as Parameters<
    typeof showCodexUpload
  >[0];
  const none = { uploadedQuests: 0, uploadedNpcs: 0, uploadedObjects: 0, uploadedSpells: 0 };
  const news = (uploadedItems: number, uploadedCharacters: number): string => {
    toast.dismiss();
    showCodexUpload({ ...found, ...none, uploadedItems, uploadedCharacters });
    return toast.info.value;
  };
  expect(news(2, 0), "the armory refused them").toBe("");
  expect(news(0, 3)).toBe("Your characters with gear and guild are in the public Armory now.");
  expect(news(2, 3)).toBe("");
});

test("an upload is told once, also when the background is quicker than the player's own", async () => {
  const { core, toast } = await freshStores();
  const companion = await import("../src/state/companion");
  const slow = later<unknown>();
  core.answers.sync_codex_from_client = () => slow.promise;
  const asked = companion.syncCompanion();
  companion.showCodexUpload({ uploadedItems: 2 } as never);
  expect(toast.info.value).toMatch("Uploaded 2 items");
  toast.dismiss();
  slow.answer({ uploadedItems: 0 });
  await asked;
  expect(toast.info.value).toBe("");
});

test("the companion's page tells of the last upload, whichever client's sync made it", async () => {
  const { core } = await freshStores();
  const companion = await import("../src/state/companion");
  const [here, other] = core.clients;
  companion.showCodexUpload({ clientId: other!.id, uploadedItems: 2 } as never);
  companion.showCodexUpload({ clientId: here!.id, uploadedItems: 0 } as never);
  await companion.syncQuietly(here!);
  expect(companion.lastUpload.value?.uploaded).toBe("2 items");
});
