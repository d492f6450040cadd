import { expect, test } from "vitest";
import { FakeCore } from "./fake-core";
import { freshStores, settled } from "./interface";

async function started() {
  const core = new FakeCore();
  core.answers.get_tallowick_auth_status = () => ({
    loggedIn: true,
    user: { id: 7, battletag: "Chromie#1" },
  });
  const stores = await freshStores(core);
  const { start } = await import("../src/state/start");
  await start();
  /** The calls to the core that an action causes, without those for the settings. */
  const askedBy = async (deed: () => unknown): Promise<string[]> => {
    await settled();
    core.calls.length = 0;
    await deed();
    for (let turn = 0; turn < 5; turn++) await settled();
    return core.calls.map(({ name }) => name).filter((name) => !/^(get|change)_config$/.test(name));
  };
  return { ...stores, core, askedBy };
}

test("a saved setting asks for nothing, and another client for what is its own", async () => {
  const { core, clients, settings, askedBy } = await started();
  expect(await askedBy(() => settings.patchConfig({ closeToTray: false }))).toEqual([]);
  expect(await askedBy(() => clients.move(core.clients[1]!.id, core.clients[0]!.id))).toEqual([]);
  expect(new Set(await askedBy(() => clients.select(core.clients[1]!.id)))).toEqual(
    new Set(["scan_installed_addons", "scan_addon_health", "list_wtf_backups", "scan_saved_variables"]),
  );
});

test("another server is asked once its address is saved, also for the player's things", async () => {
  const { core, settings, askedBy } = await started();
  const servers: string[] = [];
  for (const name of ["get_tallowick_auth_status", "list_cloud_wtf_backups"]) {
    const answer = core.answers[name] ?? (() => ({ backups: [] }));
    core.answers[name] = (args) => (servers.push(core.config.marketServerUrl ?? ""), answer(args));
  }
  const marketServerUrl = "https://own.example";
  expect(await askedBy(() => settings.patchConfig({ marketServerUrl }))).toContain("list_cloud_wtf_backups");
  expect(servers).toEqual([marketServerUrl, marketServerUrl]);
});

test("a key that CurseForge refuses by now is not called connected", async () => {
  const { core, browse, page, askedBy } = await started();
  const { checkKey, isClosed } = await import("../src/state/curseforge");
  core.answerSearches(() => [], ["curse_forge"]);
  for (const open of [() => page.goTo("settings"), browse.search]) {
    core.answers.check_curseforge_key = () => "refused";
    await askedBy(open);
    expect(isClosed.value).toBe(true);
    core.answers.check_curseforge_key = () => "accepted";
    await checkKey();
  }
});

test("what CurseForge did not answer is asked again when it answers", async () => {
  const { core, browse, page } = await started();
  const { checkKey } = await import("../src/state/curseforge");
  core.answerSearches(() => [], ["curse_forge"]);
  core.answers.check_curseforge_key = () => "busy";
  page.goTo("search");
  await browse.search();
  await settled();
  expect(browse.searching.value).toBe(false);
  core.answers.check_curseforge_key = () => "accepted";
  await checkKey();
  expect(browse.searching.value).toBe(true);
});
