import type {
  ArmoryBuild,
  ArmoryCharacter,
  EquippedItem,
  GearSheet,
  StatBlock,
  TalentBuild,
} from "../../bridge/armory";
import { normalizeFlavor } from "../../bridge/flavors";
import { webApi } from "../../bridge/web";
import { withoutEnchant } from "../tooltip-stats";
import { averageItemLevel, maxLevelFor } from "./gear";
import { estimateCharacterStats } from "./stats";
import { spentIn, talentsOf } from "./talents";

const unknownItem: EquippedItem = {
  slot: 0,
  itemId: 0,
  name: "",
  quality: 1,
  itemLevel: 0,
  reqLevel: 0,
  icon: "",
  equipLoc: "",
  typeLabel: "",
  subtypeLabel: "",
  enchantId: 0,
  enchantText: "",
  tooltipLines: [],
};

/** A character or a build in which every field has a value. */
export interface Sheet {
  flavor: string;
  className: string;
  race: string;
  /** Skyborne can belong to both factions. For other races the server may not have the faction. */
  faction: string;
  level: number;
  equipment: EquippedItem[];
  talents: TalentBuild;
  averageLevel: number;
  stats: Partial<StatBlock>;
  /** Set if the numbers were calculated from the gear and do not come from the game. */
  isEstimate: boolean;
}

const some = (value: number | null | undefined): boolean => (value ?? 0) > 0;

function sheetOf(given: GearSheet, isBuild: boolean): Sheet {
  const className = given.className?.trim() || "Warrior";
  const level = given.level || maxLevelFor(given.flavor);
  const items = (given.equipment ?? []).map((item) => ({ ...unknownItem, ...item }));
  // In a build, the tooltips do not contain the enchant. A line that looks like it belongs to the item itself and must
  // stay.
  const equipment = isBuild ? items : items.map(withoutEnchant);
  const stats = given.stats ?? {};
  // If a build has no health, its game's formulas are not known. Then the numbers are calculated from the gear again.
  const isTold = some(stats.health) || (!isBuild && (some(stats.stamina) || some(stats.armor)));
  return {
    flavor: normalizeFlavor(given.flavor),
    className,
    race: given.race || "Human",
    faction: given.faction ?? "",
    level,
    equipment,
    talents: talentsOf(given.flavor, className, given.talents),
    averageLevel: given.avgItemLevel || averageItemLevel(equipment),
    stats: isTold ? stats : estimateCharacterStats(className, level, equipment, given.flavor),
    isEstimate: !some(stats.health) && !some(stats.stamina),
  };
}

export const hasLegacy = ({ flavor, talents }: Pick<Sheet, "flavor" | "talents">): boolean =>
  flavor === "forever" || spentIn(talents.legacyTrees) > 0;

export interface Shown<Record> {
  record: Record;
  sheet: Sheet;
}

const shown = <Record extends GearSheet>(record: Record, isBuild = false): Shown<Record> => ({
  record,
  sheet: sheetOf(record, isBuild),
});

export const readCharacter = async (realm: string, name: string, flavor: string) =>
  shown(await webApi.getArmoryCharacter<ArmoryCharacter>(realm, name, flavor));

export const readBuild = async (code: string) => shown(await webApi.getArmoryBuild<ArmoryBuild>(code), true);

/** How long ago a character was uploaded. */
export function syncedAgo(seconds: number | null | undefined): string {
  if (!seconds) return "Recently";
  const age = Math.max(0, Date.now() / 1000 - seconds);
  if (age < 60) return "Just now";
  if (age < 3600) return `${Math.floor(age / 60)}m ago`;
  return age < 86_400 ? `${Math.floor(age / 3600)}h ago` : `${Math.floor(age / 86_400)}d ago`;
}
