// Reports of Warcraft Logs: a raid night with kills, wipes and typical mistakes, and the logs of the best players for
// comparison.

import { chooseKind, defaultPartition, hasRankings, zoneOf, zones } from "./log_zones.mjs";

const moltenCore = zones.find(({ id }) => id === 2000);

const spells = {
  Warlock: [
    { guid: 11661, name: "Shadow Bolt", share: 0.44, cpm: 9 },
    { guid: 25311, name: "Corruption", share: 0.26, cpm: 2.8, ticks: 6, cleaves: true },
    { guid: 11713, name: "Bane of Agony", share: 0.14, cpm: 2, ticks: 10, cleaves: true },
    { guid: 11675, name: "Drain Soul", share: 0.16, cpm: 5, ticks: 4 },
  ],
  Mage: [
    { guid: 25304, name: "Frostbolt", share: 0.67, cpm: 22 },
    { guid: 12654, name: "Ignite", share: 0.23, cpm: 0 },
    { guid: 10161, name: "Cone of Cold", share: 0.1, cpm: 1.5, cleaves: true },
    { guid: 475, name: "Remove Lesser Curse", share: 0, cpm: 2, helps: true },
  ],
  Warrior: [
    { guid: 23894, name: "Bloodthirst", share: 0.55, cpm: 9 },
    { guid: 1680, name: "Whirlwind", share: 0.3, cpm: 5, cleaves: true },
    { guid: 1, name: "Melee", share: 0.15, cpm: 0 },
  ],
  Paladin: [
    { guid: 20920, name: "Seal of Command", share: 0.7, cpm: 6 },
    { guid: 24239, name: "Hammer of Wrath", share: 0.3, cpm: 2 },
  ],
  Priest: [
    { guid: 10917, name: "Flash Heal", share: 0.6, cpm: 14, helps: true },
    { guid: 25315, name: "Renew", share: 0.4, cpm: 5, ticks: 5, helps: true },
  ],
};
const abilityNames = {
  ...Object.fromEntries(
    Object.values(spells)
      .flat()
      .map(({ guid, name }) => [guid, name]),
  ),
  17941: "Shadow Trance",
  18288: "Amplify Curse",
  19698: "Inferno",
  1291101: "Weakness Analyzer",
};

export const isHealer = ({ className }) => className === "Priest";
const isTank = ({ spec }) => spec === "Protection";

/** Nine bosses of an hour each. The last one has the most misses. */
export const longNight = {
  fights: Array.from({ length: 9 }, (_, at) => ({
    id: at + 1,
    boss: 1,
    seconds: 3600,
    left: at < 8 ? 50 : 0,
  })),
  slips: { 1: { misses: 38 }, 9: { misses: 22 } },
};

const supremePower = { ability: 17628, name: "Supreme Power" };
const forFighters = [
  { ability: 17538, name: "Elixir of the Mongoose" },
  { ability: 11405, name: "Elixir of the Giants" },
];
/** What the best players of each class drink. */
const drinks = {
  Warlock: [supremePower, { ability: 11474, name: "Shadow Power" }],
  Mage: [supremePower, { ability: 17539, name: "Greater Arcane Elixir" }],
  Warrior: forFighters,
  Paladin: forFighters,
  Priest: [
    { ability: 17627, name: "Distilled Wisdom" },
    { ability: 24363, name: "Mana Regeneration" },
  ],
};
const food = { ability: 19710, name: "Well Fed" };
const curse = { ability: 18288, name: "Amplify Curse" };

