// The server's auction market: prices from all players' scans of a realm, and the scans that are uploaded here.

import { gunzipSync } from "node:zlib";

import { auctionHouse, dateOf } from "./auction_house.mjs";

const now = () => Math.floor(Date.now() / 1000);

/** The realms with prices, by flavor: region, ruleset, realm. */
const scannedRealms = {
  classic_era: [
    ["eu", "default", "Sylvanas-Horde"],
    ["eu", "default", "Firemaw-Horde"],
    ["us", "default", "Whitemane-Horde"],
  ],
  classic_anniversary: [["eu", "default", "Thunderstrike-Horde"]],
  classic: [["eu", "default", "Everlook-Horde"]],
  retail: [["eu", "default", "Sylvanas"]],
  forever: [
    ["eu", "pvp", "PvP-Horde"],
    ["eu", "pve", "PvE-Alliance"],
  ],
};

const isListed = (flavor, realm) => scannedRealms[flavor]?.some((row) => row[2] === realm);

/** Uploaded scans of all other realms. Only the last price of each item is kept. */
const sent = new Map();

/** Stores a player's scan after its upload. */
export function takeScan({ flavor, region, ruleset, realm, scannedAt, items }) {
  if (isListed(flavor, realm)) return;
  const key = `${flavor}/${realm}`;
  if (!sent.has(key)) sent.set(key, { flavor, region, ruleset, realm, items: new Map() });
  const known = sent.get(key).items;
  for (const { itemId, currentCopper, availableQty, history } of items) {
    if (known.get(itemId)?.seen > scannedAt) continue;
    const days = history.map(([day, low, high]) => ({ day, low, high }));
    known.set(itemId, { id: itemId, price: currentCopper, quantity: availableQty, days, seen: scannedAt });
  }
}
const newest = ({ items }) => Math.max(...Array.from(items.values(), ({ seen }) => seen));

/** Each day starts with the last price of the day before, as far as that is between its lowest and highest price. */
function candlesOf({ days, quantity }) {
  let close = days[0].low;
  return days.map(({ day, low, high }) => {
    const open = Math.min(Math.max(close, low), high);
    close = Math.round((low + high) / 2);
    return { day: dateOf(day), open, high, low, close, qty: quantity, samples: 3 };
  });
}

const sentOf = ({ query }) => sent.get(`${query.get("flavor")}/${query.get("realm")}`);

function findItems(request, ids) {
  const { query } = request;
  const items =
    sentOf(request)?.items.values() ??
    auctionHouse(query.get("realm"), Number(query.get("days") ?? 30), query.get("flavor"));
  return Array.from(items).filter(({ id }) => !ids || ids.includes(id));
}

/** "#2589" searches for the item with this id. */
const idsIn = (text) => (text?.startsWith("#") ? [Number(text.slice(1))] : undefined);

export const market = ({ forPlayers }) => ({
  "GET /api/v1/realms": ({ query }) =>
    Object.entries(scannedRealms)
      .filter(([flavor]) => [null, flavor].includes(query.get("flavor")))
      .flatMap(([flavor, realms]) => realms.map((realm) => [flavor, ...realm]))
      .map(([flavor, region, ruleset, realm]) => ({
        flavor,
        region,
        ruleset,
        realm,
        itemCount: auctionHouse(realm, 1, flavor).length,
        lastUpdated: now() - 3600,
      }))
      .concat(
        Array.from(sent.values(), ({ items, ...place }) => ({
          ...place,
          itemCount: items.size,
          lastUpdated: newest({ items }),
        })).filter(({ flavor }) => [null, flavor].includes(query.get("flavor"))),
      ),
  "GET /api/v1/market": (request) => ({
    items: findItems(request, idsIn(request.query.get("q"))).map(({ id, price, quantity, days }) => ({
      id,
      c: price ?? days.at(-1).low,
      q: quantity,
      candles: days.map(({ day, low, high }) => [dateOf(day), low, high, Math.round((low + high) / 2)]),
    })),
    lastUpdated: sentOf(request) ? newest(sentOf(request)) : now() - 3600,
  }),
  "GET /api/v1/candles": (request) => ({
    items: findItems(request, request.query.get("itemIds").split(",").map(Number)).map((item) => ({
      itemId: item.id,
      candles: candlesOf(item),
    })),
  }),
  "GET /api/v1/item/:id/candles": (request) => {
    const item = findItems(request, [Number(request.params.id)])[0];
    return { candles: item ? candlesOf(item) : [] };
  },
  "POST /api/v1/upload": forPlayers(({ body }) => {
    const scan = JSON.parse(gunzipSync(body));
    takeScan(scan);
    return { ok: true, accepted: scan.items.length, day: new Date().toISOString().slice(0, 10) };
  }),
});
