import { h, render } from "preact";
import { act } from "preact/test-utils";
import { expect, test, vi } from "vitest";
import type {
  DeathRecord,
  FightDetail,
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
import { isMarketOf } from "../src/state/logs/prices";
import { FakeCore } from "./fake-core";
import { freshStores, later, settled } from "./interface";

test("times, amounts and prices are told as players compare them", () => {
  expect([0, 59_600, 125_400, -5].map(formatDurationMs)).toEqual(["0:00", "1:00", "2:05", "0:00"]);
  const offsets = { 42_540: "42.5s", 59_960: "1:00.0", 119_960: "2:00.0", 125_300: "2:05.3" };
  for (const [ms, text] of Object.entries(offsets)) expect(formatOffsetMs(Number(ms))).toBe(text);
  expect([9_999.4, 10_000, 1_234_567].map(formatAmount)).toEqual([(9999).toLocaleString(), "10.0k", "1.23M"]);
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
  // The boss was not seen in the second frame: it stays where it was, and leaves no trail there.
  const [vask, anna] = replay.frames[1]!.actors;
  expect([vask!.sample.actorName, vask!.isPast, anna!.isPast]).toEqual(["Vask", true, undefined]);
  expect(replay.frames[3]!.actors.map(({ sample }) => sample.actorName)).toEqual(["Anna"]);
  expect(trailsTo(replay, 1, "room").map(({ key }) => key)).toEqual(["raid Anna"]);
  expect([1, 2, 4, 16].map(stepMs)).toEqual([700, 350, 175, 120]);
  expect(clock(119_960)).toBe("1:59");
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
  expect(rows).toEqual([{ name: "Potion", used: 7, missing: 3, unit: 25_000, restock: 75_000 }]);
  expect([total, withoutConsumables]).toEqual([75_000, ["7", "8", "9"]]);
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
  ({ fightId, isBoss, kill, name: "" }) as FightSummary;

test("a report opens with the fight that tells most", () => {
  const [trash, wipe, kill] = [pull(1, false, true), pull(2, true, false), pull(3, true, true)];
  expect(fightOf([trash, wipe, kill], null)).toBe(kill);
  expect(fightOf([trash, wipe, kill], 2)).toBe(wipe);
  expect(fightOf([trash, wipe], 9)).toBe(wipe);
  expect(fightOf([trash], null)).toBe(trash);
  expect(fightOf([], 1)).toBe(undefined);
});

/** The stores of the combat logs, with a log in each client. */
async function withLogs() {
  const core = new FakeCore();
  const { clients, toast, account } = await freshStores(core);
  const file = { path: "/a.txt", fileName: "a.txt", sizeBytes: 100, modifiedUnix: 1 };
  const report = {
    code: "TW0123456789AB",
    title: "Raid",
    fights: [pull(1, true, true)],
    visibility: "public",
  };
  Object.assign(core.answers, {
    inspect_local_combat_logs: () => ({ logsDir: "", archiveDir: "", files: [file], archives: [] }),
    upload_local_combat_log: () => ({ code: report.code, overview: report, newFightsAdded: 1 }),
    logs_fetch_json: ({ relPathAndQuery }: { relPathAndQuery: string }) =>
      relPathAndQuery.includes("fights") ? { summary: report.fights[0] } : report,
  });
  account.status.set({ loggedIn: true, user: { id: 1, battletag: "Me#1" } } as never);
  const logs = {
    files: await import("../src/state/logs/files"),
    live: await import("../src/state/logs/live"),
    report: await import("../src/state/logs/report"),
    reports: await import("../src/state/logs/reports"),
    route: await import("../src/state/logs/route"),
    sharing: await import("../src/state/logs/sharing"),
  };
  await logs.files.rescan();
  return { core, clients, toast, account, file, shared: report, ...logs };
}

test("live mode sends a log whenever it changed, into one report, and never lets go of it", async () => {
  vi.useFakeTimers();
  const { core, live, file, toast } = await withLogs();
  const tick = () => vi.advanceTimersByTimeAsync(30_000);
  live.toggle();
  await vi.advanceTimersByTimeAsync(0);
  expect(toast.info.value).toBe("Live Log TW0123456789AB: +1 new fight (1 total)");
  await tick(); // nothing new
  file.sizeBytes = 40; // the game began the log anew
  await tick();
  file.sizeBytes = 0;
  await tick();
  file.sizeBytes = 40;
  await tick(); // that much of it was sent
  file.path = "/b.txt"; // the player or the game has gone on to another log
  await tick();
  const sent = core.called("upload_local_combat_log");
  expect(
    sent.map(({ reportCode, archiveAfterUpload, autoMerge }) => [reportCode, archiveAfterUpload, autoMerge]),
  ).toEqual([
    [null, false, true],
    ["TW0123456789AB", false, true],
    ["TW0123456789AB", false, true],
  ]);
  // What came since the last time is sent when it ends, and nothing afterwards.
  file.sizeBytes = 900;
  live.toggle();
  await vi.advanceTimersByTimeAsync(0);
  expect(live.live.value).toBe(null);
  expect(toast.info.value).toMatch(/^Stopped Live Logging for TW0123456789AB\./);
  file.sizeBytes = 1000;
  await tick();
  expect(core.called("upload_local_combat_log").length).toBe(4);
  vi.useRealTimers();
});

test("the next raid night gets a report of its own, and a new login on the same evening does not", async () => {
  vi.useFakeTimers();
  const { core, live, file } = await withLogs();
  const night = ({ reportCode }: Record<string, unknown>) => reportCode ?? `TW${file.modifiedUnix}`;
  core.answers.upload_local_combat_log = (wishes) => ({ code: night(wishes), overview: { fights: [] } });
  const hour = 3600;
  const logs = [
    ["/first.txt", 100 * hour, null],
    ["/later.txt", 103 * hour, "TW360000"],
    ["/later.txt", 130 * hour, "TW360000"], // the same log goes on
    ["/next.txt", 170 * hour, null],
    ["/next2.txt", 172 * hour, "TW612000"],
  ] as const;
  live.start();
  for (const [path, modifiedUnix] of logs) {
    Object.assign(file, { path, modifiedUnix, sizeBytes: file.sizeBytes + 1 });
    await vi.advanceTimersByTimeAsync(30_000);
  }
  const sent = core.called("upload_local_combat_log");
  expect(sent.map(({ reportCode }) => reportCode)).toEqual(logs.map(([, , code]) => code));
  await live.stop();
  vi.useRealTimers();
});

test("a fight that is looked at grows with its live report", async () => {
  const { core, live, report, shared } = await withLogs();
  await report.openReport(shared.code);
  await settled();
  expect(report.fight.value?.summary.rawEndLine).toBe(0);
  shared.fights = [{ ...shared.fights[0]!, rawEndLine: 900 }];
  live.start();
  await settled();
  expect(report.fight.value?.summary.rawEndLine).toBe(900);
  core.answers.upload_local_combat_log = () => Promise.reject("Error: The line is cut.");
  core.answers.inspect_local_combat_logs = () => ({ files: [{ path: "/a.txt", sizeBytes: 101 }] });
  await live.stop();
  expect(live.live.value).toBe(null);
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
  expect(place.textContent).not.toContain("Zero player deaths");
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

test("a whole report code opens its report, anything else is looked for", async () => {
  const { reports, report, route } = await withLogs();
  reports.query.value = "tw0123";
  reports.openSoughtReport();
  expect(reports.query.value).toBe("tw0123");
  reports.query.value = " tw0123456789ab ";
  reports.openSoughtReport();
  await settled();
  expect(route.route.value).toMatchObject({ reportCode: "TW0123456789AB", fightId: 1 });
  expect(report.fight.value?.summary.fightId).toBe(1);
});

test("who is signed out shares with everybody or nobody", async () => {
  const { account, sharing, reports, toast, core } = await withLogs();
  account.status.set({ loggedIn: false, user: null } as never);
  sharing.chooseVisibility("guild");
  reports.chooseScope("mine");
  expect([sharing.visibility.value, reports.scope.value]).toEqual(["public", "public"]);
  expect(toast.error.value).toBe("Sign in with Battle.net to view your reports.");
  await sharing.uploadLog();
  expect(core.called("upload_local_combat_log")).toEqual([]);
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
