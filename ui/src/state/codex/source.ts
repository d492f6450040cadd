import type { CodexItemDetail } from "../../bridge/codex";

const inZone = (zone = ""): string => (zone ? ` (${zone})` : "");

/**
 * Describes in a few words where an item comes from: the creature that drops it most often, else a quest, else a
 * vendor.
 */
export function sourceOf({ droppedBy, rewardFromQuests, soldBy }: Partial<CodexItemDetail>): string {
  const [drop] = droppedBy ?? [];
  const [quest] = rewardFromQuests ?? [];
  const [seller] = soldBy ?? [];
  if (drop) {
    const chance = drop.dropPct ? ` · ${drop.dropPct.toFixed(1)}%` : "";
    return `Drops: ${drop.npcName}${inZone(drop.zoneName)}${chance}`;
  }
  if (quest) return `Quest: ${quest.name}${inZone(quest.zoneName)}`;
  return seller ? `Vendor: ${seller.npcName}${inZone(seller.zoneName)}` : "";
}
