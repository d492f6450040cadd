// What the server's armory tells of characters and builds: the fields that the interface reads and writes.

export interface EquippedItem {
  /** The game's number of the place where it is worn. */
  slot: number;
  itemId: number;
  name: string;
  quality: number;
  itemLevel: number;
  reqLevel: number;
  icon: string;
  /** The game's word for where it fits, such as "INVTYPE_HEAD". */
  equipLoc: string;
  typeLabel: string;
  subtypeLabel: string;
  enchantId: number;
  /** In the player's words, such as "+30 Spell Power". */
  enchantText: string;
  tooltipLines: string[];
}

/** The points of each talent by its place, "tier:col". */
export type Ranks = Record<string, number>;

export interface TreeAllocation {
  name: string;
  icon: string;
  points: number;
  ranks: Ranks;
}

/** One point, as it was spent. */
export interface PointOrderEntry {
  treeIdx: number;
  key: string;
}

export interface TalentBuild {
  specName: string;
  /** The points of each tree: "31 / 20 / 0". */
  summary: string;
  trees: TreeAllocation[];
  pointOrder: PointOrderEntry[];
  legacySummary: string;
  legacyTrees: TreeAllocation[];
  legacyOrder: PointOrderEntry[];
}

/** Talents as they come from outside: whatever an add-on or an older program wrote. */
export type ForeignTalents = Partial<Omit<TalentBuild, "trees" | "legacyTrees">> & {
  trees?: Partial<TreeAllocation>[];
  legacyTrees?: Partial<TreeAllocation>[];
};

export interface StatBlock {
  health: number;
  power: number;
  powerType: string;
  armor: number;
  strength: number;
  agility: number;
  stamina: number;
  intellect: number;
  spirit: number;
  attackPower: number;
  spellPower: number;
  healingPower: number;
  critPct: number;
  spellCritPct: number;
  hitPct: number;
  hastePct: number;
  mp5: number;
  defense: number;
  dodgePct: number;
  parryPct: number;
  blockPct: number;
}
