// Starts the real program in a home of its own, on a screen and a desktop of its own, and drives its window as a player
// would: find, click, type, look.
//
//     const desktop = await startDesktop();
//     const program = await startProgram(desktop, { config: { closeToTray: false } });
//     await program.click("button", "Refresh");
//     await program.type("input[type=search]", "details");
//     await program.screenshot("installed.png");
//     await desktop.end();
//
// What is found is waited for; nothing here sleeps for a fixed time and hopes.

import { execFile, spawn } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join, resolve } from "node:path";
import { createInterface } from "node:readline";
import { fileURLToPath, pathToFileURL } from "node:url";
import { promisify } from "node:util";

import { startServices } from "../services/frame.mjs";

export const build =
  process.env.TALLOWICK_BUILD ?? fileURLToPath(new URL("../../build/release", import.meta.url));
const run = promisify(execFile);

/** Waits until `look` gives something other than false, null or undefined, and returns that. */
export async function until(what, look, seconds = 30) {
  const end = Date.now() + seconds * 1000;
  for (let pause = 5; ; pause = Math.min(pause * 2, 100)) {
    const seen = await look();
    if (seen !== false && seen !== null && seen !== undefined) return seen;
    if (Date.now() > end) throw new Error(`Waited ${seconds} s in vain for ${what}`);
    await new Promise((resolve) => setTimeout(resolve, pause));
  }
}

const running = new Set();

function startInBackground(command, args, options = {}) {
  // A group of its own, so that ending it also ends what it started.
  const child = spawn(command, args, { stdio: ["ignore", "pipe", "inherit"], detached: true, ...options });
  running.add(child);
  child.on("error", (error) => console.error(`${command}: ${error.message}`));
  return child;
}

function killGroup(child) {
  running.delete(child);
  try {
    process.kill(-child.pid, "SIGKILL");
  } catch {
    // nobody of the group is left
  }
}

async function endGroup(child) {
  const ended =
    child.exitCode === null &&
    child.signalCode === null &&
    new Promise((resolve) => child.once("exit", resolve));
  killGroup(child);
  await ended;
}

// Nothing outlives the tests, however they end.
process.on("exit", () => running.forEach(killGroup));
for (const signal of ["SIGINT", "SIGTERM"]) process.once(signal, () => process.exit(1));

const firstLine = async (stream) => (await createInterface(stream)[Symbol.asyncIterator]().next()).value;

