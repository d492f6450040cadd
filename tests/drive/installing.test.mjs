import assert from "node:assert/strict";
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { after, afterEach, before, test } from "node:test";

import { addons, complete, filesOf, findAddon } from "../services/addons.mjs";
import { clock } from "../services/github_api.mjs";
import { zip } from "../services/zip.mjs";
import { clientAt, startProgram } from "./program.mjs";

let program;
before(async () => void (program = await startProgram()));
afterEach(() => program.outside.forgive());
after(() => program.end());

const asked = (service) => program.outside.requests.filter((request) => request.service === service);

/** Makes a client for one test only. */
function newClient(flavor = "retail", player = program) {
  const client = clientAt(join(player.home, `game-${newClient.count++}`), flavor);
  const { addonsPath } = client;
  mkdirSync(addonsPath, { recursive: true });
  const call = (command, more) => player.call(command, { client, ...more });
  return {
    addonsPath,
    client,
    call,
    install: (externalId, provider = "curse_forge", fileId = null, isChoice = false) =>
      call("install_addon", { provider, externalId, fileId, progressKey: null, isChoice }),
    /** Scans with the catalogues, and returns the row of one folder. */
    async row(folder) {
      const rows = await call("scan_installed_addons", { checkRemote: true });
      return rows.find(({ folders }) => folders.includes(folder));
    },
    write(path, content) {
      mkdirSync(join(addonsPath, path, ".."), { recursive: true });
      writeFileSync(join(addonsPath, path), content);
    },
    remove: (path) => rmSync(join(addonsPath, path), { recursive: true }),
    has: (path) => existsSync(join(addonsPath, path)),
    toc: (folder) => readFileSync(join(addonsPath, folder, `${folder}.toc`), "utf8"),
  };
}
newClient.count = 0;

test("CurseForge's file servers get the key, also after a redirect from one to another", async () => {
  const client = newClient();
  assert.equal((await client.install("13501")).installedVersion, "Bartender4 4.17.2");
  assert.ok(client.has("Bartender4"));
  const keys = asked("curseforge_files").map(
    ({ headers }) => `${headers.host.split(".")[0]} ${headers["x-api-key"]}`,
  );
  assert.deepEqual(keys, ["edge stand-in-key", "mediafilez stand-in-key"]);
});

test("if a file server refuses a download, a key that CurseForge has just accepted is not blamed", async () => {
  const client = newClient();
  assert.equal(await program.call("check_curseforge_key"), "accepted");
  program.outside.misbehave({ service: "curseforge_files", status: 401 });
  await assert.rejects(client.install("13501"), /link is temporarily unavailable/);
});

test("an add-on that can only be downloaded in the browser is never replaced by one with a similar name", async () => {
  const client = newClient();
  const addons = [
    ["700006", "MythicDungeonLanterns", "Mythic Dungeon Lanterns", "MythicDungeonTools"],
    ["700007", "LampRepair", "Lamp Repair", "LRepair"],
  ];
  for (const [id, folder, name, other] of addons) {
    client.write(`${folder}/${folder}.toc`, `## X-Curse-Project-ID: ${id}\n## Version: 1.0\n`);
    const row = await client.row(folder);
    assert.match(row.manualDownloadUrl, /\/download\/\d+$/); // so the player must start the download in the browser
    await assert.rejects(client.install(id), { message: `Could not open your browser to download ${name}.` });
    assert.match(client.toc(folder), /Version: 1\.0/);
    assert.ok(!client.has(other));
  }
  assert.equal((await client.install("1592")).installedVersion, "Bagnon 12.0.4"); // from WoWInterface
});

test("an add-on with another add-on's project number stays when that other one is installed", async () => {
  const client = newClient();
  client.write("MyBars/MyBars.toc", "## Title: My Bars\n## Version: 0.3\n## X-Curse-Project-ID: 13501\n");
  await client.call("scan_installed_addons", { checkRemote: false });
  // The project could be an older version of the add-on that used this folder name.
  assert.equal((await client.row("MyBars")).status, "update_available");
  await client.install("13501");
  assert.deepEqual([client.has("Bartender4"), client.has("MyBars")], [true, true]);
  const { provider, folders } = await client.row("MyBars");
  assert.deepEqual([provider, folders], ["local", ["MyBars"]]);
});

test("a folder that only looks like a part of an add-on belongs to the player", async () => {
  const client = newClient();
  const clock = { provider: "curse_forge", externalId: "700001" };
  const write = () => {
    for (const [path, text] of Object.entries(filesOf(findAddon("name", "Lantern Clock"), "5.0")))
      client.write(path, text);
  };
  client.write("MyTally/MyTally.toc", "## Version: 1.0\n## X-Curse-Project-ID: 700001\n");
  write();
  // On the first scan, the project number is the only thing that is known.
  const [{ folders }] = await client.call("scan_installed_addons", { checkRemote: false });
  assert.deepEqual(folders, ["LanternClock", "MyTally"]);
  await client.call("uninstall_addon", { ...clock, folders });
  assert.deepEqual([client.has("LanternClock"), client.has("MyTally")], [false, true]);

  write();
  const own = ["LanternClock_Mine", "LanternClock_Sounds"];
  client.write(`${own[0]}/${own[0]}.toc`, "## Version: 5.0\n## Dependencies: LanternClock\n");
  client.write(`${own[1]}/${own[1]}.toc`, "## Dependencies: LanternClock\n");
  await client.call("scan_installed_addons", { checkRemote: false });
  for (const folder of own) assert.deepEqual((await client.row(folder)).folders, [folder]);
  await client.install("700001", "curse_forge", "70000102");
  await client.call("uninstall_addon", { ...clock, folders: ["LanternClock"] });
  assert.deepEqual(own.map(client.has), [true, true]);
});

