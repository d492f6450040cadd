import { afterEach, expect, test, vi } from "vitest";
import { FakeCore } from "./fake-core";
import { freshStores, later, settled } from "./interface";

const reload = vi.fn();
vi.stubGlobal("location", { reload, protocol: "http:" });

function coreWith(answers: object) {
  const core = new FakeCore();
  Object.assign(core.answers, { is_wow_running: () => false, ...answers });
  return core;
}

const bundle = { check_ota_ui_update: () => ({ version: "0.108.0" }), install_ota_ui_update: () => "" };
const release = { latestVersion: "0.109.0", releaseUrl: "https://r", downloadUrl: null };

/** New stores. Nobody has used the window for an hour. */
async function leftAlone(core: FakeCore) {
  const stores = await freshStores(core);
  const hour = performance.now() + 3_600_000;
  vi.spyOn(performance, "now").mockImplementation(() => hour);
  return stores;
}
afterEach(() => void vi.restoreAllMocks());

test("a source that fails is passed over", async () => {
  const { updates } = await freshStores(
    coreWith({ check_ota_ui_update: () => Promise.reject("no"), check_github_app_update: () => release }),
  );
  expect(await updates.checkAppUpdate()).toMatchObject({ kind: "fallback", version: "0.109.0" });
});

test("the program is called up to date only by sources that answered", async () => {
  const nothing = () => null;
  const core = coreWith({ "plugin:updater|check": nothing, check_github_app_update: nothing });
  core.answers.check_ota_ui_update = () => Promise.reject("Could not connect to the server.");
  const { updates, toast } = await freshStores(core);
  await updates.checkForUser();
  expect([toast.info.value, toast.error.value]).toEqual(["", expect.stringContaining("Could not connect")]);
  core.answers.check_ota_ui_update = nothing;
  await updates.checkForUser();
  expect([toast.info.value, toast.error.value]).toEqual(["Tallowick is up to date.", ""]);
});

test("a downloaded interface is applied by itself once, and only offered when it did not stay", async () => {
  const { core, updates } = await leftAlone(coreWith(bundle));
  await updates.checkByItself({ announce: false });
  expect(reload).toHaveBeenCalledOnce();
  await updates.checkByItself({ announce: false });
  expect(core.called("install_ota_ui_update")).toHaveLength(1);
  expect(updates.offer.value).toMatchObject({ kind: "ota_ui", version: "0.108.0" });
});

test("an update found by itself waits while the game runs", async () => {
  let isPlaying = true;
  const core = coreWith({ ...bundle, is_wow_running: () => isPlaying });
  const { updates } = await leftAlone(core);
  reload.mockClear();
  await updates.checkByItself({ announce: false });
  expect(core.called("install_ota_ui_update")).toHaveLength(0);
  expect(updates.offer.value).toMatchObject({ version: "0.108.0", failed: false });

  isPlaying = false;
  core.answers.install_ota_ui_update = () => void (isPlaying = true); // the game starts during the download
  await updates.checkByItself({ announce: false });
  expect(reload).not.toHaveBeenCalled();
  isPlaying = false;
  core.answers.install_ota_ui_update = () => "";
  await updates.checkByItself({ announce: false });
  expect(reload).toHaveBeenCalledOnce();
});

test("an update found by itself is only offered while the window is used or holds something unsaved", async () => {
  const { core, overlays, updates } = await leftAlone(coreWith(bundle));
  const { touch } = await import("../src/state/work");
  const moments: [begin: () => void, end: () => void][] = [
    [touch, () => vi.spyOn(performance, "now").mockReturnValue(performance.now() + 3_600_000)],
    [() => overlays.open("shareList"), () => overlays.close("shareList")],
    [() => overlays.open("importPack"), () => {}],
  ];
  reload.mockClear();
  for (const [begin, end] of moments) {
    begin();
    updates.offer.value = null;
    await updates.checkByItself({ announce: false });
    expect(updates.offer.value).toMatchObject({ version: "0.108.0", failed: false });
    end();
  }
  expect(core.called("install_ota_ui_update")).toHaveLength(0);

  await updates.applyOffer();
  const { agree, question } = await import("../src/state/question");
  expect(question.value?.text).toContain("not saved yet");
  expect(reload).not.toHaveBeenCalled();
  agree();
  await settled();
  expect(reload).toHaveBeenCalledOnce();
});

test("an update that cannot be installed is shown to who asks, with the reason", async () => {
  const obstacle = "You may not change its folder /opt/tallowick.";
  const core = coreWith({ "plugin:updater|check": () => ({ version: "0.110.0", obstacle }) });
  for (const name of ["check_ota_ui_update", "check_github_app_update"]) core.answers[name] = () => null;
  const { updates } = await freshStores(core);
  await updates.checkByItself({ announce: false });
  expect(updates.offer.value).toBeNull();
  await updates.checkForUser();
  expect(updates.offer.value).toMatchObject({ version: "0.110.0", obstacle });
});

test("no update cuts off a running installation", async () => {
  const { core, updates } = await leftAlone(coreWith(bundle));
  const { uninterrupted } = await import("../src/state/work");
  await uninterrupted(() => updates.checkByItself({ announce: false }));
  expect(core.called("install_ota_ui_update")).toHaveLength(0);
  expect(updates.offer.value).not.toBeNull();
});

test("the restart waits for an installation that began while the update was downloaded", async () => {
  const download = later<null>();
  const core = coreWith({
    "plugin:updater|check": () => ({ version: "0.110.0" }),
    "plugin:updater|download_and_install": () => download.promise,
    "plugin:process|restart": () => null,
  });
  const { updates } = await freshStores(core);
  const { uninterrupted } = await import("../src/state/work");
  await updates.checkForUser();
  const update = updates.applyOffer();
  const installation = later<void>();
  const installing = uninterrupted(() => installation.promise);
  download.answer(null);
  await settled();
  expect(core.called("plugin:process|restart")).toHaveLength(0);
  installation.answer();
  await Promise.all([installing, update]);
  expect(core.called("plugin:process|restart")).toHaveLength(1);
});

test("a release to download by hand is announced once a version", async () => {
  const notes: string[] = [];
  const core = coreWith({
    check_github_app_update: () => release,
    "plugin:notification|is_permission_granted": () => true,
    "plugin:notification|notify": ({ title }: { title: string }) => void notes.push(title),
  });
  const { updates } = await freshStores(core);
  await updates.checkByItself({ announce: false });
  expect(updates.offer.value).toMatchObject({ kind: "fallback" });
  await updates.checkByItself({ announce: true });
  await updates.checkByItself({ announce: true });
  expect(notes).toEqual(["Tallowick v0.109.0 available"]);
});

test("a download reaches 100 only when it is finished", async () => {
  const { updates } = await freshStores();
  const percentages = (totalBytes: number | null) => {
    const reported: number[] = [];
    const hear = updates.downloadPercent((percent) => reported.push(percent));
    hear({ stage: "started", totalBytes, chunkBytes: 0 });
    for (const chunkBytes of [400, 400, 200]) hear({ stage: "progress", totalBytes, chunkBytes });
    hear({ stage: "finished", totalBytes, chunkBytes: 0 });
    return reported;
  };
  expect(percentages(1000)).toEqual([0, 40, 80, 99, 100]);
  expect(percentages(null)).toEqual([0, 100]);
});
