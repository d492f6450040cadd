// The raids on each site of Warcraft Logs, with the numbers that the service uses. Those of WoW Forever's raids are
// invented, except for Onyxia's, and so are a few older raids.

import { readTable } from "../../tools/guide/tables.mjs";

const listed = (cell) => (cell ? cell.split("; ") : []);

/** "4 Heroic: 10, 25". Without sizes, a raid can have any number of players. */
function readDifficulty(text) {
  const [, id, name, sizes = ""] = /^(\d+) ([^:]+)(?:: (.*))?$/.exec(text);
  return { id: Number(id), name, sizes: sizes.split(", ").filter(Boolean).map(Number) };
}

/** "1 Phase 1*". The star marks the partition that the service chooses by itself. */
function readPartition(text) {
  const [, id, name, star] = /^(\d+) (.*?)(\*?)$/.exec(text);
  return { id: Number(id), name, default: Boolean(star) };
}

function readEncounter(text) {
  const [, id, name] = /^(\d+) (.*)$/.exec(text);
  return { id: Number(id), name };
}

export const zones = readTable(new URL("./log_zones.tsv", import.meta.url)).map((row) => ({
  site: row.site,
  expansion: { id: Number(row.expansion) },
  id: Number(row.zone),
  name: row.name,
  frozen: row.frozen === "yes",
  difficulties: listed(row.difficulties).map(readDifficulty),
  partitions: listed(row.partitions).map(readPartition),
  encounters: listed(row.encounters).map(readEncounter),
}));

export const zoneOf = (encounterId) =>
  zones.find(({ encounters }) => encounters.some(({ id }) => id === encounterId));

/** The expansions of a site as the service lists them, the newest first. */
export function expansionsOf(site) {
  const own = zones.filter((zone) => zone.site === site);
  const ids = [...new Set(own.map(({ expansion }) => expansion.id))];
  return ids.map((id) => ({ id, zones: own.filter(({ expansion }) => expansion.id === id) }));
}

/** The site also lists what has no rankings of characters, such as dungeons. It may refuse a raid, too. */
export const hasRankings = ({ name }) => !/Dungeons|Mythic\+|\(PTR\)|The Last Spire/.test(name);

/**
 * The kind of raid that a question for rankings means, or nothing if the zone does not have it. By itself, the service
 * takes the highest difficulty and its first size.
 */
export function chooseKind({ difficulties }, difficulty, size) {
  const highest = Math.max(...difficulties.map(({ id }) => id));
  const level = difficulties.find(({ id }) => id === (difficulty ?? highest));
  if (!level || (size !== undefined && !level.sizes.includes(size))) return;
  return { difficulty: level.id, size: size ?? level.sizes[0] };
}

/** The phase, such as Hardcore, whose rankings the service shows by itself. */
export const defaultPartition = ({ partitions }) => partitions.find((one) => one.default)?.id ?? 1;
