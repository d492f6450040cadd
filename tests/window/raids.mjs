// Plays weeks of raids on two clients with the same realm, and follows their logs live in the real window. Live mode
// starts before or after /combatlog, by day or after midnight. In between, the player selects another client, looks at
// another page, or the program crashes. The title is written at any moment. Sometimes a second group raids on the same
// evening, or the player closes the program during the last upload. Each raid must have exactly one report, with the
// right game, title, fights and sharing, and later ones must not change it.
//
//     node tests/window/raids.mjs 3 [first number of the dice]

import assert from "node:assert/strict";
import { appendFileSync, readdirSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";

import { randomOf } from "../drive/season.mjs";
import { raidLog } from "../services/raid_log.mjs";
import { makeSampleGame } from "../services/sample_game.mjs";
import { makeHome, startDesktop, startProgram, until } from "./harness.mjs";
import { playedClock } from "./played_clock.mjs";

const hour = 3600;
const day = 24 * hour;
const clients = {
  classic: { folder: "_classic_", name: "Mists of Pandaria" },
  classic_era: { folder: "_classic_era_", name: "Classic Era" },
};
const uploads = { service: "server", path: "/api/v1/logs/upload-raw" };
/** The server's title for a report without one. */
const untitled = "Molten Core (1 Boss Kills)";
const two = (number) => String(number).padStart(2, "0");

class Raids {
  constructor(desktop, number) {
    Object.assign(this, { desktop, random: randomOf(number), followed: null, expected: [], story: [] });
    this.logs = {};
    this.clock = playedClock(desktop);
    this.home = makeHome({ config: { customPaths: [], defaultChannel: "release", closeToTray: false } });
    this.game = makeSampleGame(this.home);
    const longAgo = this.clock.now() - 30 * day;
    for (const { folder } of Object.values(clients)) {
      const logs = join(this.game, folder, "Logs");
      for (const name of readdirSync(logs)) utimesSync(join(logs, name), longAgo, longAgo);
    }
  }

  async start() {
    const desktop = this.clock.on(this.desktop);
    desktop.environment.NO_FAKE_STAT = "1"; // the logs keep the times of their evenings
    this.program = await startProgram(desktop, { home: this.home });
    await this.program.find(".nav-badge.accent");
    await this.program.evaluate(() => {
      const { setInterval } = window;
      // Live mode looks for news every 30 seconds; here it does so twice a second.
      window.setInterval = (task, ms) => setInterval(task, ms === 30_000 ? 500 : ms);
    });
  }

  tell(what) {
    this.story.push(`${new Date(this.clock.now() * 1000).toISOString().slice(0, 16)}: ${what}`);
  }

  // --- What the player does ---

  async select(flavor) {
    const { name } = clients[flavor];
    const chosen = () => document.querySelector(".client-picker-btn .client-name").textContent;
    if ((await this.program.evaluate(chosen)).includes(name)) return;
    await this.program.click(".client-picker-btn");
    await this.program.click(".client-item .client-name", name);
    await until(name, async () => (await this.program.evaluate(chosen)).includes(name));
  }

  async visit(page) {
    await this.program.click(".nav-item", page);
    if (page !== "Parses") this.followed = null; // live mode ends when the player leaves its page
  }

  async follow(flavor) {
    if (this.followed === flavor) return;
    if (this.followed) await this.stop();
    await this.select(flavor);
    await this.program.click("button", "Start Live Logging");
    await this.program.find("button", "Stop Live Log");
    this.followed = flavor;
  }

  /** A hasty player does not wait for the last upload. */
  async stop(isHasty = false) {
    await this.program.click("button", "Stop Live Log");
    await this.program.find("button", "Start Live Logging");
    const isSending = () => document.body.innerText.includes("Sending what came last");
    if (!isHasty) await until("the last upload", async () => !(await this.program.evaluate(isSending)));
    this.followed = null;
  }

  async name(report, title) {
    await this.program.paste("[aria-label='Title of the report']", title);
    report.title = title;
  }

  async share({ visibility }) {
    const choose = (list, visibility) => {
      list.value = visibility;
      list.dispatchEvent(new Event("change", { bubbles: true }));
    };
    await this.program.evaluate(choose, await this.program.find(".logs-line select"), visibility);
  }

  /**
   * The raid kills a boss. After a new login the game starts a new log. Without one, it continues the log of the week
   * before.
   */
  raid(flavor, boss, isLogin) {
    const now = this.clock.now();
    const time = new Date(now * 1000);
    const text = raidLog(flavor, new Date((now - 600) * 1000), [{ boss, fury: 1 }]);
    if (isLogin || !this.logs[flavor]) {
      const date = two(time.getUTCMonth() + 1) + two(time.getUTCDate()) + two(time.getUTCFullYear() % 100);
      const name = `WoWCombatLog-${date}_${two(time.getUTCHours())}${two(time.getUTCMinutes())}00.txt`;
      this.logs[flavor] = join(this.game, clients[flavor].folder, "Logs", name);
      writeFileSync(this.logs[flavor], text);
    } else appendFileSync(this.logs[flavor], text);
    utimesSync(this.logs[flavor], now, now);
  }

  // --- What the server has ---

  async reports() {
    const lists = Object.keys(clients).map(async (flavor) => {
      const relPathAndQuery = `/api/v1/logs/reports?flavor=${flavor}&scope=mine`;
      return (await this.program.call("logs_fetch_json", { relPathAndQuery })).reports;
    });
    return (await Promise.all(lists))
      .flat()
      .map(({ flavor, title, visibility, bossKills }) => [title, flavor, visibility, bossKills].join(", "))
      .sort();
  }

  async served() {
    const wanted = this.expected
      .map(({ title, flavor, visibility, kills }) => [title, flavor, visibility, kills].join(", "))
      .sort();
    let seen;
    const isServed = async () => (seen = await this.reports()).join() === wanted.join();
    await until("the reports", isServed).catch(() => assert.deepEqual(seen, wanted));
  }

  // --- What comes between two bosses ---

  breaks = {
    nothing: () => {},
    anotherClient: async (flavor) => {
      await this.select(Object.keys(clients).find((other) => other !== flavor));
    },
    anotherPage: async () => {
      await this.visit("Addons");
      await this.breaks.anotherClient(this.flavor);
      await this.visit("Parses");
    },
    crash: async () => {
      for (const id of await this.program.processes("tallowick")) process.kill(id, "SIGKILL");
      await this.program.ended();
      this.followed = null;
      await this.start();
      await this.visit("Parses");
    },
  };

  /**
   * An evening with two groups: the player stops, and starts again with another title. The last upload of the first
   * group may still be running.
   */
  async secondGroup(at, flavor) {
    const { random } = this;
    const visibility = random.pick(["public", "guild", "private"]);
    const report = { title: untitled, flavor, visibility, kills: 1 };
    this.tell(`A second group, ${visibility}`);
    await this.name(report, `Evening ${at}, second group`);
    await this.share(report);
    await this.follow(flavor);
    this.clock.moveOn(hour);
    this.raid(flavor, 2, random.chance(0.3));
    this.expected.push(report);
    await this.served();
  }

  /** The player stops live mode and closes the program, which is still sending the last kill. */
  async goToBed() {
    this.tell("Goes to bed at once.");
    await this.stop(true);
    const hasBegun = () => this.desktop.outside.requests.some(({ path }) => path === uploads.path);
    await until("the last upload", hasBegun);
    await this.program.closeWindow();
    await this.program.ended();
    await this.start();
    await this.visit("Parses");
  }

  async evening(at) {
    const { random } = this;
    const flavor = (this.flavor = random.pick(Object.keys(clients)));
    const hours = random.pick([13, 20, 23.5]);
    const isFollowedFirst = random.chance(0.5);
    const [pause, isLeftOn] = [random.pick(Object.keys(this.breaks)), random.chance(0.4)];
    const [isLogin, isForgotten] = [random.chance(0.6), random.chance(0.15)];
    const named = random.pick(["before the evening", "before the raid", "between two bosses", "at the end"]);
    const hasTwoGroups = random.chance(0.3) && !isLeftOn;
    const isTired = random.chance(0.3) && !isLeftOn && !hasTwoGroups;
    const report = {
      title: untitled,
      flavor,
      visibility: random.pick(["public", "guild", "private"]),
      kills: 1,
    };
    const midnight = this.clock.now() - (this.clock.now() % day) + random.pick([1, 2, 3]) * day;
    this.clock.set(midnight + hours * hour);
    this.tell(
      `${flavor}, ${report.visibility}, ${isLogin ? "new" : "same"} log, ${isFollowedFirst ? "live" : "log"} first, then ${pause}, named ${named}`,
    );
    const nameIt = async (when) => {
      if (when !== named) return;
      await this.select(flavor);
      await this.name(report, `Evening ${at}`);
    };

    if (isForgotten) {
      this.tell("Nobody thinks of live mode.");
      if (this.followed) await this.stop();
      return this.raid(flavor, 2, isLogin);
    }
    await this.select(flavor);
    await this.share(report);
    if (named === "before the evening") {
      await this.name(report, `Evening ${at}`);
      await this.visit("Addons");
      await this.visit("Parses");
    }
    if (isFollowedFirst) await this.follow(flavor);
    await nameIt("before the raid");
    this.raid(flavor, 0, isLogin);
    await this.follow(flavor);
    this.expected.push(report);
    await this.served();

    await this.breaks[pause](flavor);
    this.clock.set(midnight + (hours + 1.5) * hour);
    await this.follow(flavor);
    await nameIt("between two bosses");
    if (isTired) {
      this.desktop.outside.requests.length = 0;
      this.desktop.outside.misbehave({ ...uploads, isCutOff: true, times: 1 });
    }
    this.raid(flavor, 1, pause === "crash");
    report.kills = 2;
    if (hasTwoGroups) this.desktop.outside.misbehave({ ...uploads, delay: 1500, times: 1 });
    else if (!isTired) await this.served();
    await nameIt("at the end");
    if (isLeftOn) return; // the title follows when the next evening begins
    if (isTired) await this.goToBed();
    else await this.stop(hasTwoGroups);
    if (hasTwoGroups) await this.secondGroup(at, flavor);
    await this.served();
  }

  async play(evenings) {
    await this.start();
    await this.program.signIn();
    await this.visit("Parses");
    for (let at = 1; at <= evenings; ++at) await this.evening(at);
  }
}

/** Plays this many evenings, three a week. If a report is wrong, prints everything that happened. */
export async function playRaids(desktop, evenings, number) {
  const raids = new Raids(desktop, number);
  try {
    await raids.play(evenings);
  } catch (error) {
    await raids.program
      ?.screenshot(join(desktop.folder, "..", `tallowick-raids-${number}.png`))
      .catch(() => {});
    const story = raids.story.slice(-4).join("\n");
    throw new Error(`raids ${number}: ${error.message}\n${story}`, { cause: error });
  }
  return raids.story;
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  const [weeks = 3, number = 1] = process.argv.slice(2).map(Number);
  const desktop = await startDesktop();
  const story = await playRaids(desktop, 3 * weeks, number).then(
    (evenings) => [...evenings, "Each evening has its report."],
    ({ message }) => [message],
  );
  await desktop.end();
  console.log(story.join("\n"));
  process.exit(story.length > 1 ? 0 : 1);
}
