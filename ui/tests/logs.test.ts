import { h, render } from "preact";
import { act } from "preact/test-utils";
import { afterEach, expect, test, vi } from "vitest";
import preparedRaiders from "../../tests/prepared_raiders.tsv?raw";
import type {
  DeathRecord,
  FightDetail,
  Game,
  FightSummary,
  PlayerSummary,
  ReplayActorSample,
} from "../src/bridge/records";
import { fightOf, type SharedReport } from "../src/bridge/reports";
import {
  formatAmount,
  formatCopperShort,
  formatDurationMs,
  formatFileSize,
  formatOffsetMs,
} from "../src/format";
import { comparePlayers, otherPulls } from "../src/pages/logs/compared-players";
import { clock, replayOf, stepMs, trailsTo } from "../src/pages/logs/replay-frames";
import { restockOf } from "../src/pages/logs/restock";
import { chart, deathsNear, pinX, timelineOf } from "../src/pages/logs/timeline-lines";
import { isMarketOf, marketOfSide, sideOf } from "../src/state/logs/prices";
import { FakeCore } from "./fake-core";
import { freshStores, later, settled } from "./interface";

test("times, amounts and prices are told as players compare them", () => {
  expect([0, 59_600, 125_400, -5].map(formatDurationMs)).toEqual(["0:00", "1:00", "2:05", "0:00"]);
  const offsets = { 42_540: "42.5s", 59_960: "1:00.0", 119_960: "2:00.0", 125_300: "2:05.3" };
  for (const [ms, text] of Object.entries(offsets)) expect(formatOffsetMs(Number(ms))).toBe(text);
  expect([9_999.4, 10_000, 1_234_567].map(formatAmount)).toEqual(["9,999", "10.0k", "1.23M"]);
  expect([10, 2048, 5 << 20].map(formatFileSize)).toEqual(["1 KB", "2 KB", "5.0 MB"]);
  expect([0, 75_000, 1_234_567, 503, 7].map(formatCopperShort)).toEqual([
    "—",
    "7g 50s",
    "123g",
    "5s 3c",
    "7c",
  ]);
});

test("a timeline stays within its frame", () => {
  expect(timelineOf([5], [0], 2)).toMatchObject({ spanMs: 2000, dps: "8.0,12.0", hps: "8.0,104.0" });
  expect(timelineOf([0, 10], [5, 0], 2).dps).toBe("8.0,104.0 672.0,12.0");
  expect([pinX(70_000, 60_000), pinX(-1, 60_000), pinX(30_000, 60_000)]).toEqual([
    chart.right,
    chart.left,
    340,
  ]);
  const deaths = [0, 6000, 6001].map((offsetMs) => ({ offsetMs }) as DeathRecord);
  expect(deathsNear(deaths, 0).map(([, index]) => index)).toEqual([0, 1]);
});

const sample = (actorName: string, x: number, hpPct = 100, isBoss = false): ReplayActorSample => ({
  actorName,
  className: isBoss ? "" : "Mage",
  role: "dps",
  isBoss,
  x,
  y: 0,
  hpPct,
});
const bounds = { uiMapId: 1, minX: 0, maxX: 100, minY: 0, maxY: 0, zoneName: "" };

test("a replay knows where everybody was, and who died", () => {
  const frames = [
    { offsetMs: 0, samples: [sample("Anna", 0), sample("Vask", 50, 100, true), sample("Ghost", 10, 0)] },
    { offsetMs: 2000, samples: [sample("Anna", 100)] },
    { offsetMs: 4000, samples: [sample("Anna", 100, 0), sample("Vask", 50, 0, true)] },
    { offsetMs: 6000, samples: [sample("Anna", 100, 0)] },
  ];
  const replay = replayOf(frames, bounds, "room");
  expect(replay.deaths.map(({ name, frame }) => [name, frame])).toEqual([["Anna", 2]]);
  const middle = replay.centres[0]!;
  expect([Math.round(middle.x), middle.y]).toEqual([115, 215]);
  // The second frame has no position for the boss. It stays at the old place, and no path is drawn there.
  const [vask, anna] = replay.frames[1]!.actors;
  expect([vask!.sample.actorName, vask!.isPast, anna!.isPast]).toEqual(["Vask", true, undefined]);
  expect(replay.frames[3]!.actors.map(({ sample }) => sample.actorName)).toEqual(["Anna"]);
  expect(trailsTo(replay, 1, "room").map(({ key }) => key)).toEqual(["raid Anna"]);
  expect([1, 2, 4, 16].map(stepMs)).toEqual([700, 350, 175, 120]);
  expect(clock(119_960)).toBe("1:59");
});

test("guards of one name go their own ways", () => {
  const guard = (enemy: number) => ({ ...sample("Guard", 50 * enemy, 100, true), enemy });
  const frames = [0, 2000].map((offsetMs) => ({ offsetMs, samples: [guard(1), guard(2)] }));
  const ways = trailsTo(replayOf(frames, bounds, "room"), 1, "room").map(({ points }) => points.split(" "));
  expect(ways.map(([from, to]) => from === to)).toEqual([true, true]);
});

test("a raid that does not move is drawn in the middle", () => {
  const still = { ...bounds, minX: 7, maxX: 7 };
  const [anna] = replayOf([{ offsetMs: 0, samples: [sample("Anna", 7)] }], still, "room").frames[0]!.actors;
  expect([anna!.x, anna!.y]).toEqual([380, 215]);
});

const player = (name: string, changes: Partial<PlayerSummary> = {}): PlayerSummary =>
  ({
    guid: name,
    name,
    className: "Mage",
    dps: 0,
    deaths: 0,
    consumables: [],
    worldBuffs: [],
    ...changes,
  }) as PlayerSummary;

test("a pull is held against the same boss first, and against trash last", () => {
  const named = ["Core Hound", "Vask", "Cindra", "Vask"];
  const fights = named.map(
    (name, fightId) => ({ fightId, name, isBoss: name !== "Core Hound" }) as FightSummary,
  );
  expect(otherPulls(fights[3]!, fights).map(({ fightId }) => fightId)).toEqual([1, 2, 0]);
});

test("two pulls are compared by the greatest change", () => {
  const now = Array.from({ length: 30 }, (_, dps) => player(`P${dps}`, { dps }));
  const current = { players: now } as FightDetail;
  const other = { players: [player("P29", { dps: 29 }), player("Gone", { dps: 500 })] } as FightDetail;
  const rows = comparePlayers(current, other);
  expect(rows.slice(0, 2).map(({ name, delta }) => [name, delta])).toEqual([
    ["Gone", -500],
    ["P28", 28],
  ]);
  expect(rows.length).toBe(25);
});

test("the restock tells what the raid lacked and what it costs", () => {
  const raid = Array.from({ length: 10 }, (_, at) =>
    player(`${at}`, { consumables: at < 7 ? ["Potion", " Potion"] : [] }),
  );
  const { rows, total, withoutConsumables } = restockOf(raid, () => 25_000);
  expect(rows).toEqual([{ name: "Potion", itemId: 0, used: 7, missing: 3, unit: 25_000, restock: 75_000 }]);
  expect([total, withoutConsumables]).toEqual([75_000, ["7", "8", "9"]]);
});

test("nobody is to buy what others use, nor two things that replace each other", () => {
  const raid = (game: Game, ...raiders: [role: string, className: string, ...consumables: string[]][]) => {
    const players = raiders.map(([role, className, ...consumables], at) =>
      player(`${at}`, { role, className, specName: className, consumables }),
    );
    return Object.fromEntries(
      restockOf(players, () => 1, game, false).rows.map(({ name, missing }) => [name, missing]),
    );
  };
  const healer = ["healer", "Priest"] as const;
  expect(
    raid(
      "era",
      ["dps", "Rogue", "Elixir of the Mongoose"],
      [...healer, "Distilled Wisdom"],
      [...healer, "Distilled Wisdom"],
      [...healer, "Mageblood Potion"],
      ["dps", "Mage", "Supreme Power"],
      ["dps", "Warlock", "Major Healthstone"],
    ),
  ).toEqual({
    "Distilled Wisdom": 1,
    "Elixir of the Mongoose": 0,
    "Mageblood Potion": 2,
    "Major Healthstone": 0,
    "Supreme Power": 1,
  });
  expect(
    raid(
      "burning_crusade",
      ["dps", "Mage", "Flask of Pure Death"],
      ["dps", "Mage", "Supreme Power"],
      ["dps", "Mage", "Adept's Elixir", "Elixir of Draenic Wisdom"],
      ["dps", "Mage"],
    ),
  ).toEqual({
    "Adept's Elixir": 0,
    "Elixir of Draenic Wisdom": 0,
    "Flask of Pure Death": 0,
    "Supreme Power": 1,
  });
});

test("nobody is to buy what he may have had something for that his log does not show", () => {
  const fighter = (...consumables: string[]) =>
    player(consumables.join(), { role: "dps", className: "Warrior", specName: "Fury", consumables });
  // Only a log in English names Distilled Firewater, which does the same.
  const raid = [fighter("Elixir of the Mongoose"), fighter("Elixir of the Mongoose", "Winterfall Firewater")];
  const { rows } = restockOf(raid, () => 1, "forever", false);
  expect(rows.map(({ name, missing }) => [name, missing])).toEqual([
    ["Elixir of the Mongoose", 0],
    ["Winterfall Firewater", 0],
  ]);
});

test("nobody is to buy what he cannot use, or had no need of", () => {
  const missing = (game: Game, user: string, ...used: string[]) => {
    const specs = ["Warrior", "Rogue", "Shaman Enhancement", "Death Knight", "Mage Frost", "Warlock"];
    const raid = [user, ...specs].map((calling, at) => {
      const [, className = calling, specName = calling] = /^(\S+) (?!Knight)(.*)$/.exec(calling) ?? [];
      return player(`${at}`, { role: "dps", className, specName, consumables: at === 0 ? used : [] });
    });
    return restockOf(raid, () => 1, game, false).rows.map((row) => row.missing);
  };
  expect(missing("era", "Warrior", "Mighty Rage Potion")).toEqual([1]);
  expect(missing("era", "Rogue", "Thistle Tea")).toEqual([1]);
  expect(missing("era", "Rogue", "Goblin Sapper Charge")).toEqual([0]);
  expect(missing("era", "Warlock", "Shadow Power")).toEqual([1]);
  expect(missing("era", "Warlock", "Major Healing Potion")).toEqual([0]);
  expect(missing("era", "Warlock", "Greater Fire Protection Potion")).toEqual([0]);
  expect(missing("burning_crusade", "Warlock", "Drums of Battle")).toEqual([0]);
  expect(missing("mists", "Rogue", "Flask of Spring Blossoms")).toEqual([2]);
});

test("whoever is prepared lacks nothing, and whoever is not lacks one thing of each kind", () => {
  const [, ...lines] = preparedRaiders.trimEnd().split("\n");
  const raids = new Map<Game, PlayerSummary[]>();
  for (const [game, role, className, specName, spells, otherSpells, kit] of lines.map((line) =>
    line.split("\t"),
  )) {
    const raider = (list: string) => {
      const consumableSpells = list.split(",").filter(Boolean).map(Number);
      const consumables = consumableSpells.map((spell) => `Trank ${spell}`); // the log is not in English
      const isDamageDealer = role !== "tank" && role !== "healer";
      return player(`${role} ${list}`, {
        role: isDamageDealer ? "dps" : role!,
        className: className!,
        specName: specName!,
        consumables,
        consumableSpells,
        hasWeaponOil: list !== "",
      });
    };
    const missing = restockOf([raider("")], () => 1, game as Game).rows.map(({ name }) => name);
    expect(missing.sort(), `${game} ${role}`).toEqual(kit!.split(", ").sort());
    raids.set(game as Game, [...(raids.get(game as Game) ?? []), raider(spells!), raider(otherSpells!)]);
  }
  expect(raids.size).toBe(5);
  for (const [game, players] of raids) {
    const { rows } = restockOf(players, () => 1, game);
    expect(
      rows.filter((row) => row.missing > 0),
      game,
    ).toEqual([]);
  }
});

