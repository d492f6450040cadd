// The saved variables of the auction add-ons. They have exactly the bytes that the add-ons and the game write.

import { auctionHouse, marketDay } from "./auction_house.mjs";

function head(kind, value) {
  if (value < 24) return Buffer.from([(kind << 5) | value]);
  if (value < 256) return Buffer.from([(kind << 5) | 24, value]);
  const bytes = Buffer.alloc(5, (kind << 5) | 26);
  bytes.writeUInt32BE(value, 1);
  return bytes;
}

/** CBOR in the form that Auctionator writes: texts are byte strings, and an empty table is a list. */
function cbor(value) {
  if (typeof value === "number") return head(0, value);
  if (typeof value === "string")
    return Buffer.concat([head(2, Buffer.byteLength(value)), Buffer.from(value)]);
  const entries = Object.entries(value);
  if (entries.length === 0) return head(4, 0);
  return Buffer.concat([head(5, entries.length), ...entries.flat().map(cbor)]);
}

const escapes = { 0x22: '\\"', 0x5c: "\\\\", 0x0a: "\\n", 0x0d: "\\r", 0x00: "\\000" };
const escaped = (bytes) => Buffer.concat(Array.from(bytes, (byte) => Buffer.from(escapes[byte] ?? [byte])));

const byDay = (days, key) => Object.fromEntries(days.map((day) => [day.day, day[key]]));

/** Auctionator keeps three weeks. It only writes "l" if a later scan of the same day found a lower price. */
const auctionatorItems = (realm, flavor) =>
  Object.fromEntries(
    auctionHouse(realm, 21, flavor).map(({ id, quantity, days }) => [
      id,
      {
        m: days.at(-1).low,
        h: byDay(days, "high"),
        l: byDay(days, "low"),
        a: { [days.at(-1).day]: quantity },
      },
    ]),
  );

/** Auctionator's file. It has the items of each realm: `{ "Firemaw Horde": { 2589: { m, h, l, a } } }`. */
export function auctionatorDatabase(realms) {
  const rows = Object.entries(realms).flatMap(([realm, items]) => [
    Buffer.from(`["${realm}"] = "`),
    escaped(cbor({ ...items, version: 2 })),
    Buffer.from('",\n'),
  ]);
  return Buffer.concat([
    Buffer.from('\nAUCTIONATOR_PRICE_DATABASE = {\n["__dbversion"] = 8,\n'),
    ...rows,
    Buffer.from("}\n"),
  ]);
}

export const auctionatorFile = (realms, flavor) =>
  auctionatorDatabase(Object.fromEntries(realms.map((realm) => [realm, auctionatorItems(realm, flavor)])));

/** The add-on's day ends with the first login after this time, in seconds. */
export const auctioneerDay = 57_600;

const auctioneerTable = (items, write) =>
  items.map((item) => `["${item.id}"] = "0@${write(item).join(";")}",\n`).join("");

/** The sum of all prices, the number of pieces, the lowest price and the number of auctions. */
const ofToday = ({ total, pieces, lowest }) => [total, pieces, lowest, Math.ceil(pieces / 5)];
/** The number of days and pieces, the averages of 3, 7 and 14 days, the lowest price and the number of auctions. */
const ofFormerDays = ({ days, pieces, mean, lowest }) => [days, pieces, mean, mean, mean, lowest, days * 3];

/**
 * Auc-Stat-Simple's file. For each realm it has the prices since the time `began` as today's, and what is left of the
 * days before: `{ "Firemaw_Horde": { began, daily, means } }`. Realms are written without blanks.
 */
export const auctioneerDatabase = (realms) =>
  `\nAucAdvancedStatSimpleData = {\n["Version"] = 3,\n["RealmData"] = {\n${Object.entries(realms)
    .map(
      ([realm, { began, daily, means }]) =>
        `["${realm.replace(/[ -]/g, "")}"] = {\n["dailypush"] = ${began + auctioneerDay},\n` +
        `["daily"] = {\n${auctioneerTable(daily, ofToday)}},\n` +
        `["means"] = {\n${auctioneerTable(means, ofFormerDays)}},\n},\n`,
    )
    .join("")}},\n}\n`;

export function auctioneerFile(realm, faction) {
  const items = auctionHouse(`${realm} ${faction}`, 7).filter(({ id }) => id % 3 === 0);
  const lowestOf = (days) => Math.min(...days.map(({ low }) => low));
  return auctioneerDatabase({
    [`${realm}_${faction}`]: {
      began: Math.floor(Date.now() / 1000) - 3600,
      daily: items.map(({ id, days, quantity }) => {
        const { low, high } = days.at(-1);
        return { id, total: high * quantity, pieces: quantity, lowest: low };
      }),
      means: items.map(({ id, days, quantity }) => {
        const mean = Math.round(days.reduce((sum, { low }) => sum + low, 0) / days.length);
        return { id, days: days.length, pieces: quantity * days.length, mean, lowest: lowestOf(days) };
      }),
    },
  });
}
