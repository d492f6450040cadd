import redrawnMaps from "../../../data/guide/redrawn_maps.json";
import { apiBase } from "./http";
import type { Game } from "./records";
import { withQuery } from "./web";

// The addresses of pictures, the best one first. The page tries them one after another.

/** First the game maker's own server, then a public one that also has pictures of earlier versions. */
const renderHost = "https://render.worldofwarcraft.com";
const imageHost = "https://wow.zamimg.com";

/** An icon's name without folder and ending: "Interface\\Icons\\INV_Sword_04.blp" becomes "inv_sword_04". */
function iconSlug(value: string): string {
  const file = value.trim().replaceAll("\\", "/").split("/").at(-1)!;
  const name = file
    .replace(/\.(blp|tga|jpe?g|png)$/i, "")
    .trim()
    .toLowerCase();
  return /^\d*$/.test(name) ? "" : name.replace(/[^a-z0-9_-]/g, "");
}

/** The icon may be given by its name, its file in the game, its number or an address. */
export function iconUrls(value: string | null | undefined): string[] {
  const icon = (value ?? "").trim();
  if (!icon || icon === "0") return [];
  if (/^https?:\/\//i.test(icon)) return [icon];
  if (/^\d+$/.test(icon)) return [`${apiBase()}/api/v1/db/icon/${icon}`];
  const slug = iconSlug(icon);
  if (!slug) return [];
  return [
    `${renderHost}/us/icons/56/${slug}.jpg`,
    `${apiBase()}/api/v1/db/icon/${slug}`,
    `${imageHost}/images/wow/icons/large/${slug}.jpg`,
  ];
}

/** The game's numbers for the maps of its zones. */
const zoneMapIds: Record<string, number> = {
  "dun morogh": 1,
  badlands: 3,
  "blasted lands": 4,
  "swamp of sorrows": 8,
  duskwood: 10,
  wetlands: 11,
  "elwynn forest": 12,
  "hillsbrad foothills": 267,
  "western plaguelands": 28,
  "stranglethorn vale": 33,
  "northern stranglethorn": 33,
  "the cape of stranglethorn": 5287,
  "alterac mountains": 36,
  "loch modan": 38,
  westfall: 40,
  "deadwind pass": 41,
  "redridge mountains": 44,
  "arathi highlands": 45,
  "burning steppes": 46,
  "the hinterlands": 47,
  hinterlands: 47,
  "searing gorge": 51,
  "tirisfal glades": 85,
  "silverpine forest": 130,
  "eastern plaguelands": 139,
  undercity: 1497,
  "stormwind city": 1519,
  stormwind: 1519,
  ironforge: 1537,
  "eversong woods": 3430,
  ghostlands: 3433,
  "silvermoon city": 3487,
  "isle of quel'danas": 4080,
  durotar: 14,
  "dustwallow marsh": 15,
  azshara: 16,
  "the barrens": 17,
  "northern barrens": 17,
  "southern barrens": 4709,
  teldrassil: 141,
  darkshore: 148,
  mulgore: 215,
  ashenvale: 331,
  feralas: 357,
  felwood: 361,
  "thousand needles": 400,
  desolace: 405,
  "stonetalon mountains": 406,
  tanaris: 440,
  "un'goro crater": 490,
  "ungoro crater": 490,
  moonglade: 493,
  hyjal: 616,
  "mount hyjal": 616,
  "hyjal summit": 616,
  winterspring: 618,
  silithus: 1377,
  orgrimmar: 1637,
  "thunder bluff": 1638,
  darnassus: 1657,
  "azuremyst isle": 3524,
  "bloodmyst isle": 3525,
  "the exodar": 3557,
  "hellfire peninsula": 3483,
  nagrand: 3518,
  "terokkar forest": 3519,
  "shadowmoon valley": 3520,
  zangarmarsh: 3521,
  "blade's edge mountains": 3522,
  netherstorm: 3523,
  "shattrath city": 3703,
  "borean tundra": 3537,
  "howling fjord": 495,
  dragonblight: 65,
  "grizzly hills": 394,
  "zul'drak": 66,
  "sholazar basin": 3711,
  "the storm peaks": 67,
  icecrown: 210,
  dalaran: 4395,
  "the jade forest": 5785,
  "valley of the four winds": 5805,
  "krasarang wilds": 6138,
  "kun-lai summit": 5841,
  "townlong steppes": 5881,
  "dread wastes": 6134,
  "vale of eternal blossoms": 5840,
};

/**
 * The number of a zone's map. Also finds names that are longer or shorter than the known one, such as "Stormwind Keep"
 * and "Jade Forest".
 */
function zoneMapId(zone: string): number | undefined {
  const name = zone.toLowerCase();
  const near = Object.entries(zoneMapIds).find(([known]) => known.includes(name) || name.includes(known));
  return zoneMapIds[name] ?? near?.[1];
}

const hyjal = 616;
const firstOutland = 3400;
const redrawn = new Map(Object.entries(redrawnMaps).map(([zone, map]) => [zoneMapId(zone), map]));

/**
 * Where a picture lies on its zone's map. WoW Forever drew some maps anew, mostly with more land around, but the public
 * pictures still show the older maps.
 */
export function pictureFrame(address: string, zone: string, game?: Game) {
  const map = game === "forever" && address.startsWith(imageHost) && redrawn.get(zoneMapId(zone));
  if (!map) return {};
  const [[left, width], [top, height]] = [map.x, map.y] as [[number, number], [number, number]];
  return { left: `${left}%`, top: `${top}%`, width: `${100 * width}%`, height: `${100 * height}%` };
}

/** Give a floor only if the zone has several. */
export function zoneMapImageUrls(zoneName: string, floor?: number, uiMapId?: number): string[] {
  const zone = zoneName.trim();
  if (!zone && !uiMapId) return [];
  const own = apiBase() + withQuery("/api/v1/db/zone-map", { zone, floor, ui_map_id: uiMapId });
  const id = zone && zoneMapId(zone);
  if (!id) return [own];
  const current = `${imageHost}/images/wow/maps/enus/normal/${id}.jpg`;
  const classic = `${imageHost}/images/wow/classic/maps/enus/normal/${id}.jpg`;
  return id === hyjal || id >= firstOutland ? [own, current, classic] : [own, classic, current];
}
