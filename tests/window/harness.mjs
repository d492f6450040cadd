// Starts the real program with its own home folder, screen and desktop, and uses its window as a player would: find,
// click, type, look.
//
//     const desktop = await startDesktop();
//     const program = await startProgram(desktop, { config: { closeToTray: false } });
//     await program.click("button", "Refresh");
//     await program.type("input[type=search]", "details");
//     await program.screenshot("installed.png");
//     await desktop.end();
//
// All functions wait until the thing that they look for is there. Nothing sleeps for a fixed time.

import { execFile, spawn } from "node:child_process";
import {
  chmodSync,
  chownSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  writeFileSync,
} from "node:fs";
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

/** The level that a downloaded interface must have. */
export const interfaceLevel = Number(
  readFileSync(new URL("../../src/app/ota_ui.h", import.meta.url), "utf8").match(/ApiVersion = (\d+)/)[1],
);

/**
 * Calls `look` until it returns something other than false, null or undefined, and returns that. The limit is only for
 * what never comes: on a busy machine, everything takes many times as long.
 */
export async function until(what, look, seconds = 180) {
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
  // The process gets its own group, so that ending the group also ends everything that the process has started.
  const child = spawn(command, args, { stdio: ["ignore", "pipe", "inherit"], detached: true, ...options });
  running.add(child);
  child.on("error", (error) => console.error(`${command}: ${error.message}`));
  return child;
}

/** With a negative number, the whole group is killed. */
function killProcess(id) {
  try {
    process.kill(id, "SIGKILL");
  } catch {
    // it has already ended
  }
}

function killGroup(child) {
  running.delete(child);
  killProcess(-child.pid);
}

/** The processes that were started with this home folder. */
function processesOf(home) {
  const isOurs = (id) => {
    try {
      return readFileSync(`/proc/${id}/environ`, "utf8").split("\0").includes(`HOME=${home}`);
    } catch {
      return false; // it has ended, or belongs to somebody else
    }
  };
  return readdirSync("/proc").filter(Number).filter(isOurs).map(Number);
}

async function endGroup(child) {
  const ended =
    child.exitCode === null &&
    child.signalCode === null &&
    new Promise((resolve) => child.once("exit", resolve));
  killGroup(child);
  await ended;
}

// Ends all processes, no matter how the tests end.
process.on("exit", () => running.forEach(killGroup));
for (const signal of ["SIGINT", "SIGTERM"]) process.once(signal, () => process.exit(1));

const firstLine = async (stream) => (await createInterface(stream)[Symbol.asyncIterator]().next()).value;

/**
 * A port for a program that is told where to listen. It is not one of those that the system gives to everybody who asks
 * for any port: it could be taken before the program has started.
 */
async function freePort() {
  const port = 10_000 + Math.floor(Math.random() * 20_000);
  const server = createServer();
  const isFree = await new Promise((tell) => {
    server.once("error", () => tell(false));
    server.listen(port, "127.0.0.1", () => tell(true));
  });
  if (!isFree) return freePort();
  await new Promise((resolve) => server.close(resolve));
  return port;
}

/** Starts a screen with a window manager. Returns both, and the variables by which programs find them. */
async function startX11(resolution) {
  const size = ["-screen", "0", `${resolution}x24`];
  const screen = startInBackground("Xvfb", ["-displayfd", "3", ...size, "-noreset", "-nolisten", "tcp"], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  });
  const variables = { DISPLAY: `:${await firstLine(screen.stdio[3])}`, GDK_BACKEND: "x11" };
  const env = { ...process.env, ...variables };
  const windows = startInBackground("openbox", [], { env, stdio: "ignore" });
  await until("the window manager", () =>
    run("xprop", ["-root", "_NET_SUPPORTING_WM_CHECK"], { env }).then(({ stdout }) => stdout.includes("#")),
  );
  await run("xdotool", ["key", "shift"], { env }); // the first key of a new screen sometimes reaches no window
  return { variables, processes: [windows, screen] };
}

