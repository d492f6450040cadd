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

const auctioneerTable = (items, write) =>
  items.map((item) => `["${item.id}"] = "${write(item)}",\n`).join("");

/**
 * Auc-Stat-Simple writes realms without blanks, with "_" before the faction. Prices since the time `push` are stored as
 * today's. Later they become part of the mean values.
 */
export const auctioneerDatabase = (realms) =>
  `\nAucAdvancedStatSimpleData = {\n["Version"] = 3,\n["RealmData"] = {\n${Object.entries(realms)
    .map(
      ([realm, { push, daily, means }]) =>
        `["${realm.replace(/[ -]/g, "")}"] = {\n["dailypush"] = ${push},\n["daily"] = {\n${daily}},\n["means"] = {\n${means}},\n},\n`,
    )
    .join("")}},\n}\n`;

/** The entries of one day, as { id, price, quantity }. */
export const auctioneerDay = (items) =>
  auctioneerTable(
    items,
    ({ price, quantity }) => `0@${price * quantity};${quantity};${price};${Math.ceil(quantity / 5)}`,
  );

export function auctioneerFile(realm, faction) {
  const items = auctionHouse(`${realm} ${faction}`, 7).filter(({ id }) => id % 3 === 0);
  const daily = ({ days, quantity }) =>
    `0@${days.at(-1).high * quantity};${quantity};${days.at(-1).low};${Math.ceil(quantity / 5)}`;
  const means = ({ days, quantity }) => {
    const mean = Math.round(days.reduce((sum, { low }) => sum + low, 0) / days.length);
    return `0@7;${quantity * 7};${mean};${mean};${mean};${Math.min(...days.map(({ low }) => low))};${quantity}`;
  };
  const push = marketDay() * 86400 + 1577836800;
  const tables = { daily: auctioneerTable(items, daily), means: auctioneerTable(items, means) };
  return auctioneerDatabase({ [`${realm}_${faction}`]: { push, ...tables } });
}
