// Plays weeks of evenings at the auction house, in Europe, America and Korea. Three accounts with seven characters on
// two realms scan, fetch mail and log out, sometimes at midnight. The first has Auctionator, the last Auctioneer, the
// second has both. In Mists of Pandaria, a new version of Auctionator has other names for the markets, and leaves the old
// ones in its file. Other players scan, too, the program crashes, the server cannot be reached, and on one evening the
// clock is a year ahead. A simple model knows when each price was really seen. The page, and the prices that the server
// gets, must agree with it.
//
//     node tests/drive/market_evenings.mjs 20 [first world]

import assert from "node:assert/strict";
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { gunzipSync } from "node:zlib";

import { auctionatorDatabase, auctioneerDatabase, auctioneerDay } from "../services/auction_addons.mjs";
import { takeScan } from "../services/market.mjs";
import { clientAt, startProgram } from "./program.mjs";
import { playFromCommandLine, randomOf } from "./season.mjs";
import { signIn } from "./sign_in.mjs";

const [minute, hour, aDay, year] = [60, 3600, 86_400, 365 * 86_400];
const addonEpoch = 1_577_836_800; // Auctionator counts its days from the beginning of 2020
const items = [13468, 12360, 12363, 13463, 13444, 20520];
const extraItems = items.map((itemId) => ({ itemId, name: "", category: null }));
const zones = { "CET-1": 1, PST8: -8, "KST-9": 9 };

const machine = { x64: "x86_64", arm64: "aarch64" }[process.arch];
const clockLibrary = `/usr/lib/${machine}-linux-gnu/faketime/libfaketimeMT.so.1`;

/** The program's clock. The test sets it. */
class Clock {
  constructor(folder, zone) {
    this.file = join(folder, "clock");
    this.environment = {
      TZ: zone,
      LD_PRELOAD: clockLibrary,
      FAKETIME_TIMESTAMP_FILE: this.file,
      FAKETIME_NO_CACHE: "1",
      FAKETIME_DONT_FAKE_MONOTONIC: "1",
      NO_FAKE_STAT: "1",
    };
  }
  set(time) {
    const ahead = (time - Date.now() / 1000).toFixed(3);
    writeFileSync(`${this.file}.new`, ahead.startsWith("-") ? ahead : `+${ahead}`);
    renameSync(`${this.file}.new`, this.file); // replaced at once, because the program may read the file at any time
  }
}

const clockOf = (time) =>
  time ? new Date(time * 1000).toISOString().slice(5, 19).replace("T", " ") : "nobody knows when";

/** The names of a realm's market, today's last. In Classic Era, each faction has one of its own. */
const marketNames = {
  classic_era: (realm) => [`${realm}-Horde`],
  classic: (realm) => [`${realm}-Horde`, realm.replaceAll(" ", "")],
};

class Weeks {
  constructor(world, program, clock, zone) {
    Object.assign(this, { program, clock, zone, random: randomOf(world + 77), story: [] });
    this.flavor = world % 2 ? "classic" : "classic_era";
    this.client = clientAt(join(program.home, "game"), this.flavor);
    const [lake, tower] = [`Old Lake ${world}`, `Tower${world}`];
    this.realms = [lake, tower];
    this.characters = [
      { name: "Alda", account: "ONE", realm: lake },
      { name: "Bero", account: "ONE", realm: tower },
      { name: "Cara", account: "ONE", realm: lake },
      { name: "Dorn", account: "TWO", realm: lake },
      { name: "Edda", account: "TWO", realm: tower },
      { name: "Finn", account: "THREE", realm: lake },
      { name: "Gyda", account: "THREE", realm: tower },
    ];
    /**
     * What the add-ons have in memory. Auctionator: for each realm and item its days and the last price that was seen.
     * Auctioneer: for each realm the present day and what is left of those before.
     */
    this.accounts = {
      ONE: { auctionator: new Map() },
      TWO: { auctionator: new Map(), auctioneer: new Map() },
      THREE: { auctioneer: new Map() },
    };
    this.sightings = new Map(); // by price; every price is used only once, so that it identifies its sighting
    this.sent = new Set();
    this.sentBefore = this.sent; // what the server had at the program's start; it is not asked again at every look
    this.days = new Map(); // for each realm and item the days on which the player can have seen it
    this.time = Math.floor(Date.now() / 1000 / aDay) * aDay - 30 * aDay - zones[zone] * hour;
  }