/** The same on Wayland, where one program does both. `swaymsg` controls it. */
async function startWayland(resolution, folder) {
  const place = join(folder, "sway");
  const settings = join(place, "config");
  mkdirSync(place);
  writeFileSync(
    settings,
    `output * resolution ${resolution}\nfocus_on_window_activation focus\nxwayland disable\n`,
  );
  const command = ["sway", "--config", settings];
  if (process.getuid() === 0) {
    // It refuses to run as root.
    const nobody = 65534;
    chmodSync(folder, 0o711);
    chownSync(place, nobody, nobody);
    command.unshift("setpriv", `--reuid=${nobody}`, `--regid=${nobody}`, "--clear-groups");
  }
  const control = { SWAYSOCK: join(place, "commands") };
  const withoutDevices = { WLR_BACKENDS: "headless", WLR_RENDERER: "pixman", WLR_LIBINPUT_NO_DEVICES: "1" };
  const env = { ...process.env, ...control, ...withoutDevices, HOME: place, XDG_RUNTIME_DIR: place };
  const screen = startInBackground(command[0], command.slice(1), { env, stdio: "ignore" });
  const display = join(place, "wayland-1");
  await until("the screen", () => existsSync(display));
  return {
    variables: { ...control, WAYLAND_DISPLAY: display, GDK_BACKEND: "wayland" },
    processes: [screen],
  };
}

/**
 * Starts a screen, a message bus, a window manager, a tray panel, notifications, a file manager and the outside
 * services. On Wayland, the functions for windows and keys do not work.
 */
export async function startDesktop({ screen = "1280x800", wayland = false } = {}) {
  const outside = await startServices();
  const startScreen = wayland ? startWayland : startX11;
  return openDesktop(outside, (folder) => startScreen(screen, folder)).catch(async (error) => {
    running.forEach(killGroup);
    await outside.end();
    throw error;
  });
}

async function openDesktop(outside, startScreen) {
  const folder = mkdtempSync(join(tmpdir(), "tallowick-desktop-"));
  const bus = startInBackground("dbus-daemon", ["--session", "--nofork", "--print-address"], {
    env: { ...process.env, XDG_RUNTIME_DIR: folder }, // for what it starts, such as the bus of the screen readers
    stdio: ["ignore", "pipe", "ignore"],
  });
  const screen = await startScreen(folder);
  const environment = {
    ...process.env,
    DBUS_SESSION_BUS_ADDRESS: await firstLine(bus.stdout),
    XDG_RUNTIME_DIR: folder,
    GTK_USE_PORTAL: "1", // GTK then opens file dialogs over the message bus, and uses the bus for nothing else
    GIO_USE_PORTALS: "1", // newer systems use this name; it is needed for news about the network
    GIO_USE_PROXY_RESOLVER: "libproxy",
    GIO_USE_NETWORK_MONITOR: "portal",
    NO_AT_BRIDGE: "1",
    ...screen.variables,
  };
  const calls = [];
  const startPart = (name) => {
    const part = startInBackground(join(build, name), [], { env: environment });
    createInterface(part.stdout).on("line", (line) => calls.push(JSON.parse(line)));
    return part;
  };
  const parts = [startPart("stand-in-desktop")];
  const programs = [];

  const desktop = {
    folder,
    outside,
    environment,
    programs,
    /** Waits for a call of this method, such as "Notify", and returns its texts. Each call is returned only once. */
    called: (method) =>
      until(`the call ${method}`, () => {
        const at = calls.findIndex(([name]) => name === method);
        return at >= 0 && calls.splice(at, 1)[0].slice(1);
      }),
    /** The icon that a program added to the panel last. */
    tray: async () => new Tray(desktop, (await desktop.called("RegisterStatusNotifierItem"))[0]),
    /** Sets the file that file dialogs choose from now on. With null, they are cancelled. */
    choose: (path) => writeFileSync(join(folder, "chosen"), path ? String(pathToFileURL(path)) : ""),
    forget: () => void calls.splice(0),
    /**
     * Starts a screen reader. From then on, "Announcement" and "Focus" are called with what it says, for programs that
     * start later.
     */
    async startReader() {
      parts.push(startPart("stand-in-reader"));
      await desktop.called("listens");
      delete environment.NO_AT_BRIDGE;
    },
    /** Reads all open windows like a screen reader, and returns the names of everything in them. */
    async readAll() {
      const names = await desktop.run(join(build, "stand-in-reader"), "everything");
      return names.split("\n").map((line) => JSON.parse(line)[1]);
    },
    /** Presses keys or types a text in the window with this id. The words are those of xdotool. */
    async press(window, ...keys) {
      await desktop.run("xdotool", "windowactivate", "--sync", window);
      await desktop.run("xdotool", ...keys);
    },
    /**
     * Adds a keyboard to a Wayland desktop that presses a key again and again. It stays until the desktop has ended,
     * because some versions of sway end when a keyboard is taken away.
     */
    keepPressing(key) {
      const presses = Array(5000).fill(["-s", "200", "-k", key]).flat();
      screen.processes.push(startInBackground("wtype", presses, { env: environment }));
    },
    run: async (command, ...args) => (await run(command, args, { env: environment })).stdout.trim(),
    /** The program that started last ends first, because it may use the home folder of an earlier one. */
    async endPrograms() {
      for (const program of programs.splice(0).reverse()) await program.end();
    },
    async end() {
      try {
        await desktop.endPrograms();
        for (const child of [...parts, ...screen.processes, bus]) await endGroup(child);
        rmSync(folder, { recursive: true, force: true });
        await outside.end();
      } finally {
        // A failed test may have left something open that would keep this process running for ever.
        setTimeout(() => process.exit(), 3000).unref();
      }
    },
  };
  await desktop.called("ready");
  return desktop;
}

