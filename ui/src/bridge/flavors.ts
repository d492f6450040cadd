import type { Flavor } from "./records";

export interface FlavorInfo {
  id: string;
  slug: string;
  label: string;
  shortLabel: string;
  patchTag: string;
}

/** The flavors that the service knows. The first row stands for whatever is none of them. */
export const flavors = [
  { id: "forever", slug: "forever", label: "WoW Forever", shortLabel: "WoW Forever", patchTag: "1.60" },
  { id: "classic_era", slug: "classic", label: "Classic Era", shortLabel: "Classic Era", patchTag: "1.15" },
  {
    id: "classic_anniversary",
    slug: "tbc",
    label: "Classic: Burning Crusade",
    shortLabel: "Burning Crusade",
    patchTag: "2.5",
  },
  {
    id: "classic",
    slug: "mop",
    label: "Classic: Mists of Pandaria",
    shortLabel: "Mists of Pandaria",
    patchTag: "5.5",
  },
  { id: "retail", slug: "retail", label: "Retail", shortLabel: "Retail", patchTag: "12.0" },
] as const satisfies readonly FlavorInfo[];

/** Whose rules, items and spells a client has. Test realms play one of these games. */
export type Game = (typeof flavors)[number]["id"];

/** What differs between the games. A list of this type that lacks one does not compile. */
export type ByGame<Value> = Readonly<Record<Game, Value>>;

/** A flavor of the core without a row is a test realm of one that has. */
const testRealms: Record<Exclude<Flavor, Game | "unknown">, Game> = {
  classic_ptr: "classic",
  retail_ptr: "retail",
  retail_beta: "retail",
};

/** Other names for the flavors, as links, realms and older data write them. */
const aliases: Record<string, Game> = {
  ...testRealms,
  "classic-era": "classic_era",
  vanilla: "classic_era",
  "classic-anniversary": "classic_anniversary",
  anniversary: "classic_anniversary",
  tbc: "classic_anniversary",
  bcc: "classic_anniversary",
  mop: "classic",
  "mop-classic": "classic",
  mists: "classic",
  mainline: "retail",
};

const rowOf = (flavor: string | null | undefined) => {
  const name = (flavor ?? "").trim().toLowerCase();
  return flavors.find(({ id }) => id === (aliases[name] ?? name));
};

/** Undefined for a client of an unknown kind: nothing that is known about a game is true there. */
export const gameOf = (flavor: string | null | undefined): Game | undefined => rowOf(flavor)?.id;
/** Nothing for a client of an unknown kind. */
export function inGame<Value>(values: ByGame<Value>, flavor: string | null | undefined): Value | undefined {
  const game = gameOf(flavor);
  return game && values[game];
}
export const flavorInfo = (flavor: string | null | undefined): FlavorInfo => rowOf(flavor) ?? flavors[0];

export const normalizeFlavor = (flavor: string | null | undefined): string => flavorInfo(flavor).id;
export const flavorSlug = (flavor: string | null | undefined): string => flavorInfo(flavor).slug;
/** Whose rules the flavor has: 1 are those of the first game, 2 of Burning Crusade, and so on. */
export const expansionOf = (flavor: string | null | undefined): number =>
  Math.floor(Number(flavorInfo(flavor).patchTag));
/** What was written for level 60 is true there, and in no later game. */
export const isFirstGame = (flavor: string | null | undefined): boolean => expansionOf(flavor) === 1;
