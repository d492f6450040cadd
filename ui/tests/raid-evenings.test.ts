import { afterEach, expect, test, vi } from "vitest";
import type { Visibility } from "../src/bridge/reports";
import { FakeCore } from "./fake-core";
import { freshStores } from "./interface";

// Plays random raid nights: the player chooses who can see the report, writes titles, starts and stops live mode, uploads
// the log by hand and changes reports on the web site. The server fails, its answers are lost, and the program is killed.
// A plain model tells which reports there must be in the end, with which bosses, and who can see them.
//
//     EVENINGS=500 npx vitest run tests/raid-evenings.test.ts

const evenings = Number(import.meta.env.EVENINGS ?? 30);
const first = Number(import.meta.env.FIRST ?? 1);

function randomOf(seed: number) {
  let state = seed * 7919 + 1;
  const next = () => (state = (state * 48271) % 2147483647) / 2147483647;
  const below = (count: number) => Math.floor(next() * count);
  return {
    chance: (part: number) => next() < part,
    pick: <Item>(list: readonly Item[]) => list[below(list.length)]!,
  };
}

const reach: Visibility[] = ["private", "guild", "public"];
const isFewer = (one: Visibility, other: Visibility) => reach.indexOf(one) < reach.indexOf(other);
const fewest = (all: Visibility[]) => reach.find((one) => all.includes(one))!;
const sharing = (visibility: Visibility) => ({ visibility, guildId: visibility === "guild" ? 7 : null });

type Wishes = Record<string, any>;
const bytesOfFight = 100;

/** The fights from this one on are of the raid for which live mode is started then. */
function beginOfRaid(times: readonly number[], start: number): number {
  const isLong = (from: number, to = start) => to - from > 3600;
  return times.findLastIndex((time, at) => isLong(time) && isLong(time, times[at + 1])) + 1;
}

interface ServedReport {
  code: string;
  title: string;
  visibility: Visibility;
  guildId: number | null;
  bosses: Set<number>;
  /** The server recognises the bytes that it has got last. */
  bytes: string;
}

/** The log service, as far as it decides who can see what. */
class Server {
  reports: ServedReport[] = [];
  trouble: "" | "fails" | "loses answers" | "is away" = "";

  private find = (address: string) =>
    this.reports.find(({ code }) => address.includes(code)) ??
    Promise.reject(Object.assign(new Error("Gone."), { kind: "missing" }));

  private answer = ({ bosses, ...report }: ServedReport) => ({
    ...report,
    fights: [...bosses].map((fightId) => ({ fightId })),
  });

  /** In trouble, a request may have been carried out all the same. */
  async ask<Result>(act: () => Result | Promise<Result>): Promise<Result> {
    if (this.trouble === "is away") throw Object.assign(new Error("No connection."), { kind: "offline" });
    if (this.trouble === "fails") throw new Error("The server returned HTTP 503");
    const result = await act();
    if (this.trouble === "loses answers") throw Object.assign(new Error("Cut off."), { kind: "offline" });
    return result;
  }

  read = ({ relPathAndQuery }: Wishes) =>
    relPathAndQuery.endsWith("/guilds")
      ? { guilds: [{ id: 7, name: "Emberwatch", realm: "" }] }
      : this.ask(async () => this.answer(await this.find(relPathAndQuery)));

  change = ({ relPathAndQuery, body }: Wishes) =>
    this.ask(async () =>
      this.answer(Object.assign(await this.find(relPathAndQuery), sharing(body.visibility))),
    );

  store({ reportCode, title, visibility }: Wishes, bosses: number[], bytes: string) {
    const same = this.reports.find((report) => report.bytes === bytes);
    if (same) {
      if (title && reportCode === same.code) same.title = title;
      return { ...this.of(same), deduplicated: true };
    }
    const code = reportCode ?? `TW${String(this.reports.length).padStart(10, "0")}`;
    const known = this.reports.find((report) => report.code === code);
    const report = {
      code,
      title: title ?? known?.title ?? "",
      ...sharing(visibility),
      bosses: new Set([...(known?.bosses ?? []), ...bosses]),
      bytes,
    };
    this.reports = [...this.reports.filter((other) => other !== known), report];
    return this.of(report);
  }
  private of = (report: ServedReport) => ({
    code: report.code,
    overview: this.answer(report),
    newFightsAdded: 1,
  });
}

