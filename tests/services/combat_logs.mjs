// The part of our server that stores combat logs. Like the real server, it reads them with the program's own core.

import { spawn } from "node:child_process";
import { createHash, randomBytes } from "node:crypto";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

import { Reply } from "./reply.mjs";

const executable =
  process.env.TALLOWICK_DRIVE ??
  fileURLToPath(new URL("../../build/release/tallowick-drive", import.meta.url));

const folder = mkdtempSync(join(tmpdir(), "tallowick-logs-"));
process.on("exit", () => rmSync(folder, { recursive: true, force: true }));

/** Runs one command of the core and returns its answer. */
async function ask(command, args) {
  const core = spawn(executable, { env: { HOME: folder }, stdio: ["pipe", "pipe", "inherit"] });
  core.stdin.end(`${JSON.stringify({ command, arguments: args })}\n`);
  const pieces = [];
  for await (const piece of core.stdout) pieces.push(piece);
  const { result, error } = JSON.parse(Buffer.concat(pieces));
  if (error) throw new Error(error);
  return result;
}

const guild = { id: 7, name: "Emberwatch", realm: "Sylvanas" };
const reports = new Map(); // code to { overview, fights, path, sha256 }
const sum = (numbers) => numbers.reduce((total, number) => total + number, 0);

function share(overview, visibility, guildId) {
  const isShared = visibility === "guild";
  return {
    ...overview,
    visibility,
    guildId: isShared ? Number(guildId) : null,
    guildName: isShared ? guild.name : null,
  };
}

const answerOf = ({ overview }, news) => ({
  code: overview.code,
  overview,
  merged: false,
  deduplicated: false,
  newFightsAdded: overview.fights.length,
  duplicateFightsSkipped: 0,
  ...news,
});

const begin = (overview, { summary }) => overview.startedAt * 1000 + summary.startOffsetMs;

/** The fights of several logs, in order. If a fight is sent again, the new version replaces the old one. */
function merge(known, news) {
  const isRenewed = (fight) =>
    news.some(({ begun, summary }) => begun === fight.begun && summary.name === fight.summary.name);
  const all = [...known.filter((fight) => !isRenewed(fight)), ...news].sort((a, b) => a.begun - b.begun);
  return all.map((fight, at) => {
    const startOffsetMs = fight.begun - all[0].begun;
    return { ...fight, summary: { ...fight.summary, fightId: at + 1, startOffsetMs } };
  });
}

/**
 * If a report is sent again with more fights, these are added. If nothing is new, it stays as it is. The latest upload
 * decides who can see it and what it is called. A report whose code was deleted becomes a new one.
 */
async function store({ query, body }, player) {
  const sha256 = createHash("sha256").update(body).digest("hex");
  const same = [...reports.values()].find((report) => report.sha256 === sha256);
  const title = query.get("title");
  if (same) {
    if (title && query.get("reportCode") === same.overview.code) same.overview = { ...same.overview, title };
    return answerOf(same, { deduplicated: true, newFightsAdded: 0 });
  }

  const code = query.get("reportCode") ?? `TW${randomBytes(6).toString("hex").toUpperCase()}`;
  const path = join(folder, `${sha256}.txt.gz`);
  writeFileSync(path, body);
  const client = { id: "", name: "", flavorDir: "", path: "", addonsPath: "", manual: false };
  const read = await ask("preview_local_combat_log", {
    client: { ...client, flavor: query.get("flavor") },
    logPath: path,
    title,
  });
  const before = reports.get(code);
  const known = before?.fights ?? [];
  const news = read.fights.map((fight) => ({ ...fight, path, begun: begin(read.overview, fight) }));
  const fights = merge(known, news);
  const counted = fights.filter(({ summary }) => summary.isBoss && !summary.unfinished);
  const bossKills = counted.filter(({ summary }) => summary.kill).length;
  const overview = {
    ...(before?.overview ?? read.overview),
    ...(title && { title }),
    ...{ code, authorName: player.battletag, authorUserId: player.id, rawGzBytes: body.length },
    playerCount: read.overview.participants.length,
    participants: read.overview.participants,
    fights: fights.map(({ summary }) => summary),
    startedAt: Math.floor(fights[0].begun / 1000), // the fights' offsets begin there
    ...{ bossKills, wipes: counted.length - bossKills },
  };
  const shared = share(overview, query.get("visibility") ?? "public", query.get("guildId"));
  reports.set(code, { overview: shared, fights, sha256 });
  const newFightsAdded = fights.length - known.length;
  return answerOf(reports.get(code), {
    merged: known.length > 0,
    newFightsAdded,
    duplicateFightsSkipped: news.length - newFightsAdded,
  });
}