test("a folder that only copied an add-on's number is removed from the record that the first version wrote", async () => {
  const client = newClient();
  await client.install("700001", "curse_forge", "70000101");
  client.write("MyTally/MyTally.toc", "## Version: 1.0\n## X-Curse-Project-ID: 700001\n");
  const file = join(program.home, ".config/tallowick/state.json");
  const state = JSON.parse(readFileSync(file, "utf8"));
  for (const record of Object.values(state.clients).flat()) {
    if (!record.folders.includes("LanternClock")) continue;
    record.folders.push("MyTally");
    for (const later of ["mainFolder", "folderVersion", "project", "change"]) delete record[later];
  }
  writeFileSync(file, JSON.stringify(state));
  assert.deepEqual((await client.row("MyTally")).folders, ["MyTally"]);
  await client.install("700001");
  assert.ok(client.has("MyTally"));
});

test("of all files that the browser downloads, only the add-on's own archive is installed", async () => {
  const player = await startProgram({ outside: program.outside });
  const write = (path, content, mode) => {
    mkdirSync(join(player.home, path, ".."), { recursive: true });
    writeFileSync(join(player.home, path), content, { mode });
  };
  write(".config/mimeapps.list", "[Default Applications]\nx-scheme-handler/https=browser.desktop\n");
  write(
    ".local/share/applications/browser.desktop",
    `[Desktop Entry]\nType=Application\nName=Browser\nExec=${player.home}/browser %u\n`,
  );
  write("browser", '#!/bin/sh\necho "$1" >"$HOME/address"\nmv "$HOME/ready" "$HOME/Downloads"\n', 0o755);
  const archive = (folder) => zip({ [`${folder}/${folder}.toc`]: "## Version: 1.1\n" });
  write("ready/MythicDungeonLanterns-1.1 Skins.zip", archive("MythicDungeonLanterns_Skins"));
  write("ready/MythicDungeonLanterns-1.1.zip", archive("MythicDungeonLanterns"));

  const client = newClient("retail", player);
  const unasked = { provider: "curse_forge", externalId: "700006", progressKey: null, isUnasked: true };
  await assert.rejects(client.call("install_addon", { ...unasked, fileId: null }), /in your browser/);
  assert.ok(!existsSync(join(player.home, "address")));
  const { folders, installedVersion } = await client.install("700006");
  assert.deepEqual([folders, installedVersion], [["MythicDungeonLanterns"], "1.1"]); // the version in its `.toc` file
  const address = readFileSync(join(player.home, "address"), "utf8").trim();
  assert.equal(address, "https://www.curseforge.com/wow/addons/mythic-dungeon-lanterns/download/70000602");
  await player.end();
});

test("an update keeps the release channel, and a file that the player chooses changes it", async () => {
  const client = newClient();
  assert.equal((await client.install("700001")).installedVersion, "Lantern Clock 5.0");
  const chosen = await client.install("700001", "curse_forge", "70000102");
  assert.equal(chosen.installedVersion, "Lantern Clock 5.2");
  const { status, latestFileId } = await client.row("LanternClock");
  assert.deepEqual([status, latestFileId], ["update_available", "70000103"]);
  await client.install("700001", "curse_forge", latestFileId);
  assert.equal((await client.row("LanternClock")).status, "up_to_date");

  await client.install("700001", "curse_forge", "70000101"); // the player goes back from a beta to a release
  const { status: now, latestVersion } = await client.row("LanternClock");
  assert.deepEqual([now, latestVersion], ["up_to_date", "LanternClock-5.0.zip"]);
});

test("a player who uses betas is offered them everywhere, until the player chooses a release", async (t) => {
  const clock = findAddon("name", "Lantern Clock");
  const { versions, betas } = clock;
  t.after(() => Object.assign(clock, { versions, betas }));
  const publish = (version, isBeta) => {
    clock.versions = [version, ...clock.versions];
    if (isBeta) clock.betas = [version, ...clock.betas];
  };
  const client = newClient();
  const latest = async () => {
    const { status, latestFileId } = await client.row("LanternClock");
    const details = await client.call("get_addon_details", { provider: "curse_forge", externalId: "700001" });
    assert.equal(details.latestFileId, latestFileId);
    return [status, latestFileId];
  };
  await client.install("700001", "curse_forge", "70000103", true);
  assert.deepEqual(await latest(), ["up_to_date", "70000103"]);
  publish("5.5");
  assert.deepEqual(await latest(), ["update_available", "70000104"]);
  await client.install("700001", "curse_forge", "70000104"); // an update
  publish("5.6", true);
  assert.deepEqual(await latest(), ["update_available", "70000105"]);
  await client.install("700001", "curse_forge", "70000105");
  publish("5.7");
  // The player installs this version by hand, although it is not the offered one.
  await client.install("700001", "curse_forge", "70000106", true);
  publish("5.8", true);
  assert.deepEqual(await latest(), ["up_to_date", "70000106"]);
});

