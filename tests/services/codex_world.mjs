// The game's world as players have seen it. People, quests and what these ask for come from the leveling guide's
// tables. Who drops, sells or makes a thing is computed from them and from codex_things.tsv. Numbers that are in no
// table are invented, but the same at every start.

import { readTable } from "../../tools/guide/tables.mjs";
import { priceOf } from "./auction_house.mjs";

const texts = (text, separator) => (text ? text.split(separator) : []);
export const round = (number) => Math.round(number * 10) / 10;

/** A number from 0 to 1. The same words always give the same number. */
export function chance(...words) {
  let hash = 2166136261;
  for (const letter of words.join("/")) hash = Math.imul(hash ^ letter.charCodeAt(0), 16777619);
  return ((hash ^ (hash >>> 15)) >>> 0) / 2 ** 32;
}
export const between = (least, most, ...words) => Math.floor(least + chance(...words) * (most - least + 1));

/** Below a weapon's speed, tooltips have a line with its damage per second. */
function withDamage(lines) {
  const [, least, most] = /(\d+) - (\d+) Damage/.exec(lines) ?? [];
  return lines.flatMap((line) => {
    const [, speed] = /   Speed ([\d.]+)$/.exec(line) ?? [];
    return speed ? [line, `(${((+least + +most) / 2 / speed).toFixed(1)} damage per second)`] : line;
  });
}

// --- Who and what there is ---

/** Each boss has the number of the floor where it stands. */
const instances = [
  { zone: "Scarlet Monastery", level: 38, floors: ["Graveyard", "Library", "Armory", "Cathedral"],
    bosses: { 3975: ["Herod", 2], 3977: ["High Inquisitor Whitemane", 3], 6487: ["Arcanist Doan", 1] } },
  { zone: "Blackrock Depths", level: 56, floors: ["Detention Block", "Shadowforge City"],
    bosses: { 9033: ["General Angerforge", 1], 9019: ["Emperor Dagran Thaurissan", 1] } },
  { zone: "Onyxia's Lair", level: 60, floors: [], bosses: { 10184: ["Onyxia"] } },
]; // prettier-ignore

const nodes = [
  [1618, "Peacebloom", "Herb", ["Durotar", "Mulgore", "Tirisfal Glades"]],
  [1617, "Silverleaf", "Herb", ["Durotar", "Mulgore", "Tirisfal Glades"]],
  [1619, "Earthroot", "Herb", ["Durotar", "Mulgore", "The Barrens"]],
  [1620, "Mageroyal", "Herb", ["The Barrens", "Silverpine Forest"]],
  [1621, "Briarthorn", "Herb", ["The Barrens", "Silverpine Forest", "Ashenvale"]],
  [2041, "Liferoot", "Herb", ["Stranglethorn Vale", "Ashenvale", "Arathi Highlands"]],
  [142142, "Sungrass", "Herb", ["Felwood", "Feralas", "The Hinterlands"]],
  [176584, "Dreamfoil", "Herb", ["Azshara", "Un'Goro Crater", "Silithus"]],
  [176586, "Mountain Silversage", "Herb", ["Winterspring", "Silithus"]],
  [176589, "Black Lotus", "Herb", ["Winterspring", "Silithus", "Eastern Plaguelands"]],
  [1731, "Copper Vein", "Vein", ["Durotar", "Mulgore", "The Barrens"]],
  [1732, "Tin Vein", "Vein", ["The Barrens", "Ashenvale", "Hillsbrad Foothills"]],
  [1735, "Iron Deposit", "Vein", ["Arathi Highlands", "Desolace", "Stranglethorn Vale"]],
  [2040, "Mithril Deposit", "Vein", ["Tanaris", "Badlands", "The Hinterlands"]],
  [175404, "Rich Thorium Vein", "Vein", ["Winterspring", "Un'Goro Crater", "Silithus"]],
];

