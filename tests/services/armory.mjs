// The armory of our server: characters that companions sent, some that were there from the start, and builds that
// players publish.

import { readFileSync } from "node:fs";

import { codex } from "./codex.mjs";
import { world } from "./codex_world.mjs";
import { Reply } from "./reply.mjs";

const { presets, legacyPresets } = JSON.parse(
  readFileSync(new URL("../../data/armory.json", import.meta.url), "utf8"),
);
const treesIn = (game) =>
  JSON.parse(readFileSync(new URL(`../../data/talents/${game}.json`, import.meta.url), "utf8"));
const trees = { forever: treesIn("forever"), era: treesIn("era") };
const now = () => Math.floor(Date.now() / 1000);

// --- What the characters wear and have learned ---

const sets = {
  Warrior: { 1: 12640, 2: 18404, 3: 16868, 15: 13340, 5: 16730, 9: 12936, 10: 15063, 6: 13142, 7: 15062, 8: 14616, 11: 17713, 12: 13098, 13: 11815, 14: 13965, 16: 17075, 17: 15806, 18: 17069 },
  Mage: { 1: 16686, 2: 12103, 3: 14112, 15: 13386, 5: 14152, 9: 16683, 10: 13253, 6: 11662, 7: 13170, 8: 11822, 11: 13001, 12: 942, 13: 12930, 14: 13968, 16: 13964, 17: 10796, 18: 13938 },
}; // prettier-ignore
/** The same enchants, as the game writes them and as players write them in their plans. */
const enchants = { 5: "All Stats +4", 9: "Strength +9", 15: "Agility +3", 16: "Crusader" };
const planned = { 5: "+4 All Stats", 9: "+9 Strength", 15: "+3 Agility", 16: "Crusader" };

function gear(set, without = [], texts = enchants) {
  return Object.entries(sets[set])
    .map(([slot, id]) => ({ slot: Number(slot), thing: world().items.get(id) }))
    .filter(({ slot, thing }) => thing && !without.includes(slot))
    .map(({ slot, thing }) => ({
      slot,
      itemId: thing.id,
      name: thing.name,
      quality: thing.quality,
      itemLevel: thing.level,
      reqLevel: thing.needs,
      icon: thing.icon,
      equipLoc: thing.slot,
      typeLabel: thing.type,
      subtypeLabel: thing.subtype,
      enchantText: texts[slot],
      // The companion sends the tooltip as the game shows it, including the enchant.
      tooltipLines: [...thing.lines, texts === enchants && enchants[slot]].filter(Boolean),
    }));
}

/** The form in which the companion sends talents: trees in the game's order, ranks by the talents' places. */
const allocated = (defs, preset) =>
  defs.map(({ name, icon }, index) => ({
    name,
    icon,
    ranks: preset.trees[index],
    points: Object.values(preset.trees[index]).reduce((sum, rank) => sum + rank, 0),
  }));
const talents = (className, number = 0, game = "forever") => {
  const preset = presets[game][className.toLowerCase()][number];
  return { summary: preset.summary, trees: allocated(trees[game][className.toLowerCase()], preset) };
};

const reputations = [
  ["Argent Dawn", 7, 21000, 42000, 33800],
  ["Orgrimmar", 8, 42000, 43000, 42999],
  ["Thunder Bluff", 7, 21000, 42000, 28110],
  ["Timbermaw Hold", 6, 9000, 21000, 12400],
  ["Cenarion Circle", 5, 3000, 9000, 4450],
  ["Darkspear Trolls", 7, 21000, 42000, 22900],
  ["Bloodsail Buccaneers", 1, -42000, -6000, -36500],
].map(([name, standingId, barMin, barMax, barValue]) => ({ name, standingId, barMin, barMax, barValue }));

const seeds = [
  { name: "Torgrimm", className: "Warrior", race: "Orc", guildName: "Last Lantern", title: "Champion", equipment: () => gear("Warrior", [3, 14, 16]),
    stats: { health: 4812, power: 100, powerType: "Rage", armor: 3920, strength: 246, agility: 158, stamina: 231, intellect: 33, spirit: 52, attackPower: 1012, critPct: 24.6, dodgePct: 7.9, parryPct: 5, defense: 300 },
    pvp: { rank: 8, rankName: "Champion", lifetimeKills: 8412, lifetimeHighestRank: 9, yesterdayKills: 61, yesterdayHonor: 5120 }, reputations,
    professions: [{ name: "Blacksmithing", rank: 300, maxRank: 300 }, { name: "Mining", rank: 287, maxRank: 300 }] },
  { name: "Sael Mist", className: "Mage", race: "Undead", guildName: "Last Lantern", equipment: () => gear("Mage"), source: "bnet", build: 1 },
  { name: "Brakka", className: "Hunter", race: "Troll", equipment: () => [], level: 34 },
  { name: "Morrowhoof", className: "Druid", race: "Tauren", guildName: "Quiet Herd", equipment: () => gear("Mage", [1, 5, 16]), build: 1 },
  { name: "Vexis", className: "Rogue", race: "Undead", guildName: "Small Knives", equipment: () => gear("Warrior", [17, 18]) },
  { name: "Ashtotem", className: "Shaman", race: "Tauren", guildName: "Quiet Herd", equipment: () => gear("Mage", [2]) },
]; // prettier-ignore