test("after a check for updates, an update only requests the archive from CurseForge", async () => {
  const client = newClient();
  await client.install("13501", "curse_forge", "1350101");
  const { status, latestFileId } = await client.row("Bartender4");
  assert.equal(status, "update_available");
  const before = asked("curseforge").length;
  assert.equal(
    (await client.install("13501", "curse_forge", latestFileId)).installedVersion,
    "Bartender4 4.17.2",
  );
  assert.equal(asked("curseforge").length, before);
});

test("a file that was removed after the check is not requested again and again", async (t) => {
  const [client, other] = [newClient(), newClient()];
  await client.install("13501");
  const addon = findAddon("curseforge", 13501);
  const { versions } = addon;
  t.after(() => (addon.versions = versions));
  addon.versions = ["99.0", ...versions];
  assert.equal((await client.row("Bartender4")).status, "update_available");
  addon.versions = versions;
  await assert.rejects(other.install("13501"), /temporarily unavailable/);
  assert.equal((await other.install("13501")).installedVersion, "Bartender4 4.17.2");
});

test("a pinned add-on is installed again in the same version, or not at all", async (t) => {
  const client = newClient();
  const rows = [
    { provider: "curse_forge", externalId: "13501", folder: "Bartender4", pinned: "4.17.2" },
    { provider: "git_hub", externalId: "Cidan/BetterBags", folder: "BetterBags", pinned: "v0.4.11" },
    { provider: "wow_interface", externalId: "26512", folder: "QuestHerald", pinned: "2.3.1" },
  ];
  const catalogued = rows.map(({ folder }) => addons.find(({ folders }) => folders[0] === folder));
  const versions = catalogued.map((addon) => addon.versions);
  t.after(() => catalogued.forEach((addon, index) => (addon.versions = versions[index])));
  for (const { provider, externalId, pinned } of rows) {
    await client.install(externalId, provider);
    await client.call("toggle_pin_addon", { provider, externalId, pinned: true });
    const addon = addons.find((other) => other.versions[0] === pinned);
    addon.versions = ["99.0", ...addon.versions];
  }
  clock.ahead += 3_600_000;

  const again = async ({ provider, externalId, folder }) => {
    await client.install(externalId, provider);
    return /Version: (.*)\r/.exec(client.toc(folder))[1];
  };
  const [curseforge, github, wowinterface] = rows;
  assert.equal(await again(curseforge), curseforge.pinned);
  assert.equal(await again(github), github.pinned);
  await assert.rejects(again(wowinterface), {
    message:
      "Quest Herald is pinned to a version that can't be downloaded. Unpin it to install the newest one.",
  });
});

test("an update is cancelled if its add-on was pinned or removed in the meantime", async () => {
  const client = newClient();
  await client.install("13501", "curse_forge", "1350101");
  const { provider, externalId, latestFileId: fileId, folders } = await client.row("Bartender4");
  const update = () => client.call("install_addon", { provider, externalId, fileId, foldersBefore: folders });
  await client.call("toggle_pin_addon", { provider, externalId, pinned: true });
  await assert.rejects(update(), { kind: "called_off" });
  await client.call("toggle_pin_addon", { provider, externalId, pinned: false });
  await client.call("uninstall_addon", { provider, externalId, folders });
  await assert.rejects(update(), { kind: "called_off" });
  assert.equal(client.has("Bartender4"), false);
  await client.call("undo_uninstall", { provider, externalId, folders });
  await update();
  assert.equal((await client.row("Bartender4")).status, "up_to_date");
});

test("after installing the same version again, the add-on can still be rolled back to the one before", async () => {
  const client = newClient();
  for (const file of ["70000101", "70000102", "70000102"])
    await client.install("700001", "curse_forge", file);
  await client.call("rollback_addon", { provider: "curse_forge", externalId: "700001" });
  assert.match(client.toc("LanternClock"), /Version: 5\.0/);
});

