// The entries of the server's codex: what players have found out about the game.

import { dateOf, homeRealm, onSale, priceOf } from "./auction_house.mjs";
import { commentsOn } from "./codex_comments.mjs";
import { gearOf, isFirstGame, placesFor, row, rowOfItem } from "./codex_gear.mjs";
import { between, chance, frostbolt, newZones, otherSpells, recipes, round, world } from "./codex_world.mjs";

const brief = (item) => ({
  id: item.id,
  name: item.name,
  quality: item.quality,
  icon: item.icon,
  typeLabel: item.type,
  subtypeLabel: item.subtype,
  itemLevel: item.level,
});
const sold = (item) => ({
  itemId: item.id,
  itemName: item.name,
  quality: item.quality,
  icon: item.icon,
  itemLevel: item.level,
  reqLevel: item.needs,
  typeLabel: item.type,
  subtypeLabel: item.subtype,
  sellCopper: item.sell,
  marketCopper: item.market || null,
});
const nameOf = ({ id, name }) => ({ id, name });
const samplesOf = (npc) => between(40, 2400, "kills", npc.id);
const npcWith = ({ id, name, subName, rank, level, spots: [{ zone, x, y }] }) => ({
  id,
  name,
  subName,
  rank,
  zoneName: zone,
  minLevel: level,
  maxLevel: level,
  x,
  y,
});

function dropOf(npc, { pct, isQuestOnly = false }) {
  const killSamples = samplesOf(npc);
  const dropCount = Math.max(1, Math.round((killSamples * pct) / 100));
  const quest = {
    questKillSamples: isQuestOnly ? killSamples : 0,
    questDropCount: isQuestOnly ? dropCount : 0,
  };
  return { dropPct: pct, dropCount, killSamples, isQuestOnly, ...quest };
}

const realms = [homeRealm, "Firemaw-Horde", "Whitemane-Horde"];

function marketOf({ id }) {
  const item = onSale(id);
  if (!item) return null;
  const candles = item.days.map(({ day, low, high }) => [dateOf(day), low, high, low]); // the oldest day first
  const [day, lowCopper, highCopper, latestCopper] = candles.at(-1);
  return {
    latestCopper,
    realm: homeRealm,
    day,
    qty: item.quantity,
    lowCopper,
    highCopper,
    candles,
    realms: realms.map((realm) => ({ realm, ruleset: "default", latestCopper: priceOf(id, realm) })),
  };
}

const reagentsOf = (needs) =>
  Object.entries(needs).map(([id, count]) => {
    const item = world().items.get(Number(id));
    return {
      itemId: item.id,
      name: item.name,
      quality: item.quality,
      icon: item.icon,
      count,
      unitCopper: item.market,
    };
  });

function recipeOf([spellId, name, profession, made, outputCount, needs]) {
  const output = world().items.get(made);
  const reagents = reagentsOf(needs);
  const craftCostCopper = reagents.reduce((sum, { count, unitCopper }) => sum + count * unitCopper, 0);
  return {
    spellId,
    name,
    profession,
    reagents,
    craftCostCopper,
    profitCopper: output.market * outputCount - craftCostCopper,
    outputItemId: made,
    outputName: output.name,
    outputIcon: output.icon,
    outputQuality: output.quality,
    outputCount,
  };
}

