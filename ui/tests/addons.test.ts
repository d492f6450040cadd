import { expect, test, vi } from "vitest";
import type { AddonSearchResult, InstalledAddon } from "../src/bridge/records";
import { inOrder, merged } from "../src/state/addons/rows";
import { addon, FakeCore, outdated } from "./fake-core";
import { freshStores, later, settled } from "./interface";

const names = (rows: InstalledAddon[]) => rows.map(({ name }) => name);

async function withAddons(...rows: InstalledAddon[]) {
  const core = new FakeCore();
  core.addons[core.clients[0]!.id] = rows;
  const stores = await freshStores(core);
  await stores.installed.refresh(stores.clients.selected.value!, true);
  core.calls.length = 0;
  return { ...stores, retail: core.clients[0]!, classic: core.clients[1]! };
}

test("an answer that comes late stays with the client it was asked for", async () => {
  const { core, clients, installed, retail, classic } = await withAddons(addon("Bagnon"));
  const slow = later<InstalledAddon[]>();
  core.answers.scan_installed_addons = ({ client }) =>
    client.id === retail.id ? slow.promise : [addon("Questie")];
  const first = installed.refresh(retail, false);
  clients.select(classic.id);
  await installed.refresh(classic, false);
  slow.answer([addon("ElvUI")]);
  await first;
  expect(names(installed.rows.value)).toEqual(["Questie"]);
  clients.select(retail.id);
  expect(names(installed.rows.value)).toEqual(["ElvUI"]);
});

test("a scan from before a removal does not bring the add-on back", async () => {
  const { core, installed, installing, retail } = await withAddons(addon("Bagnon"), addon("ElvUI"));
  const slow = later<InstalledAddon[]>();
  const scan = core.answers.scan_installed_addons!;
  core.answers.scan_installed_addons = () => slow.promise;
  const old = installed.refresh(retail, true);
  core.answers.scan_installed_addons = scan;
  await installing.uninstall(installed.rows.value[0]!);
  expect(core.called("scan_installed_addons").at(-1)?.checkRemote).toBe(true);
  slow.answer([addon("Bagnon"), addon("ElvUI")]);
  await old;
  expect(names(installed.rows.value)).toEqual(["ElvUI"]);
});

test("a removal can be undone from the toast that tells of it", async () => {
  const { core, installed, installing, toast } = await withAddons(addon("Bagnon"), addon("ElvUI"));
  await installing.uninstall(installed.rows.value[0]!);
  expect(toast.offers.value[0]).toMatchObject({ text: "Removed Bagnon", label: "Undo" });
  toast.accept(toast.offers.value[0]!);
  await vi.waitFor(() => expect(names(installed.rows.value)).toEqual(["Bagnon", "ElvUI"]));
  expect(core.called("uninstall_addon")).toMatchObject(core.called("undo_uninstall"));

  core.answers.undo_uninstall = () => ["ElvUI"];
  await installing.uninstall(installed.rows.value[0]!);
  await toast.accept(toast.offers.value[0]!);
  expect(toast.info.value).toBe("Bagnon is back. What it shares with ElvUI stays as it is now");

  const doctor = await import("../src/state/addons/doctor");
  const question = await import("../src/state/question");
  doctor.remove({ folderName: "Sounds", kind: "missing_toc", reason: "" });
  question.question.value!.run();
  await vi.waitFor(() => expect(toast.offers.value[0]?.text).toBe("Removed Sounds"));
  toast.accept(toast.offers.value[0]!);
  await vi.waitFor(() => expect(toast.info.value).toBe("Sounds is back"));
});

