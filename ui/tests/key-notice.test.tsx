import { render } from "preact";
import { expect, test } from "vitest";
import type { CurseForgeKeyState, InstalledAddon } from "../src/bridge/records";
import { addon, FakeCore } from "./fake-core";
import { freshStores } from "./interface";

/** The notice above these add-ons. `typed` is what the player has pasted as the key. */
async function noticeFor(state: CurseForgeKeyState, rows: InstalledAddon[], typed = "") {
  const core = new FakeCore();
  core.addons[core.clients[0]!.id] = rows;
  core.answers.check_curseforge_key = () => state;
  const { installed, clients, settings } = await freshStores(core);
  await installed.open(clients.selected.value!);
  const { checkKey } = await import("../src/state/curseforge");
  await checkKey();
  settings.type("curseforgeApiKey", typed);
  const { KeyNotice } = await import("../src/pages/addons/key-notice");
  const page = document.createElement("div");
  render(<KeyNotice />, page);
  return page.textContent;
}

test("without a key for CurseForge, the notice claims no more than what is known", async () => {
  const own = (name: string) => addon(name, { provider: "local", externalId: null });
  expect(await noticeFor("missing", [addon("A"), own("B"), own("C")])).toContain(
    "At least 1 of your 3 addons comes from CurseForge",
  );
  for (const rows of [[own("B")], [addon("A")], []])
    expect(await noticeFor("missing", rows)).toContain("Most addons come from CurseForge");

  const token = "0a1b2c3d-0000-4000-8000-0123456789ab";
  expect(await noticeFor("refused", [], token)).toContain("authors upload their addons");
  expect(await noticeFor("refused", [], "$2a$10$abc")).toContain("copied in part");

  const { askToUninstall } = await import("../src/state/addons/installing");
  const { question } = await import("../src/state/question");
  askToUninstall(own("Auctionator"));
  expect(question.value?.text).toMatch(/^Other catalogues don't have this addon/);
});

test("an add-on of no catalogue leads to the search, where it can get updates from one", async () => {
  const { page, browse } = await freshStores();
  for (const [name, query] of [
    ["Parts of Kui_Nameplates", "Kui Nameplates"],
    ["<DBM Mod> Dungeons (BC)", "Dungeons"],
    ["(?)", "(?)"],
  ] as const) {
    browse.searchForLocal(addon(name, { provider: "local", externalId: null }));
    expect([page.page.value, browse.query.value]).toEqual(["search", query]);
  }
});
