// The server's auction market: what all players' scans make of a realm, and what is uploaded here.

import { gunzipSync } from "node:zlib";

import { auctionHouse, dateOf } from "./auction_house.mjs";

const now = () => Math.floor(Date.now() / 1000);

/** Realms that players have scanned, by flavor: region, ruleset, realm. */
const scannedRealms = {
  classic_era: [
    ["eu", "default", "Lakeshire-Alliance"],
    ["eu", "default", "Firemaw-Horde"],
    ["us", "default", "Whitemane-Horde"],
  ],
  retail: [["eu", "default", "Sylvanas"]],
  forever: [
    ["eu", "pvp", "PvP-Horde"],
    ["eu", "pve", "PvE-Alliance"],
  ],
};

const candle = ({ day, low, high }, qty = null) => ({
  day: dateOf(day),
  open: low,
  high,
  low,
  close: Math.round((low + high) / 2),
  qty,
  samples: 3,
});

const findItems = ({ query }, ids) =>
  auctionHouse(query.get("realm"), Number(query.get("days") ?? 30)).filter(({ id }) => !ids || ids.includes(id));

export const market = ({ forPlayers }) => ({
  "GET /api/v1/realms": ({ query }) =>
    (scannedRealms[query.get("flavor")] ?? []).map(([region, ruleset, realm]) => ({
      region,
      ruleset,
      realm,
      itemCount: auctionHouse(realm).length,
      lastUpdated: now() - 3600,
    })),
  "GET /api/v1/market": (request) => ({
    items: findItems(request).map(({ id, quantity, days }) => ({
      id,
      c: days.at(-1).low,
      q: quantity,
      candles: days.map(({ day, low, high }) => [dateOf(day), low, high, Math.round((low + high) / 2)]),
    })),
    lastUpdated: now() - 3600,
  }),
  "GET /api/v1/candles": (request) => ({
    items: findItems(request, request.query.get("itemIds").split(",").map(Number)).map(({ id, days }) => ({
      itemId: id,
      candles: days.map((day) => candle(day)),
    })),
  }),
  "GET /api/v1/item/:id/candles": (request) => {
    const item = findItems(request, [Number(request.params.id)])[0];
    return { candles: item ? item.days.map((day) => candle(day, item.quantity)) : [] };
  },
  "POST /api/v1/upload": forPlayers(({ body }) => {
    const { items } = JSON.parse(gunzipSync(body));
    return { ok: true, accepted: items.length, day: new Date().toISOString().slice(0, 10) };
  }),
});
