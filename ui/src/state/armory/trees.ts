import { legacyPerks, legacyPresets, presets } from "../../../../data/armory.json";
import eraTrees from "../../../../data/talents/era.json";
import foreverTrees from "../../../../data/talents/forever.json";
import type { Ranks } from "../../bridge/armory";
import { flavorInfo, type ByGame } from "../../bridge/flavors";
import { games, type Game } from "../../bridge/records";

export interface TalentNode {
  /** The row, starting with 0. Each further row needs five more points in the tree. */
  tier: number;
  col: number;
  name: string;
  maxRank: number;
  /** The place of the talent that must be full first. */
  req?: string;
  /** Reserved by the game. Nothing is known about such a perk, and it takes no points. */
  unknown?: boolean;
  icon: string;
  /** The description. Values that grow with the rank are written as "1/2/3". */
  desc: string;
}

export interface TalentTree {
  name: string;
  role: string;
  icon: string;
  nodes: TalentNode[];
}

export interface TalentPreset {
  label: string;
  summary: string;
  /** The ranks of each tree. */
  trees: Ranks[];
}

/** What is known about a game's talents, by class. */
interface GameTalents {
  trees: Record<string, TalentTree[]>;
  presets: Record<string, TalentPreset[]>;
}

const talentsByGame: ByGame<GameTalents | null> = {
  retail: null,
  mists: null,
  burning_crusade: null,
  forever: { trees: foreverTrees, presets: presets.forever as unknown as GameTalents["presets"] },
  era: { trees: eraTrees, presets: presets.era as unknown as GameTalents["presets"] },
};

export const gamesWithTrees = (Object.keys(talentsByGame) as Game[]).filter((game) => talentsByGame[game]);
export const hasTreesFor = (flavor: string): boolean => gamesWithTrees.includes(flavorInfo(flavor).game);

/** Since Mists of Pandaria, characters choose a specialization and do not spend points in trees. */
export const hasPointsInTrees = (game: Game): boolean => games[game].expansion < 5;

const keyOf = (className: string): string => className.trim().toLowerCase();

/** The trees of a class in this game. Empty if the program does not have them. */
export function treesIn(game: Game, className: string): TalentTree[] {
  const trees = talentsByGame[game]?.trees;
  return trees?.[keyOf(className)] ?? trees?.["warrior"] ?? [];
}
export const treesOf = (flavor: string, className: string): TalentTree[] =>
  treesIn(flavorInfo(flavor).game, className);
export const presetsOf = (flavor: string, className: string): TalentPreset[] =>
  talentsByGame[flavorInfo(flavor).game]?.presets[keyOf(className)] ?? [];

/** Perks of WoW Forever. Every class has the same ones. */
export const legacyPerkTrees = legacyPerks as TalentTree[];
export const legacyPerkPresets = legacyPresets as unknown as TalentPreset[];

export const nodeKey = ({ tier, col }: Pick<TalentNode, "tier" | "col">): string => `${tier}:${col}`;
export const nodeAt = (tree: TalentTree | undefined, key: string): TalentNode | undefined =>
  tree?.nodes.find((node) => nodeKey(node) === key);

/** The talents in the order in which players fill a tree: from the top, and from left to right. */
export const inReadingOrder = ({ nodes }: TalentTree): TalentNode[] =>
  [...nodes].sort((one, other) => one.tier - other.tier || one.col - other.col);
