import { flavorTraits, games, type Flavor, type Game } from "./records";

/**
 * A client of the game, as the service knows it. A client has one game at a time and may move on to the next expansion.
 */
interface FlavorInfo {
  id: ServiceFlavor;
  /** The client's name in the paths of the service's pages. */
  slug: string;
  game: Game;
  label: string;
  shortLabel: string;
}

type TestRealm = "classic_ptr" | "retail_ptr" | "retail_beta";
type ServiceFlavor = Exclude<Flavor, TestRealm | "unknown">;

function rowOf(id: ServiceFlavor, slug: string): FlavorInfo {
  const { game, label } = flavorTraits[id];
  return { id, slug, game, label, shortLabel: games[game].name };
}

/** The first row is also used for clients that are not in the list. */
export const flavors = [
  rowOf("forever", "forever"),
  rowOf("classic_era", "classic"),
  rowOf("classic_anniversary", "tbc"),
  rowOf("classic", "mop"),
  rowOf("retail", "retail"),
] as const;

/** A value for each game. A list of this type does not compile if a game is missing. */
export type ByGame<Value> = Readonly<Record<Game, Value>>;

const testRealms: Record<TestRealm, ServiceFlavor> = {
  classic_ptr: "classic",
  retail_ptr: "retail",
  retail_beta: "retail",
};

/** Other names of the flavors, which links, realms and older data contain. */
const aliases: Record<string, ServiceFlavor> = {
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

const findFlavor = (flavor: string | null | undefined) => {
  const name = (flavor ?? "").trim().toLowerCase();
  return flavors.find(({ id }) => id === (aliases[name] ?? name));
};

/**
 * The client's game. Undefined for a client of an unknown kind, because no facts about a game are sure to hold there.
 */
export const gameOf = (flavor: string | null | undefined): Game | undefined => findFlavor(flavor)?.game;
/** Undefined for a client of an unknown kind. */
export function inGame<Value>(values: ByGame<Value>, flavor: string | null | undefined): Value | undefined {
  const game = gameOf(flavor);
  return game && values[game];
}
export const flavorInfo = (flavor: string | null | undefined): FlavorInfo => findFlavor(flavor) ?? flavors[0];

export const normalizeFlavor = (flavor: string | null | undefined): string => flavorInfo(flavor).id;
export const flavorSlug = (flavor: string | null | undefined): string => flavorInfo(flavor).slug;
/**
 * Whether the flavor is Classic Era or WoW Forever. What was written for level 60 holds there, and in no later game. Their
 * classes, talents and gear differ: ask `inGame` for those.
 */
export const isFirstGame = (flavor: string | null | undefined): boolean =>
  games[flavorInfo(flavor).game].expansion === 1;
