import { computed, signal } from "@preact/signals";
import type { CharacterSummary } from "../../bridge/armory";
import { webApi } from "../../bridge/web";
import { loggedIn } from "../account";
import { afterPause, answer } from "../answer";
import { classesFor, findClass } from "./gear";
import { flavor, openHub } from "./route";

const typingPauseMs = 140;
const atMost = 40;

export const query = signal("");
const chosenClass = signal("");
/** If the flavor does not have a class, the search ignores the class. */
export const className = computed(() => findClass(chosenClass.value, classesFor(flavor.value))?.name ?? "");
/** Without a search, the list shows the player's own characters. */
export const isOwn = computed(() => loggedIn.value && !query.value.trim() && !className.value);
export const viewMode = signal<"list" | "cards">("cards");
export const results = answer<CharacterSummary[]>([]);

export function chooseClass(name: string): void {
  chosenClass.value = className.value === name ? "" : name;
}

export function showOwn(): void {
  query.value = chosenClass.value = "";
  openHub();
}

async function readOwn(): Promise<CharacterSummary[]> {
  const { characters = [] } = await webApi.getMyArmoryCharacters<{ characters?: CharacterSummary[] }>();
  return characters.filter((character) => character.flavor === flavor.value);
}

const whenTyped = afterPause();

/** What the page asks the server now, or null if it asks for nothing. */
function question(): (() => Promise<CharacterSummary[]>) | null {
  const q = query.value.trim();
  const wanted = { flavor: flavor.value, q, className: className.value, limit: atMost };
  if (isOwn.value) return readOwn;
  return q || wanted.className ? () => webApi.listArmoryCharacters(wanted) : null;
}

export function search(): void {
  const ask = question();
  whenTyped.stop();
  if (!ask) return results.forget();
  void results.ask(() => whenTyped.ask(query.value.trim() ? typingPauseMs : 0, ask));
}

export function searchAgain(): void {
  const ask = question();
  if (ask) void results.renew(ask);
}