export const recipes = [
  [18560, "Mooncloth", "Tailoring", 14342, 1, { 14256: 2 }],
  [18405, "Runecloth Bag", "Tailoring", 14046, 1, { 14047: 5, 14256: 1 }],
  [3755, "Linen Bag", "Tailoring", 4238, 1, { 2589: 6 }],
  [17187, "Transmute: Arcanite", "Alchemy", 12360, 1, { 12359: 1, 12363: 1 }],
  [17556, "Major Healing Potion", "Alchemy", 13446, 1, { 13465: 2, 8838: 1 }],
  [17637, "Flask of Supreme Power", "Alchemy", 13512, 1, { 13463: 7, 13465: 3, 13468: 1 }],
  [16729, "Lionheart Helm", "Blacksmithing", 12640, 1, { 12359: 80, 12360: 12 }],
  [2330, "Minor Healing Potion", "Alchemy", 118, 1, { 2447: 1, 765: 1 }],
];

export const frostbolt = [[116, 4, 25, 1.5], [205, 8, 35, 1.8], [837, 14, 50, 2.2], [7322, 20, 65, 2.6], [8406, 26, 100, 3], [25304, 60, 290, 3]]; // prettier-ignore
export const otherSpells = [
  [133, "Fireball", "Fire", "Mage", "spell_fire_flamebolt", "30 Mana", "35 yd range", "1.5 sec cast", "Hurls a fiery ball at the enemy."],
  [586, "Fade", "Shadow", "Priest", "spell_magic_lesserinvisibilty", "50 Mana", "", "Instant", "Fade out, and enemies forget you for 10 sec."],
  [1499, "Freezing Trap", "Frost", "Hunter", "spell_frost_chainsofice", "50 Mana", "", "Instant", "Freezes the first enemy that comes near."],
  [8690, "Hearthstone", "", "", "inv_misc_rune_01", "", "", "10 sec cast", "Takes you back to your inn."],
]; // prettier-ignore

/** These zones and the quests that are marked as new are only in WoW Forever. */
export const newZones = ["Zephras Isle", "Riverglades"];