async function freePort() {
  const server = createServer();
  await new Promise((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address();
  await new Promise((resolve) => server.close(resolve));
  return port;
}

/** A screen, a message bus, a window manager, a tray panel, notifications, a file manager and the outside services. */
export async function startDesktop() {
  const outside = await startServices();
  return openDesktop(outside).catch(async (error) => {
    running.forEach(killGroup);
    await outside.end();
    throw error;
  });
}

async function openDesktop(outside) {
  const folder = mkdtempSync(join(tmpdir(), "tallowick-desktop-"));
  const size = ["-screen", "0", "1280x800x24"];
  const screen = startInBackground("Xvfb", ["-displayfd", "3", ...size, "-noreset", "-nolisten", "tcp"], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  });
  const bus = startInBackground("dbus-daemon", ["--session", "--nofork", "--print-address"], {
    stdio: ["ignore", "pipe", "ignore"],
  });
  const environment = {
    ...process.env,
    DISPLAY: `:${await firstLine(screen.stdio[3])}`,
    DBUS_SESSION_BUS_ADDRESS: await firstLine(bus.stdout),
    XDG_RUNTIME_DIR: folder,
    GTK_USE_PORTAL: "1", // file dialogs are asked for over the bus, and nothing else is
    GIO_USE_PORTALS: "1", // the same word of newer systems, for the network's changes
    GIO_USE_PROXY_RESOLVER: "libproxy",
    GIO_USE_NETWORK_MONITOR: "portal",
    NO_AT_BRIDGE: "1",
    GDK_BACKEND: "x11",
  };
  const windows = startInBackground("openbox", [], { env: environment, stdio: "ignore" });
  const parts = startInBackground(join(build, "stand-in-desktop"), [], { env: environment });
  const calls = [];
  createInterface(parts.stdout).on("line", (line) => calls.push(JSON.parse(line)));
  const programs = [];

  const desktop = {
    folder,
    outside,
    environment,
    programs,
    /** The texts of the first call of this method that has not been taken yet, such as "Notify". */
    called: (method) =>
      until(`the call ${method}`, () => {
        const at = calls.findIndex(([name]) => name === method);
        return at >= 0 && calls.splice(at, 1)[0].slice(1);
      }),
    /** The icon that a program has just put into the panel. */
    tray: async () => new Tray(desktop, (await desktop.called("RegisterStatusNotifierItem"))[0]),
    /** What file dialogs choose from now on; null cancels them. */
    choose: (path) => writeFileSync(join(folder, "chosen"), path ? String(pathToFileURL(path)) : ""),
    forget: () => void calls.splice(0),
    /** Presses keys or types a text, as xdotool words it, in the window of this id. */
    async press(window, ...keys) {
      await desktop.run("xdotool", "windowactivate", "--sync", window);
      await desktop.run("xdotool", ...keys);
    },
    run: async (command, ...args) => (await run(command, args, { env: environment })).stdout.trim(),
    /** The latest first: it may live in the home of one before it. */
    async endPrograms() {
      for (const program of programs.splice(0).reverse()) await program.end();
    },
    async end() {
      try {
        await desktop.endPrograms();
        for (const child of [parts, windows, bus, screen]) await endGroup(child);
        rmSync(folder, { recursive: true, force: true });
        await outside.end();
      } finally {
        // A failed test may have left open what would keep this process alive for ever.
        setTimeout(() => process.exit(), 3000).unref();
      }
    },
  };
  await desktop.called("ready");
  await until("the window manager", () =>
    desktop.run("xprop", "-root", "_NET_SUPPORTING_WM_CHECK").then((text) => text.includes("#")),
  );
  return desktop;
}

/** The tray icon's click and menu, as the panel calls them. */
class Tray {
  constructor(desktop, owner) {
    this.desktop = desktop;
    this.owner = owner;
  }

  #call(path, method, ...args) {
    return this.desktop.run(
      "gdbus",
      "call",
      "--session",
      "--dest",
      this.owner,
      "--object-path",
      path,
      "--method",
      method,
      ...args,
    );
  }

  click() {
    return this.#call("/StatusNotifierItem", "org.kde.StatusNotifierItem.Activate", "0", "0");
  }

  async items() {
    const layout = await this.#call(
      "/StatusNotifierItem/menu",
      "com.canonical.dbusmenu.GetLayout",
      "0",
      "--",
      "-1",
      "[]",
    );
    return [...layout.matchAll(/\((\d+), \{'label': <'([^']*)'>/g)].map(([, id, text]) => ({ id, text }));
  }

  async choose(text) {
    const item = (await this.items()).find((item) => item.text === text);
    const click = this.#call(
      "/StatusNotifierItem/menu",
      "com.canonical.dbusmenu.Event",
      item.id,
      "clicked",
      "<0>",
      "0",
    );
    await click.catch((error) => {
      if (!/NoReply/.test(error.message)) throw error; // "Quit" may be quicker than its answer
    });
  }
}

const ELEMENT = "element-6066-11e4-a52e-4f735466cecf";

class Program {
  constructor(desktop, home, environment, driver, address) {
    Object.assign(this, { desktop, home, environment, driver, address });
  }

  /** Reads a file below the application's folder, such as "config.json". */
  read(name) {
    const path = join(this.home, ".config/tallowick", name);
    return existsSync(path) ? readFileSync(path, "utf8") : null;
  }

  /** One WebDriver request of the session. */
  async ask(method, path, body) {
    const signal = AbortSignal.timeout(60_000); // the driver itself would wait long for a program that crashed
    const headers = { "Content-Type": "application/json" };
    const response = await fetch(this.address + path, {
      method,
      headers,
      body: body && JSON.stringify(body),
      signal,
    });
    const { value } = await response.json();
    if (!response.ok)
      throw Object.assign(new Error(`${value.error}: ${value.message}`), { kind: value.error });
    return value;
  }

