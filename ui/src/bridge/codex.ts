// The parts of the server's codex, a database of the game's things, that the interface reads.

export type EntityKind = "item" | "spell" | "quest" | "npc" | "object" | "area";

export interface CodexItem {
  id: number;
  flavor: string;
  name: string;
  /** 0 is poor, 1 common, and so on to 7. */
  quality: number;
  icon: string;
  itemLevel: number;
  reqLevel: number;
  typeLabel: string;
  subtypeLabel: string;
  /** The game's word for the slot, such as "INVTYPE_HEAD". */
  equipLoc: string;
  sellCopper: number;
  tooltipLines: string[];
  /** Whether players have seen it in the game. */
  crowdsourced?: boolean;
  market?: { latestCopper?: number | null } | null;
}

export interface CodexSpell {
  id: number;
  name: string;
  icon: string;
  rankText: string;
  school: string;
  className: string;
  reqLevel: number;
  costText: string;
  rangeText: string;
  castTimeText: string;
  cooldownText: string;
  tooltipLines: string[];
}

// --- Searching and browsing ---

export interface CodexSearchResult {
  kind: EntityKind;
  id: number;
  name: string;
  quality: number;
  icon: string;
  /** An item's own level, or the level of the creature or quest. 0 if there is none. */
  level: number;
  reqLevel: number;
  subtitle: string;
  zone: string;
  /** If the search did not match the name, the line of the tooltip that it matched. */
  matchedLine: string;
  /** Whether a player saw it in the game. Other entries only come from the game's files. */
  crowdsourced?: boolean;
  faction: string;
  marketCopper?: number | null;
}

/** A search that many players make, offered as a button. */
export interface QuickSearch {
  kind: EntityKind | "all";
  q: string;
  label: string;
}

export interface ZoneSummary {
  zoneName: string;
  minLevel: number;
  maxLevel: number;
  isCustomForever?: boolean;
}

export interface AreaSummary {
  areaId: number;
  name: string;
  explorationLevel: number;
  parentName: string;
}

export interface FactionSummary {
  slug: string;
  name: string;
  sampleCount: number;
}

/** An item with the fields that lists show. */
export type ItemEntry = Pick<
  CodexItem,
  "id" | "name" | "quality" | "icon" | "typeLabel" | "subtypeLabel" | "itemLevel"
>;

export interface ZoneOverview {
  zoneName: string;
  pins: MapPin[];
  notableDrops: ItemEntry[];
}

// --- Entries ---

export interface Named {
  id: number;
  name: string;
}

interface Place {
  zoneName: string;
  x: number;
  y: number;
}

interface Levels {
  /** 0 if it is not known. */
  minLevel: number;
  maxLevel: number;
}

/** How often an item was found, and in how many tries. */
interface Drop {
  dropPct?: number | null;
  dropCount: number;
  killSamples: number;
  /** Only players who have the quest can find the item. Their tries are counted separately. */
  isQuestOnly?: boolean;
  questKillSamples?: number;
  questDropCount?: number;
}

interface ItemDropper extends Place, Levels, Drop {
  npcId: number;
  npcName: string;
  rank: number;
}

interface ItemContainer extends Place {
  objectId: number;
  objectName: string;
  objectType: string;
  dropPct?: number | null;
  dropCount: number;
  openSamples: number;
}

interface ItemSeller extends Place, Levels {
  npcId: number;
  npcName: string;
  subName: string;
  faction: string;
  priceCopper: number;
}

export interface QuestRow extends Named {
  questLevel: number;
  reqLevel: number;
  zoneName?: string;
}

export interface Reagent {
  itemId: number;
  name: string;
  quality: number;
  icon: string;
  count: number;
  unitCopper?: number | null;
}

export interface CodexRecipe {
  spellId: number;
  name: string;
  profession: string;
  reagents: Reagent[];
  craftCostCopper?: number | null;
  profitCopper?: number | null;
  outputItemId: number;
  outputName: string;
  outputIcon: string;
  outputQuality: number;
  outputCount: number;
}

/** The prices of one day in copper. */
type DayPrices = [day: string, low: number, high: number, close: number];

export interface ItemMarket {
  latestCopper: number;
  realm: string;
  day: string;
  qty?: number | null;
  lowCopper: number;
  highCopper: number;
  /** The oldest day comes first. */
  candles: DayPrices[];
  realms: { realm: string; ruleset: string; latestCopper: number }[];
}

export interface CodexItemDetail extends CodexItem {
  market?: ItemMarket | null;
  droppedBy?: ItemDropper[];
  containedIn?: ItemContainer[];
  soldBy?: ItemSeller[];
  rewardFromQuests?: QuestRow[];
  objectiveOfQuests?: QuestRow[];
  craftedBy?: CodexRecipe[];
  reagentFor?: CodexRecipe[];
  startsQuest?: (Named & { questLevel: number }) | null;
  /** The newest comes first. */
  revisions?: {
    versionNum: number;
    patchTag: string;
    observedAt: number;
    itemLevel: number;
    changedFields: string[];
  }[];
  comments?: CodexComment[];
}