/** A click on the tray icon, or on an entry of its menu, as the panel reports them. */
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
      if (!/NoReply/.test(error.message)) throw error; // the program may end before it answers "Quit"
    });
  }
}

const ELEMENT = "element-6066-11e4-a52e-4f735466cecf";

class Program {
  constructor(desktop, home, file, environment, driver, address) {
    Object.assign(this, { desktop, home, file, environment, driver, address });
  }

  /** Reads a file of the program's settings folder, such as "config.json". */
  read(name) {
    const path = join(this.home, ".config/tallowick", name);
    return existsSync(path) ? readFileSync(path, "utf8") : null;
  }

  /** One WebDriver request of the session. */
  async ask(method, path, body) {
    const signal = AbortSignal.timeout(180_000); // if the program has crashed, the driver would wait much longer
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

  /** Runs a function in the page and returns its result. The arguments must be possible in JSON. */
  evaluate(task, ...args) {
    const script = `const done = arguments[arguments.length - 1];
      Promise.resolve((${task})(...[...arguments].slice(0, -1))).then(
        (value) => done({ value }), (error) => done({ error: String(error?.message ?? error) }));`;
    return this.ask("POST", "/execute/async", { script, args }).then(({ value, error }) => {
      if (error !== undefined) throw new Error(error);
      return value;
    });
  }

  /** Runs a function in the page. Returns null while the page is being replaced by another one. */
  look(task, ...args) {
    return this.evaluate(task, ...args).catch((error) => {
      if (error.kind === "no such frame") return null;
      throw error;
    });
  }

  /** Calls a command of the core, like the page does. */
  call(command, args) {
    return this.evaluate(
      (command, args) => window.__TALLOWICK_SHELL__.invoke(command, args),
      command,
      args ?? null,
    );
  }

  /** Calls `look` like `until`. If it waits in vain, the error tells what the page shows. */
  until(what, look) {
    return until(what, look).catch(async (error) => {
      throw new Error(`${error.message}. There is:\n${await this.evaluate(() => document.body.innerText)}`);
    });
  }

  /** The first visible element that matches the selector and contains the text. */
  find(selector, text = "") {
    return this.until(`${selector} "${text}"`, () =>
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
    // The page may replace the element between finding and clicking it. Then it is searched for again.
    await until(`a click on ${selector} "${text ?? ""}"`, async () => {
      const element = await this.find(selector, text);
      // The driver cannot click on an element that the web view has not laid out yet.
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
    // Selects the old text, so that typing replaces it.
    await this.evaluate((element) => (element.focus(), element.select()), element);
    await this.ask("POST", `/element/${element[ELEMENT]}/value`, { text });
  }

  /** Puts a long text into a field at once, like a player who pastes a code or a file. */
  async paste(selector, text) {
    const fill = (element, text) => {
      element.value = text;
      element.dispatchEvent(new Event("input", { bubbles: true }));
    };
    await this.evaluate(fill, await this.find(selector), text);
  }

  /**
   * Waits until this text is anywhere on the page, or was in a message since the last call: on a busy machine, the
   * message may be gone before anybody looks.
   */
  sees(text) {
    return this.until(`the text "${text}"`, () =>
      this.look((text) => {
        const at = window.told?.indexOf(text) ?? -1;
        if (at >= 0) window.told = window.told.slice(at + text.length);
        return at >= 0 || document.body.innerText.includes(text);
      }, text),
    );
  }

  async screenshot(path) {
    // The driver takes the picture when the page is drawn the next time. So something invisible changes until then.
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

  /** Signs in like a player does, in the browser. */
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

  /** Closes the window, like a click on the button of its frame. */
  async closeWindow() {
    const windows = await until(
      "the window",
      async () => (await this.windows()).length > 0 && this.windows(),
    );
    const first = Math.min(...windows); // a tooltip is a window, too
    await this.desktop.press(`${first}`, "key", "alt+F4");
  }

  /**
   * Starts the program a second time while it is running, as a click on a link does. Waits until the second process has
   * ended.
   */
  startAgain(...args) {
    return this.startAgainWith({}, ...args);
  }

  startAgainWith(variables, ...args) {
    return run(this.file, args, { env: { ...this.environment, ...variables } });
  }

  /** Opens a link like a browser does, with the program that the desktop has for this kind of link. */
  openLink(link) {
    return run("gio", ["open", link], {
      env: { ...this.environment, GTK_USE_PORTAL: "0", GIO_USE_PORTALS: "0" },
    });
  }

  /** The ids of the program's processes: those with this name, or all of them, including those of the web view. */
  async processes(name) {
    const { stdout } = await run("ps", ["-o", "pgid=,pid=,stat=,comm=", "-A"]);
    const rows = stdout
      .trim()
      .split("\n")
      .map((line) => line.trim().split(/\s+/));
    const isOurs = ([group, id, state]) =>
      // Z means that the process has ended.
      Number(group) === this.driver.pid && Number(id) !== this.driver.pid && !state.startsWith("Z");
    const ours = rows.filter(isOurs);
    return ours.filter((row) => !name || row[3] === name).map((row) => Number(row[1]));
  }

  ended() {
    return until("the program's end", async () => (await this.processes("tallowick")).length === 0);
  }

  /** The ids of the program's visible windows. */
  async windows() {
    const search = this.desktop.run("xdotool", "search", "--onlyvisible", "--class", "tallowick");
    return (await search.catch(() => "")).split("\n").filter(Boolean);
  }

  async end() {
    await endGroup(this.driver);
    // Later starts have groups of their own, and their web views would still write into the home folder.
    await until("the end of its processes", () => {
      const left = processesOf(this.home);
      for (const id of left) killProcess(id);
      return left.length === 0;
    });
    rmSync(this.home, { recursive: true, force: true });
  }
}

/** Notes in the page what its messages say, because they go after a few seconds. */
function rememberMessages() {
  window.told = "";
  let last = "";
  new MutationObserver(() => {
    const now = [...document.querySelectorAll(".toast")].map((message) => message.innerText).join("\n");
    if (now !== last) window.told += `\n${now}`;
    last = now;
  }).observe(document, { subtree: true, childList: true, characterData: true });
}

/** Makes the home folder of a player. */
export function makeHome({ config, state } = {}) {
  const home = mkdtempSync(join(tmpdir(), "tallowick-home-"));
  const settings = join(home, ".config/tallowick");
  mkdirSync(settings, { recursive: true });
  if (config) writeFileSync(join(settings, "config.json"), JSON.stringify(config));
  if (state) writeFileSync(join(settings, "state.json"), JSON.stringify(state));
  chooseBrowser(home);
  return home;
}

/**
 * The player's browser is a script. It writes every address into the file "opened" in his home folder, and into "token"
 * what allows it to come forward.
 */
export function chooseBrowser(home) {
  const applications = join(home, ".local/share/applications");
  mkdirSync(applications, { recursive: true });
  const browser = `#!/bin/sh
printf '%s' "$DESKTOP_STARTUP_ID" > "${home}/token"
printf '%s\\n' "$1" >> "${home}/opened"
`;
  writeFileSync(join(home, "browser"), browser, { mode: 0o755 });
  const kinds = ["http", "https", "mailto"].map((scheme) => `x-scheme-handler/${scheme}`);
  writeFileSync(
    join(applications, "browser.desktop"),
    `[Desktop Entry]\nType=Application\nName=Browser\nStartupNotify=true\nExec="${home}/browser" %u\n`,
  );
  writeFileSync(
    join(home, ".config/mimeapps.list"),
    `[Default Applications]\n${kinds.map((kind) => `${kind}=browser.desktop\n`).join("")}`,
  );
}

/**
 * Starts the program, or another one of the build folder. `config` and `state` are the contents of the settings files,
 * `arguments` the command line, and `home` the home folder of an earlier start. On their first evening, players have no
 * `curseforgeKey`.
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
  const file = resolve(build, name);
  const program = new Program(desktop, home, file, environment, driver, address);
  desktop.programs.push(program);

  const browser = { binary: file, args };
  const { sessionId } = await program.ask("POST", "/session", {
    capabilities: { alwaysMatch: { "webkitgtk:browserOptions": browser } },
  });
  program.address = `${address}/session/${sessionId}`;
  await program.look(rememberMessages);
  return program;
}
