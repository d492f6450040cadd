import { computed, signal, type Signal } from "@preact/signals";
import type { ArmoryBuildSave } from "../../bridge/armory";
import { flavorSlug, normalizeFlavor } from "../../bridge/flavors";
import { siteAddress } from "../../bridge/web";
import { serviceFlavor } from "../clients";
import { copyAloud } from "../clipboard";
import { choicesOfPage } from "../keyed";
import { openInCodex } from "../page";

/** What the planner starts with: a character, one of the player's own builds, or somebody else's build. */
export type PlannerSeed = Partial<Omit<ArmoryBuildSave, "stats">>;

interface ArmoryRoute {
  mode: "hub" | "character" | "build" | "planner";
  flavor?: string;
  realm?: string;
  name?: string;
  code?: string;
  seed?: PlannerSeed;
}

export const armoryRoute = signal<ArmoryRoute>({ mode: "hub" });

/** The shown character or build may be for another flavor than the selected client's. */
export const flavor = computed(() => normalizeFlavor(armoryRoute.value.flavor ?? serviceFlavor.value));

/** A choice that the player made on a page of the armory. It is still there when the player returns to that page. */
export const keptHere = <Value>(name: string, first: Value): Signal<Value> => kept(name, first);
let kept = choicesOfPage();

function go(route: ArmoryRoute): void {
  kept = choicesOfPage();
  armoryRoute.value = route;
}

export const openHub = () => go({ mode: "hub" });
export const openCharacter = (realm: string, name: string) =>
  go({ mode: "character", flavor: flavor.value, realm, name });
export const openBuild = (code: string, ofFlavor = flavor.value) =>
  go({ mode: "build", flavor: ofFlavor, code });
export const openPlanner = (seed?: PlannerSeed) => go({ mode: "planner", flavor: flavor.value, seed });
export const openItem = (id: number) => openInCodex({ kind: "item", id });

// --- The same on the web site ---

/** In WoW Forever, names are written in lower case with "-" between the words. Other games' names stay as they are. */
export const nameInPath = (ofFlavor: string, name: string): string =>
  normalizeFlavor(ofFlavor) === "forever" ? name.trim().toLowerCase().replace(/\s+/g, "-") : name.trim();

export const characterWebPath = (ofFlavor: string, realm: string, name: string): string =>
  `/${flavorSlug(ofFlavor)}/armory/character/` +
  `${encodeURIComponent(realm.trim())}/${encodeURIComponent(nameInPath(ofFlavor, name))}`;

export const buildWebPath = (ofFlavor: string, code: string): string =>
  `/${flavorSlug(ofFlavor)}/armory/build/${encodeURIComponent(code)}`;

export const copyLink = (path: string, told = "Public Armory link copied!") =>
  copyAloud(siteAddress(path), told);