const slug = (text) => text.trim().toLowerCase().replace(/\s+/g, "-");

function characters(flavor) {
  const realm = flavor === "forever" ? "PvP" : "Sylvanas";
  const known = seeds.map(({ equipment, build, ...seed }) => ({
    level: 60,
    faction: "Horde",
    realm,
    source: "companion",
    syncedAt: now() - 5400,
    ...seed,
    equipment: equipment(),
    talents: talents(seed.className, build, flavor === "forever" ? "forever" : "era"),
  }));
  const played = [...codex.characters]
    .filter(([key]) => key.startsWith(`${flavor}/`))
    .map(([, character]) => ({ syncedAt: now(), source: "companion", ...character }));
  return [...played, ...known].map((character) => ({
    flavor,
    realmSlug: slug(character.realm),
    ...character,
  }));
}

const levelOf = ({ equipment = [] }) => {
  const levels = equipment
    .filter(({ slot }) => ![4, 19].includes(slot))
    .map(({ itemLevel = 0 }) => itemLevel);
  return levels.length ? Math.round(levels.reduce((sum, level) => sum + level, 0) / levels.length) : 0;
};

const specOf = ({ trees: learned = [] } = {}) =>
  learned.reduce((best, tree) => (tree.points > (best?.points ?? 0) ? tree : best), null)?.name ?? "";

const summary = ({ flavor, realmSlug, realm, name, className, race, guildName, level, ...character }) => ({
  flavor,
  realmSlug,
  realm,
  name,
  className,
  race,
  guildName,
  level,
  avatarUrl: "",
  specName: specOf(character.talents),
  avgItemLevel: levelOf(character),
});

const flavorOf = (query) => query.get("flavor") ?? "forever";
const sameWord = (one = "", other = "") => slug(one) === slug(other);

function listCharacters({ query }) {
  const q = (query.get("q") ?? "").toLowerCase();
  const fits = ({ name, realm, guildName, className }) =>
    (!query.has("class") || sameWord(className, query.get("class"))) &&
    [name, realm, guildName].some((text) => text?.toLowerCase().includes(q));
  return { characters: characters(flavorOf(query)).filter(fits).map(summary) };
}

const findCharacter = ({ params, query }) =>
  characters(flavorOf(query)).find(
    ({ name, realm }) => sameWord(name, params.name) && sameWord(realm, params.realm),
  );

function character(request) {
  const found = findCharacter(request);
  return found && { ...found, avgItemLevel: levelOf(found) };
}

// --- Builds ---

const builds = new Map();

function knownBuilds() {
  if (builds.size > 0) return builds;
  const legacy = legacyPresets[0];
  const legacyNames = ["Professions", "Adventure", "Resourcefulness"].map((name) => ({ name }));
  const publish = (build) =>
    builds.set(build.code, { level: 60, race: "Orc", faction: "Horde", views: 1284, ...build });
  publish({
    code: "fury-raid",
    title: "Fury for the first raids",
    className: "Warrior",
    authorName: "Maerwyn#2210",
    notes: "Hit comes first, then critical strikes.\nSwap the trinket when nobody hits you.",
    equipment: gear("Warrior", [], planned),
    talents: { ...talents("Warrior"), legacyTrees: allocated(legacyNames, legacy) },
  });
  publish({
    code: "frost-mage",
    title: "Frost before the dragons",
    className: "Mage",
    authorName: "Elodwen#1190",
    equipment: gear("Mage", [], planned),
    talents: talents("Mage"),
  });
  publish({
    code: "fury-beta",
    title: "Fury from the beta",
    className: "Warrior",
    authorName: "Maerwyn#2210",
    notes: "Older programs published such builds: they had the talents of Classic Era for WoW Forever.",
    equipment: gear("Warrior", [], planned),
    talents: talents("Warrior", 0, "era"),
  });
  return builds;
}