test("without room for a copy there is no Undo, and the player's own add-ons only go after a question", async () => {
  const own = addon("My Notes", { provider: "local", externalId: null });
  const { core, installed, installing, toast } = await withAddons(addon("Bagnon"), own);
  const { agree, question } = await import("../src/state/question");
  const remove = core.answers.uninstall_addon!;
  const problem = Object.assign(new Error("There is no room to keep a copy of it."), { kind: "no_copy" });
  core.answers.uninstall_addon = (args) => {
    if (!args.withoutCopy) return Promise.reject(problem);
    remove(args);
    return false;
  };
  await installing.uninstall(installed.rows.value[0]!);
  expect([toast.info.value, toast.offers.value]).toEqual(["Removed Bagnon", []]);
  await installing.uninstall(own);
  expect(names(installed.rows.value)).toEqual(["My Notes"]);
  expect(question.value!.text).toContain("Nothing will bring it back");
  agree();
  await vi.waitFor(() => expect(installed.rows.value).toEqual([]));
  expect([toast.error.value, toast.offers.value]).toEqual(["", []]);
});

test("a scan that asks or reaches no catalogue forgets nothing of an unchanged add-on", async () => {
  const { core, installed, retail } = await withAddons(outdated("A"));
  core.addons[retail.id] = [addon("A", { status: "unknown" })];
  await installed.refresh(retail, true);
  expect(installed.pending.value).toHaveLength(1);

  const known = [
    outdated("A", { thumbnailUrl: "a.png" }),
    outdated("B", { thumbnailUrl: "b.png" }),
    addon("C"),
  ];
  const found = [
    addon("A", { status: "unknown", id: "cf:a" }),
    addon("B", { status: "unknown", installedVersion: "2.0.0" }),
    addon("C", { status: "pinned", pinned: true }),
  ];
  const local = (name: string) => addon("Notes", { provider: "local", name });
  expect(merged([local("Notes v2")], [local("Notes")])).toEqual([local("Notes v2")]);
  const kept = merged(found, known);
  expect(kept.map(({ status, thumbnailUrl }) => [status, thumbnailUrl])).toEqual([
    ["update_available", "a.png"],
    ["unknown", "b.png"],
    ["pinned", null],
  ]);
});

/** An add-on as the core returns it before a catalogue was asked. */
const onDiskAlone = (row: InstalledAddon): InstalledAddon => ({
  ...row,
  status: row.pinned ? "pinned" : "unknown",
  latestVersion: null,
  latestFileId: null,
  thumbnailUrl: null,
});

test("rows keep their places, logos and status over an update, a removal and the timed check", async () => {
  const rows = ["D", "C", "B", "A"].map((name) => outdated(name, { thumbnailUrl: `${name}.png` }));
  const { core, background, installed, installing, retail } = await withAddons(...rows);
  const scan = core.answers.scan_installed_addons!;
  core.answers.scan_installed_addons = (args) => {
    const found = inOrder(scan(args) as InstalledAddon[]);
    return args.checkRemote ? found : inOrder(found.map(onDiskAlone));
  };
  await installed.open(retail);
  expect(names(installed.rows.value)).toEqual(["A", "B", "C", "D"]);

  const shown: string[] = [];
  const stop = installed.rows.subscribe((list) => {
    const text = list.map(({ name, thumbnailUrl, status }) => `${name} ${thumbnailUrl} ${status}`).join(", ");
    if (text !== shown.at(-1)) shown.push(text);
  });
  await installing.install(installing.updatesOf(installed.rows.value)[0]!);
  await installing.uninstall(installed.rows.value[1]!);
  document.hasFocus = () => true;
  await background.updateInBackground(async () => true, String);
  stop();
  const [a, b, c, d] = ["A", "B", "C", "D"].map((name) => `${name} ${name}.png update_available`);
  const updated = "A A.png up_to_date";
  expect(shown).toEqual(
    [
      [a, b, c, d],
      [updated, b, c, d],
      [updated, c, d],
    ].map((list) => list.join(", ")),
  );

  installed.putInOrder(retail);
  expect(names(installed.rows.value)).toEqual(["C", "D", "A"]);
});