test("a rollback keeps folders that another add-on has installed since, and says so", async () => {
  const client = newClient();
  const version = (folder) => client.toc(folder).match(/Version: (.*)\r/)[1];
  await client.install("700003", "curse_forge", "70000301");
  await client.install("700004", "curse_forge", "70000401");
  client.write("LanternFonts/mine.ttf", "");
  await client.install("700003");
  const map = { provider: "curse_forge", externalId: "700003" };
  await client.call("rollback_addon", map);
  assert.deepEqual(["LanternMap", "LanternFonts"].map(version), ["3.0", "2.0"]);
  await client.call("rollback_addon", map);
  assert.deepEqual(["LanternMap", "LanternFonts"].map(version), ["3.1", "3.1"]);

  await client.install("700004");
  for (const restored of ["3.0", "3.1", "3.0"]) {
    await assert.rejects(client.call("rollback_addon", map), {
      message: "Rolled back all but Lantern Bars, which changed since.",
    });
    assert.deepEqual(["LanternMap", "LanternFonts", "LanternBars"].map(version), [restored, "2.1", "2.1"]);
  }

  // One rollback had to leave out a shared folder. After the other add-on was rolled back as well, that folder returns.
  await client.call("rollback_addon", { provider: "curse_forge", externalId: "700004" });
  assert.ok(!client.has("LanternFonts/mine.ttf"));
  await client.call("rollback_addon", map);
  assert.ok(client.has("LanternFonts/mine.ttf"));
});

test("a rollback of an add-on's first installation removes it, and restores the folder that it had replaced", async () => {
  const client = newClient();
  await client.install("700004", "curse_forge", "70000401");
  await client.install("700003");
  const map = { provider: "curse_forge", externalId: "700003" };
  const offered = (await client.call("scan_installed_addons", { checkRemote: true })).filter(
    ({ hasRollback }) => hasRollback,
  );
  assert.deepEqual(
    offered.map(({ externalId, isFirstVersion }) => [externalId, isFirstVersion]),
    [["700003", true]],
  );
  assert.deepEqual(await client.call("rollback_addon", map), []);
  assert.match(client.toc("LanternFonts"), /Version: 2\.0/);
  const rows = await client.call("scan_installed_addons", { checkRemote: true });
  assert.deepEqual(rows.map(({ name }) => name).sort(), ["Lantern Bars", "LibLantern"]);
});

test("an add-on found through the mirror, which has no channels, is installed as a release", async () => {
  const client = newClient();
  const lantern = { query: "lantern clock", provider: "all", sortField: 2 };
  const [hit] = await client.call("search_addons", lantern);
  assert.deepEqual([hit.externalId, hit.latestFileId], ["700001", null]);
  const { installedVersion } = await client.install(hit.externalId, hit.provider, hit.latestFileId);
  assert.equal(installedVersion, "Lantern Clock 5.0");
});

test("an update that cannot be installed is not offered every day", async () => {
  const era = newClient("classic_era");
  era.write("AdiBags/AdiBags.toc", "## Title: AdiBags\n## Version: 1.0\n## X-WoWI-ID: 18027\n");
  era.write("OldLamp/OldLamp.toc", "## Title: Old Lamp\n## Version: 1.0\n## X-Curse-Project-ID: 799999\n");
  assert.equal((await era.row("AdiBags")).status, "update_available");
  await assert.rejects(era.install("18027", "wow_interface"));
  const said = async (folder) => [(await era.row(folder)).status, (await era.row(folder)).notice];
  assert.deepEqual(await said("AdiBags"), ["unknown", "No build for Classic Era"]);
  assert.deepEqual(await said("OldLamp"), ["unknown", "No longer at CurseForge"]);
});

test("a clean install keeps the list's add-ons, the ones that they need, and those that are in no catalogue", async () => {
  const client = newClient();
  client.write("MyNotes/MyNotes.toc", "## Title: My Notes\n## Dependencies: LibLantern\n");
  client.write("OldLamp/OldLamp.toc", "## X-Curse-Project-ID: 799999\n"); // this project was deleted on CurseForge
  await client.install("700001");
  await client.install("13501");
  await client.install("70002", "wow_interface");
  const kept = [{ provider: "curse_forge", externalId: "13501", name: "Bartender4" }];
  const folders = ["MyNotes", "LibLantern", "OldLamp", "Bartender4", "LanternClock"];

  program.outside.misbehave({ service: "curseforge", path: "/v1/mods", status: 503 });
  const { addons, problem } = await client.call("remove_other_addons", { kept });
  assert.match(problem, /catalogue could not be asked/);
  assert.deepEqual([addons.length, ...folders.map(client.has)], [0, true, true, true, true, true]);
  program.outside.forgive();
  const { addons: removed } = await client.call("remove_other_addons", { kept });
  assert.deepEqual(folders.map(client.has), [true, true, true, true, false]);
  for (const { provider, externalId, folders } of removed)
    await client.call("undo_uninstall", { provider, externalId, folders });
  assert.deepEqual(folders.map(client.has), [true, true, true, true, true]);
});

test("a clean install keeps a library that came with one of the list's add-ons", async () => {
  const client = newClient();
  const make = (name, curseforge, folders) =>
    addons.push(complete({ name, author: "Wick", summary: "", versions: ["1.0"], curseforge, folders }));
  make("Wick Bags", 700901, ["WickBags", "WickFonts"]);
  make("Wick Fonts", 700902, ["WickFonts"]);
  await client.install("700901");
  await client.install("700902");
  const kept = [{ provider: "curse_forge", externalId: "700901", name: "Wick Bags" }];
  assert.deepEqual(await client.call("remove_other_addons", { kept }), { addons: [], problem: "" });
  assert.ok(client.has("WickBags") && client.has("WickFonts"));
});

