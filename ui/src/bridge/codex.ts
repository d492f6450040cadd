// What the server's codex tells of the game's things, as far as more than one page shows it.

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

/** One of the maps of a dungeon. */
export interface MapFloor {
  floor: number;
  label: string;
  uiMapId: number;
}

/** A creature on a zone's map. Its place is told in hundredths of the map. */
export interface ZonePin {
  npcId: number;
  name: string;
  /** "boss", "rare" or something else. */
  kind: string;
  maxLevel: number;
  x: number;
  y: number;
}
