import { render, type JSX } from "preact";
import { act } from "preact/test-utils";
import { afterEach, expect, test, vi } from "vitest";
import type { MapPin } from "../src/bridge/codex";
import { addon, FakeCore } from "./fake-core";
import { freshStores, later } from "./interface";

const typingPauseMs = 140;
const place = document.body.appendChild(document.createElement("div"));
afterEach(() => {
  render(null, place);
  vi.useRealTimers();
});

async function open(answer: () => unknown) {
  const core = new FakeCore();
  core.answers.codex_fetch_json = answer;
  vi.stubGlobal("fetch", () => Promise.reject(new TypeError("no network")));
  await freshStores(core);
  const codex = await import("../src/state/codex/search");
  const armory = await import("../src/state/armory/hub");
  const { SearchPane } = await import("../src/pages/codex/results");
  const { EntityPane } = await import("../src/pages/codex/entity");
  const { Hub } = await import("../src/pages/armory/hub");
  vi.useFakeTimers();
  return { codex, armory, SearchPane, EntityPane, Hub };
}

async function textOf(page: JSX.Element): Promise<string> {
  await act(() => render(page, place));
  await act(async () => void (await vi.advanceTimersByTimeAsync(typingPauseMs)));
  return place.textContent!;
}

test("as long as there is no Tallowick Cloud, the pages say so, ask nothing and offer no sign-in", async () => {
  const answer = vi.fn();
  const { SearchPane, Hub } = await open(answer);
  const { AccountButton } = await import("../src/pages/packs/directory");
  const { CreatePackModal } = await import("../src/pages/packs/dialogs");
  const { SettingsPage } = await import("../src/pages/settings");
  const account = await import("../src/state/account");
  const { config } = await import("../src/state/config");
  const { serviceOrigin } = await import("../src/bridge/http");
  for (const marketServerUrl of [null, serviceOrigin]) {
    config.value = { ...config.value!, marketServerUrl };
    for (const page of [<SearchPane />, <Hub />])
      expect(await textOf(page)).toContain("There is no Tallowick Cloud yet");
    expect(await textOf(<AccountButton invitation="" />)).toBe("");
    expect(await textOf(<CreatePackModal />)).not.toContain("Upload");
    expect(await textOf(<SettingsPage />)).not.toContain("Battle.net");
  }
  expect(answer).not.toHaveBeenCalled();
  // The core may know another address than the page.
  account.status.set({ loggedIn: false, serverUrl: "http://127.0.0.1:8080" } as never);
  expect(await textOf(<AccountButton invitation="" />)).toBe("Battle.net Sign In");
});

test("without a Tallowick Cloud, the codex's lists take every item that the market knows", async () => {
  await open(() => Promise.reject("There is no Tallowick Cloud yet."));
  const core = window.__TALLOWICK_SHELL__ as FakeCore;
  const herb = { itemId: 13463, name: "Dreamfoil", category: "Herbs" };
  const sword = { itemId: 19019, name: "Thunderfury", category: "Custom" };
  Object.assign(core.answers, {
    get_market_catalog: () => [herb],
    search_all_market_items: () => ({ items: [] }),
    resolve_market_item: () => sword,
    resolve_market_item_names: () => ({ 13463: "Dreamfoil", 19019: "Thunderfury" }),
  });
  const { config } = await import("../src/state/config");
  config.value = { ...config.value!, marketServerUrl: null };
  const { findItems } = await import("../src/state/codex/search");
  vi.useRealTimers();
  expect(await findItems("dream")).toMatchObject([{ id: 13463, name: "Dreamfoil" }]);
  expect(await findItems("19019")).toMatchObject([{ id: 19019, name: "Thunderfury" }]);

  const { createCodexList } = await import("../src/state/codex/lists");
  const { CodexListView } = await import("../src/pages/codex/list-view");
  const list = createCodexList("BiS", [13463, 19019])!;
  render(<CodexListView list={list} />, place);
  await vi.waitFor(() => expect(place.textContent).toMatch(/Dreamfoil.*Thunderfury/), 5000);
});

test("who looks for something while the server is away is not told that there is none", async () => {
  let isAway = false;
  const { codex, armory, SearchPane, Hub } = await open(() => {
    if (isAway) throw "The server is away";
    return { results: [{ kind: "npc", id: 1, name: "Herod", subtitle: "", faction: "" }] };
  });
  codex.query.value = "herod";
  expect(await textOf(<SearchPane />)).toContain("Showing 1 match");
  isAway = true;
  codex.query.value = "ragnaros";
  expect(await textOf(<SearchPane />), "nor given what was found before").toBe("The server is awayTry again");
  for (const kind of ["area", "faction"] as const) {
    codex.chooseKind(kind);
    expect(await textOf(<SearchPane />), kind).toBe("The server is away");
  }
  armory.query.value = "torgrimm";
  expect(await textOf(<Hub />)).toMatch(/The server is awayTry again$/);
});

