import assert from "node:assert/strict";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";

import { clientAt, startProgram } from "./program.mjs";

const asked = ({ outside }, field) =>
  outside.requests
    .filter(({ service, body }) => service === "warcraft_logs" && body.includes(field))
    .map(({ body }) => JSON.parse(body).query);

function clientOf(program, flavor = "classic_era", character = "Sylvanas/Zarek") {
  const path = join(program.home, "game", flavor);
  mkdirSync(join(path, "WTF/Account/ONE", character), { recursive: true });
  return clientAt(path, flavor);
}

let clients = 0;
/** Each program has an API client of its own. An older one may look up as many rankings as it likes. */
const connect = (program, { clientSecret = "right", kind = "older" } = {}) =>
  program.call("save_wcl_credentials", {
    clientId: (program.clientId ??= `${kind}-client-${++clients}-e5f6`),
    clientSecret,
    flavor: "classic_era",
  });

test("connecting with correct, wrong and incomplete credentials", async () => {
  const program = await startProgram();
  const client = clientOf(program);
  const status = (verify = true) => program.call("get_wcl_auth_status", { flavor: "retail", verify });
  assert.deepEqual(await status(), {
    configured: false,
    source: "none",
    clientIdPreview: null,
    verified: false,
    limitPerHour: null,
    pointsSpentThisHour: null,
    pointsResetInSec: null,
    rankingLimitPerHour: null,
    rankingPointsSpentThisHour: null,
    error: null,
  });
  await assert.rejects(
    program.call("analyze_wcl_report", { client, reportInput: "EmberVaultNight1" }),
    /Connect your Warcraft Logs API client/,
  );

  assert.equal((await connect(program, { clientSecret: "  " })).configured, false);
  const rejected = await connect(program, { clientSecret: "wrong secret" });
  assert.equal(
    rejected.error,
    "Warcraft Logs rejected your API credentials (Client authentication failed). Make sure Public Client was left unchecked.",
  );
  assert.ok(rejected.rejected);

  program.outside.misbehave({ service: "warcraft_logs", path: "/oauth", status: 503 });
  const busy = await connect(program);
  assert.match(busy.error, /OAuth server: HTTP 503 Service Unavailable$/);
  assert.ok(!busy.rejected);
  program.outside.forgive();

  const connected = await connect(program, { clientSecret: " right secret " });
  assert.deepEqual(
    [
      connected.verified,
      connected.clientIdPreview,
      connected.limitPerHour,
      connected.pointsSpentThisHour,
      connected.rankingLimitPerHour,
    ],
    [true, "olde…e5f6", 3600, 1200.5, null],
  );
  assert.equal(asked(program, "rateLimitData").length, 1);

  // The page gets dots in place of the secret. If it sends the dots back, the secret must not change.
  const config = await program.call("get_config");
  assert.ok(!JSON.stringify(config).includes("right secret"));
  assert.ok(
    !readFileSync(join(program.home, ".config/tallowick/config.json"), "utf8").includes("right secret"),
  );
  await program.call("save_config", { config });
  assert.equal((await connect(program, { clientSecret: config.wclClientSecret })).verified, true);

  // If the service refuses a token early, the program gets a new one, but only once.
  const signIns = () => program.outside.requests.filter(({ path }) => path === "/oauth/token").length;
  await status(); // Retail's site gives a token of its own
  const before = signIns();
  program.outside.misbehave({ service: "warcraft_logs", path: "/api", status: 401, times: 1 });
  assert.equal((await status()).error, null);
  assert.equal(signIns(), before + 1);
  program.outside.misbehave({ service: "warcraft_logs", path: "/api", status: 401 });
  assert.match((await status()).error, /^Warcraft Logs API returned HTTP 401 Unauthorized$/);
  assert.equal(signIns(), before + 2);
  program.outside.forgive();

  // The service also refuses queries when points are left. Another computer may have spent them since.
  const tooMany = { service: "warcraft_logs", path: "/api", status: 429 };
  program.outside.misbehave({ ...tooMany, times: 1 });
  assert.match((await status()).error, /at the moment, although 239\d of your 3600 points are left/);
  program.outside.misbehave(tooMany);
  assert.match((await status()).error, /at the moment\. Perhaps your points of this hour are spent/);
  program.outside.forgive();

  // If WoW Forever's site has no API, another one is asked with the same token.
  program.outside.requests.length = 0;
  program.outside.misbehave({ service: "warcraft_logs", path: "/api", status: 404, times: 1 });
  assert.ok((await program.call("get_wcl_auth_status", { flavor: "forever", verify: true })).verified);
  assert.deepEqual(
    program.outside.requests.map(({ path, headers }) => headers.host.split(".")[0] + path),
    ["forever/oauth/token", "forever/api/v2/client", "classic/api/v2/client"],
  );

  program.outside.misbehave({ service: "warcraft_logs", path: "/api", with: "nonsense" });
  assert.match((await status()).error, /^Invalid JSON from Warcraft Logs API \(HTTP 200 OK\): /);
  assert.equal((await connect(program, { clientSecret: null })).source, "none");
  await program.end();
});

