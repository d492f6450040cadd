import assert from "node:assert/strict";
import { execFile } from "node:child_process";
import {
  closeSync,
  constants,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
  writeSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join, resolve } from "node:path";
import { createServer } from "node:http";
import { after, afterEach, before, test } from "node:test";
import { pathToFileURL } from "node:url";
import { promisify } from "node:util";

import { addons } from "../services/addons.mjs";
import { build, startDesktop, startProgram, until } from "./harness.mjs";

let desktop;
before(async () => void (desktop = await startDesktop()));
afterEach(() => desktop.endPrograms());
after(() => desktop.end());

/** Makes the page record these events, in their order. */
function record(program, ...events) {
  return program.evaluate((events) => {
    window.heard = [];
    for (const event of events)
      window.__TALLOWICK_SHELL__.listen(event, (payload) => window.heard.push([event, payload]));
  }, events);
}
const heard = (program, count) =>
  until(`${count} events`, async () => {
    const events = await program.evaluate(() => window.heard);
    return events.length >= count && events;
  });

const isVisible = async (program) => (await program.windows()).length > 0;
const isHidden = async (program) => !(await isVisible(program));
const opened = (program, address) =>
  until(`${address} in the browser`, () => {
    const list = join(program.home, "opened");
    return existsSync(list) && readFileSync(list, "utf8").split("\n").includes(address);
  });

test("a second start brings the window forward and hands over its links", async () => {
  const program = await startProgram(desktop);
  await record(program, "deep-link://new-url", "deep-link-install");
  const [window] = await program.windows();
  await desktop.run("xdotool", "windowminimize", "--sync", window);
  await program.startAgain("tallowick://guide?id=3", "curseforge://install?addonId=12&fileId=34");
  await until(
    "the window in front",
    async () => (await desktop.run("xdotool", "getactivewindow").catch(() => "")) === window,
  );
  assert.deepEqual(await heard(program, 2), [
    ["deep-link://new-url", ["tallowick://guide?id=3", "curseforge://install?addonId=12&fileId=34"]],
    ["deep-link-install", { addonId: "12", fileId: "34" }],
  ]);
  assert.equal((await program.processes("tallowick")).length, 1);

  // By now the program has told the desktop that it opens such links.
  const entry = join(program.home, ".local/share/applications/tallowick.desktop");
  await until(
    "the desktop entry",
    () =>
      existsSync(entry) &&
      readFileSync(join(program.home, ".config/mimeapps.list"), "utf8").includes("tallowick="),
  );
  // Some small desktops take the first word as the program's path, including quotes. So only a path with blanks has them.
  const [opener] = readFileSync(entry, "utf8").match(/(?<=^Exec=)(\S+|".* .*")(?= %u$)/m);
  assert.ok(existsSync(opener.replaceAll('"', "")), opener);
  await program.openLink("curseforge://install?addonId=56");
  assert.deepEqual((await heard(program, 4))[3], ["deep-link-install", { addonId: "56", fileId: null }]);
});

test("the page hears an event before the answers after it", async () => {
  const program = await startProgram(desktop);
  const path = join(program.home, "_retail_");
  const addonsPath = join(path, "Interface/AddOns");
  mkdirSync(addonsPath, { recursive: true });
  const client = { id: path, name: "Retail", flavor: "retail", flavorDir: "_retail_", path, addonsPath };
  const wanted = addons
    .filter(({ curseforge, flavors }) => curseforge && flavors.includes("retail"))
    .slice(0, 12)
    .map(({ curseforge }) => ({ provider: "curse_forge", externalId: String(curseforge), fileId: null }));
  const heard = await program.evaluate(
    async (client, wanted) => {
      const { invoke, listen } = window.__TALLOWICK_SHELL__;
      const answered = new Set();
      const heard = { inTime: 0, late: 0 };
      listen("addon-progress", ({ key }) => heard[answered.has(key) ? "late" : "inTime"]++);
      const install = async (addon, progressKey) => {
        await invoke("install_addon", { client, ...addon, progressKey });
        answered.add(progressKey);
      };
      for (let round = 0; round < 5; round++)
        await Promise.all(wanted.map((addon, at) => install(addon, `${round} ${at}`)));
      await invoke("get_config");
      return heard;
    },
    { ...client, manual: false },
    wanted,
  );
  assert.ok(heard.inTime >= 5 * wanted.length);
  assert.equal(heard.late, 0);
});