export interface SpellRank extends Pick<
  CodexSpell,
  "id" | "rankText" | "reqLevel" | "costText" | "castTimeText" | "cooldownText" | "rangeText"
> {
  isCurrent: boolean;
}

export interface CodexSpellDetail extends CodexSpell {
  flavor: string;
  crowdsourced?: boolean;
  sampleCount: number;
  ranks?: SpellRank[];
  craftedRecipe?: Omit<CodexRecipe, "spellId"> | null;
  comments?: CodexComment[];
}

export interface CodexQuestDetail extends Named {
  flavor: string;
  faction: string;
  questLevel: number;
  reqLevel: number;
  zoneName: string;
  classNames?: string[];
  xpReward: number;
  moneyCopper: number;
  objectives: string;
  objectiveLinks?: (Named & { kind: EntityKind; count: number; quality: number; icon: string })[];
  description: string;
  choiceItems?: ItemEntry[];
  rewardItems?: ItemEntry[];
  startNpcs?: (Named & Place)[];
  endNpcs?: (Named & Place)[];
  chain?: (Named & { questLevel: number; xpReward: number; moneyCopper: number; isCurrent: boolean })[];
  chainTotalXp: number;
  chainTotalCopper: number;
  preQuests?: Named[];
  nextQuest?: Named | null;
  comments?: CodexComment[];
}

export interface LootEntry extends Drop {
  itemId: number;
  itemName: string;
  quality: number;
  icon: string;
  itemLevel: number;
  reqLevel: number;
  typeLabel: string;
  subtypeLabel: string;
  marketCopper?: number | null;
  sellCopper: number;
}

export interface VendorItem extends Omit<LootEntry, keyof Drop | "subtypeLabel" | "sellCopper"> {
  priceCopper: number;
}

interface Findable extends Named, Place {
  flavor: string;
  spawns?: (Place & { seenCount: number })[];
  loot?: LootEntry[];
  startsQuests?: QuestRow[];
  endsQuests?: QuestRow[];
  comments?: CodexComment[];
}

export interface CodexNpcDetail extends Findable, Levels {
  subName: string;
  rank: number;
  faction: string;
  classification: string;
  creatureType: string;
  maxHealth: number;
  avgValueCopper: number;
  killSamples: number;
  vendorItems?: VendorItem[];
}

export interface CodexObjectDetail extends Findable {
  objectType: string;
  openSamples: number;
}

export interface AreaNpc extends Named, Place, Levels {
  subName: string;
  rank: number;
}
export interface AreaObject extends Named {
  objectType: string;
  x: number;
  y: number;
}
export interface AreaQuest extends Named {
  zoneName: string;
  maxLevel: number;
}
export interface SubZone extends Named {
  explorationLevel: number;
}

export interface CodexAreaDetail extends Named {
  flavor: string;
  parentAreaId: number;
  parentName: string;
  explorationLevel: number;
  npcs?: AreaNpc[];
  objects?: AreaObject[];
  quests?: AreaQuest[];
  subZones?: SubZone[];
  pins?: MapPin[];
}

// --- How entries hang together ---

/** A relation between two entries of the codex, seen from one of them. */
export interface CodexEdge {
  direction: "in" | "out";
  rel: string;
  entityType: string;
  entityId: number;
  name: string;
  icon: string;
  quality: number;
  zoneName: string;
  samples: number;
  count: number;
  meta?: { price_copper?: unknown; profession?: unknown } | null;
}

export interface SpawnZone {
  zoneName: string;
  areaId: number;
  pins: MapPin[];
}

// --- What players say ---

export interface CodexComment {
  id: number;
  parentId?: number | null;
  authorUserId: number;
  authorName: string;
  authorBattletag: string;
  body: string;
  /** In seconds since 1970. */
  createdAt: number;
  updatedAt: number;
  score?: number;
  /** 1 or -1 for the player's vote, 0 if there is none. */
  viewerVote?: number;
  isDeleted?: boolean;
  patchTag?: string;
}

// --- Maps ---

export interface MapPin {
  kind: string;
  /** Above 0 if the codex has an entry for it. */
  id: number;
  name: string;
  subName: string;
  category: string;
  /** 2 and higher mean a rare creature or a boss. */
  rank: number;
  faction: string;
  /** 0 if the level is not known. */
  minLevel: number;
  maxLevel: number;
  x: number;
  y: number;
  /** The map of the dungeon, if it is known on which one this place is. */
  floor?: number;
  seenCount: number;
}

/** One of the maps of a dungeon. */
export interface MapFloor {
  floor: number;
  label: string;
  uiMapId: number;
}

/** A creature on a zone's map. `x` and `y` are percentages of the map. */
export interface ZonePin {
  npcId: number;
  name: string;
  /** "boss", "rare" or something else. */
  kind: string;
  maxLevel: number;
  x: number;
  y: number;
}