  /** Runs a function in the page, with arguments that JSON can carry, and returns what it returns. */
  evaluate(task, ...args) {
    const script = `const done = arguments[arguments.length - 1];
      Promise.resolve((${task})(...[...arguments].slice(0, -1))).then(
        (value) => done({ value }), (error) => done({ error: String(error?.message ?? error) }));`;
    return this.ask("POST", "/execute/async", { script, args }).then(({ value, error }) => {
      if (error !== undefined) throw new Error(error);
      return value;
    });
  }

  /** The same, but null while the page gives way to another one. */
  look(task, ...args) {
    return this.evaluate(task, ...args).catch((error) => {
      if (error.kind === "no such frame") return null;
      throw error;
    });
  }

  /** Calls a command of the core, as the page does. */
  call(command, args) {
    return this.evaluate(
      (command, args) => window.__TALLOWICK_SHELL__.invoke(command, args),
      command,
      args ?? null,
    );
  }

  /** The first visible element for this selector whose text contains the given one. */
  find(selector, text = "") {
    return until(`${selector} "${text}"`, () =>
      this.look(
        (selector, text) =>
          [...document.querySelectorAll(selector)].find(
            (element) => element.checkVisibility?.() !== false && element.textContent.includes(text),
          ) ?? null,
        selector,
        text,
      ),
    );
  }

  async click(selector, text) {
    // The page may draw the element anew between finding and clicking it.
    await until(`a click on ${selector} "${text ?? ""}"`, async () => {
      const element = await this.find(selector, text);
      // The driver finds no place to click in what the web view has not laid out yet.
      const scrolled = this.evaluate((element) => element.scrollIntoView({ block: "center" }), element);
      return scrolled
        .then(() => this.ask("POST", `/element/${element[ELEMENT]}/click`, {}))
        .then(
          () => true,
          (error) => {
            if (/stale|not interactable|intercepted/.test(error.kind)) return false;
            throw error;
          },
        );
    });
  }

  async type(selector, text) {
    const element = await this.find(selector);
    await this.evaluate((element) => (element.focus(), element.select()), element); // what stood there is typed over
    await this.ask("POST", `/element/${element[ELEMENT]}/value`, { text });
  }

  /** Puts a long text into a field at once, as players do with codes and files. */
  async paste(selector, text) {
    const fill = (element, text) => {
      element.value = text;
      element.dispatchEvent(new Event("input", { bubbles: true }));
    };
    await this.evaluate(fill, await this.find(selector), text);
  }

  /** Waits until the page shows this text anywhere. */
  sees(text) {
    return until(`the text "${text}"`, () =>
      this.look((text) => document.body.innerText.includes(text), text),
    );
  }

