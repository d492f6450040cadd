// The data that players' companions have sent to our server: the codex, the armory, guilds and their loot awards.

import { gunzipSync } from "node:zlib";

import { commentRoutes } from "./codex_comments.mjs";
import { entryRoutes } from "./codex_entries.mjs";

/** Records by "<flavor>/<kind>/<id>", characters by "<flavor>/<realm>/<name>", awards in the order of their arrival. */
export const codex = { records: new Map(), characters: new Map(), awards: [] };

const kinds = ["items", "quests", "npcs", "objects", "spells", "recipes", "zoneMaps"];
const counters = ["killDelta", "questKillDelta", "openDelta", "questOpenDelta"];
const tables = ["dropDeltas", "questDropDeltas"];
const batches = new Set();

function add(table = {}, more = {}) {
  const sum = { ...table };
  for (const [key, count] of Object.entries(more)) sum[key] = (sum[key] ?? 0) + count;
  return sum;
}

/** Counters are added up. All other values are replaced. */
function merge(known, news) {
  const merged = { ...known, ...news };
  for (const key of counters) if (key in news) merged[key] = (known?.[key] ?? 0) + news[key];
  for (const key of tables) if (key in merged) merged[key] = add(known?.[key], news[key]);
  return merged;
}

function ingest({ headers, body }) {
  const packed = headers["content-encoding"] === "gzip";
  const batch = JSON.parse(packed ? gunzipSync(body) : body);
  const counts = Object.fromEntries(kinds.map((kind) => [`${kind}Upserted`, (batch[kind] ?? []).length]));
  const isKnown = batches.has(batch.batchSha256);
  batches.add(batch.batchSha256);
  let dropSamplesAdded = 0;
  for (const kind of isKnown ? [] : kinds) {
    for (const record of batch[kind] ?? []) {
      const key = `${batch.flavor}/${kind}/${record.id ?? record.spellId ?? record.zone}`;
      codex.records.set(key, merge(codex.records.get(key), record));
      for (const count of Object.values(record.dropDeltas ?? {})) dropSamplesAdded += count;
    }
  }
  return { ...counts, dropSamplesAdded };
}

function syncArmory({ body }) {
  const { flavor, characters } = JSON.parse(body);
  for (const character of characters)
    codex.characters.set(`${flavor}/${character.realm}/${character.name}`, character);
  return { ok: true };
}

function postAward({ params, body }) {
  codex.awards.push({ guild: Number(params.id), ...JSON.parse(body) });
  return { ok: true };
}

/** `forPlayers` is for routes that only players who are signed in can use. */
export const codexRoutes = (forPlayers) => ({
  ...entryRoutes,
  ...commentRoutes(forPlayers),
  "POST /api/v1/db/ingest": forPlayers(ingest),
  "POST /api/v1/armory/sync-companion": forPlayers(syncArmory),
  "GET /api/v1/db/missing-market-items": () => ({ itemIds: [2589, 2592, 4306, 14047] }),
  "GET /api/v1/guilds": forPlayers(() => ({
    guilds: [
      { id: 7, name: "Last Lantern", flavor: "classic_era", ruleset: "", realm: "Sylvanas" },
      { id: 8, name: "Last Lantern", flavor: "forever", ruleset: "pvp", realm: "" },
    ],
  })),
  "POST /api/v1/guilds/:id/loot-awards": forPlayers(postAward),
});