function item(id, flavor) {
  const { items, npcs, objects, quests } = world(flavor);
  const thing = items.get(id) ?? gearOf(flavor).get(id);
  if (!thing) return undefined;
  const { name, quality, icon, level, needs, type, subtype, slot, sell, lines } = thing;
  const droppers = [...npcs.values()].flatMap((npc) => {
    const drop = npc.loot.find((one) => one.item === thing);
    if (!drop) return [];
    const { id: npcId, name: npcName, ...where } = npcWith(npc);
    return [{ npcId, npcName, ...where, ...dropOf(npc, drop) }];
  });
  const sellers = [...npcs.values()].filter((npc) => npc.sells.includes(thing));
  const sources = [...objects.values()].filter((object) => object.name === thing.from);
  const questRow = (quest) => ({
    ...nameOf(quest),
    zoneName: quest.zone,
    questLevel: quest.level,
    reqLevel: quest.needs,
  });
  return {
    id,
    flavor,
    name,
    quality,
    icon,
    itemLevel: level,
    reqLevel: needs,
    typeLabel: type,
    subtypeLabel: subtype,
    equipLoc: slot,
    sellCopper: sell,
    crowdsourced: id % 7 !== 5,
    market: marketOf(thing),
    tooltipLines: lines.length ? [name, ...lines, ...(needs ? [`Requires Level ${needs}`] : [])] : [],
    droppedBy: droppers.sort((a, b) => b.dropPct - a.dropPct).slice(0, 40),
    containedIn: sources.map(
      ({ id: objectId, name: objectName, type: objectType, spots: [{ zone, x, y }] }) => ({
        objectId,
        objectName,
        objectType,
        zoneName: zone,
        x,
        y,
        dropPct: 100,
        dropCount: 420,
        openSamples: 420,
      }),
    ),
    soldBy: sellers.slice(0, 30).map((npc) => {
      const { id: npcId, name: npcName, ...where } = npcWith(npc);
      return { npcId, npcName, ...where, faction: npc.faction, priceCopper: thing.sell * 4 + 21 };
    }),
    rewardFromQuests: [...quests.values()].filter(({ rewards }) => rewards.includes(thing)).map(questRow),
    objectiveOfQuests: [...quests.values()]
      .filter(({ goals }) => goals.some((goal) => goal.thing === thing))
      .map(questRow),
    craftedBy: recipes.filter(([, , , made]) => made === id).map(recipeOf),
    reagentFor: recipes.filter(([, , , , , needed]) => id in needed).map(recipeOf),
    startsQuest: null,
    revisions: [
      {
        versionNum: 2,
        patchTag: "1.60.1",
        observedAt: 1797300000,
        itemLevel: level,
        changedFields: ["sellCopper", "tooltipLines"],
      },
      { versionNum: 1, patchTag: "", observedAt: 1794300000, itemLevel: level, changedFields: [] },
    ].slice(id % 3),
  };
}

const unranked = {
  rankText: "",
  reqLevel: 0,
  costText: "",
  rangeText: "",
  castTimeText: "",
  cooldownText: "",
  ranks: [],
  craftedRecipe: null,
};

function spells() {
  const ranks = frostbolt.map(([id, reqLevel, mana, seconds], place) => ({
    id,
    rankText: `Rank ${place + 1}`,
    reqLevel,
    costText: `${mana} Mana`,
    castTimeText: `${seconds} sec cast`,
    cooldownText: "",
    rangeText: "30 yd range",
  }));
  const bolts = ranks.map((rank) => ({
    ...unranked,
    ...rank,
    name: "Frostbolt",
    school: "Frost",
    className: "Mage",
    icon: "spell_frost_frostbolt02",
    ranks: ranks.map((other) => ({ ...other, isCurrent: other.id === rank.id })),
    tooltipLines: ["Launches a bolt of frost at the enemy and slows its movement by 40%."],
  }));
  const crafts = recipes.map((recipe) => {
    const { spellId: id, name, profession, outputIcon: icon } = recipeOf(recipe);
    const craftedRecipe = recipeOf(recipe);
    return {
      ...unranked,
      id,
      name,
      school: "",
      className: "",
      icon,
      castTimeText: "3 sec cast",
      craftedRecipe,
      tooltipLines: [`${profession}: makes ${name}.`],
    };
  });
  const others = otherSpells.map(
    ([id, name, school, className, icon, costText, rangeText, castTimeText, line]) => ({
      ...unranked,
      id,
      name,
      school,
      className,
      icon,
      costText,
      rangeText,
      castTimeText,
      tooltipLines: [line],
    }),
  );
  return [...bolts, ...others, ...crafts].map((spell) => ({
    ...spell,
    crowdsourced: spell.id !== 1499,
    sampleCount: between(4, 900, spell.id),
  }));
}
const spell = (id, flavor) =>
  spells()
    .filter((one) => one.id === id)
    .map((one) => ({ ...one, flavor }))[0];

const questRows = (quests) =>
  quests.map((quest) => ({ ...nameOf(quest), questLevel: quest.level, reqLevel: quest.needs }));

function chainOf(quest, { quests }) {
  const chain = [quest];
  const before = ({ after }) => after.map((id) => quests.get(id)).find((one) => one && !chain.includes(one));
  for (let one = before(quest); one && chain.length < 12; one = before(one)) chain.unshift(one);
  const next = ({ id }) => [...quests.values()].find((one) => one.after.includes(id) && !chain.includes(one));
  for (let one = next(quest); one && chain.length < 12; one = next(one)) chain.push(one);
  return chain;
}

