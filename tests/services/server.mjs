// Our own server, as far as the program uses it: accounts, backups of settings, shared packs and combat logs. It
// forgets everything when it ends.

import { createHash, randomUUID } from "node:crypto";

import { armoryRoutes } from "./armory.mjs";
import { codexRoutes } from "./codex.mjs";
import { combatLogs } from "./combat_logs.mjs";
import curseforgeMirror from "./curseforge_mirror.mjs";
import { iconRoutes } from "./icons.mjs";
import { market } from "./market.mjs";
import { Reply, redirect } from "./reply.mjs";

const player = { id: 1, bnetSub: "sub-1", battletag: "Tallow#1234", createdAt: 1700000000 };
/** The player who signs in if the address of the sign-in page ends with "as=friend". */
const friend = { id: 2, bnetSub: "sub-2", battletag: "Wick#5678", createdAt: 1710000000 };
const now = () => Math.floor(Date.now() / 1000);
const refused = (status, error) => new Reply(status, { error }, { "Content-Type": "application/json" });

const codes = new Map(); // code -> the player whom it signs in; each works once
const sessions = new Map(); // token -> player
const backups = new Map(); // id -> { summary, bytes }
const packs = new Map(); // id -> { pack, payload }

const playerOf = ({ headers }) => sessions.get(headers.authorization?.replace(/^Bearer /, ""));
const isSignedIn = (request) => playerOf(request) !== undefined;

/** Wraps a handler, so that it only answers players who are signed in. */
const forPlayers = (handle) => (request) =>
  isSignedIn(request) ? handle(request) : refused(401, "Please sign in again.");

function newCode(who) {
  const code = randomUUID();
  codes.set(code, who);
  return code;
}

/**
 * The page on which a player allows the program to sign in. It redirects the browser to the address where the program
 * listens.
 */
function loginPage({ query }) {
  const back = (values) =>
    `${query.get("app_callback")}?${new URLSearchParams({ state: query.get("state") ?? "", ...values })}`;
  if (!/^http:\/\/127\.0\.0\.1:\d+\//.test(query.get("app_callback") ?? ""))
    return refused(400, "Unknown application.");
  if (query.has("allow"))
    return redirect(back({ code: newCode(query.get("as") === "friend" ? friend : player) }));
  const allow = `?${new URLSearchParams([...query, ["allow", "1"]])}`;
  return `<!doctype html><meta charset="utf-8"><title>Sign in</title>
<style>body{font:16px sans-serif;display:grid;place-items:center;min-height:100vh;margin:0;background:#0c0f15;color:#eee}
a{display:inline-block;margin:8px;padding:10px 18px;border-radius:8px;background:#c59b45;color:#111;text-decoration:none}</style>
<main><h1>Stand-in sign-in</h1><p>Sign Tallowick in as ${player.battletag}?</p>
<a href="${allow.replaceAll("&", "&amp;")}">Allow</a>
<a href="${back({ error: "access_denied" }).replaceAll("&", "&amp;")}">Cancel</a></main>`;
}

function exchange({ body }) {
  const { code } = JSON.parse(body);
  const user = codes.get(code);
  if (!codes.delete(code)) return refused(400, "This sign-in code was used already or is unknown.");
  const token = randomUUID();
  sessions.set(token, user);
  return { token, user };
}

function storeBackup({ query, body }) {
  const sha256 = createHash("sha256").update(body).digest("hex");
  const known = [...backups.values()].find(({ summary }) => summary.sha256 === sha256);
  if (known) return { ...known.summary, deduplicated: true };
  const texts = [
    "flavor",
    "flavorDir",
    "clientName",
    "label",
    "machineName",
    "machineOs",
    "machineArch",
    "machineId",
    "appVersion",
  ];
  const summary = {
    id: randomUUID(),
    ...Object.fromEntries(texts.map((key) => [key, query.get(key) ?? ""])),
    sha256,
    sizeBytes: body.length,
    originalTs: Number(query.get("originalTs") ?? 0),
    uploadedAt: now(),
    deduplicated: false,
  };
  backups.set(summary.id, { summary, bytes: body });
  return summary;
}

function listBackups({ query }) {
  const all = [...backups.values()].map(({ summary }) => summary);
  return {
    backups: all.filter(({ flavor }) => !query.has("flavor") || flavor === query.get("flavor")),
    totalBytes: all.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0),
    maxBackupsPerFlavor: 10,
    maxBytesPerBackup: 2 ** 30,
  };
}

