import { signal } from "@preact/signals";
import type { BossKills, BossParse, LootHistory, SharedString } from "../../bridge/armory";
import { getJson, send } from "../../bridge/http";
import { getList, siteAddress, withQuery } from "../../bridge/web";
import { loggedIn } from "../account";
import { copyText } from "../clipboard";
import { draftIn, type Draft } from "../drafts";
import { attempt } from "../toast";

// Additional data of the server about a character. If something cannot be loaded, nothing is shown for it.

export interface CharacterPlace {
  flavor: string;
  /** The form that is used in addresses. */
  realm: string;
  name: string;
}

const pathOf = ({ flavor, realm, name }: CharacterPlace, what: string, more: Record<string, string> = {}) =>
  withQuery(
    `/api/v1/armory/character/${encodeURIComponent(realm || "pvp")}/${encodeURIComponent(name)}/${what}`,
    { flavor, ...more },
  );

const readList = <Row>(path: string, name: string): Promise<Row[]> =>
  getList<Row>(path, name).catch(() => []);

export const readParses = (place: CharacterPlace) => readList<BossParse>(pathOf(place, "parses"), "parses");
export const readKills = (place: CharacterPlace) => readList<BossKills>(pathOf(place, "kills"), "bosses");

export const noLoot: LootHistory = { awards: [], activeReserves: [] };
export const readLoot = (place: CharacterPlace): Promise<LootHistory> =>
  getJson<Partial<LootHistory>>(pathOf(place, "loot")).then(
    (given) => ({ ...noLoot, ...given }),
    () => noLoot,
  );
export const lootExport = (place: CharacterPlace, format: "csv" | "json"): string =>
  siteAddress(pathOf(place, "loot", { format }));

// --- Macros and settings that players pass on ---

export const stringKinds = [
  ["macro", "Macro"],
  ["weakaura", "WeakAura"],
  ["plater", "Plater"],
  ["elvui", "ElvUI"],
  ["mrt", "MRT Note"],
] as const;
type StringKind = (typeof stringKinds)[number][0];

export const readStrings = (flavor: string, className: string): Promise<SharedString[]> =>
  getList<SharedString>(withQuery("/api/v1/strings", { flavor, class: className }), "strings").catch(
    () => [],
  );

/** Tells the server that a text was copied. Nobody has to wait for the answer. */
export async function copyString({ id, bodyText }: SharedString): Promise<boolean> {
  const isCopied = await copyText(bodyText);
  if (isCopied) send("POST", `/api/v1/strings/${id}/copy`).catch(() => {});
  return isCopied;
}

interface NewString {
  kind: StringKind;
  title: string;
  bodyText: string;
}

/** The text that the player is about to share for a class. */
export const newStringFor = (flavor: string, className: string): Draft<NewString> =>
  draftIn(`string ${flavor} ${className}`, { kind: "macro", title: "", bodyText: "" });

/**
 * The number of texts that were published. Pages watch it, so that they show a new text that was still being sent when
 * they were opened.
 */
export const published = signal(0);

export const publishString = (flavor: string, className: string): Promise<boolean> =>
  newStringFor(flavor, className).send((string) =>
    attempt(async () => {
      if (!loggedIn.value) throw "Sign in with Battle.net to publish strings.";
      await send("POST", "/api/v1/strings", { flavor, className, ...string, visibility: "public" });
      published.value++;
    }),
  );
