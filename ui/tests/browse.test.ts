import { expect, test } from "vitest";
import { addon, FakeCore } from "./fake-core";
import { freshStores, later, settled } from "./interface";

const hits = (from: number, count: number) =>
  Array.from({ length: count }, (_, index) => ({
    provider: "curse_forge",
    externalId: `${from + index}`,
    name: "x",
  }));

async function searching(answer: (args: Record<string, any>) => unknown, silent: string[] = []) {
  const core = new FakeCore();
  core.answerSearches(answer, silent);
  return freshStores(core);
}

test("only the answer to the latest search counts, and an earlier one's failure is not shown", async () => {
  const slow = later<unknown>();
  const { browse, toast } = await searching(({ query }) => (query === "a" ? slow.promise : hits(5, 2)));
  browse.query.value = "a";
  const first = browse.search();
  browse.query.value = "ab";
  await browse.search();
  slow.answer(Promise.reject("Could not reach CurseForge right now."));
  await first;
  expect(browse.results.value.map(({ externalId }) => externalId)).toEqual(["5", "6"]);
  expect(toast.error.value).toBe("");
});

test("a list that is about to be searched anew is not called empty, and earlier answers leave it alone", async () => {
  const slow = later<unknown>();
  const { browse } = await searching(() => slow.promise);
  const first = browse.search();
  browse.searchSoon();
  slow.answer(hits(0, 3));
  await first;
  expect([browse.searching.value, browse.results.value]).toEqual([true, []]);
});

test("while one catalogue is slow, the others' hits are there", async () => {
  const slow = later<unknown>();
  const keys: string[] = [];
  const { browse, core } = await searching(({ progressKey }) => (keys.push(progressKey), slow.promise));
  const search = browse.search();
  core.emit("addon-search-progress", { key: "another search", results: hits(0, 1), silent: [] });
  expect(browse.results.value).toHaveLength(0);
  core.emit("addon-search-progress", { key: keys.at(-1), results: hits(0, 2), silent: [] });
  expect([browse.results.value.length, browse.searching.value]).toEqual([2, true]);
  slow.answer(hits(0, 3));
  await search;
  expect([browse.results.value.length, browse.searching.value]).toEqual([3, false]);
});

test("further pages are added without repeats, as long as the answers are full", async () => {
  const { browse } = await searching(({ page }) => (page === 0 ? hits(0, 18) : hits(10, 17)));
  await browse.search();
  expect(browse.hasMore.value).toBe(true);
  await browse.loadMore();
  expect(browse.results.value).toHaveLength(27);
  expect(browse.hasMore.value).toBe(false);
});

test("results without all catalogues are no answer for good: the next visit asks again", async () => {
  const silent = ["curse_forge", "wow_interface"];
  const { browse } = await searching(() => hits(0, 3), silent);
  await browse.search();
  expect([browse.results.value.length, browse.silent.value]).toEqual([3, ["curse_forge", "wow_interface"]]);
  silent.length = 0;
  await browse.loadMore();
  expect(browse.silent.value, "their first page is still missing").toHaveLength(2);
  browse.searchSoon();
  expect([browse.results.value.length, browse.searching.value]).toEqual([3, true]);
  await browse.search();
  browse.searchSoon();
  expect([browse.searching.value, browse.silent.value]).toEqual([false, []]);
});

test("another release channel has other files, so what was found for the last one is asked for anew", async () => {
  const { browse, settings } = await searching(() => hits(0, 3));
  await browse.search();
  await settings.patchConfig({ defaultChannel: "beta" });
  browse.searchSoon();
  expect(browse.searching.value).toBe(true);
});

test("each category asks for its ids at both catalogues", async () => {
  const { browse } = await freshStores();
  expect(browse.categoryIds([0, 10])).toEqual([1014, 45, 1001, 55]);
});

test("what another client found is not shown, nor installed into this one", async () => {
  const { browse, clients, core } = await searching(() => hits(0, 3));
  await browse.search();
  clients.select(core.clients[1]!.id);
  expect(browse.results.value).toEqual([]);
});

test("the drawer shows the details of the add-on that is open, however late others answer", async () => {
  const slow = later<unknown>();
  const { core } = await searching(() => []);
  core.answers.get_addon_details = ({ externalId }) =>
    externalId === "0" ? slow.promise : { latestFileId: "b" };
  const details = await import("../src/state/addons/details");
  const [first, second] = hits(0, 2) as never[];
  const late = details.openAddonDetails(first!);
  await details.openAddonDetails(second!);
  slow.answer({ latestFileId: "a" });
  await late;
  expect(details.latestFileId.value).toBe("b");
});