test("a newer version from another catalogue or a .zip takes the place of the older one, and nothing else", async () => {
  const make = (name, folders, more) => {
    const [newest, older = newest] = folders;
    const about = { name, author: "Wick", summary: "", category: "Boss Encounters", lines: 3, oneFile: true };
    const versions = { folders: newest, versions: ["2.0", "1.0"], foldersOf: { "1.0": older } };
    addons.push(complete({ ...about, ...versions, ...more }));
    return addons.at(-1);
  };
  const now = ["WickWigs", "WickWigs_Core", "WickWigs_New"];
  const before = ["WickWigs", "WickWigs_Core", "WickWigs_Old"];
  const wigs = make("Wick Wigs", [now, before], { curseforge: 700911, github: "wick/wigs" });
  make("Wick Kit", [["WickKit", "WickWigs_Core"]], { curseforge: 700912 }); // another add-on with a part of it
  const github = ["wick/wigs", "git_hub"];
  const installs = {
    "from CurseForge": (client) => client.install("700911", "curse_forge", "70091101"),
    "by hand": (client) => {
      for (const [path, text] of Object.entries(filesOf(wigs, "1.0"))) client.write(path, text);
    },
  };
  const archive = join(program.home, "wigs.zip");
  writeFileSync(archive, zip(filesOf(wigs, "2.0")));
  const updates = {
    "from GitHub": (client) => client.install(...github),
    "from a .zip": (client) => client.call("install_local_zip", { zipPath: archive }),
  };
  for (const [from, install] of Object.entries(installs)) {
    for (const [to, update] of Object.entries(updates)) {
      const client = newClient();
      await client.install("700912");
      await install(client);
      await update(client);
      await client.call("scan_installed_addons", { checkRemote: false }); // as the page does
      const rows = await client.call("scan_installed_addons", { checkRemote: true });
      const told = rows.map(({ name, status, folders }) => `${name} ${status} ${[...folders].sort()}`);
      const expected = ["Wick Kit up_to_date WickKit,WickWigs_Core", `${rows[1].name} up_to_date ${now}`];
      assert.deepEqual(told, expected, `${from}, then ${to}`);
      assert.ok(!client.has("WickWigs_Old"));

      const { provider, externalId } = rows[1];
      await client.call("rollback_addon", { provider, externalId });
      assert.deepEqual([client.has("WickWigs_Old"), client.has("WickWigs_New")], [true, false]);
      assert.equal((await client.row("WickWigs_Old")).status, "pinned");
      assert.equal((await client.call("scan_installed_addons", { checkRemote: false })).length, 2);
    }
  }
});

test("a newer version from another catalogue takes the place of the older one, also if that had a part of an absent add-on", async () => {
  const part = { OilLamp_Part: ["Dependencies: OilLamp"] };
  const now = ["WickTimers", "WickTimers_Bars"];
  addons.push(
    complete({
      ...{ name: "Wick Timers", author: "Wick", summary: "", category: "Boss Encounters", lines: 3 },
      ...{ curseforge: 700915, github: "wick/timers", oneFile: true, tocs: part },
      ...{ folders: now, versions: ["2.0", "1.0"], foldersOf: { "1.0": [...now, "OilLamp_Part"] } },
    }),
  );
  const client = newClient();
  await client.install("700915", "curse_forge", "70091501");
  await client.install("wick/timers", "git_hub");
  const rows = await client.call("scan_installed_addons", { checkRemote: true });
  assert.deepEqual(
    rows.map(({ provider, folders }) => [provider, folders]),
    [["git_hub", now]],
  );
  await client.call("rollback_addon", { provider: "git_hub", externalId: "wick/timers" });
  assert.ok(client.has("OilLamp_Part"));
});

test("installing one add-on of a collection leaves the others there", async () => {
  const client = newClient();
  const make = (name, folders, more) =>
    addons.push(complete({ name, author: "Wick", summary: "", versions: ["1.0"], folders, ...more }));
  const alarm = ["Dependencies: WickSuite_Core", "X-Curse-Project-ID: 700922"];
  make("Wick Suite", ["WickSuite_Core", "WickSuite_Alarm"], {
    curseforge: 700921,
    tocs: { WickSuite_Alarm: alarm },
  });
  make("Wick Alarm", ["WickSuite_Alarm"], { curseforge: 700922, tocs: { WickSuite_Alarm: alarm } });
  await client.install("700921");
  await client.install("700922");
  assert.ok(client.has("WickSuite_Core") && client.has("WickSuite_Alarm"));
  assert.equal((await client.row("WickSuite_Core")).externalId, "700921");
});