test("a character's scorecard links the character", async () => {
  const program = await startProgram();
  const client = clientOf(program);
  await connect(program);
  const load = (args) => program.call("fetch_wcl_character_profile", { client, ...args });

  const profile = await load({ name: "zarek", realm: "Sylvanas", region: "EU" });
  assert.deepEqual(
    [profile.id, profile.className, profile.zoneName, profile.bestAvg, profile.allStarsRank],
    [7001, "Warlock", "Molten Core", 61, 1834],
  );
  const [first, , last] = profile.bosses;
  // The ranking has 6120 entries, so the 90th percentile is rank 612, which is the 13th on its page.
  assert.deepEqual([first.target90Dps, first.nextTierLabel], [1240 - 611 * 0.9, "90"]);
  assert.ok(Math.abs(first.dpsToNextTier - (first.target90Dps - first.bestDps)) < 1e-9);
  assert.deepEqual([last.rankPercent, last.nextTierLabel], [99.6, null]);

  const [character] = await program.call("discover_wtf_characters", { client });
  assert.deepEqual(
    [character.name, character.wclCharacterId, character.classFile],
    ["Zarek", 7001, "WARLOCK"],
  );
  await load({ characterId: 7001 });
  assert.equal((await program.call("get_config")).wclLinkedCharacters.length, 1);

  const healer = await load({ name: "Liora", realm: "Sylvanas", region: "EU" });
  assert.deepEqual(
    [healer.heals, healer.bosses[0].bestDps, healer.bosses[0].target90Dps],
    [true, 610, 1240 - 611 * 0.9],
  );
  const seldomShadow = await load({ name: "Ansgar", realm: "Sylvanas", region: "EU" });
  assert.deepEqual([seldomShadow.heals, seldomShadow.bosses[0].spec], [true, "Holy"]);
  // The site shows only 2,000 places. Of 100,000 mages, these are only enough for the 99th percentile.
  const [boss] = (await load({ name: "Maerwyn", realm: "Sylvanas", region: "EU" })).bosses;
  assert.deepEqual([boss.target90Dps, boss.target95Dps, boss.target99Dps], [null, null, 1240 - 999 * 0.9]);
  const shy = await load({ name: "Vesna", realm: "Sylvanas", region: "EU" });
  assert.deepEqual([shy.rankingsHidden, shy.bosses], [true, []]);

  await assert.rejects(load({ name: "Nobody" }), /Character not found on Warcraft Logs/);
  // One of the likely spellings of this realm does not exist. That does not mean that the realm is wrong.
  await assert.rejects(
    load({ client: clientOf(program, "retail"), name: "Nobody-AzjolNerub", region: "eu" }),
    /report URL you appeared in\.$/,
  );
  // What the service refuses does not mean that the character has no kills.
  const retail = clientOf(program, "retail");
  const refused = await load({ client: retail, name: "Zarek", realm: "Sylvanas", region: "EU", zoneId: 44 });
  assert.deepEqual(
    [refused.refusal, refused.bosses],
    ["Warcraft Logs refuses to show the rankings of this raid: Unsupported zone specified.", []],
  );
  await assert.rejects(
    load({ client: retail, name: "Nobody", realm: "아즈샤라", region: "kr" }),
    /paste the link to the character's page there/,
  );

  const forever = clientOf(program, "forever", "70/Zarek-Duskwood");
  await assert.rejects(load({ client: forever, name: "Someone Else" }), /not found .* Check both names/);
  // If the ruleset is not known, one query asks for all of them.
  assert.equal(
    (await load({ client: forever, name: "Corin Birchwell", region: "eu" })).serverSlug,
    "roleplay-pvp",
  );
  await assert.rejects(
    load({ client: forever, name: "Zarek Duskwood", region: "eu" }),
    /Several realms have a character of this name: Normal, Roleplay PvP\. /,
  );
  const report = await program.call("analyze_wcl_report", {
    client: forever,
    reportInput: "ForeverVault0001",
  });
  assert.equal(report.selectedPlayer.name, "Zarek Duskwood");
  const zarek = await load({ client: forever, name: "Zarek Duskwood" });
  assert.deepEqual([zarek.id, zarek.difficulty], [8001, "Normal"]);
  // A whole dungeon is one fight, and none of them is ranked.
  const dungeon = await program.call("analyze_wcl_report", {
    client: forever,
    reportInput: "ForeverDungeon01",
  });
  assert.deepEqual([dungeon.pulls.length, dungeon.compared], [1, false]);
  assert.match(dungeon.findings.at(-1).action, /only ranks kills of raid bosses/);
  await program.end();
});

