import assert from "node:assert/strict";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { after, afterEach, before, test } from "node:test";

import { filesOf, findAddon } from "../services/addons.mjs";
import { patience } from "../services/curseforge.mjs";
import { clientAt, startProgram } from "./program.mjs";

const client = clientAt("/game");

let program;
before(async () => void (program = await startProgram()));
afterEach(() => program.outside.forgive());
after(() => program.end());

const search = async (provider, query, more) => {
  const hits = await program.call("search_addons", {
    client,
    query,
    provider,
    sortField: 6,
    ...more,
  });
  return hits.map((hit) => `${hit.provider} ${hit.name}`);
};

test("every catalogue can search, describe add-ons and list their changes", async () => {
  const addons = [
    ["curseforge", "curse_forge", "3358", "Deadly Boss Mods (DBM)", /<h2>12.0.9<\/h2>/],
    ["wowinterface", "wow_interface", "5086", "BigWigs Bossmods", /^<strong>[\w.]+<\/strong><ul><li>/],
    ["tukui", "tuk_ui", "elvui", "ElvUI", /^### Version [\d.]+\n\n\* /],
    ["github", "git_hub", "Cidan/BetterBags", "BetterBags", /^## v0.4.11\r\n\r\n- /],
  ];
  for (const [catalogue, provider, externalId, name, changes] of addons) {
    assert.deepEqual(await search(catalogue, name), [`${provider} ${name}`]);
    const details = await program.call("get_addon_details", { client, provider, externalId });
    assert.equal(details.name, name);
    assert.ok(
      details.files.some((file) => file.fileId === details.latestFileId),
      name,
    );
    assert.match(
      await program.call("get_addon_changelog", { client, provider, externalId, fileId: null }),
      changes,
    );
  }
});

test("one search asks all catalogues and shows each add-on once", async () => {
  const [dbm, ...modules] = await search("all", "dbm");
  assert.equal(dbm, "curse_forge Deadly Boss Mods (DBM)");
  assert.ok(modules.includes("git_hub DBM Pandaria Raids"));
  for (const query of ["elvui", "Elv UI", "my elvui setup"])
    assert.deepEqual(await search("all", query), ["tuk_ui ElvUI"], query);
  assert.deepEqual(await search("all", "quest herald"), ["wow_interface Quest Herald"]);
  assert.deepEqual(await search("all", "rested ledger", { sortField: 2 }), ["wow_interface Rested Ledger"]);
  const repositories = [
    ["DeadlyBossMods/DBM-Retail", "Deadly Boss Mods (DBM)"],
    ["sylvanaar/prat-3-0", "Prat 3.0"],
    ["oakenshade/old-ledger", "old-ledger"],
  ];
  for (const [repository, name] of repositories)
    assert.deepEqual(await search("all", `https://github.com/${repository}`), [`git_hub ${name}`]);
  assert.deepEqual(await search("all", "https://www.curseforge.com/wow/addons/bagnon"), [
    "curse_forge Bagnon",
  ]);
});

test("without a key an add-on comes from a catalogue that needs none, if there is one", async (t) => {
  const newcomer = await startProgram({ outside: program.outside, curseforgeKey: null });
  t.after(newcomer.end);
  const own = clientAt(newcomer.home);
  const find = async (query) => {
    const hits = await newcomer.call("search_addons", {
      client: own,
      query,
      provider: "all",
      sortField: 2,
    });
    return hits.map((hit) => `${hit.provider} ${hit.name}`);
  };
  assert.deepEqual(await search("all", "bagnon", { sortField: 2 }), ["curse_forge Bagnon"]);
  assert.deepEqual(await find("bagnon"), ["wow_interface Bagnon"]);
  assert.equal((await find("dbm"))[0], "wow_interface Deadly Boss Mods (DBM)");
  assert.deepEqual(await find("lantern clock"), ["curse_forge Lantern Clock"]);

  // The same, after the add-ons were unpacked by hand. Their files name CurseForge.
  for (const name of ["Bagnon", "Deadly Boss Mods (DBM)", "Lantern Clock"]) {
    const addon = findAddon("name", name);
    for (const [path, text] of Object.entries(filesOf(addon, addon.versions[1]))) {
      mkdirSync(join(own.addonsPath, dirname(path)), { recursive: true });
      writeFileSync(join(own.addonsPath, path), text);
    }
  }
  await newcomer.call("scan_installed_addons", { client: own, checkRemote: false });
  assert.deepEqual(await find("bagnon"), ["wow_interface Bagnon"]);
  assert.equal((await find("dbm"))[0], "wow_interface Deadly Boss Mods (DBM)");
  assert.deepEqual(await find("lantern clock"), ["curse_forge Lantern Clock"]);
});

test("an add-on counts as installed after its repository has moved", async () => {
  const own = clientAt(join(program.home, "moved"), "classic_era");
  mkdirSync(own.addonsPath, { recursive: true });
  const before = { provider: "git_hub", externalId: "sylvanaar/prat-3-0" };
  await program.call("install_addon", { client: own, ...before, fileId: null });
  const wanted = { client: own, query: "prat", provider: "all", sortField: 2 };
  const [{ provider, externalId, installed }] = await program.call("search_addons", wanted);
  assert.deepEqual({ provider, externalId, installed }, { ...before, installed: true });
});

test("in every game, a player without a key finds bags, a boss mod and an auction add-on", async (t) => {
  const newcomer = await startProgram({ outside: program.outside, curseforgeKey: null });
  t.after(newcomer.end);
  for (const flavor of ["retail", "classic", "classic_era", "classic_anniversary", "forever"]) {
    const own = clientAt(join(newcomer.home, flavor), flavor);
    mkdirSync(own.addonsPath, { recursive: true });
    const find = async (query, categoryIds) =>
      newcomer.call("search_addons", { client: own, query, provider: "all", sortField: 2, categoryIds });
    const install = ({ provider, externalId }) =>
      newcomer.call("install_addon", { client: own, provider, externalId, fileId: null });
    const [bags] = await find("bagnon", []);
    const mods = await find("", [1014, 45]);
    const [auctions] = await find("", [1002, 94]);
    assert.ok(!mods.some(({ name }) => name === "Boss Timer Data"), flavor);
    assert.deepEqual([auctions.name, auctions.author], ["Лавка & Lantern", "Фонарщик"], flavor);
    for (const found of [bags, mods[0], auctions]) await install(found);
  }
});

test("a search prefers every other catalogue to a repository whose releases are for other games", async (t) => {
  const newcomer = await startProgram({ outside: program.outside, curseforgeKey: null });
  t.after(newcomer.end);
  for (const [flavor, query, ...wanted] of [
    ["forever", "omnicc", "wow_interface", "of_retail"],
    ["classic_era", "mapster", "wow_interface", "perhaps"],
    ["retail", "weakauras", "curse_forge", "yes"],
    ["retail", "questie", "git_hub", "no"],
  ]) {
    const search = { client: clientAt(join(newcomer.home, flavor), flavor), query, provider: "all" };
    const [{ provider, hasBuild }] = await newcomer.call("search_addons", { ...search, sortField: 2 });
    assert.deepEqual([provider, hasBuild], wanted, query);
  }
});

test("a file for several patches is called by the newest one of the player's game", async () => {
  const { home } = program;
  const versions = { retail: "12.1.5", classic: "5.5.4", classic_era: "1.15.9", forever: "1.60.1" };
  for (const [flavor, version] of Object.entries(versions)) {
    const own = clientAt(join(home, "patches", flavor), flavor);
    mkdirSync(own.addonsPath, { recursive: true });
    const addon = { client: own, provider: "curse_forge", externalId: "13501" };
    const [hit] = await program.call("search_addons", {
      client: own,
      query: "bartender4",
      provider: "curseforge",
      sortField: 6,
    });
    const details = await program.call("get_addon_details", addon);
    const row = await program.call("install_addon", { ...addon, fileId: null });
    assert.deepEqual(
      [hit.gameVersions[0], details.gameVersions[0], details.files[0].gameVersion, row.gameVersion],
      Array(4).fill(version),
      flavor,
    );
  }
});

test("a search in several categories finds the add-ons of each, in the chosen order", async () => {
  const find = (sortField) => search("curseforge", "", { sortField, categoryIds: [1009, 1014] });
  const popular = await find(2);
  assert.deepEqual(popular.slice(0, 3), [
    "curse_forge Deadly Boss Mods (DBM)",
    "curse_forge BigWigs Bossmods",
    "curse_forge Bagnon",
  ]);
  const recent = await find(3);
  assert.notDeepEqual(recent, popular);
  assert.deepEqual([...recent].sort(), [...popular].sort());
});

test("on Classic Era without a key, an add-on for another game is never offered without a warning", async (t) => {
  const newcomer = await startProgram({ outside: program.outside, curseforgeKey: null });
  t.after(newcomer.end);
  const addonsPath = join(newcomer.home, "AddOns");
  mkdirSync(addonsPath);
  const era = { ...clientAt(newcomer.home, "classic_era"), addonsPath };
  const find = async () => {
    const wanted = { query: "", provider: "all", sortField: 2, categoryIds: [] };
    return newcomer.call("search_addons", { client: era, ...wanted });
  };
  const install = ({ provider, externalId }) =>
    newcomer.call("install_addon", { client: era, provider, externalId, fileId: null, progressKey: null });

  const refusals = [];
  for (const hit of (await find()).slice(0, 14)) {
    const isInstalled = await install(hit).then(
      () => true,
      ({ message }) => (refusals.push(message), false),
    );
    assert.ok(isInstalled || hit.hasBuild === "perhaps", hit.name);
    if (hit.gameVersions.length > 0) assert.equal(hit.gameVersions[0], "1.15.9", hit.name);
  }
  // Everything that GitHub has for Classic Era is installed from there.
  assert.ok(refusals.length <= 5, refusals.join("\n"));
  for (const refusal of refusals)
    assert.match(
      refusal,
      /^WoWInterface's file of .* is for another game than Classic Era\. .* free API key/,
    );
  const known = (await find()).filter(({ hasBuild }) => hasBuild === "no");
  assert.equal(known.length, refusals.length);
});

test("a working key is not called refused after too many requests, also after a restart", async (t) => {
  t.after(() => (patience.left = Infinity));
  let player = await startProgram({ outside: program.outside });
  const check = () => player.call("check_curseforge_key");
  patience.left = 0;
  assert.equal(await check(), "refused"); // no catalogue has this add-on yet
  patience.left = Infinity;
  assert.equal(await check(), "accepted");

  patience.left = 0;
  player = await player.crash();
  t.after(player.end);
  const details = { client, provider: "curse_forge", externalId: "3358" };
  const refused = () =>
    assert.rejects(player.call("get_addon_details", details), /too many questions for the moment/);
  await refused();
  assert.equal(await check(), "busy");
  await refused();

  const file = join(player.home, ".config/tallowick/state.json");
  const checkAfter = (minutes) => {
    const state = JSON.parse(readFileSync(file, "utf8"));
    state.curseforgeKey.refusedSince -= minutes * 60;
    writeFileSync(file, JSON.stringify(state));
    return check();
  };
  assert.equal(await checkAfter(-600), "busy"); // the clock was set back since the last check
  assert.equal(await checkAfter(31), "refused");
  patience.left = Infinity;
  assert.equal(await check(), "accepted");
  patience.left = 0;
  assert.equal(await check(), "busy");
});

test("a popular add-on is found through the mirror, or through CurseForge if the mirror does not answer", async () => {
  const { outside } = program;
  const popular = () => search("curseforge", "bagnon", { sortField: 2 });
  const asked = (service) => outside.requests.filter((request) => request.service === service).length;
  const before = asked("curseforge");
  assert.deepEqual(await popular(), ["curse_forge Bagnon"]);
  assert.equal(asked("curseforge"), before);
  outside.misbehave({ service: "server", with: "cut" });
  assert.deepEqual(await popular(), ["curse_forge Bagnon"]);
  assert.ok(asked("curseforge") > before);
});

test("a search gives up on an answer without an end, and waits four seconds for a slow one", async () => {
  const { outside, events } = program;
  outside.misbehave({ service: "tukui", with: "endless" });
  const details = program.call("get_addon_details", { client, provider: "tuk_ui", externalId: "elvui" });
  await assert.rejects(details, /invalid addon response/);
  outside.forgive();

  outside.misbehave({ service: "tukui", with: "drip" });
  const begin = Date.now();
  const hits = await search("all", "ui", { progressKey: "ours" });
  assert.ok(Date.now() - begin < 6000);
  const early = events.find(
    ({ event, payload }) => event === "addon-search-progress" && payload.key === "ours",
  );
  assert.deepEqual(
    early.payload.results.map((hit) => `${hit.provider} ${hit.name}`),
    hits,
  );
  assert.ok(hits.length > 0);
});

test("if a catalogue does not work, only its own results are missing", async () => {
  const others = [
    ["curseforge", "bagnon", "wow_interface Bagnon"],
    ["tukui", "ui", "curse_forge Kui Nameplates", "curse_forge Prat 3.0"],
    ["github_api", "bagnon", "curse_forge Bagnon"],
  ];
  for (const trouble of [{ with: "refuse" }, { with: "nonsense" }, { with: "cut" }, { status: 429 }]) {
    for (const [service, query, ...hits] of others) {
      program.outside.misbehave({ service, ...trouble });
      assert.deepEqual(await search("all", query), hits, `${service} ${JSON.stringify(trouble)}`);
      program.outside.forgive();
    }
  }
  program.outside.misbehave({ service: "curseforge", with: "refuse" });
  await assert.rejects(search("all", "zyzzyva"), /Could not reach CurseForge/);
  program.outside.forgive();
});