test("a picture whose address is that of the program's calls or events cannot take anything from the page", async () => {
  const program = await startProgram(desktop);
  await record(program, "deep-link-install");
  await program.evaluate(async () => {
    for (const path of ["/shell/events", "/shell/call"]) {
      const picture = Object.assign(new Image(), { src: path });
      await picture.decode().catch(() => "there is none");
    }
  });
  await program.startAgain("curseforge://install?addonId=12");
  await heard(program, 1);
});

test("calls that are unanswered when the page is left do not fail there", async () => {
  const marketServerUrl = desktop.outside.address("downloads");
  const program = await startProgram(desktop, { config: { marketServerUrl } });
  desktop.outside.misbehave({ service: "downloads", path: "/stored", with: "stall" });
  await program.evaluate(() => {
    window.isLeft = true;
    localStorage.told = "";
    const request = { method: "GET", relPathAndQuery: "/stored", body: null };
    window.__TALLOWICK_SHELL__
      .invoke("server_api_request", request)
      .catch((failure) => (localStorage.told = String(failure)));
    setTimeout(() => location.reload(), 100);
  });
  await until("the next page", () => program.look(() => window.isLeft !== true));
  assert.equal(await program.evaluate(() => localStorage.told), "");
  desktop.outside.forgive();
});

test("closing hides the window, and the tray brings it back and ends the program", async () => {
  const program = await startProgram(desktop);
  const tray = await desktop.tray();
  assert.deepEqual(
    (await tray.items()).map((item) => item.text),
    ["Open Tallowick", "Check Addon Updates", "Quit Tallowick"],
  );

  for (const open of [() => tray.click(), () => tray.choose("Open Tallowick")]) {
    await program.closeWindow();
    await until("the hidden window", () => isHidden(program));
    await open();
    await until("the window", () => isVisible(program));
  }
  await record(program, "tray-check-updates");
  await tray.choose("Check Addon Updates");
  assert.deepEqual(await heard(program, 1), [["tray-check-updates", null]]);

  await tray.choose("Quit Tallowick");
  await program.ended();
});

test("a program that restarts by itself stays in the tray", async () => {
  const program = await startProgram(desktop);
  await desktop.tray();
  await program.closeWindow();
  await until("the hidden window", () => isHidden(program));
  program.call("plugin:process|restart").catch(() => {}); // the program ends before it answers
  const tray = await desktop.tray();
  assert.ok(await isHidden(program));
  await tray.click();
  await until("the window", () => isVisible(program));
});

test("if no panel shows the tray icon, closing only minimises the window", async () => {
  const program = await startProgram(desktop);
  await desktop.tray();
  const noPanel = join(desktop.folder, "no-panel");
  const isListed = async () => (await desktop.run("xprop", "-root", "_NET_CLIENT_LIST")).includes("0x");
  writeFileSync(noPanel, "");
  await program.closeWindow();
  await until("the hidden window", async () => !(await isListed()));
  await until("the minimised window", isListed);
  assert.ok(await isHidden(program));
  rmSync(noPanel);
});

test("closing ends the program when the setting says so, after the page has saved", async () => {
  const program = await startProgram(desktop);
  const config = await program.call("get_config");
  await program.call("save_config", { config: { ...config, closeToTray: false } });
  await program.evaluate((config) => {
    window.addEventListener("beforeunload", () => {
      for (const busy = Date.now() + 300; Date.now() < busy;);
      window.__TALLOWICK_SHELL__.invoke("save_config", { config: { ...config, marketRegion: "last word" } });
    });
  }, config);
  await program.closeWindow();
  await program.ended();
  assert.equal(JSON.parse(program.read("config.json")).marketRegion, "last word");
});

