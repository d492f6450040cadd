import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { CustomAddonPack } from "../src/bridge/records";
import { addon, client, FakeCore } from "./fake-core";
import { freshStores, later } from "./interface";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const pack = (changes: Partial<CustomAddonPack> = {}): CustomAddonPack => ({
  id: "custom-1",
  name: "Friday",
  tagline: "",
  flavor: "retail",
  addons: ["Details", "Gone", "Questie"].map((name) => ({
    provider: "curse_forge",
    externalId: name.toLowerCase(),
    name,
  })),
  ...changes,
});

async function withPacks(...customPacks: CustomAddonPack[]) {
  const core = new FakeCore();
  core.config.customPacks = customPacks;
  core.addons[client("Retail").id] = [addon("Questie")];
  const stores = await freshStores(core);
  await stores.installed.open(core.clients[0]!);
  const packs = await import("../src/state/packs/packs");
  const publishing = await import("../src/state/packs/publishing");
  const creating = await import("../src/state/packs/creating");
  return { ...stores, packs, publishing, creating };
}

test("a pack brings what is missing, and names what could not be had", async () => {
  const { core, packs, toast } = await withPacks(pack());
  const install = core.answers.install_addon!;
  core.answers.install_addon = (args) => {
    if (args.externalId === "gone") throw "Could not look up that CurseForge addon.";
    return install(args);
  };
  await packs.installPack(packs.cards.value[0]!);
  expect(core.called("install_addon").map(({ externalId }) => externalId)).toEqual(["details", "gone"]);
  expect(toast.error.value).toBe(
    "Installed 1 addon from Friday. Gone failed: Could not look up that CurseForge addon.",
  );
});

test("what is ticked in a pack counts once, and in one game", async () => {
  const { clients, core, packs } = await withPacks(pack());
  const chosen = (card: string) => packs.checkedOf(packs.cards.value.find(({ id }) => id === card)!).length;
  const [own, ...starters] = packs.cards.value;
  const everywhere = starters.find(({ flavors }) => flavors.includes("classic_era"))!;
  packs.check(everywhere, everywhere.addons[0]!, false);
  expect(chosen(everywhere.id)).toBe(everywhere.addons.length - 1);
  clients.select(core.clients[1]!.id);
  expect(chosen(everywhere.id)).toBe(packs.cards.value.find(({ id }) => id === everywhere.id)!.addons.length);
  clients.select(core.clients[0]!.id);
  packs.check(own!, own!.addons[2]!, true);
  expect(chosen(own!.id), "Questie is wanted once more").toBe(3);
  await packs.installPack(own!);
  expect(chosen(own!.id)).toBe(0);
});

test("only one's own pack is renewed on the server, with what stands there; a copy of another's becomes a new one", async () => {
  const { account, core, packs, publishing } = await withPacks(
    pack({ serverId: "s1", author: "Chromie#1" }),
    pack({ id: "community-s2", serverId: "s2", author: "Thrall#2" }),
    pack({ id: "deleted-there", serverId: "s3", author: "Chromie#1" }),
  );
  account.status.set({ loggedIn: true, user: { battletag: "Chromie#1" } } as never);
  const published = { tagline: "", description: "All of it", version: "2", tags: [], isOwner: true };
  core.answers.search_community_packs = () => ({
    total: 1,
    packs: [{ id: "s1", name: "Raids", ...published }],
  });
  const forms = [];
  for (const card of packs.cards.value.slice(0, 4)) {
    publishing.openPublishForm(card);
    await vi.advanceTimersByTimeAsync(0);
    forms.push(publishing.form.value!);
  }
  expect(forms.map(({ serverPackId }) => serverPackId)).toEqual(["s1", null, null, null]);
  expect(forms[0]!.texts.fields).toMatchObject({ name: "Raids", description: "All of it", version: "2" });
});

test("while one pack is on its way, what is written about another one stays open", async () => {
  const { account, core, overlays, packs, publishing } = await withPacks(
    pack(),
    pack({ id: "b", name: "B" }),
  );
  account.status.set({ loggedIn: true, user: { battletag: "Chromie#1" } } as never);
  const arrived = later<object>();
  core.answers.publish_addon_pack_to_server = () => arrived.promise;
  const open = async (card: number) => {
    publishing.openPublishForm(packs.cards.value[card]!);
    await vi.advanceTimersByTimeAsync(0);
    return publishing.form.value!.texts;
  };
  (await open(0)).write({ description: "For Friday" });
  const sent = publishing.publish();
  overlays.closeTopmost();
  (await open(1)).write({ description: "For Sunday" });
  arrived.answer({ name: "Friday", version: "1.0.0" });
  await sent;
  expect([overlays.isOpen("publishPack"), publishing.form.value!.texts.fields.description]).toEqual([
    true,
    "For Sunday",
  ]);
  overlays.closeTopmost();
  expect((await open(1)).fields.description, "also after a look elsewhere").toBe("For Sunday");
  expect((await open(0)).fields.description, "that one is published").toBe("");
});