  call = (command, more) => this.program.call(command, { client: this.client, ...more });
  tell = (what, time = this.time) => void this.story.push(`${clockOf(time)} ${what}`);
  marketOf = (realm) => marketNames[this.flavor](realm).at(-1);
  dayOf = (time) => Math.floor((time + zones[this.zone] * hour - addonEpoch) / aDay);
  endOf = (day) => addonEpoch + (day + 1) * aDay - zones[this.zone] * hour;

  // --- The game ---

  see(realm, item, day, time, more) {
    const sighting = {
      realm,
      item,
      day,
      at: time,
      price: 1000 + ((this.sightings.size * 7919) % 100_003),
      quantity: 1 + this.random.below(90),
      begin: this.endOf(day) - aDay,
    };
    this.sightings.set(sighting.price, Object.assign(sighting, more));
    this.noteDay(sighting, day);
    return sighting;
  }
  noteDay({ realm, item }, day) {
    const key = `${realm}/${item}`;
    this.days.set(key, (this.days.get(key) ?? new Set()).add(day));
  }

  scan({ account, realm }, day, time, wanted) {
    const { auctionator: prices } = this.accounts[account];
    // Days from a wrong clock stay in the file. Until these days have come, the file does not tell on which day an item
    // was seen last.
    const dayless = this.wasAhead ? { latestEnd: Infinity } : {};
    const seen = wanted.map((item) => this.see(realm, item, day, time, dayless));
    for (const sighting of prices ? seen : []) {
      const { item } = sighting;
      const { days } = prices.get(`${realm}/${item}`) ?? { days: {} };
      const { high = 0, low = Infinity, most = 0 } = days[day] ?? {};
      const ofDay = {
        high: Math.max(high, sighting.price),
        low: Math.min(low, sighting.price),
        most: Math.max(most, sighting.quantity),
      };
      prices.set(`${realm}/${item}`, { days: { ...days, [day]: ofDay }, sighting });
    }
    return seen;
  }

  auctionatorText({ auctionator, former }) {
    const realms = {};
    const rows = [...auctionator, ...(former ?? [])];
    for (const [place, [key, { days, sighting }]] of rows.entries()) {
      const [realm, item] = key.split("/");
      const isToday = former && place < auctionator.size;
      const byDay = (member) =>
        Object.fromEntries(Object.entries(days).map(([day, of]) => [day, of[member]]));
      const isLower = ([, { high, low }]) => low < high;
      const lows = Object.fromEntries(
        Object.entries(days)
          .filter(isLower)
          .map(([day, { low }]) => [day, low]),
      );
      (realms[isToday ? this.marketOf(realm) : `${realm} Horde`] ??= {})[item] = {
        m: sighting.price,
        h: byDay("high"),
        l: lows,
        a: byDay("most"),
      };
    }
    return auctionatorDatabase(realms);
  }

  /** Auctioneer begins a day with the first login after the last one has ended. Of each day it keeps the lowest price. */
  noteInAuctioneer({ account, realm }, login, seen) {
    const { auctioneer } = this.accounts[account];
    if (!auctioneer) return;
    const { began, daily, means } = auctioneer.get(realm) ?? { daily: new Map(), means: new Map() };
    if (!(login <= began + auctioneerDay)) {
      for (const [item, { total, pieces, lowest }] of daily) {
        const { days = 0, mean = total / pieces } = means.get(item) ?? {};
        means.set(item, {
          days: days + 1,
          pieces,
          mean: (2 * mean + total / pieces) / 3,
          lowest: lowest.price,
        });
      }
      auctioneer.set(realm, { began: login, daily: new Map(), means });
    }
    const today = auctioneer.get(realm);
    for (const sighting of seen) {
      const { item, price, quantity } = sighting;
      const { total = 0, pieces = 0, lowest = sighting } = today.daily.get(item) ?? {};
      today.daily.set(item, {
        total: total + price * quantity,
        pieces: pieces + quantity,
        lowest: lowest.price < price ? lowest : sighting,
      });
      sighting.latestEnd ??= today.began + aDay;
      sighting.begin = Math.min(sighting.begin, today.began);
      this.noteDay(sighting, this.dayOf(today.began));
    }
  }
  auctioneerText(realms) {
    const rows = (items, row) => Array.from(items, ([id, item]) => ({ id, ...item, ...row(item) }));
    const tables = Array.from(realms, ([realm, { began, daily, means }]) => [
      `${realm}_Horde`,
      {
        began,
        daily: rows(daily, ({ lowest }) => ({ lowest: lowest.price })),
        means: rows(means, ({ mean }) => ({ mean: mean.toFixed(1) })),
      },
    ]);
    return Buffer.from(auctioneerDatabase(Object.fromEntries(tables)));
  }