test("the page stays, and outside addresses go to the browser", async () => {
  const program = await startProgram(desktop);
  await program.evaluate(() => void (window.stays = true));
  const address = "https://addons.example/a?b=1&c=$(d)";
  const follow = (href, target) =>
    program
      .evaluate(
        (href, target) => {
          const link = Object.assign(document.createElement("a"), {
            href,
            target,
            id: "way-out",
            textContent: "Way out",
          });
          link.style = "position: fixed; inset: 0; z-index: 99999";
          document.querySelector("#way-out")?.remove();
          document.body.append(link);
        },
        href,
        target,
      )
      .then(() => program.click("#way-out"));

  for (const [href, target] of [
    ["/relative", ""],
    ["file:///etc/passwd", ""],
    ["ftp://x.example/", "_blank"],
    [address, "_blank"],
  ]) {
    await follow(href, target);
  }
  await opened(program, address);
  await program.evaluate(() => void (location.href = "mailto:a@b.example"));
  await opened(program, "mailto:a@b.example");
  assert.equal(await program.evaluate(() => window.stays), true);
  assert.deepEqual(readFileSync(join(program.home, "opened"), "utf8").split("\n"), [
    address,
    "mailto:a@b.example",
    "",
  ]);
});

test("the page reaches the desktop: dialogs, notifications, the file manager", async () => {
  const program = await startProgram(desktop);
  const pack = join(program.home, "My Pack.zip");
  writeFileSync(pack, "");

  const filters = [{ name: "WoW Addon ZIP", extensions: ["zip"] }];
  for (const [options, chosen] of [
    [{ filters }, pack],
    [{ directory: true }, program.home],
    [{ filters }, null],
  ]) {
    desktop.choose(chosen);
    assert.equal(await program.call("plugin:dialog|open", { options }), chosen);
  }

  const backup = join(program.home, "backup.json");
  for (const chosen of [backup, null]) {
    desktop.choose(chosen);
    assert.equal(
      await program.call("plugin:dialog|save", { name: "progress.json", text: "ß" }),
      chosen !== null,
    );
  }
  assert.equal(readFileSync(backup, "utf8"), "ß");

  assert.equal(
    await program.call("plugin:notification|notify", { title: "Done", body: "Anna's 3 < 4 & more" }),
    true,
  );
  assert.deepEqual((await desktop.called("Notify")).slice(2, 4), ["Done", "Anna's 3 &lt; 4 &amp; more"]);

  await program.call("reveal_in_file_manager", { path: pack });
  assert.equal((await desktop.called("ShowItems"))[0], String(pathToFileURL(pack)));
  await program.call("launch_uninstaller");
  assert.equal((await desktop.called("ShowItems"))[0], String(pathToFileURL(resolve(build, "tallowick"))));
});

test("the text size follows the desktop and the player's choice, also after a restart", async () => {
  const dpi = (value) =>
    desktop.run(
      ..."xprop -root -f RESOURCE_MANAGER 8s -set RESOURCE_MANAGER".split(" "),
      `Xft.dpi:\t${value}\n`,
    );
  const start = async (settings) => {
    const program = await startProgram(desktop, settings);
    const [window] = await program.windows();
    const isZoomed = async (factor) => {
      const inside = await program.evaluate(() => innerWidth);
      const { 1: width } = /WIDTH=(\d+)/.exec(
        await desktop.run("xdotool", "getwindowgeometry", "--shell", window),
      );
      return Math.abs(width / inside - factor) < 0.01;
    };
    return { program, keys: (...names) => desktop.press(window, "key", ...names), isZoomed };
  };
  await dpi(120);
  const { program, keys, isZoomed } = await start();
  assert.ok(await isZoomed(1.25));
  await keys("ctrl+plus", "ctrl+KP_Add", "ctrl+minus");
  await until("a larger page", () => isZoomed(1.25 * 1.1));
  const home = mkdtempSync(join(tmpdir(), "tallowick-home-"));
  cpSync(program.home, home, { recursive: true });
  await program.end();
  await dpi(96);
  const later = await start({ home });
  assert.ok(await later.isZoomed(1.1));
  await later.keys("ctrl+0");
  await until("the usual page", () => later.isZoomed(1));
});