function quest(id, flavor) {
  const found = world(flavor).quests.get(id);
  if (!found) return undefined;
  const { name, level, needs, zone, xp, starts, ends, goals, rewards, after } = found;
  const chain = chainOf(found, world(flavor));
  const money = (one) => one.level * 60;
  const person = (npc) =>
    npc ? [npc].map(npcWith).map(({ id, name, zoneName, x, y }) => ({ id, name, zoneName, x, y })) : [];
  const next = chain[chain.indexOf(found) + 1];
  return {
    id,
    flavor,
    name,
    faction: "Horde",
    questLevel: level,
    reqLevel: needs,
    zoneName: zone,
    classNames: [],
    xpReward: xp,
    moneyCopper: money(found),
    objectives: goals.length ? `${starts?.name ?? "Somebody"} asks for your help in ${zone}.` : "",
    objectiveLinks: goals.map(({ kind, thing, count }) => ({
      kind,
      ...nameOf(thing),
      count,
      quality: thing.quality ?? 1,
      icon: thing.icon ?? "",
    })),
    description: `It is told that nobody in ${zone} knows the way better than those who walked it.`,
    choiceItems: rewards.map(brief),
    rewardItems: [],
    startNpcs: person(starts),
    endNpcs: person(ends),
    chain: chain.map((one) => ({
      ...nameOf(one),
      questLevel: one.level,
      xpReward: one.xp,
      moneyCopper: money(one),
      isCurrent: one === found,
    })),
    chainTotalXp: chain.reduce((sum, one) => sum + one.xp, 0),
    chainTotalCopper: chain.reduce((sum, one) => sum + money(one), 0),
    preQuests: after
      .map((one) => world(flavor).quests.get(one))
      .filter(Boolean)
      .map(nameOf),
    nextQuest: next ? nameOf(next) : null,
  };
}

const classifications = ["Normal", "Elite", "Rare Elite", "Boss", "Rare"];

function npc(id, flavor) {
  const found = world(flavor).npcs.get(id);
  if (!found) return undefined;
  const { name, subName, rank, faction, level, type, spots, loot, sells } = found;
  const about = [...world(flavor).quests.values()];
  return {
    id,
    flavor,
    name,
    subName,
    rank,
    faction,
    minLevel: level,
    maxLevel: level,
    classification: classifications[rank],
    creatureType: type,
    maxHealth: level * level * 4 + 40,
    zoneName: spots[0].zone,
    x: spots[0].x,
    y: spots[0].y,
    spawns: spots.map(({ zone, x, y }, n) => ({ zoneName: zone, x, y, seenCount: n + 1 })),
    avgValueCopper: loot.length ? level * 9 : 0,
    killSamples: faction ? 0 : samplesOf(found),
    loot: loot.map((drop) => ({ ...sold(drop.item), ...dropOf(found, drop) })),
    vendorItems: sells.map((item) => ({ ...sold(item), priceCopper: item.sell * 4 + 21 })),
    startsQuests: questRows(about.filter(({ starts }) => starts === found)),
    endsQuests: questRows(about.filter(({ ends }) => ends === found)),
  };
}

function object(id, flavor) {
  const found = world(flavor).objects.get(id);
  if (!found) return undefined;
  const { name, type, spots } = found;
  const inside = [...world(flavor).items.values()].filter((item) => item.from === name);
  return {
    id,
    flavor,
    name,
    objectType: type,
    zoneName: spots[0].zone,
    x: spots[0].x,
    y: spots[0].y,
    openSamples: 420,
    spawns: spots.map(({ zone, x, y }) => ({ zoneName: zone, x, y, seenCount: 1 })),
    loot: inside.map((item, n) => ({
      ...sold(item),
      dropPct: n ? 3.1 : 100,
      dropCount: n ? 13 : 420,
      killSamples: 420,
    })),
    startsQuests: [],
    endsQuests: [],
  };
}

// --- Zones ---

const pinsOf = (kind, thing, category, spots = thing.spots) =>
  spots.map(({ x, y, floor }) => ({
    kind,
    id: thing.id,
    name: thing.name,
    subName: thing.subName ?? thing.type,
    category,
    rank: thing.rank ?? 0,
    faction: thing.faction ?? "",
    minLevel: thing.level ?? 0,
    maxLevel: thing.level ?? 0,
    x,
    y,
    floor,
    seenCount: 1,
  }));