test("a start shows what the catalogues said last, and sorts what they say now when the pointer has left", async () => {
  const rows = [addon("A"), addon("B"), outdated("C", { thumbnailUrl: "c.png" })];
  const { core, retail } = await withAddons(...rows);
  const kept = Object.entries(localStorage);
  const answered = later<InstalledAddon[]>();
  core.answers.scan_installed_addons = ({ checkRemote }) =>
    checkRemote ? answered.promise : rows.map(onDiskAlone);
  const { installed } = await freshStores(core);
  kept.forEach(([key, text]) => localStorage.setItem(key, text));

  const opened = installed.visit(retail);
  await settled();
  const shown = () => installed.rows.value.map(({ name, status }) => `${name} ${status}`);
  expect(shown()).toEqual(["C update_available", "A up_to_date", "B up_to_date"]);
  expect(installed.rows.value[0]?.thumbnailUrl).toBe("c.png");

  installed.hold(true);
  answered.answer([addon("A"), outdated("B"), outdated("C")]);
  await opened;
  expect(shown()).toEqual(["C update_available", "A up_to_date", "B update_available"]);
  installed.hold(false);
  expect(names(installed.rows.value)).toEqual(["B", "C", "A"]);
});

test("a start without a connection says so, until the add-ons are checked", async () => {
  const { core, background, installed, toast, retail } = await withAddons(outdated("A"), outdated("B"));
  const scan = core.answers.scan_installed_addons!;
  core.answers.check_curseforge_key = () => "unknown";
  core.answers.logs_fetch_json = () => Promise.reject({ kind: "offline" });
  let reached: string[] = [];
  core.answers.scan_installed_addons = (args) =>
    (scan(args) as InstalledAddon[]).map((row) => {
      if (args.checkRemote && reached.includes(row.name)) return row;
      // An add-on that the first scan recognises has a record in the second one.
      return onDiskAlone(args.checkRemote ? row : { ...row, id: `cf:${row.externalId}`, summary: "Notes" });
    });
  await installed.visit(retail);
  expect(toast.error.value).toBe("No catalogue can be reached. Check your internet connection.");
  reached = ["A", "B"];
  await background.updateInBackground(async () => true, String);
  expect(toast.error.value).toBe("");

  // If an add-on is no longer in its catalogue, that is not reported at every start.
  reached = ["A"];
  await installed.visit(retail);
  expect(toast.error.value).toBe("");
  await installed.checkForUpdates();
  expect(toast.error.value).toMatch("Could not check B");
});

test("a check that finds nothing new says so", async () => {
  const upToDate = { status: "up_to_date", latestVersion: "1" } as const;
  const { core, installed, toast, retail } = await withAddons(addon("A", upToDate));
  for (const [rows, told] of [
    [[addon("A", upToDate)], /^Everything is up to date\. Checked at \d/],
    [
      [addon("A", upToDate), outdated("B", { pinned: true })],
      /^Everything but your pinned addons is up to date/,
    ],
    [[outdated("A")], /^$/],
  ] as const) {
    toast.dismiss();
    core.addons[retail.id] = [...rows];
    await installed.checkForUpdates();
    expect(toast.info.value).toMatch(told);
  }
});

test("a check that the player asked for tells what no catalogue answered for", async () => {
  const { core, installed, toast, retail } = await withAddons(outdated("A"), outdated("B"));
  const answers = (checked: string[]) => {
    core.answers.scan_installed_addons = ({ checkRemote }) =>
      core.addons[retail.id]!.map((row) =>
        checkRemote && checked.includes(row.name) ? row : onDiskAlone(row),
      );
  };
  answers(["A"]);
  await installed.checkForUpdates();
  expect(toast.error.value).toBe("Could not check B for updates. Please try again later.");
  answers([]);
  await installed.checkForUpdates();
  expect(toast.error.value).toBe("Could not check A, B for updates. Please try again later.");
  expect(installed.pending.value).toHaveLength(2);
  answers(["A", "B"]);
  await installed.checkForUpdates();
  expect(toast.error.value).toBe("");
});