test("long answers arrive as they are, and a page that crashed comes back", async () => {
  const program = await startProgram(desktop);
  const config = {
    ...(await program.call("get_config")),
    marketServerUrl: `Grüße "${"ß€😀\\".repeat(50_000)}`,
  };
  await program.call("save_config", { config });
  assert.deepEqual(await program.call("get_config"), config);

  const page = async () => (await program.processes("WebKitWebProces")).at(-1);
  const before = await page();
  process.kill(before, "SIGKILL");
  await until("a new page", async () => ![before, undefined].includes(await page()));
});

/** Starts a server that runs as long as the test, and returns its address. */
async function serve(t, answer) {
  const server = createServer(answer);
  t.after(() => (server.closeAllConnections(), server.close()));
  await new Promise((resolve) => server.listen(0, "127.0.0.1", resolve));
  return `http://127.0.0.1:${server.address().port}`;
}

test("the page goes on loading after the network has changed", async (t) => {
  const program = await startProgram(desktop);
  const connections = new Set();
  const lost = new Set(); // connections that no longer carry any data, although neither side was told
  const address = await serve(t, ({ socket }, response) => {
    if (lost.has(socket)) return;
    connections.add(socket);
    response.setHeader("Access-Control-Allow-Origin", "*");
    response.end("a picture");
  });
  const load = (address) => fetch(address, { cache: "no-store" }).then((answer) => answer.text());
  const loads = () => program.evaluate(load, address);
  assert.equal(await loads(), "a picture");
  connections.forEach((socket) => lost.add(socket));
  const portal = [
    "--dest",
    "org.freedesktop.portal.Desktop",
    "--object-path",
    "/org/freedesktop/portal/desktop",
  ];
  const change = ["--method", "org.freedesktop.portal.NetworkMonitor.ChangeNetwork"];
  await desktop.run("gdbus", "call", "--session", ...portal, ...change);
  await until("the page's connections", () => loads().catch(() => false));
});

test("after a restart there is a new window, and later starts bring it forward", async () => {
  const program = await startProgram(desktop);
  const page = async () => (await program.processes("WebKitWebProces")).at(-1);
  const before = await page();
  await program.call("plugin:process|restart").catch(() => "it is gone before it answers");
  await until("a new page", async () => ![before, undefined].includes(await page()));
  await program.startAgain();
  assert.equal((await program.processes("tallowick")).length, 1);
});

test("starting the program while it is still closing opens it again", async () => {
  const program = await startProgram(desktop);
  const tray = await desktop.tray();
  await program.evaluate(() => {
    window.addEventListener("beforeunload", () => {
      for (const end = Date.now() + 900; Date.now() < end;);
    });
  });
  await tray.choose("Quit Tallowick");
  await until("the hidden window", () => isHidden(program));
  await tray.click();
  assert.ok(await isHidden(program), "its page is closed");
  const later = program.startAgain();
  try {
    await program.ended();
    await until("the new window", () => isVisible(program));
  } finally {
    later.catch(() => "it was ended here");
    later.child.kill("SIGKILL");
  }
});