const questGivers = (flavor) => new Set([...world(flavor).quests.values()].map(({ starts }) => starts));
const categoryOf = (npc, givers) =>
  npc.rank === 3 ? "boss" : givers.has(npc) ? "quest" : npc.sells.length ? "vendor" : "npc";

function inZone(name, flavor) {
  const { npcs, objects, quests } = world(flavor);
  const isHere = ({ spots }) => spots.some(({ zone }) => zone === name);
  const here = {
    npcs: [...npcs.values()].filter(isHere),
    objects: [...objects.values()].filter(isHere),
  };
  const givers = questGivers(flavor);
  const spotsHere = ({ spots }) => spots.filter(({ zone }) => zone === name);
  const pins = [
    ...here.npcs.flatMap((one) => pinsOf("npc", one, categoryOf(one, givers), spotsHere(one).slice(0, 1))),
    ...here.objects.flatMap((one) => pinsOf("object", one, "object", spotsHere(one))),
  ];
  return { ...here, pins, quests: [...quests.values()].filter(({ zone }) => zone === name) };
}

const zoneNamed = (name, flavor) =>
  [...world(flavor).zones.values()].find((zone) => zone.name.toLowerCase() === name.trim().toLowerCase());
const levelsOf = ({ levels }) => levels.filter((level) => level > 0).sort((a, b) => a - b);
const middle = (levels) => levels[levels.length >> 1] ?? 0;

function area(id, flavor) {
  const zone = [...world(flavor).zones.values()].find((one) => one.id === id);
  if (!zone) return undefined;
  const { npcs, objects, quests, pins } = inZone(zone.name, flavor);
  return {
    id,
    flavor,
    name: zone.name,
    parentAreaId: 0,
    parentName: "",
    explorationLevel: middle(levelsOf(zone)),
    pins,
    npcs: npcs.map(npcWith),
    objects: objects.map(({ id, name, type, spots: [{ x, y }] }) => ({ id, name, objectType: type, x, y })),
    quests: quests.map((quest) => ({ ...nameOf(quest), zoneName: quest.zone, maxLevel: quest.level })),
    subZones: [],
  };
}

function listZones(flavor) {
  const rows = [...world(flavor).zones.values()].filter(({ name }) => name);
  return rows.map((zone) => ({
    zoneName: zone.name,
    minLevel: levelsOf(zone)[0] ?? 0,
    maxLevel: levelsOf(zone).at(-1) ?? 0,
    isCustomForever: newZones.includes(zone.name),
  }));
}

function zoneOverview(asked, flavor) {
  const name = zoneNamed(asked, flavor)?.name ?? asked;
  const { npcs, pins } = inZone(name, flavor);
  const drops = new Set(
    npcs.flatMap(({ loot }) => loot.map(({ item }) => item)).filter(({ quality }) => quality > 1),
  );
  return { zoneName: name, pins, notableDrops: [...drops].map(brief) };
}

// --- Searching ---

function searchable(flavor) {
  const { items, quests, npcs, objects, zones } = world(flavor);
  return [
    ...[...items.values()].map(rowOfItem),
    ...spells().map((one) =>
      row("spell", one, {
        icon: one.icon,
        level: one.reqLevel,
        subtitle: [one.className, one.rankText].filter(Boolean).join(" · "),
        crowdsourced: one.crowdsourced,
      }),
    ),
    ...[...quests.values()].map((one) =>
      row("quest", one, { level: one.level, zone: one.zone, subtitle: "Quest", faction: "Horde" }),
    ),
    ...[...npcs.values()].map((one) =>
      row("npc", one, {
        level: one.level,
        zone: one.spots[0].zone,
        subtitle: one.subName,
        faction: one.faction,
      }),
    ),
    ...[...objects.values()].map((one) =>
      row("object", one, { zone: one.spots[0].zone, subtitle: one.type }),
    ),
    ...[...zones.values()]
      .filter(({ name }) => name)
      .map((one) => row("area", one, { level: middle(levelsOf(one)) })),
  ];
}