  /** The files that the game writes at logout, with the sightings that they hold. */
  filesOf(account) {
    const { auctionator, auctioneer } = account;
    const files = [];
    if (auctionator) files.push(["Auctionator", this.auctionatorText(account)]);
    if (auctioneer) files.push(["Auc-Stat-Simple", this.auctioneerText(auctioneer)]);
    return files;
  }
  heldBy({ auctionator = new Map(), former = new Map(), auctioneer = new Map() }) {
    const lowest = [...auctioneer.values()].flatMap(({ daily }) => [...daily.values()]);
    return [
      ...[...auctionator.values(), ...former.values()].map(({ sighting }) => sighting),
      ...lowest.map((item) => item.lowest),
    ];
  }

  /** At logout the game writes each file again, and keeps the old one as a copy. */
  async logOut({ name, account, realm }, time, isWatched) {
    const own = this.accounts[account];
    const folder = join(this.client.path, `WTF/Account/${account}`);
    mkdirSync(join(folder, `${realm}/${name}/SavedVariables`), { recursive: true });
    mkdirSync(join(folder, "SavedVariables"), { recursive: true });
    own.versions = own.versions?.slice(-1);
    for (const [number, [addon, text]] of this.filesOf(own).entries()) {
      const file = join(folder, `SavedVariables/${addon}.lua`);
      const write = (part) => (
        writeFileSync(file, part),
        utimesSync(file, time + 3 * number, time + 3 * number)
      );
      if (existsSync(file)) renameSync(file, `${file}.bak`);
      if (isWatched && number === 0 && existsSync(`${file}.bak`)) {
        let size = Math.floor(text.length * this.random.pick([0.3, 0.6, 0.9]));
        while (text.at(size - 1) === "}".charCodeAt()) --size; // a file that ends like this looks complete
        write(text.subarray(0, size));
        this.tell("looks while the game is writing", time);
        await this.look(time);
      }
      write(text);
    }
    own.versions = [...(own.versions ?? []), { written: time, holds: this.heldBy(own) }];
  }

  // --- The model ---

  /** What the program can know of a price: its day, and the first logout after which it is in the file. */
  learn(now) {
    for (const sighting of this.sightings.values())
      if (sighting.known > now) sighting.known = sighting.earliest = now; // the clock was ahead when the price was seen
    const accounts = Object.values(this.accounts).filter(({ versions }) => versions);
    const hasPrices = accounts.some(({ versions }) => versions.at(-1).holds.length > 0);
    for (const account of accounts) {
      const { versions } = account;
      // Nobody knows when a price was seen that was already in the first file.
      if (!account.isRead)
        for (const sighting of versions[0].holds) sighting.earliest ??= Math.min(sighting.begin, now);
      account.isRead ||= hasPrices; // without any prices, the program remembers nothing
      const latest = Math.min(now, versions.at(-1).written); // each file must be newer than the one before
      for (const { written, holds } of versions)
        for (const sighting of holds) {
          const end = this.endOf(sighting.day);
          sighting.earliest ??= Math.min(written, end, latest);
          sighting.known ??= Math.min(written, sighting.latestEnd ?? end, latest);
          sighting.earliest = Math.min(sighting.earliest, sighting.known);
        }
    }
    this.held = new Set(accounts.flatMap(({ versions }) => versions.at(-1).holds));
  }