/** Makes a game, and a pipe in place of the list of backups: who reads that waits until something is written into it. */
async function makeSlowBackups(program) {
  const path = join(program.home, "_retail_");
  mkdirSync(join(path, "WTF"), { recursive: true });
  writeFileSync(join(path, "WTF/Config.wtf"), "SET mine 1");
  const list = join(program.home, ".config/tallowick/backups/backups_meta.json");
  mkdirSync(dirname(list));
  await desktop.run("mkfifo", list);
  const client = { id: path, name: "Retail", flavor: "retail", flavorDir: "_retail_", path, manual: false };
  return {
    list,
    client: { ...client, addonsPath: join(path, "Interface/AddOns") },
    /** Waits until somebody reads the list, and lets him go on after `change`. */
    async goOn(change = () => {}) {
      const pipe = await until("who reads the list", () => {
        try {
          return openSync(list, constants.O_WRONLY | constants.O_NONBLOCK);
        } catch {
          return null; // nobody reads it yet
        }
      });
      change();
      writeSync(pipe, "{}");
      closeSync(pipe);
    },
  };
}

test("a backup that is being made is finished after the window was closed, and a later start waits for that", async () => {
  const program = await startProgram(desktop, { config: { closeToTray: false } });
  const { list, client, goOn } = await makeSlowBackups(program);
  const backup = { client, label: "evening" };
  program.call("create_wtf_backup", backup).catch(() => "the program ends before it answers");
  await until("the copy", () => readdirSync(dirname(list)).some((name) => name.endsWith("evening.zip")));
  await program.closeWindow();
  await until("the hidden window", () => isHidden(program));
  const later = program.startAgain();
  try {
    assert.equal((await desktop.called("Notify"))[2], "Tallowick opens in a moment");
    const moreThanAServerGets = 10_500; // milliseconds
    await new Promise((resolve) => setTimeout(resolve, moreThanAServerGets));
    assert.ok(await isHidden(program));
    await goOn();
    await program.ended();
    assert.match(readFileSync(list, "utf8"), /evening/);
    await until("the new window", () => isVisible(program));
    assert.equal(program.read("not_done.txt"), null);
  } finally {
    later.catch(() => "it was ended here");
    later.child.kill("SIGKILL");
  }
});

test("the next start tells what failed after the window was closed", async () => {
  const program = await startProgram(desktop, { config: { closeToTray: false } });
  const { list, client, goOn } = await makeSlowBackups(program);
  const backupId = "_retail___1__evening.zip";
  const empty = Buffer.alloc(22);
  empty.write("PK\x05\x06");
  writeFileSync(join(dirname(list), backupId), empty);
  const restored = { client, backupId, withoutCopy: true };
  program.call("restore_wtf_backup", restored).catch(() => "the program ends before it answers");
  await program.closeWindow();
  await until("the note for a sudden end", () => program.read("not_done.txt")?.includes("ended too early"));
  await goOn(() => rmSync(client.path, { recursive: true }));
  await program.ended();
  const next = await startProgram(desktop, { home: program.home });
  await next.sees("could not be finished: Failed creating WTF staging dir");
  assert.equal(next.read("not_done.txt"), null);
});

test("a newly unpacked copy names the one that is running, and does not open that", async () => {
  const [file, newer] = ["1", "2"].map((version) => join(desktop.folder, version, "tallowick"));
  for (const copy of [file, newer]) cpSync(join(build, "tallowick"), copy);
  const program = await startProgram(desktop, { program: file });
  const start = (copy, env, ...args) =>
    promisify(execFile)(copy, args, { env: { ...program.environment, ...env } });
  const isRefused = async (copy) => {
    const withoutScreen = { DISPLAY: "" }; // otherwise it would wait until somebody has read the message
    const { code, stderr } = await start(copy, withoutScreen).catch((ended) => ended);
    assert.equal(code, 101);
    assert.ok(stderr.includes(`still running: ${file}\n`), stderr);
  };
  await isRefused(newer);
  // The desktop may know only one of them, and opens links with that.
  await record(program, "deep-link-install");
  await start(newer, {}, "curseforge://install?addonId=12");
  await heard(program, 1);

  await start(file);
  rmSync(file);
  cpSync(newer, file); // unpacked into the same folder
  await isRefused(file);
});