test("the player's connection is only blamed if the server cannot be reached either", async () => {
  const rows = [outdated("A"), outdated("ElvUI", { provider: "tuk_ui" })];
  const { core, installed, toast, retail } = await withAddons(...rows);
  core.answers.scan_installed_addons = () => rows.map(onDiskAlone);
  core.answers.logs_fetch_json = () => ({});
  for (const [key, names] of [
    ["unknown", "A, ElvUI"],
    ["missing", "ElvUI"],
  ]) {
    core.answers.check_curseforge_key = () => key;
    await installed.visit(retail);
    expect(toast.error.value).toBe(`Could not check ${names} for updates. Please try again later.`);
  }
  core.answers.logs_fetch_json = () => Promise.reject({ kind: "offline" });
  await installed.visit(retail);
  expect(toast.error.value).toBe("No catalogue can be reached. Check your internet connection.");
});

test("the filter takes any chosen chip and the text together", async () => {
  const { installed } = await freshStores();
  const rows = [
    outdated("Bagnon"),
    outdated("ElvUI", { pinned: true }),
    addon("Mine", { provider: "local", author: "Bag" }),
  ];
  const cases = [
    ["", [], ["Bagnon", "ElvUI", "Mine"]],
    [" bag ", [], ["Bagnon", "Mine"]],
    ["", ["updates"], ["Bagnon"]],
    ["", ["pinned", "local"], ["ElvUI", "Mine"]],
    ["elv", ["local"], []],
  ] as const;
  for (const [text, chips, expected] of cases) {
    expect(names(rows.filter((row) => installed.passesFilter(row, text, new Set(chips))))).toEqual(expected);
  }
});

test("Update All stays with its client, leaves pinned add-ons alone and counts successes only", async () => {
  const rows = [
    outdated("A"),
    outdated("B"),
    outdated("Pinned", { pinned: true }),
    outdated("Unknown", { externalId: null }),
  ];
  const { core, clients, installing, toast, retail, classic } = await withAddons(...rows);
  const install = core.answers.install_addon!;
  core.answers.install_addon = (args) =>
    args.externalId === "b" ? Promise.reject("No such file.") : install(args);
  const run = installing.updateAll();
  clients.select(classic.id);
  await run;
  expect(
    core.called("install_addon").map(({ client, externalId, fileId }) => [client.id, externalId, fileId]),
  ).toEqual([
    [retail.id, "a", "200"],
    [retail.id, "b", "200"],
  ]);
  expect(toast.error.value).toBe("Updated 1 addon. B failed: No such file.");
});

test("a download shows in the client it runs in, not at the same add-on of another", async () => {
  const { core, clients, installing, classic } = await withAddons(outdated("A"));
  const slow = later<InstalledAddon>();
  core.answers.install_addon = () => slow.promise;
  const run = installing.updateAll();
  await settled();
  installing.showProgress({ key: "curse_forge:a", stage: "downloading", percent: 40 });
  const shown = () => [
    installing.busy("curse_forge:a").value,
    installing.progress("curse_forge:a").value?.percent,
  ];
  expect(shown()).toEqual([true, 40]);
  clients.select(classic.id);
  expect(shown()).toEqual([false, undefined]);
  slow.answer(addon("A"));
  await run;
});

test("Update All leaves alone what is being updated already", async () => {
  const { core, installing, installed } = await withAddons(outdated("A"), outdated("B"));
  const slow = later<InstalledAddon>();
  const install = core.answers.install_addon!;
  core.answers.install_addon = (args) => (args.externalId === "a" ? slow.promise : install(args));
  const first = installing.install(installing.updatesOf(installed.rows.value)[0]!);
  const all = installing.updateAll();
  slow.answer(addon("A"));
  await Promise.all([first, all]);
  expect(core.called("install_addon").map(({ externalId }) => externalId)).toEqual(["a", "b"]);
});