test("a log keeps the game in which it was written, whatever its client plays by now", async () => {
  const { gameOfReport } = await import("../src/state/logs/report");
  const report = { flavor: "classic", game: "burning_crusade" } as SharedReport;
  expect(gameOfReport(report)).toBe("burning_crusade");
  expect(gameOfReport({ ...report, game: null }), "from the server").toBe("mists");
});

test("what a raid uses is known by its spells, whatever its language calls them", () => {
  const raider = (className: string, names: string[], changes = {}) =>
    player(className, { role: "dps", className, specName: className, consumables: names, ...changes });
  const fed = (spellId: number) => ({ buffs: [{ name: "Satt", spellId }] }) as Partial<PlayerSummary>;
  const healed = { healingAbilities: [{ name: "Gesundheitsstein", spellId: 11732 }] };
  const threw = { damageAbilities: [{ name: "Thoriumgranate", spellId: 19769 }] } as Partial<PlayerSummary>;
  const { rows } = restockOf(
    [
      raider("Rogue", ["Satt"], fed(33259)),
      raider("Priest", ["Satt"], fed(33265)),
      raider("Warlock", ["Gesundheitsstein"], healed),
      raider("Mage", []),
      raider("Warrior", ["Thoriumgranate"], threw),
    ],
    (_, itemId) => itemId,
    "burning_crusade",
    false,
  );
  expect(rows).toEqual([
    { name: "Satt", itemId: 0, used: 2, missing: 0, unit: 0, restock: 0 },
    { name: "Gesundheitsstein", itemId: 9421, used: 1, missing: 0, unit: 9421, restock: 0 },
    { name: "Thoriumgranate", itemId: 15993, used: 1, missing: 0, unit: 15993, restock: 0 },
    { name: "Ravager Dog", itemId: 27655, used: 0, missing: 1, unit: 27655, restock: 27655 },
  ]);
  // In newer games, each of these has several quality levels.
  const flask = { buffs: [{ name: "Fläschchen der Magister", spellId: 1235108 }] } as Partial<PlayerSummary>;
  const ofRetail = [
    raider("Mage", ["Fläschchen der Magister"], flask),
    player("Healer", { role: "healer", specName: "Holy" }),
  ];
  expect(restockOf(ofRetail, (_, itemId) => itemId, "retail", false).rows).toEqual([
    { name: "Fläschchen der Magister", itemId: 241322, used: 1, missing: 1, unit: 241322, restock: 241322 },
  ]);
});

test("a raid is at home in the auction house of its side", () => {
  const realms = [{ realm: "Firemaw-Horde" }, { realm: "Firemaw-Alliance" }];
  const [horde, alliance] = realms;
  const classes = (...names: string[]) => names.map((className) => player(className, { className }));
  expect(sideOf("era", classes("Mage", "Paladin"))).toBe("alliance");
  expect(sideOf("era", classes("Shaman"))).toBe("horde");
  expect(sideOf("burning_crusade", classes("Shaman", "Paladin"))).toBe(undefined);
  expect(marketOfSide(realms, "alliance", "Firemaw-Horde")).toBe(alliance);
  expect(marketOfSide(realms, undefined, "Firemaw-Horde")).toBe(horde);
  expect(marketOfSide(realms, undefined, "Everlook-Horde")).toBe(undefined);
  expect(marketOfSide([horde!], "alliance", "")).toBe(undefined);
  expect(marketOfSide([...realms, { realm: "Firemaw-Neutral" }], "alliance", "")).toBe(alliance);
  expect(marketOfSide([{ realm: "Area 52" }], "alliance", "")).toEqual({ realm: "Area 52" });
});

test("prices are those of the raid's own realm, or none", () => {
  const markets = [
    { flavor: "", region: "eu", ruleset: "pvp", realm: "PvP-Horde" },
    { flavor: "", region: "eu", ruleset: "pve", realm: "PvE-Alliance" },
    { flavor: "", region: "us", ruleset: "default", realm: "Pyrewood Village-Horde" },
  ];
  const cases = {
    "PvE-EU": 1,
    "Normal-EU": 1,
    "PvE-US": -1,
    "PyrewoodVillage-US": 2,
    PyrewoodVillage: 2,
    Sylvanas: -1,
    "": -1,
  };
  for (const [realm, market] of Object.entries(cases))
    expect([realm, markets.findIndex((one) => isMarketOf(realm, one))]).toEqual([realm, market]);
});

const pull = (fightId: number, isBoss: boolean, kill: boolean) =>
  ({ fightId, isBoss, kill, name: "", startOffsetMs: 0, durationMs: 60_000 }) as FightSummary;

test("a report opens with the fight that tells most", () => {
  const [trash, wipe, kill] = [pull(1, false, true), pull(2, true, false), pull(3, true, true)];
  expect(fightOf([trash, wipe, kill], null)).toBe(kill);
  expect(fightOf([trash, wipe, kill], 2)).toBe(wipe);
  expect(fightOf([trash, wipe], 9)).toBe(wipe);
  expect(fightOf([trash], null)).toBe(trash);
  expect(fightOf([], 1)).toBe(undefined);
  const nextEvening = { ...wipe, fightId: 4, startOffsetMs: 20 * 3_600_000 };
  expect(fightOf([trash, wipe, kill, nextEvening], null)).toBe(nextEvening);
});

type Wishes = Record<string, any>;

/** A stand-in for our server. The latest upload decides who can see a report, and restores a deleted one. */
class LogServer {
  reports = new Map<string, { code: string; title: string; fights: FightSummary[]; visibility: string }>();
  uploads: Wishes[] = [];
  meanwhile = async () => {};

  upload = async (wishes: Wishes) => {
    const code = wishes.reportCode ?? `TW000000000${this.uploads.length}`;
    this.uploads.push(wishes);
    await this.meanwhile();
    const fights = [...(this.reports.get(code)?.fights ?? []), pull(this.uploads.length, true, true)];
    this.reports.set(code, { code, title: "Raid", fights, visibility: wishes.visibility });
    return { code, overview: structuredClone(this.reports.get(code)), newFightsAdded: 1 };
  };

  /**
   * The session has ended, although the program does not know that yet. So the server does not show private reports.
   */
  isStranger = false;

  read = ({ relPathAndQuery }: Wishes) => {
    const [code, fight] = relPathAndQuery.replace("/api/v1/logs/reports/", "").split("/fights/");
    const report = this.reports.get(code);
    if (!report || (this.isStranger && report.visibility === "private"))
      throw Object.assign(new Error("Gone."), { kind: "missing" });
    return fight ? { summary: report.fights.find(({ fightId }) => fightId === Number(fight)) } : report;
  };

  change = ({ relPathAndQuery, body }: Wishes) => {
    const report = this.reports.get(relPathAndQuery.split("/").at(-2));
    return Object.assign(report!, body);
  };

  look = () => Object.fromEntries([...this.reports].map(([code, { visibility }]) => [code, visibility]));
}

/** The core reads this from the log. An archive has the same one. */
const firstLineOf = ({ path }: { path: string }) => ({ firstLine: `The first line of ${path}` });

/** Starts the stores for combat logs, perhaps with what is still stored. Each client has these logs. */
async function withLogs(kept?: Record<string, string>, paths = ["/a.txt"]) {
  const core = new FakeCore();
  const { clients, toast, account, page } = await freshStores(core);
  Object.assign(localStorage, kept);
  const modifiedUnix = Math.floor(Date.now() / 1000);
  const logFiles = paths.map((path) => ({ path, fileName: path.slice(1), sizeBytes: 100, modifiedUnix }));
  const file = logFiles[0]!;
  const server = new LogServer();
  Object.assign(core.answers, {
    inspect_local_combat_logs: () => ({
      logsDir: "",
      archiveDir: "",
      files: logFiles.map((file) => ({ ...file, ...firstLineOf(file) })),
      archives: [],
    }),
    find_log_begin: ({ from, startUnix }: Wishes) => ({ place: from, startedAt: startUnix }),
    find_log_evenings: ({ logPath, known }: Wishes) => [
      { ...known, end: logFiles.find(({ path }) => path === logPath)!.sizeBytes },
    ],
    upload_local_combat_log: server.upload,
    logs_fetch_json: server.read,
    server_api_request: server.change,
    logs_delete_report: ({ code }: Wishes) => server.reports.delete(code),
  });
  const signIn = (loggedIn: boolean) =>
    account.status.set((loggedIn ? { loggedIn, user: { id: 1, battletag: "Me#1" } } : { loggedIn }) as never);
  signIn(true);
  page.goTo("parses");
  const logs = {
    files: await import("../src/state/logs/files"),
    live: { ...(await import("../src/state/logs/live")), ...(await import("../src/state/logs/tonight")) },
    report: { ...(await import("../src/state/logs/report")), ...(await import("../src/state/logs/sharing")) },
    reports: await import("../src/state/logs/reports"),
    route: await import("../src/state/logs/route"),
    sharing: {
      ...(await import("../src/state/logs/choice")),
      ...(await import("../src/state/logs/upload")),
    },
  };
  if (!kept) await logs.files.rescan(); // else the program has just started, and the player is on another page
  return { core, clients, toast, account, signIn, page, file, logFiles, server, ...logs };
}

/** Starts the stores. Live mode only moves on when the test says so. */
async function withLive(kept?: Record<string, string>, paths?: string[]) {
  vi.useFakeTimers();
  const stores = await withLogs(kept, paths);
  const tick = async (ms = 30_000) => void (await vi.advanceTimersByTimeAsync(ms));
  const played = async (file = stores.file) => {
    file.sizeBytes += 100;
    file.modifiedUnix += 60;
    await tick();
  };
  const start = async () => {
    stores.live.start();
    await tick(0);
  };
  const stop = async () => {
    void stores.live.stop();
    await tick(0);
  };
  return { ...stores, tick, played, start, stop };
}
afterEach(() => void vi.useRealTimers());

test("live mode sends what is over, once, into one report", async () => {
  const { core, server, live, file, toast, tick, start, stop } = await withLive();
  const sent = () => server.uploads.map(({ reportCode, part }) => [reportCode, part.end]);
  const code = "TW0000000000";
  await start();
  expect(toast.info.value).toBe(`Live Log ${code}: +1 new fight (1 total)`);
  await tick(); // nothing new to upload
  core.answers.find_log_evenings = ({ known, isOver }) => [isOver ? { ...known, end: 180 } : known];
  file.sizeBytes = 200; // the fight is not over
  await tick();
  expect(sent()).toEqual([[null, 100]]);
  expect(server.uploads[0]).toMatchObject({ archiveAfterUpload: false, autoMerge: true, title: null });
  await stop();
  expect(sent()).toEqual([[null, 100], [code, 180]]); // prettier-ignore
  expect(live.live.value).toBe(null);
  expect(toast.info.value).toMatch(/^Stopped Live Logging for TW0000000000\./);
  file.sizeBytes = 1000;
  await tick();
  expect(server.uploads.length).toBe(2);
});

test("a live report is seen by those whom the player last chose, and by nobody once it is deleted", async () => {
  const { server, live, report, sharing, played, start, tick, toast } = await withLive();
  const code = "TW0000000000";
  const isSeenBy = (who: string) => expect(server.look()).toEqual({ [code]: who });
  await start();
  isSeenBy("public");
  await report.openReport(code);
  await report.setSharing({ visibility: "private", guildId: null });
  await played();
  isSeenBy("private");

  server.reports.get(code)!.visibility = "public"; // the player changes this on the web site
  await played();
  isSeenBy("public");
  server.meanwhile = () => report.setSharing({ visibility: "private", guildId: null }).then(() => {});
  await played();
  isSeenBy("private");
  server.meanwhile = async () => {};

  // The choice for the next upload changes tonight's report only if the player says so.
  for (const visibility of ["guild", "public", "guild"] as const) sharing.visibility.value = visibility;
  await tick(0);
  isSeenBy("private");
  expect(toast.offers.value.map(({ text }) => text)).toEqual([
    "Tonight's report stays private. Your choice is for the next upload.",
  ]);
  await toast.accept(toast.offers.value[0]!);
  isSeenBy("guild");
  await live.shareTonight({ visibility: "public", guildId: null });
  isSeenBy("public");

  server.meanwhile = () => report.deleteReport(code).then(() => {});
  await played();
  expect([live.live.value, server.look()]).toEqual([null, {}]);
  expect(toast.lines.value).toContain(`Report ${code} was deleted, so Live Logging has ended.`);
});

