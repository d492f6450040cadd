// Each file that the first version of the program stored, with an example of every record in it. Players who come from
// that version find everything again.

import assert from "node:assert/strict";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { test } from "node:test";
import { gzipSync } from "node:zlib";

import { codex } from "../services/codex.mjs";
import { zip } from "../services/zip.mjs";
import { clientAt, startProgram } from "./program.mjs";
import { signIn } from "./sign_in.mjs";

const now = Math.floor(Date.now() / 1000);

/** The digest in the names of files that belong to a client or its add-ons folder. */
function digestOf(path) {
  let digest = 0xcbf29ce484222325n;
  for (const byte of Buffer.from(path.toLowerCase()))
    digest = ((digest ^ BigInt(byte)) * 0x100000001b3n) & 0xffffffffffffffffn;
  return digest.toString(16).padStart(16, "0");
}

/** Starts the program where the first version has left these files: some of its own, and some of the game. */
async function comeWith({ flavor = "classic_era", own = () => ({}), game = {} }) {
  const began = await startProgram();
  const client = clientAt(join(began.home, `game/_${flavor}_`), flavor);
  const write = (folder, files) => {
    for (const [name, content] of Object.entries(files)) {
      const path = join(folder, name);
      mkdirSync(dirname(path), { recursive: true });
      const isText = typeof content === "string" || Buffer.isBuffer(content);
      writeFileSync(path, isText ? content : JSON.stringify(content, null, 2));
    }
  };
  mkdirSync(client.addonsPath, { recursive: true });
  write(client.path, game);
  write(join(began.home, ".config/tallowick"), await own(client, began));
  const program = await began.crash();
  return { program, client, call: (command, more) => program.call(command, { client, ...more }) };
}

const tocOf = (title, version) =>
  `## Interface: 11508\r\n## Title: ${title}\r\n## Version: ${version}\r\n## X-Curse-Project-ID: 700001\r\n`;

test("the settings, with secrets that were not encrypted", async () => {
  const settings = {
    curseforgeApiKey: null,
    customPaths: ["/games/wow"],
    selectedClientId: "/games/wow/_retail_",
    defaultChannel: "beta",
    closeToTray: false,
    preferredProvider: "wow_interface",
    autoBackupWtf: true,
    cloudSyncWtfBackups: false,
    backgroundCheckMinutes: 30,
    autoUpdateInBackground: true,
    clientOrder: ["/games/wow/_retail_"],
    favoriteClientId: "/games/wow/_retail_",
    customPacks: [
      {
        id: "p1",
        name: "Raid",
        tagline: "What we need",
        flavor: "classic_era",
        addons: [{ provider: "curse_forge", externalId: "7", name: "Bartender4" }],
        serverId: "s1",
        author: "Maerwyn#2142",
        version: "1.2",
        tags: ["raid"],
        downloads: 3,
        updatedAt: 1700000000,
      },
    ],
    customMarketLists: [
      { id: "ml-1", name: "Flasks", items: [{ itemId: 13510, name: "Flask of the Titans", category: null }] },
    ],
    hiddenStapleIds: [2589],
    extraStapleItems: [{ itemId: 774, name: "Malachite", category: "Gems" }],
    marketServerUrl: null,
    marketRegion: "eu",
    marketRuleset: "pvp",
    marketSelectedRealms: { "/games/wow/_retail_": "Sylvanas" },
    wclClientId: "id",
    wclClientSecret: "secret",
    wclLinkedCharacters: [
      {
        id: 12,
        name: "Maerwyn",
        serverName: "Sylvanas",
        serverSlug: "sylvanas",
        region: "eu",
        className: "Hunter",
        flavor: "classic_era",
      },
    ],
    wclRecentReports: [
      {
        code: "aBcD",
        title: "Last night",
        zoneName: "Naxxramas",
        startTime: 1700000000000,
        webUrl: "https://example.org/reports/aBcD",
        playerName: null,
      },
    ],
    authSession: {
      token: "token",
      user: { id: 7, bnetSub: "123", battletag: "Maerwyn#2142", createdAt: 1700000000 },
      loggedInAt: 1700000000,
    },
  };
  const { program } = await comeWith({ own: () => ({ "config.json": settings }) });
  const hidden = "•".repeat(12); // the page gets no secrets
  const { awayFavoriteId, marketRegionChosen, ...read } = await program.call("get_config");
  assert.deepEqual(read, {
    ...settings,
    wclClientSecret: hidden,
    authSession: { ...settings.authSession, token: hidden },
  });
  await program.end();
});