const rows = new Map();
/** The later games have other gear than the first one, so its gear is replaced. */
const rowsOf = (flavor) => {
  if (!rows.has(flavor)) {
    const all = searchable(flavor);
    const others = isFirstGame(flavor) ? all : all.filter(({ equipLoc }) => !placesFor[equipLoc]);
    rows.set(flavor, [...others, ...[...gearOf(flavor).values()].map(rowOfItem)]);
  }
  return rows.get(flavor);
};

function search({ query, flavor }) {
  const text = (query.get("q") ?? "").toLowerCase();
  const kind = query.get("kind") ?? "all";
  const zone = query.get("zone")?.toLowerCase();
  const slot = Number(query.get("slot"));
  const lineOf = ({ lines = [] }) =>
    text ? (lines.find((line) => line.toLowerCase().includes(text)) ?? "") : "";
  const fits = (row) =>
    (kind === "all" || row.kind === kind) &&
    (!zone || row.zone.toLowerCase() === zone) &&
    (!slot || placesFor[row.equipLoc]?.includes(slot)) &&
    (query.get("includeUnverified") !== "false" || row.crowdsourced) &&
    (text.startsWith("#")
      ? row.id === Number(text.slice(1))
      : row.name.toLowerCase().includes(text) || lineOf(row) !== "");
  const found = rowsOf(flavor)
    .filter(fits)
    .slice(0, Number(query.get("limit") ?? 60));
  return {
    results: found.map(({ lines, ...row }) => ({
      ...row,
      flavor,
      tooltipLines: lines,
      matchedLine: row.name.toLowerCase().includes(text) ? "" : lineOf({ lines }),
    })),
  };
}

// --- How things hang together ---

const edge = (direction, rel, entityType, thing, facts = {}) => ({
  direction,
  rel,
  entityType,
  entityId: thing.id,
  name: thing.name,
  icon: thing.icon ?? "",
  quality: thing.quality ?? 0,
  zoneName: thing.spots?.[0].zone ?? thing.zone ?? "",
  samples: 0,
  count: 0,
  meta: {},
  ...facts,
});

const edgesOf = {
  item: (id, flavor) => {
    const thing = world(flavor).items.get(id);
    const droppers = [...world(flavor).npcs.values()].filter(({ loot }) =>
      loot.some(({ item }) => item === thing),
    );
    return droppers.slice(0, 60).map((npc) => {
      const { killSamples, dropCount } = dropOf(
        npc,
        npc.loot.find(({ item }) => item === thing),
      );
      return edge("in", "drops", "npc", npc, { samples: killSamples, count: dropCount });
    });
  },
  quest: (id, flavor) => {
    const quest = world(flavor).quests.get(id);
    return [
      ...quest.goals.map(({ kind, thing, count }) => edge("out", "requires", kind, thing, { count })),
      ...quest.rewards.map((item) => edge("out", "reward_choice", "item", item, { count: 1 })),
      ...(quest.starts ? [edge("in", "starts", "npc", quest.starts)] : []),
      ...(quest.ends ? [edge("in", "ends", "npc", quest.ends)] : []),
    ];
  },
  npc: (id, flavor) => {
    const npc = world(flavor).npcs.get(id);
    const quests = [...world(flavor).quests.values()];
    return [
      ...npc.loot.map((drop) => {
        const { killSamples, dropCount } = dropOf(npc, drop);
        return edge("out", "drops", "item", drop.item, { samples: killSamples, count: dropCount });
      }),
      ...npc.sells.map((item) =>
        edge("out", "sells", "item", item, { meta: { price_copper: item.sell * 4 + 21 } }),
      ),
      ...quests
        .filter(({ goals }) => goals.some(({ thing }) => thing === npc))
        .map((quest) => edge("in", "requires", "quest", quest)),
      edge("out", "located_in", "area", zoneNamed(npc.spots[0].zone, flavor)),
    ];
  },
  object: (id, flavor) => {
    const { name, spots } = world(flavor).objects.get(id);
    const places = [...new Set(spots.map(({ zone }) => zone))].map((zone) => zoneNamed(zone, flavor));
    return [
      ...[...world(flavor).items.values()]
        .filter(({ from }) => from === name)
        .map((item) => edge("out", "contains", "item", item, { samples: 420, count: 400 })),
      ...places.map((zone) => edge("out", "located_in", "area", zone)),
    ];
  },
  spell: (id) => {
    const recipe = recipes.find(([spellId]) => spellId === id);
    if (!recipe) return [];
    const [, , profession, made, , needs] = recipe;
    const { items } = world();
    return [
      edge("out", "creates", "item", items.get(made), { count: 1, meta: { profession } }),
      ...Object.entries(needs).map(([one, count]) =>
        edge("out", "reagent", "item", items.get(Number(one)), { count, meta: { profession } }),
      ),
    ];
  },
  area: () => [],
};

