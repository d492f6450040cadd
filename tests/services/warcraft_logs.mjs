// Warcraft Logs. It signs in every API client, except for one with a wrong secret, and answers GraphQL queries. Each
// version of the game has a site with servers and expansions of its own.

import { randomUUID } from "node:crypto";

import { answerGraphQl } from "./graphql.mjs";
import { chooseKind, defaultPartition, expansionsOf, hasRankings, zoneOf, zones } from "./log_zones.mjs";
import { fullNight, isHealer, longNight, RaidReport, rankingsOf, topReport } from "./raid_reports.mjs";
import { Reply } from "./reply.mjs";

const json = { "Content-Type": "application/json" };
const accounts = new Map(); // by the id of the API client
const tokens = new Map(); // to the account and the site that gave the token

/**
 * The hourly limits of API clients. Everything costs points, and what has to be looked up in the rankings costs database
 * points, too. For clients made before 29 September 2026, the site counts them, but never refuses anything.
 */
const limits = {
  new: { perHour: 1000, database: 250 },
  older: { perHour: 3600, database: 250, isLenient: true },
  /** As before this beta. The fields for database points do not exist. */
  former: { perHour: 3600, isLenient: true },
};
const prices = { table: 1, events: 1, fights: 1, masterData: 1 };
const databasePrices = {
  zoneRankings: 5,
  rankings: 5,
  recentReports: 4,
  characterRankings: 2,
  rankingsOfLongNight: 700,
};

class Account {
  spent = 0;
  spentOfDatabase = 0;
  rankedNights = new Set();

  constructor(id) {
    this.limits = limits[id.split("-")[0]] ?? limits.new;
    if (this.limits === limits.older) this.spent = 1200.5;
    if (id.includes("spendthrift")) this.spent = this.limits.perHour - 20;
    if (id.includes("gambler")) this.spentOfDatabase = this.limits.database;
  }

  charge(field) {
    const ofDatabase = databasePrices[field] ?? 0;
    const { database, isLenient } = this.limits;
    if (ofDatabase > 0 && !isLenient && this.spentOfDatabase >= database)
      throw new Error("no database points remaining");
    this.spentOfDatabase += ofDatabase;
    this.spent += ofDatabase + (prices[field] ?? 0);
  }

  get rateLimitData() {
    return {
      limitPerHour: this.limits.perHour,
      pointsSpentThisHour: this.spent,
      pointsResetIn: 1900,
      ...(this.limits.database && {
        databaseLimitPerHour: this.limits.database,
        databasePointsSpentThisHour: this.spentOfDatabase,
      }),
    };
  }
}

/**
 * How the service counts the complexity of a query is not known. A field of events for each of 39 pulls was accepted.
 */