test("who makes a live report private does not wait for the upload that runs", async () => {
  const { server, live, played, start, stop, tick } = await withLive();
  await start();
  const upload = later<void>();
  server.meanwhile = () => upload.promise;
  await played();
  void live.shareTonight({ visibility: "private", guildId: null });
  await tick(0);
  expect(server.look()).toEqual({ TW0000000000: "private" });
  upload.answer(); // the server is told the old choice again
  await tick(0);
  expect(server.look()).toEqual({ TW0000000000: "private" });
  await stop();
});

test("a report that was deleted on the web site does not come back", async () => {
  const { server, live, played, start } = await withLive();
  await start();
  server.reports.clear();
  await played();
  expect([live.live.value, server.look(), server.uploads.length]).toEqual([null, {}, 1]);
});

test("live mode follows its own log and newer ones, whatever is selected", async () => {
  const { server, live, files, file, logFiles, played, start, stop, tick } = await withLive();
  const lastWeek = { ...file, path: "/old.txt", modifiedUnix: file.modifiedUnix - 500_000 };
  logFiles.push(lastWeek);
  await files.rescan();
  const sent = () => server.uploads.splice(0).map(({ logPath, reportCode }) => [logPath, reportCode]);
  const code = "TW0000000000";
  await start();
  files.select("/old.txt");
  await played();
  expect(sent()).toEqual([["/a.txt", null], ["/a.txt", code]]); // prettier-ignore
  // The game has ended in the middle of a minute, and now writes another log.
  file.sizeBytes += 100;
  const next = { ...file, path: "/b.txt", modifiedUnix: file.modifiedUnix + 50 };
  logFiles.unshift(next);
  await tick();
  expect(sent()).toEqual([["/a.txt", code], ["/b.txt", code]]); // prettier-ignore

  // If the player looks at another page and returns, the same report is continued.
  await stop();
  await played(next);
  await start();
  expect(sent()).toEqual([["/b.txt", code]]);
  expect(live.tonight.value!.code).toBe(code);
  await stop();
});

test("who leaves the page in the midst of a raid can go on with the same report", async () => {
  const { server, clients, core, live, page, toast, file, start, stop, tick } = await withLive();
  await start();
  page.goTo("market");
  live.leave();
  await tick(0);
  clients.select(core.clients[1]!.id);
  file.sizeBytes += 100;
  toast.accept(toast.offers.value[0]!);
  await tick(0);
  expect([page.page.value, live.tonight.value!.client.id]).toEqual(["parses", core.clients[0]!.id]);
  expect(server.uploads.map(({ reportCode }) => reportCode)).toEqual([null, "TW0000000000"]);
  await stop();
});

test("a live report goes on after a crash, with what it lacks", async () => {
  const before = await withLive();
  await before.start();
  const kept = { ...localStorage };
  vi.useRealTimers();
  const { core, server, live, file, start, stop } = await withLive(kept);
  server.reports = before.server.reports;
  core.answers.server_api_request = () => Promise.reject("Nobody has changed who may see it.");
  await start();
  expect([live.tonight.value!.code, server.uploads.length]).toEqual(["TW0000000000", 0]);
  file.sizeBytes += 100;
  await stop();
  expect(server.uploads.map(({ reportCode }) => reportCode)).toEqual(["TW0000000000"]);
});

test("the last fights are still sent if the program was closed during their upload, and no other report gets them", async () => {
  const before = await withLive();
  await before.start();
  before.server.meanwhile = () => later<void>().promise;
  await before.played();
  await before.stop();
  const kept = { ...localStorage };
  vi.useRealTimers();
  const { core, server, live, sharing, file, start, stop, tick } = await withLive(kept);
  server.reports = before.server.reports;
  file.sizeBytes = 500; // the player went on without the raid
  const sent = () => server.uploads.map(({ reportCode, part }) => [reportCode, part.begin, part.end]);
  for (const isRunning of [true, false]) {
    core.answers.is_wow_running = () => isRunning;
    const upload = later<void>();
    server.meanwhile = () => upload.promise;
    void live.sendRest();
    await tick(0);
    void sharing.archiveLog(); // this sends nothing else
    await tick(0);
    upload.answer();
    await tick(0);
    expect([sent(), live.live.value]).toEqual([isRunning ? [] : [["TW0000000000", 0, 200]], null]);
  }

  // The last upload of the first group fails.
  server.meanwhile = async () => {};
  live.title.write("First group");
  await start();
  core.answers.upload_local_combat_log = () => Promise.reject("The line is cut.");
  file.sizeBytes = 600;
  await stop();
  core.answers.upload_local_combat_log = server.upload;
  live.title.write("Second group");
  await start();
  file.sizeBytes = 700;
  await stop();
  expect(sent().at(-1)).toEqual([null, 600, 700]);
});

test("a log that the server refuses takes the game's line seldom, and what is new goes out once it is taken", async () => {
  const { core, server, live, start, stop, tick, played } = await withLive();
  let tries = 0;
  core.answers.upload_local_combat_log = () => (tries++, Promise.reject("The log is too large."));
  await start();
  await tick();
  expect(tries).toBe(2);
  await tick(20 * 60_000);
  expect(tries).toBeLessThan(10);
  expect(live.problem.value).toBe("The log is too large.");
  core.answers.upload_local_combat_log = server.upload;
  await tick(10 * 60_000);
  await played();
  expect(server.uploads.length).toBe(2);
  await stop();
});

test("the last kill is sent before the log is packed away", async () => {
  const { core, sharing, file, server, start, stop, tick } = await withLive();
  await start();
  core.answers.archive_local_combat_log = () => ({ fileName: "a.txt.gz", sizeBytes: server.uploads.length });
  file.sizeBytes += 100;
  void sharing.archiveLog();
  await tick(0);
  expect(server.uploads.length).toBe(2);
  expect(core.calls.findIndex(({ name }) => name === "archive_local_combat_log")).toBeGreaterThan(
    core.calls.findLastIndex(({ name }) => name === "upload_local_combat_log"),
  );
  await stop();
});

test("who starts before the raid publishes neither an old one nor the dungeons of the afternoon", async () => {
  const { server, live, files, file, logFiles, start, stop, tick } = await withLive();
  file.modifiedUnix -= 3 * 3600;
  await files.rescan();
  await start();
  expect([server.uploads, live.tonight.value!.syncedAt]).toEqual([[], null]);
  logFiles.unshift({ ...file, path: "/tonight.txt", modifiedUnix: file.modifiedUnix + 11_000 });
  await tick();
  await stop();
  expect(server.uploads.map(({ logPath }) => logPath)).toEqual(["/tonight.txt"]);
});

test("a raid that nobody followed is not tonight's, though the page has not seen its log yet", async () => {
  const { server, file, logFiles, start, stop, tick } = await withLive();
  const [now, hour] = [file.modifiedUnix, 3600];
  file.modifiedUnix = now - 72 * hour;
  logFiles.unshift({ ...file, path: "/yesterday.txt", modifiedUnix: now - 24 * hour });
  logFiles.unshift({ ...file, path: "/tonight.txt", modifiedUnix: now });
  await start();
  await tick();
  await stop();
  expect(server.uploads.map(({ logPath }) => logPath)).toEqual(["/tonight.txt"]);
});

test("the end of a raid is sent whoever else looks for logs, and missed where the disk is away", async () => {
  const { core, files, file, logFiles, server, toast, start, stop } = await withLive();
  await start();
  logFiles.unshift({ ...file, path: "/b.txt", modifiedUnix: file.modifiedUnix + 50 });
  const look = core.answers.inspect_local_combat_logs!;
  core.answers.inspect_local_combat_logs = (wishes) => {
    core.answers.inspect_local_combat_logs = () => later().promise;
    void files.rescan(); // this also happens when the player returns to the window
    return look(wishes);
  };
  await stop();
  expect(server.uploads.length).toBe(2);
  core.answers.inspect_local_combat_logs = look;

  await start();
  core.answers.inspect_local_combat_logs = () => Promise.reject("The disk is away.");
  await stop();
  expect(toast.error.value).toMatch(/What came last was not sent: The disk is away/);
});

test("who is signed out in the midst of a night hears what is missing", async () => {
  const { signIn, server, toast, live, played, start, stop } = await withLive();
  await start();
  signIn(false);
  await played();
  expect(live.problem.value).toMatch(/^You are signed out/);
  await stop();
  expect(toast.error.value).toMatch(/What came last was not sent: You are signed out/);
  signIn(true);
  await start();
  expect(server.uploads.map(({ reportCode }) => reportCode)).toEqual([null, "TW0000000000"]);
  await stop();
});

test("the next raid night gets a report of its own, and a new login on the same evening does not", async () => {
  const { server, live, files, file, tick, stop } = await withLive();
  const hour = 3600;
  const begin = file.modifiedUnix;
  const logs = [
    ["/first.txt", 0, null],
    ["/later.txt", 3 * hour, "TW0000000000"],
    ["/next.txt", 70 * hour, null],
    ["/next2.txt", 72 * hour, "TW0000000002"],
  ] as const;
  file.path = "/first.txt";
  await files.rescan();
  live.start();
  for (const [path, later] of logs) {
    vi.setSystemTime((begin + later) * 1000);
    Object.assign(file, { path, modifiedUnix: begin + later, sizeBytes: file.sizeBytes + 1 });
    await tick();
  }
  expect(server.uploads.map(({ reportCode }) => reportCode)).toEqual(logs.map(([, , code]) => code));
  await stop();
});

test("another evening is another night, whether live mode was left on or begins before the raid", async () => {
  const { server, sharing, files, file, logFiles, start, stop, tick } = await withLive();
  const play = async (day: string) => {
    logFiles.unshift({ ...file, path: `/${day}.txt`, modifiedUnix: Math.floor(Date.now() / 1000) });
    await tick();
  };
  const plan = async (title: string, visibility: "public" | "private") => {
    vi.setSystemTime(Date.now() + 2 * 86_400_000);
    files.reportTitle.write({ title: title });
    sharing.visibility.value = visibility;
    await tick(0);
  };
  files.reportTitle.write({ title: "Monday" });
  await start();
  await plan("Wednesday", "private");
  await play("wednesday");
  await stop();
  await plan("Friday", "public");
  await start();
  await play("friday");
  await stop();
  expect(server.uploads.map(({ title, visibility }) => [title, visibility])).toEqual([
    ["Monday", "public"],
    ["Wednesday", "private"],
    ["Friday", "public"],
  ]);
  expect(Object.values(server.look())).toEqual(["public", "private", "public"]);
});

test("the game goes on with Monday's log, and Wednesday's raid gets a report of its own all the same", async () => {
  for (const isLeftOn of [true, false]) {
    const { core, server, live, sharing, files, file, start, stop, tick } = await withLive();
    const play = async (title: string, visibility: "public" | "private", sizeBytes: number) => {
      files.reportTitle.write({ title });
      sharing.visibility.value = visibility;
      await tick(0);
      if (!live.live.value) await start();
      Object.assign(file, { sizeBytes, modifiedUnix: Math.floor(Date.now() / 1000) });
      await tick();
    };
    await play("Monday", "public", 300);
    if (!isLeftOn) await stop();
    vi.setSystemTime(Date.now() + 2 * 86_400_000);
    // Monday's last fight was over when the computer went to sleep, but was not uploaded yet.
    core.answers.find_log_evenings = ({ known }) => [
      ...(known.begin < 400 ? [{ begin: 0, end: 400 }] : []),
      { begin: 400, end: file.sizeBytes },
    ];
    await play("Wednesday", "private", 700);
    await stop();
    const sent = server.uploads.map(({ title, part }) => [title, part.begin, part.end]);
    expect(sent.slice(-1)).toEqual([["Wednesday", 400, 700]]);
    expect(sent.filter(([title]) => title === "Monday").at(-1)).toEqual(["Monday", 0, isLeftOn ? 400 : 300]);
    expect(Object.values(server.look())).toEqual(["public", "private"]);
    // Uploading the whole log again does not show either evening's report to more people.
    const [monday, wednesday] = server.reports.values();
    [monday!.visibility, wednesday!.visibility, sharing.visibility.value] = ["private", "public", "public"];
    void sharing.uploadLog();
    await tick(0);
    expect(server.uploads.at(-1)!.visibility).toBe("private");
    vi.useRealTimers();
    localStorage.clear();
  }
});