test("Update All during a check waits for what it finds, and leaves alone what was pinned just before", async () => {
  const { core, installing, installed, retail } = await withAddons(outdated("A"), addon("B"), outdated("C"));
  const answered = later<void>();
  const scan = core.answers.scan_installed_addons!;
  core.answers.scan_installed_addons = (args) => answered.promise.then(() => scan(args));
  core.addons[retail.id] = [outdated("A"), outdated("B"), outdated("C", { pinned: true, status: "pinned" })];
  const pin = installing.togglePin(installed.rows.value[2]!);
  await settled();
  const all = installing.updateAll();
  await settled();
  expect(core.called("install_addon")).toEqual([]);
  answered.answer();
  await Promise.all([pin, all]);
  expect(core.called("install_addon").map(({ externalId }) => externalId)).toEqual(["a", "b"]);
});

test("a settings snapshot comes before the updates if the user wants one, and cannot stop them", async () => {
  const { core, config, installing, toast } = await withAddons(outdated("A"));
  await config.changeConfig({ autoBackupWtf: true });
  core.answers.create_wtf_backup = () => Promise.reject("No WTF settings folder found yet.");
  await installing.updateAll();
  const steps = core.calls.map(({ name }) => name).filter((name) => /backup|install_addon/.test(name));
  expect(steps).toEqual(["create_wtf_backup", "install_addon"]);
  expect(toast.error.value).toBe(
    "Updated 1 addon. No settings snapshot was made: No WTF settings folder found yet.",
  );
});

test("installing a pinned add-on again leaves it pinned, and a new one appears at once", async () => {
  const { installing } = await freshStores();
  const pinned = addon("A", { pinned: true, status: "pinned" });
  const wanted = installing.latestOf({ provider: "curse_forge", externalId: "a", name: "A" });
  const fresh = addon("A", { installedVersion: "3" });
  expect(installing.withInstalled([pinned], wanted, fresh)[0]).toMatchObject({
    status: "pinned",
    installedVersion: "3",
  });
  expect(installing.withInstalled([], wanted, fresh)).toHaveLength(1);
});

test("a share code without add-ons installs nothing and leaves the dialog open", async () => {
  const { core, overlays, toast } = await withAddons();
  const sharing = await import("../src/state/addons/sharing");
  core.answers.export_addon_list = () => "TW1:x";
  core.answers.parse_addon_pack = () => ({ addons: [] });
  await sharing.openShareList();
  expect(sharing.exportCode.value).toBe("TW1:x");
  await sharing.importList();
  expect(toast.info.value).toBe("That share code doesn't contain any downloadable addons.");
  expect(overlays.isOpen("shareList")).toBe(true);
  expect(core.called("install_addon")).toHaveLength(0);
});

test("a share code tells which add-ons it leaves out", async () => {
  const local = { provider: "local", externalId: null } as const;
  await withAddons(addon("Omen"), addon("My Notes", local), addon("TallowickCompanion", local));
  const sharing = await import("../src/state/addons/sharing");
  expect(names(sharing.leftOut.value)).toEqual(["My Notes"]);
});

test("there is no share code before the catalogues have recognised all add-ons", async () => {
  const { core, installed, retail } = await withAddons();
  const catalogues = later<unknown>();
  core.answers.scan_installed_addons = ({ checkRemote }) => (checkRemote ? catalogues.promise : []);
  core.answers.export_addon_list = () => `TW1:${core.called("export_addon_list").length}`;
  const sharing = await import("../src/state/addons/sharing");
  const scan = installed.open(retail);
  const opened = sharing.openShareList();
  await settled();
  expect(sharing.exportCode.value).toBe("");
  catalogues.answer([]);
  await Promise.all([scan, opened]);
  expect(sharing.exportCode.value).toBe("TW1:1");
});