test("an add-on with its pin, and the copy of the version before", async () => {
  const record = {
    provider: "curse_forge",
    externalId: "700001",
    name: "Wick Angler",
    author: "Wick",
    installedVersion: "Angler 2.0",
    installedFileId: "70000102",
    folders: ["WickAngler", "WickAngler_Options"],
    websiteUrl: "https://example.org/angler",
    thumbnailUrl: null,
    releaseChannel: "beta",
    pinned: true,
  };
  const own = ({ addonsPath }) => ({
    "state.json": { clients: { [addonsPath.replaceAll("/", "\\").toLowerCase()]: [record] } },
    [`rollback/${digestOf(addonsPath)}_CurseForge_700001.zip`]: zip({
      "WickAngler/WickAngler.toc": tocOf("Wick Angler", "1.0"),
    }),
  });
  const { program, client, call } = await comeWith({
    own,
    game: {
      "Interface/AddOns/WickAngler/WickAngler.toc": tocOf("Wick Angler", "2.0"),
      "Interface/AddOns/WickAngler_Options/WickAngler_Options.toc":
        "## Title: Options\r\n## Dependencies: WickAngler\r\n",
    },
  });
  const [row, ...others] = await call("scan_installed_addons", { checkRemote: false });
  assert.deepEqual(others, []);
  const { name, installedVersion, folders, websiteUrl, pinned, hasRollback } = row;
  assert.deepEqual(
    { name, installedVersion, folders, websiteUrl, pinned, hasRollback },
    {
      name: "Wick Angler",
      installedVersion: "Angler 2.0",
      folders: record.folders,
      websiteUrl: record.websiteUrl,
      pinned: true,
      hasRollback: true,
    },
  );
  await call("rollback_addon", { provider: "curse_forge", externalId: "700001" });
  const toc = readFileSync(join(client.addonsPath, "WickAngler/WickAngler.toc"), "utf8");
  assert.match(toc, /Version: 1.0/);
  await program.end();
});

test("a guide's character with its marks, notes and history in each pack", async () => {
  let official;
  const own = async (client, program) => {
    const dataset = await program.call("get_leveling_guide_dataset", { client });
    official = dataset.steps[0].id;
    const steps = dataset.steps.slice(0, 3).map((step, index) => ({ ...step, id: "abc"[index] }));
    const about = {
      id: "mine",
      name: "Mine",
      tagline: "3 steps",
      description: "",
      flavor: "forever",
      faction: "horde",
      version: "1.0.0",
      tags: [],
      author: "",
      updatedAt: 1700000000,
    };
    return {
      "guide_progress.json": {
        version: 1,
        guideId: "forever-session-1",
        activePackId: "mine",
        lastCharacterId: "thrall",
        lastCharacterByClient: { [client.id]: "thrall" },
        characters: [
          {
            id: "thrall",
            name: "Thrall",
            realm: "Sylvanas",
            clientId: client.id,
            settings: { race: "orc", class: "warrior", start: "durotar", spec: "arms" },
            progress: { a: "done", b: "skipped" },
            stepNotes: { b: "bring water" },
            history: [{}, { a: "done" }],
            redoHistory: [{ a: "done", b: "skipped", c: "deferred" }],
            updatedAt: 1700000000,
          },
        ],
      },
      "leveling_packs/mine.json": {
        format: "tallowick-leveling-pack",
        formatVersion: 1,
        pack: about,
        dataset: { ...dataset, steps },
      },
      "leveling_packs/index.json": [
        { ...about, stepCount: 3, chapterCount: 1, isBuiltin: false, isActive: true },
      ],
      "leveling_packs/pack_progress.json": {
        thrall: { "builtin-forever-1-60": { [official]: "done" }, mine: { c: "done" } },
      },
    };
  };
  const { program, call } = await comeWith({ flavor: "forever", own });
  const marks = async (command, more) => {
    const { characters } = await call(command, { characterId: "thrall", ...more });
    return characters[0].progress;
  };
  const [character] = (await call("get_guide_state")).characters;
  assert.deepEqual(
    [character.progress, character.stepNotes, character.settings.spec],
    [{ a: "done", b: "skipped" }, { b: "bring water" }, "arms"],
  );
  assert.deepEqual(await marks("redo_guide_progress"), { a: "done", b: "skipped", c: "deferred" });
  for (const before of [{ a: "done", b: "skipped" }, { a: "done" }, {}])
    assert.deepEqual(await marks("undo_guide_progress"), before);
  const { packs } = await call("activate_leveling_pack", { packId: "builtin-forever-1-60" });
  assert.deepEqual(packs.map(({ name }) => name).slice(1), ["Mine"]);
  assert.deepEqual(await marks("get_guide_state"), { [official]: "done" });
  await program.end();
});