function listBuilds({ query }) {
  const fits = ({ className, flavor }) =>
    (!query.has("class") || sameWord(className, query.get("class"))) &&
    (flavor ?? flavorOf(query)) === flavorOf(query);
  return {
    builds: [...knownBuilds().values()].filter(fits).map(({ code, title, className, ...build }) => ({
      code,
      title,
      className,
      specName: specOf(build.talents),
      avgItemLevel: levelOf(build),
    })),
  };
}

function readBuild({ params }) {
  const build = knownBuilds().get(params.code);
  return build && { flavor: "forever", ...build, views: ++build.views, avgItemLevel: levelOf(build) };
}

const saveBuild =
  (player) =>
  ({ body }) => {
    const { code, ...build } = JSON.parse(body);
    if (code && !knownBuilds().get(code)?.isOwner)
      return new Reply(
        403,
        { error: "This build belongs to somebody else." },
        { "Content-Type": "application/json" },
      );
    const saved = { ...build, code: code ?? `b${knownBuilds().size}x${now().toString(36)}` };
    const views = builds.get(saved.code)?.views ?? 0;
    builds.set(saved.code, { ...saved, views, authorName: player.battletag, isOwner: true });
    return { code: saved.code, flavor: saved.flavor };
  };

// --- Raids and shared texts ---

const bosses = [
  ["Lucifron", "Molten Core", 94.6, 9, 71000],
  ["Magmadar", "Molten Core", 99.2, 9, 94000],
  ["Garr", "Molten Core", 61.3, 7, 128000],
  ["Ragnaros", "Molten Core", 81.4, 4, 214000],
  ["Onyxia", "Onyxia's Lair", 38.8, 5, 262000],
];

const strings = [
  { id: 1, title: "Charge, or intercept in battle", kind: "macro", authorName: "Maerwyn", version: 2, downloads: 318,
    bodyText: "#showtooltip\n/cast [nocombat] Charge; Intercept" },
  { id: 2, title: "Cooldowns beside the character", kind: "weakaura", authorName: "Elodwen", version: 5, downloads: 1207, bodyText: "!WA:2!stand-in" },
]; // prettier-ignore

const raiders = (answer) => (request) => (findCharacter(request)?.level === 60 ? answer(request) : {});

/** `forPlayers` is for routes that only players who are signed in can use. */
export const armoryRoutes = ({ forPlayers, player }) => ({
  "GET /api/v1/armory/characters": listCharacters,
  "GET /api/v1/armory/my-characters": forPlayers(() => ({
    characters: ["forever", "classic_era"].flatMap((flavor) => characters(flavor).slice(0, 6)).map(summary),
    hasBnetProfileScope: true,
  })),
  "GET /api/v1/armory/character/:realm/:name": character,
  "GET /api/v1/armory/character/:realm/:name/parses": raiders(() => ({
    parses: bosses.map(([bossName, zoneName, bestParse, kills, fastestKillMs], index) => ({
      encounterId: 660 + index,
      bossName,
      zoneName,
      bestParse,
      kills,
      fastestKillMs,
      specName: "Fury",
      role: "dps",
      bestDps: 412.4 + index * 31,
      bestHps: 0,
      bestReportCode: "TW8A9C",
      bestFightId: index + 1,
    })),
  })),
  "GET /api/v1/armory/character/:realm/:name/kills": raiders(() => ({
    bosses: bosses.map(([bossName, zoneName, , kills, bestDurationMs]) => ({
      bossName,
      zoneName,
      kills,
      bestDurationMs,
    })),
  })),
  "GET /api/v1/armory/character/:realm/:name/loot": raiders(() => ({
    awards: [
      { id: 1, itemId: 16868, itemName: "Pauldrons of Might", bossName: "Sulfuron Harbinger", note: "Main spec", awardedAt: now() - 864000 },
    ],
    activeReserves: [{ eventId: 4, srItem: "Vis'kag the Bloodletter", srItemId: 17075, eventTitle: "Onyxia on Sunday", status: "reserved" }],
  })), // prettier-ignore
  "GET /api/v1/armory/builds": listBuilds,
  "GET /api/v1/armory/builds/:code": readBuild,
  "POST /api/v1/armory/builds": forPlayers(saveBuild(player)),
  "GET /api/v1/strings": ({ query }) => ({ strings: query.get("class") === "Warrior" ? strings : [] }),
  "POST /api/v1/strings": forPlayers(({ body }) => {
    const { title, kind, bodyText } = JSON.parse(body);
    const string = { id: strings.length + 1, title, kind, bodyText, version: 1, downloads: 0 };
    strings.push({ ...string, authorName: player.battletag.split("#")[0] });
    return { id: string.id };
  }),
  "POST /api/v1/strings/:id/copy": ({ params }) => {
    const string = strings.find(({ id }) => id === Number(params.id));
    if (string) string.downloads++;
    return string && { ok: true };
  },
});