  async screenshot(path) {
    // The driver takes the picture when the page is drawn next, so something invisible has to change for a while.
    await this.evaluate(() => {
      let left = 100;
      const change = () => {
        document.documentElement.style.opacity = left % 2 ? "0.9999" : "";
        if (left--) setTimeout(change, 20);
      };
      change();
    });
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, Buffer.from(await this.ask("GET", "/screenshot"), "base64"));
  }

  /** Signs in as the player does: in the browser. */
  async signIn() {
    await this.click(".account-nav-item");
    await this.sees("Waiting for Battle.net sign-in");
    const opened = join(this.home, "opened");
    const address = await until(
      "the browser",
      () => (existsSync(opened) && readFileSync(opened, "utf8").trim()) || null,
    );
    const page = await (await fetch(address)).text();
    await fetch(new URL(/href="([^"]+)"/.exec(page)[1].replaceAll("&amp;", "&"), address));
    await this.find(".account-nav-item[title^='Signed in with Battle.net as']");
  }

  /** Closes the window as a click on its frame's button does. */
  async closeWindow() {
    const [window] = await until(
      "the window",
      async () => (await this.windows()).length > 0 && this.windows(),
    );
    await this.desktop.press(window, "key", "alt+F4");
  }

  /** Starts the program once more beside this one, as a clicked link does, and waits for that start to end. */
  startAgain(...args) {
    return run(join(build, "tallowick"), args, { env: this.environment });
  }

  /** Opens a link as a browser does, with the program that the desktop has for it. */
  openLink(link) {
    return run("gio", ["open", link], {
      env: { ...this.environment, GTK_USE_PORTAL: "0", GIO_USE_PORTALS: "0" },
    });
  }

  /** The ids of its processes: those of this name, or all with those of the web view. */
  async processes(name) {
    const { stdout } = await run("ps", ["-o", "pgid=,pid=,stat=,comm=", "-A"]);
    const rows = stdout
      .trim()
      .split("\n")
      .map((line) => line.trim().split(/\s+/));
    const isOurs = ([group, id, state]) =>
      Number(group) === this.driver.pid && Number(id) !== this.driver.pid && !state.startsWith("Z"); // Z has ended
    const ours = rows.filter(isOurs);
    return ours.filter((row) => !name || row[3] === name).map((row) => Number(row[1]));
  }

  ended() {
    return until("the program's end", async () => (await this.processes("tallowick")).length === 0);
  }

  /** The ids of its windows that can be seen. */
  async windows() {
    const search = this.desktop.run("xdotool", "search", "--onlyvisible", "--class", "tallowick");
    return (await search.catch(() => "")).split("\n").filter(Boolean);
  }

  async end() {
    await endGroup(this.driver);
    await until("the end of its processes", async () => (await this.processes()).length === 0);
    rmSync(this.home, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** A home folder of a player who chose a browser, which writes each address it is given into the file "opened". */
export function makeHome({ config, state } = {}) {
  const home = mkdtempSync(join(tmpdir(), "tallowick-home-"));
  const settings = join(home, ".config/tallowick");
  const applications = join(home, ".local/share/applications");
  mkdirSync(settings, { recursive: true });
  mkdirSync(applications, { recursive: true });
  if (config) writeFileSync(join(settings, "config.json"), JSON.stringify(config));
  if (state) writeFileSync(join(settings, "state.json"), JSON.stringify(state));
  writeFileSync(join(home, "browser"), `#!/bin/sh\nprintf '%s\\n' "$1" >> "${home}/opened"\n`, {
    mode: 0o755,
  });
  const kinds = ["http", "https", "mailto"].map((scheme) => `x-scheme-handler/${scheme}`);
  writeFileSync(
    join(applications, "browser.desktop"),
    `[Desktop Entry]\nType=Application\nName=Browser\nExec="${home}/browser" %u\n`,
  );
  writeFileSync(
    join(home, ".config/mimeapps.list"),
    `[Default Applications]\n${kinds.map((kind) => `${kind}=browser.desktop\n`).join("")}`,
  );
  return home;
}

/**
 * Starts the program, or another one of the build folder. `config` and `state` are the settings files to begin with,
 * `arguments` the words of its command line, `home` the folder of an earlier start. Before their first evening players
 * have no `curseforgeKey`.
 */
export async function startProgram(
  desktop,
  {
    config,
    state,
    arguments: args = [],
    home,
    program: name = "tallowick",
    curseforgeKey = "stand-in-key",
  } = {},
) {
  home ??= makeHome({ config, state });
  desktop.forget();
  const environment = {
    ...desktop.environment,
    HOME: home,
    ...desktop.outside.environment,
    TALLOWICK_AUTOMATION: "1",
    CURSEFORGE_API_KEY: curseforgeKey,
  };
  for (const name of ["XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"]) delete environment[name];

  const port = await freePort();
  const driver = startInBackground("WebKitWebDriver", [`--port=${port}`], {
    env: environment,
    stdio: ["ignore", "inherit", "inherit"],
  });
  const address = `http://127.0.0.1:${port}`;
  await until("the driver", () =>
    fetch(`${address}/status`).then(
      () => true,
      () => false,
    ),
  );
  const program = new Program(desktop, home, environment, driver, address);
  desktop.programs.push(program);

  const browser = { binary: resolve(build, name), args };
  const { sessionId } = await program.ask("POST", "/session", {
    capabilities: { alwaysMatch: { "webkitgtk:browserOptions": browser } },
  });
  program.address = `${address}/session/${sessionId}`;
  return program;
}