test("a backup of the settings, with its computer and its copy in the cloud", async () => {
  const id = "_classic_era___1700000000__before_the_raid.zip";
  const about = {
    sha256: "",
    machineName: "Desk",
    machineOs: "Windows",
    machineArch: "x86_64",
    machineId: "0123456789ab",
    cloudId: "c1",
  };
  const own = () => ({
    [`backups/${id}`]: zip({ "Config.wtf": "SET one" }),
    "backups/backups_meta.json": { [id]: about },
  });
  const { program, client, call } = await comeWith({ own, game: { "WTF/Config.wtf": "SET two" } });
  const [backup] = await call("list_wtf_backups");
  assert.deepEqual(
    [backup.label, backup.createdAt, backup.machineName, backup.cloudId],
    ["before_the_raid", 1700000000, "Desk", "c1"],
  );
  await call("restore_wtf_backup", { backupId: id });
  assert.equal(readFileSync(join(client.path, "WTF/Config.wtf"), "utf8"), "SET one");
  await program.end();
});

const savedVariables = `TallowickCompanionDB = {
  ["characters"] = { ["Sylvanas - Thrall"] = {
    ["name"] = "Thrall", ["realm"] = "Sylvanas", ["class"] = "WARRIOR", ["race"] = "Orc", ["raceKey"] = "orc",
    ["level"] = 12, ["lastSeen"] = ${now},
    ["cooldowns"] = { ["cd:mooncloth"] = { ["name"] = "Mooncloth", ["profession"] = "Tailoring", ["readyAt"] = ${now + 5000}, ["duration"] = 345600 } },
    ["quests"] = { ["completedCsv"] = "4641", ["active"] = { ["788"] = { ["complete"] = false, ["text"] = "3/10" } } },
    ["guide"] = { ["settings"] = { ["race"] = "orc", ["class"] = "warrior", ["start"] = "durotar", ["spec"] = "arms" },
      ["progress"] = { ["a"] = "skipped" }, ["stepNotes"] = { ["a"] = "later" }, ["history"] = { {} }, ["updatedAt"] = ${now} },
  } },
  ["codex"] = { ["flavor"] = "classic_era", ["toc"] = 11508, ["realm"] = "Sylvanas", ["updatedAt"] = 60,
    ["npcs"] = { ["3098"] = { ["id"] = 3098, ["name"] = "Mottled Boar", ["kills"] = 5, ["ts"] = 60 },
      ["3099"] = { ["id"] = 3099, ["name"] = "Dire Mottled Boar", ["kills"] = 2, ["ts"] = 40 } },
  },
}
`;
const savedPath = "WTF/Account/ONE/SavedVariables/TallowickCompanion.lua";

test("what the companion has recorded of a character", async () => {
  const { program, call } = await comeWith({ game: { [savedPath]: savedVariables } });
  const [{ progress, stepNotes, settings, live }] = (await call("get_guide_state")).characters;
  assert.deepEqual([progress.a, stepNotes, settings.spec], ["skipped", { a: "later" }, "arms"]);
  assert.deepEqual([live.completedQuestIds, live.activeQuests[0].questId], [[4641], 788]);
  const [{ cooldowns }] = (await call("read_tradeskill_cooldowns")).characters;
  assert.deepEqual([cooldowns[0].name, cooldowns[0].readyAt], ["Mooncloth", now + 5000]);
  await program.end();
});

