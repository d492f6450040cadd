// Plays weeks of raids on two clients with the same realm, and follows their logs live in the real window. Live mode
// starts before or after /combatlog, by day or after midnight. In between, the player selects another client, looks at
// another page, or the program crashes. The title is written at any moment, and some players think again about the
// sharing while the program uploads. Sometimes a second group raids on the same evening, or the player closes the program
// during the last upload. After the raid, the player uploads the log by hand, archives it, deletes it or its report.
//
// One client gives each log a name of its own, the other one always writes into the same file. A plain model says which
// report has which fights and who can see them.
//
//     node tests/window/raids.mjs 3 [first number of the dice]

import assert from "node:assert/strict";
import {
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";

import { randomOf } from "../drive/season.mjs";
import { raidLog } from "../services/raid_log.mjs";
import { makeSampleGame } from "../services/sample_game.mjs";
import { makeHome, startDesktop, startProgram, until } from "./harness.mjs";
import { playedClock } from "./played_clock.mjs";

process.env.TZ = "UTC"; // the game writes local time, and the model counts in it

const hour = 3600;
const day = 24 * hour;
const clients = {
  classic: { folder: "_classic_", name: "Mists of Pandaria" },
  classic_era: { folder: "_classic_era_", name: "Classic Era", logName: "WoWCombatLog.txt" },
};
const uploads = { service: "server", path: "/api/v1/logs/upload-raw" };
/** The server's title for a report without one. */
const untitled = (kills = 1) => `Molten Core (${kills} Boss Kills)`;
const choices = ["private", "guild", "public"];
const narrowest = (all) => choices.find((choice) => all.includes(choice));
const two = (number) => String(number).padStart(2, "0");
const minute = (time) => new Date(time * 1000).toISOString().slice(5, 16);
const describe = ({ title, flavor, visibility, fights }) =>
  [title, flavor, visibility, ...fights.map(minute)].join(", ");

class Raids {
  constructor(desktop, number) {
    Object.assign(this, { desktop, random: randomOf(number), followed: null, story: [] });
    // The model: the newest log of each client with its fights, and the reports. A fight is the time of its pull.
    Object.assign(this, { logs: {}, expected: [], afterwards: [] });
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
      const round = (task) => () => void (window.isBetweenRounds || task());
      window.setInterval = (task, ms) =>
        ms === 30_000 ? setInterval(round(task), 500) : setInterval(task, ms);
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

  async choose(selector, visibility) {
    const choose = (list, visibility) => {
      list.value = visibility;
      list.dispatchEvent(new Event("change", { bubbles: true }));
    };
    await this.program.evaluate(choose, await this.program.find(selector), visibility);
  }

  /** The choice for the next upload. Live mode goes on with a report if it is the same as at its last start. */
  share = ({ chosen }) => this.choose(".logs-line select", chosen);

  /**
   * The raid kills a boss. After a new login the game starts a new log. Without one, it continues the log of the week
   * before.
   */
  raid(flavor, boss, isLogin) {
    const now = this.clock.now();
    const [pulled, time] = [now - 600, new Date(now * 1000)];
    const { folder, logName } = clients[flavor];
    const text = raidLog(flavor, new Date(pulled * 1000), [{ boss, fury: 1 }]);
    const leaving = `${text.trimEnd().split("\n").at(-1).split("  ")[0]}  ZONE_CHANGE,1,"Kalimdor",0\r\n`;
    const date = two(time.getUTCMonth() + 1) + two(time.getUTCDate()) + two(time.getUTCFullYear() % 100);
    const ownName = `WoWCombatLog-${date}_${two(time.getUTCHours())}${two(time.getUTCMinutes())}00.txt`;
    const isThere = existsSync(this.logs[flavor]?.path ?? "");
    if (!isThere || (isLogin && !logName))
      this.logs[flavor] = { path: join(this.game, folder, "Logs", logName ?? ownName), fights: [] };
    const { path, fights } = this.logs[flavor];
    // The log must never have a time that the played clock does not know.
    const next = join(this.game, "next-log.txt");
    writeFileSync(next, (isThere && existsSync(path) ? readFileSync(path) : "") + text + leaving);
    utimesSync(next, now, now);
    renameSync(next, path);
    fights.push(pulled);
    return pulled;
  }

  // --- What the server has ---

  async reports() {
    const ask = (query) =>
      this.program.call("logs_fetch_json", { relPathAndQuery: `/api/v1/logs/reports${query}` });
    const lists = await Promise.all(
      Object.keys(clients).map((flavor) => ask(`?flavor=${flavor}&scope=mine`)),
    );
    const codes = lists.flatMap(({ reports }) => reports.map(({ code }) => code));
    return Promise.all(codes.map((code) => ask(`/${code}`)));
  }

  async served() {
    const wanted = this.expected.map(describe).sort();
    const isHour = (one, other) => Math.abs(one - other) < 900;
    const told = ({ startedAt, fights, ...report }) => {
      const begun = fights.map(({ startOffsetMs }) => startedAt + startOffsetMs / 1000);
      const known = this.expected.flatMap(({ fights }) => fights);
      return describe({ ...report, fights: begun.map((at) => known.find((one) => isHour(one, at)) ?? at) });
    };
    let seen;
    const isServed = async () => (seen = (await this.reports()).map(told).sort()).join() === wanted.join();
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

  planned(flavor) {
    const chosen = this.random.pick(choices);
    return { title: untitled(), flavor, chosen, visibility: chosen, fights: [] };
  }

  /** Another raid on the same evening, with a report of its own. The last upload of the first one may still be running. */
  async anotherRaid(flavor, title = "") {
    const report = this.planned(flavor);
    this.tell(`Another raid, ${report.visibility}, "${title}"`);
    if (title) await this.name(report, title);
    await this.share(report);
    await this.follow(flavor);
    this.expected.push(report);
    await this.goOn(report);
    return report;
  }

  async goOn(report) {
    await this.follow(report.flavor);
    this.clock.moveOn(hour);
    report.fights.push(this.raid(report.flavor, 2, this.random.chance(0.3)));
    await this.served();
  }

  /** The player stops live mode and closes the program, which is still sending the last kill. */
  async goToBed() {
    this.tell("Goes to bed at once.");
    await this.stop(true);
    const hasBegun = () => this.desktop.outside.requests.some(({ path }) => path === uploads.path);
    await until("the last upload", hasBegun);
    await this.restart();
  }

  // --- What comes after the raid ---

  /** The player changes something while the next upload runs. */
  async duringUpload(begin, change) {
    const { outside } = this.desktop;
    outside.requests.length = 0;
    outside.misbehave({ ...uploads, delay: 1500, times: 1 });
    await begin();
    await until("the upload", () => outside.requests.some(({ path }) => path === uploads.path));
    await change();
  }

  async makePrivate(report) {
    this.tell("Chooses Private while the program uploads by hand.");
    report.visibility = "private";
    await this.share({ chosen: "private" });
  }

  async makeLivePrivate(report) {
    this.tell("Makes tonight's report private while the program uploads.");
    report.visibility = "private";
    await this.choose(`[aria-label="Who may see tonight's report"]`, "private");
  }

  /** The reports that have fights of the client's newest log. */
  reportsOfLog(flavor) {
    const { fights } = this.logs[flavor];
    return this.expected.filter((report) => report.fights.some((fight) => fights.includes(fight)));
  }

  async uploadByHand(flavor, meanwhile = () => {}) {
    const { program, random } = this;
    const { path, fights } = this.logs[flavor];
    const others = this.reportsOfLog(flavor);
    const [chosen, isArchived] = [random.pick(choices), random.chance(0.5)];
    this.tell(`Uploads the log by hand, ${chosen}${isArchived ? ", with its archive" : ""}`);
    await this.select(flavor);
    await this.program.evaluate(() => void dispatchEvent(new Event("focus")));
    const shown = () => document.querySelector("[aria-label='Combat log']").value;
    await until("the log in the list", async () => (await this.program.evaluate(shown)) === path);
    await this.share({ chosen });
    await program.evaluate((isArchived) => {
      const boxes = [...document.querySelectorAll(".checkbox-row")];
      const { control } = boxes.find(({ textContent }) => textContent.includes("Auto-archive"));
      if (control.checked !== isArchived) control.click();
    }, isArchived);
    const visibility = narrowest([chosen, ...others.map((other) => other.visibility)]);
    const report = { title: untitled(fights.length), flavor, visibility, fights: [...fights], isWhole: true };
    const upload = async () => {
      await program.click("button", "Upload Raw to Cloud");
      if (others.length > 0) await program.click("[role=dialog] button", "Make Another Report");
    };
    await this.duringUpload(upload, () => meanwhile(report));
    // If the server has the same log already, it answers with that report.
    const same = others.find((other) => other.isWhole && other.fights.join() === fights.join());
    if (same) same.visibility = report.visibility;
    else this.expected.push(report);
    await this.served();
    if (isArchived) await until("the archive", () => !existsSync(path));
    if (meanwhile !== this.closeAndStart) await program.click("button", "All Reports");
    return report;
  }

  closeAndStart = async (report) => {
    await this.makePrivate(report);
    this.tell("Closes the program at once.");
    await this.restart();
  };

  async restart() {
    await this.program.closeWindow();
    await this.program.ended();
    this.followed = null;
    await this.start();
    await this.visit("Parses");
  }

  async remove(report) {
    this.tell(`Deletes the report "${report.title}"`);
    const isIt = ({ title, fights }) => title === report.title && fights.length === report.fights.length;
    const { code } = (await this.reports()).findLast(isIt);
    await this.program.paste(".search-input-box input", code);
    await this.program.click(".logs-report-bar button", "Delete");
    await this.program.click("[role=dialog] button", "Delete");
    await this.program.find("button", "Start Live Logging");
    this.expected = this.expected.filter((other) => other !== report);
    await this.served();
  }

  endings = {
    "deletes the report, and another group raids": async (report, title) => {
      await this.remove(report);
      await this.anotherRaid(report.flavor, title);
    },
    "deletes the second group's report, and raids on": async (report, title) => {
      const second = await this.anotherRaid(report.flavor, title);
      await this.stop();
      await this.remove(second);
      await this.anotherRaid(report.flavor);
    },
    "uploads the log by hand, and raids on": async (report) => {
      await this.uploadByHand(report.flavor);
      await this.share(report);
      await this.goOn(report);
    },
    "uploads the log by hand, and thinks again": ({ flavor }) =>
      this.uploadByHand(flavor, (report) => this.makePrivate(report)),
    "closes the program during an upload by hand": async ({ flavor }) => {
      await this.uploadByHand(flavor, this.closeAndStart);
      const text = await this.program.evaluate(() => document.body.innerText);
      assert.doesNotMatch(text, /closed while it uploaded/);
    },
    "closes the program right after another kill": async (report) => {
      await this.follow(report.flavor);
      await this.program.evaluate(() => void (window.isBetweenRounds = true));
      this.clock.moveOn(hour);
      report.fights.push(this.raid(report.flavor, 2));
      await this.restart();
      await this.served();
    },
    "opens the report that the log has": async ({ flavor }) => {
      await this.select(flavor);
      await this.program.click("button", "Upload Raw to Cloud");
      await this.program.click("[role=dialog] button", "Open Report");
      await this.program.find(".logs-report-head");
      await this.program.click("button", "All Reports");
    },
    "archives the log": async ({ flavor }) => {
      const count = this.reportsOfLog(flavor).length;
      await this.select(flavor);
      await this.program.click("button", "Archive Locally");
      const codesOfNewest = () =>
        document.querySelector(".logs-archives tbody tr")?.textContent.match(/#TW/g)?.length;
      await until("the archive", () => !existsSync(this.logs[flavor].path));
      await until("its reports", async () => (await this.program.evaluate(codesOfNewest)) === count);
    },
    "deletes the log": ({ flavor }) => rmSync(this.logs[flavor].path),
  };

  /** Each ending comes once before any comes again. */
  nextEnding() {
    if (this.afterwards.length === 0) this.afterwards = Object.keys(this.endings);
    return this.afterwards.splice(this.random.below(this.afterwards.length), 1)[0];
  }

  async evening(at) {
    const { random } = this;
    const flavor = (this.flavor = random.pick(Object.keys(clients)));
    const hours = random.pick([13, 20, 23.5]);
    const isFollowedFirst = random.chance(0.5);
    const [pause, isLeftOn] = [random.pick(Object.keys(this.breaks)), random.chance(0.3)];
    const [isLogin, isForgotten] = [random.chance(0.6), random.chance(0.15)];
    const named = random.pick(["before the evening", "before the raid", "between two bosses", "at the end"]);
    const hasTwoGroups = random.chance(0.2) && !isLeftOn;
    const isTired = random.chance(0.2) && !isLeftOn && !hasTwoGroups;
    const report = this.planned(flavor);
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
      this.raid(flavor, 2, isLogin);
      await this.uploadByHand(flavor);
      return void (await this.anotherRaid(flavor));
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
    report.fights.push(this.raid(flavor, 0, isLogin));
    if (!this.followed) {
      this.clock.moveOn(hour / 2);
      report.fights.push(this.raid(flavor, 1));
      if (report.title === untitled()) report.title = untitled(2);
    }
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
    const kill = () => void report.fights.push(this.raid(flavor, 1, pause === "crash"));
    if (hasTwoGroups) this.desktop.outside.misbehave({ ...uploads, delay: 1500, times: 1 });
    if (hasTwoGroups || isTired) kill();
    else {
      if (random.chance(0.3)) await this.duringUpload(kill, () => this.makeLivePrivate(report));
      else kill();
      await this.served();
    }
    await nameIt("at the end");
    if (isLeftOn) return; // the title follows when the next evening begins
    if (isTired) await this.goToBed();
    else await this.stop(hasTwoGroups);
    if (hasTwoGroups) {
      await this.anotherRaid(flavor, `Evening ${at}, second group`);
      return;
    }
    await this.served();
    const ending = this.nextEnding();
    this.tell(`The player ${ending}.`);
    await this.endings[ending](report, `Evening ${at}, second group`);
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