/** What a raider does well and badly. `slip` has the mistakes in single pulls, by the number of the fight. */
const raiders = [
  {
    name: "Zarek",
    surname: "Duskwood",
    className: "Warlock",
    spec: "Affliction",
    parse: 61,
    dps: 640,
    active: 0.91,
    auras: [food, curse],
    ticks: 0.8,
    slip: {
      1: { dies: 61 },
      2: { misses: 5, trances: 12, analyzer: 7.2 },
      4: { misses: 3, charmed: 5 },
      6: { misses: 4, dies: 196 },
    },
  },
  {
    name: "Maerwyn",
    surname: "Vale",
    className: "Mage",
    spec: "Frost",
    parse: 72.4,
    dps: 820,
    active: 0.93,
    auras: [food],
    slip: { 1: { dies: 70 }, 2: { misses: 4 }, 4: { charmed: 4 } },
  },
  {
    name: "Torgrimm",
    surname: "Ashmere",
    className: "Warrior",
    spec: "Fury",
    parse: 78.2,
    dps: 760,
    active: 0.96,
    auras: [food],
    slip: { 4: { misses: 2 } },
  },
  {
    name: "Liora",
    surname: "Dawnmore",
    className: "Priest",
    spec: "Holy",
    parse: 88,
    dps: 610,
    active: 0.82,
    auras: [food],
    slip: {},
  },
];

const championName = (boss, place) =>
  ["Vesper", "Nyra", "Oskar", "Isaura", "Thalric"][(Number(boss) + place) % 5];

/** A top player, who uses every consumable, has every enchant and does damage to every target. */
const champion = (name, className, spec) => ({
  name,
  className,
  spec,
  dps: 1200,
  active: 0.99,
  oil: true,
  enchanted: true,
  cleave: 0.46,
  ticks: 1,
  auras: [...drinks[className], food],
  slip: {},
});

/**
 * The boss by its place in the raid, the length in seconds, and how much of the boss was left. Classic raids also have
 * an entry for the whole night.
 */
const night = [
  { id: 1, boss: 1, seconds: 96, left: 12.4 },
  { id: 2, boss: 1, seconds: 215, left: 0 },
  { id: 3, boss: 2, seconds: 6, left: 99 },
  { id: 4, boss: 2, seconds: 142, left: 0 },
  { id: 5, boss: 3, seconds: 184, left: 34.1 },
  { id: 6, boss: 3, seconds: 251, left: 0 },
  { id: 7, boss: 0, seconds: 40, left: 0 },
  { id: 8, isWholeRaid: true, left: 0 },
];

/** A night in which every boss of a raid dies, each after a wipe. */
export const fullNight = ({ encounters }) =>
  encounters.flatMap((_, at) => [
    { id: 2 * at + 1, boss: at + 1, seconds: 120, left: 22.5 },
    { id: 2 * at + 2, boss: at + 1, seconds: 300, left: 0 },
  ]);

const table = (entries) => ({ data: { entries, totalTime: 1000 } });

export class RaidReport {
  constructor({
    code,
    title,
    startTime,
    players = raiders,
    fights = night,
    surnames = false,
    realm = "Sylvanas",
    isRanked = true,
    partition = 1,
    isGearTold = true,
    brokenFight,
    zone = moltenCore,
    difficulty = 3,
    size = 40,
    power = 1,
    slips,
    firstCharacter = surnames ? 8001 : 7001,
  }) {
    this.code = code;
    this.title = title;
    this.startTime = startTime;
    this.zone = zone;
    this.kind = { difficulty, size, partition };
    this.isRanked = isRanked;
    this.isGearTold = isGearTold;
    this.brokenFight = brokenFight;
    this.players = players.map((player, at) => ({
      realm,
      ...player,
      slip: slips ?? player.slip,
      dps: player.dps * power,
      id: at + 1,
      characterId: firstCharacter + at,
      name: surnames ? `${player.name} ${player.surname}` : player.name,
    }));
    let clock = 0;
    this.pulls = fights.map((fight) => {
      if (fight.isWholeRaid)
        return { difficulty, size, ...fight, seconds: clock / 1000 - 60, startTime: 60_000, endTime: clock };
      clock += 60_000;
      const startTime = clock;
      clock += fight.seconds * 1000;
      const encounter = zone.encounters[fight.boss - 1];
      return { difficulty, size, ...fight, encounter, startTime, endTime: clock };
    });
    this.endTime = startTime + clock;
    this.masterData = {
      actors: ({ type }) =>
        type === "Player"
          ? this.players.map(({ id, name, className, realm }) => ({
              id,
              gameID: 0,
              name,
              subType: className,
              server: realm.replace(/[ -]/g, ""),
            }))
          : [{ id: 90, gameID: 12118, name: zone.encounters[0].name, subType: "Boss", server: null }],
      abilities: Object.entries(abilityNames).map(([id, name]) => ({ gameID: Number(id), name, type: "32" })),
    };
  }