test("an add-on is offered for repair until the folders that it needs are back, but not those that nothing needs", async (t) => {
  const player = await startProgram({ outside: program.outside });
  const client = newClient("retail", player);
  await client.install("3358");
  await client.install("BigWigsMods/BigWigs", "git_hub");
  await client.install("13720");
  for (const folder of ["DBM-StatusBarTimers", "BigWigs_Core", "Dominos_Config"]) client.remove(folder);
  await client.call("scan_installed_addons", { checkRemote: false }); // the page does so first
  const restarted = await player.crash();
  t.after(restarted.end);
  const look = async () => {
    await restarted.call("scan_installed_addons", { client: client.client, checkRemote: false });
    const rows = await restarted.call("scan_installed_addons", { client: client.client, checkRemote: true });
    return rows.sort((one, other) => one.name.localeCompare(other.name));
  };
  const statuses = async () => (await look()).map(({ status }) => status);
  assert.deepEqual(await statuses(), ["update_available", "update_available", "up_to_date"]);
  for (const { status, provider, externalId, latestFileId: fileId, folders: foldersBefore } of await look()) {
    const update = { client: client.client, provider, externalId, fileId, foldersBefore };
    if (status === "update_available") await restarted.call("install_addon", update);
  }
  assert.deepEqual(await statuses(), ["up_to_date", "up_to_date", "up_to_date"]);
  assert.ok(client.has("DBM-StatusBarTimers") && client.has("BigWigs_Core"));
});

test("removing an add-on takes no folder that another one has, also if both are the same", async () => {
  const client = newClient();
  await client.install("11190", "wow_interface");
  const file = join(program.home, ".config/tallowick/state.json");
  const state = JSON.parse(readFileSync(file, "utf8"));
  const list = Object.values(state.clients).find(([addon]) => addon?.externalId === "11190");
  list.push({ ...list[0], provider: "curse_forge", externalId: "13501" });
  writeFileSync(file, JSON.stringify(state));
  const curseforge = { provider: "curse_forge", externalId: "13501", folders: ["Bartender4"] };
  await client.call("uninstall_addon", curseforge);
  const { provider, fault } = await client.row("Bartender4");
  assert.deepEqual([provider, fault], ["wow_interface", null]);
});

test("a beta that another program installed is not replaced by an older release", async () => {
  const client = newClient();
  const files = filesOf(findAddon("name", "Lantern Clock"), "5.2");
  for (const [path, content] of Object.entries(files)) client.write(path, content);
  // The page also scans without the catalogues first.
  await client.call("scan_installed_addons", { checkRemote: false });
  for (let scan = 0; scan < 2; ++scan) {
    const { installedVersion, latestFileId } = await client.row("LanternClock");
    assert.deepEqual([installedVersion, latestFileId], ["Lantern Clock 5.2", "70000103"]);
  }
});

test("a library that an add-on needs is not installed again if it is already there", async () => {
  const client = newClient();
  await client.install("70002", "wow_interface");
  await client.call("toggle_pin_addon", { provider: "wow_interface", externalId: "70002", pinned: true });
  client.write("LibLantern/Own.lua", "mine");
  assert.doesNotMatch((await client.install("700003")).summary, /dependencies/);
  assert.ok(client.has("LibLantern/Own.lua"));
  assert.deepEqual(
    [(await client.row("LibLantern")).provider, (await client.row("LibLantern")).status],
    ["wow_interface", "pinned"],
  );
  assert.match((await newClient().install("700003")).summary, /\(\+ installed dependencies: LibLantern\)$/);
});

test("a folder that two add-ons contain stays as long as one of them is installed", async () => {
  const client = newClient();
  await client.install("700003");
  await client.install("700004");
  const remove = (externalId, folders) =>
    client.call("uninstall_addon", { provider: "curse_forge", externalId, folders });
  await remove("700004", ["LanternBars", "LanternFonts"]);
  assert.ok(client.has("LanternFonts") && !client.has("LanternBars"));
  await remove("700003", []);
  assert.ok(!client.has("LanternFonts"));

  // A shared folder must also stay if the player unpacked one of its add-ons by hand.
  const unpacked = findAddon("curseforge", 700004);
  for (const [path, content] of Object.entries(filesOf(unpacked, unpacked.versions[0])))
    client.write(path, content);
  await client.install("700003");
  await client.row("LanternBars");
  await remove("700003", []);
  assert.ok(client.has("LanternFonts") && client.has("LanternBars"));

  // It also stays if the player had deleted it, and it came back with the other one.
  await client.install("700003");
  client.remove("LanternFonts");
  assert.deepEqual((await client.row("LanternBars")).folders, ["LanternBars"]);
  await client.install("700003");
  await remove("700003", []);
  assert.ok(client.has("LanternFonts"));
});

