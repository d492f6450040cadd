import assert from "node:assert/strict";
import { appendFileSync, copyFileSync, mkdirSync, statSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";

import { raidLog } from "../services/raid_log.mjs";
import { clientAt, startProgram } from "./program.mjs";
import { signIn } from "./sign_in.mjs";

test("a combat log becomes a fight, and the fight's lines can be read", async () => {
  const program = await startProgram();
  const logPath = join(program.home, "WoWCombatLog.txt");
  const swing = (second) =>
    `4/21/2026 20:00:0${second}.0001  SWING_DAMAGE,Player-1-0A,"Anna-Hill-Normal-EU",0x511,0x80000000,` +
    `Creature-0-1-0-0-3100-01,"Elder Boar",0x10a48,0x80000000,Player-1-0A,0000000000000000,` +
    `900,1000,81,0,305,0,0,0,1,0,1000,0,-842.10,-4820.06,1411,1.0713,11,` +
    `${second + 1}00,777,-1,1,0,0,0,nil,nil,nil\r\n`;
  writeFileSync(logPath, `4/21/2026 20:00:00.0001  ZONE_CHANGE,1,"Durotar",0\r\n${swing(0)}${swing(5)}`);
  const client = clientAt(program.home, "forever");

  const { sourcePath, overview, fights } = await program.call("preview_local_combat_log", {
    client,
    logPath,
  });
  assert.equal(sourcePath, logPath);
  assert.deepEqual(
    [overview.title, overview.flavor, overview.realm],
    ["Durotar Combat Log", "forever", "Normal-EU"],
  );
  assert.deepEqual(overview.fights, [fights[0].summary]);
  assert.deepEqual([fights[0].players[0].name, fights[0].players[0].dps], ["Anna Hill", 140]);

  // The page asks for a fight's details when it shows the fight. Another log may be open by then.
  const brief = await program.call("preview_local_combat_log", { client, logPath, overviewOnly: true });
  assert.deepEqual([brief.overview.fights, brief.fights], [overview.fights, []]);
  const other = join(program.home, "WoWCombatLog-2.txt");
  copyFileSync(logPath, other);
  for (const path of [logPath, other, logPath]) {
    assert.deepEqual(await program.call("read_local_fight", { logPath: path, fightId: 1 }), fights[0]);
  }
  await assert.rejects(
    program.call("read_local_fight", { logPath, fightId: 2 }),
    /no longer holds this fight/,
  );

  const { rawStartLine: startLine, rawEndLine: endLine } = fights[0].summary;
  const page = await program.call("query_local_combat_log_events", {
    logPath,
    startLine,
    endLine,
    eventType: "damage",
  });
  assert.deepEqual(
    page.events.map(({ lineNo, amount }) => [lineNo, amount]),
    [
      [2, 100],
      [3, 600],
    ],
  );

  await assert.rejects(
    program.call("preview_local_combat_log", { client, logPath: program.home }),
    /^Error: Combat log file not found: /,
  );
  await program.end();
});

test("the program follows a growing raid log, and archives it with the code of its report", async () => {
  const program = await startProgram();
  const path = join(program.home, "_forever_");
  const client = clientAt(path, "forever");
  const logPath = join(path, "Logs/WoWCombatLog-123026_200000.txt");
  mkdirSync(join(path, "Logs"), { recursive: true });
  const start = new Date(2026, 11, 30, 20);
  writeFileSync(logPath, raidLog("forever", start, [{ boss: 0, fury: 1 }]));
  await signIn(program);

  const live = { client, logPath, archiveAfterUpload: false, autoMerge: true };
  const first = await program.call("upload_local_combat_log", live);
  assert.deepEqual([first.merged, first.newFightsAdded, first.archivedLocalPath], [false, 1, undefined]);
  appendFileSync(logPath, raidLog("forever", new Date(start.getTime() + 600_000), [{ boss: 2, fury: 1.9 }]));
  const second = await program.call("upload_local_combat_log", { ...live, reportCode: first.code });
  assert.deepEqual([second.code, second.merged, second.newFightsAdded], [first.code, true, 1]);
  const [vask, cindra] = second.overview.fights;
  assert.deepEqual(
    [vask.name, vask.kill, cindra.name, cindra.kill],
    ["Emberlord Vask", true, "Queen Cindra", false],
  );
  assert.ok(second.overview.participants.some(({ name }) => name === "Corin Ashmere"));

  // A fight that is not over yet must not be sent.
  const sentBytes = statSync(logPath).size;
  const evenings = (end) =>
    program.call("find_log_evenings", {
      logPath,
      known: { begin: 0, end },
      pauseSeconds: 6 * 3600,
      isOver: false,
    });
  appendFileSync(
    logPath,
    raidLog("forever", new Date(start.getTime() + 1_800_000), [{ boss: 1, fury: 1, isCut: true }]),
  );
  for (const end of [0, sentBytes]) assert.deepEqual(await evenings(end), [{ begin: 0, end: sentBytes }]);
  const third = { ...live, reportCode: first.code, part: { begin: 0, end: sentBytes } };
  assert.equal((await program.call("upload_local_combat_log", third)).deduplicated, true);
  truncateSync(logPath, sentBytes);

  const whole = await program.call("upload_local_combat_log", { client, logPath, title: "Tuesday" });
  assert.equal(whole.rotatedActiveLog, true);
  const { files, archives } = await program.call("inspect_local_combat_logs", { client });
  assert.deepEqual([files.length, archives.length, archives[0].reportCode], [0, 1, whole.code]);
  const archived = await program.call("preview_local_combat_log", { client, logPath: archives[0].path });
  assert.deepEqual(
    archived.fights.map(({ summary }) => summary.totalDamage),
    second.overview.fights.map((fight) => fight.totalDamage),
  );

  const read = (call) => call("logs_fetch_json", { relPathAndQuery: `/api/v1/logs/reports/${whole.code}` });
  const sharing = { relPathAndQuery: `/api/v1/logs/reports/${whole.code}/visibility`, method: "POST" };
  await program.call("server_api_request", { ...sharing, body: { visibility: "private" } });
  assert.equal((await read(program.call)).visibility, "private");
  const stranger = await startProgram({ outside: program.outside });
  await assert.rejects(read(stranger.call));
  await stranger.end();
  await program.call("logs_delete_report", { code: whole.code });
  await program.end();
});

test("a raid night with wipes, a reload and a cut last line is read correctly", async () => {
  const program = await startProgram();
  const logPath = join(program.home, "WoWCombatLog.txt");
  const pulls = [
    { fury: 0.4 },
    { boss: 1, fury: 1.75 },
    { boss: 1, fury: 1.1, reloads: true },
    { boss: 2, fury: 1, isCut: true },
  ];
  writeFileSync(logPath, raidLog("retail", new Date(2026, 11, 30, 20), pulls));
  const client = clientAt(program.home, "retail");
  const { overview, fights } = await program.call("preview_local_combat_log", { client, logPath });
  assert.equal(overview.title, "Molten Core (1 Boss Kills)");
  assert.deepEqual(
    overview.fights.map(({ name, isBoss, kill, unfinished }) => [name, isBoss, kill, unfinished]),
    [
      ["Core Hound", false, true, undefined],
      ["Gravemaw", true, false, undefined],
      ["Gravemaw", true, true, undefined],
      ["Queen Cindra", true, false, true],
    ],
  );
  assert.deepEqual([overview.bossKills, overview.wipes], [1, 1]);
  for (const { summary, players, replayFrames } of fights) {
    const bosses = replayFrames.flatMap(({ samples }) => samples.filter(({ isBoss }) => isBoss));
    assert.deepEqual([...new Set(bosses.map(({ actorName }) => actorName))], [summary.name]);
    const hunter = players.find(({ name }) => name === "Beldric");
    assert.ok(hunter.damageAbilities.some(({ name }) => name === "Pet: Bite"));
    assert.deepEqual([hunter.className, hunter.specName], ["Hunter", "Marksmanship"]);
  }
  // The flask was used before the log began and is still active after the wipe. The world buff is lost.
  const prepared = ({ players }) => {
    const { consumables, worldBuffs } = players.find(({ name }) => name === "Arvenna");
    return [consumables.includes("Supreme Power"), worldBuffs.length];
  };
  assert.deepEqual(fights.slice(1).map(prepared), [
    [true, 1],
    [true, 0],
    [true, 0],
  ]);
  await program.end();
});