  fights = ({ fightIDs }) =>
    this.pulls
      .filter(({ id }) => !fightIDs || fightIDs.includes(id))
      .map(({ id, encounter, left, startTime, endTime, difficulty, size, isWholeRaid = false }) => ({
        id,
        encounterID: isWholeRaid ? 99031 : (encounter?.id ?? 0),
        name: encounter?.name ?? (isWholeRaid ? this.zone.name : "Core Hound"),
        difficulty: encounter ? difficulty : null,
        size: encounter ? size : null,
        completeRaid: isWholeRaid,
        kill: encounter ? left === 0 : null,
        startTime,
        endTime,
        bossPercentage: encounter ? left || 0.01 : null,
        fightPercentage: encounter ? left || 0.01 : null,
        friendlyPlayers: this.players.map((player) => player.id),
      }));

  /** Everybody is ranked by the same metric, also healers by their damage. */
  rankings = ({ playerMetric = "dps" }) => {
    const kills = this.isRanked ? this.pulls.filter(({ encounter, left }) => encounter && left === 0) : [];
    const characters = (isWanted) =>
      this.players.filter(isWanted).map((player) => {
        const { characterId, name, className, spec, parse, dps, realm } = player;
        const isOwnMetric = isHealer(player) === (playerMetric === "hps");
        return {
          id: characterId,
          name,
          server: { id: 5821, name: realm, region: "EU" },
          class: className,
          spec,
          amount: isOwnMetric ? dps : 21.5,
          rankPercent: isOwnMetric ? parse : 7,
          totalParses: isOwnMetric ? 1234 : 310,
        };
      });
    return {
      data: kills.map(({ id, encounter, difficulty, size }) => ({
        fightID: id,
        partition: this.kind.partition,
        difficulty,
        size,
        encounter,
        roles: {
          tanks: { name: "Tanks", characters: characters(isTank) },
          healers: { name: "Healers", characters: characters(isHealer) },
          dps: { name: "DPS", characters: characters((player) => !isTank(player) && !isHealer(player)) },
        },
      })),
    };
  };

  /**
   * One page of events, which never goes beyond the end of a fight. Each page has the start time of the next one. Whoever
   * asks for that one without its end gets nothing.
   */
  events = ({ fightIDs, dataType, sourceID, targetID, startTime = 0, endTime, limit = 300 }) => {
    if (limit < 100 || limit > 10_000) throw new Error("The limit must be between 100 and 10000.");
    if (startTime > 0 && endTime === undefined) return { data: [], nextPageTimestamp: null };
    const players = this.players.filter(({ id }) => [undefined, id].includes(sourceID ?? targetID));
    const fights = this.pulls.filter(({ id, isWholeRaid }) => fightIDs.includes(id) && !isWholeRaid);
    if (dataType === "CombatantInfo" && !this.isGearTold) return { data: [], nextPageTimestamp: null };
    const data = fights.flatMap((fight) => players.flatMap((player) => events[dataType](player, fight)));
    data.sort((one, other) => one.timestamp - other.timestamp);
    const rest = data.filter(({ timestamp }) => timestamp >= startTime && timestamp <= (endTime ?? Infinity));
    const ofOtherFights = rest.findIndex(({ fight }) => fight !== rest[0].fight);
    const length = Math.min(limit, ofOtherFights < 0 ? rest.length : ofOtherFights);
    return { data: rest.slice(0, length), nextPageTimestamp: rest[length]?.timestamp ?? null };
  };

  table = ({ fightIDs, dataType, sourceID }) => {
    if (fightIDs[0] === this.brokenFight) throw new Error("Internal server error");
    const fight = this.pulls.find(({ id }) => id === fightIDs[0]);
    const player = this.players.find(({ id }) => id === sourceID);
    if (player && dataType === "Buffs" && !this.isGearTold) return { data: { auras: [] } };
    if (player) return tables[dataType](player, fight);
    const heals = dataType === "Healing";
    const those = this.players.filter((player) => isHealer(player) === heals);
    return table(
      those.map(({ id, name, className, dps, active }) => ({
        name,
        id,
        guid: 9000 + id,
        type: className,
        total: Math.round(dps * fight.seconds),
        activeTime: Math.round(active * fight.seconds * 1000),
      })),
    );
  };
}

