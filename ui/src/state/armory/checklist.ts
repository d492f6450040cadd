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

// Compares a character with a build: what is still missing.

export interface ChecklistRow {
  meta: GearSlot;
  current: EquippedItem | undefined;
  target: EquippedItem;
  /** "enchant" means that the item is right and only its enchant is missing. */
  status: "matched" | "enchant" | "upgrade";
}

const wordsIn = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}+%]+/gu) ?? [];

/** The effect of an enchant. Both kinds of hit count as one, because players write "+1% Hit" for either. */
function effectOf(enchantText: string, flavor: string): string {
  const totals = itemStatTotals({ enchantText }, flavor);
  return JSON.stringify({ ...totals, hitPct: Math.max(totals.hitPct, totals.spellHitPct), spellHitPct: 0 });
}

/**
 * The game and players use different names: "Spell Damage +30" is "+30 Spell Power", and "Minor Speed Increase" is
 * "Minor Speed".
 */
function hasEnchant(worn: EquippedItem, wanted: EquippedItem, flavor: string): boolean {
  if (!wanted.enchantText.trim() || (wanted.enchantId > 0 && wanted.enchantId === worn.enchantId))
    return true;
  const words = wordsIn(worn.enchantText);
  if (wordsIn(wanted.enchantText).every((word) => words.includes(word))) return true;
  const effect = effectOf(wanted.enchantText, flavor);
  return effect !== effectOf("", flavor) && effect === effectOf(worn.enchantText, flavor);
}

const itemIn = (gear: readonly EquippedItem[], place: number) => gear.find(({ slot }) => slot === place);

/** Rings and trinkets: it does not matter on which side they are worn. */
const pairs: [number, number][] = [[11, 12], [13, 14]]; // prettier-ignore

/**
 * The worn items. Two rings or trinkets may be exchanged, if more of them are then at the same place as in the build.
 */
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

/** Fills the item's empty sockets with the gems that the character wears at this place now. */
function withGems(item: EquippedItem, worn: readonly EquippedItem[], flavor: string): EquippedItem {
  const { own, gems, count } = socketsOf(item, flavor);
  const now = itemIn(worn, item.slot);
  if (gems.length > 0 || !now) return item;
  return { ...item, tooltipLines: [...own, ...gemsFor(count, socketsOf(now, flavor).gems)] };
}

/**
 * How the build's gear would change the character. Both values are estimated in the same way, so equal parts make no
 * difference. If the build has an item that the character wears, its tooltip is read only once, since the two may be in
 * different languages.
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

/** Players may paste a build's address. Only the code in it is needed. */
export function codeIn(pasted: string): string {
  const text = pasted.trim();
  return /\/build\/([A-Za-z0-9_-]+)/.exec(text)?.[1] ?? text;
}

// --- Where an item comes from ---

const lookedUpAtMost = 16;

/** Where each item comes from. If that could not be loaded, nothing is shown. */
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