const ofFlavor = ({ query }) =>
  [...reports.values()].filter(({ overview }) => overview.flavor === (query.get("flavor") ?? "forever"));

/** The server can only list a player's own reports if the player is signed in. */
function list(request, isSignedIn) {
  const { query } = request;
  const scope = query.get("scope") ?? "public";
  const words = (query.get("q") ?? "").toLowerCase();
  const isWanted = ({ visibility, title, zoneName }) =>
    (scope === "mine" ? isSignedIn : visibility === scope) &&
    `${title} ${zoneName}`.toLowerCase().includes(words);
  const found = ofFlavor(request).map(({ overview }) => overview);
  return { reports: found.filter(isWanted).map(({ participants, fights, ...summary }) => summary) };
}

/** Every player's result in every kill, compared with the others at the same boss. 100 is the best. */
function parses(request, metric = "dps") {
  const kills = ofFlavor(request).flatMap(({ overview, fights }) =>
    fights
      .filter(({ summary }) => summary.isBoss && summary.kill)
      .flatMap(({ summary, players }) => players.map((player) => ({ ...player, summary, overview }))),
  );
  const bosses = new Map(kills.map(({ summary }) => [summary.encounterId, []]));
  for (const kill of kills) bosses.get(kill.summary.encounterId).push(kill);
  return [...bosses.values()].flatMap((boss) =>
    boss
      .sort((one, other) => other[metric] - one[metric])
      .map((kill, at) => ({ ...kill, rank: at + 1, parsePct: Math.round(100 * (1 - at / boss.length)) })),
  );
}

function rankings(request) {
  const { query } = request;
  const all = parses(request, query.get("metric") ?? "dps");
  const first = all.filter(({ rank }) => rank === 1);
  const active = Number(query.get("encounterId") ?? first[0]?.summary.encounterId ?? 0);
  const isWanted = ({ summary, className }) =>
    summary.encounterId === active && [null, className].includes(query.get("className"));
  return {
    encounters: first.map(({ summary, overview }) => ({
      encounterId: summary.encounterId,
      bossName: summary.name,
      zoneName: overview.zoneName,
      sampleKills: new Set(
        all.filter((kill) => kill.summary.encounterId === summary.encounterId).map((kill) => kill.summary),
      ).size,
    })),
    activeEncounterId: active,
    rankings: all
      .filter(isWanted)
      .map(({ rank, parsePct, name, realm, className, specName, dps, hps, summary, overview }) => ({
        rank,
        parsePct,
        charName: name,
        realm,
        className,
        specName,
        dps,
        hps,
        durationMs: summary.durationMs,
        reportCode: overview.code,
        fightId: summary.fightId,
      })),
  };
}

function speedRuns(request) {
  const found = ofFlavor(request);
  const runs = found.map(({ overview }) => overview).sort((a, b) => a.durationMs - b.durationMs);
  const kills = parses(request).filter(({ rank }) => rank === 1);
  return {
    fastestRuns: runs.map(({ code, title, zoneName, durationMs }, at) => ({
      rank: at + 1,
      code,
      title,
      zoneName,
      durationMs,
    })),
    fastestBossKills: kills
      .sort((a, b) => a.summary.durationMs - b.summary.durationMs)
      .map(({ summary, overview }, at) => ({
        rank: at + 1,
        reportCode: overview.code,
        fightId: summary.fightId,
        bossName: summary.name,
        raidDps: summary.raidDps,
        durationMs: summary.durationMs,
      })),
  };
}

