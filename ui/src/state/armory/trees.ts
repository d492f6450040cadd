import classicTrees from "../../../../data/talents.json";
import { legacyPerks, legacyPresets, presets } from "../../../../data/armory.json";
import type { Ranks } from "../../bridge/armory";
import { expansionOf, isFirstGame } from "../../bridge/flavors";

export interface TalentNode {
  /** The row, from 0. Each takes five more points in the tree. */
  tier: number;
  col: number;
  name: string;
  maxRank: number;
  /** The place of the talent that must be full before. */
  req?: string;
  /** Reserved by the game; nothing is known of it, and it takes no points. */
  unknown?: boolean;
  icon: string;
  /** What grows with the rank is written as "1/2/3". */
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
  /** One for each tree. */
  trees: Ranks[];
}

const classTrees = classicTrees as unknown as Record<string, TalentTree[]>;
const classPresets = presets as unknown as Record<string, TalentPreset[]>;

/** Later games have talents of their own, which are not among these. */
export const hasTreesFor = isFirstGame;

/** Since Mists of Pandaria a character has a specialization in place of points in trees. */
export const hasPointsInTrees = (flavor: string): boolean => expansionOf(flavor) < 5;

const keyOf = (className: string): string => className.trim().toLowerCase();

export const treesOf = (className: string): TalentTree[] =>
  classTrees[keyOf(className)] ?? classTrees["warrior"]!;
export const presetsOf = (className: string): TalentPreset[] => classPresets[keyOf(className)] ?? [];

/** Perks of WoW Forever, which every class has. */
export const legacyPerkTrees = legacyPerks as TalentTree[];
export const legacyPerkPresets = legacyPresets as unknown as TalentPreset[];

export const nodeKey = ({ tier, col }: Pick<TalentNode, "tier" | "col">): string => `${tier}:${col}`;
export const nodeAt = (tree: TalentTree | undefined, key: string): TalentNode | undefined =>
  tree?.nodes.find((node) => nodeKey(node) === key);

/** As a player fills a tree: from the top, and from the left. */
export const inReadingOrder = ({ nodes }: TalentTree): TalentNode[] =>
  [...nodes].sort((one, other) => one.tier - other.tier || one.col - other.col);
