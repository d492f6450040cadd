import { computed, signal } from "@preact/signals";
import type { CharacterSummary } from "../../bridge/armory";
import { webApi } from "../../bridge/web";
import { afterPause, answer } from "../answer";
import { classesFor, findClass } from "./gear";
import { flavor } from "./route";

const typingPauseMs = 140;
const atMost = 40;

export const query = signal("");
const chosenClass = signal("");
/** A class that the flavor doesn't have is not looked for. */
export const className = computed(() => findClass(chosenClass.value, classesFor(flavor.value))?.name ?? "");
export const viewMode = signal<"list" | "cards">("cards");
export const results = answer<CharacterSummary[]>([]);

export function chooseClass(name: string): void {
  chosenClass.value = className.value === name ? "" : name;
}

const whenTyped = afterPause();

export function search(): void {
  const q = query.value.trim();
  const wanted = { flavor: flavor.value, q, className: className.value, limit: atMost };
  whenTyped.stop();
  if (!q && !wanted.className) return results.forget();
  void results.ask(() => whenTyped.ask(q ? typingPauseMs : 0, () => webApi.listArmoryCharacters(wanted)));
}