test("a renamed add-on folder becomes the player's own, and an add-on that shared a folder with it stays", async () => {
  const client = newClient();
  for (const addon of [findAddon("name", "Lantern Map"), findAddon("name", "Lantern Bars")])
    for (const [path, text] of Object.entries(filesOf(addon, addon.versions[0]))) client.write(path, text);
  client.write("LanternFonts/LanternFonts.toc", "## Title: Lantern Fonts\n");
  await client.call("scan_installed_addons", { checkRemote: false });
  renameSync(join(client.addonsPath, "LanternMap"), join(client.addonsPath, "LanternMap.bak"));
  await client.call("scan_installed_addons", { checkRemote: false });
  const { provider, externalId, fault } = await client.row("LanternMap.bak");
  assert.deepEqual([provider, externalId, fault], ["local", null, "Its folder must be called LanternMap"]);
  assert.equal((await client.row("LanternBars")).status, "up_to_date");
});

test("only archives for the client's own game are installed", async () => {
  const era = newClient("classic_era");
  await assert.rejects(era.install("18027", "wow_interface"), {
    message:
      "WoWInterface's file of AdiBags is for another game than Classic Era. CurseForge may have the right one.",
  });
  assert.ok(!era.has("AdiBags"));
  assert.ok((await era.install("26512", "wow_interface")).folders.includes("QuestHerald"));
  const forever = newClient("forever");
  assert.ok((await forever.install("18027", "wow_interface")).folders.includes("AdiBags"));
  await assert.rejects(forever.install("tukui", "tuk_ui"), {
    message: "Tukui does not have a compatible release for WoW Forever yet.",
  });
  for (const [client, id, catalogue] of [
    [forever, "tukui", "tuk_ui"],
    [era, "700006", "curse_forge"],
    [newClient(), "Questie/Questie", "git_hub"],
  ])
    await assert.rejects(client.install(id, catalogue), { kind: "missing" }, catalogue);
  forever.write("Tukui/Tukui.toc", "## Version: 20.46\n");
  assert.equal((await forever.row("Tukui")).notice, "No build for WoW Forever");
});

test("a folder belongs to the project that it names, also if another project has a copy of it", async () => {
  const client = newClient();
  const files = filesOf(findAddon("name", "Lantern Bars"), "2.0");
  for (const [path, content] of Object.entries(files)) client.write(path, content);
  const { externalId, status, installedVersion } = await client.row("LanternBars");
  assert.deepEqual(
    [externalId, status, installedVersion],
    ["700004", "update_available", "Lantern Bars 2.0"],
  );
});

test("an add-on that was made from another one, and still has its number, is not replaced by that one", async () => {
  const copy = complete({
    ...findAddon("name", "Lantern Clock"),
    name: "Lantern Hourglass",
    folders: ["LanternHourglass"],
    tocs: { LanternHourglass: ["X-Curse-Project-ID: 700001"] },
    numbered: false,
    curseforge: 700009,
    betas: [],
  });
  addons.push(copy);
  const client = newClient();
  for (const [path, content] of Object.entries(filesOf(copy, "5.2"))) client.write(path, content);
  await client.call("scan_installed_addons", { checkRemote: false });
  await client.call("toggle_pin_addon", { provider: "curse_forge", externalId: "700001", pinned: true });
  for (let scan = 0; scan < 2; ++scan) {
    const { externalId, status, installedVersion } = await client.row("LanternHourglass");
    assert.deepEqual([externalId, status, installedVersion], ["700009", "pinned", "Lantern Hourglass 5.2"]);
  }
});

test("ElvUI can be pinned, updated, rolled back and removed completely, also if another program installed it", async () => {
  const client = newClient();
  const elvui = { provider: "tuk_ui", externalId: "elvui" };
  const write = (version) => {
    for (const [path, content] of Object.entries(filesOf(findAddon("name", "ElvUI"), version)))
      client.write(path, content);
  };
  write("14.07");
  const { id, status } = await client.row("ElvUI_Options");
  assert.deepEqual([id, status], ["tukui:elvui", "up_to_date"]);
  write("14.06");
  await client.install("elvui", "tuk_ui");
  assert.match(client.toc("ElvUI"), /v14\.07/);
  await client.call("rollback_addon", elvui);
  assert.match(client.toc("ElvUI"), /v14\.06/);
  await client.call("uninstall_addon", { ...elvui, folders: ["ElvUI"] });

  write("14.06");
  await client.call("toggle_pin_addon", { ...elvui, pinned: true });
  assert.equal((await client.row("ElvUI")).status, "pinned");
  await client.call("uninstall_addon", { ...elvui, folders: ["ElvUI"] });
  assert.ok(!client.has("ElvUI_Libraries") && !client.has("ElvUI_Options"));
});

test("a share code has the add-ons that Tallowick installed and those that it recognised by their folders", async () => {
  const client = newClient();
  client.write("ElvUI/ElvUI.toc", "## Title: ElvUI\n## Version: 14.06\n");
  client.write("MyNotes/MyNotes.toc", "## Title: My Notes\n");
  await client.install("13501");
  await client.install("700001");
  client.remove("LanternClock"); // the player deletes the folder by hand
  // A name with the client's place, as it is shown if there are two clients of a kind.
  client.client.name = "Retail: Midnight (private things)";
  const { name, addons } = await program.call("parse_addon_pack", {
    payload: await client.call("export_addon_list"),
  });
  assert.equal(name, "Retail: Midnight Setup");
  assert.deepEqual(addons, [
    { provider: "curse_forge", externalId: "13501", name: "Bartender4" },
    { provider: "tuk_ui", externalId: "elvui", name: "ElvUI" },
  ]);
});