  /** A logout takes some seconds. */
  isTimeOf = ({ known, earliest = known }, time) => time >= earliest - 20 && time <= known + 20;

  /** The price that was seen last by any player, as far as it is in the files or on the server. */
  lastSeen(realm, item) {
    const isThere = (one) => this.held.has(one) || one.isOfOthers || this.sentBefore.has(one.price);
    const known = [...this.sightings.values()].filter(
      (one) => one.realm === realm && one.item === item && isThere(one),
    );
    return known.reduce((last, one) => (last && last.known > one.known ? last : one), undefined);
  }

  // --- The program ---

  async look(now = this.time) {
    this.clock.set(now);
    this.learn(now);
    // Often the page is shown before the upload has finished.
    if (this.random.chance(0.5)) for (const realm of this.realms) await this.checkPage(realm);
    if (!this.ahead) await this.upload();
    for (const realm of this.realms) await this.checkPage(realm, now);
  }

  async upload() {
    const { requests, misbehave, forgive } = this.program.outside;
    const asked = requests.length;
    const isAway = this.random.chance(0.1);
    if (isAway) misbehave({ service: "server", path: "/api/v1/upload", status: 503 });
    await this.call("check_market_auto_sync", { realm: null }).catch(({ message }) =>
      assert.match(message, /503/),
    );
    forgive();
    if (isAway) return this.tell("the server is away");
    for (const { path, body } of requests.slice(asked))
      if (path === "/api/v1/upload") this.checkUpload(JSON.parse(gunzipSync(body)));
  }

  checkUpload({ realm, scannedAt, items: uploaded }) {
    for (const { itemId, currentCopper } of uploaded) {
      const sighting = this.sightings.get(currentCopper);
      const { known, at } = sighting;
      const what = `${realm} ${itemId} for ${currentCopper}`;
      const when = `seen ${clockOf(at)}, known ${clockOf(known)}, sent as of ${clockOf(scannedAt)}`;
      assert.ok(this.isTimeOf(sighting, scannedAt), `${what}: ${when}`);
      assert.ok(!this.sent.has(currentCopper), `${what} is sent again: ${when}`);
      assert.equal(this.marketOf(sighting.realm), realm);
      this.sent.add(currentCopper);
    }
  }

  async checkPage(realm) {
    const last = items.map((item) => this.lastSeen(realm, item)).filter(Boolean);
    if (last.length === 0) return;
    const page = await this.call("read_market_snapshot", {
      realm: this.random.pick(marketNames[this.flavor](realm)),
      extraItems,
    });
    for (const { itemId, history } of page.items) {
      const possible = this.days.get(`${realm}/${itemId}`);
      for (const { day } of history)
        assert.ok(possible.has(day), `${realm} ${itemId} has a price of day ${day}, not of ${[...possible]}`);
    }
    const shown = new Map(page.items.map((item) => [item.itemId, this.sightings.get(item.currentCopper)]));
    for (const one of last) {
      const { item, price, known, earliest = known } = one;
      // The server tells the day of a price and not its hour. So a price of the same day may count in the files.
      const countsFrom = this.held.has(one) ? earliest : this.endOf(this.dayOf(one.begin) - 1);
      const other = shown.get(item);
      const told = `${realm} ${item}: ${price} of ${clockOf(known)}, not ${other?.price} of ${clockOf(other?.known)}`;
      assert.ok(other?.price === price || other?.known >= countsFrom - 20, told);
    }
    const newest = last.reduce((one, other) => (one.known > other.known ? one : other));
    const isNewest = (one) =>
      one.realm === realm && one.known >= newest.known && this.isTimeOf(one, page.lastScannedAt);
    const told = `${realm}: updated ${clockOf(page.lastScannedAt)}, not ${clockOf(newest.known)}`;
    assert.ok([...this.sightings.values()].some(isNewest), told);
  }

  /** Kills the program, perhaps before it has written changes that it saves later. */
  async restart() {
    this.program = await this.program.crash();
    this.sentBefore = new Set(this.sent);
    if (this.random.chance(0.5)) return;
    const folder = join(this.program.home, ".config/tallowick");
    for (const name of readdirSync(folder))
      if (/^market-cache-\w+\.json$/.test(name)) rmSync(join(folder, name));
  }