/** On each realm of a guild's night are a healer, a tank and a damage dealer. A realm has a name in addresses, too. */
const classicRealms = { Sylvanas: "sylvanas", "Azjol-Nerub": "azjolnerub", "Рок-Делар": "рокделар" };
const eraRaids = [
  "Naxxramas",
  "Temple of Ahn'Qiraj",
  "Ruins of Ahn'Qiraj",
  "Zul'Gurub",
  "Blackwing Lair",
  "Molten Core",
  "Onyxia",
];
const guilds = {
  retail: {
    night: "GuildNightRetail",
    realms: {
      Sylvanas: "sylvanas",
      "Azjol-Nerub": "azjolnerub",
      Гордунни: "gordunni",
      "Festung der Stürme": "festung-der-stürme",
    },
    difficulty: "Heroic",
    raids: ["The Venomous Abyss", "VS / DR / MQD", "Sporefall", "The Last Spire"],
  },
  classic: {
    night: "GuildNightMists1",
    realms: classicRealms,
    difficulty: "Normal 25",
    raids: ["Siege of Orgrimmar", "Throne of Thunder", "HoF / ToES", "Mogu'shan Vaults"],
  },
  classic_anniversary: {
    night: "GuildNightAnniv1",
    realms: classicRealms,
    difficulty: "Normal",
    raids: ["BT / Hyjal", "SSC / TK", "Gruul / Magtheridon", "Karazhan"],
  },
  classic_era: {
    night: "GuildNightHardco",
    realms: classicRealms,
    difficulty: "Normal",
    raids: [...eraRaids, "Scarlet Enclave", ...eraRaids], // those at the end are of Season of Discovery
  },
  forever: {
    night: "GuildNightForevr",
    realms: { PvE: "normal", PvP: "pvp", RP: "roleplay", RPPvP: "roleplay-pvp" },
    difficulty: "Normal",
    raids: ["Hyjal Summit", "The Barrow Deeps", "Onyxia"],
  },
};
const plain = (name) => name.toLowerCase().replace(/[ -]/g, "");