/** A group that raids with live mode, or an upload by hand, as the model sees it. */
interface Group {
  bosses: number[];
  visibility: Visibility;
  /** The choice for uploads at the last start. */
  chosen: Visibility;
  /** Null until Stop or the first upload: the report then gets what is in the field. */
  title: string | null;
  /** Whether the program knows that the server has the report. */
  isKnown: boolean;
  isByHand?: boolean;
}

class Evening {
  random;
  server = new Server();
  story: string[] = [];
  /** The number of each boss in the log, and when it died. */
  bosses: number[] = [];
  times: number[] = [];
  groups: Group[] = [];
  isLive = false;
  choice: Visibility = "public";
  field = "";
  /** Bosses that were killed while live mode was off. They are in the report that is continued or begins next. */
  unfollowed: number[] = [];
  stores!: Awaited<ReturnType<Evening["startProgram"]>>;
  quit = () => {};
  path = "/a.txt";

  constructor(seed: number) {
    this.random = randomOf(seed);
  }

  get current(): Group | undefined {
    return this.groups.findLast(({ isByHand }) => !isByHand);
  }

  async startProgram(kept: Record<string, string> = {}) {
    const core = new FakeCore();
    const { invoke } = core;
    let isKilled = false;
    this.quit = () => (isKilled = true);
    const never = new Promise<never>(() => {});
    core.invoke = async (name, args) => {
      if (isKilled) return never;
      try {
        const answer = await invoke(name, args);
        return isKilled ? never : answer;
      } catch (failure) {
        if (isKilled) return never;
        throw failure;
      }
    };
    const { account, page, toast } = await freshStores(core);
    Object.assign(localStorage, kept);
    const size = () => this.bosses.length * bytesOfFight;
    const upload = async (wishes: Wishes) => {
      const { begin, end } = wishes.part ?? { begin: 0, end: size() };
      const bosses = this.bosses.slice(begin / bytesOfFight, end / bytesOfFight);
      const store = () => this.server.store(wishes, bosses, `${begin}-${end}`);
      if (this.isSlow) {
        this.onItsWay.add(store);
        await new Promise((resolve) => setTimeout(resolve, 50_000));
        this.onItsWay.delete(store);
      }
      const answer = await this.server.ask(store);
      if (!isKilled && wishes.part) this.heardOf(bosses);
      return answer;
    };
    Object.assign(core.answers, {
      inspect_local_combat_logs: () => ({
        logsDir: "",
        archiveDir: "",
        files: size()
          ? [
              {
                path: this.path,
                fileName: "a.txt",
                sizeBytes: size(),
                modifiedUnix: this.times.at(-1)!,
                firstLine: "First",
              },
            ]
          : [],
        archives: [],
      }),
      find_log_begin: ({ from, startUnix }: Wishes) => {
        const rest = this.times.slice(from / bytesOfFight);
        return { place: from + beginOfRaid(rest, startUnix) * bytesOfFight, startedAt: startUnix };
      },
      find_log_evenings: ({ known }: Wishes) => [{ ...known, end: size() }],
      upload_local_combat_log: upload,
      logs_fetch_json: this.server.read,
      server_api_request: this.server.change,
      is_wow_running: () => false,
      get_tallowick_auth_status: () => ({ loggedIn: true, user: { id: 1, battletag: "Me#1" } }),
    });
    account.status.set({ loggedIn: true, user: { id: 1, battletag: "Me#1" } } as never);
    page.goTo("parses");
    const stores = {
      toast,
      ...(await import("../src/state/question")),
      choice: await import("../src/state/logs/choice"),
      files: await import("../src/state/logs/files"),
      live: await import("../src/state/logs/live"),
      tonight: await import("../src/state/logs/tonight"),
      upload: await import("../src/state/logs/upload"),
    };
    stores.upload.archivesAfterUpload.value = false;
    return stores;
  }

  /** While the line is slow, an upload takes longer than a round. If the program is killed, it may still arrive. */
  isSlow = false;
  onItsWay = new Set<() => unknown>();

  /** Time passes. As in the program, what could not be sent is tried again every 30 seconds. */
  async pass(seconds = 30): Promise<void> {
    for (let at = 0; at < seconds; at += 30) {
      await vi.advanceTimersByTimeAsync(30_000);
      void this.stores.live.sendRest();
      await vi.advanceTimersByTimeAsync(10);
    }
  }

