import type { BuildSummary, EquippedItem } from "../../bridge/armory";
import type { CodexItemDetail } from "../../bridge/codex";
import { webApi } from "../../bridge/web";
import { itemCachePut } from "../codex/entries";
import { sourceOf } from "../codex/source";
import { statDeltas, type StatDelta } from "../item-stats";
import { gemsFor, itemStatTotals, socketsOf } from "../tooltip-stats";
import { attributeIn, withAttribute } from "../wearing";
import { gearSlots, type GearSlot } from "./gear";
import type { Sheet } from "./sheet";
import { estimateCharacterStats } from "./stats";

// What a character still needs to look like a build.

export interface ChecklistRow {
  meta: GearSlot;
  current: EquippedItem | undefined;
  target: EquippedItem;
  /** The item may be there, and only its enchant be missing. */
  status: "matched" | "enchant" | "upgrade";
}

const wordsIn = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}+%]+/gu) ?? [];

/** What an enchant gives. Both kinds of hit are one here: players write "+1% Hit" for either. */
function effectOf(enchantText: string, flavor: string): string {
  const totals = itemStatTotals({ enchantText }, flavor);
  return JSON.stringify({ ...totals, hitPct: Math.max(totals.hitPct, totals.spellHitPct), spellHitPct: 0 });
}

/** The game writes "Spell Damage +30" and "Minor Speed Increase" for a planner's "+30 Spell Power" and "Minor Speed". */
function hasEnchant(worn: EquippedItem, wanted: EquippedItem, flavor: string): boolean {
  if (!wanted.enchantText.trim() || (wanted.enchantId > 0 && wanted.enchantId === worn.enchantId))
    return true;
  const words = wordsIn(worn.enchantText);
  if (wordsIn(wanted.enchantText).every((word) => words.includes(word))) return true;
  const effect = effectOf(wanted.enchantText, flavor);
  return effect !== effectOf("", flavor) && effect === effectOf(worn.enchantText, flavor);
}

const itemIn = (gear: readonly EquippedItem[], place: number) => gear.find(({ slot }) => slot === place);

/** Rings and trinkets: it is the same on either finger. */
const pairs: [number, number][] = [[11, 12], [13, 14]]; // prettier-ignore

/** What is worn, with the two of a pair in the order in which more of them are where the build has them. */
function alignedWith(wanted: readonly EquippedItem[], worn: readonly EquippedItem[]): EquippedItem[] {
  const isSame = (place: number, wantedPlace: number) =>
    itemIn(worn, place) && itemIn(worn, place)?.itemId === itemIn(wanted, wantedPlace)?.itemId;
  const swapped = pairs.filter(
    ([one, other]) =>
      !isSame(one, one) && !isSame(other, other) && (isSame(one, other) || isSame(other, one)),
  );
  const places = new Map(swapped.flatMap(([one, other]) => [[one, other], [other, one]] as [number, number][])); // prettier-ignore
  return worn.map((item) => ({ ...item, slot: places.get(item.slot) ?? item.slot }));
}

export function checklist(
  worn: readonly EquippedItem[],
  wanted: readonly EquippedItem[],
  flavor: string,
): ChecklistRow[] {
  const aligned = alignedWith(wanted, worn);
  return gearSlots.flatMap((meta): ChecklistRow[] => {
    const target = itemIn(wanted, meta.slot);
    if (!target) return [];
    const current = itemIn(aligned, meta.slot);
    if (current?.itemId !== target.itemId) return [{ meta, current, target, status: "upgrade" }];
    return [{ meta, current, target, status: hasEnchant(current, target, flavor) ? "matched" : "enchant" }];
  });
}

/** Empty sockets are filled with the gems of what is worn there now. */
function withGems(item: EquippedItem, worn: readonly EquippedItem[], flavor: string): EquippedItem {
  const { own, gems, count } = socketsOf(item, flavor);
  const now = itemIn(worn, item.slot);
  if (gems.length > 0 || !now) return item;
  return { ...item, tooltipLines: [...own, ...gemsFor(count, socketsOf(now, flavor).gems)] };
}

/**
 * What the build's gear would change, both estimated for the same character: what is equal makes no difference. The
 * same item is read once, as the character's tooltips may be in another language.
 */
export function gearDeltas({ className, level, flavor, equipment }: Sheet, wanted: Sheet): StatDelta[] {
  const attribute = attributeIn(equipment, flavor);
  const filled = wanted.equipment.map((item) =>
    withGems(withAttribute(item, attribute, flavor), equipment, flavor),
  );
  const linesOf = new Map(filled.map(({ itemId, tooltipLines }) => [itemId, tooltipLines]));
  const worn = equipment.map((item) => ({
    ...item,
    tooltipLines: linesOf.get(item.itemId) ?? item.tooltipLines,
  }));
  const [now, then] = [worn, filled].map((gear) => estimateCharacterStats(className, level, gear, flavor));
  return statDeltas(now!, then!);
}

export const readBuilds = (flavor: string, className: string): Promise<BuildSummary[]> =>
  webApi.listArmoryBuilds({ flavor, className, limit: 40 });

/** Of an address only the build's code is wanted. */
export function codeIn(pasted: string): string {
  const text = pasted.trim();
  return /\/build\/([A-Za-z0-9_-]+)/.exec(text)?.[1] ?? text;
}

// --- Where an item comes from ---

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