function spawnsOf(kind, id, flavor) {
  const { npcs, objects } = world(flavor);
  const thing = { npc: npcs, object: objects }[kind]?.get(id);
  if (!thing) return [];
  const category = kind === "object" ? "object" : categoryOf(thing, questGivers(flavor));
  const zones = [...new Set(thing.spots.map(({ zone }) => zone))];
  return zones.map((zoneName) => {
    const spots = thing.spots.filter(({ zone }) => zone === zoneName);
    return { zoneName, areaId: zoneNamed(zoneName, flavor).id, pins: pinsOf(kind, thing, category, spots) };
  });
}

// --- Addresses ---

const entries = { item, spell, quest, npc, object, area };
const flavorOf = (query) => query.get("flavor") ?? "forever";
const named = (rows, query) =>
  rows
    .filter(({ name }) => name && name.toLowerCase().includes((query.get("q") ?? "").toLowerCase()))
    .slice(0, Number(query.get("limit") ?? 200));

const quickSearches = [
  ["item", "potion", "Potions"],
  ["item", "stamina", "+Stamina"],
  ["object", "vein", "Ore Veins"],
  ["npc", "innkeeper", "Innkeepers"],
  ["quest", "the ", "Quests"],
].map(([kind, q, label]) => ({ kind, q, label }));

const recordRoutes = Object.fromEntries(
  Object.entries(entries).map(([kind, read]) => [
    `GET /api/v1/db/${kind}/:id`,
    ({ params, query }) => {
      const id = Number(params.id);
      const entry = read(id, flavorOf(query));
      return entry && { ...entry, comments: commentsOn(flavorOf(query), kind, id) };
    },
  ]),
);

export const entryRoutes = {
  ...recordRoutes,
  "GET /api/v1/config/codex": () => ({ quickSearches, categories: [] }),
  "GET /api/v1/db/search": ({ query }) => search({ query, flavor: flavorOf(query) }),
  "GET /api/v1/db/zones": ({ query }) => listZones(flavorOf(query)),
  "GET /api/v1/db/zone": ({ query }) => zoneOverview(query.get("name") ?? "", flavorOf(query)),
  "GET /api/v1/db/areas": ({ query }) => ({
    areas: named([...world(flavorOf(query)).zones.values()], query).map((zone) => ({
      areaId: zone.id,
      name: zone.name,
      explorationLevel: middle(levelsOf(zone)),
      parentName: "",
    })),
  }),
  "GET /api/v1/db/factions": ({ query }) => ({
    factions: named(
      ["Orgrimmar", "Undercity", "Thunder Bluff", "Darkspear Trolls", "Argent Dawn", "Timbermaw Hold"].map(
        (name) => ({
          slug: name.toLowerCase().replaceAll(" ", "-"),
          name,
          sampleCount: between(12, 4200, name),
        }),
      ),
      query,
    ),
  }),
  "GET /api/v1/db/zone-map/floors": ({ query }) => ({
    floors: (zoneNamed(query.get("zone") ?? "")?.floors ?? []).map((label, floor) => ({
      floor,
      label,
      uiMapId: 300 + floor,
    })),
  }),
  "GET /api/v1/db/edges/:kind/:id": ({ params, query }) => ({
    edges: edgesOf[params.kind]?.(Number(params.id), flavorOf(query)).slice(0, 150) ?? [],
  }),
  "GET /api/v1/db/spawns/:kind/:id": ({ params, query }) => ({
    zones: spawnsOf(params.kind, Number(params.id), flavorOf(query)),
  }),
  "GET /api/v1/db/guides-for": ({ query }) => ({
    guides:
      query.get("kind") === "item" && Number(query.get("id")) === 12640
        ? [
            {
              slug: "first-raid",
              title: "Ready for the first raid",
              summary: "",
              authorName: "Maerwyn",
              visibility: "guild",
              category: "class",
            },
          ]
        : [],
  }),
};