test("a clone also has what only the catalogues know", async () => {
  const { core, classic } = await withAddons();
  const catalogues = later<unknown>();
  core.answers.scan_installed_addons = ({ checkRemote }) =>
    checkRemote ? catalogues.promise : [addon("Omen")];
  const cloning = await import("../src/state/addons/cloning");
  const loaded = cloning.loadSource(classic.id);
  await vi.waitFor(() => expect(names(cloning.checked.value)).toEqual(["Omen"]));
  expect(cloning.addons.isKnown.value, "the list can be cloned").toBe(false);
  catalogues.answer([addon("Auctionator"), addon("Omen")]);
  await loaded;
  expect(names(cloning.checked.value)).toEqual(["Auctionator", "Omen"]);
});

test("a clean clone installs all that the source has, and only then removes the rest", async () => {
  const { core, classic, toast } = await withAddons(addon("Bagnon"), addon("Omen"));
  core.addons[classic.id] = [addon("Bagnon"), addon("Questie")];
  const problem = "Some of the other addons stay: their catalogue could not be asked whether it has them.";
  core.answers.remove_other_addons = () => ({ addons: [addon("Omen"), addon("Skada")], problem });
  const cloning = await import("../src/state/addons/cloning");
  cloning.openCloneSetup();
  await settled();
  expect(names(cloning.checked.value)).toEqual(["Questie"]);
  cloning.cleanFirst.value = true;
  expect(names(cloning.checked.value)).toEqual(["Bagnon", "Questie"]);
  await cloning.clone();
  const changes = core.calls.filter(({ name }) => /install_addon|remove_other/.test(name));
  expect(changes.map(({ name, args }) => [name, args.externalId])).toEqual([
    ["install_addon", "bagnon"],
    ["install_addon", "questie"],
    ["remove_other_addons", undefined],
  ]);
  const kept = [
    { provider: "curse_forge", externalId: "bagnon", name: "Bagnon" },
    { provider: "curse_forge", externalId: "questie", name: "Questie" },
  ];
  expect(changes.at(-1)?.args.kept).toEqual(kept);
  expect(toast.offers.value[0]!.text).toBe(`Cloned 2 addons. ${problem}`);
  core.answers.undo_uninstall = ({ externalId }) =>
    externalId === "skada" ? Promise.reject("There was no room to keep a copy of it.") : null;
  toast.accept(toast.offers.value[0]!);
  await vi.waitFor(() =>
    expect(toast.error.value).toMatch("Brought back 1 addon. Skada failed: There was no"),
  );
  expect(core.called("undo_uninstall").map(({ externalId }) => externalId)).toEqual(["skada", "omen"]);
  expect(toast.offers.value[0]!.text, "it can be tried again").toBe("Not back yet: Skada");
});

test("a clean install is done when only what was made for other games is missing", async () => {
  const { core, toast } = await withAddons(addon("Bagnon"));
  const sharing = await import("../src/state/addons/sharing");
  const problem = Object.assign(new Error("ElvUI has no build."), { kind: "missing" });
  const install = core.answers.install_addon!;
  core.answers.install_addon = (args) =>
    ["elvui", "bagnon"].includes(args.externalId) ? Promise.reject(problem) : install(args);
  core.answers.remove_other_addons = () => ({ addons: [addon("Bagnon")], problem: "" });
  sharing.cleanFirst.value = true;
  const importing = async (...wanted: string[]) => {
    core.answers.parse_addon_pack = () => ({ addons: wanted.map((name) => addon(name)) });
    await sharing.importList();
    return core.called("remove_other_addons").length;
  };
  expect(await importing("ElvUI")).toBe(0);
  expect(await importing("Bagnon", "Questie"), "Bagnon is here from elsewhere").toBe(0);
  expect(await importing("ElvUI", "Questie")).toBe(1);
  expect(toast.offers.value[0]).toMatchObject({
    text: "Imported 1 addon. ElvUI failed: ElvUI has no build.",
    label: "Bring Back the Others",
  });
});