function character(request) {
  const wanted = request.query.get("name").toLowerCase();
  const kills = parses(request).filter(({ name }) => name.toLowerCase() === wanted);
  const isBest = (kill) =>
    kills.find(({ summary }) => summary.encounterId === kill.summary.encounterId) === kill;
  const own = kills.filter(isBest);
  if (own.length === 0) return undefined;
  const [{ name, realm, specName, className }] = own;
  const sorted = own.map(({ parsePct }) => parsePct).sort((a, b) => a - b);
  return {
    name,
    realm,
    specName,
    className,
    totalKills: kills.length,
    bestAvgParse: sum(sorted) / sorted.length,
    medianParse: sorted[Math.floor(sorted.length / 2)],
    bosses: own.map(({ summary, overview, parsePct, dps, hps }) => ({
      encounterId: summary.encounterId,
      bossName: summary.name,
      zoneName: overview.zoneName,
      kills: 1,
      bestParsePct: parsePct,
      bestDps: dps,
      bestHps: hps,
      fastestMs: summary.durationMs,
      bestReportCode: overview.code,
      bestFightId: summary.fightId,
    })),
  };
}

function events({ query }, { fights }) {
  const found = fights.find(({ summary }) => summary.fightId === Number(query.get("fightId")));
  const { path } = found ?? fights[0];
  const fight = found?.summary;
  const texts = Object.fromEntries(["eventType", "actor", "q"].map((key) => [key, query.get(key)]));
  const numbers = { offset: Number(query.get("offset") ?? 0), limit: Number(query.get("limit") ?? 150) };
  const range = { startLine: fight?.rawStartLine, endLine: fight?.rawEndLine };
  return ask("query_local_combat_log_events", { logPath: path, ...range, ...texts, ...numbers });
}

function changeVisibility({ params, body }) {
  const report = reports.get(params.code);
  const { visibility, guildId } = JSON.parse(body);
  if (report) report.overview = share(report.overview, visibility, guildId);
  return report?.overview;
}

/** Only its author can see a private report. */
const forReaders = (isSignedIn, handle) => (request) => {
  const report = reports.get(request.params.code);
  const isHidden = report?.overview.visibility === "private" && !isSignedIn(request);
  return report && !isHidden ? handle(request, report) : undefined;
};

/** The routes. `forPlayers` is for those that only players who are signed in can use. */
export const combatLogs = ({ forPlayers, isSignedIn, player }) => ({
  "GET /api/v1/guilds": forPlayers(() => ({ guilds: [guild] })),
  "POST /api/v1/logs/upload-raw": forPlayers((request) => store(request, player)),
  "GET /api/v1/logs/reports": (request) => list(request, isSignedIn(request)),
  "GET /api/v1/logs/reports/:code": forReaders(isSignedIn, (_, { overview }) => overview),
  "GET /api/v1/logs/reports/:code/fights/:fight": forReaders(isSignedIn, ({ params }, { fights }) =>
    fights.find(({ summary }) => summary.fightId === Number(params.fight)),
  ),
  "GET /api/v1/logs/reports/:code/events": forReaders(isSignedIn, events),
  "POST /api/v1/logs/reports/:code/visibility": forPlayers(changeVisibility),
  "DELETE /api/v1/logs/reports/:code": forPlayers(({ params }) =>
    reports.delete(params.code) ? { ok: true } : new Reply(404, { error: "That is gone already." }),
  ),
  "GET /api/v1/logs/rankings": rankings,
  "GET /api/v1/logs/speedruns": speedRuns,
  "GET /api/v1/logs/character": character,
});
