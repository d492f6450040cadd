import type { CodexEdge, CodexItemDetail, CodexRecipe, QuestRow, Reagent } from "../../bridge/codex";
import { levelRange } from "../../format";
import { entryOf } from "../../state/keyed";
import { dropSamples, outOf } from "./loot";
import { isPlaced, placeText } from "./ways";
import { byWords } from "../../words";

// Makes the rows for the tabs with an entry's relations. These functions draw nothing.

/** The names of each relation, seen from its two sides, and the place of its tab. */
const relations: Record<string, [out: string, into: string, order: number]> = {
  drops: ["Drops", "Dropped By", 10],
  contains: ["Contains", "Contained In", 15],
  sells: ["Sells", "Sold By", 20],
  rewards: ["Rewards", "Reward From", 25],
  reward_choice: ["Choice Rewards", "Choice Reward", 26],
  requires: ["Requires", "Objective Of", 30],
  starts: ["Starts Quest", "Started By", 35],
  ends: ["Ends Quest", "Turned In To", 36],
  casts: ["Abilities", "Cast By NPCs", 38],
  creates: ["Creates", "Created By", 40],
  reagent: ["Reagents", "Reagent For", 45],
  teaches: ["Teaches", "Taught By", 50],
  on_use: ["On Use", "Used By Items", 55],
  on_equip: ["Equip Effect", "Equipped On", 56],
  chance_on_hit: ["Chance on Hit", "Procced By", 57],
  part_of: ["Item Set", "Set Pieces", 60],
  grants: ["Set Bonuses", "Granted By Set", 62],
  in_skill: ["Skill / Profession", "Abilities & Recipes", 65],
  disenchants_into: ["Disenchants Into", "Disenchanted From", 70],
  currency_for: ["Currency For", "Bought With", 75],
  located_in: ["Located In", "Found Here", 80],
  child_of: ["Parent", "Sub-Entries", 85],
  in_map: ["Instance / Map", "Areas", 90],
};

const spaced = (words = ""): string => words.replaceAll("_", " ");

function relationLabel(direction: CodexEdge["direction"], rel = "related"): { label: string; order: number } {
  const known = entryOf(relations, rel);
  if (known) return { label: known[direction === "out" ? 0 : 1], order: known[2] };
  const name = spaced(rel).replace(/(^|\s)\S/g, (letter) => letter.toUpperCase());
  return { label: direction === "out" ? name : `${name} (From)`, order: 95 };
}

export interface RelationRow {
  entityType: string;
  entityId: number;
  name: string;
  icon?: string;
  quality?: number;
  subName?: string;
  zoneName?: string;
  coords?: string;
  levelText?: string;
  rank?: number;
  /** The kind of the object, such as "Chest". */
  type?: string;
  faction?: string;
  profession?: string;
  reagents?: Reagent[];
  priceCopper?: number;
  craftCostCopper?: number | null;
  profitCopper?: number | null;
  dropPct?: number | null;
  sampleText?: string;
  count?: number;
  thresholdText?: string;
}

interface RelationTab {
  id: string;
  label: string;
  order: number;
  rows: RelationRow[];
}

interface Found {
  direction: CodexEdge["direction"];
  rel: string;
  row: RelationRow;
}

const coordsOf = (place: { x: number; y: number }): string => (isPlaced(place) ? placeText(place) : "");

const questRow = ({ id, name, zoneName, questLevel, reqLevel }: QuestRow): RelationRow => ({
  entityType: "quest",
  entityId: id,
  name,
  zoneName,
  levelText: questLevel || reqLevel ? `Lv ${questLevel || reqLevel}` : "",
});

const craft = ({ profession, reagents, craftCostCopper, profitCopper }: CodexRecipe) => ({
  profession,
  reagents,
  craftCostCopper,
  profitCopper,
});

function madeFrom(recipe: CodexRecipe): RelationRow {
  const { spellId, name, outputItemId, outputName, outputIcon, outputQuality, outputCount } = recipe;
  if (!(outputItemId > 0)) return { entityType: "spell", entityId: spellId, name, ...craft(recipe) };
  return {
    entityType: "item",
    entityId: outputItemId,
    name: outputName,
    icon: outputIcon,
    quality: outputQuality,
    count: outputCount,
    ...craft(recipe),
  };
}

