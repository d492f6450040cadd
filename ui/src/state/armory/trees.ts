import classicTrees from "../../../../data/talents.json";
import { legacyPerks, legacyPresets, presets } from "../../../../data/armory.json";
import type { Ranks } from "../../bridge/armory";
import { expansionOf, isFirstGame } from "../../bridge/flavors";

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

const classTrees = classicTrees as unknown as Record<string, TalentTree[]>;
const classPresets = presets as unknown as Record<string, TalentPreset[]>;

/** Trees of the first game. Later games have other talents, which are not in these tables. */
export const hasTreesFor = isFirstGame;

/** Since Mists of Pandaria, characters choose a specialization and do not spend points in trees. */
export const hasPointsInTrees = (flavor: string): boolean => expansionOf(flavor) < 5;

const keyOf = (className: string): string => className.trim().toLowerCase();

export const treesOf = (className: string): TalentTree[] =>
  classTrees[keyOf(className)] ?? classTrees["warrior"]!;
export const presetsOf = (className: string): TalentPreset[] => classPresets[keyOf(className)] ?? [];

/** Perks of WoW Forever. Every class has the same ones. */
export const legacyPerkTrees = legacyPerks as TalentTree[];
export const legacyPerkPresets = legacyPresets as unknown as TalentPreset[];

export const nodeKey = ({ tier, col }: Pick<TalentNode, "tier" | "col">): string => `${tier}:${col}`;
export const nodeAt = (tree: TalentTree | undefined, key: string): TalentNode | undefined =>
  tree?.nodes.find((node) => nodeKey(node) === key);

/** The talents in the order in which players fill a tree: from the top, and from left to right. */
export const inReadingOrder = ({ nodes }: TalentTree): TalentNode[] =>
  [...nodes].sort((one, other) => one.tier - other.tier || one.col - other.col);