test("a second group on the same evening gets a report of its own, and leaves the first one as it is", async () => {
  const { server, live, files, sharing, core, played, start, stop, tick } = await withLive();
  const group = (title: string, visibility: "public" | "private") => {
    live.title.write(title);
    sharing.visibility.value = visibility;
  };
  group("Pug", "public");
  await start();
  // While the last upload of the first group is still running, the player plans the second one and starts.
  const last = later<void>();
  server.meanwhile = () => last.promise;
  await played();
  const spared = () => core.called("spare_upload_line").at(-1)!.isSpared;
  expect(spared()).toBe(true);
  await stop();
  expect(spared()).toBe(false);
  group("Guild", "private");
  await start();
  server.meanwhile = async () => {};
  last.answer();
  await tick();
  await played();
  expect(server.look()).toEqual({ TW0000000000: "public", TW0000000002: "private" });
  const sent = () =>
    server.uploads.map(({ reportCode, title, part }) => [reportCode, title, part.begin, part.end]);
  expect(sent()).toEqual([
    [null, "Pug", 0, 100],
    ["TW0000000000", "Pug", 0, 200],
    [null, "Guild", 200, 300],
  ]);

  // Without another title, the same report is continued.
  await stop();
  await start();
  await played();
  expect(sent().at(-1)).toEqual(["TW0000000002", "Guild", 200, 400]);
  await stop();
  expect(files.codesOfLog(files.logs.value!.files[0]!)).toEqual(["TW0000000000", "TW0000000002"]);
});

test("what is planned for others while a report is uploaded does not change it", async () => {
  const { core, clients, server, live, sharing, tick, played, start, stop } = await withLive();
  const first = later<void>();
  server.meanwhile = () => first.promise;
  await start();
  clients.select(core.clients[1]!.id);
  live.title.write("Alts");
  first.answer();
  await tick(0);
  expect([live.tonight.value!.title, live.title.text]).toEqual(["", "Alts"]);
  clients.select(core.clients[0]!.id);

  const second = later<void>();
  server.meanwhile = () => second.promise;
  await played();
  await stop();
  sharing.visibility.value = "private"; // for the next raid
  second.answer();
  await tick(0);
  expect(server.look()).toEqual({ TW0000000000: "public" });

  // The second group has nothing on the server yet when it stops.
  live.title.write("Guild");
  const look = core.answers.find_log_evenings!;
  const read = later<void>();
  core.answers.find_log_evenings = (wishes) => read.promise.then(() => look(wishes));
  await start();
  await played();
  await stop();
  live.title.write("Friday");
  sharing.visibility.value = "public";
  read.answer();
  await tick(0);
  expect([server.uploads.at(-1), live.title.text]).toMatchObject([
    { title: "Guild", visibility: "private" },
    "Friday",
  ]);
});

test("a title that is written during the raid is tonight's, and one from before waits for the raid", async () => {
  const { core, clients, server, live, file, tick, played, start, stop } = await withLive();
  file.modifiedUnix -= 8 * 3600; // an old log
  live.title.write("Tuesday");
  await start();
  await stop();
  expect(live.title.text).toBe("Tuesday");
  await start();
  file.modifiedUnix += 8 * 3600;
  await played();
  expect(live.title.text).toBe("Tuesday");
  live.title.write("Tuesday, late");
  await played();
  clients.select(core.clients[1]!.id);
  expect(live.title.text).toBe("");
  clients.select(core.clients[0]!.id);
  live.title.write("Tuesday, very late");
  await stop();
  expect(server.uploads.map(({ title }) => title)).toEqual([
    "Tuesday",
    "Tuesday, late",
    "Tuesday, very late",
  ]);
  expect(live.title.text).toBe("");
  await tick();
});

test("a title that is written before Stop is the report's, though its first upload still runs", async () => {
  const { server, live, tick, start, stop } = await withLive();
  const first = later<void>();
  server.meanwhile = () => first.promise;
  await start();
  live.title.write("Pug");
  await stop();
  live.title.write("Guild");
  first.answer();
  await tick(0);
  expect([server.uploads.at(-1)!.title, live.title.text]).toEqual(["Pug", "Guild"]);
});

test("an evening is seen by those chosen for it, though an earlier one of the same log was sent by hand", async () => {
  const { core, server, sharing, files, file, played, start, stop, tick } = await withLive();
  sharing.archivesAfterUpload.value = false;
  sharing.visibility.value = "private";
  void sharing.uploadLog();
  await tick(0);
  const next = { begin: file.sizeBytes, end: file.sizeBytes };
  core.answers.find_log_evenings = ({ known }) => [
    ...(known.begin < next.begin ? [{ begin: 0, end: next.begin }] : []),
    { ...next, end: file.sizeBytes },
  ];
  sharing.visibility.value = "public";
  await start();
  await played();
  await stop();
  expect(server.uploads.map(({ visibility }) => visibility)).toEqual(["private", "public"]);
  expect(files.codesOfLog(files.logs.value!.files[0]!)).toEqual(["TW0000000000", "TW0000000001"]);
});

const shared = (code: string, visibility = "public") => ({ code, title: "", fights: [], visibility });

test("the book of the version before is read, and stays as it is", async () => {
  const client = new FakeCore().clients[0]!;
  const logOf = (path: string, log: object) => [
    `The first line of ${path}`,
    { path, begin: 0, end: 100, size: 100, isOver: true, ...log },
  ];
  const guild = { visibility: "guild", guildId: 7 };
  const evening = { client, userId: 1, title: "", since: 0, path: "/a.txt", writtenAt: 0, syncedAt: 0 };
  const [known, owing] = [
    { wished: guild, owed: null },
    { wished: guild, owed: { ...guild, visibility: "private" } },
  ];
  const older = JSON.stringify([
    { ...evening, ...known, code: "TWA", logs: [logOf("/a.txt", { due: 200 })] },
    { ...evening, ...owing, code: "TWB", logs: [logOf("/b.txt", {})] },
    { client, userId: 1, code: "TWC", logs: [logOf("/c.txt", {})] },
    { client, userId: 1, code: "TWD", isDeleted: true, logs: [logOf("/c.txt", {})] },
    // An upload by hand that ended with the program, after the player had chosen Private
    {
      client,
      userId: 1,
      code: null,
      sentFor: "public",
      logs: [logOf("/d.txt", { end: 0, due: 100, tried: 100 })],
    },
  ]);
  const kept = { "tw:logReports": older, "tw:logSharing": '{"visibility":"private","guildId":null}' };
  const { core, server, live, files, logFiles, sharing, tick } = await withLive(kept, [
    "/a.txt",
    "/b.txt",
    "/c.txt",
    "/d.txt",
  ]);
  core.answers.is_wow_running = () => false;
  logFiles[0]!.sizeBytes = 200;
  for (const code of ["TWA", "TWB", "TWC"]) server.reports.set(code, shared(code, "guild"));
  await files.rescan();
  const codes = () => files.logs.value!.files.map((log) => files.codesOfLog(log));
  expect(codes()).toEqual([["TWA"], ["TWB"], ["TWC"], []]);
  sharing.tellOfCutOff();
  for (const _ of [1, 2]) await live.sendRest();
  await tick();
  expect(server.uploads).toMatchObject([
    { reportCode: "TWA", part: { begin: 0, end: 200 }, visibility: "guild" },
    { reportCode: null, logPath: "/d.txt", visibility: "private" },
  ]);
  expect(server.look()).toEqual({ TWA: "guild", TWB: "private", TWC: "guild", TW0000000001: "private" });
  expect(localStorage.getItem("tw:logReports")).toBe(older);
});

test("a player who went back to the version before for an evening keeps the reports of both", async () => {
  const client = new FakeCore().clients[0]!;
  const reportOf = (code: string | null, path: string) => ({
    client,
    userId: 1,
    code,
    logs: [[`The first line of ${path}`, { path, begin: 0, end: 100, size: 100, isOver: true }]],
  });
  const sharing = { visibility: "guild", guildId: 7 };
  const known = { ...reportOf("TWA", "/a.txt"), id: "a", sharing, told: sharing };
  const older = [reportOf("TWB", "/b.txt"), reportOf("TWA", "/a.txt"), reportOf(null, "/c.txt")];
  const kept = { "tw:reportBook": JSON.stringify([known]), "tw:logReports": JSON.stringify(older) };
  const { files } = await withLive(kept, ["/a.txt", "/b.txt"]);
  await files.rescan();
  expect(files.logs.value!.files.map((log) => files.codesOfLog(log))).toEqual([["TWA"], ["TWB"]]);
  const book = JSON.parse(localStorage.getItem("tw:reportBook")!) as object[];
  expect(book).toMatchObject([known, { code: "TWB" }]);
});

test("who signs in on a raider's computer does not go on with the raider's report", async () => {
  const { account, server, played, start, stop } = await withLive();
  await start();
  account.status.set({ loggedIn: true, user: { id: 2, battletag: "You#2" } } as never);
  await played();
  await stop();
  expect(server.uploads.map(({ reportCode }) => reportCode)).toEqual([null, null]);
});

test("who signs in during a raider's last upload does not get the raid", async () => {
  const { account, server, file, played, start, stop, tick } = await withLive();
  const upload = later<void>();
  await start();
  server.meanwhile = () => upload.promise;
  await played();
  file.sizeBytes += 100;
  await stop();
  account.status.set({ loggedIn: true, user: { id: 2, battletag: "You#2" } } as never);
  upload.answer();
  await tick(0);
  expect(server.uploads.map(({ part }) => part.end)).toEqual([100, 200]);
});

test("the next night's report is seen by nobody whom the player has not chosen for it", async () => {
  const { server, report, sharing, file, start, stop, tick } = await withLive();
  sharing.visibility.value = "private";
  await start();
  await report.openReport("TW0000000000");
  await report.setSharing({ visibility: "public", guildId: null }); // the player makes it public for the raid
  Object.assign(file, { path: "/next.txt", modifiedUnix: file.modifiedUnix + 100_000 });
  vi.setSystemTime(file.modifiedUnix * 1000);
  await tick();
  await stop();
  expect(server.look()).toEqual({ TW0000000000: "public", TW0000000001: "private" });
});

test("a live report follows the player to the guild that he chooses", async () => {
  const { core, server, sharing, toast, start, stop } = await withLive();
  const guilds = [{ id: 7 }, { id: 8 }];
  const read = core.answers.logs_fetch_json!;
  core.answers.logs_fetch_json = (wishes) =>
    `${wishes.relPathAndQuery}`.endsWith("/guilds") ? { guilds } : read(wishes);
  sharing.visibility.value = "guild";
  await start();
  expect(server.uploads[0]!.guildId).toBe(7);
  sharing.chooseGuild(8);
  await toast.accept(toast.offers.value[0]!);
  expect(server.reports.get("TW0000000000")).toMatchObject({ visibility: "guild", guildId: 8 });
  await stop();
});

test("nobody is told that a report is closed while the server keeps it open", async () => {
  const { core, server, live, toast, played, start, stop } = await withLive();
  await start();
  core.answers.server_api_request = () => ({ code: "TW0000000000", visibility: "public" });
  await live.shareTonight({ visibility: "private", guildId: null });
  expect(toast.error.value).toMatch(/^Report TW0000000000 may still be seen by more people than you chose: /);
  await played();
  expect([server.uploads.length, live.problem.value]).toEqual([1, toast.error.value]);
  core.answers.server_api_request = server.change;
  await played();
  expect([server.uploads.length, server.look()]).toEqual([2, { TW0000000000: "private" }]);
  await stop();
});

test("whoever chose Private finds it chosen after a restart", async () => {
  const { sharing } = await withLogs();
  sharing.visibility.value = "private";
  vi.resetModules();
  expect((await import("../src/state/logs/choice")).visibility.value).toBe("private");
});