  // --- The player ---

  async othersScan() {
    const realm = this.random.pick(this.realms);
    const day = this.dayOf(this.time);
    const seen = items.map((item) =>
      this.see(realm, item, day, this.time, { known: this.time, isOfOthers: true }),
    );
    const uploaded = seen.map(({ item, price, quantity }) => ({
      itemId: item,
      currentCopper: price,
      availableQty: quantity,
      history: [[day, price, price]],
    }));
    const place = { flavor: this.flavor, region: "us", ruleset: "default", realm: this.marketOf(realm) };
    takeScan({ ...place, scannedAt: this.time, items: uploaded });
    this.tell(`others scan ${realm}`);
  }

  async play(isOpen) {
    // A day of Auctioneer that begins a year ahead lasts a year. Then only Auctionator can tell the right one.
    const playing = this.characters.filter(({ account }) => !this.ahead || account !== "THREE");
    const character = this.random.pick(playing);
    const day = this.dayOf(this.time);
    const login = this.time;
    const isScan = this.random.chance(0.45);
    this.wasAhead ||= this.ahead > 0;
    this.time += (isScan ? 5 + this.random.below(80) : 1 + this.random.below(5)) * minute;
    const wanted = this.random.chance(0.5) ? items : items.filter(() => this.random.chance(0.4));
    this.noteInAuctioneer(character, login, isScan ? this.scan(character, day, this.time, wanted) : []);
    this.time += minute + this.random.below(10 * minute);
    const what = isScan ? `scans ${wanted.length} items` : "fetches mail";
    this.tell(
      `${character.name} (${character.account}, ${character.realm}) ${what}, out ${clockOf(this.time)}`,
      login,
    );
    await this.logOut(character, this.time, isOpen && this.random.chance(0.15));
  }

  async evening(begin) {
    this.time = begin + 7 * hour + this.random.below(2 * hour);
    if (this.random.chance(0.4)) await this.othersScan();
    this.time = begin + 16 * hour + this.random.below(5 * hour);
    const isOpen = this.random.chance(0.8);
    if (isOpen) await this.restart();
    this.ahead = this.random.chance(0.07) ? year : 0;
    if (this.ahead) this.tell("the clock is a year ahead");
    this.time += this.ahead;
    for (
      let left = 1 + this.random.below(6);
      left > 0 && this.time < begin + this.ahead + 28 * hour;
      --left
    ) {
      await this.play(isOpen);
      this.time += minute + this.random.below(40 * minute);
      if (!isOpen) continue;
      this.tell("looks");
      await this.look();
    }
  }

  /** From then on, Auctionator only changes the markets with today's names. */
  updateAuctionator() {
    for (const account of Object.values(this.accounts))
      if (account.auctionator) [account.former, account.auctionator] = [account.auctionator, new Map()];
    this.tell("Auctionator is updated");
  }

  async live(evenings) {
    await signIn(this.program);
    const begin = this.time;
    const updated = this.flavor === "classic" ? this.random.below(evenings) : evenings;
    for (let evening = 0; evening < evenings; ++evening) {
      if (evening === updated) this.updateAuctionator();
      await this.evening(begin + evening * aDay);
    }
  }
}

/** Plays one player's evenings. If the program and the model differ, prints everything that happened. */
export async function playWeeks(world, evenings) {
  const zone = Object.keys(zones)[world % 3];
  const environment = {};
  const program = await startProgram({ environment });
  const clock = new Clock(program.home, zone);
  Object.assign(environment, clock.environment); // used from the program's next start on
  clock.set(Date.now() / 1000);
  const life = new Weeks(world, program, clock, zone);
  try {
    await life.live(evenings);
  } catch (error) {
    error.message = `world ${world} (${zone}): ${error.message.split("\n")[0]}\n  ${life.story.slice(-14).join("\n  ")}`;
    throw error;
  } finally {
    await life.program.end();
  }
}

await playFromCommandLine(import.meta.url, "players", (world) => playWeeks(world, 28));