test("21 add-ons from GitHub are installed, checked, updated and checked after a restart", async (t) => {
  const player = await startProgram({ outside: program.outside });
  const client = newClient("retail", player);
  const repositories = addons
    .filter(
      ({ github, flavors, atGithub = flavors, madeFor }) => github && !madeFor && atGithub.includes("retail"),
    )
    .slice(0, 21);
  assert.equal(repositories.length, 21);
  const installAll = async () => {
    for (const { github } of repositories) await client.install(github, "git_hub");
  };
  // Searches do not count for the limit.
  const spent = () => asked("github_api").filter(({ path }) => path.startsWith("/repos/")).length;
  const before = spent();
  await installAll();
  assert.equal((await client.row("BetterBags")).status, "up_to_date");
  await installAll(); // updates do the same
  const restarted = await player.crash();
  t.after(restarted.end);
  const rows = await restarted.call("scan_installed_addons", { client: client.client, checkRemote: true });
  assert.deepEqual(
    rows.map(({ status }) => status),
    repositories.map(() => "up_to_date"),
  );
  assert.equal(spent() - before, 21);
});

test("for Retail only what it loads is offered, and an installed add-on that it refuses is not up to date", async () => {
  clock.ahead += 3_600_000; // the tests before this one have spent what GitHub answers in an hour
  const client = newClient();
  for (const query of ["omnicc", "shadowed unit frames"]) {
    const hits = await client.call("search_addons", { query, provider: "all", sortField: 2 });
    assert.deepEqual(
      hits.map(({ provider, hasBuild }) => [provider, hasBuild]),
      [["git_hub", "no"]],
    );
  }
  for (const [id, catalogue] of [
    ["4302", "curse_forge"],
    ["4836", "wow_interface"],
    ["tullamods/OmniCC", "git_hub"],
    ["tukui", "tuk_ui"],
  ])
    await assert.rejects(client.install(id, catalogue), { kind: "missing" }, catalogue);

  assert.equal((await client.install("700043")).installedVersion, "tullaCTC 12.0.0-beta.1");

  for (const [path, text] of Object.entries(filesOf(findAddon("name", "OmniCC"), "11.2.8")))
    client.write(path, text);
  const { status, notice, fault } = await client.row("OmniCC");
  assert.deepEqual([status, notice, fault], ["unknown", "No build for Retail", "Incompatible"]);

  const forever = newClient("forever");
  assert.ok((await forever.install("4836", "wow_interface")).folders.includes("OmniCC"));
  assert.equal((await forever.row("OmniCC")).fault, null);
});

test("an add-on for Retail is installed and loaded although it brings a library for an older version", async (t) => {
  const count = addons.length;
  t.after(() => (addons.length = count));
  const about = { author: "Wick", category: "Chat", downloads: 1, summary: "", lines: 3, oneFile: true };
  const old = complete({
    ...about,
    name: "WickLib",
    curseforge: 700970,
    versions: ["0.3"],
    folders: ["WickLib"],
  });
  old.madeFor = { 0.3: ["11.0.7"] };
  const [folders, bundles] = [["WickFoo", "WickLib"], { WickLib: old }];
  addons.push(
    complete({ ...about, name: "WickFoo", github: "wick/WickFoo", versions: ["1.0"], folders, bundles }),
  );
  const client = newClient();
  await client.install("wick/WickFoo", "git_hub");
  const { status, fault } = await client.row("WickFoo");
  assert.deepEqual([status, fault], ["up_to_date", null]);
});

test("an add-on at GitHub is called by its own version, and asked for by the whole tag", async () => {
  const client = newClient("classic");
  const { installedVersion, installedFileId } = await client.install("Questie/Questie", "git_hub");
  assert.deepEqual([installedVersion, installedFileId], ["v11.14.2", "bundle/v11.14.2+v1.1.5"]);
  const { status, latestVersion } = await client.row("Questie");
  assert.deepEqual([status, latestVersion], ["up_to_date", "v11.14.2"]);
  const identity = { provider: "git_hub", externalId: "Questie/Questie" };
  await client.call("toggle_pin_addon", { ...identity, pinned: true });
  await client.install("Questie/Questie", "git_hub");
});

test("after asking GitHub too fast the program waits for a minute, and after too many requests for the rest of the hour", async () => {
  const client = newClient();
  const wait = async () => {
    const { outside } = program;
    while ((await fetch(outside.address("github_api", "/repos/a/b/releases/latest"))).status !== 403);
    const refused = await client
      .install("oakenshade/rested-ledger", "git_hub")
      .catch(({ message }) => message);
    return /Please wait (.*) and try again/.exec(refused)?.[1];
  };
  clock.ahead += 3_600_000;
  assert.equal(await wait(), "a minute");
  clock.ahead += 60_000;
  assert.match(await wait(), /^(59|60) minutes$/);
});