const mostComplex = 50_000;
const complexityOf = (query) => 1000 * (query.match(/\b(table|events)\(/g)?.length ?? 0);

const lastNight = new Date().setHours(20, 0, 0, 0) - 86_400_000;

/** The servers of each site, with their names in addresses. WoW Forever has rulesets in their place. */
const classicServers = { Sylvanas: "sylvanas", "Azjol-Nerub": "azjolnerub", "Рок-Делар": "рокделар" };
const servers = {
  www: {
    Sylvanas: "sylvanas",
    "Azjol-Nerub": "azjolnerub",
    Гордунни: "gordunni",
    "Festung der Stürme": "festung-der-stürme",
  },
  classic: classicServers,
  fresh: classicServers,
  vanilla: classicServers,
  forever: { PvP: "pvp", Normal: "normal", Roleplay: "roleplay", "Roleplay PvP": "roleplay-pvp" },
};

/** A healer, a tank and two damage dealers on each server, of whom one could heal. */
const roles = [
  { className: "Priest", spec: "Holy", parse: 71, dps: 610, names: ["Elodwen", "Sorrel", "Ива", "Tamsin"] },
  {
    className: "Warrior",
    spec: "Protection",
    parse: "-",
    dps: 260,
    names: ["Brannoc", "Hestia", "Борис", "Oswin"],
  },
  { className: "Mage", spec: "Frost", parse: 64, dps: 790, names: ["Isolde", "Quill", "Жанна", "Corin"] },
  {
    className: "Paladin",
    spec: "Retribution",
    parse: 58,
    dps: 700,
    names: ["Aldric", "Maeve", "Глеб", "Wynn"],
  },
];
const guildOf = (site) =>
  Object.keys(servers[site]).flatMap((realm, at) =>
    roles.map(({ names, ...role }) => ({
      ...role,
      name: names[at],
      surname: at === 2 ? "Буря" : "Birchwell",
      realm,
      active: 0.95,
      auras: [],
      slip: {},
      isGentle: at === 1,
    })),
  );

/** One night of a guild on each site, in raids that the service does not choose by itself. */
const guildNights = [
  { code: "GuildNightRetail", site: "www", zone: 53, difficulty: 4, size: 23 },
  { code: "GuildNightMists1", site: "classic", zone: 1046, difficulty: 3, size: 25, partition: 3 },
  { code: "GuildNightAnniv1", site: "fresh", zone: 1048, difficulty: 3, size: 25, partition: 3 },
  { code: "GuildNightHardco", site: "vanilla", zone: 2006, difficulty: 3, size: 40, partition: 7 },
  { code: "GuildNightForevr", site: "forever", zone: 3003, difficulty: 3, size: 20, surnames: true },
].map((night, at) => ({
  ...night,
  title: "Guild night",
  players: guildOf(night.site),
  fights: fullNight(zones.find(({ id }) => id === night.zone)),
  firstCharacter: 20_000 + at * 100,
}));

/** The number of a report finds it on every site. */
const reports = Object.fromEntries(
  [
    { code: "EmberVaultNight1", title: "Emberwatch, Thursday" },
    {
      code: "ForeverVault0001",
      title: "Emberwatch, Thursday",
      site: "forever",
      zone: 3003,
      size: 20,
      realm: "Normal",
      surnames: true,
    },
    {
      code: "MistsVaultNight1",
      title: "Emberwatch, Friday",
      site: "classic",
      zone: 1054,
      size: 25,
      firstCharacter: 7000,
    },
    {
      code: "OnlyWipesTonight",
      title: "Progress",
      isRanked: false,
      fights: [{ id: 1, boss: 3, seconds: 190, left: 41 }],
    },
    {
      code: "ForeverDungeon01",
      title: "Evening dungeon",
      site: "forever",
      zone: 3000,
      realm: "Normal",
      surnames: true,
      isRanked: false,
      difficulty: 10,
      size: 5,
      fights: [{ id: 1, boss: 1, seconds: 1500, left: 0 }],
    },
    /** The site needs more than a minute to rank this night for the first time. */
    { code: "EndlessEraNight1", title: "All seven raids", isLong: true },
    { code: "TrashOnlyReport1", title: "Farming", fights: [{ id: 1, boss: 0, seconds: 50, left: 0 }] },
    { code: "NothingTold00001", title: "Without gear and auras", isGearTold: false },
    { code: "BrokenLastFight1", title: "The service cannot read a fight", brokenFight: 6 },
    { code: "LongestRaidNight", title: "Progress", fights: longNight.fights, slips: longNight.slips },
    {
      code: "HeroicSpireNight",
      title: "Heroic",
      site: "www",
      zone: 53,
      difficulty: 4,
      size: 23,
      power: 1300,
      fights: [
        { id: 1, boss: 1, seconds: 240, left: 0 },
        { id: 2, boss: 1, difficulty: 5, size: 20, seconds: 190, left: 61.2 },
      ],
    },
    ...guildNights,
  ].map(({ site = "vanilla", zone = 2000, isLong = false, ...report }) => {
    const raid = zones.find((listed) => listed.site === site && listed.id === zone);
    return [
      report.code,
      Object.assign(new RaidReport({ startTime: lastNight, zone: raid, ...report }), { site, isLong }),
    ];
  }),
);

/** The best warlocks' log at the last boss is private. */
const isPrivate = (code) => code === "SecretRaidNight1" || code.startsWith("TopWarlock50665");

function findReport({ code }) {
  if (isPrivate(code)) throw new Error("You do not have permission to view this report.");
  return reports[code] ?? topReport(code) ?? null;
}

const classIds = { Warlock: 10, Mage: 4, Warrior: 11, Paladin: 6, Priest: 7 };

/**
 * A character's kills. Whoever raids in one difficulty has killed the bosses of the easier ones, too. Healers are hardly
 * ranked by damage, so they have no All-Stars there, and the gentle ones have no kills. The service names the
 * specialization of the best kill, which may not be the usual one.
 */
function rankingsOfCharacter({ zone: ownZone, kind: own, pulls }, player, question) {
  const { zoneID, metric, difficulty, size, partition } = question;
  const zone = zones.find(({ id }) => id === zoneID);
  if (!zone || !hasRankings(zone)) return { error: "Unsupported zone specified." };
  const kind = chooseKind(zone, difficulty, size);
  if (!kind) return { error: "Invalid difficulty/size specified." };

  const { parse, dps, className, hidden } = player;
  const isOwnMetric = isHealer(player) === (metric === "hps");
  const chosen = partition ?? defaultPartition(zone);
  const wasThere =
    zoneID === ownZone.id &&
    kind.difficulty <= own.difficulty &&
    kind.difficulty >= 3 &&
    (isOwnMetric || !player.isGentle) &&
    [undefined, own.size].includes(kind.size) &&
    [-1, own.partition].includes(chosen);
  const percent = isOwnMetric ? parse : 62.9;
  const allStars = { rank: 1834, rankPercent: 71.4, total: className === "Mage" ? 100_000 : 6120 };
  return {
    zone: zoneID,
    ...kind,
    metric,
    partition: chosen,
    bestPerformanceAverage: wasThere ? percent : null,
    medianPerformanceAverage: wasThere ? percent : null,
    allStars: wasThere && isOwnMetric ? [{ partition: own.partition, spec: player.spec, ...allStars }] : [],
    rankings: (hidden ? [] : zone.encounters).map((encounter, at) => {
      const hasDied = pulls.some((pull) => pull.encounter === encounter && pull.left === 0);
      const totalKills = wasThere && hasDied ? Math.max(1, 3 - at) : 0;
      if (totalKills === 0)
        return { encounter, rankPercent: null, medianPercent: null, totalKills, spec: null, bestAmount: 0 };
      const spec = (!isOwnMetric && at < 2 && player.strikesAs) || player.spec;
      return {
        encounter,
        rankPercent: at === 2 ? 99.6 : percent,
        medianPercent: at === 2 ? "-" : percent,
        bestAmount: isOwnMetric ? dps + at * 20 : 0.43,
        totalKills,
        fastestKill: 142_000 + at * 30_000,
        spec,
        bestSpec: spec,
        allStars: isOwnMetric ? allStars : null,
      };
    }),
  };
}

const characterOf = (report, player) => ({
  id: player.characterId,
  name: player.name,
  classID: classIds[player.className],
  level: 60,
  hidden: player.hidden ?? false,
  server: {
    name: player.realm,
    slug: servers[report.site][player.realm],
    region: { slug: "eu", compactName: "EU" },
  },
  recentReports: () => ({ data: [report] }),
  zoneRankings: (question) => rankingsOfCharacter(report, player, question),
});

const mage = { className: "Mage", spec: "Frost", parse: 50, dps: 500 };
const loners = [
  /** A character whose rankings are all hidden can still be found. */
  { ...mage, characterId: 7099, name: "Vesna", realm: "Sylvanas", hidden: true, code: "EmberVaultNight1" },
  /** A healer who once did damage, at the first two bosses, and was better at it than at healing. */
  {
    className: "Priest",
    spec: "Holy",
    strikesAs: "Shadow",
    parse: 40,
    dps: 480,
    characterId: 7098,
    name: "Ansgar",
    realm: "Sylvanas",
    code: "EmberVaultNight1",
  },
  /** Another player's character with the same name, on a server with another ruleset. */
  { ...mage, characterId: 8099, name: "Zarek Duskwood", realm: "Roleplay PvP", code: "ForeverVault0001" },
];
const characters = Object.values(reports)
  .filter(({ isRanked }) => isRanked)
  .flatMap((report) => [
    ...report.players.map((player) => [report, player]),
    ...loners.filter(({ code }) => code === report.code).map((player) => [report, player]),
  ]);

/**
 * Each site looks for names on its own servers. It is not certain that an unknown server is no error, so one site has an
 * error for it. Numbers are found on every site. If two sites have the same number, the site's own character is taken.
 */
const findCharacter =
  (site) =>
  ({ id, name, serverSlug, serverRegion }) => {
    const isServer = id !== undefined || Object.values(servers[site]).includes(serverSlug);
    if (!isServer && site === "www") throw new Error("No server exists for this slug and region.");
    const isOwn = ([report]) => report.site === site;
    const isMeant = ([report, player]) =>
      id === undefined
        ? isOwn([report]) &&
          player.name.toLowerCase() === name.toLowerCase() &&
          servers[site][player.realm] === serverSlug &&
          serverRegion.toLowerCase() === "eu"
        : player.characterId === id;
    const found = characters.filter(isMeant);
    const chosen = found.find(isOwn) ?? found[0];
    return chosen ? characterOf(...chosen) : null;
  };

const worldOf = (site, account) => ({
  rateLimitData: () => account.rateLimitData,
  reportData: { report: findReport },
  characterData: { character: findCharacter(site) },
  worldData: {
    expansions: expansionsOf(site),
    expansion: ({ id }) => expansionsOf(site).find((expansion) => expansion.id === id) ?? null,
    encounter: ({ id }) => ({
      zone: zoneOf(id),
      characterRankings: (wanted) => rankingsOf(id, wanted),
    }),
  },
});

const siteOf = ({ host }) => host.split(".")[0];

/** Whether a site accepts another site's token. For WoW Forever's site, that is not known. */
const accepts = (site, other) =>
  site === other || (other === "www" && site !== "forever") || (other === "forever" && site === "classic");

export default {
  "POST /oauth/token": ({ headers, body }) => {
    const [id, secret] = Buffer.from(headers.authorization.replace("Basic ", ""), "base64")
      .toString()
      .split(":");
    if (body.toString() !== "grant_type=client_credentials" || secret.includes("wrong"))
      return new Reply(
        401,
        { error: "invalid_client", error_description: "Client authentication failed" },
        json,
      );
    const token = randomUUID();
    if (!accounts.has(id)) accounts.set(id, new Account(id));
    tokens.set(token, { account: accounts.get(id), site: siteOf(headers) });
    return { token_type: "Bearer", expires_in: 31_104_000, access_token: token };
  },

  "POST /api/v2/client": ({ headers, body }) => {
    const site = siteOf(headers);
    if (!(site in servers)) return;
    const token = tokens.get(headers.authorization?.replace("Bearer ", ""));
    if (!token || !accepts(site, token.site)) return new Reply(401, { error: "Unauthenticated." }, json);
    const { account } = token;
    if (account.spent >= account.limits.perHour) return new Reply(429, { error: "Too Many Requests" }, json);
    const question = JSON.parse(body);
    const complexity = complexityOf(question.query);
    if (complexity > mostComplex)
      return {
        errors: [{ message: `Max query complexity should be ${mostComplex} but got ${complexity}.` }],
      };
    const { code } = question.variables;
    if (reports[code]?.isLong && /\brankings\b/.test(question.query) && !account.rankedNights.has(code)) {
      account.rankedNights.add(code);
      account.charge("rankingsOfLongNight");
      return new Reply(504, "<html><h1>504 Gateway Time-out</h1></html>", { "Content-Type": "text/html" });
    }
    const before = account.spent;
    const answer = answerGraphQl(question, worldOf(site, account), (field) => account.charge(field));
    account.spent = Math.max(account.spent, before + 1);
    return answer;
  },

  "GET /:page*": ({ params }) => `<!doctype html><title>Warcraft Logs</title><h1>${params.page}</h1>`,
};
