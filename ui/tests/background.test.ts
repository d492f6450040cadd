import { expect, test, vi } from "vitest";
import type { InstalledAddon } from "../src/bridge/records";
import { FakeCore, outdated } from "./fake-core";
import { freshStores, settled } from "./interface";

const wording = (count: string, client: string) => `Updated ${count} in the background for ${client}`;

async function withUpdates(rows: InstalledAddon[], config = {}) {
  const core = new FakeCore();
  core.config = { ...core.config, autoUpdateInBackground: true, autoBackupWtf: true, ...config };
  core.addons[core.clients[0]!.id] = rows;
  const notes: string[] = [];
  Object.assign(core.answers, {
    create_wtf_backup: () => ({}),
    "plugin:notification|is_permission_granted": () => true,
    "plugin:notification|notify": ({ title, body }: { title: string; body: string }) =>
      void notes.push(`${title}: ${body}`),
  });
  const stores = await freshStores(core);
  const run = async (gameRuns = false) => {
    await stores.background.updateInBackground(async () => gameRuns, wording);
    await settled();
  };
  return { ...stores, notes, run };
}

test("an add-on that cannot be installed is tried again after longer and longer pauses, without a word of success", async () => {
  const { core, toast, notes, run } = await withUpdates([outdated("A")]);
  core.answers.install_addon = () => Promise.reject("The link is gone.");
  await run();
  await run();
  expect(core.called("install_addon")).toHaveLength(1);
  expect(core.called("create_wtf_backup")).toHaveLength(1);
  expect([toast.info.value, toast.error.value]).toEqual(["", ""]);
  expect(notes).toEqual(["Tallowick — 1 update ready: A for Retail: Midnight"]);

  const start = performance.now();
  const clock = vi.spyOn(performance, "now");
  const tries: number[] = [];
  for (let minutes = 5; minutes <= 60; minutes += 5) {
    clock.mockReturnValue(start + minutes * 60_000);
    const before = core.called("install_addon").length;
    await run();
    if (core.called("install_addon").length > before) tries.push(minutes);
  }
  clock.mockRestore();
  expect(tries).toEqual([5, 15, 35]);
  expect(core.called("install_addon")[0]).toMatchObject({ isUnasked: true });
});

test("a night without a connection or the game's disk costs no try, and the first run after it installs", async () => {
  const known = outdated("A");
  const { core, run } = await withUpdates([known]);
  const id = core.clients[0]!.id;
  await run(true);
  core.addons[id] = [{ ...known, summary: "", latestVersion: null, latestFileId: null, status: "unknown" }];
  await run();
  const scan = core.answers.scan_installed_addons!;
  core.addons[id] = [known];
  core.answers.scan_installed_addons = () => Promise.reject("The disk is away.");
  await run();
  expect([core.called("install_addon"), core.called("create_wtf_backup")]).toEqual([[], []]);
  core.answers.scan_installed_addons = scan;
  await run();
  expect(core.called("install_addon")).toHaveLength(1);
});

test("only what needs no hand is installed, and successes are counted", async () => {
  const { core, toast, notes, run } = await withUpdates([
    outdated("A"),
    outdated("B", { manualDownloadUrl: "https://x" }),
  ]);
  await run();
  expect(core.called("install_addon").map(({ externalId }) => externalId)).toEqual(["a"]);
  expect(toast.info.value).toBe("Updated 1 addon in the background for Retail: Midnight");
  expect(notes).toEqual([`Tallowick — Addons Updated: ${toast.info.value}`]);
});

test("while the game runs the updates are only announced, once for each set of versions", async () => {
  const rows = ["A", "B", "C", "D", "E"].map((name) => outdated(name));
  const { core, notes, run } = await withUpdates(rows);
  await run(true);
  await run(true);
  expect(notes).toEqual(["Tallowick — 5 updates ready: A, B, C +2 more for Retail: Midnight"]);
  rows[0]!.latestVersion = "2.0.1";
  await run(true);
  expect(notes).toHaveLength(2);
  expect(core.called("install_addon")).toHaveLength(0);
});

test("who switches updates off while they are looked for gets none", async () => {
  const { core, settings, notes, run } = await withUpdates([outdated("A")]);
  const running = run();
  await settings.patchConfig({ autoUpdateInBackground: false });
  await running;
  expect(core.called("install_addon")).toHaveLength(0);
  expect(notes).toHaveLength(1);
});

test("an installation that runs already is left alone", async () => {
  const { core, run } = await withUpdates([outdated("A")]);
  const { uninterrupted } = await import("../src/state/work");
  await uninterrupted(() => run());
  expect(core.called("scan_installed_addons")).toHaveLength(0);
});