test("the armory shows the characters of who is signed in, as they are when the player returns", async () => {
  let name = "Torgrimm";
  const { armory, Hub } = await open(() => ({
    characters: [{ flavor: flavor.value, name, realmSlug: "r" }],
  }));
  const { flavor } = await import("../src/state/armory/route");
  const account = await import("../src/state/account");
  const signIn = (id: number) => account.status.set({ loggedIn: true, user: { id } } as never);
  signIn(7);
  expect(await textOf(<Hub />)).toContain("Torgrimm");
  name = "Lantern";
  signIn(8);
  expect(await textOf(<Hub />)).toContain("Lantern");
  name = "Renamed";
  dispatchEvent(new Event("focus"));
  expect(armory.results.loading.value, "the list stays meanwhile").toBe(false);
  expect(await textOf(<Hub />)).toContain("Renamed");
});

test("who finds no add-on is told which catalogue did not answer", async () => {
  const core = new FakeCore();
  core.answerSearches(() => [], ["curse_forge"]);
  vi.stubGlobal("matchMedia", () => ({ matches: false }));
  const { browse } = await freshStores(core);
  const { BrowsePage } = await import("../src/pages/addons/browse");
  await browse.search();
  vi.useFakeTimers();
  expect(await textOf(<BrowsePage />)).toContain("No answer from CurseForge. Try againNo matching addons");
});

test("a press on a row's button counts, also if a catalogue recognises the add-on in that moment", async () => {
  const core = new FakeCore();
  const client = core.clients[0]!;
  const { installed } = await freshStores(core);
  const { InstalledPage } = await import("../src/pages/addons/installed");
  const scan = async (id: string) => {
    core.addons[client.id] = [{ ...addon("Bagnon"), id }];
    await act(async () => void (await installed.refresh(client, true)));
    return place.querySelector("[aria-label='Uninstall Bagnon']");
  };
  await act(() => render(<InstalledPage />, place));
  const pressed = await scan("local:Bagnon");
  expect(pressed).not.toBeNull();
  expect(await scan("CurseForge:1592")).toBe(pressed);
});

test("a client that cannot be read is not called one without add-ons", async () => {
  const core = new FakeCore();
  const { overlays } = await freshStores(core);
  const { CloneSetupModal } = await import("../src/pages/addons/clone-setup");
  const { openCloneSetup } = await import("../src/state/addons/cloning");
  core.answers.scan_installed_addons = () => Promise.reject("The disk is away.");
  vi.useFakeTimers();
  openCloneSetup();
  expect(overlays.isOpen("cloneSetup")).toBe(true);
  await textOf(<CloneSetupModal />);
  expect(document.body.textContent).toContain("Remote addons found (0)The disk is away.");
});

test("while the game's disk is away, nobody is told that there are no combat logs, or to install the companion", async () => {
  const core = new FakeCore();
  await freshStores(core);
  const { UploadCard } = await import("../src/pages/logs/upload");
  const { TradeSkillsPage } = await import("../src/pages/companion/trade-skills");
  const logs = await import("../src/state/logs/files");
  core.answers.inspect_local_combat_logs = core.answers.read_tradeskill_cooldowns = () =>
    Promise.reject("The disk is away.");
  await logs.rescan();
  vi.useFakeTimers();
  for (const page of [<UploadCard />, <TradeSkillsPage />]) {
    const text = await textOf(page);
    expect(text).toContain("The disk is away.");
    expect(text).not.toMatch(/There is no combat log|Install/);
  }
});

