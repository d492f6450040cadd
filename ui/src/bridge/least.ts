// Default values for fields that our service left out. The list only has fields that all pages need; every page handles
// other missing fields itself.

type Least = Record<string, string | number | readonly []>;

const each = (names: string, nothing: "" | 0 | readonly []): Least =>
  Object.fromEntries(names.split(" ").map((name) => [name, nothing]));
const texts = (names: string) => each(names, "");
const numbers = (names: string) => each(names, 0);
const lists = (names: string) => each(names, []);

const named = { name: "Unnamed" };
const placed = { ...named, ...numbers("x y") };
const ranked = numbers("rank durationMs");

/** The key is the field that contains the records, or the kind of the answer. */
export const least = new Map<string, Least>(
  Object.entries<Least>({
    // The codex
    item: named,
    spell: named,
    quest: named,
    npc: named,
    object: named,
    area: named,
    results: { ...named, kind: "" },
    pins: placed,
    npcs: named,
    objects: named,
    quests: named,
    subZones: named,
    objectiveLinks: { ...named, kind: "" },
    startNpcs: placed,
    endNpcs: placed,
    reagents: { ...named, count: 1 },
    droppedBy: { npcName: "Unnamed", dropCount: 0 },
    loot: { itemName: "Unnamed", dropCount: 0 },
    realms: texts("realm"),
    // The armory
    character: { ...named, ...texts("realm") },
    characters: { ...named, ...texts("realm realmSlug className"), level: 1 },
    reputations: { ...named, ...numbers("barMin barMax barValue") },
    professions: { ...named, ...numbers("rank maxRank") },
    parses: numbers("bestParse bestDps bestHps bestFightId"),
    // Combat logs
    reports: numbers("bossKills wipes durationMs"),
    guilds: named,
    fastestRuns: ranked,
    fastestBossKills: { ...ranked, raidDps: 0 },
    encounters: { ...texts("bossName zoneName"), sampleKills: 0 },
    rankings: { ...ranked, ...texts("className specName"), ...numbers("parsePct dps hps") },
    bosses: numbers("kills bestParsePct fastestMs"),
    report: { ...numbers("bossKills wipes durationMs"), ...lists("participants fights") },
    fights: { ...named, ...numbers("fightId durationMs") },
    fight: {
      bucketSec: 1,
      ...lists("timelineDps timelineHps players deaths mechanics coachTips replayFrames"),
    },
    summary: {
      ...named,
      ...numbers("fightId durationMs raidDps raidHps totalDamage deathsCount rawStartLine rawEndLine"),
    },
    players: {
      ...named,
      ...texts("className specName"),
      ...numbers("damageDone healingDone damageTaken dps hps damagePct overhealPct activePct cpm"),
      ...lists("consumables consumableSpells worldBuffs buffs"),
    },
    deaths: { ...texts("killingAbility"), offsetMs: 0 },
    replayFrames: { ...lists("samples"), offsetMs: 0 },
    eventPage: { ...numbers("totalMatched offset"), ...lists("events") },
  }),
);