test("discoveries that were not sent yet, and how much of the companion's file was", async () => {
  const own = (client) => ({
    "codex_sync_ledger.json": {
      files: {
        [join(client.path, savedPath)]: {
          lastFileSha256: "of an earlier evening",
          cachedFlavor: "classic_era",
          npcTs: { 3098: 50, 3099: 40 },
          npcHashes: { 3098: "a digest", 3099: "a digest" },
          npcKills: { 3098: 4, 3099: 2 },
        },
      },
      lastUploadedBatchSha256: {},
      lastUploadedAt: { classic_era: 1700000000 },
    },
    "codex_local_spool.json": {
      flavors: {
        classic_era: {
          realm: "Sylvanas",
          sourceWatermarks: ["of an earlier evening"],
          items: { 774: { id: 774, name: "Malachite", quality: 2 } },
          quests: {},
          npcs: {},
          objects: {},
          spells: {},
          recipes: {},
          zoneMaps: {},
        },
      },
      armoryByFlavor: {
        classic_era: { "sylvanas:jaina": { name: "Jaina", realm: "Sylvanas", level: 20, className: "Mage" } },
      },
    },
  });
  const { program, call } = await comeWith({ own, game: { [savedPath]: savedVariables } });
  await signIn(program);
  await call("sync_codex_from_client");
  assert.equal(codex.records.get("classic_era/items/774").name, "Malachite");
  const kills = (id) => codex.records.get(`classic_era/npcs/${id}`)?.killDelta ?? 0;
  assert.deepEqual([kills(3098), kills(3099)], [1, 0]);
  assert.ok(codex.characters.has("classic_era/Sylvanas/Jaina"));
  await program.end();
});

test("the market's prices, names and last upload, while its server is away", async () => {
  const item = {
    id: 999999,
    c: 700,
    a7: 700,
    a30: 700,
    mn: 700,
    mx: 700,
    pct: 0,
    sig: "fair",
    h: [],
    hl: [],
  };
  const own = (client, { outside }) => ({
    "remote-market-classic_era.json": {
      server_url: JSON.parse(readFileSync(outside.environment.TALLOWICK_SERVICES, "utf8")).server,
      flavor: "classic_era",
      all_realm_names: ["Sylvanas"],
      realms: [
        {
          region: "us",
          ruleset: "default",
          realm: "Sylvanas",
          item_count: 1,
          last_updated: now - 3600,
          is_full_dump: true,
          queried_ids: [],
          items: [item],
        },
      ],
    },
    "market-upload-state.json": {
      clients: {
        [client.id]: {
          fileSha256: "",
          realmHashes: { sylvanas: "a digest" },
          serverUrl: "",
          region: "us",
          lastUploadedAt: 1700000000,
        },
      },
    },
    "item-names-cache.json": { 999999: "Wick's Lure" },
  });
  const { program, call } = await comeWith({ own });
  program.outside.misbehave({ service: "server", status: 503 });
  const { items, lastAutoUploadedAt } = await call("read_market_snapshot", { realm: "Sylvanas" });
  assert.equal(lastAutoUploadedAt, 1700000000);
  assert.deepEqual(
    items.map(({ name, currentCopper }) => [name, currentCopper]),
    [["Wick's Lure", 700]],
  );
  await program.end();
});

test("a combat log that was packed away after its upload", async () => {
  const log = gzipSync("6/20 20:00:00.000  COMBAT_LOG_VERSION,9,ADVANCED_LOG_ENABLED,1\n");
  const name = "WoWCombatLog-1700000000-TWab12cd.txt.gz";
  const { program, call } = await comeWith({ game: { [`Logs/TallowickArchive/${name}`]: log } });
  const { archives } = await call("inspect_local_combat_logs");
  assert.deepEqual([archives[0].fileName, archives[0].reportCode], [name, "TWab12cd"]);
  await program.end();
});