const castsOf = ({ className }, { seconds }) =>
  spells[className].map((spell) => ({ ...spell, casts: Math.round((spell.cpm * seconds) / 60) }));

const output = (player, fight) =>
  table(
    castsOf(player, fight)
      .filter(({ share }) => share > 0)
      .map(({ guid, name, share, casts, ticks = 0, cleaves }) => {
        const total = Math.round(player.dps * fight.seconds * share);
        const aside = Math.round(total * (cleaves ? (player.cleave ?? 0.05) * 2 : (player.cleave ?? 0)));
        const hits = ticks
          ? { hitCount: 0, tickCount: Math.round(casts * ticks * (player.ticks ?? 1)) }
          : { hitCount: casts || Math.round(fight.seconds / 4), tickCount: 0 };
        return {
          name,
          guid,
          type: 32,
          total,
          uses: casts,
          ...hits,
          critHitCount: Math.round(hits.hitCount * 0.22),
          critTickCount: 0,
          targets: [
            {
              name: isHealer(player) ? "Torgrimm" : fight.encounter.name,
              total: total - aside,
              type: "Boss",
            },
            ...(aside ? [{ name: "Ember Spawn", total: aside, type: "NPC" }] : []),
          ],
        };
      }),
  );

const tables = {
  DamageDone: (player, fight) => (isHealer(player) ? table([]) : output(player, fight)),
  Healing: (player, fight) => (isHealer(player) ? output(player, fight) : table([])),
  Casts: (player, fight) =>
    table(
      castsOf(player, fight)
        .filter(({ casts }) => casts > 0)
        .map(({ guid, name, casts }) => ({ name, guid, type: 32, total: casts })),
    ),
  Buffs: ({ auras }, { seconds, startTime }) => ({
    data: {
      auras: auras.map(({ ability, name }) => ({
        name,
        guid: ability,
        type: 1,
        totalUptime: seconds * 980,
        totalUses: 1,
        bands: [{ startTime, endTime: startTime + seconds * 980 }],
      })),
      totalTime: seconds * 1000,
    },
  }),
};

const events = {
  CombatantInfo: ({ id, auras, oil, enchanted }, { id: fight, startTime }) => ({
    timestamp: startTime,
    type: "combatantinfo",
    fight,
    sourceID: id,
    gear: Array.from({ length: 18 }, (_, slot) => ({
      id: 16900 + slot,
      quality: 4,
      itemLevel: 76,
      ...(enchanted || slot === 4 ? { permanentEnchant: 2500 + slot } : {}),
      ...(oil && slot === 15 ? { temporaryEnchant: 2628 } : {}),
    })),
    auras: auras.map((aura) => ({ source: id, stacks: 1, icon: "spell.jpg", ...aura })),
  }),
  /** At the end of a wipe, everybody dies. */
  Deaths: ({ id, slip }, { id: fight, startTime, seconds, encounter, left }) => {
    const time = slip[fight]?.dies ?? (encounter && left > 0 ? seconds - 2 : undefined);
    if (time === undefined) return [];
    return [
      {
        timestamp: startTime + time * 1000,
        type: "death",
        fight,
        sourceID: -1,
        targetID: id,
        abilityGameID: 0,
        killerID: 90,
        killingAbilityGameID: 19698,
      },
    ];
  },
  Casts: (player, fight) =>
    castsOf(player, fight).flatMap(({ guid, casts, helps }, at) =>
      Array.from({ length: casts }, (_, cast) => ({
        timestamp: fight.startTime + Math.round(((cast + at / 5) * fight.seconds * 1000) / casts),
        type: "cast",
        fight: fight.id,
        sourceID: player.id,
        targetID:
          helps || (at === 0 && cast < (player.slip[fight.id]?.charmed ?? 0)) ? (player.id % 4) + 1 : 90,
        abilityGameID: guid,
      })).filter(
        ({ timestamp }) => timestamp <= fight.startTime + (player.slip[fight.id]?.dies ?? Infinity) * 1000,
      ),
    ),
  DamageDone: (player, fight) => {
    if (isHealer(player)) return [];
    const hits = castsOf(player, fight)[0];
    return Array.from({ length: hits.casts }, (_, hit) => ({
      timestamp: fight.startTime + Math.round((hit * fight.seconds * 1000) / hits.casts),
      type: "damage",
      fight: fight.id,
      sourceID: player.id,
      targetID: 90,
      abilityGameID: hits.guid,
      hitType: hit < (player.slip[fight.id]?.misses ?? 0) ? 0 : 1,
      amount: 900,
    }));
  },
  Buffs: ({ id, slip }, { id: fight, startTime }) => {
    const { trances = 0, analyzer } = slip[fight] ?? {};
    const buff = (seconds, type, ability) => ({
      timestamp: startTime + seconds * 1000,
      type,
      fight,
      sourceID: id,
      targetID: id,
      abilityGameID: ability,
    });
    return [
      ...Array.from({ length: trances }, (_, at) =>
        buff(10 + at * 9, at % 4 === 3 ? "refreshbuff" : "applybuff", 17941),
      ),
      ...(analyzer ? [buff(20, "applybuff", 1291101), buff(20 + analyzer, "removebuff", 1291101)] : []),
    ];
  },
};