test("a packed log that somebody puts beside those of the game is not published", async () => {
  const { server, file, logFiles, start, stop, tick } = await withLive();
  await start();
  logFiles.unshift({ ...file, path: "/WoWCombatLog-old.txt.GZ", modifiedUnix: file.modifiedUnix + 50 });
  await tick();
  await stop();
  expect(server.uploads.map(({ logPath }) => logPath)).toEqual(["/a.txt"]);
});

test("a log stays where it is until the live report has all of it", async () => {
  const { core, sharing, file, toast, start, stop, tick } = await withLive();
  await start();
  file.sizeBytes += 100;
  const upload = core.answers.upload_local_combat_log!;
  core.answers.upload_local_combat_log = () => Promise.reject("The line is cut.");
  core.answers.archive_local_combat_log = () => ({ fileName: "a.txt.gz", sizeBytes: 1 });
  const wasMoved = async () => {
    await tick(0);
    void sharing.archiveLog();
    await tick(0);
    return core.calls.findLast(({ name }) => name === "archive_local_combat_log")!.args.rotateOriginal;
  };
  expect(await wasMoved()).toBe(false);
  expect(toast.info.value).toMatch(/^Archived a copy \(the live report lacks the end of the log\)/);
  await stop();
  expect(await wasMoved()).toBe(false);
  core.answers.upload_local_combat_log = upload;
  await start();
  expect(await wasMoved()).toBe(true);
  await stop();
});

test("a private report is not taken for deleted when the sign-in has ended", async () => {
  const { core, server, sharing, live, played, start, stop } = await withLive();
  sharing.visibility.value = "private";
  await start();
  server.isStranger = true;
  core.answers.get_tallowick_auth_status = () => ({ loggedIn: false });
  await played();
  expect(live.tonight.value?.code).toBe("TW0000000000");
  expect(live.problem.value).toMatch(/^You are signed out/);
  await stop();
});

test("a fight that is looked at grows with its live report", async () => {
  const { core, live, report, file, server } = await withLogs();
  live.start();
  await settled();
  await report.openReport("TW0000000000");
  await settled();
  expect(report.fight.value?.summary.rawEndLine).toBe(0);
  core.answers.upload_local_combat_log = async () => {
    const shared = server.reports.get("TW0000000000")!;
    shared.fights = [{ ...shared.fights[0]!, rawEndLine: 900 }];
    return { code: shared.code, overview: structuredClone(shared) };
  };
  file.sizeBytes += 1;
  await live.stop();
  expect(report.fight.value?.summary.rawEndLine).toBe(900);
});

test("an upload shows its report to who waits for it, and leads others there", async () => {
  const { page, route, sharing, toast } = await withLogs();
  await sharing.uploadLog();
  expect([route.route.value.reportCode, toast.offers.value]).toEqual(["TW0000000000", []]);
  const uploading = sharing.uploadLog("/a.txt", undefined, true);
  route.openRankings();
  page.goTo("market");
  await uploading;
  expect([route.route.value.mode, page.page.value]).toEqual(["rankings", "market"]);
  toast.accept(toast.offers.value[0]!);
  expect([route.route.value.reportCode, page.page.value]).toEqual(["TW0000000001", "parses"]);
});

test("who may see a report is what the server says, also when a change failed", async () => {
  const { core, server, report } = await withLogs();
  const { ReportPage } = await import("../src/pages/logs/report");
  const code = "TW0123456789AB";
  const shared = { code, title: "", fights: [], visibility: "public", participants: [], authorUserId: 1 };
  server.reports.set(code, shared);
  await report.openReport(code);
  const place = document.createElement("div");
  act(() => render(h(ReportPage, null), place));
  const list = place.querySelector<HTMLSelectElement>("[aria-label='Who may see the report']")!;
  const choose = (choice: string) =>
    act(async () => {
      list.value = choice;
      list.dispatchEvent(new Event("change"));
      await settled();
    });
  core.answers.server_api_request = () => Promise.reject("The line is cut.");
  await choose("private");
  expect(list.value).toBe("public");
  core.answers.server_api_request = server.change;
  await choose("private");
  expect([list.value, server.look()]).toEqual(["private", { [code]: "private" }]);
  render(null, place);
});

test("the pull before stays for a moment, and gives way when the next one takes long", async () => {
  const { core, report, route } = await withLogs();
  const { ReportPage } = await import("../src/pages/logs/report");
  const fights = [pull(1, true, true), pull(2, true, true)];
  const read = (at: number) => ({
    summary: fights[at],
    timelineDps: [],
    timelineHps: [],
    deaths: [],
    coachTips: [],
  });
  const second = later<unknown>();
  core.answers.logs_fetch_json = ({ relPathAndQuery }) => {
    if (!`${relPathAndQuery}`.includes("fights")) return { code: "TW1", fights, participants: [] };
    return `${relPathAndQuery}`.endsWith("1") ? read(0) : second.promise;
  };
  await report.openReport("TW1");
  await settled();
  report.tab.value = "deaths";
  const place = document.createElement("div");
  act(() => render(h(ReportPage, null), place));
  const pause = (ms: number) => act(() => void vi.advanceTimersByTime(ms));
  vi.useFakeTimers();
  act(() => report.openFight(2));
  await pause(100);
  expect(place.textContent).toContain("Zero player deaths");
  await pause(100);
  expect(place.textContent).toContain("Loading fight breakdown...");
  const hidden = place.querySelector<HTMLElement>(".logs-breakdown.late");
  expect(hidden?.textContent).toContain("Zero player deaths");
  vi.useRealTimers();
  second.answer(read(1));
  await act(settled);
  expect(place.textContent).toContain("Zero player deaths");
  expect(route.route.value.fightId).toBe(2);
  render(null, place);
});

test("a preview that comes late opens nothing for another client", async () => {
  const { core, clients, files, route, report } = await withLogs();
  const read = later<unknown>();
  core.answers.preview_local_combat_log = () => read.promise;
  const previewing = files.previewLog();
  clients.select(core.clients[1]!.id);
  read.answer({ sourcePath: "/a.txt", overview: { code: "LOCAL", fights: [] }, fights: [] });
  await previewing;
  expect([route.route.value.reportCode, report.preview.value]).toEqual([null, null]);
});

test("a preview is published for its own client, and read on in the archive", async () => {
  const { core, clients, files, report, server, sharing, toast } = await withLogs();
  const fights = [pull(1, true, true), pull(2, true, true)];
  core.answers.preview_local_combat_log = ({ logPath }) => ({
    sourcePath: logPath,
    overview: { code: "LOCAL", flavor: "retail", participants: [], fights },
    fights: [],
  });
  core.answers.read_local_fight = ({ fightId }) => ({ summary: fights[fightId - 1] });
  core.answers.query_local_combat_log_events = () => ({ events: [] });
  const [own, other] = core.clients;
  await files.previewLog();
  clients.select(other!.id);
  core.answers.upload_local_combat_log = async (wishes) => {
    report.openFight(2);
    return { ...(await server.upload(wishes)), rotatedActiveLog: true, archivedLocalPath: "/a.txt.gz" };
  };
  await sharing.publishPreview();
  expect([server.uploads[0]!.client.id, report.isLocal.value]).toEqual([own!.id, true]);
  expect(toast.offers.value[0]?.label).toBe("Open Report");
  const { CombatLogsBrowser } = await import("../src/pages/logs/browser");
  const place = document.createElement("div");
  await act(() => render(h(CombatLogsBrowser, null, null), place));
  expect(place.textContent).toMatch(/Retail.*Open Published Report/);
  render(null, place);
  await report.readEvents({ eventType: "all", actor: "", q: "", isWhole: true, offset: 0 });
  expect(core.called("query_local_combat_log_events")[0]!.logPath).toBe("/a.txt.gz");
  await sharing.publishPreview();
  expect([server.uploads.length, report.overview.value?.code]).toEqual([1, "TW0000000000"]);
});

test("what one player alone may see goes with the account", async () => {
  const { core, reports, report, route, server, signIn } = await withLogs();
  const code = "TW0123456789AB";
  const fetchJson = core.answers.logs_fetch_json!;
  const isList = ({ relPathAndQuery }: Wishes) => relPathAndQuery.includes("/reports?");
  core.answers.logs_fetch_json = (wishes) =>
    isList(wishes) ? { reports: [...server.reports.values()] } : fetchJson(wishes);
  for (const visibility of ["private", "public"]) {
    signIn(true);
    reports.chooseScope("mine");
    server.reports.set(code, { code, title: "", fights: [pull(1, true, true)], visibility });
    await reports.loadReports();
    await report.openReport(code);
    expect([reports.reports.value.length, report.overview.value?.code]).toEqual([1, code]);
    signIn(false);
    expect([reports.reports.value, reports.scope.value]).toEqual([[], "public"]);
    expect(route.route.value.reportCode).toBe(visibility === "public" ? code : null);
  }
});

test("a character is looked up again whenever the player asks", async () => {
  const { core, route } = await withLogs();
  const { CharacterParses } = await import("../src/pages/logs/character");
  route.openCharacter("Thrall", "");
  const place = document.createElement("div");
  core.answers.logs_fetch_json = () => Promise.reject("The line is cut.");
  await act(async () => {
    render(h(CharacterParses, null), place);
    await settled();
  });
  await vi.waitFor(() => expect(place.textContent).toContain("The line is cut."));
  core.answers.logs_fetch_json = () => ({ name: "Thrall", realm: "Sylvanas", specName: "", className: "" });
  await act(async () => {
    place.querySelector("form")!.dispatchEvent(new Event("submit", { cancelable: true }));
    await settled();
  });
  await vi.waitFor(() => expect(place.textContent).toContain("Thrall Sylvanas"));
  render(null, place);
});

test("the map below a replay is asked for by its number, as the zone's name is in the player's language", async () => {
  const { core } = await withLogs();
  const { EncounterReplay } = await import("../src/pages/logs/replay");
  const asked: string[] = [];
  core.answers.codex_fetch_json = ({ relPathAndQuery }) => {
    asked.push(relPathAndQuery);
    return { floors: [], pins: [] };
  };
  const fight = {
    summary: { name: "Vask" },
    replayBounds: { ...bounds, uiMapId: 1453, zoneName: "Geschmolzener Kern" },
    replayFrames: [{ offsetMs: 0, samples: [sample("Anna", 0)] }],
  } as unknown as FightDetail;
  const place = document.createElement("div");
  act(() => render(h(EncounterReplay, { report: {} as SharedReport, fight }), place));
  const views = [...place.querySelectorAll("button")];
  await act(() => views.find(({ textContent }) => textContent === "Dungeon Run Line")!.click());
  expect(asked.filter((address) => address.includes("floors"))[0]).toMatch(/ui_map_id=1453$/);
  expect(place.querySelector("img")!.src).toMatch(/zone-map\?.*ui_map_id=1453$/);
  render(null, place);
});

test("a disk that does not answer is named where its logs would be", async () => {
  const { core, files } = await withLogs();
  const { UploadCard } = await import("../src/pages/logs/upload");
  core.answers.inspect_local_combat_logs = () => Promise.reject("The disk does not answer.");
  await files.rescan();
  const place = document.createElement("div");
  act(() => render(h(UploadCard, null), place));
  expect(place.textContent).toContain("The disk does not answer.");
  render(null, place);
});

test("a whole report code opens its report, anything else is looked for", async () => {
  const { reports, report, route, server } = await withLogs();
  const code = "TW0123456789AB";
  server.reports.set(code, { code, title: "", fights: [pull(1, true, true)], visibility: "public" });
  reports.query.value = "tw0123";
  reports.openSoughtReport();
  expect(reports.query.value).toBe("tw0123");
  reports.query.value = " tw0123456789ab ";
  reports.openSoughtReport();
  await settled();
  expect(route.route.value).toMatchObject({ reportCode: code, fightId: 1 });
  expect(report.fight.value?.summary.fightId).toBe(1);
});

