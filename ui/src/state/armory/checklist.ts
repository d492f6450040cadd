import type { BuildSummary, EquippedItem } from "../../bridge/armory";
import type { CodexItemDetail } from "../../bridge/codex";
import { webApi } from "../../bridge/web";
import { itemCachePut } from "../codex/entries";
import { gearSlots, type GearSlot } from "./gear";

// What a character still needs to look like a build.

export interface ChecklistRow {
  meta: GearSlot;
  current: EquippedItem | undefined;
  target: EquippedItem;
  /** The item may be there, and only its enchant be missing. */
  status: "matched" | "enchant" | "upgrade";
}

const plain = (text: string): string => text.trim().toLowerCase();

export const checklist = (worn: readonly EquippedItem[], wanted: readonly EquippedItem[]): ChecklistRow[] =>
  gearSlots.flatMap((meta): ChecklistRow[] => {
    const inSlot = ({ slot }: EquippedItem) => slot === meta.slot;
    const target = wanted.find(inSlot);
    if (!target) return [];
    const current = worn.find(inSlot);
    const enchant = plain(target.enchantText);
    const isEnchanted = !enchant || enchant === plain(current?.enchantText ?? "");
    if (current?.itemId !== target.itemId) return [{ meta, current, target, status: "upgrade" }];
    return [{ meta, current, target, status: isEnchanted ? "matched" : "enchant" }];
  });

export const readBuilds = (flavor: string, className: string): Promise<BuildSummary[]> =>
  webApi.listArmoryBuilds({ flavor, className, limit: 40 });

/** Of an address only the build's code is wanted. */
export function codeIn(pasted: string): string {
  const text = pasted.trim();
  return /\/build\/([A-Za-z0-9_-]+)/.exec(text)?.[1] ?? text;
}

// --- Where an item comes from ---

const inZone = (zone = ""): string => (zone ? ` (${zone})` : "");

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

const lookedUpAtMost = 16;

/** By item. What cannot be read has no source to show. */
export async function readSources(
  rows: readonly ChecklistRow[],
  flavor: string,
): Promise<Map<number, string>> {
  const ids = rows.filter(({ status }) => status === "upgrade").map(({ target }) => target.itemId);
  const wanted = ids.filter((id) => id > 0).slice(0, lookedUpAtMost);
  const read = async (id: number): Promise<[number, string]> => {
    const item = await webApi.getCodexItem<CodexItemDetail>(id, flavor).catch(() => null);
    if (item) itemCachePut(item);
    return [id, item ? sourceOf(item) : ""];
  };
  return new Map(await Promise.all(wanted.map(read)));
}