for (const [flavor, { night, realms, difficulty, raids }] of Object.entries(guilds)) {
  test(`${flavor}: every player is found by name, link and report, with all kills`, async () => {
    const program = await startProgram();
    const client = clientOf(program, flavor, "Sylvanas/Nobody");
    await connect(program);
    const { players, webUrl } = await program.call("analyze_wcl_report", { client, reportInput: night });
    const site = webUrl.replace(/reports.*/, "character");
    for (const [realm, server] of Object.entries(realms)) {
      const there = players.filter((player) => [realm, server].map(plain).includes(plain(player.server)));
      assert.deepEqual(there.map(({ spec }) => spec).sort(), ["Frost", "Holy", "Protection", "Retribution"]);
      for (const { name, spec, wclCharacterId: id } of there) {
        const heals = spec === "Holy";
        const page = `${site}/eu/${server}/${encodeURIComponent(name)}`;
        const inGame =
          flavor === "forever" ? name.replace(" ", "-") : `${name}-${realm.replace(/[ -]/g, "")}`;
        for (const whom of [{ name: inGame, realm }, { name: page }, { name: `${site}/id/${id}` }]) {
          program.outside.requests.length = 0;
          const profile = await program.call("fetch_wcl_character_profile", {
            client,
            region: "eu",
            ...whom,
          });
          const kills = profile.bosses.map(({ totalKills }) => totalKills).slice(0, 3);
          assert.deepEqual(
            [profile.id, profile.heals, profile.difficulty, kills, profile.bosses[0].bestDps > 200],
            [id, heals, difficulty, [3, 2, 1], true],
            JSON.stringify(whom),
          );
          assert.deepEqual(
            profile.availableZones.map((zone) => zone.name.replace(" (Season of Discovery)", "")),
            raids,
          );
        }
      }
    }
    await program.end();
  });
}

/** What is left of this hour's points: of all, and of those for rankings. */
async function pointsLeft(program) {
  const status = await program.call("get_wcl_auth_status", { flavor: "retail", verify: true });
  return [
    status.limitPerHour - status.pointsSpentThisHour,
    status.rankingLimitPerHour - status.rankingPointsSpentThisHour,
  ];
}

for (const [flavor, { night, difficulty }] of Object.entries(guilds)) {
  test(`${flavor}: the hour of a new API client is enough for a whole raid`, async () => {
    const program = await startProgram();
    const client = clientOf(program, flavor, "Sylvanas/Nobody");
    await connect(program, { kind: "new" });
    const load = (whom) => program.call("fetch_wcl_character_profile", { client, region: "eu", ...whom });
    const name = flavor === "forever" ? "Aldric Birchwell" : "Aldric";

    const own = await load({ name, realm: flavor === "forever" ? "PvP" : "Sylvanas" });
    const { players, ...report } = await program.call("analyze_wcl_report", {
      client,
      reportInput: night,
      playerName: name,
    });
    const bosses = own.bosses.length;
    assert.deepEqual(
      [own.refusal, own.gaps, report.gaps, report.killsCount, report.bestKillParse],
      [null, null, null, bosses, 58],
    );
    assert.ok([...own.bosses, ...report.pulls].every(({ target90Dps }) => target90Dps > 0));
    assert.ok(report.pulls.every(({ topBenchmarkOffTargetPct }) => topBenchmarkOffTargetPct !== null));

    const others = players.filter((player) => player.name !== name).slice(0, 10);
    for (const { wclCharacterId: characterId, spec } of others) {
      const raider = await load({ characterId });
      assert.deepEqual(
        [raider.refusal, raider.difficulty, raider.bestAvg, raider.heals],
        [null, difficulty, { Holy: 71, Frost: 64, Retribution: 58 }[spec] ?? null, spec === "Holy"],
      );
      assert.ok(raider.bosses.length === bosses && raider.bosses.every(({ totalKills }) => totalKills > 0));
    }
    const [points, rankingPoints] = await pointsLeft(program);
    assert.ok(others.length === 10 && points > 0 && rankingPoints >= 0);

    // Who is looked at again within half an hour costs nothing more.
    await load({ name, realm: own.serverName });
    assert.equal((await pointsLeft(program))[1], rankingPoints);
    await program.end();
  });
}