test("who chooses while signed out publishes nothing by signing in", async () => {
  const { account, signIn, sharing, reports, toast, core, server } = await withLogs();
  signIn(false);
  reports.chooseScope("mine");
  expect([reports.scope.value, toast.error.value]).toEqual([
    "public",
    "Sign in with Battle.net to view your reports.",
  ]);
  sharing.visibility.value = "private";
  core.answers.start_bnet_oauth_login = () => ({ pollToken: "", authorizeUrl: "" });
  await sharing.uploadLog();
  expect(server.uploads).toEqual([]);
  account.signedIn({ loggedIn: true, user: { id: 1, battletag: "Me#1" } } as never);
  await settled();
  expect(server.look()).toEqual({ TW0000000000: "private" });

  // The server already had the log, and everybody could see it.
  core.answers.upload_local_combat_log = () => {
    const report = { code: "TW1", title: "Raid", fights: [], visibility: "public" };
    server.reports.set("TW1", report);
    return { code: "TW1", overview: { ...report }, deduplicated: true };
  };
  await sharing.uploadLog("/a.txt", undefined, true);
  expect(server.look()).toMatchObject({ TW1: "private" });
});

test("an archived log names the report that live logging has made of it", async () => {
  const { core, file, files, sharing, start, stop, tick } = await withLive();
  const { Archives } = await import("../src/pages/logs/archives");
  await start();
  await stop();
  const archive = { path: "/a-1.txt.gz", fileName: "a-1.txt.gz", sizeBytes: 1, ...firstLineOf(file) };
  core.answers.archive_local_combat_log = () => archive;
  const overview = { logsDir: "", archiveDir: "", advancedLoggingEnabled: true, files: [] };
  core.answers.inspect_local_combat_logs = () => ({ ...overview, archives: [archive] });
  const place = document.createElement("div");
  const Shown = () => h(Archives, { logs: files.logs.value! });
  act(() => render(h(Shown, null), place));
  await act(async () => {
    void sharing.archiveLog();
    await tick(0);
  });
  expect(place.textContent).toMatch(/#TW0000000000.*Re-Upload/);
  render(null, place);
});

test("an archive that is sent once more names both reports, until one is deleted", async () => {
  const { core, files, server, sharing, report } = await withLogs();
  const archive = { path: "/a-1-TW12345678.txt.gz", reportCode: "TW12345678" };
  const shared = { code: archive.reportCode, title: "", fights: [], visibility: "private" };
  server.reports.set(shared.code, shared);
  const overview = { logsDir: "", archiveDir: "", files: [], archives: [archive] };
  core.answers.inspect_local_combat_logs = () => overview;
  await files.rescan();
  const codes = () => files.codesOfLog(files.logs.value!.archives[0]!);
  await sharing.uploadLog(archive.path, undefined, true);
  expect(codes()).toEqual(["TW12345678", "TW0000000000"]);
  await report.deleteReport("TW0000000000");
  expect(codes()).toEqual(["TW12345678"]);
  await sharing.uploadLog(archive.path, undefined, true);
  expect(server.uploads.at(-1)!.visibility).toBe("private");
});

test("a log that is sent once more opens its private report to nobody", async () => {
  const { core, files, file, server, sharing } = await withLogs();
  const code = "TW12345678";
  const shared = { code, title: "", fights: [], visibility: "private" };
  server.reports.set(code, shared);
  const archives = [{ path: "/a-1-TW12345678.txt.gz", reportCode: code }, { path: "/b-1.txt.gz" }];
  const [log, archive] = [
    { ...file, ...firstLineOf(file) },
    { ...archives[1], ...firstLineOf(file) },
  ];
  const overview = { logsDir: "", archiveDir: "", files: [log], archives: [archives[0], archive] };
  core.answers.inspect_local_combat_logs = () => structuredClone(overview);
  core.answers.archive_local_combat_log = () => ({ ...archive, fileName: "", sizeBytes: 1 });
  const seenBy = async (path: string) => {
    await sharing.uploadLog(path, undefined, true);
    return server.uploads.at(-1)!.visibility;
  };
  await files.rescan();
  expect(await seenBy(archives[0]!.path)).toBe("private");

  expect(await seenBy(file.path)).toBe("public");
  server.reports.forEach((report) => (report.visibility = "private"));
  expect(await seenBy(file.path)).toBe("private");
  await sharing.archiveLog();
  expect(await seenBy(archives[1]!.path)).toBe("private");
  server.reports.clear();
  expect(await seenBy(archives[1]!.path)).toBe("public");

  server.reports.forEach((report) => (report.visibility = "private"));
  const kept = { ...localStorage };
  const restarted = await withLogs(kept);
  restarted.server.reports = server.reports;
  restarted.core.answers.inspect_local_combat_logs = () => structuredClone(overview);
  await restarted.sharing.uploadLog(archives[1]!.path, undefined, true);
  expect(restarted.server.uploads[0]!.visibility).toBe("private");
});

test("the next log in the place of one that was packed away is a log of its own", async () => {
  const { core, files, file, logFiles, server, sharing } = await withLogs();
  const upload = async () => {
    await sharing.uploadLog();
    return server.uploads.at(-1)!.visibility;
  };
  const closeAll = () => server.reports.forEach((report) => (report.visibility = "private"));
  await upload();
  closeAll();
  core.answers.archive_local_combat_log = () => {
    logFiles.length = 0;
    return { path: "/b.txt.gz", fileName: "", sizeBytes: 1 };
  };
  await sharing.archiveLog();
  logFiles.push(file);
  await files.rescan();
  core.answers.upload_local_combat_log = async (wishes) => ({
    ...(await server.upload(wishes)),
    rotatedActiveLog: true,
  });
  expect(await upload()).toBe("public");
  closeAll();
  expect(await upload()).toBe("public");
});

test("what a deleted report had is in no later one, and what was sent by hand is not sent live", async () => {
  const { server, live, report, sharing, played, start, stop, tick } = await withLive();
  const sent = () => server.uploads.map(({ reportCode, part }) => [reportCode, part?.begin, part?.end]);
  await start();
  await stop();
  await report.deleteReport("TW0000000000");
  await start();
  await played();
  await stop();
  expect(sent().slice(1)).toEqual([[null, 100, 200]]);
  await report.deleteReport("TW0000000001");
  sharing.archivesAfterUpload.value = false;
  void sharing.uploadLog(); // this brings both back
  await tick(0);
  live.title.write("Second group");
  await start();
  await played();
  await stop();
  expect(sent().slice(2)).toEqual([[undefined, undefined, undefined], [null, 200, 300]]); // prettier-ignore
});

test("a fight that goes on during an upload by hand is the next report's, and one that is long over is not", async () => {
  for (const [secondsAgo, begin] of [
    [5, 60],
    [600, 100],
  ] as const) {
    const { core, server, sharing, file, played, start, stop, tick } = await withLive();
    file.modifiedUnix -= secondsAgo;
    const look = core.answers.find_log_evenings!;
    core.answers.find_log_evenings = ({ known }) => [{ ...known, end: 60 }];
    void sharing.uploadLog();
    await tick(0);
    core.answers.find_log_evenings = look;
    await start();
    await played();
    await stop();
    expect(server.uploads.at(-1)!.part.begin).toBe(begin);
    vi.useRealTimers();
  }
});

test("a log that has a report gets another one only if the player wants it", async () => {
  const { server, report, sharing, route, start, stop, tick } = await withLive();
  const { agree, question } = await import("../src/state/question");
  await start();
  await stop();
  const upload = async () => {
    void sharing.uploadLog();
    await tick(0);
    return question.value!;
  };
  expect((await upload()).text).toContain('Fights of this log are in "Raid" (TW0000000000).');
  agree(question.value!.instead);
  await tick(0);
  expect([server.uploads.length, route.route.value.reportCode]).toEqual([1, "TW0000000000"]);
  await upload();
  agree();
  await tick(0);
  expect([server.uploads.length, route.route.value.reportCode]).toEqual([2, "TW0000000001"]);
  // Reports that were deleted, here or on the web site, do not count.
  await report.deleteReport("TW0000000000");
  server.reports.clear();
  expect(await upload()).toBe(undefined);
  expect(server.uploads.length).toBe(3);
});

test("the game begins another log with the name of the last one", async () => {
  const { core, server, logFiles, file, start, stop, tick } = await withLive();
  const look = core.answers.inspect_local_combat_logs!;
  await start();
  await stop();
  vi.setSystemTime(Date.now() + 5 * 86_400_000);
  Object.assign(file, { sizeBytes: 300, modifiedUnix: Math.floor(Date.now() / 1000) });
  core.answers.inspect_local_combat_logs = (wishes) => {
    const files = logFiles.map((log) => ({ ...log, firstLine: "Another first line" }));
    return { ...(look(wishes) as object), files };
  };
  await start();
  await tick();
  await stop();
  expect(server.uploads.at(-1)).toMatchObject({ reportCode: null, part: { begin: 0, end: 300 } });
});

test("who chooses Private while a log is uploaded by hand has a private report", async () => {
  const { server, sharing, live } = await withLogs();
  server.meanwhile = async () => void (sharing.visibility.value = "private");
  live.title.write("Guild");
  const uploading = sharing.uploadLog();
  await settled();
  await uploading;
  expect(server.look()).toEqual({ TW0000000000: "private" });
});

test("who chooses Private during an upload by hand has no public report if the answer is lost", async () => {
  const { core, server, sharing, live } = await withLogs();
  core.answers.is_wow_running = () => false;
  core.answers.upload_local_combat_log = (wishes) => server.upload(wishes).then(cutOff);
  server.meanwhile = async () => void (sharing.visibility.value = "private");
  await sharing.uploadLog();
  core.answers.upload_local_combat_log = server.upload;
  await live.sendRest();
  // The server knows the same bytes again.
  const sent = server.uploads.map(({ visibility, part }) => [visibility, part?.end]);
  expect(sent).toEqual([["public", undefined], ["private", 100]]); // prettier-ignore
});

test("the next report does not get a title that is written while a log is uploaded by hand", async () => {
  const { server, sharing, live } = await withLogs();
  const { UploadCard } = await import("../src/pages/logs/upload");
  const place = document.createElement("div");
  act(() => render(h(UploadCard, null), place));
  const field = place.querySelector<HTMLInputElement>("[aria-label='Title of the report']")!;
  const upload = later<void>();
  server.meanwhile = () => upload.promise;
  live.title.write("Guild");
  const uploading = sharing.uploadLog();
  await act(settled);
  expect([field.value, field.disabled]).toEqual(["Guild", true]);
  upload.answer();
  await act(() => uploading);
  expect([field.value, field.disabled]).toEqual(["", false]);
  render(null, place);
});

test("last fights that could not be sent follow when the network is back, whatever page is open", async () => {
  const { core, server, live, page, toast, played, start, stop, tick } = await withLive();
  core.answers.is_wow_running = () => false;
  await start();
  core.answers.upload_local_combat_log = () => Promise.reject("The line is cut.");
  await played();
  await stop();
  page.goTo("market");
  const read = core.answers.logs_fetch_json!;
  core.answers.logs_fetch_json = () => Promise.reject("The server cannot be reached.");
  await tick(60_000); // failed uploads have taken much of the line
  for (let round = 0; round < 3; ++round) await live.sendRest();
  expect(toast.error.value).toMatch(/^The last fights of report TW0000000000 were not sent yet: The server/);
  Object.assign(core.answers, { logs_fetch_json: read, upload_local_combat_log: server.upload });
  await live.sendRest();
  expect(server.uploads.at(-1)).toMatchObject({ reportCode: "TW0000000000", part: { end: 200 } });
  expect(live.live.value).toBe(null);
});

test("live logging waits for the evening's first log, and says what starts it", async () => {
  const { server, files, logFiles, file, toast, start, stop, tick } = await withLive();
  const { UploadCard } = await import("../src/pages/logs/upload");
  logFiles.length = 0;
  await files.rescan();
  await start();
  expect(toast.error.value).toBe("");
  const place = document.createElement("div");
  act(() => render(h(UploadCard, null), place));
  expect(place.textContent).toContain("Type /combatlog in the game to start the log");
  logFiles.push({ ...file, modifiedUnix: file.modifiedUnix + 60 });
  await tick(60_000);
  expect(server.uploads.length).toBe(1);
  await stop();
  render(null, place);
});

test("nobody is offered to change a live report that has ended without a fight", async () => {
  const { sharing, toast, start, stop } = await withLive(undefined, []);
  sharing.visibility.value = "private";
  await start();
  sharing.visibility.value = "public";
  const offered = () => toast.offers.value.map(({ label }) => label);
  expect(offered()).toEqual(["Change It, Too"]);
  await stop();
  expect(offered()).toEqual([]);
});

test("after failed uploads, a new start sends each fight in its round", async () => {
  const { core, server, start, stop, tick, played } = await withLive();
  await start();
  core.answers.upload_local_combat_log = () => Promise.reject("The line is cut.");
  await played();
  await tick(5 * 60_000);
  await stop();
  core.answers.upload_local_combat_log = server.upload;
  await start();
  await played();
  expect(server.uploads.at(-1)!.part.end).toBe(300);
  await stop();
});

test("the next start tells of an upload by hand that was cut off", async () => {
  const before = await withLogs();
  before.server.meanwhile = () => later<void>().promise;
  void before.sharing.uploadLog();
  await settled();
  const { sharing, server, toast } = await withLogs({ ...localStorage });
  sharing.tellOfCutOff();
  const [offer] = toast.offers.value;
  expect(offer!.text).toBe("Tallowick was closed while it uploaded a.txt.");
  await toast.accept(offer!);
  await settled();
  expect([server.uploads.length, toast.offers.value]).toEqual([1, []]);
  const { sharing: later2, toast: quiet } = await withLogs({ ...localStorage });
  later2.tellOfCutOff();
  expect(quiet.offers.value).toEqual([]);
});

test("an archive forgets a report that was deleted, although its name has the code", async () => {
  const { core, files, server, report } = await withLogs();
  const archive = { path: "/a-1-TW12345678.txt.gz", reportCode: "TW12345678" };
  core.answers.inspect_local_combat_logs = () => ({ logsDir: "", files: [], archives: [archive] });
  server.reports.set(archive.reportCode, shared(archive.reportCode));
  await files.rescan();
  const codes = () => files.codesOfLog(files.logs.value!.archives[0]!);
  expect(codes()).toEqual(["TW12345678"]);
  await report.deleteReport("TW12345678");
  expect(codes()).toEqual([]);
});

const cutOff = () => Promise.reject("The line is cut.");

test("whatever fails at Stop, the report gets all its last fights, and is closed to whom the player did not choose", async () => {
  const { core, server, live, report, file, logFiles, start, stop, tick } = await withLive();
  core.answers.is_wow_running = () => false;
  await start();
  core.answers.server_api_request = cutOff;
  await live.shareTonight({ visibility: "private", guildId: null });
  file.sizeBytes += 100;
  logFiles.unshift({ ...file, path: "/b.txt", modifiedUnix: file.modifiedUnix + 50 });
  await stop();
  expect(server.look()).toEqual({ TW0000000000: "public" });
  core.answers.server_api_request = server.change;
  await live.sendRest();
  expect(server.look()).toEqual({ TW0000000000: "private" });
  expect(server.uploads.slice(1).map(({ logPath, part }) => [logPath, part.end])).toEqual([
    ["/a.txt", 200],
    ["/b.txt", 200],
  ]);

  // What the player chooses on the report's page replaces what could not be changed before.
  await start();
  core.answers.server_api_request = cutOff;
  await live.shareTonight({ visibility: "guild", guildId: 7 }); // this is taken back
  await live.shareTonight({ visibility: "private", guildId: null });
  await stop();
  core.answers.server_api_request = server.change;
  await report.openReport("TW0000000000");
  await report.setSharing({ visibility: "public", guildId: null });
  await live.sendRest();
  expect(server.look()).toEqual({ TW0000000000: "public" });
  await tick();
});

test("the last kill is sent though the player closes the window right after it", async () => {
  const { server, played, start, file, tick } = await withLive();
  await start();
  await played();
  file.sizeBytes += 100;
  dispatchEvent(new Event("beforeunload"));
  await tick(0);
  expect(server.uploads.at(-1)!.part.end).toBe(300);
});

test("the last kill is not lost if the program is closed while the upload before it still runs", async () => {
  const before = await withLive();
  await before.start();
  before.server.meanwhile = () => later<void>().promise;
  await before.played();
  before.file.sizeBytes += 100;
  await before.stop();
  const kept = { ...localStorage };
  vi.useRealTimers();
  const { core, server, live, file } = await withLogs(kept);
  core.answers.is_wow_running = () => false;
  server.reports = before.server.reports;
  file.sizeBytes = 300;
  await live.sendRest();
  expect(server.uploads.map(({ part }) => part.end)).toEqual([300]);
});

test("a raid has one report though the answer to its first upload was lost", async () => {
  const { core, server, played, start, stop, tick } = await withLive();
  core.answers.upload_local_combat_log = (wishes) => server.upload(wishes).then(cutOff);
  await start();
  core.answers.upload_local_combat_log = server.upload;
  await played();
  await tick(60_000);
  await stop();
  // The server knows the same bytes again.
  const sent = server.uploads.map(({ reportCode, part }) => [reportCode, part.end]);
  expect(sent).toEqual([[null, 100], [null, 100], ["TW0000000001", 200]]); // prettier-ignore
});

test("a raid in two logs has one report though the answer to the first upload was lost", async () => {
  const { core, server, live, file, logFiles, start, stop, tick } = await withLive();
  core.answers.is_wow_running = () => false;
  core.answers.upload_local_combat_log = (wishes) => server.upload(wishes).then(cutOff);
  logFiles.unshift({ ...file, path: "/b.txt", modifiedUnix: file.modifiedUnix + 60 });
  await start();
  await stop();
  core.answers.upload_local_combat_log = server.upload;
  await tick(600_000);
  await live.sendRest();
  expect(server.uploads.map(({ logPath }) => logPath)).toEqual(["/a.txt", "/a.txt", "/a.txt", "/b.txt"]);
});

test("who chooses Private during the first upload and closes the program has no public report afterwards", async () => {
  const archive = { path: "/a.txt.gz", firstLine: "An evening", sizeBytes: 10 };
  const withArchive = async (kept?: Record<string, string>) => {
    const stores = await withLogs(kept);
    const look = stores.core.answers.inspect_local_combat_logs!;
    stores.core.answers.inspect_local_combat_logs = (wishes) => ({
      ...(look(wishes) as object),
      archives: [archive],
    });
    stores.core.answers.is_wow_running = () => true; // strangers could read the report until the player leaves the game
    return stores;
  };
  for (const path of ["live", "/a.txt", archive.path]) {
    const before = await withArchive();
    before.server.meanwhile = () => later<void>().promise;
    void (path === "live" ? before.live.start() : before.sharing.uploadLog(path));
    await settled();
    before.sharing.visibility.value = "private";
    const { server, live, sharing, toast } = await withArchive({ ...localStorage });
    sharing.tellOfCutOff();
    await live.sendRest();
    // The server knows the same bytes again.
    const sent = server.uploads.map(({ logPath, visibility, part }) => [logPath, visibility, part.begin]);
    expect(sent).toEqual([[path === "live" ? "/a.txt" : path, "private", 0]]);
    expect(toast.offers.value).toEqual([]);
  }
});

test("who makes a live report private during an upload and closes the program has a private report", async () => {
  for (const isOnItsPage of [true, false]) {
    const { core, server, live, report, start, played, tick } = await withLive();
    await start();
    const upload = later<void>();
    server.meanwhile = () => upload.promise;
    core.answers.upload_local_combat_log = (wishes) => server.upload(wishes).then(() => later().promise);
    await played();
    if (isOnItsPage) {
      await report.openReport("TW0000000000");
      await report.setSharing({ visibility: "private", guildId: null });
    } else void live.shareTonight({ visibility: "private", guildId: null });
    await tick(0);
    const kept = { ...localStorage };
    upload.answer(); // the server is told the old choice again
    await tick(0);
    expect(server.look()).toEqual({ TW0000000000: "public" });
    vi.useRealTimers();
    const next = await withLogs(kept);
    next.core.answers.is_wow_running = () => false;
    next.server.reports = server.reports;
    await next.live.sendRest();
    expect(server.look()).toEqual({ TW0000000000: "private" });
  }
});

test("a report that another account could not see is not deleted when its player opens it", async () => {
  const { core, account, server, report, live, signIn, tick } = await withLive();
  const read = core.answers.logs_fetch_json!;
  core.answers.get_tallowick_auth_status = () => account.status.value;
  server.reports.set("TWA", shared("TWA", "guild"));
  core.answers.logs_fetch_json = () => Promise.reject(Object.assign(new Error("Gone."), { kind: "missing" }));
  account.status.set({ loggedIn: true, user: { id: 2, battletag: "You#2" } } as never);
  await report.openReport("TWA");
  await tick(0);
  core.answers.logs_fetch_json = read;
  signIn(true);
  await report.openReport("TWA");
  await live.sendRest();
  expect(server.look()).toEqual({ TWA: "guild" });
});

test("what is fought during an upload by hand is sent, though that could not be done at once", async () => {
  const { core, server, sharing, played, start, stop, tick } = await withLive();
  core.answers.is_wow_running = () => false;
  sharing.archivesAfterUpload.value = false;
  const upload = later<void>();
  server.meanwhile = () => upload.promise;
  void sharing.uploadLog();
  await tick(0);
  core.answers.upload_local_combat_log = cutOff;
  await start();
  await played();
  await stop();
  upload.answer();
  await tick(0);
  core.answers.upload_local_combat_log = server.upload;
  await tick(600_000);
  await (await import("../src/state/logs/live")).sendRest();
  expect(server.uploads.map(({ part }) => part && [part.begin, part.end])).toEqual([undefined, [100, 200]]);
});

test("before a log is uploaded by hand, the report is found whose answer was lost", async () => {
  const { core, server, file, sharing, start, stop, tick } = await withLive();
  const { question } = await import("../src/state/question");
  core.answers.upload_local_combat_log = (wishes) => server.upload(wishes).then(cutOff);
  await start();
  await stop();
  server.uploads.length = 0;
  sharing.visibility.value = "private";
  void sharing.uploadLog(); // the answer is lost again, so nobody knows yet whether strangers can see the raid
  await tick(0);
  file.sizeBytes += 50;
  core.answers.upload_local_combat_log = server.upload;
  void sharing.uploadLog();
  await tick(0);
  const sent = server.uploads.map(({ visibility, part }) => [visibility, part?.end]);
  // The server knows the same bytes again.
  expect(sent).toEqual([["private", 100], ["private", undefined], ["private", 100]]); // prettier-ignore
  expect(question.value!.title).toBe("This log has a report already");
});

test("an evening that could not be sent has one report after its log was sent by hand", async () => {
  for (const isStopped of [true, false]) {
    const { core, server, live, sharing, played, start, stop, tick } = await withLive();
    core.answers.is_wow_running = () => false;
    core.answers.upload_local_combat_log = (wishes) => (wishes.autoMerge ? cutOff() : server.upload(wishes));
    await start();
    if (isStopped) await stop();
    void sharing.uploadLog();
    await tick(0);
    core.answers.upload_local_combat_log = server.upload;
    await tick(600_000);
    await live.sendRest();
    expect(server.uploads.length).toBe(1);
    if (!isStopped) await played();
    expect(server.uploads.slice(1).map(({ part }) => part.begin)).toEqual(isStopped ? [] : [100]);
    await stop();
    vi.useRealTimers();
  }
});

test("no other group's report begins with what the last one has seen", async () => {
  const { core, server, live, report, file, played, start, stop, tick } = await withLive();
  const look = core.answers.find_log_evenings!;
  core.answers.find_log_evenings = ({ known }) => [{ ...known, end: 60 }]; // the last pull is not over
  live.title.write("First group");
  await start();
  await stop();
  core.answers.find_log_evenings = look;
  live.title.write("Second group");
  await start();
  await played();
  file.sizeBytes += 50;
  await report.deleteReport("TW0000000001");
  await tick(0);
  await start();
  await played();
  await stop();
  const sent = server.uploads.map(({ part }) => [part.begin, part.end]);
  expect(sent).toEqual([[0, 60], [100, 200], [250, 350]]); // prettier-ignore
});

test("a raid for another guild is not shown to the first one, nor the first raid to the other", async () => {
  const { core, server, sharing, played, start, stop } = await withLive();
  const read = core.answers.logs_fetch_json!;
  core.answers.logs_fetch_json = (wishes) =>
    `${wishes.relPathAndQuery}`.endsWith("/guilds") ? { guilds: [{ id: 7 }, { id: 8 }] } : read(wishes);
  sharing.visibility.value = "guild";
  for (const guild of [7, 8]) {
    sharing.chooseGuild(guild);
    await start();
    await played();
    await stop();
  }
  const first = server.uploads.filter(({ reportCode }) => !reportCode);
  expect(first.map(({ guildId, part }) => [guildId, part.begin])).toEqual([[7, 0], [8, 200]]); // prettier-ignore
});

test("a private report is not taken for deleted because another player cannot see it", async () => {
  const { core, account, server, files, sharing, start, stop, tick } = await withLive();
  sharing.visibility.value = "private";
  await start();
  await stop();
  const signIn = (id: number) => {
    const status = { loggedIn: true, user: { id, battletag: "Me#1" } };
    core.answers.get_tallowick_auth_status = () => status;
    account.status.set(status as never);
  };
  const archive = { ...firstLineOf({ path: "/a.txt" }), path: "/a-1.txt.gz", reportCode: "TW0000000000" };
  const look = core.answers.inspect_local_combat_logs!;
  core.answers.inspect_local_combat_logs = (wishes) => ({ ...(look(wishes) as object), archives: [archive] });
  signIn(2);
  server.isStranger = true;
  void sharing.uploadLog(archive.path);
  await tick(0);
  expect(files.codesOfLog(files.logs.value!.archives[0]!)).toEqual(["TW0000000001"]);
  signIn(1);
  expect(files.codesOfLog(files.logs.value!.archives[0]!)).toEqual(["TW0000000000"]);
});

test("an archive forgets a report that was deleted on the web site when the player wants to open it", async () => {
  const { core, server, files, report, start, stop, tick } = await withLive();
  core.answers.get_tallowick_auth_status = () => ({ loggedIn: true, user: { id: 1, battletag: "Me#1" } });
  await start();
  await stop();
  server.reports.clear();
  void report.openReport("TW0000000000");
  await tick(0);
  expect(files.codesOfLog(files.logs.value!.files[0]!)).toEqual([]);
});

test("live logging goes on after the clock was set right", async () => {
  const { core, server, file, played, start, stop, tick } = await withLive();
  const setClock = (hours: number) => {
    vi.setSystemTime(Date.now() + hours * 3_600_000);
    file.modifiedUnix = Math.floor(Date.now() / 1000);
  };
  setClock(24);
  await start();
  await stop();
  setClock(-24);
  await start(); // what was logged with the wrong time is not tonight's
  core.answers.upload_local_combat_log = cutOff;
  await played();
  core.answers.upload_local_combat_log = server.upload;
  setClock(-2);
  await tick(60_000);
  const sent = server.uploads.map(({ reportCode, part }) => [reportCode, part.begin, part.end]);
  expect(sent).toEqual([[null, 0, 100], [null, 100, 200]]); // prettier-ignore
  await stop();
});

test("the raid is followed though the clock is set back after Start", async () => {
  const { server, logFiles, start, stop, played, tick } = await withLive(undefined, []);
  await start();
  vi.setSystemTime(Date.now() - 2 * 3_600_000);
  const modifiedUnix = Math.floor(Date.now() / 1000);
  logFiles.push({ path: "/a.txt", fileName: "a.txt", sizeBytes: 100, modifiedUnix });
  await tick();
  await played(logFiles[0]);
  await stop();
  expect(server.uploads.map(({ part }) => part.end)).toEqual([100, 200]);
});

test("what the server refuses is tried a few times a day, and other raids do not wait for it", async () => {
  const { core, server, live, file, logFiles, played, start, stop, tick } = await withLive();
  core.answers.is_wow_running = () => false;
  let refused = 0;
  core.answers.upload_local_combat_log = cutOff;
  await start();
  await stop();
  vi.setSystemTime(Date.now() + 2 * 86_400_000);
  logFiles.unshift({ ...file, path: "/b.txt", modifiedUnix: Math.floor(Date.now() / 1000) });
  await start();
  await stop();
  core.answers.upload_local_combat_log = (wishes) =>
    wishes.logPath === "/b.txt"
      ? (refused++, Promise.reject("The log is too large."))
      : server.upload(wishes);
  for (let round = 0; round < 24 * 60; ++round) {
    await tick(60_000);
    await live.sendRest();
  }
  expect(server.uploads.map(({ logPath }) => logPath)).toEqual(["/a.txt"]);
  expect(refused).toBeLessThan(20);

  // The next raid does not wait, either.
  core.answers.upload_local_combat_log = server.upload;
  logFiles.unshift({ ...file, path: "/c.txt", modifiedUnix: Math.floor(Date.now() / 1000) });
  live.title.write("Second group");
  await start();
  await played(logFiles[0]);
  expect(server.uploads.at(-1)).toMatchObject({ logPath: "/c.txt", part: { end: 200 } });
  await stop();
});

const refuse = () => Promise.reject(Object.assign(new Error("The log is damaged."), { kind: "refused" }));

test("a log that the server refuses during the raid does not hold back the next one", async () => {
  const { core, server, live, file, logFiles, start, stop, tick, played } = await withLive();
  core.answers.upload_local_combat_log = (wishes) =>
    wishes.logPath === "/a.txt" ? refuse() : server.upload(wishes);
  await start();
  logFiles.unshift({ ...file, path: "/b.txt", modifiedUnix: file.modifiedUnix + 60 });
  await tick();
  await played(logFiles[0]);
  expect(server.uploads.map(({ logPath }) => logPath)).toEqual(["/b.txt", "/b.txt"]);
  expect(live.problem.value).toBe("");
  core.answers.upload_local_combat_log = server.upload;
  await tick(10 * 60_000);
  expect(server.uploads.at(-1)).toMatchObject({ logPath: "/a.txt", reportCode: "TW0000000000" });
  await stop();
});

test("fights that cannot be shown are sent once all the same", async () => {
  const { core, server, report, played, start, stop, tick } = await withLive();
  await start();
  await report.openReport("TW0000000000");
  const read = core.answers.logs_fetch_json!;
  core.answers.logs_fetch_json = (wishes) =>
    wishes.relPathAndQuery.includes("/fights/") ? cutOff() : read(wishes);
  core.answers.upload_local_combat_log = async (wishes) => {
    const answer = await server.upload(wishes);
    answer.overview!.fights[0]!.rawEndLine = 900; // the open fight has grown
    return answer;
  };
  await played();
  await tick();
  expect(server.uploads.map(({ part }) => part.end)).toEqual([100, 200]);
  await stop();
});

test("a log of last week is in no report of tonight, wherever it comes from", async () => {
  const { core, server, files, file, logFiles, sharing, start, stop, tick } = await withLive();
  const { question } = await import("../src/state/question");
  const isOld = (path: string) => path !== "/tonight.txt";
  core.answers.find_log_begin = ({ logPath, from, startUnix }) => ({
    place: isOld(logPath) ? 100 : from,
    startedAt: startUnix,
  });
  await start();
  logFiles.unshift({ ...file, path: "/friend.txt", modifiedUnix: file.modifiedUnix + 30 });
  await tick();
  expect(server.uploads).toEqual([]);
  files.select("/a.txt");
  sharing.archivesAfterUpload.value = false;
  void sharing.uploadLog();
  await tick(0);
  expect([question.value, server.uploads.length]).toEqual([undefined, 1]);
  logFiles.unshift({ ...file, path: "/tonight.txt", modifiedUnix: file.modifiedUnix + 60 });
  await tick();
  await stop();
  expect(server.uploads.map(({ logPath }) => logPath)).toEqual(["/a.txt", "/tonight.txt"]);
});

test("a report that was deleted during an upload stays deleted, though the program ends", async () => {
  const before = await withLive();
  await before.start();
  const upload = later<void>();
  before.server.meanwhile = () => upload.promise;
  await before.played();
  await before.report.deleteReport("TW0000000000");
  const kept = { ...localStorage };
  upload.answer(); // this brings the report back
  await before.tick(0);
  vi.useRealTimers();
  const { server, live } = await withLogs(kept);
  server.reports.set("TW0000000000", shared("TW0000000000"));
  await live.sendRest();
  expect(server.look()).toEqual({});
});

test("other raids do not wait for one whose log was deleted before anything of it was sent", async () => {
  const { core, sharing, file, logFiles, start, stop } = await withLive();
  core.answers.upload_local_combat_log = cutOff;
  await start();
  await stop();
  vi.setSystemTime(Date.now() + 2 * 86_400_000);
  logFiles.unshift({ ...file, path: "/b.txt", modifiedUnix: Math.floor(Date.now() / 1000) });
  core.answers.upload_local_combat_log = () => later<void>().promise;
  await start();
  sharing.visibility.value = "private";
  const kept = { ...localStorage };
  vi.useRealTimers();
  const next = await withLogs(kept);
  next.core.answers.is_wow_running = () => false;
  for (const _ of [1, 2]) await next.live.sendRest();
  expect(next.server.uploads.map(({ logPath }) => logPath)).toEqual(["/a.txt"]);
});

test("Start is not lost while the last fights of another evening are about to be sent", async () => {
  const { core, live, played, start, stop, tick } = await withLive();
  core.answers.is_wow_running = () => false;
  await start();
  core.answers.upload_local_combat_log = cutOff;
  await played();
  await stop();
  await tick(60_000);
  const [look, disk] = [core.answers.inspect_local_combat_logs!, later<void>()];
  core.answers.inspect_local_combat_logs = (wishes) => disk.promise.then(() => look(wishes));
  await start();
  await live.sendRest();
  disk.answer();
  await tick(0);
  expect(live.live.value).not.toBe(null);
  await stop();
});

test("tonight's report is continued although an older log was sent again", async () => {
  const { core, server, sharing, file, logFiles, start, stop, tick } = await withLive();
  await start();
  await stop();
  vi.setSystemTime(Date.now() + 2 * 86_400_000);
  logFiles.unshift({ ...file, path: "/b.txt", modifiedUnix: Math.floor(Date.now() / 1000) });
  await start();
  await stop();
  const [monday] = server.reports.values();
  core.answers.upload_local_combat_log = () => ({
    code: monday!.code,
    overview: { ...monday },
    deduplicated: true,
  });
  void sharing.uploadLog("/a.txt", undefined, true);
  await tick(0);
  core.answers.upload_local_combat_log = server.upload;
  logFiles[0]!.sizeBytes += 100;
  await start();
  await stop();
  expect(server.uploads.map(({ reportCode }) => reportCode)).toEqual([null, null, "TW0000000001"]);
});

test("an evening is sent although the end of the one before it in the same log cannot be", async () => {
  const { core, server, live, file, start, stop, tick } = await withLive();
  core.answers.is_wow_running = () => false;
  await start();
  vi.setSystemTime(Date.now() + 2 * 86_400_000);
  core.answers.upload_local_combat_log = core.answers.logs_fetch_json = cutOff;
  Object.assign(file, { sizeBytes: 700, modifiedUnix: Math.floor(Date.now() / 1000) });
  core.answers.find_log_evenings = ({ known }) => [
    ...(known.begin < 400 ? [{ begin: 0, end: 400 }] : []),
    { begin: 400, end: file.sizeBytes },
  ];
  await tick();
  await stop();
  Object.assign(core.answers, { upload_local_combat_log: server.upload, logs_fetch_json: server.read });
  for (const _ of [1, 2]) {
    await tick(20 * 60_000);
    await live.sendRest();
  }
  const sent = server.uploads.slice(1).map(({ reportCode, part }) => [reportCode, part.begin, part.end]);
  expect(sent).toEqual([[null, 400, 700], ["TW0000000000", 0, 400]]); // prettier-ignore
});

test("an upload tells what became of the log", async () => {
  const { sharing } = await withLogs();
  expect(
    sharing.describeUpload({
      code: "TW1",
      overview: { title: "Raid" } as SharedReport,
      merged: true,
      newFightsAdded: 2,
      duplicateFightsSkipped: 3,
      archivedLocalPath: "/x",
      rotatedActiveLog: false,
    }),
  ).toBe("Cloud Report TW1 (Raid) — merged (+2 new, 3 dupes skipped) & saved local .txt.gz archive");
});