test("an entry that makes no sense is told, and leaves the way back", async () => {
  let answer: unknown = null;
  const { EntityPane } = await open(() => answer);
  const text = () => textOf(<EntityPane key={`${answer}`} entity={{ kind: "npc", id: 1 }} />);
  expect(await text()).toMatch(/^← Back to Results.*The server's answer makes no sense\.Back to Search$/);
  answer = { id: 1, name: "Herod", zoneName: null, startsQuests: "none" };
  expect(await text(), "the rest is there").toMatch(/Herod.*Community Notes.*makes no sense\.$/);
});

test("a search whose answer makes no sense can be asked again", async () => {
  let subtitle: unknown = 7;
  const { codex, SearchPane } = await open(() => ({
    results: [{ kind: "npc", id: 1, name: "Herod", subtitle, zone: "Tirisfal Glades" }],
  }));
  codex.query.value = "herod";
  expect(await textOf(<SearchPane />)).toBe("The server's answer makes no sense.Try again");
  subtitle = "Boss";
  place.querySelector("button")!.click();
  expect(await textOf(<SearchPane />)).toContain("Showing 1 match");
});

test("a zone that has no name keeps its page, and so do those who live there", async () => {
  const zone = {
    id: 1,
    name: null,
    npcs: [{ id: 2, name: null, minLevel: 5, maxLevel: 5 }],
    pins: [{ x: 1, y: 2 }],
  };
  const { EntityPane } = await open(() => zone);
  const text = await textOf(<EntityPane entity={{ kind: "area", id: 1 }} />);
  expect(text).toMatch(/Unnamed.*NPCs & Bosses \(1\).*Unnamed/);
  expect(place.innerHTML).not.toMatch(/makes no sense|undefined|NaN/);
});

test("a place in a dungeon is shown on its own floor", async () => {
  await open(() => ({
    floors: ["Graveyard", "Library", "Armory"].map((label, floor) => ({ floor, label })),
  }));
  const { ZoneMinimap } = await import("../src/widgets/game/zone-map");
  const pins = [{ name: "Herod", x: 32, y: 44, floor: 2 }] as MapPin[];
  await textOf(<ZoneMinimap zoneName="Scarlet Monastery" pins={pins} />);
  const pinned = () => place.querySelector(".tw-minimap-pin") !== null;
  expect([place.querySelector("[aria-pressed=true]")!.textContent, pinned()]).toEqual(["Armory", true]);
  await act(() => place.querySelector<HTMLElement>(".seg-btn")!.click());
  expect([place.querySelector("[aria-pressed=true]")!.textContent, pinned()]).toEqual(["Graveyard", false]);
});

test("a codex list has the prices of the market that is played, and none until another one's are there", async () => {
  const core = new FakeCore();
  const market = (activeRealm: string, currentCopper: number) => ({
    realms: ["Firemaw-Horde", "Sylvanas-Horde"],
    activeRealm,
    items: [{ itemId: 7, currentCopper, history: [], availableQty: 3 }],
  });
  const slow = later<unknown>();
  core.answers.read_market_region = () => "eu";
  core.answers.check_market_auto_sync = () => null;
  core.answers.read_market_snapshot = ({ realm, atOnce }) =>
    !realm ? market("Firemaw-Horde", 10000) : atOnce ? { ...market(realm, 0), items: [] } : slow.promise;
  await freshStores(core);
  const { createCodexList } = await import("../src/state/codex/lists");
  const { CodexListView } = await import("../src/pages/codex/list-view");
  const { chooseRealm } = await import("../src/state/market/prices");
  const list = createCodexList("Potions", [7])!;
  vi.useFakeTimers();
  const text = () => textOf(<CodexListView list={list} />);
  expect(await text()).toMatch(/1 item · EU.*1g/);

  await act(() => void chooseRealm("Sylvanas-Horde"));
  expect(place.querySelector<HTMLSelectElement>("[aria-label='Auction House Realm']")!.value).toBe(
    "Sylvanas-Horde",
  );
  expect(await text()).not.toContain("1g");
  await act(async () => void (await vi.advanceTimersByTimeAsync(12_000)));
  expect(place.textContent).not.toContain("1g");
  slow.answer(market("Sylvanas-Horde", 20000));
  expect(await text()).toContain("2g");
  expect(core.config.marketSelectedRealms).toEqual({ [core.clients[0]!.id]: "Sylvanas-Horde" });
});

test("while the game's disk does not answer, nobody is told that the backups or the settings are gone", async () => {
  const core = new FakeCore();
  await freshStores(core);
  const { loadLocalBackups } = await import("../src/state/backups/stored");
  const { scanSavedVariablesList } = await import("../src/state/backups/saved-variables");
  const { Snapshots } = await import("../src/pages/backups/snapshots");
  const { SavedVariables } = await import("../src/pages/backups/saved-variables");
  vi.useFakeTimers();
  const look = async (backups: () => unknown, saved: () => unknown) => {
    Object.assign(core.answers, { list_wtf_backups: backups, scan_saved_variables: saved });
    await Promise.all([loadLocalBackups(core.clients[0]!), scanSavedVariablesList()]);
    return [await textOf(<Snapshots />), await textOf(<SavedVariables />)];
  };
  const away = () => Promise.reject("The disk does not answer.");
  for (const text of await look(away, away)) expect(text).toMatch(/The disk does not answer\.$/);
  const known = await look(
    () => [{ id: "a", label: "raid", clients: [] }],
    () => [{ path: "x", fileName: "x.lua" }],
  );
  expect(await look(away, away)).toEqual(known);
});

test("whose game was moved can choose its new folder wherever the page misses it", async () => {
  const core = new FakeCore();
  const gone = Object.assign(new Error("The game is no longer there."), { kind: "game_gone" });
  core.answers.scan_saved_variables = () => Promise.reject(gone);
  await freshStores(core);
  const saved = await import("../src/state/backups/saved-variables");
  const { SavedVariables } = await import("../src/pages/backups/saved-variables");
  await saved.scanSavedVariablesList(core.clients[0]);
  vi.useFakeTimers();
  expect(await textOf(<SavedVariables />)).toMatch(/The game is no longer there.Choose Folder$/);
});
