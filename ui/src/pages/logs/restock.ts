// Calculates which consumables a raid used and which were missing. These functions draw nothing.

import type { Game, PlayerSummary } from "../../bridge/records";
import { byWords } from "../../words";
import {
  type Consumable,
  findConsumable,
  kitFor,
  type KitItem,
  kitRole,
  type Raider,
  replaces,
} from "./raid-kit";

export interface RestockRow {
  name: string;
  /** 0 if it is not known. */
  itemId: number;
  used: number;
  missing: number;
  /** The price of one piece in copper; 0 if the market does not have it. */
  unit: number;
  restock: number;
}

export interface Restock {
  rows: RestockRow[];
  total: number;
  withoutConsumables: string[];
  withoutWorldBuffs: string[];
}

interface PreparedRaider extends Raider {
  /** What the raider used, by the names in the log. Undefined for what no table has. */
  used: ReadonlyMap<string, Consumable | undefined>;
  /** Some use an oil before the log begins. */
  mayHaveOil: boolean;
}

/** Older reports have the numbers of the spells only where they tell of buffs, damage and healing. */
function spellOf(player: PlayerSummary, at: number): number | undefined {
  const { consumables, consumableSpells = [], buffs = [] } = player;
  const { healingAbilities = [], damageAbilities = [] } = player;
  const isMeant = ({ name }: { name: string }) => name.trim() === consumables[at]!.trim();
  return consumableSpells[at] ?? [...buffs, ...healingAbilities, ...damageAbilities].find(isMeant)?.spellId;
}

function readRaider(player: PlayerSummary, game: Game | undefined): PreparedRaider {
  const used = player.consumables.map(
    (name, at) => [name.trim(), findConsumable(game, name, spellOf(player, at))] as const,
  );
  return {
    role: kitRole(player, game),
    callings: [player.className, player.specName],
    used: new Map(used.filter(([name]) => name)),
    mayHaveOil: player.hasWeaponOil ?? true,
  };
}

/**
 * What a raider should buy: what others use for the same role, and one thing of each other kind. Nothing that is replaced by
 * something else that the raider has or buys.
 */
function missingKit(
  raider: PreparedRaider,
  game: Game | undefined,
  isUsed: (item: KitItem) => boolean,
  needsFullKit: boolean,
): KitItem[] {
  const has = [...raider.used.values()].filter((one) => one !== undefined);
  const missing: KitItem[] = [];
  const kit = kitFor(game, raider).filter(({ kind }) => kind !== "weapon" || !raider.mayHaveOil);
  for (const item of [...kit.filter(isUsed), ...kit.filter((one) => !isUsed(one))]) {
    const all = [...has, ...missing];
    const isReplaced = all.some((one) => one.itemIds.includes(item.itemId) || replaces(one, item));
    const isWanted = isUsed(item) || (needsFullKit && all.every(({ kind }) => kind !== item.kind));
    if (isWanted && !isReplaced) missing.push(item);
  }
  return missing;
}

/**
 * `needsFullKit` is false for fights that nobody prepares for with everything. Then only what others use can be missing.
 */
export function restockOf(
  players: readonly PlayerSummary[],
  priceOf: (name: string, itemId: number) => number,
  game?: Game,
  needsFullKit = true,
): Restock {
  const raiders = players.map((player) => readRaider(player, game));
  const allUsed = raiders.flatMap(({ used }) => [...used]);
  const isUsed = (item: KitItem) => allUsed.some(([, one]) => one?.itemIds.includes(item.itemId));
  /** The item of a name, unless several items have it. */
  const itemOf = (name: string): number => {
    const [one, ...others] = new Set(allUsed.flatMap(([used, item]) => (used === name ? [item] : [])));
    return one?.isOneItem && others.length === 0 ? one.itemIds[0]! : 0;
  };

  const counts = new Map(
    [...new Set(allUsed.map(([name]) => name))].map((name) => {
      const users = raiders.filter(({ used }) => used.has(name));
      // Nobody knows who needs a thing that no table has. It may be for everybody with the role of a player who uses it.
      const isUnknown = users.every(({ used }) => !used.get(name));
      const lacking = raiders.filter(
        ({ role, used }) => isUnknown && !used.has(name) && users.some((user) => user.role === role),
      );
      return [name, { itemId: itemOf(name), used: users.length, missing: lacking.length }];
    }),
  );
  const names = new Map([...counts].map(([name, { itemId }]) => [itemId, name]));
  for (const raider of raiders) {
    for (const item of missingKit(raider, game, isUsed, needsFullKit)) {
      const name = names.get(item.itemId) ?? item.name;
      const count = counts.get(name) ?? { itemId: item.itemId, used: 0, missing: 0 };
      counts.set(name, { ...count, missing: count.missing + 1 });
    }
  }

  const rows = [...counts]
    .sort(([a, one], [b, other]) => other.used - one.used || byWords(a, b))
    .map(([name, count]): RestockRow => {
      const unit = priceOf(name, count.itemId);
      return { name, ...count, unit, restock: unit * count.missing };
    });
  return {
    rows,
    total: rows.reduce((sum, { restock }) => sum + restock, 0),
    withoutConsumables: players.filter(({ consumables }) => consumables.length === 0).map(({ name }) => name),
    withoutWorldBuffs: players.filter(({ worldBuffs }) => worldBuffs.length === 0).map(({ name }) => name),
  };
}
