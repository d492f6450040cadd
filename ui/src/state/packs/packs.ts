import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { CustomAddonPack, ExportedAddonEntry, WowClient } from "../../bridge/records";
import { countLabel, providerLabel } from "../../format";
import { isAddonInstalled } from "../addons/installed";
import { installSetup, latestOf } from "../addons/installing";
import { addonKey } from "../addons/rows";
import { selected } from "../clients";
import { copyAloud } from "../clipboard";
import { config, reloadConfig } from "../config";
import { askFirst } from "../question";
import { attempt, showInfo } from "../toast";
import { during } from "../work";
import { starterPacksFor, type PackAddon, type StarterPack } from "./starters";

/** A pack on the page: one of the player's own, one that Tallowick suggests, or one that was just downloaded. */
export interface PackCard extends StarterPack {
  /** Set if the card shows one of the player's own packs. */
  own?: CustomAddonPack;
}

const withRole = (addon: ExportedAddonEntry): PackAddon => ({
  ...addon,
  role: providerLabel(addon.provider),
});

export const cardOf = (own: CustomAddonPack): PackCard => ({
  id: own.id,
  name: own.name,
  tagline: own.tagline,
  badge: own.serverId ? "Synced" : "Custom",
  flavors: [own.flavor],
  addons: own.addons.map(withRole),
  own,
});

export const customPacks = computed(() => config.value?.customPacks ?? []);

export const cards = computed<PackCard[]>(() => {
  const flavor = selected.value?.flavor;
  if (!flavor) return [];
  const own = customPacks.value.filter((pack) => pack.flavor === flavor);
  return [...own.map(cardOf), ...starterPacksFor(flavor)];
});

// --- What of a card is installed ---

/**
 * The add-ons that the player ticked or cleared for a client, until the pack is installed. All others are ticked if
 * they are not installed yet.
 */
const ticks = signal<Readonly<Record<string, boolean>>>({});
const choiceKey = (client: WowClient | null, pack: PackCard, addon: ExportedAddonEntry) =>
  `${client?.id} ${pack.id}:${addonKey(addon)}`;

export const isChecked = (pack: PackCard, addon: ExportedAddonEntry, client = selected.value): boolean =>
  ticks.value[choiceKey(client, pack, addon)] ?? !isAddonInstalled(addon, client);
export const checkedOf = (pack: PackCard, client = selected.value): PackAddon[] =>
  pack.addons.filter((addon) => isChecked(pack, addon, client));

export function check(pack: PackCard, addon: ExportedAddonEntry, isWanted: boolean): void {
  ticks.value = { ...ticks.value, [choiceKey(selected.value, pack, addon)]: isWanted };
}

/** The pack that is being installed. There is never more than one. */
export const installing = signal("");

export const installPack = (pack: PackCard, client = selected.value): Promise<boolean> =>
  attempt(() => during(installing, pack.id, () => installNow(pack, client)));

async function installNow(pack: PackCard, client: WowClient | null): Promise<void> {
  const chosen = checkedOf(pack, client);
  const wanted = chosen.map(latestOf);
  if (!client) return;
  if (wanted.length === 0) return showInfo(`All addons of ${pack.name} are installed already`);
  const words = {
    snapshot: "pre-pack",
    doing: "Installing",
    start: `Installing ${countLabel(wanted.length, "addon")} from ${pack.name}...`,
    done: "Installed",
    where: ` from ${pack.name}`,
  };
  await installSetup(client, wanted, false, words);
  const done = chosen.map((addon) => choiceKey(client, pack, addon));
  ticks.value = Object.fromEntries(Object.entries(ticks.value).filter(([key]) => !done.includes(key)));
}

// --- The player's own packs ---

type NewPack = Pick<CustomAddonPack, "name" | "tagline" | "flavor" | "addons">;

export const codeOf = ({ flavor, name, tagline, addons }: NewPack): Promise<string> =>
  desktopApi.encodeAddonPack({
    version: 1,
    flavor,
    name,
    tagline,
    addons: addons.map(({ provider, externalId, name }) => ({ provider, externalId, name })),
  });

export async function save(pack: CustomAddonPack): Promise<void> {
  await desktopApi.saveAddonPack(pack);
  await reloadConfig();
}

/** Stores a new pack at the top of the player's own. */
export async function keep(kind: "custom" | "imported", pack: NewPack): Promise<CustomAddonPack> {
  const kept = { ...pack, id: `${kind}-${Date.now()}` };
  await save(kept);
  return kept;
}

/** The end of a message for a pack of another game, which "My Packs" does not show now. */
export const elsewhere = ({ flavor }: NewPack): string =>
  flavor === selected.value?.flavor ? "" : " of another game";

export const copyCode = (pack: PackCard) =>
  attempt(async () => {
    const { flavor } = selected.value!; // starter packs have other add-ons in each game
    await copyAloud(await codeOf({ ...pack, flavor }), `Copied share code for "${pack.name}" to clipboard`);
  });

const remove = ({ id, name }: CustomAddonPack) =>
  attempt(async () => {
    await desktopApi.deleteAddonPack(id);
    await reloadConfig();
    showInfo(`Deleted "${name}"`);
  });

export const askToRemove = (pack: CustomAddonPack): void =>
  askFirst({
    title: `Delete "${pack.name}"?`,
    text: `Its list of ${countLabel(pack.addons.length, "addon")} is gone then. The addons themselves stay installed.`,
    answer: "Delete",
    run: () => remove(pack),
  });