test("the drawer shows the details as soon as CurseForge accepts a key", async () => {
  const { core } = await searching(() => []);
  const [curseforge, details] = [
    await import("../src/state/curseforge"),
    await import("../src/state/addons/details"),
  ];
  core.answers.check_curseforge_key = () => "missing";
  core.answers.get_addon_details = () => Promise.reject("CurseForge asks for an API key.");
  await curseforge.checkKey();
  await details.openAddonDetails(hits(0, 1)[0] as never);
  expect(details.details.problem.value).toBe("CurseForge asks for an API key.");
  core.answers.check_curseforge_key = () => "accepted";
  core.answers.get_addon_details = () => ({ latestFileId: "a" });
  await curseforge.checkKey();
  await settled();
  expect([details.latestFileId.value, details.details.problem.value]).toEqual(["a", ""]);
});

test("after another file was chosen, the drawer tells what is the latest in its channel", async () => {
  const { core } = await searching(() => []);
  const details = await import("../src/state/addons/details");
  const latest = () => core.called("install_addon").at(-1)?.fileId ?? "release";
  core.answers.get_addon_details = () => ({ latestFileId: latest() });
  core.answers.get_addon_changelog = ({ fileId }) => `News of the ${fileId}`;
  await details.openAddonDetails(hits(0, 1)[0] as never);
  details.chooseTab("changelog");
  await details.installFile(details.opened.value!, { fileId: "beta" } as never);
  await settled();
  expect([details.latestFileId.value, details.changelog.value]).toEqual(["beta", "News of the beta"]);
});

test("the palette finds commands, goes round at its ends and always offers the catalogues", async () => {
  const core = new FakeCore();
  core.addons[core.clients[0]!.id] = Array.from({ length: 40 }, (_, index) => addon(`Addon${10 + index}`));
  const { browse, installed, overlays } = await freshStores(core);
  await installed.refresh(core.clients[0]!, false);
  const [palette, page] = [await import("../src/state/palette"), await import("../src/state/page")];
  palette.togglePalette();
  palette.moveSelection(-1);
  expect(palette.selectedIndex.value).toBe(palette.matches.value.length - 1);
  expect(palette.drawn.value).toHaveLength(30);
  expect(palette.drawn.value.at(-1)?.label).toBe("Addon49");
  const pages = { auction: "market", armory: "armory", "wtf backups": "backups", "my addons": "installed" };
  for (const [words, id] of Object.entries(pages)) {
    palette.setQuery(words);
    palette.run();
    expect(page.page.value).toBe(id);
  }
  palette.togglePalette();
  palette.setQuery(" nothing like it ");
  expect(palette.matches.value.map(({ label }) => label)).toEqual([
    'Search Browse & Install for "nothing like it"',
  ]);
  palette.run();
  expect(browse.query.value).toBe("nothing like it");
  expect(overlays.isOpen("palette")).toBe(false);
});

test("in the palette the page of that name comes first, and nothing moves under the hand", async () => {
  const core = new FakeCore();
  const { clients, installed } = await freshStores(core);
  const [palette, cooldowns] = [await import("../src/state/palette"), await import("../src/state/cooldowns")];
  cooldowns.cooldowns.of(clients.selected.value!).set({ companionInstalled: true } as never);
  const first = (text: string) => (palette.setQuery(text), palette.matches.value[0]!.id);
  const meant = { guide: "nav:guide", codex: "nav:codex", cooldowns: "nav:tradeskills", up: "act:check" };
  expect(Object.keys(meant).map(first)).toEqual(Object.values(meant));

  palette.setQuery("");
  palette.select(1);
  const before = palette.matches.value[1]!.id;
  core.addons[core.clients[0]!.id] = [addon("A", { status: "update_available" })];
  await installed.refresh(core.clients[0]!, false);
  expect(installed.pending.value).toHaveLength(1);
  expect(palette.matches.value[1]!.id).toBe(before);
  expect(first("up")).toBe("act:update-all");
});

test("a question waits for the one that is open", async () => {
  const { overlays } = await freshStores();
  const { agree, askFirst, question } = await import("../src/state/question");
  const done: string[] = [];
  for (const title of ["Delete pack?", "Update now?", "Delete list?"])
    askFirst({ title, text: "", answer: "Yes", run: () => done.push(title) });
  agree();
  expect([done, question.value?.title]).toEqual([["Delete pack?"], "Update now?"]);
  overlays.closeTopmost();
  agree();
  expect([done, overlays.isOpen("question")]).toEqual([["Delete pack?", "Delete list?"], false]);
});

test("Escape closes one thing at a time, the topmost first", async () => {
  const { overlays } = await freshStores();
  overlays.open("shareList");
  overlays.open("addonDetails");
  overlays.toggleMenu("tools");
  const left = () => [overlays.menu.value, overlays.isOpen("addonDetails"), overlays.isOpen("shareList")];
  const steps = [1, 2, 3].map(() => (overlays.closeTopmost(), left()));
  expect(steps).toEqual([
    ["", true, true],
    ["", false, true],
    ["", false, false],
  ]);
  expect(overlays.closeTopmost()).toBe(false);
});
