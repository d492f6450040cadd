import { expect, test, vi } from "vitest";
import { client, FakeCore } from "./fake-core";
import { freshStores, later, settled } from "./interface";

const [a, b, c] = [client("A"), client("B"), client("C")] as const;
const core = (changes: object) => Object.assign(new FakeCore(), { clients: [a, b, c] }, changes);
const configOf = (changes: object) => ({ config: { ...new FakeCore().config, ...changes } });

test("the favourite is selected first, then the client of the last time; one that is gone is passed over", async () => {
  const cases = [
    [{ favoriteClientId: b.id, selectedClientId: c.id }, "B"],
    [{ favoriteClientId: "gone", selectedClientId: c.id }, "C"],
    [{}, "A"],
  ] as const;
  for (const [config, name] of cases) {
    const { clients } = await freshStores(core(configOf(config)));
    expect(clients.selected.value?.name).toBe(name);
  }
});

test("the favourite is found where its folder was moved to", async () => {
  const world = core(configOf({ favoriteClientId: "before the move" }));
  const { clients } = await freshStores(world);
  const found = later<object[]>();
  world.answers.discover_wow_clients = () => found.promise;
  const { start } = await import("../src/state/start");
  const started = start();
  await settled();
  world.config.favoriteClientId = b.id; // the core also does this when it finds clients
  found.answer(world.clients);
  await started;
  expect(clients.selected.value?.name).toBe("B");
});

test("a game on a disk that answers late is found then, with the favourite selected", async () => {
  const world = core({ clients: [], ...configOf({ favoriteClientId: b.id }) });
  const { clients } = await freshStores(world);
  const disks = later<string[]>();
  world.answers.silent_disks = ({ known }) => (known.length > 0 ? disks.promise : ["/nas"]);
  const { start } = await import("../src/state/start");
  await start();
  expect([clients.silentDisks.value, clients.selected.value]).toEqual([["/nas"], null]);
  world.clients = [a, b, c];
  disks.answer([]);
  await vi.waitFor(() => expect(clients.selected.value?.name).toBe("B"));
  expect(clients.silentDisks.value).toEqual([]);
});

test("a game that was installed while the window was away is there when the player returns", async () => {
  const world = core({ clients: [] });
  const { clients, toast } = await freshStores(world);
  const { start } = await import("../src/state/start");
  await start();
  world.clients = [a, b];
  dispatchEvent(new Event("focus"));
  await vi.waitFor(() => expect(clients.selected.value?.name).toBe("A"));
  expect(toast.text.value).toBe("");
});

test("a search when the player returns takes no folder away that he has just added, and waits for a disk that sleeps", async () => {
  const world = core({ clients: [a, b] });
  const { clients } = await freshStores(world);
  const { start } = await import("../src/state/start");
  await start();
  const names = () => clients.list.value.map(({ name }) => name);
  const [before, disks] = [later<object[]>(), later<string[]>()];
  world.answers.discover_wow_clients = () => before.promise;
  world.answers.silent_disks = ({ known }) => (known.length > 0 ? disks.promise : ["/nas"]);
  dispatchEvent(new Event("focus"));
  await settled();
  clients.show([a, b, c]);
  world.answers.discover_wow_clients = () => world.clients;
  world.clients = [a, c];
  before.answer([a, b]);
  await vi.waitFor(() => expect(names()).toEqual(["A", "C"]));
  world.clients = [a, b, c];
  disks.answer([]);
  await vi.waitFor(() => expect(names()).toEqual(["A", "B", "C"]));
});

test("a list that lost its selected client selects the first", async () => {
  const { clients } = await freshStores(core({}));
  clients.select(c.id);
  clients.show([b, a]);
  expect(clients.selected.value?.name).toBe("B");
});

test("clients stand in the user's order, the others after them by name", async () => {
  const { clients } = await freshStores();
  const names = (order: string[]) => clients.orderClients([c, a, b], order).map(({ name }) => name);
  expect(names([b.id, a.id])).toEqual(["B", "A", "C"]);
  expect(names([])).toEqual(["C", "A", "B"]);
  expect(clients.orderClients([client("Retail"), client("Retail (2)")], []).map(({ name }) => name)).toEqual([
    "Retail: Midnight",
    "Retail (2)",
  ]);
});

test("a dragged client takes the place of the one it is dropped on, in both directions", async () => {
  const { clients } = await freshStores(core({}));
  const names = () => clients.list.value.map(({ name }) => name);
  clients.move(a.id, c.id);
  expect(names()).toEqual(["B", "C", "A"]);
  clients.move(a.id, b.id);
  expect(names()).toEqual(["A", "B", "C"]);
});

test("a client whose disk is away keeps its place while others are moved", async () => {
  const { clients } = await freshStores(core(configOf({ clientOrder: [a.id, b.id, c.id] })));
  clients.show([b, c]);
  clients.move(c.id, b.id);
  clients.show([a, b, c]);
  expect(clients.list.value.map(({ name }) => name)).toEqual(["A", "C", "B"]);
});

test("every page shows the selected client's own, however late the answers for others or before come", async () => {
  const { clients, core } = await freshStores();
  const [retail, era] = core.clients as [typeof a, typeof a];
  const early = later<object[]>();
  const listings = [early.promise, [{ id: "new" }]];
  core.answers.list_wtf_backups = ({ client }) => (client.id === era.id ? listings.shift() : []);
  core.answers.scan_saved_variables = ({ client }) => [{ path: client.id }];
  const backups = await import("../src/state/backups/stored");
  const saved = await import("../src/state/backups/saved-variables");
  const { start } = await import("../src/state/start");
  await start();
  expect(clients.selectedId.value).toBe(retail.id);

  clients.select(era.id);
  await backups.loadLocalBackups(era);
  early.answer([{ id: "old" }]);
  await settled();
  expect(backups.local.value).toEqual([{ id: "new" }]);
  expect(saved.files.value).toEqual([{ path: era.id }]);
});

test("a folder without the game in it is told of and kept only where it was known before", async () => {
  const { core: world, clients, toast } = await freshStores(core(configOf({ customPaths: ["/games/Away"] })));
  Object.assign(world.answers, {
    "plugin:dialog|open": () => "/games/Empty",
    add_custom_wow_path: () => world.clients,
    remove_custom_wow_path: () => world.clients,
  });
  await clients.addFolder();
  expect(toast.error.value).toBe("No World of Warcraft was found in /games/Empty.");
  expect(world.called("remove_custom_wow_path")).toEqual([{ path: "/games/Empty" }]);
  world.answers["plugin:dialog|open"] = () => "/games/Away";
  await clients.addFolder();
  expect(toast.error.value).toBe("No World of Warcraft was found in /games/Away.");
  expect(world.called("remove_custom_wow_path")).toHaveLength(1);

  const add = async (path: string) => {
    world.answers["plugin:dialog|open"] = () => path;
    await clients.addFolder();
    expect([toast.error.value, toast.info.value]).toEqual(["", `Added WoW folder: ${path}`]);
  };
  await add("/games/World of Warcraft");
  await add(a.addonsPath);
  world.answers.add_custom_wow_path = () => [{ ...a, manual: true }, b, c];
  await add("/home/me/link to the game");
});
