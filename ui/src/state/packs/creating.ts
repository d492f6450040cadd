import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { CommunityPackSummary, CustomAddonPack, ExportedAddonEntry } from "../../bridge/records";
import { countLabel } from "../../format";
import { rows } from "../addons/installed";
import { addonKey, isOfCatalogue } from "../addons/rows";
import { selected, selectedId } from "../clients";
import { copyAloud } from "../clipboard";
import { reloadConfig } from "../config";
import { draftIn } from "../drafts";
import * as overlays from "../overlays";
import { attempt, showInfo } from "../toast";
import { during } from "../work";
import { cardOf, codeOf, customPacks, keep, save, type PackCard } from "./packs";
import { canRenew, openPublishForm, recounted, whenSignedIn } from "./publishing";

// --- From what is installed ---

/** The fields that the player fills in for a new pack. */
export const newPack = () =>
  draftIn(`new pack ${selectedId.value}`, { name: `${selected.value?.name} Setup`, tagline: "" });

/** The player's pack whose add-ons are being changed; null for a new pack. */
export const changed = signal<CustomAddonPack | null>(null);
/**
 * The add-ons that the player ticked or cleared. All others are ticked if the pack has them; in a new pack, all are.
 */
const ticks = signal<Readonly<Record<string, boolean>>>({});

/**
 * The add-ons that other players can install, too: the installed ones that are in a catalogue, and those that are
 * already in the pack.
 */
export const shareable = computed<ExportedAddonEntry[]>(() => {
  const installed = rows.value.filter(isOfCatalogue);
  const isInstalled = (addon: ExportedAddonEntry) =>
    installed.some((row) => addonKey(row) === addonKey(addon));
  return [...(changed.value?.addons ?? []).filter((addon) => !isInstalled(addon)), ...installed];
});

const wasIncluded = (addon: ExportedAddonEntry) =>
  changed.value?.addons.some((other) => addonKey(other) === addonKey(addon)) ?? true;
export const isIncluded = (addon: ExportedAddonEntry): boolean =>
  ticks.value[addonKey(addon)] ?? wasIncluded(addon);

export function include(addon: ExportedAddonEntry, isWanted: boolean): void {
  ticks.value = { ...ticks.value, [addonKey(addon)]: isWanted };
}

function openChoice(pack: CustomAddonPack | null): void {
  changed.value = pack;
  ticks.value = {};
  overlays.open("createPack");
}

export const openCreate = (): void => openChoice(null);

/** Starts publishing a pack. If the player has published it before, the add-ons can be changed first. */
export const openUpload = (pack: PackCard): void =>
  whenSignedIn(() => (pack.own && canRenew(pack.own) ? openChoice(pack.own) : openPublishForm(pack)));

function chosen(): ExportedAddonEntry[] {
  const addons = shareable.value
    .filter(isIncluded)
    .map(({ provider, externalId, name }) => ({ provider, externalId, name }));
  if (addons.length === 0) throw "Select at least one addon to include in the pack.";
  return addons;
}

type AfterCreation = "keep" | "copy" | "publish";

export async function create(next: AfterCreation): Promise<void> {
  const { name: game, flavor } = selected.value!;
  const closeForm = overlays.closerOf("createPack");
  let pack!: CustomAddonPack;
  const isKept = await newPack().send((written) =>
    attempt(async () => {
      const addons = chosen();
      const name = written.name.trim() || `${game} Setup`;
      const tagline =
        written.tagline.trim() || `Custom ${game} loadout (${countLabel(addons.length, "addon")})`;
      pack = await keep("custom", { name, tagline, flavor, addons });
    }),
  );
  if (!isKept) return;
  closeForm();
  await attempt(async () => {
    const { name } = pack;
    if (next === "keep") showInfo(`Saved custom pack "${name}"`);
    if (next === "copy")
      await copyAloud(await codeOf(pack), `Saved "${name}" and copied share code to clipboard`);
    if (next === "publish") openPublishForm(cardOf(pack));
  });
}

/** Changes the add-ons of the same pack, here and then on the server. */
export const renew = (pack: CustomAddonPack) =>
  attempt(async () => {
    const addons = chosen();
    const own = customPacks.value.find(({ id }) => id === pack.id) ?? pack; // it may just have been published
    const renewed = { ...own, addons, tagline: recounted(own.tagline, addons) };
    const closeChoice = overlays.closerOf("createPack");
    await save(renewed);
    closeChoice();
    openPublishForm(cardOf(renewed));
  });

/** Loads a version that was published from another computer. What the player ticked, cleared and wrote here stays. */
export const pullNewer = ({ id }: CommunityPackSummary) =>
  attempt(async () => {
    const closeForm = overlays.closerOf("publishPack");
    const pulled = await desktopApi.pullCommunityAddonPack(id);
    await reloadConfig();
    if (!closeForm()) return;
    changed.value = pulled;
    overlays.open("createPack");
  });

// --- A friend's code ---

export const importText = signal("");
export const importing = signal(false);

export function openImport(): void {
  importText.value = "";
  overlays.open("importPack");
}

export async function importPack(): Promise<void> {
  if (importing.value) return;
  await attempt(() => during(importing, true, importNow));
}

async function importNow(): Promise<void> {
  const closeForm = overlays.closerOf("importPack");
  const { flavor } = selected.value!; // a share code is for one game, but some add-ons are for several
  const { name, tagline, addons } = await desktopApi.parseAddonPack(importText.value);
  if (addons.length === 0) throw "That share code doesn't contain any downloadable addons.";
  const pack = await keep("imported", {
    name: name?.trim() || "Shared Community Pack",
    tagline: tagline?.trim() || `Imported loadout (${countLabel(addons.length, "addon")})`,
    flavor,
    addons,
  });
  closeForm();
  showInfo(`Saved "${pack.name}" to your Starter Packs`);
}