/** Authors' names are shown without the number in their BattleTag. */
function publishPack(request) {
  const { id, payload, ...told } = JSON.parse(request.body);
  const author = playerOf(request);
  const earlier = packs.get(id)?.pack;
  if (earlier && earlier.authorUserId !== author.id) return refused(403, "That is another player's pack.");
  const pack = {
    id: id ?? randomUUID(),
    slug: told.name.toLowerCase().replace(/[^a-z0-9]+/g, "-"),
    authorUserId: author.id,
    authorName: author.battletag.split("#")[0],
    itemCount: payload.addons?.length ?? payload.dataset?.steps.length ?? 0,
    downloads: earlier?.downloads ?? 0,
    createdAt: earlier?.createdAt ?? now(),
    updatedAt: now(),
    ...told,
  };
  packs.set(pack.id, { pack, payload });
  return { ...pack, isOwner: true };
}

const isOwner = (request, { authorUserId }) => playerOf(request)?.id === authorUserId;

function searchPacks(request) {
  const { query } = request;
  const wanted = ({ pack }) =>
    ["kind", "flavor", "faction"].every(
      (key) => !query.has(key) || [query.get(key), "all"].includes(pack[key]),
    ) &&
    pack.name.toLowerCase().includes((query.get("q") ?? "").toLowerCase()) &&
    (!query.has("mine") || isOwner(request, pack));
  // If players ask for their own packs only, the answer has no `isOwner`.
  const told = ({ pack }) => (query.has("mine") ? pack : { ...pack, isOwner: isOwner(request, pack) });
  const found = [...packs.values()].filter(wanted).map(told);
  return { total: found.length, packs: found.slice(0, Number(query.get("limit") ?? 60)) };
}

function fetchPack(request) {
  const found = packs.get(request.params.id);
  if (!found) return refused(404, "That pack is gone.");
  if (!request.query.has("preview")) found.pack.downloads += 1;
  return found;
}

function removePack(request) {
  const found = packs.get(request.params.id);
  if (found && !isOwner(request, found.pack)) return refused(403, "That is another player's pack.");
  return removed(packs, request.params.id);
}

const removed = (table, id) => (table.delete(id) ? { ok: true } : refused(404, "That is gone already."));

export default {
  ...curseforgeMirror,
  ...codexRoutes(forPlayers),
  ...armoryRoutes({ forPlayers, player }),
  ...iconRoutes,

  "GET /auth/login": loginPage,
  "GET /api/v1/auth/config": ({ address }) => ({
    bnetConfigured: true,
    loginUrl: address("server", "/auth/login"),
    callbackUrl: address("server", "/api/v1/auth/bnet/callback"),
  }),
  "POST /api/v1/auth/exchange": exchange,
  "GET /api/v1/auth/me": forPlayers(playerOf),
  "POST /api/v1/auth/logout": ({ headers }) => ({
    ok: sessions.delete(headers.authorization?.slice("Bearer ".length)),
  }),
  "POST /api/v1/auth/web-handoff": forPlayers((request) => ({ code: newCode(playerOf(request)) })),

  "GET /api/v1/wtf-backups": forPlayers(listBackups),
  "POST /api/v1/wtf-backups/upload": forPlayers(storeBackup),
  "GET /api/v1/wtf-backups/:id/download": forPlayers(({ params }) => backups.get(params.id)?.bytes),
  "DELETE /api/v1/wtf-backups/:id": forPlayers(({ params }) => removed(backups, params.id)),

  "GET /api/v1/packs": searchPacks,
  "GET /api/v1/packs/:id": fetchPack,
  "POST /api/v1/packs": forPlayers(publishPack),
  "DELETE /api/v1/packs/:id": forPlayers(removePack),

  ...combatLogs({ forPlayers, isSignedIn, player }),
  ...market({ forPlayers }),
};
