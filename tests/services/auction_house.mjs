// An auction house whose prices change from day to day, but are the same in every run. The server uses it for the
// prices of all players, and the auction add-ons' files for the player's own scans.

import { readTable } from "../../tools/guide/tables.mjs";

const things = readTable(new URL("./codex_things.tsv", import.meta.url)).filter(
  ({ market }) => Number(market) > 0,
);

/** The usual prices of items in copper. Some of these items are not in the program's own list. */
const usualPrices = {
  ...Object.fromEntries(things.map(({ id, market }) => [id, Number(market)])),
  12360: 251000, 12363: 182000, 12359: 11800, 14342: 139000, 14256: 52000, 15407: 68000, 8171: 29000, 15409: 31000,
  8150: 4100, 7076: 61000, 7078: 88000, 7080: 79000, 7082: 214000, 12808: 36000, 12803: 31000, 7068: 9100, 7077: 33000,
  12811: 148000, 14344: 49000, 16203: 92000, 13468: 946000, 13463: 10900, 13465: 14200, 13466: 16900, 13467: 12100,
  13464: 7300, 8846: 5900, 13510: 1190000, 13511: 1140000, 13512: 1230000, 13452: 33500, 9206: 21000, 13454: 19800,
  20007: 41000, 13444: 28000, 13446: 9700, 20520: 31500, 13457: 24000, 13458: 21500, 13459: 38000, 13456: 17500,
  3387: 61000, 5634: 26500, 12451: 14000, 12460: 9000, 12820: 13500, 18254: 8100, 20452: 3900, 13931: 2900,
  20749: 89000, 20748: 96000, 12404: 4700, 18262: 52000, 10620: 10400, 3858: 2300, 14047: 1400, 4306: 900, 2589: 120,
  2592: 310, 16204: 14500, 20725: 88000, 17010: 129000, 17011: 241000, 19726: 189000, 14551: 3900000, 12640: 8100000,
  774: 45, 818: 140, 1210: 620, 2770: 190, 2771: 480, 2840: 260, 3860: 2900, 765: 60, 785: 110,
}; // prettier-ignore

/** Additional items of the later games. The letters in the table tell which games have them. */
const traded = readTable(new URL("../../data/game/market-items.tsv", import.meta.url));
const games = readTable(new URL("../../data/game/games.tsv", import.meta.url));
const letterOf = (flavor) => games.find(({ client }) => client === flavor)?.letter ?? "none";
const pricesIn = (flavor) => ({
  ...Object.fromEntries(
    traded
      .filter(({ games }) => flavor !== "classic_era" && games.includes(letterOf(flavor)))
      .map(({ itemId }) => [itemId, 500 + Math.round(chance(Number(itemId)) ** 4 * 2e6)]),
  ),
  ...usualPrices,
});

const secondsPerDay = 86400;
const marketEpoch = 1577836800;
export const marketDay = (time = Date.now() / 1000) => Math.floor((time - marketEpoch) / secondsPerDay);

/** A number between 0 and 1. The same arguments always give the same number. */
function chance(...numbers) {
  let hash = 2166136261;
  for (const number of numbers) hash = Math.imul(hash ^ number, 16777619) ^ (hash >>> 13);
  return (hash >>> 0) / 2 ** 32;
}

const numberOf = (text) => [...text].reduce((sum, character) => sum * 31 + character.codePointAt(0), 7) % 1e6;

/** The items of a realm with their last days, the oldest first: { id, quantity, days: [{ day, low, high }] }. */
export function auctionHouse(realm, days = 30, flavor = "classic_era") {
  const today = marketDay();
  const seed = numberOf(realm.replace(/[ -]/g, "")); // each add-on writes realm names differently
  return Object.entries(pricesIn(flavor)).map(([id, usual]) => {
    const item = Number(id);
    const priceOn = (day) => {
      const season = Math.sin((day + chance(item, seed) * 40) / (4 + chance(item) * 5)) * 0.16;
      return Math.round(
        usual * (0.85 + chance(seed, item) * 0.3) * (1 + season + (chance(item, day, seed) - 0.5) * 0.14),
      );
    };
    return {
      id: item,
      quantity: 1 + Math.floor(chance(item, seed, today) * (usual > 1e5 ? 30 : 900)),
      days: Array.from({ length: days }, (_, at) => {
        const day = today - days + 1 + at;
        const low = priceOn(day);
        return { day, low, high: Math.round(low * (1.02 + chance(day, item) * 0.1)) };
      }),
    };
  });
}

/** The realms on which the sample game's characters use the auction house. */
export const homeRealm = "Sylvanas-Horde";

const scanned = new Map();

/** An item's price on a realm today; undefined if nobody sells it. */
export function onSale(id, realm = homeRealm) {
  const key = `${realm}/${marketDay()}`;
  if (!scanned.has(key)) scanned.set(key, new Map(auctionHouse(realm).map((item) => [item.id, item])));
  return scanned.get(key).get(id);
}
export const priceOf = (id, realm) => onSale(id, realm)?.days.at(-1).low ?? 0;

export const dateOf = (day) =>
  new Date((day * secondsPerDay + marketEpoch) * 1000).toISOString().slice(0, 10);