  /** The program has heard that the server has these bosses of a live report. */
  heardOf(bosses: number[]): void {
    const group = this.groups.find((group) => !group.isByHand && group.bosses.includes(bosses.at(-1)!));
    if (!group || group.isKnown) return;
    group.isKnown = true;
    if (group === this.current && this.isLive) group.title = this.field;
    group.title ??= this.field;
    if (group.title === this.field) this.field = "";
  }

  /** The last upload may take a while after Stop. */
  async untilQuiet(): Promise<void> {
    const { live, tonight } = this.stores;
    while (live.syncing.value || live.starting.value || tonight.stopping.value) await this.pass();
  }

  // --- What can happen ---

  actions = {
    choose: async () => {
      const chosen = this.random.pick(reach.filter((one) => one !== this.choice));
      this.story.push(`chooses ${chosen} for uploads`);
      this.choice = chosen;
      for (const group of this.groups) {
        if (!group.isKnown && isFewer(chosen, group.visibility)) group.visibility = group.chosen = chosen;
      }
      if (this.isLive && this.current!.visibility === chosen) this.current!.chosen = chosen;
      this.stores.choice.visibility.value = chosen;
    },
    write: async () => {
      const title = this.random.pick(["Pug", "Guild"]);
      this.story.push(`writes ${title}`);
      if (this.isLive && this.current!.isKnown) this.current!.title = title;
      else this.field = title;
      this.stores.tonight.title.write(title);
    },
    toggle: async () => {
      if (!this.isLive) await this.untilQuiet();
      this.story.push(this.isLive ? "Stop" : "Start");
      if (this.isLive) {
        if (!this.current!.isKnown) this.current!.title = this.field;
        this.isLive = false;
        if (this.current!.bosses.length === 0)
          this.groups = this.groups.filter((one) => one !== this.current);
      } else this.begin();
      this.stores.live.toggle();
      await vi.advanceTimersByTimeAsync(10);
    },
    kill: async () => {
      const boss = this.bosses.length + 1;
      this.story.push(`boss ${boss} dies`);
      this.bosses.push(boss);
      this.times.push(Math.floor(Date.now() / 1000));
      (this.isLive ? this.current!.bosses : this.unfollowed).push(boss);
      await this.pass();
    },
    share: async () => {
      const wished = this.random.pick(reach);
      if (!this.isLive) return;
      this.story.push(`shares tonight's report: ${wished}`);
      const { visibility, isKnown } = this.current!;
      const isTold = !isKnown || this.server.trouble === "" || isFewer(wished, visibility);
      if (isTold) this.current!.visibility = wished;
      await this.stores.tonight.shareTonight(sharing(wished));
    },
    changeOnWebSite: async () => {
      const wished = this.random.pick(reach);
      if (!this.current?.isKnown || this.server.trouble) return;
      await this.pass(600); // until the server has heard everything
      this.story.push(`changes the last report on the web site: ${wished}`);
      const isIt = ({ bosses }: ServedReport) => [...bosses].join() === this.current!.bosses.join();
      const served = this.server.reports.find(isIt)!;
      Object.assign(served, sharing(wished));
      this.current.visibility = wished;
      await this.pass();
    },
    uploadByHand: async () => {
      if (this.bosses.length === 0 || this.server.trouble) return;
      this.isSlow = false;
      await this.pass(3600);
      this.story.push("uploads the log by hand");
      const bytes = `0-${this.bosses.length * bytesOfFight}`;
      const same = this.server.reports.find((report) => report.bytes === bytes);
      const known = this.groups.filter(({ bosses }) => bosses.length > 0);
      const visibility = fewest([this.choice, ...known.map((group) => group.visibility)]);
      const isSame = (group: Group) => same && [...same.bosses].join() === group.bosses.join();
      if (same) this.groups.filter(isSame).forEach((group) => (group.visibility = visibility));
      else {
        const bosses = [...this.bosses];
        const title = this.field;
        this.groups.push({ bosses, visibility, chosen: visibility, title, isKnown: true, isByHand: true });
        this.unfollowed = [];
      }
      this.field = "";
      await this.stores.files.rescan(); // as when the player returns to the window
      void this.stores.upload.uploadLog();
      await vi.advanceTimersByTimeAsync(10);
      if (this.stores.question.value) this.stores.agree();
      await vi.advanceTimersByTimeAsync(10);
    },
    killProgram: async () => {
      this.story.push("the program is killed");
      const kept = { ...localStorage };
      this.quit();
      for (const group of this.groups) group.title ??= this.field;
      const now = Date.now();
      if (this.random.chance(0.5)) this.onItsWay.forEach((store) => store());
      this.onItsWay.clear();
      vi.useRealTimers(); // the timers of the killed program end
      vi.useFakeTimers({ now });
      if (this.isLive && this.current!.bosses.length === 0)
        this.groups = this.groups.filter((one) => one !== this.current);
      this.isLive = false;
      this.stores = await this.startProgram(kept);
      this.stores.upload.tellOfCutOff();
    },
    trouble: async () => {
      this.server.trouble = this.random.pick(["", "", "fails", "loses answers", "is away"] as const);
      this.isSlow = this.random.chance(0.5);
      this.story.push(
        `the server ${this.server.trouble || "is well"}${this.isSlow ? ", uploads are slow" : ""}`,
      );
    },
  };