test("a clean install that reaches no catalogue removes nothing", async () => {
  const { core, toast } = await withAddons(addon("Bagnon"));
  const sharing = await import("../src/state/addons/sharing");
  core.answers.parse_addon_pack = () => ({ addons: [addon("Questie")] });
  core.answers.install_addon = () => Promise.reject("Could not reach CurseForge right now.");
  sharing.cleanFirst.value = true;
  await sharing.importList();
  const stay = "The other addons stay until all of these are installed";
  expect(toast.error.value).toBe(`Questie failed: Could not reach CurseForge right now. ${stay}`);

  core.answers.parse_addon_pack = () => ({ addons: [addon("Questie"), addon("Omen")] });
  core.answers.install_addon = ({ externalId }) =>
    externalId === "omen" ? addon("Omen") : Promise.reject("Could not reach CurseForge right now.");
  await sharing.importList();
  expect(toast.error.value).toContain(stay);
  expect(core.called("remove_other_addons")).toEqual([]);
  expect(core.called("uninstall_addon")).toEqual([]);
});

test("an add-on counts as installed wherever it came from", async () => {
  const { installed, retail } = await withAddons(
    addon("Raider.IO Mythic Plus & Raid Progress", { folders: ["RaiderIO"] }),
    addon("WeakAuras"),
    addon("<DBM Core> Main Core", { folders: ["DBM-Core", "DBM-GUI"] }),
    addon("!!!", { folders: ["!!!"] }),
  );
  await installed.open(retail);
  const isThere = (externalId: string, name: string) =>
    installed.isAddonInstalled({ provider: "git_hub", externalId, name });
  expect(isThere("RaiderIO/raiderio-addon", "Raider.IO")).toBe(true);
  expect(isThere("WeakAuras/WeakAuras2", "WeakAuras")).toBe(true);
  expect(isThere("DeadlyBossMods/DeadlyBossMods", "Deadly Boss Mods (DBM)")).toBe(true);
  expect(isThere("DeadlyBossMods/DBM-Dungeons", "DBM Dungeons")).toBe(false);
  expect(isThere("Questie/Questie", "")).toBe(false);
});

test("the folders tell whether a catalogue's add-on is installed, and the button says what would change", async () => {
  const { installed, retail } = await withAddons(
    addon("BigWigs", { folders: ["BigWigs", "BigWigs_Core", "BigWigs_Undermine", "BigWigs_Karesh"] }),
    addon("Lantern Map", { folders: ["LanternMap", "LibLantern"] }),
    addon("Lamp Repair", { folders: ["LampRepair"] }),
  );
  await installed.open(retail);
  const browse = await import("../src/state/addons/browse");
  const wordFor = (name: string, ...folders: string[]) =>
    browse.installWord({ provider: "wow_interface", externalId: "7", name, folders } as AddonSearchResult);
  const newSeason = ["BigWigs", "BigWigs_Core", "BigWigs_Sporefall", "BigWigs_TheVoidspire"];
  expect(wordFor("BigWigs Bossmods", ...newSeason)).toBe("Get Updates from WoWI");
  expect(wordFor("LibLantern", "LibLantern")).toBe("Install");
  expect(wordFor("Lantern Bars", "LanternBars", "LibLantern")).toBe("Install");
  expect(wordFor("Lamp Repair", "LRepair")).toBe("Install");
  const repository = { provider: "git_hub", name: "BigWigs", folders: [] as string[] };
  const atGithub = (externalId: string) =>
    browse.installWord({ ...repository, externalId } as AddonSearchResult);
  expect(atGithub("BigWigsMods/BigWigs")).toBe("Get Updates from GitHub");
  expect(atGithub("stranger/BigWigs")).toBe("Install");
});

