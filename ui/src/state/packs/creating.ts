import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { ExportedAddonEntry } from "../../bridge/records";
import { countLabel } from "../../format";
import { rows } from "../addons/installed";
import { addonKey, isOfCatalogue } from "../addons/rows";
import { selected } from "../clients";
import { copyAloud } from "../clipboard";
import * as overlays from "../overlays";
import { attempt, showInfo } from "../toast";
import { cardOf, codeOf, elsewhere, keep } from "./packs";
import { openPublishForm } from "./publishing";

// --- From what is installed ---

export const newName = signal("");
export const newTagline = signal("");
const left = signal<ReadonlySet<string>>(new Set());

/** The installed add-ons that a friend can get as well. */
export const shareable = computed(() => rows.value.filter(isOfCatalogue));
export const isIncluded = (addon: ExportedAddonEntry): boolean => !left.value.has(addonKey(addon));

export function include(addon: ExportedAddonEntry, isWanted: boolean): void {
  const next = new Set(left.value);
  if (isWanted) next.delete(addonKey(addon));
  else next.add(addonKey(addon));
  left.value = next;
}

export function openCreate(): void {
  newName.value = `${selected.value?.name} Setup`;
  newTagline.value = "";
  left.value = new Set();
  overlays.open("createPack");
}

type AfterCreation = "keep" | "copy" | "publish";

export const create = (next: AfterCreation) =>
  attempt(async () => {
    const { name: game, flavor } = selected.value!;
    const addons = shareable.value
      .filter(isIncluded)
      .map(({ provider, externalId, name }) => ({ provider, externalId, name }));
    if (addons.length === 0) throw "Select at least one addon to include in the pack.";
    const name = newName.value.trim() || `${game} Setup`;
    const tagline =
      newTagline.value.trim() || `Custom ${game} loadout (${countLabel(addons.length, "addon")})`;
    const pack = await keep("custom", { name, tagline, flavor, addons });
    overlays.close("createPack");
    if (next === "keep") showInfo(`Saved custom pack "${name}"`);
    if (next === "copy")
      await copyAloud(await codeOf(pack), `Saved "${name}" and copied share code to clipboard`);
    if (next === "publish") openPublishForm(cardOf(pack));
  });

// --- A friend's code ---

export const importText = signal("");

export function openImport(): void {
  importText.value = "";
  overlays.open("importPack");
}

export const importPack = () =>
  attempt(async () => {
    const { name, tagline, flavor, addons } = await desktopApi.parseAddonPack(importText.value);
    if (addons.length === 0) throw "That share code doesn't contain any downloadable addons.";
    const pack = await keep("imported", {
      name: name?.trim() || "Shared Community Pack",
      tagline: tagline?.trim() || `Imported loadout (${countLabel(addons.length, "addon")})`,
      flavor,
      addons,
    });
    overlays.close("importPack");
    showInfo(`Saved "${pack.name}" to your Starter Packs${elsewhere(pack)}`);
  });