test("without ranking points, reports and scorecards show the rest, and say when the points return", async () => {
  const program = await startProgram();
  const client = clientOf(program);
  await connect(program, { kind: "gambler" });
  assert.equal((await pointsLeft(program))[1], 0);
  const spent = "because your 250 ranking points of this hour are spent. They return in 32 min.";
  const report = await program.call("analyze_wcl_report", { client, reportInput: "EmberVaultNight1" });
  assert.deepEqual(
    [report.gaps, report.killsCount, report.totalMisses, report.totalDeaths, report.bestKillParse],
    [`Parses are missing, ${spent}`, 3, 12, 3, null],
  );
  assert.equal(report.findings.at(-1).action, report.gaps);
  // Without rankings, nobody says that she is a healer.
  const { pulls } = await program.call("analyze_wcl_report", {
    client,
    reportInput: "EmberVaultNight1",
    playerName: "Liora",
  });
  assert.deepEqual([pulls[1].heals, Math.round(pulls[1].dps)], [true, 610]);
  const profile = await program.call("fetch_wcl_character_profile", {
    client,
    name: "Zarek",
    realm: "Sylvanas",
    region: "eu",
  });
  assert.deepEqual(
    [profile.id, profile.className, profile.refusal, profile.bosses, profile.zoneId],
    [7001, "Warlock", `Rankings are missing, ${spent}`, [], 0],
  );
  await program.end();
});

test("if the service stops its limit for rankings, everything goes on", async () => {
  const program = await startProgram();
  const client = clientOf(program);
  const { verified, limitPerHour, rankingLimitPerHour } = await connect(program, { kind: "former" });
  assert.deepEqual([verified, limitPerHour, rankingLimitPerHour], [true, 3600, null]);
  const report = await program.call("analyze_wcl_report", { client, reportInput: "EmberVaultNight1" });
  assert.deepEqual([report.gaps, report.bestKillParse], [null, 61]);
  await program.end();
});

test("a night that the service cannot rank in time opens without parses", async () => {
  const program = await startProgram();
  const client = clientOf(program);
  await connect(program);
  const analyse = () => program.call("analyze_wcl_report", { client, reportInput: "EndlessEraNight1" });
  const first = await analyse();
  assert.deepEqual([first.killsCount, first.bestKillParse], [3, null]);
  assert.match(first.gaps, /cannot tell the parses of this report at the moment/);
  const second = await analyse();
  assert.deepEqual([second.gaps, second.bestKillParse], [null, 61]);
  await program.end();
});

test("characters with the same name in two games stay separate, also if an older link names the wrong game", async () => {
  const program = await startProgram();
  const clients = ["classic", "classic_era"].map((flavor) => clientOf(program, flavor, "Sylvanas/Maerwyn"));
  await connect(program);
  const load = async (client, name = "Maerwyn") =>
    (await program.call("fetch_wcl_character_profile", { client, name, realm: "Sylvanas", region: "EU" })).id;
  const links = async () =>
    (await program.call("get_config")).wclLinkedCharacters.map(({ id, name, flavor }) => [id, name, flavor]);
  for (let times = 0; times < 2; times++)
    assert.deepEqual([await load(clients[0]), await load(clients[1])], [7001, 7002]);
  await load(clients[1], "Zarek"); // in the other game, 7001 is Maerwyn
  assert.deepEqual(await links(), [
    [7001, "Maerwyn", "classic"],
    [7002, "Maerwyn", "classic_era"],
    [7001, "Zarek", "classic_era"],
  ]);
  const linked = clients.map((client) => program.call("discover_wtf_characters", { client }));
  assert.deepEqual(
    (await Promise.all(linked)).map(([{ name, wclCharacterId }]) => [name, wclCharacterId]),
    [
      ["Maerwyn", 7001],
      ["Maerwyn", 7002],
    ],
  );

  const config = await program.call("get_config");
  const [ofMists] = config.wclLinkedCharacters;
  config.wclLinkedCharacters = [{ ...ofMists, flavor: "classic_era" }];
  await program.call("save_config", { config });
  assert.equal(await load(clients[1]), 7002);
  assert.deepEqual(await links(), [[7002, "Maerwyn", "classic_era"]]);
  await program.end();
});

