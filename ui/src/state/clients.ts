import { batch, computed, signal, type ReadonlySignal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import { normalizeFlavor } from "../bridge/flavors";
import type { FailureKind, WowClient } from "../bridge/records";
import { countLabel } from "../format";
import { answer, type Answer } from "./answer";
import { changeConfig, config, reloadConfig } from "./config";
import { byKey } from "./keyed";
import { attempt, leaveError, showError, showInfo } from "./toast";
import { keepUnchanged } from "./unchanged";
import { byWords } from "../words";

const found = signal<WowClient[] | null>(null);
const chosenId = signal("");

/** Whether the computer was searched. If so, an empty list means that there is no game. */
export const isKnown = computed(() => found.value !== null);
export const list = computed(() => orderClients(found.value ?? [], config.value?.clientOrder ?? []));

/**
 * The client that is selected on every page. If it was moved, the settings know its new place. If it is no longer in the
 * list, the first one is selected.
 */
export const selected = computed(() => {
  const withId = (wanted?: string | null) => list.value.find(({ id }) => id === wanted);
  return withId(chosenId.value) ?? withId(config.value?.selectedClientId) ?? list.value[0] ?? null;
});
export const selectedId = computed(() => selected.value?.id ?? "");
/** The flavor for which the service is asked. */
export const serviceFlavor = computed(() => normalizeFlavor(selected.value?.flavor));

/** The name by which the page calls a client. */
export const shownName = ({ flavor, name }: { flavor: string; name: string }): string =>
  flavor === "retail" && name === "Retail" ? "Retail: Midnight" : name;

export function orderClients(clients: WowClient[], order: string[]): WowClient[] {
  const named = clients.map((client) => {
    const name = shownName(client);
    return name === client.name ? client : { ...client, name };
  });
  if (order.length === 0) return named;
  const place = ({ id }: WowClient) => (order.includes(id) ? order.indexOf(id) : order.length);
  return named.sort((a, b) => place(a) - place(b) || byWords(a.name, b.name));
}

/** Answers that are stored separately for each client. Without a chosen client, the selected one's answer is used. */
interface PerClient<Value> extends ReadonlySignal<Value> {
  readonly isKnown: ReadonlySignal<boolean>;
  readonly loading: ReadonlySignal<boolean>;
  readonly problem: ReadonlySignal<string>;
  readonly problemKind: ReadonlySignal<FailureKind | undefined>;
  of(client: WowClient): Answer<Value>;
}

export function perClient<Value>(unknown: Value): PerClient<Value> {
  const of = byKey(() => answer(unknown));
  const current = computed(() => of(selectedId.value));
  return Object.assign(
    computed(() => current.value.value),
    {
      isKnown: computed(() => current.value.isKnown.value),
      loading: computed(() => current.value.loading.value),
      problem: computed(() => current.value.problem.value),
      problemKind: computed(() => current.value.problemKind.value),
      of: ({ id }: WowClient) => of(id),
    },
  );
}

/**
 * Shows the first clients after the start. Selects the favourite, else the client that was used last, else the first.
 */
export function open(clients: WowClient[]): void {
  const wishes = [config.value?.favoriteClientId, config.value?.selectedClientId];
  batch(() => {
    found.value = clients;
    chosenId.value = wishes.find((id) => clients.some((client) => client.id === id)) ?? clients[0]?.id ?? "";
  });
}

export function show(clients: WowClient[]): void {
  found.value = keepUnchanged(found.value, clients);
}

/** Looks for the game. It may have been installed or moved since the last time. */
async function search(): Promise<void> {
  const before = found.value;
  const clients = await desktopApi.discoverWowClients();
  await reloadConfig(); // a client that was moved now has its new path in the settings
  if (found.value !== before) return search(); // the player may have added a folder meanwhile
  if (selected.value) show(clients);
  else open(clients);
}

/** The places of network disks that have not answered yet. The game may lie on one of them. */
export const silentDisks = signal<string[]>([]);

/** Looks for the game again whenever such a disk has answered. Some need a while after the computer has started. */
export async function waitForDisks(silent: string[]): Promise<void> {
  while (silent.length > 0) {
    silentDisks.value = silent;
    silent = await desktopApi.silentDisks(silent);
    await search();
  }
  silentDisks.value = [];
}

/** Looks for the game when the player returns to the window. He did not ask for it, so a failure is not shown. */
export async function searchAgain(): Promise<void> {
  try {
    const isWaiting = silentDisks.value.length > 0;
    const silent = isWaiting ? [] : await desktopApi.silentDisks([]); // first, as at the start
    await search();
    if (silent.length > 0) await waitForDisks(silent);
  } catch {}
}

export function select(id: string): void {
  if (id !== selectedId.value) leaveError();
  chosenId.value = id;
  changeConfig({ selectedClientId: id }).catch(showError);
}

export async function toggleFavorite(client: WowClient): Promise<void> {
  const favoriteClientId = config.value?.favoriteClientId === client.id ? null : client.id;
  await attempt(async () => {
    await changeConfig({ favoriteClientId, awayFavoriteId: null });
    showInfo(favoriteClientId ? `Set ${client.name} as default favorite` : "Cleared default favorite");
  });
}

/** Moves the client to the place of the other one. */
export function move(id: string, targetId: string): void {
  const shown = list.value.map((client) => client.id);
  // Some clients' disks may not be connected.
  const ids = [...new Set([...(config.value?.clientOrder ?? []), ...shown])];
  const target = ids.indexOf(targetId);
  const clientOrder = ids.filter((other) => other !== id);
  clientOrder.splice(target, 0, id);
  changeConfig({ clientOrder }).catch(showError);
}

export const addFolder = () =>
  attempt(async () => {
    const path = await desktopApi.pickFolder();
    if (!path) return;
    const own = list.value.filter((client) => client.manual).map((client) => client.id);
    const isKept = config.value?.customPaths.includes(path); // its disk may not be connected
    const clients = await desktopApi.addCustomWowPath(path);
    // If the chosen folder was a link, the client is in another folder, but it is new among the player's own.
    const isThere = (client: WowClient) =>
      `${client.addonsPath}/`.startsWith(`${path}/`) || (client.manual && !own.includes(client.id));
    if (!clients.some(isThere)) {
      if (!isKept) await desktopApi.removeCustomWowPath(path);
      throw `No World of Warcraft was found in ${path}.`;
    }
    await reloadConfig();
    show(clients);
    showInfo(`Added WoW folder: ${path}`);
  });

export const removeFolder = (path: string) =>
  attempt(async () => {
    show(await desktopApi.removeCustomWowPath(path));
    await reloadConfig();
  });

export const rescan = () =>
  attempt(async () => {
    await search();
    showInfo(`Found ${countLabel(list.value.length, "WoW installation")}`);
  });

export const launch = () =>
  attempt(async () => {
    if (selected.value) showInfo(await desktopApi.launchWowClient(selected.value));
  });
