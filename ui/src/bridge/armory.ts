import type { Game } from "./records";

// The parts of characters and builds on the server's armory pages that the interface reads and writes.

export interface EquippedItem {
  /** The game's number for the slot in which the item is worn. */
  slot: number;
  itemId: number;
  name: string;
  quality: number;
  itemLevel: number;
  reqLevel: number;
  icon: string;
  /** The game's name for the slot, such as "INVTYPE_HEAD". */
  equipLoc: string;
  typeLabel: string;
  subtypeLabel: string;
  enchantId: number;
  /** The text that players know, such as "+30 Spell Power". */
  enchantText: string;
  tooltipLines: string[];
}

/** The points in each talent. The keys are the talents' places, "tier:col". */
export type Ranks = Record<string, number>;

export interface TreeAllocation {
  name: string;
  icon: string;
  points: number;
  ranks: Ranks;
}

/** One talent point, in the order in which the player spent them. */
export interface PointOrderEntry {
  treeIdx: number;
  key: string;
}

export interface TalentBuild {
  /** The game whose talents these are. */
  game: Game;
  /** Set if the talents that came do not exist in this game, but in another one. Then there are no points. */
  cameFrom?: Game;
  specName: string;
  /** The points in the three talent trees, such as "31 / 20 / 0". */
  summary: string;
  trees: TreeAllocation[];
  pointOrder: PointOrderEntry[];
  legacySummary: string;
  legacyTrees: TreeAllocation[];
  legacyOrder: PointOrderEntry[];
}

/** Talents from outside. They may have any form that an add-on or another program wrote. */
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
  /** Statistics that only exist in later games. The server does not store them. */
  masteryPct?: number;
  versatilityPct?: number;
}

/** The fields that characters and builds have in common. Old ones, and those that an add-on sent, lack some of them. */
export interface GearSheet {
  flavor: string;
  className?: string | null;
  race?: string | null;
  faction?: string | null;
  level?: number | null;
  equipment?: (Pick<EquippedItem, "slot" | "itemId"> & Partial<EquippedItem>)[] | null;
  talents?: ForeignTalents | null;
  stats?: Partial<StatBlock> | null;
  avgItemLevel?: number | null;
  specName?: string | null;
}

export interface CharacterSummary {
  flavor: string;
  realmSlug: string;
  realm: string;
  name: string;
  className: string;
  race: string;
  specName: string;
  guildName: string;
  level: number;
  avgItemLevel: number;
  avatarUrl: string;
}

export interface Profession {
  name: string;
  rank: number;
  maxRank: number;
}

export interface PvpStanding {
  rank: number;
  rankName: string;
  lifetimeKills: number;
  lifetimeHighestRank: number;
  yesterdayKills: number;
  yesterdayHonor: number;
}

export interface Reputation {
  name: string;
  /** From 1 (hated) to 8 (exalted). */
  standingId: number;
  barMin: number;
  barMax: number;
  barValue: number;
}

export interface ArmoryCharacter extends GearSheet {
  name: string;
  realm: string;
  realmSlug?: string | null;
  guildName?: string | null;
  title?: string | null;
  avatarUrl?: string | null;
  renderUrl?: string | null;
  /** In seconds since 1970. */
  syncedAt?: number | null;
  /** "bnet" if the data came from Battle.net. Any other value means that they came from the companion. */
  source?: string | null;
  professions?: Profession[] | null;
  pvp?: Partial<PvpStanding> | null;
  reputations?: Reputation[] | null;
}

export interface ArmoryBuild extends GearSheet {
  code: string;
  title: string;
  notes?: string | null;
  authorName?: string | null;
  views?: number | null;
  isOwner?: boolean | null;
}

export interface BuildSummary {
  code: string;
  title: string;
  specName: string;
  className: string;
  avgItemLevel: number;
}

/** A build in the form in which it is published. */
export interface ArmoryBuildSave {
  /** Null if the server does not have the build yet. */
  code: string | null;
  flavor: string;
  title: string;
  notes: string;
  className: string;
  race: string;
  faction: string;
  level: number;
  equipment: EquippedItem[];
  talents: ForeignTalents;
  stats: StatBlock;
}

// --- What is known of a character beside its gear ---

export interface BossParse {
  encounterId: number;
  bossName: string;
  zoneName: string;
  bestParse: number;
  specName: string;
  role: string;
  kills: number;
  fastestKillMs: number;
  bestDps: number;
  bestHps: number;
  bestReportCode: string;
  bestFightId: number;
}

export interface BossKills {
  bossName: string;
  zoneName: string;
  kills: number;
  bestDurationMs: number;
}

export interface LootHistory {
  awards: {
    id: number;
    itemId: number;
    itemName: string;
    bossName: string;
    note: string;
    awardedAt: number;
  }[];
  activeReserves: { eventId: number; srItem: string; srItemId: number; eventTitle: string; status: string }[];
}

/** A macro or an add-on's settings, as a text that players share. */
export interface SharedString {
  id: number;
  title: string;
  kind: string;
  authorName: string;
  version: number;
  downloads: number;
  bodyText: string;
}