test("a report becomes advice", async () => {
  const program = await startProgram();
  const client = clientOf(program);
  await connect(program);
  const analyse = (reportInput, playerName) =>
    program.call("analyze_wcl_report", { client, reportInput, playerName });

  const night = await analyse("EmberVaultNight1");
  assert.deepEqual(
    [night.selectedPlayer.name, night.killsCount, night.wipesCount, night.totalMisses, night.totalDeaths],
    ["Zarek", 3, 2, 12, 3],
  );
  assert.deepEqual(
    night.findings.map(({ category }) => category),
    [
      "Cleave & Target Priority",
      "Consumables & Pre-Pull",
      "Gear & Hit Cap",
      "Survival & Mechanics",
      "Cast Efficiency & Cooldowns",
    ],
  );
  assert.deepEqual(night.findings[1].marketSearchTerms, [
    "Flask of Supreme Power",
    "Elixir of Shadow Power",
    "Brilliant Wizard Oil",
  ]);
  // The third death was at the end of a wipe, when everybody died, so it does not count.
  assert.match(
    night.findings[3].detail,
    /^Died 2 time\(s\): Lucifron \(#1 at 61s to Inferno\), Gehennas \(#6 at 196s to Inferno\)\. Spent 5 casts/,
  );
  assert.ok(
    night.missingEnchants.includes("Head (unenchanted)") &&
      !night.missingEnchants.includes("Chest (unenchanted)"),
  );

  const [wipe, kill, , , lastKill] = night.pulls;
  assert.deepEqual(
    [wipe.kill, wipe.bossPct, wipe.deathTimeSec, kill.raidRank, kill.raidDpsCount],
    [false, 12.4, 61, 3, 3],
  );
  // The ranking has 1234 entries. Only the kill has this number; the wipe before it does not.
  assert.deepEqual(
    [kill.target90Dps, kill.target95Dps, kill.target99Dps],
    [122, 61, 11].map((place) => 1240 - place * 0.9),
  );
  assert.ok(kill.topBenchmarkOffTargetPct > 30);
  // The log for comparing the last boss is private. Only the details from it may be missing.
  assert.deepEqual([lastKill.topBenchmarkOffTargetPct, lastKill.top1Dps], [null, 1240]);

  // Of the seven requests, at most four have to wait for each other. One request is enough for all five pulls.
  assert.equal(asked(program, "_pbuffs").length, 1);

  // The page fills in the name of one of the player's characters, who may not have been there.
  assert.equal((await analyse("EmberVaultNight1", "maer")).selectedPlayer.name, "Zarek");
  const wipes = await analyse("OnlyWipesTonight");
  assert.deepEqual(
    [wipes.killsCount, wipes.wipesCount, wipes.avgKillParse, wipes.selectedPlayer.spec],
    [0, 1, null, null],
  );
  await assert.rejects(
    analyse("SecretRaidNight1"),
    /Warcraft Logs API error: You do not have permission to view this report\./,
  );
  await assert.rejects(analyse("TrashOnlyReport1"), /doesn't contain any boss pulls/);
  await assert.rejects(analyse("UnknownReport123"), /Report not found/);

  const { wclRecentReports, wclLinkedCharacters } = await program.call("get_config");
  assert.deepEqual(
    wclRecentReports.map(({ code, playerName }) => [code, playerName]),
    [
      ["OnlyWipesTonight", "Zarek"],
      ["EmberVaultNight1", "Zarek"],
    ],
  );
  assert.deepEqual(
    wclLinkedCharacters.map(({ id, region }) => [id, region]),
    [[7001, "EU"]],
  );

  // Healers are compared with healers, and helping teammates does not count as an attack on the wrong target.
  const healer = await analyse("EmberVaultNight1", "Liora");
  const [, healed] = healer.pulls;
  assert.deepEqual(
    [healed.heals, Math.round(healed.dps), healed.raidRank, healed.target90Dps, healed.friendlyCastCount],
    [true, 610, 1, 1240 - 122 * 0.9, 0],
  );
  // He is also ranked by his damage, as everybody, but that is not his parse.
  assert.deepEqual(
    [healer.bestKillParse, healer.avgKillParse, healed.parsePercent, night.bestKillParse],
    [88, 88, 88, 61],
  );
  assert.ok(
    healer.findings.every(
      ({ category, estimatedDpsGain }) => category !== "Cast Efficiency & Cooldowns" && !estimatedDpsGain,
    ),
  );
  const mage = await analyse("EmberVaultNight1", "Maerwyn");
  assert.doesNotMatch(mage.findings[0].detail, /Ignite/);

  // If the service fails at one fight, the others are still there.
  const broken = await analyse("BrokenLastFight1", "Zarek");
  assert.match(broken.gaps, /^Warcraft Logs left out a part of this report\./);
  assert.deepEqual([broken.pulls[1].dps > 0, broken.pulls.at(-1).dps, broken.totalMisses], [true, 0, 12]);

  // If a log has no gear and no auras, it does not prove that somebody had no flask.
  const untold = await analyse("NothingTold00001", "Zarek");
  assert.ok(
    untold.compared && untold.pulls.every(({ missingConsumables }) => missingConsumables.length === 0),
  );
  await program.end();
});

test("targets are those of the phase in which the bosses died", async () => {
  const program = await startProgram();
  const client = clientOf(program, "classic_anniversary", "Sylvanas/Elodwen");
  await connect(program);
  // By itself, the service ranks the kills of the first phase. This guild's night was in the third one.
  const profile = await program.call("fetch_wcl_character_profile", {
    client,
    name: "Elodwen",
    realm: "Sylvanas",
    region: "eu",
  });
  assert.equal(profile.bosses[0].target90Dps, 3720 - 611 * 2.7);
  const { pulls } = await program.call("analyze_wcl_report", { client, reportInput: "GuildNightAnniv1" });
  assert.deepEqual([pulls[0].target90Dps, pulls[0].top1Dps], [profile.bosses[0].target90Dps, 3720]);
  await program.end();
});

test("a long night is read to its end", async () => {
  const program = await startProgram();
  const client = clientOf(program);
  await connect(program);
  const analyse = (playerName) =>
    program.call("analyze_wcl_report", { client, reportInput: "LongestRaidNight", playerName });
  const { totalMisses, pulls } = await analyse("Maerwyn");
  assert.deepEqual([totalMisses, pulls.at(-1).missCount], [60, 22]);
  await program.end();
});

test("an officer can look at each raider, and is told when the hourly limit is reset", async () => {
  const program = await startProgram();
  const client = clientOf(program);
  await connect(program);
  const analyse = (playerName) =>
    program.call("analyze_wcl_report", { client, reportInput: "EmberVaultNight1", playerName });
  const spent = async () =>
    (await program.call("get_wcl_auth_status", { flavor: "retail", verify: true })).pointsSpentThisHour;
  const costs = [];
  for (const player of ["Zarek", "Maerwyn", "Zarek"]) {
    const before = await spent();
    await analyse(player);
    costs.push((await spent()) - before);
  }
  // Each of the 5 pulls needs 3 tables and 4 lists of events of the player. All other answers are the same for every
  // player and were loaded before. The question for the points also costs one.
  assert.equal(costs[2], 5 * (3 + 4) + 1);
  assert.equal(asked(program, "abilities { gameID").length, 1);

  const clientId = "older-spendthrift";
  const status = await program.call("save_wcl_credentials", {
    clientId,
    clientSecret: "x",
    flavor: "retail",
  });
  assert.equal(status.limitPerHour - status.pointsSpentThisHour, 20);
  await assert.rejects(async () => {
    for (const player of ["Zarek", "Maerwyn", "Torgrimm"]) await analyse(player);
  }, /^Error: Your 3600 Warcraft Logs points of this hour are spent\. They return in 32 min\.$/);
  const { verified, error, limitPerHour, pointsSpentThisHour } = await program.call("get_wcl_auth_status", {
    flavor: "retail",
    verify: true,
  });
  assert.deepEqual([verified, error, limitPerHour, pointsSpentThisHour], [true, null, 3600, 3600]);
  await program.end();
});

test("a kill is compared with kills of the same difficulty, and a code alone tells the report's game", async () => {
  const program = await startProgram();
  const client = clientOf(program);
  await connect(program);
  const analyse = (reportInput) =>
    program.call("analyze_wcl_report", { client, reportInput, playerName: "Zarek" });

  const { webUrl, pulls } = await analyse("HeroicSpireNight");
  // One sign-in at the client's own site, and one at the report's.
  assert.equal(program.outside.requests.filter(({ path }) => path === "/oauth/token").length, 2);
  assert.deepEqual(
    pulls.map(({ top1Dps }) => top1Dps),
    [900_000, 1_880_400],
  );
  const address = program.outside.address("warcraft_logs", "/reports/HeroicSpireNight", "www");
  assert.deepEqual([webUrl, (await analyse(address)).pulls], [address, pulls]);

  // A link can lead to one pull, which may be a wipe or end after seconds.
  const linked = async (input) => (await analyse(input)).linkedFightId;
  assert.deepEqual(
    [await linked(`${webUrl}#fight=2`), await linked(`${webUrl}?fight=1&source=5`), await linked(webUrl)],
    [2, 1, null],
  );
  const night = program.outside.address("warcraft_logs", "/reports/EmberVaultNight1", "vanilla");
  assert.deepEqual(
    [await linked(`${night}#fight=3`), await linked(`${night}#fight=last`), await linked(`${night}#fight=7`)],
    [3, 6, null],
  );
  await program.end();
});

test("an analysis takes as long as four answers, and keeps settings that changed in the meantime", async () => {
  const program = await startProgram();
  const client = clientOf(program);
  await connect(program);
  const delay = 1000; // long enough that a busy machine does not change the result
  program.outside.misbehave({ service: "warcraft_logs", path: "/api", delay });
  const started = performance.now();
  const analysis = program.call("analyze_wcl_report", { client, reportInput: "EmberVaultNight1" });
  while (asked(program, "masterData").length === 0) await new Promise(setImmediate);
  const file = join(program.home, ".config/tallowick/config.json");
  writeFileSync(
    file,
    JSON.stringify({ ...JSON.parse(readFileSync(file)), wclClientId: null, wclClientSecret: null }),
  );
  await analysis;
  const answers = (performance.now() - started) / delay;
  assert.ok(answers < 6, `it took the time of ${answers} answers, and asks seven questions`);

  const config = await program.call("get_config");
  assert.deepEqual(
    [config.wclClientId, config.wclClientSecret, config.wclRecentReports.length],
    [null, null, 1],
  );
  await program.end();
});