test("who would replace what his other computer has published is told, and can pull it first", async () => {
  const own = pack({ serverId: "s1", author: "Chromie#1", updatedAt: 100 });
  const { account, core, overlays, packs, publishing, creating } = await withPacks(own);
  account.status.set({ loggedIn: true, user: { battletag: "Chromie#1" } } as never);
  const stored = { ...own, id: "s1", isOwner: true, tags: [], version: "1", description: "" };
  core.answers.search_community_packs = () => ({ total: 1, packs: [{ ...stored }] });
  core.answers.publish_addon_pack_to_server = () => stored;
  publishing.openPublishForm(packs.cards.value[0]!);
  await vi.advanceTimersByTimeAsync(0);
  publishing.form.value!.texts.write({ description: "With Details" });
  expect(publishing.form.value!.newer).toBeNull();

  stored.updatedAt = 200;
  await publishing.publish();
  expect(core.called("publish_addon_pack_to_server")).toEqual([]);
  const { newer, texts } = publishing.form.value!;
  expect([newer?.updatedAt, texts.fields.description]).toEqual([200, "With Details"]);

  core.answers.pull_community_addon_pack = () => {
    core.config.customPacks = [{ ...own, updatedAt: 200, addons: own.addons.slice(0, 1) }];
    return core.config.customPacks[0];
  };
  await creating.pullNewer(newer!);
  expect([overlays.isOpen("publishPack"), overlays.isOpen("createPack")]).toEqual([false, true]);
  await creating.renew(creating.changed.value!);
  await vi.advanceTimersByTimeAsync(0);
  expect(publishing.form.value!.newer).toBeNull();
  await publishing.publish();
  expect(core.called("publish_addon_pack_to_server")).toMatchObject([
    { description: "With Details", addons: own.addons.slice(0, 1) },
  ]);
});

test("a pack that was published while its add-ons were being chosen keeps what the server told", async () => {
  const own = pack({ serverId: "s1", author: "Chromie#1", updatedAt: 100 });
  const { config, core, creating } = await withPacks(own);
  creating.changed.value = own;
  core.config.customPacks = [{ ...own, updatedAt: 200 }];
  await config.reloadConfig();
  await creating.renew(own);
  expect(core.config.customPacks).toMatchObject([{ serverId: "s1", updatedAt: 200 }]);
});

test("a pack is published for its own game, and what is written about a starter pack stays in one game", async () => {
  const { account, clients, core, packs, publishing, creating } = await withPacks();
  account.status.set({ loggedIn: true, user: { battletag: "Chromie#1" } } as never);
  const save = core.answers.save_addon_pack!;
  core.answers.save_addon_pack = (args) => {
    core.answers.save_addon_pack = save;
    clients.select(core.clients[1]!.id); // the disk is slow meanwhile
    return save(args);
  };
  await creating.create("publish");
  await vi.advanceTimersByTimeAsync(0);
  expect(publishing.form.value!.flavor).toBe("retail");

  const written = [];
  for (const { id } of core.clients.slice(0, 2)) {
    clients.select(id);
    publishing.openPublishForm(packs.cards.value.find((card) => card.id === "combat-qol")!);
    await vi.advanceTimersByTimeAsync(0);
    const { texts } = publishing.form.value!;
    written.push(texts.fields.description);
    texts.write({ description: "For our Mythic+ group" });
  }
  expect(written).toEqual(["", ""]);
});

test("who turns away from signing in publishes nothing at a later sign-in", async () => {
  const { core, account, overlays, packs, publishing } = await withPacks(pack());
  core.answers.start_bnet_oauth_login = () => new Promise(() => {});
  publishing.openPublishForm(packs.cards.value[0]!);
  overlays.closeTopmost();
  account.signedIn({ loggedIn: true, user: { id: 1, battletag: "Chromie#1" } } as never);
  expect(publishing.form.value).toBeNull();
});