/** For each difficulty: the damage per second of the first place, and how much less each further place does. */
const levels = { 1: [400_000, 500], 3: [1240, 0.9], 4: [900_000, 700], 5: [1_880_400, 1400] };

/**
 * The rankings of a boss, the best first. Healers are hardly ever ranked by damage. In each later phase, everybody does
 * as much more as in the first one. Each log is named after boss, class and place. The first one may be private. The owner
 * of the second one hides his name, also in the report.
 */
export function rankingsOf(boss, { className, specName, metric, page, difficulty, size, partition }) {
  const zone = zoneOf(boss);
  if (!hasRankings(zone)) return { error: "Invalid raid zone specified." };
  const kind = chooseKind(zone, difficulty, size);
  if (!kind) return { error: "Invalid difficulty setting or size specified." };
  const [best, step] = (
    isHealer({ className }) === (metric === "hps") ? levels[kind.difficulty] : [38, 0.03]
  ).map((amount) => amount * (partition ?? defaultPartition(zone)));
  const first = (page - 1) * 100;
  return {
    page,
    hasMorePages: page < 10,
    count: 100,
    rankings: Array.from({ length: 100 }, (_, at) => {
      const hidden = first + at === 1;
      return {
        name: hidden ? "Anonymous" : championName(boss, first + at + 1),
        class: className,
        spec: specName,
        amount: best - (first + at) * step,
        duration: (first + at === 0 ? 62 : 158) * 1000,
        hidden,
        report: {
          code: `${hidden ? "a:" : ""}${`Top${className}${boss}`.padEnd(16, "x")}`,
          startTime: 1_780_000_000_000,
          fightID: first + at + 1,
        },
        server: { id: 5821, name: "Sylvanas", region: "EU" },
      };
    }),
  };
}

/** The log that belongs to a place in the ranking. */
export function topReport(code) {
  const [, anonymous, className, boss] = /^(a:)?Top([A-Z][a-z]+)(\d+)x*$/.exec(code) ?? [];
  if (!className) return;
  const specs = {
    Warlock: "Affliction",
    Mage: "Frost",
    Warrior: "Fury",
    Priest: "Holy",
    Paladin: "Retribution",
  };
  const players = Array.from({ length: 3 }, (_, at) =>
    champion(anonymous ? `Player (${at + 1})` : championName(boss, at + 1), className, specs[className]),
  );
  const zone = zoneOf(Number(boss));
  const place = zone.encounters.findIndex(({ id }) => id === Number(boss)) + 1;
  const fights = [1, 2, 3].map((id) => ({ id, boss: place, seconds: id === 1 ? 62 : 158, left: 0 }));
  return new RaidReport({ code, title: "Speed run", startTime: 1_780_000_000_000, players, fights, zone });
}