/** The relations in an item's own record: where it comes from and what it is for. */
function ofItem(item: CodexItemDetail): Found[] {
  const into = <Entry>(
    rel: string,
    entries: Entry[] | undefined,
    row: (entry: Entry) => RelationRow,
  ): Found[] => (entries ?? []).map((entry) => ({ direction: "in", rel, row: row(entry) }));
  return [
    ...into("drops", item.droppedBy, (npc) => ({
      entityType: "npc",
      entityId: npc.npcId,
      name: npc.npcName,
      zoneName: npc.zoneName,
      rank: npc.rank,
      coords: coordsOf(npc),
      levelText: levelRange(npc.minLevel, npc.maxLevel),
      dropPct: npc.dropPct,
      sampleText: outOf(dropSamples(npc)),
    })),
    ...into("contains", item.containedIn, (object) => ({
      entityType: "object",
      entityId: object.objectId,
      name: object.objectName,
      type: object.objectType,
      zoneName: object.zoneName,
      coords: coordsOf(object),
      dropPct: object.dropPct,
      sampleText: outOf([object.dropCount, object.openSamples]),
    })),
    ...into("sells", item.soldBy, (npc) => ({
      entityType: "npc",
      entityId: npc.npcId,
      name: npc.npcName,
      subName: npc.subName,
      zoneName: npc.zoneName,
      coords: coordsOf(npc),
      faction: npc.faction,
      priceCopper: npc.priceCopper,
    })),
    ...into("rewards", item.rewardFromQuests, questRow),
    ...into("requires", item.objectiveOfQuests, questRow),
    ...into("creates", item.craftedBy, (recipe) => ({
      entityType: "spell",
      entityId: recipe.spellId,
      name: recipe.name,
      ...craft(recipe),
    })),
    ...into("reagent", item.reagentFor, madeFrom),
  ];
}

function ofEdge(edge: CodexEdge): Found {
  const { direction, rel, entityType, entityId, name, icon, quality, zoneName, samples, count, meta } = edge;
  const price = meta?.price_copper;
  const profession = meta?.profession;
  const isGrant = rel === "grants";
  const row = {
    entityType,
    entityId,
    name,
    icon,
    quality,
    zoneName,
    priceCopper: typeof price === "number" && price > 0 ? price : undefined,
    profession: typeof profession === "string" && profession ? profession : undefined,
    dropPct: samples > 0 && count > 0 ? Math.min(100, (count / samples) * 100) : undefined,
    sampleText: outOf([count, samples]),
    count: isGrant ? undefined : count,
    thresholdText: isGrant && count > 0 ? `${count} pc` : "",
  };
  return { direction, rel, row };
}

/**
 * The tabs in their order. If an item's own record and the general list have the same relation, the item's own data are
 * used.
 */
export function relationTabs(edges: readonly CodexEdge[], item?: CodexItemDetail): RelationTab[] {
  const tabs = new Map<string, RelationTab & { known: Set<string> }>();
  for (const { direction, rel, row } of [...(item ? ofItem(item) : []), ...edges.map(ofEdge)]) {
    const id = `${direction}:${rel}`;
    const fresh = { id, ...relationLabel(direction, rel), rows: [], known: new Set<string>() };
    const tab = tabs.get(id) ?? fresh;
    tabs.set(id, tab);
    const key = `${row.entityType}:${row.entityId}`;
    if (tab.known.has(key)) continue;
    tab.known.add(key);
    tab.rows.push(row);
  }
  return [...tabs.values()].sort((one, other) => one.order - other.order || byWords(one.label, other.label));
}

const linkable = ["item", "spell", "quest", "npc", "object", "area"];
export const isLinkable = ({ entityType }: RelationRow): boolean => linkable.includes(entityType);
export const typeText = ({ entityType }: RelationRow): string => spaced(entityType);