test("an update sends what the player chooses now, under the same pack", async () => {
  const own = pack({ serverId: "s1", author: "Chromie#1", tagline: "Our loadout (3 addons)" });
  const { account, core, packs, publishing, creating } = await withPacks(own);
  core.answers.start_bnet_oauth_login = () => new Promise(() => {});
  core.answers.search_community_packs = () => ({
    total: 1,
    packs: [{ ...own, id: "s1", isOwner: true, tags: [] }],
  });
  creating.openUpload(packs.cards.value[0]!);
  account.signedIn({ loggedIn: true, user: { id: 1, battletag: "Chromie#1" } } as never);
  const offered = () =>
    creating.shareable.value.map(({ name }) => [
      name,
      creating.isIncluded({ ...addon(name), externalId: name.toLowerCase() }),
    ]);
  expect(offered()).toEqual([
    ["Details", true],
    ["Gone", true],
    ["Questie", true],
  ]);
  creating.include(own.addons[1]!, false);
  await creating.renew(own);
  await vi.advanceTimersByTimeAsync(0);
  expect(packs.customPacks.value.map(({ id, addons }) => [id, addons.length])).toEqual([["custom-1", 2]]);
  expect(packs.customPacks.value[0]!.tagline).toBe("Our loadout (2 addons)");
  expect(publishing.form.value).toMatchObject({
    localPackId: "custom-1",
    serverPackId: "s1",
    texts: { fields: { tagline: "Our loadout (2 addons)" } },
  });
  expect(publishing.form.value!.addons.map(({ name }) => name)).toEqual(["Details", "Questie"]);
});

test("a friend's code is for the game in which it was pasted", async () => {
  const { core, packs, creating } = await withPacks();
  const { name, tagline, addons } = pack();
  core.answers.parse_addon_pack = () => ({ version: 1, flavor: "classic_era", name, tagline, addons });
  await creating.importPack();
  expect(packs.cards.value[0]).toMatchObject({ name: "Friday", flavors: ["retail"] });
});

test("a code that is sent twice is imported once, and closes no dialog that was opened since", async () => {
  const { core, overlays, packs, creating } = await withPacks();
  core.answers.parse_addon_pack = () => pack();
  creating.openImport();
  const imports = [creating.importPack(), creating.importPack()];
  overlays.closeTopmost();
  creating.openImport();
  await Promise.all(imports);
  expect([packs.customPacks.value.length, overlays.isOpen("importPack")]).toEqual([1, true]);
});

test("a pulled pack goes into the game in which it was asked for", async () => {
  const { core, clients } = await withPacks();
  const community = await import("../src/state/packs/community");
  core.answers.pull_community_addon_pack = async () => {
    await clients.select(core.clients[1]!.id);
    return pack();
  };
  await community.pull({ id: "s1", name: "Friday" } as never, true);
  expect(core.called("install_addon").map(({ client }) => client.flavor)).toEqual(["retail", "retail"]);
});

test("of several packs that are pulled at once, each is installed", async () => {
  const { core } = await withPacks();
  const community = await import("../src/state/packs/community");
  const packOf = (name: string) =>
    pack({ id: name, name, addons: [{ provider: "curse_forge", externalId: name, name }] });
  core.answers.pull_community_addon_pack = ({ serverPackId }) => packOf(serverPackId);
  const names = ["One", "Two", "Three"];
  await Promise.all(names.map((name) => community.pull({ id: name, name } as never, true)));
  expect(core.called("install_addon").map(({ externalId }) => externalId)).toEqual(names);
});

test("who has all addons of a pack already hears so", async () => {
  const { core, installed, toast } = await withPacks();
  const community = await import("../src/state/packs/community");
  core.answers.pull_community_addon_pack = () => pack();
  await community.pull({ id: "s1", name: "Friday" } as never, true);
  await installed.refresh(core.clients[0]!, false);
  await community.pull({ id: "s1", name: "Friday" } as never, true);
  expect(toast.info.value).toBe("All addons of Friday are installed already");
});

test("who signs out looks for everybody's packs again", async () => {
  const { account, core } = await withPacks();
  const { directory } = await import("../src/state/packs/community");
  const asked = async (loggedIn: boolean) => {
    account.status.set({ loggedIn } as never);
    await directory.search();
    return core.called("search_community_packs").at(-1)!.mineOnly;
  };
  directory.mineOnly.value = true;
  expect([await asked(true), await asked(false)]).toEqual([true, false]);
});

test("a pulled pack stays, whenever the player chooses another client meanwhile", async () => {
  for (let turns = 0; turns < 10; turns++) {
    const { clients, core } = await withPacks();
    const community = await import("../src/state/packs/community");
    core.answers.pull_community_addon_pack = () => {
      core.config.customPacks = [pack()];
      return pack();
    };
    clients.select(core.clients[1]!.id);
    for (let turn = 0; turn < turns; turn++) await Promise.resolve();
    await community.pull({ id: "s1", name: "Friday" } as never, false);
    await vi.advanceTimersByTimeAsync(0);
    expect([core.config.customPacks.length, core.config.selectedClientId]).toEqual([1, core.clients[1]!.id]);
  }
});
