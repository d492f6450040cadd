import { computed, signal, type Signal } from "@preact/signals";
import type { ArmoryBuildSave } from "../../bridge/armory";
import { flavorSlug, normalizeFlavor } from "../../bridge/flavors";
import { siteAddress } from "../../bridge/web";
import { serviceFlavor } from "../clients";
import { copyAloud } from "../clipboard";
import { choicesOfPage } from "../keyed";
import { openInCodex } from "../page";

/** What the planner begins with: a character, or a build of the player's own or of somebody else. */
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

/** What is shown may be of another flavor than the selected client. */
export const flavor = computed(() => normalizeFlavor(armoryRoute.value.flavor ?? serviceFlavor.value));

/** What a player has chosen on a page of the armory is found again after a look elsewhere. */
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

/** WoW Forever writes names like words of an address; elsewhere they stay as they are. */
export const nameInPath = (ofFlavor: string, name: string): string =>
  normalizeFlavor(ofFlavor) === "forever" ? name.trim().toLowerCase().replace(/\s+/g, "-") : name.trim();

export const characterWebPath = (ofFlavor: string, realm: string, name: string): string =>
  `/${flavorSlug(ofFlavor)}/armory/character/` +
  `${encodeURIComponent(realm.trim())}/${encodeURIComponent(nameInPath(ofFlavor, name))}`;

export const buildWebPath = (ofFlavor: string, code: string): string =>
  `/${flavorSlug(ofFlavor)}/armory/build/${encodeURIComponent(code)}`;

export const copyLink = (path: string, told = "Public Armory link copied!") =>
  copyAloud(siteAddress(path), told);