test("an add-on that no catalogue has is removed only after a question", async () => {
  const { core, installing, overlays } = await withAddons();
  installing.askToUninstall(addon("My Notes", { provider: "local", externalId: null }));
  await settled();
  expect(core.called("uninstall_addon")).toEqual([]);
  expect(overlays.isOpen("question")).toBe(true);
  const { agree, question } = await import("../src/state/question");
  expect(question.value?.text).toContain("the folder My Notes is deleted");
  agree();
  installing.askToUninstall(addon("Bagnon"));
  await settled();
  expect(core.called("uninstall_addon").map(({ folders }) => folders[0])).toEqual(["My Notes", "Bagnon"]);
});

test("without a key for CurseForge the notice tells of its add-ons, and a message of the others", async () => {
  const { core, installed, toast, retail } = await withAddons(
    outdated("A"),
    outdated("B", { provider: "tuk_ui" }),
  );
  const curseforge = await import("../src/state/curseforge");
  core.answers.scan_installed_addons = () => core.addons[retail.id]!.map(onDiskAlone);
  core.answers.check_curseforge_key = () => "missing";
  await installed.checkForUpdates();
  expect(toast.error.value).toBe("Could not check B for updates. Please try again later.");
  expect(curseforge.isClosed.value).toBe(true);
});

test("a busy CurseForge is asked again by itself, and no message complains of its add-ons", async () => {
  const { core, installed, toast, retail } = await withAddons(outdated("A"));
  const curseforge = await import("../src/state/curseforge");
  core.answers.scan_installed_addons = () => core.addons[retail.id]!.map(onDiskAlone);
  core.answers.check_curseforge_key = () => "busy";
  await installed.checkForUpdates();
  expect([toast.error.value, curseforge.isClosed.value]).toEqual(["", false]);

  vi.useFakeTimers();
  // If the service is busy, some requests may fail, and it may refuse a new key.
  for (const states of [
    ["unknown"],
    ["busy"],
    ["busy", "unknown"],
    ["refused"],
    ["refused", "unknown", "busy"],
  ]) {
    curseforge.returns.value = 0;
    core.answers.check_curseforge_key = () => states.shift() ?? "accepted";
    const tries = states.length;
    await curseforge.checkKey();
    await vi.advanceTimersByTimeAsync(tries * 180_000);
    expect([curseforge.key.value, curseforge.returns.value]).toEqual(["accepted", 1]);
  }
  vi.useRealTimers();
});

test("a card knows that its file turned out to be for another game, until the next search", async () => {
  const { core, retail } = await withAddons();
  const browse = await import("../src/state/addons/browse");
  const { install } = await import("../src/state/addons/installing");
  const wanted = { provider: "wow_interface", externalId: "7", name: "Lamp", hasBuild: "perhaps" };
  const result = wanted as AddonSearchResult;
  expect([browse.buildOf(result), browse.installWord(result)]).toEqual(["perhaps", "Try to Install"]);
  core.answers.install_addon = () => Promise.reject(Object.assign(new Error("No."), { kind: "missing" }));
  await install({ ...result, fileId: null }, retail);
  expect(browse.buildOf(result)).toBe("no");
  await browse.search();
  expect(browse.buildOf(result)).toBe("perhaps");
});

test("Update All counts nothing that was pinned or removed while it ran", async () => {
  const { core, installing, toast } = await withAddons(outdated("A"), outdated("B"));
  const install = core.answers.install_addon!;
  const calledOff = Object.assign(new Error("It is pinned now."), { kind: "called_off" });
  core.answers.install_addon = (args) =>
    args.externalId === "b" ? Promise.reject(calledOff) : install(args);
  await installing.updateAll();
  expect(core.called("install_addon").map(({ foldersBefore }) => foldersBefore)).toEqual([["A"], ["B"]]);
  expect([toast.info.value, toast.error.value]).toEqual(["Updated 1 addon", ""]);
});
