import assert from "node:assert/strict";
import {
  existsSync,
  lstatSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { basename, join } from "node:path";
import { after, before, test } from "node:test";

import { addons, complete, filesOf, findAddon, foldersIn } from "../services/addons.mjs";
import { zip } from "../services/zip.mjs";
import { clientAt, startProgram } from "./program.mjs";

let program;
before(async () => void (program = await startProgram()));
after(() => program.end());

/** An add-on with two versions. The program installs the older one first. */
let last = 700950;
function make(name, folders, before = folders, more = {}) {
  const versions = { versions: ["2.0", "1.0"], folders, foldersOf: { "1.0": before } };
  const about = { name, author: "Wick", summary: "", category: "Bags & Inventory", lines: 3 };
  addons.push(complete({ ...about, ...versions, curseforge: ++last, ...more }));
  return addons.at(-1);
}

function newGame(flavor = "retail", player = program) {
  const client = clientAt(join(player.home, `game-${++newGame.count}`), flavor);
  mkdirSync(client.addonsPath, { recursive: true });
  const call = (command, more) => player.call(command, { client, ...more });
  return {
    call,
    place: (path) => join(client.addonsPath, path),
    write(addon, version) {
      for (const [path, text] of Object.entries(filesOf(addon, version))) {
        mkdirSync(join(client.addonsPath, path, ".."), { recursive: true });
        writeFileSync(join(client.addonsPath, path), text);
      }
    },
    install: ({ curseforge }, version = "2.0") =>
      call("install_addon", {
        provider: "curse_forge",
        externalId: String(curseforge),
        fileId: `${curseforge}0${version === "2.0" ? 2 : 1}`,
      }),
    /**
     * After a .zip, the last version of the program stored all folders in it as those of one add-on. It could also have
     * `others`, which are further records of that add-on.
     */
    storeAsBefore(mainFolder, folders, ...others) {
      const file = join(program.home, ".config/tallowick/state.json");
      const state = JSON.parse(readFileSync(file, "utf8"));
      const place = Object.keys(state.clients).find(
        (name) => /game-\d+/.exec(name)[0] === basename(client.path),
      );
      const record = state.clients[place].find((one) => one.mainFolder === mainFolder);
      const records = [{ mainFolder: undefined, folders }, ...others];
      state.clients[place] = records.map((changes) => ({ ...record, ...changes }));
      writeFileSync(file, JSON.stringify(state));
    },
    async rows() {
      await call("scan_installed_addons", { checkRemote: false });
      const rows = await call("scan_installed_addons", { checkRemote: true });
      return Object.fromEntries(rows.map((row) => [row.folders[0], row]));
    },
  };
}
newGame.count = 0;

const versionOf = (path) => /Version: (.*)\r/.exec(readFileSync(path, "utf8"))[1];

test("a friend's .zip gives an add-on nothing of the others in it", async () => {
  const game = newGame();
  const angler = make("Wick Angler", ["WickAngler"]);
  const others = ["Bait", "Boat", "Hook", "Net"].map((name) =>
    make(`Wick ${name}`, [`Wick${name}`], undefined, { numbered: name !== "Hook" }),
  );
  await game.install(angler, "1.0");
  const zipPath = join(program.home, "friend.zip");
  writeFileSync(zipPath, zip(Object.assign({}, ...[angler, ...others].map((one) => filesOf(one, "1.0")))));
  await game.call("install_local_zip", { zipPath });
  const all = ["WickAngler", "WickBait", "WickBoat", "WickHook", "WickNet"];
  const { provider, externalId } = (await game.rows()).WickAngler;
  await game.call("rollback_addon", { provider, externalId });
  assert.deepEqual(Object.keys(await game.rows()).sort(), all);

  const other = newGame();
  await other.install(others[3], "1.0");
  await other.call("install_local_zip", { zipPath });
  const olderOnes = Object.values(await other.rows()).filter(({ hasRollback }) => hasRollback);
  assert.deepEqual(olderOnes.map(({ folders }) => folders).flat(), ["WickNet"]);

  game.storeAsBefore("WickAngler", all);
  assert.deepEqual(Object.keys(await game.rows()).sort(), all);
  await game.install(angler);
  assert.equal(Object.keys(await game.rows()).length, 5);
});

test("a newer version from a .zip brings its new parts into the add-on's row", async () => {
  const game = newGame();
  const boots = make("Wick Boots", ["WickBoots"], ["WickBoots"], {
    ...{ curseforge: undefined, github: "wick/boots", oneFile: true },
  });
  await game.call("install_addon", { provider: "git_hub", externalId: "wick/boots" });
  boots.foldersOf["3.0"] = ["WickBoots", "WickBoots_Laces"];
  boots.versions = ["3.0", "2.0"];
  const zipPath = join(program.home, "boots.zip");
  writeFileSync(zipPath, zip(filesOf(boots, "3.0")));
  await game.call("install_local_zip", { zipPath });
  const { provider, installedVersion, folders } = (await game.rows()).WickBoots;
  assert.deepEqual([provider, installedVersion, folders], ["git_hub", "3.0", boots.foldersOf["3.0"]]);
});

test("a folder that a .zip has brought with another add-on does not leave with the one that had it", async () => {
  const needle = make("Wick Needle", ["WickNeedle"], ["WickNeedle", "WickYarn"]);
  const loom = make("Wick Loom", ["WickLoom", "WickYarn"], undefined, { curseforge: undefined });
  const zipPath = join(program.home, "loom.zip");
  writeFileSync(zipPath, zip(filesOf(loom, "2.0")));
  const identity = { provider: "curse_forge", externalId: String(needle.curseforge) };
  const folders = ["WickNeedle", "WickYarn"];
  const deeds = {
    update: (game) => game.install(needle),
    removal: (game) => game.call("uninstall_addon", { ...identity, folders }),
    rollback: (game) => game.call("rollback_addon", identity),
    "undone removal": (game) => game.call("undo_uninstall", { ...identity, folders }),
  };
  for (const [deed, act] of Object.entries(deeds)) {
    const game = newGame();
    if (deed === "rollback") await game.install(needle);
    await game.install(needle, "1.0");
    if (deed === "undone removal") await deeds.removal(game);
    await game.call("install_local_zip", { zipPath });
    await game.rows();
    await act(game);
    if (deed === "undone removal") await deeds.removal(game);
    const toc = existsSync(game.place("WickYarn")) && versionOf(game.place("WickYarn/WickYarn.toc"));
    assert.equal(toc, "2.0", deed);
  }
});

test("an add-on that was put aside takes nothing of what the last version of the program had given to it", async () => {
  for (const [name, other, numbered] of [
    ["Lens", "Prism", true],
    ["Dial", "Gnomon", false],
  ]) {
    const game = newGame();
    const [own, foreign] = [name, other].map((name) =>
      make(`Wick ${name}`, [`Wick${name}`], undefined, { numbered }),
    );
    await game.install(own, "1.0");
    game.write(foreign, "1.0");
    renameSync(game.place(`Wick${name}`), join(program.home, name));
    game.storeAsBefore(`Wick${name}`, [`Wick${name}`, `Wick${other}`]);
    assert.notEqual((await game.rows())[`Wick${other}`].externalId, String(own.curseforge));
    await game.install(own);
    assert.deepEqual(Object.keys(await game.rows()).sort(), [`Wick${name}`, `Wick${other}`].sort());
  }
});

test("an update of a base keeps the layouts that the last version of the program took for its parts", async () => {
  const game = newGame();
  const frames = make("Wick Frames", ["WickFrames"]);
  const layout = make("Lily", ["WickFrames_Lily"], undefined, {
    ...{ curseforge: undefined, versions: ["7.0"], tocs: { WickFrames_Lily: ["Dependencies: WickFrames"] } },
  });
  await game.install(frames, "1.0");
  game.write(layout, "7.0");
  game.storeAsBefore("WickFrames", ["WickFrames", "WickFrames_Lily"]);
  await game.rows();
  await game.install(frames);
  assert.deepEqual(Object.keys(await game.rows()).sort(), ["WickFrames", "WickFrames_Lily"]);
});

test("a rollback after a friend's .zip only takes back what was replaced", async () => {
  const [candle, oil] = ["Candle", "Oil"].map((name) => make(`Wick ${name}`, [`Wick${name}`]));
  const flame = make("Wick Flame", ["WickFlame", "WickFlame_Blue"], undefined, { versioned: false });
  const zipPath = join(program.home, "lamps.zip");
  for (const isUpdatedSince of [false, true]) {
    const game = newGame();
    const installZip = async (...all) => {
      writeFileSync(zipPath, zip(Object.assign({}, ...all.map((one) => filesOf(one, "2.0")))));
      await game.call("install_local_zip", { zipPath });
      await game.call("scan_installed_addons", { checkRemote: false });
    };
    await game.install(candle, "1.0");
    await installZip(candle, oil, flame);
    if (isUpdatedSince) await installZip(flame);
    await game.call("rollback_addon", { provider: "curse_forge", externalId: String(candle.curseforge) });
    assert.equal(versionOf(game.place("WickCandle/WickCandle.toc")), "1.0");
    for (const name of ["WickOil", "WickFlame", "WickFlame_Blue"])
      assert.ok(existsSync(game.place(name)), name);
  }
});

test("a rollback of an add-on that came in a .zip removes it, and gives it no folder of another one", async () => {
  const game = newGame();
  const more = { curseforge: undefined, numbered: false };
  const tocs = { WickAnvil: ["Dependencies: WickBellows"], WickBellows: [] };
  game.write(make("Wick Bellows", ["WickBellows"], undefined, more), "1.0");
  const zipPath = join(program.home, "anvil.zip");
  const anvil = make("Wick Anvil", ["WickAnvil", "WickBellows"], undefined, { ...more, tocs });
  writeFileSync(zipPath, zip(filesOf(anvil, "2.0")));
  await game.call("install_local_zip", { zipPath });
  const { provider, externalId, isFirstVersion } = (await game.rows()).WickAnvil;
  assert.ok(isFirstVersion);
  assert.deepEqual(await game.call("rollback_addon", { provider, externalId }), []);
  assert.deepEqual(Object.keys(await game.rows()), ["WickBellows"]);
});

test("after a friend's .zip, the add-on that was there before can be rolled back, also if no catalogue has it", async () => {
  const game = newGame();
  const [tongs, coal] = ["Tongs", "Coal"].map((name) =>
    make(`Wick ${name}`, [`Wick${name}`], undefined, { curseforge: undefined, numbered: false }),
  );
  game.write(tongs, "1.0");
  const zipPath = join(program.home, "forge.zip");
  writeFileSync(zipPath, zip({ ...filesOf(coal, "2.0"), ...filesOf(tongs, "2.0") }));
  await game.call("install_local_zip", { zipPath });
  const { WickCoal, WickTongs } = await game.rows();
  assert.deepEqual([WickCoal.hasRollback, WickTongs.hasRollback], [false, true]);
  const { provider, externalId } = WickTongs;
  await game.call("rollback_addon", { provider, externalId });
  assert.equal(versionOf(game.place("WickTongs/WickTongs.toc")), "1.0");
  assert.ok(existsSync(game.place("WickCoal")));
});

test("what a .zip has brought again is rolled back with the add-on that has it, and comes with the next rollback", async () => {
  const game = newGame();
  const tocs = { WickInk: [] };
  const [quill, scroll] = ["Quill", "Scroll"].map((name) =>
    make(`Wick ${name}`, [`Wick${name}`, "WickInk"], undefined, { tocs }),
  );
  const zipPath = join(program.home, "desk.zip");
  const installZip = async (files) => {
    writeFileSync(zipPath, zip(files));
    await game.call("install_local_zip", { zipPath });
  };
  const rollBack = async (name) => {
    const rows = Object.values(await game.rows());
    const { provider, externalId } = rows.find((row) => row.name === name && row.hasRollback);
    await game.call("rollback_addon", { provider, externalId });
  };
  const inkAfter = async (deed) => (await deed, versionOf(game.place("WickInk/WickInk.toc")));

  await game.install(quill, "1.0");
  await installZip(filesOf(scroll, "1.0"));
  await game.install(quill);
  assert.equal(await inkAfter(rollBack("Wick Quill")), "1.0");
  assert.equal(await inkAfter(rollBack("Wick Quill")), "2.0");

  const olderPart = Object.entries(filesOf(scroll, "1.0")).filter(([path]) => path.startsWith("WickInk/"));
  await installZip(Object.fromEntries(olderPart));
  assert.equal(await inkAfter(rollBack("Wick Quill")), "2.0");
});

test("a rollback after a friend's .zip does not bring back another add-on that the player has removed since", async () => {
  const game = newGame();
  const arrow = make("Wick Arrow", ["WickArrow"]);
  const base = make("Wick Base", ["WickBase"], undefined, { github: "wick/WickBase" });
  const layout = make("Wick Layout", ["WickLayout", "WickBase"], undefined, {
    bundles: { WickBase: base },
    tocs: { WickLayout: ["Dependencies: WickBase"] },
  });
  await game.install(arrow, "1.0");
  await game.call("install_addon", { provider: "git_hub", externalId: base.github });
  const zipPath = join(program.home, "arrow.zip");
  writeFileSync(zipPath, zip({ ...filesOf(arrow, "2.0"), ...filesOf(base, "1.0") }));
  await game.call("install_local_zip", { zipPath });
  await game.install(layout);
  await game.call("uninstall_addon", { provider: "git_hub", externalId: base.github, folders: base.folders });
  await game.rows();
  await game
    .call("rollback_addon", { provider: "curse_forge", externalId: String(arrow.curseforge) })
    .catch(({ message }) => assert.match(message, /^Rolled back all but Wick Layout/));
  assert.equal(versionOf(game.place("WickArrow/WickArrow.toc")), "1.0");
  assert.ok(Object.values(await game.rows()).every(({ provider }) => provider !== "git_hub"));
});

test("a rollback leaves an add-on removed that was in the same .zip", async () => {
  const game = newGame();
  const [kite, reel] = ["Kite", "Reel"].map((name) => make(`Wick ${name}`, [`Wick${name}`]));
  await game.install(kite, "1.0");
  await game.install(reel, "1.0");
  const zipPath = join(program.home, "toys.zip");
  writeFileSync(zipPath, zip({ ...filesOf(kite, "2.0"), ...filesOf(reel, "2.0") }));
  await game.call("install_local_zip", { zipPath });
  const { provider, externalId, folders } = (await game.rows()).WickReel;
  await game.call("uninstall_addon", { provider, externalId, folders });
  await game.call("rollback_addon", { provider: "curse_forge", externalId: String(kite.curseforge) });
  assert.equal(versionOf(game.place("WickKite/WickKite.toc")), "1.0");
  assert.ok(!existsSync(game.place("WickReel")));
});

test("a layout's own .zip replaces the base that comes with it, and deletes none of the base's other folders", async () => {
  const game = newGame();
  const base = make("Wick Frames", ["WickFrames", "WickFrames_Raid"]);
  const layout = make("Wick Layout", ["WickFrames_Lily", "WickFrames"], undefined, {
    bundles: { WickFrames: base },
    tocs: { WickFrames_Lily: ["Dependencies: WickFrames"] },
  });
  await game.install(base);
  const zipPath = join(program.home, "layout.zip");
  writeFileSync(zipPath, zip(filesOf(layout, "1.0")));
  await game.call("install_local_zip", { zipPath });
  assert.ok(existsSync(game.place("WickFrames_Raid")));
});

test("a rollback removes a library that came with the add-on's own .zip", async () => {
  const game = newGame();
  const more = { tocs: { WickWax: [] }, curseforge: undefined, numbered: false };
  const seal = make("Wick Seal", ["WickSeal", "WickWax"], ["WickSeal"], more);
  game.write(seal, "1.0");
  const zipPath = join(program.home, "seal.zip");
  writeFileSync(zipPath, zip(filesOf(seal, "2.0")));
  await game.call("install_local_zip", { zipPath });
  const { provider, externalId } = (await game.rows()).WickSeal;
  await game.call("rollback_addon", { provider, externalId });
  assert.deepEqual(Object.keys(await game.rows()), ["WickSeal"]);
});

test("an add-on's own .zip replaces its older version, also if it brings a plugin of another project", async () => {
  const game = newGame();
  const tocs = { WickVoice: ["Dependencies: WickHorn", "X-Curse-Project-ID: 700001"] };
  const before = ["WickHorn", "WickHorn_Old", "WickVoice"];
  const horn = make("Wick Horn", ["WickHorn", "WickHorn_New", "WickVoice"], before, { tocs });
  await game.install(horn, "1.0");
  const zipPath = join(program.home, "horn.zip");
  writeFileSync(zipPath, zip(filesOf(horn, "2.0")));
  await game.call("install_local_zip", { zipPath });
  const { folders, hasRollback } = (await game.rows()).WickHorn;
  assert.deepEqual([folders.sort(), hasRollback], [horn.folders, true]);
  assert.ok(!existsSync(game.place("WickHorn_Old")));
});

test("a library stays as long as its add-on names it, also if the new version no longer brings it", async () => {
  const game = newGame();
  const needs = { tocs: { WickHelm: ["Dependencies: WickLibrary"] } };
  const helm = make("Wick Helm", ["WickHelm"], ["WickHelm", "WickLibrary"], needs);
  await game.install(helm, "1.0");
  await game.install(helm);
  assert.ok(lstatSync(game.place("WickLibrary")));
});

test("what stays of a removed add-on because another one needs it is not offered as that add-on", async () => {
  const game = newGame();
  const needs = (name) => ({ tocs: { [name]: ["Dependencies: WickClock"], WickClock: [] } });
  const boss = make("Wick Boss", ["WickBoss", "WickClock"], undefined, needs("WickBoss"));
  await game.install(boss, "1.0");
  await game.install(make("Wick Skin", ["WickSkin"], undefined, needs("WickSkin")));
  await game.call("uninstall_addon", (await game.rows()).WickBoss);
  assert.equal((await game.rows()).WickClock.provider, "local");
  await game.install(boss);
  const rows = await game.rows();
  assert.deepEqual(Object.keys(rows).sort(), ["WickBoss", "WickSkin"]);

  const { provider, externalId, isFirstVersion } = rows.WickBoss;
  assert.ok(isFirstVersion, "only the part is there from before");
  assert.deepEqual(await game.call("rollback_addon", { provider, externalId }), []);
  assert.equal((await game.rows()).WickClock.pinned, false);
});

test("a new part that the player unpacks joins the add-on's row, also if a layout brought the same add-on first", async () => {
  const game = newGame();
  const wheel = make("Wick Wheel", ["WickWheel", "WickWheel_Hub"], ["WickWheel"], {
    ...{ github: "wick/wheel", oneFile: true, versions: ["1.0"] },
  });
  const needs = { tocs: { WickWheel_Oak: ["Dependencies: WickWheel"] }, bundles: { WickWheel: wheel } };
  await game.install(make("Wick Oak", ["WickWheel_Oak", "WickWheel"], undefined, needs));
  await game.call("install_addon", { provider: "git_hub", externalId: "wick/wheel" });
  wheel.versions = ["3.0", "1.0"];
  game.write(wheel, "3.0");
  const rows = await game.rows();
  assert.deepEqual(Object.keys(rows).sort(), ["WickWheel", "WickWheel_Oak"]);
  assert.deepEqual(rows.WickWheel.folders, wheel.folders);
});

test("what an add-on leaves behind when the player puts it aside can be removed, and it comes back as it went", async () => {
  const game = newGame();
  const scarf = make("Wick Scarf", ["WickScarf", "WickWool"], undefined, { tocs: { WickWool: [] } });
  await game.install(scarf, "1.0");
  const { provider, externalId } = (await game.rows()).WickScarf;
  await game.call("toggle_pin_addon", { provider, externalId, pinned: true });
  renameSync(game.place("WickScarf"), game.place("../Scarf"));
  const left = (await game.rows()).WickWool;
  await game.call("uninstall_addon", left);
  assert.deepEqual(await game.rows(), {});
  renameSync(game.place("../Scarf"), game.place("WickScarf"));
  const back = (await game.rows()).WickScarf;
  assert.deepEqual([back.externalId, back.status, back.folders], [externalId, "pinned", ["WickScarf"]]);
});

test("a rollback never uses the copy of another add-on", async () => {
  const game = newGame();
  const library = make("LibWick", ["LibWick"], ["LibWick"], { curseforge: undefined });
  const bags = make("Wick Bags", ["WickBags", "LibWick"]);
  game.write(library, "1.0");
  await game.call("uninstall_addon", { provider: "local", externalId: null, folders: ["LibWick"] });
  await game.install(bags);
  assert.equal((await game.rows()).WickBags.hasRollback, false);

  const other = newGame();
  other.write(library, "1.0");
  await other.install(bags);
  const { provider, externalId, isFirstVersion } = (await other.rows()).WickBags;
  assert.ok(isFirstVersion, "the snapshot only has the library");
  assert.deepEqual(await other.call("rollback_addon", { provider, externalId }), []);
});

test("the player's module with an add-on's number from WoWInterface stays when that add-on is removed", async () => {
  const game = newGame();
  const bell = make("Wick Bell", ["WickBell"], undefined, { curseforge: undefined, wowinterface: ++last });
  game.write(bell, "1.0");
  mkdirSync(game.place("WickBell_Mine"));
  writeFileSync(game.place("WickBell_Mine/WickBell_Mine.toc"), `## X-WoWI-ID: ${bell.wowinterface}\n`);
  await game.call("uninstall_addon", (await game.rows()).WickBell);
  assert.deepEqual(Object.keys(await game.rows()), ["WickBell_Mine"]);
});

test("an add-on that a .zip has completed can be rolled back, also if the player prefers another catalogue", async (t) => {
  const config = await program.call("get_config");
  t.after(() => program.call("save_config", { config }));
  await program.call("save_config", { config: { ...config, preferredProvider: "wow_interface" } });
  const game = newGame();
  const rig = make("Wick Rig", ["WickRig", "WickRig_Core"], undefined, { wowinterface: ++last });
  game.write(rig, "1.0");
  renameSync(game.place("WickRig"), game.place("../Rig"));
  await game.rows();
  const zipPath = join(program.home, "rig.zip");
  writeFileSync(zipPath, zip(filesOf(rig, "2.0")));
  await game.call("install_local_zip", { zipPath });
  const rows = Object.values(await game.rows());
  assert.deepEqual(
    rows.map(({ folders, hasRollback }) => [folders.length, hasRollback]),
    [[2, true]],
  );
});

test("a .zip of a plugin leaves the player's module there, also if the add-on that both extend is missing", async () => {
  const game = newGame();
  const tocs = { WickKeep_Tower: ["Dependencies: WickKeep"] };
  const more = { curseforge: undefined, numbered: false, tocs };
  const tower = make("Wick Tower", ["WickKeep_Tower"], undefined, more);
  game.write(tower, "1.0");
  mkdirSync(game.place("WickKeep_Mine"));
  writeFileSync(game.place("WickKeep_Mine/WickKeep_Mine.toc"), "## Dependencies: WickKeep\n");
  const zipPath = join(program.home, "tower.zip");
  writeFileSync(zipPath, zip(filesOf(tower, "2.0")));
  await game.call("install_local_zip", { zipPath });
  assert.ok(existsSync(game.place("WickKeep_Mine")));
});

test("a base that only came with a layout before has no previous version of its own", async () => {
  const game = newGame();
  const sail = make("Wick Sail", ["WickSail"]);
  const needs = { tocs: { WickSail_Red: ["Dependencies: WickSail"] }, bundles: { WickSail: sail } };
  await game.install(make("Wick Red", ["WickSail_Red", "WickSail"], undefined, needs));
  await game.install(sail);
  const { provider, externalId, isFirstVersion } = (await game.rows()).WickSail;
  assert.ok(isFirstVersion);
  assert.deepEqual(await game.call("rollback_addon", { provider, externalId }), []);
  assert.deepEqual(Object.keys(await game.rows()), ["WickSail_Red"]);
});

test("a folder that the player works on with Git is not replaced", async () => {
  const game = newGame();
  const cloak = make("Wick Cloak", ["WickCloak", "WickThread"]);
  await game.install(cloak);
  await game.install(cloak, "1.0");
  mkdirSync(game.place("WickThread/.git"));
  const { provider, externalId, status, notice } = (await game.rows()).WickCloak;
  assert.deepEqual([status, notice], ["unknown", "You work on it with Git"]);
  await assert.rejects(game.install(cloak), /You work on 'WickThread' with Git/);
  await assert.rejects(
    game.call("rollback_addon", { provider, externalId }),
    /You work on 'WickThread' with Git/,
  );
  assert.equal(versionOf(game.place("WickCloak/WickCloak.toc")), "1.0");
});

test("an add-on that was linked into the game is linked again when its removal or update is undone", async () => {
  const game = newGame();
  const ring = make("Wick Ring", ["WickRing"]);
  game.write(ring, "1.0");
  renameSync(game.place("WickRing"), game.place("../Ring"));
  symlinkSync("../Ring", game.place("WickRing"));
  const { provider, externalId, folders } = (await game.rows()).WickRing;
  const isLinked = () => lstatSync(game.place("WickRing")).isSymbolicLink();
  await game.call("uninstall_addon", { provider, externalId, folders });
  await game.call("undo_uninstall", { provider, externalId, folders });
  assert.ok(isLinked());
  await game.install(ring);
  assert.equal(versionOf(game.place("../Ring/WickRing.toc")), "1.0");
  await game.call("rollback_addon", { provider, externalId });
  assert.ok(isLinked());
  await game.call("rollback_addon", { provider, externalId });
  assert.deepEqual([isLinked(), versionOf(game.place("WickRing/WickRing.toc"))], [false, "2.0"]);
});

test("boss mods for dungeons that came in a .zip with the boss mod stay when that is rolled back", async (t) => {
  const player = await startProgram({ outside: program.outside, curseforgeKey: null });
  t.after(player.end);
  for (const [mod, dungeons] of [
    ["BigWigs Bossmods", "LittleWigs"],
    ["Deadly Boss Mods (DBM)", "DBM Dungeons"],
  ]) {
    const game = newGame("retail", player);
    const [main, others] = [mod, dungeons].map((name) => findAddon("name", name));
    const { versions } = main;
    t.after(() => (main.versions = versions));
    main.versions = versions.slice(1);
    await game.call("install_addon", { provider: "git_hub", externalId: main.github });
    const zipPath = join(player.home, "friend.zip");
    writeFileSync(zipPath, zip({ ...filesOf(main, versions[0]), ...filesOf(others, others.versions[0]) }));
    await game.call("install_local_zip", { zipPath });
    await game.rows();
    await game.call("rollback_addon", { provider: "git_hub", externalId: main.github });
    assert.ok(versionOf(game.place(`${main.folders[0]}/${main.folders[0]}.toc`)).includes(versions[1]));
    assert.deepEqual(
      others.folders.filter((folder) => !existsSync(game.place(folder))),
      [],
    );
  }
});

test("an add-on whose main folder was another one before has one row after a change of catalogue", async () => {
  for (const name of ["DBM Dungeons", "DBM Classic Raids"]) {
    const game = newGame("classic_era");
    const { curseforge, github, versions } = findAddon("name", name);
    const [older, newer] = [versions.at(-1), versions[0]];
    const catalogues = [
      { provider: "curse_forge", externalId: String(curseforge), fileId: `${curseforge}01` },
      { provider: "git_hub", externalId: github },
    ];
    for (const identity of catalogues) await game.call("install_addon", identity);
    const rows = Object.values(await game.rows());
    assert.deepEqual(
      rows.map(({ provider, status, folders }) => [provider, status, [...folders].sort()]),
      [["git_hub", "up_to_date", [...foldersIn(findAddon("name", name), newer)].sort()]],
    );
    assert.equal(rows[0].isFirstVersion, false);
    await game.call("rollback_addon", catalogues[1]);
    const back = Object.values(await game.rows());
    assert.deepEqual(
      back.map(({ provider, status, folders }) => [provider, status, [...folders].sort()]),
      [["curse_forge", "pinned", [...foldersIn(findAddon("name", name), older)].sort()]],
    );
  }
});

test("an add-on that the last version of the program had from two catalogues, and renewed by a .zip, has one row", async () => {
  const game = newGame();
  const folders = ["WickLantern_Lead", "WickLantern"];
  await game.install(make("Wick Lantern", folders, ["WickLantern"]));
  const later = { provider: "git_hub", externalId: "wick/lantern", project: undefined };
  game.storeAsBefore("WickLantern_Lead", ["WickLantern"], later);
  const rows = Object.values(await game.rows());
  assert.deepEqual(
    rows.map(({ provider, folders }) => [provider, folders]),
    [["git_hub", folders]],
  );
});

test("a .zip with a new main folder belongs to the installed add-on, which keeps its catalogue and its pin", async (t) => {
  const player = await startProgram({ outside: program.outside });
  t.after(player.end);
  const game = newGame("classic_era", player);
  const addon = findAddon("name", "DBM Classic Raids");
  const { github, versions } = addon;
  t.after(() => (addon.versions = versions));
  addon.versions = versions.slice(-1);
  const identity = { provider: "git_hub", externalId: github };
  await game.call("install_addon", identity);
  await game.call("toggle_pin_addon", { ...identity, pinned: true });
  addon.versions = versions;
  const zipPath = join(player.home, "friend.zip");
  writeFileSync(zipPath, zip(filesOf(addon, versions[0])));
  await game.call("install_local_zip", { zipPath });
  const rows = Object.values(await game.rows());
  assert.deepEqual(
    rows.map(({ provider, status, folders, hasRollback }) => [provider, status, folders.length, hasRollback]),
    [["git_hub", "pinned", 3, true]],
  );
});

test("an update does not replace another add-on by the copy in its own archive, if that is older or the other one is pinned", async () => {
  const game = newGame();
  const folders = ["WickVoice", "WickVoice_More"];
  const voice = make("Wick Voice", folders, undefined, {
    tocs: { WickVoice: ["Dependencies: WickMod"] },
  });
  const bundles = Object.fromEntries(folders.map((folder) => [folder, voice]));
  const mod = make("Wick Mod", ["WickMod", ...folders], undefined, { bundles });
  const versions = () =>
    ["WickMod", ...folders].map((folder) => versionOf(game.place(`${folder}/${folder}.toc`)));
  await game.install(mod, "1.0");
  await game.install(voice);
  await game.install(mod);
  assert.deepEqual(versions(), ["2.0", "2.0", "2.0"]);
  const rows = Object.values(await game.rows());
  assert.deepEqual(
    rows.map(({ status }) => status),
    ["up_to_date", "up_to_date"],
  );
  const identityOf = ({ curseforge }) => ({ provider: "curse_forge", externalId: String(curseforge) });
  await game.call("rollback_addon", identityOf(mod));
  assert.deepEqual(versions(), ["1.0", "2.0", "2.0"]);

  await game.install(voice, "1.0");
  await game.call("toggle_pin_addon", { ...identityOf(voice), pinned: true });
  for (const folder of folders) bundles[folder] = { ...voice, versions: ["2.0"] };
  await game.install(mod);
  assert.deepEqual(versions(), ["2.0", "1.0", "1.0"]);
});

test("what is left of an add-on without its main folder is not offered as that add-on, unless it needs that folder", async () => {
  const game = newGame();
  for (const [name, main] of [
    ["Kui Nameplates", "Kui_Nameplates"],
    ["Details! Damage Meter", "Details"],
  ]) {
    const addon = findAddon("name", name);
    game.write(addon, addon.versions[1]);
    rmSync(game.place(main), { recursive: true });
  }
  rmSync(game.place("Kui_Nameplates_Core"), { recursive: true });
  for (let scan = 0; scan < 2; ++scan) {
    const rows = Object.values(await game.rows());
    assert.deepEqual(
      rows.map(({ provider, status, folders, fault }) => [folders, provider, status, fault]),
      [
        [["Details_EncounterDetails"], "curse_forge", "update_available", "Needs Details"],
        [["Kui_Media"], "local", "unknown", null],
      ],
    );
  }
});
