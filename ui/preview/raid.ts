import type { CombatLogPreview, FightDetail, PlayerSummary } from "../src/bridge/records";
import type { FakeCore } from "../tests/fake-core";

const raiders = [
  ["Torgrimm", "Warrior", "Protection", "tank"],
  ["Corin Ashmere", "Rogue", "Combat", "dps"],
  ["Arvenna", "Mage", "Frost", "dps"],
  ["Zarek", "Warlock", "Affliction", "dps"],
  ["Beldric", "Priest", "Holy", "healer"],
] as const;
const seconds = 120;

const ability = (name: string, total: number) => ({
  spellId: name.length,
  name,
  total,
  overheal: 0,
  hits: 40,
  crits: 9,
  glancing: 3,
  crushing: 1,
  misses: 2,
  dodges: 1,
  parries: 0,
  maxHit: total / 20,
  isPet: false,
});

function player(place: number): PlayerSummary {
  const [name, className, specName, role] = raiders[place]!;
  const isHealer = role === "healer";
  const damageDone = isHealer ? 0 : 90_000 - place * 9000;
  const healingDone = isHealer ? 160_000 : 0;
  return {
    guid: name,
    name,
    className,
    specName,
    role,
    realm: "Tarnhold",
    damageDone,
    healingDone,
    dps: damageDone / seconds,
    hps: healingDone / seconds,
    damagePct: damageDone / 3000,
    overhealPct: 12,
    rawHealing: healingDone * 1.1,
    damageTaken: 20_000 + place * 3000,
    deaths: place === 3 ? 1 : 0,
    casts: 70,
    cpm: 35,
    activeTimeMs: 100_000,
    activePct: 83,
    interrupts: place,
    dispels: 0,
    parsePct: null,
    consumables: place % 2 ? ["Elixir of the Mongoose"] : [],
    consumableSpells: place % 2 ? [17538] : [],
    worldBuffs: ["Rallying Cry of the Dragonslayer"],
    damageAbilities: isHealer ? [] : [ability("Frostbolt", damageDone)],
    healingAbilities: isHealer ? [ability("Flash Heal", healingDone)] : [],
    damageTakenAbilities: [ability("Inferno", 20_000)],
    buffs: [],
  };
}

function pull(fightId: number, name: string, kill: boolean): FightDetail {
  const players = raiders.map((_, place) => player(place));
  const [raidDps, raidHps] = [2400, 1300];
  const event = { sourceName: name, abilityName: "Inferno", spellId: 1, crit: false, crushing: false };
  const frames = Array.from({ length: seconds / 2 }, (_, at) => ({
    offsetMs: at * 2000,
    samples: [...raiders, [name, "", "", "boss"] as const].map(([actorName, className, , role], place) => ({
      actorName,
      className,
      role,
      isBoss: role === "boss",
      hpPct: 100 - at,
      x: role === "boss" ? 0 : 20 * Math.cos(place + at / 20),
      y: role === "boss" ? 0 : 20 * Math.sin(place + at / 20),
    })),
  }));
  return {
    summary: {
      fightId,
      encounterId: fightId,
      name,
      isBoss: true,
      kill,
      startOffsetMs: 0,
      durationMs: seconds * 1000,
      raidSize: players.length,
      raidDps,
      raidHps,
      totalDamage: raidDps * seconds,
      totalHealing: 1,
      deathsCount: 1,
      rawStartLine: 1,
      rawEndLine: 900,
    },
    bucketSec: 2,
    timelineDps: frames.map((_, at) => raidDps * (1 + Math.sin(at / 3) / 3)),
    timelineHps: frames.map((_, at) => raidHps * (1 + Math.cos(at / 4) / 3)),
    players,
    deaths: [
      {
        playerName: "Zarek",
        playerClass: "Warlock",
        offsetMs: 61_000,
        killingSource: name,
        killingAbility: "Inferno",
        killingAmount: 2400,
        events: [{ ...event, offsetMs: 60_900, kind: "dmg", amount: 2400, overkill: 120 }],
      },
    ],
    mechanics: [],
    needsFullKit: true,
    coachTips: [
      {
        severity: "high",
        category: "Survival",
        targetPlayer: "Zarek",
        marketQuery: "Major Healing Potion",
        title: "Zarek died to Inferno without a potion",
        detail: "A potion in time would have helped.",
      },
    ],
    replayBounds: { uiMapId: 1453, minX: -20, maxX: 20, minY: -20, maxY: 20, zoneName: "Molten Core" },
    replayFrames: frames,
  };
}

/** Gives the stand-in for the core a combat log with three pulls. */
export function furnishLogs(core: FakeCore): void {
  const fights = [pull(1, "Emberlord Vask", true), pull(2, "Gravemaw", false), pull(3, "Gravemaw", true)];
  const overview = {
    code: "LOCAL",
    title: "Molten Core (2 Boss Kills)",
    zoneName: "Molten Core",
    flavor: "retail",
    realm: "Tarnhold",
    authorName: "Local Preview",
    authorUserId: null,
    startedAt: 1,
    durationMs: 900_000,
    bossKills: 2,
    wipes: 1,
    hasRawLog: true,
    rawGzBytes: 5 << 20,
    createdAt: 1,
    participants: raiders.map(([name, className, specName, role]) => ({
      name,
      className,
      specName,
      role,
      totalDamage: 1,
      totalHealing: 1,
      deaths: 0,
    })),
    fights: fights.map(({ summary }) => summary),
  };
  const sourcePath = "/games/Logs/WoWCombatLog.txt";
  const preview: CombatLogPreview = { sourcePath, overview, fights };
  const file = {
    path: sourcePath,
    fileName: "WoWCombatLog.txt",
    sizeBytes: 5 << 20,
    modifiedUnix: 1_798_000_000,
  };
  const archive = { ...file, path: "/a.gz", fileName: "WoWCombatLog-1798000000-TWab12cd.txt.gz" };
  Object.assign(core.answers, {
    inspect_local_combat_logs: () => ({
      logsDir: "/games/Logs",
      archiveDir: "/games/Logs/TallowickArchive",
      advancedLoggingEnabled: false,
      files: [file],
      archives: [{ ...archive, reportCode: "TWab12cd" }],
    }),
    preview_local_combat_log: () => preview,
    read_local_fight: ({ fightId }: { fightId: number }) =>
      fights.find(({ summary }) => summary.fightId === fightId),
    query_local_combat_log_events: () => ({
      hasRawLog: true,
      totalMatched: 0,
      offset: 0,
      limit: 150,
      events: [],
    }),
    logs_fetch_json: () => ({ reports: [] }),
  });
}
