import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import { countLabel } from "../../format";
import { answer, askAloud, ownFirst } from "../answer";
import { list, selected } from "../clients";
import * as overlays from "../overlays";
import { attempt, showInfo } from "../toast";
import { during } from "../work";
import { isAddonInstalled } from "./installed";
import { installSetup, latestOf } from "./installing";
import { addonKey, isOfCatalogue, type CatalogueAddon } from "./rows";

export const sources = computed(() => list.value.filter(({ id }) => id !== selected.value?.id));
export const sourceId = signal("");
export const addons = answer<CatalogueAddon[]>([]);
export const cleanFirst = signal(false);
export const cloning = signal(false);

/**
 * The add-ons that the player ticked or cleared. All others are ticked if they are not installed yet; for a clean
 * install, all of them are.
 */
const ticks = signal<Readonly<Record<string, boolean>>>({});
export const isChecked = (addon: CatalogueAddon): boolean =>
  ticks.value[addonKey(addon)] ?? (cleanFirst.value || !isAddonInstalled(addon));
export const checked = computed(() => addons.value.filter(isChecked));

export function check(addon: CatalogueAddon, isWanted: boolean): void {
  ticks.value = { ...ticks.value, [addonKey(addon)]: isWanted };
}

export function openCloneSetup(): void {
  const [first] = sources.value;
  if (!first) return showInfo("Need at least two detected WoW clients to clone between.");
  cleanFirst.value = false;
  overlays.open("cloneSetup");
  void loadSource(first.id);
}

export async function loadSource(id: string): Promise<void> {
  const source = sources.value.find((client) => client.id === id);
  sourceId.value = id;
  addons.forget();
  ticks.value = {};
  if (!source) return;
  // Some add-ons can only be recognised by their files' content, which needs the catalogues.
  const read = async (atOnce: boolean) =>
    (await desktopApi.scanInstalledAddons(source, !atOnce)).filter(isOfCatalogue);
  await askAloud(addons, ownFirst(read));
}

export async function clone(): Promise<void> {
  const client = selected.value;
  // The list is copied now, because each installed add-on would lose its tick.
  const wanted = checked.value.map(latestOf);
  if (!client || wanted.length === 0) return;
  const words = {
    snapshot: "pre-clone",
    doing: "Cloning",
    start: `Cloning ${countLabel(wanted.length, "addon")} into ${client.name}...`,
    done: "Cloned",
  };
  const isClean = cleanFirst.value;
  overlays.close("cloneSetup");
  await attempt(() => during(cloning, true, () => installSetup(client, wanted, isClean, words)));
}
