// Warcraft Logs. It signs in every API client, except for one with a wrong secret, and answers GraphQL queries.

import { randomUUID } from "node:crypto";

import { answerGraphQl } from "./graphql.mjs";
import { longNight, RaidReport, rankingsOf, topReport, zones } from "./raid_reports.mjs";
import { Reply } from "./reply.mjs";

const json = { "Content-Type": "application/json" };
const accounts = new Map(); // by token
/** The hourly limit of a free account. Each table, each page of events and each page of rankings counts as one. */
const limitPerHour = 3600;
const priceOf = (question) =>
  question.match(/\b(table|events|characterRankings|rankings)\b(?=\s*[(}\n])/g)?.length ?? 0;
const lastNight = new Date().setHours(20, 0, 0, 0) - 86_400_000;
const [emberVault, spire] = zones;

/**
 * Only the site for a report's version of the game has the report. Reports without a site are on all sites, so that
 * tests can use them with every client.
 */
const reports = Object.fromEntries(
  [
    { code: "EmberVaultNight1", title: "Emberwatch, Thursday" },
    { code: "ForeverVault0001", title: "Emberwatch, Thursday", surnames: true },
    { code: "MistsVaultNight1", title: "Emberwatch, Friday", site: "classic", firstCharacter: 7000 },
    {
      code: "OnlyWipesTonight",
      title: "Progress",
      isRanked: false,
      fights: [{ id: 1, boss: 1672, seconds: 190, left: 41 }],
    },
    { code: "TrashOnlyReport1", title: "Farming", fights: [{ id: 1, boss: 0, seconds: 50, left: 0 }] },
    { code: "NothingTold00001", title: "Without gear and auras", isGearTold: false },
    { code: "LongestRaidNight", title: "Progress", fights: longNight.fights, slips: longNight.slips },
    {
      code: "HeroicSpireNight",
      title: "Heroic",
      site: "www",
      zone: spire,
      difficulty: 4,
      size: 23,
      power: 1300,
      fights: [
        { id: 1, boss: 2902, seconds: 240, left: 0 },
        { id: 2, boss: 2902, difficulty: 5, size: 20, seconds: 190, left: 61.2 },
      ],
    },
  ].map(({ site, ...report }) => [
    report.code,
    Object.assign(new RaidReport({ startTime: lastNight, ...report }), { site }),
  ]),
);

/** The best warlocks' log at the last boss is private. */
const isPrivate = (code) => code === "SecretRaidNight1" || code.startsWith("TopWarlock1672");

const findReport =
  (site) =>
  ({ code }) => {
    if (isPrivate(code)) throw new Error("You do not have permission to view this report.");
    if (reports[code]?.site) return reports[code].site === site ? reports[code] : null;
    return reports[code] ?? topReport(code) ?? null;
  };

const classIds = { Warlock: 10, Mage: 4, Warrior: 11, Priest: 7 };

function characterOf(report, { characterId, name, className, spec, parse, dps, hidden = false }) {
  const allStars = { rank: 1834, rankPercent: 71.4, total: className === "Mage" ? 100_000 : 6120 };
  return {
    id: characterId,
    name,
    classID: classIds[className],
    level: 60,
    hidden,
    server: { name: "Sylvanas", slug: "sylvanas", region: { slug: "eu", compactName: "EU" } },
    recentReports: () => ({ data: [report] }),
    zoneRankings: ({ zoneID, metric }) => ({
      zone: zoneID,
      difficulty: 3,
      metric,
      partition: -1,
      bestPerformanceAverage: parse,
      medianPerformanceAverage: parse - 11.3,
      allStars: [{ partition: 1, spec, ...allStars }],
      rankings: (hidden ? [] : emberVault.encounters).map((encounter, at) => ({
        encounter,
        rankPercent: at === 2 ? 99.6 : parse,
        medianPercent: parse - 9.5,
        bestAmount: className === "Priest" && metric === "dps" ? 12 : dps + at * 20,
        totalKills: 3 - at,
        fastestKill: 142_000 + at * 30_000,
        spec,
        bestSpec: spec,
        allStars,
      })),
    }),
  };
}

/** A character whose rankings are all hidden can still be found. */
const shy = { characterId: 7099, name: "Vesna", className: "Mage", spec: "Frost", parse: null, hidden: true };

/** Each site has its own character numbers, so the same number is another character on another site. */
const findCharacter =
  (site) =>
  ({ id, name, serverSlug }) => {
    const nights = site === "classic" ? ["MistsVaultNight1"] : ["EmberVaultNight1", "ForeverVault0001"];
    for (const code of nights) {
      for (const player of [...reports[code].players, shy]) {
        const isNamed = serverSlug === "sylvanas" && player.name.toLowerCase() === name?.toLowerCase();
        if (player.characterId === id || isNamed) return characterOf(reports[code], player);
      }
    }
    return null;
  };

const older = { id: 1005, name: "Blackfrost Keep", encounters: [{ id: 1201, name: "The Warden" }] };
const expansions = [
  { id: 3001, zones: [emberVault, older, { id: 1020, name: "Dungeons", encounters: [{ id: 5 }] }] },
];

const worldOf = (site, account) => ({
  rateLimitData: { limitPerHour, pointsSpentThisHour: account.spent, pointsResetIn: 1900 },
  reportData: { report: findReport(site) },
  characterData: { character: findCharacter(site) },
  worldData: {
    expansions,
    expansion: ({ id }) => expansions.find((expansion) => expansion.id === id) ?? null,
    encounter: ({ id }) => ({
      zone: zones.find(({ encounters }) => encounters.some((encounter) => encounter.id === id)),
      characterRankings: (wanted) => rankingsOf(id, wanted),
    }),
  },
});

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
    if (!accounts.has(id))
      accounts.set(id, { spent: id.startsWith("spendthrift") ? limitPerHour - 20 : 1200.5 });
    accounts.set(token, accounts.get(id));
    return { token_type: "Bearer", expires_in: 31_104_000, access_token: token };
  },

  "POST /api/v2/client": ({ headers, body }) => {
    const account = accounts.get(headers.authorization?.replace("Bearer ", ""));
    if (!account) return new Reply(401, { error: "Unauthenticated." }, json);
    const question = JSON.parse(body);
    if (account.spent >= limitPerHour) return new Reply(429, { error: "Too Many Requests" }, json);
    account.spent += priceOf(question.query);
    return answerGraphQl(question, worldOf(headers.host.split(".")[0], account));
  },

  "GET /:page*": ({ params }) => `<!doctype html><title>Warcraft Logs</title><h1>${params.page}</h1>`,
};