  /** The player starts live mode: is it the same group as before? */
  begin(): void {
    this.isLive = true;
    const times = this.unfollowed.map((boss) => this.times[boss - 1]!);
    this.unfollowed = this.unfollowed.slice(beginOfRaid(times, Math.floor(Date.now() / 1000)));
    const last = this.current;
    const isSameChoice = last?.chosen === this.choice;
    const goesOn =
      last?.isKnown === false
        ? isSameChoice || !isFewer(last.visibility, this.choice)
        : last && isSameChoice && (!this.field || !last.title || this.field === last.title);
    if (!last || !goesOn) {
      const group = { visibility: this.choice, chosen: this.choice, title: null, isKnown: false };
      for (const other of this.groups) other.title ??= this.field;
      this.groups.push({ ...group, bosses: this.unfollowed });
    } else {
      if (!last.isKnown && !isSameChoice) last.visibility = last.chosen = this.choice;
      if (!last.isKnown && this.field) last.title = null;
      if (last.isKnown && this.field) [last.title, this.field] = [this.field, ""];
      last.bosses.push(...this.unfollowed);
    }
    this.unfollowed = [];
  }

  async play(steps = 14): Promise<void> {
    this.stores = await this.startProgram();
    const names = Object.keys(this.actions) as (keyof Evening["actions"])[];
    const often = ["kill", "kill", "kill", "toggle", "toggle", "choose"] as const;
    for (let step = 0; step < steps; ++step) await this.actions[this.random.pick([...names, ...often])]();
    this.server.trouble = "";
    this.isSlow = false;
    this.story.push("in the end, the server is well");
    if (this.isLive) await this.actions.toggle();
    await this.untilQuiet();
    await this.pass(1800);
  }
}

const describe = (title: string | null, visibility: Visibility, bosses: Iterable<number>) =>
  `${title || "untitled"}, ${visibility}: ${[...bosses].sort((a, b) => a - b).join(" ")}`;

afterEach(() => void vi.useRealTimers());

test(
  "each raid has its own report, seen by those whom the player chose last, whatever fails",
  async () => {
    vi.spyOn(window, "addEventListener").mockImplementation(() => {}); // else killed programs would hear the window close
    const wrong: string[] = [];
    for (let seed = first; seed < first + evenings; ++seed) {
      vi.useFakeTimers();
      const evening = new Evening(seed);
      await evening.play();
      const wanted = evening.groups
        .filter(({ bosses }) => bosses.length > 0)
        .map(({ title, visibility, bosses }) => describe(title, visibility, bosses));
      const served = evening.server.reports.map(({ title, visibility, bosses }) =>
        describe(title, visibility, bosses),
      );
      if (wanted.sort().join() !== served.sort().join())
        wrong.push(
          [`evening ${seed}`, ...evening.story, "wanted", ...wanted, "served", ...served].join("\n  "),
        );
      evening.quit();
      vi.useRealTimers();
    }
    expect(wrong.slice(0, 3).join("\n\n")).toBe("");
  },
  10_000 * evenings,
);