function build(isForever) {
  const quests = new Map();
  const npcs = new Map();
  const objects = new Map();
  const items = new Map();
  const zones = new Map();
  const byName = new Map();

  const zoneOf = (name) => {
    if (!zones.has(name)) zones.set(name, { id: 1000 + zones.size, name, levels: [], floors: [] });
    return zones.get(name);
  };
  const addNpc = (npc) => {
    const known = byName.get(npc.name);
    if (known) return known;
    const id = npc.id ?? 60000 + npcs.size;
    const whole = {
      subName: "",
      rank: 0,
      level: 0,
      faction: "",
      type: "Humanoid",
      spots: [],
      loot: [],
      sells: [],
      ...npc,
      id,
    };
    zoneOf(whole.spots[0]?.zone ?? "").levels.push(whole.level);
    npcs.set(id, whole);
    byName.set(npc.name, whole);
    return whole;
  };

  for (const { id, name, title, kind, zone, x, y } of readTable("services.tsv")) {
    if (!isForever && newZones.includes(zone)) continue;
    const spots = [{ zone, x: Number(x), y: Number(y) }];
    addNpc({
      id: Number(id),
      name,
      subName: title,
      kind,
      level: between(20, 55, name),
      faction: "Horde",
      spots,
    });
  }
  for (const { zone, level, floors, bosses } of instances) {
    zoneOf(zone).floors = floors;
    Object.entries(bosses).forEach(([id, [name, floor]], place) =>
      addNpc({
        id: Number(id),
        name,
        rank: 3,
        level: level + place,
        spots: [{ zone, x: 32 + place * 18, y: 44 + place * 9, floor }],
      }),
    );
  }

  const thingsByName = new Map();
  const addItem = (item) => {
    const known = thingsByName.get(item.name);
    if (known) return known;
    const id = item.id ?? 200000 + items.size;
    items.set(id, {
      quality: 1,
      level: 1,
      needs: 0,
      type: "Quest",
      subtype: "",
      slot: "",
      icon: "inv_misc_bag_10",
      sell: 0,
      market: 0,
      from: "",
      lines: [],
      ...item,
      id,
    });
    thingsByName.set(item.name, items.get(id));
    return items.get(id);
  };

  for (const { id, lines, ...thing } of readTable(new URL("./codex_things.tsv", import.meta.url))) {
    const numbers = Object.fromEntries(
      ["quality", "level", "needs", "sell"].map((key) => [key, Number(thing[key])]),
    );
    const market = priceOf(Number(id));
    addItem({ ...thing, ...numbers, market, id: Number(id), lines: withDamage(texts(lines, ";")) });
  }

  for (const [id, name, type, places] of nodes) {
    const spots = places.flatMap((zone) =>
      Array.from({ length: between(3, 14, id, zone) }, (_, n) => ({
        zone,
        x: round(20 + chance(id, zone, n) * 60),
        y: round(20 + chance(id, zone, n, "y") * 60),
      })),
    );
    places.forEach(zoneOf);
    objects.set(id, { id, name, type, spots });
  }

  for (const row of readTable("quests.tsv")) {
    if (!isForever && row.new) continue;
    const level = Number(row.level);
    const person = (name, zone, x, y) =>
      zone && !name.startsWith("item ") && !name.startsWith("object ")
        ? addNpc({
            name,
            level: Math.max(level, 5) + 5,
            faction: "Horde",
            spots: [{ zone, x: Number(x), y: Number(y) }],
          })
        : undefined;
    const where = { zone: row.oz, x: Number(row.ox), y: Number(row.oy) };
    const quest = {
      id: Number(row.id),
      name: row.name,
      level,
      needs: Number(row.min),
      xp: Number(row.xp),
      zone: row.zone,
    };
    quest.starts = person(row.giver, row.gz, row.gx, row.gy);
    quest.ends = person(row.ender, row.ez, row.ex, row.ey);
    quest.goals = texts(row.needs, "; ").flatMap((need, place) => {
      const [, verb, count = "1", name, from] =
        /^(slay|get) (?:(\d+) )?([^(]+?)(?: \(from (.+)\))?$/.exec(need) ?? [];
      if (!verb || !row.oz) return [];
      const around = [0, 1, 2, 3].map((n) => ({
        zone: where.zone,
        x: round(Math.min(95, Math.max(3, where.x + (chance(need, n) - 0.5) * 12))),
        y: round(Math.min(95, Math.max(3, where.y + (chance(need, n, place) - 0.5) * 12))),
      }));
      const prey = (called) =>
        addNpc({ name: called, level: Math.max(1, level), spots: around, type: "Beast" });
      if (verb === "slay") return [{ kind: "npc", thing: prey(name), count: Number(count) }];
      const item = addItem({ name, level: Math.max(1, level) });
      if (from) prey(from).loot.push({ item, pct: between(250, 1000, name, from) / 10, isQuestOnly: true });
      return [{ kind: "item", thing: item, count: Number(count) }];
    });
    quest.after = texts(row.after.split(":")[1], ",").map(Number);
    quests.set(quest.id, quest);
  }

  // Every creature that can be killed drops gear that fits its level.
  const prey = [...npcs.values()].filter(({ faction }) => !faction);
  const gear = [...items.values()].filter(({ type }) => ["Armor", "Weapon"].includes(type));
  for (const item of items.values()) {
    const [, least, most] = /(\d+)-(\d+)$/.exec(item.from) ?? [];
    const pct = item.quality > 1 ? 0.1 : item.type === "Container" ? 0.4 : 28.5;
    for (const npc of prey) {
      const fits = least
        ? npc.level >= least && npc.level <= most && chance(npc.id, item.id) < 0.35
        : item.from === npc.name;
      if (fits)
        npc.loot.push({
          item,
          pct: round(least ? pct * (0.5 + chance(item.id, npc.id)) + 0.05 : 14 + 9 * chance(item.id)),
        });
    }
  }
  const goods = [...items.values()].filter(({ from }) => from === "sells");
  for (const npc of npcs.values()) {
    if (["vendor", "innkeeper"].includes(npc.kind))
      npc.sells = goods.filter((item) => chance(npc.id, item.id) < 0.5);
  }
  for (const quest of quests.values()) {
    quest.rewards =
      chance("reward", quest.id) < 0.15
        ? gear
            .filter((item) => Math.abs(item.level - quest.level) < 12)
            .sort((one, other) => chance(quest.id, one.id) - chance(quest.id, other.id))
            .slice(0, 2)
        : [];
  }
  return { quests, npcs, objects, items, zones };
}

const worlds = new Map();
export function world(flavor = "forever") {
  const isForever = flavor === "forever";
  if (!worlds.has(isForever)) worlds.set(isForever, build(isForever));
  return worlds.get(isForever);
}
