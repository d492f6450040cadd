// Calculates which consumables a raid used and which were missing. These functions draw nothing.

import type { Game, PlayerSummary } from "../../bridge/records";
import { byWords } from "../../words";
import { type KitItem, kitItem, kitRole } from "./raid-kit";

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

interface Raider {
  callings: readonly string[];
  role: string;
  used: ReadonlySet<string>;
  /** Consumables that cannot be used together with those that the raider has. */
  taken: Set<string>;
}

/** The data of several items with the same name. If their ids differ, there is no id. */
function sharedItem(items: readonly (KitItem | undefined)[]): KitItem | undefined {
  const [one, ...others] = items.filter((item) => item !== undefined);
  if (!one || others.every(({ itemId }) => itemId === one.itemId)) return one;
  return { itemId: 0, takes: one.takes, isMissed: one.isMissed };
}

/**
 * What a player used, found by spell numbers if the log has them. English names do not help in logs of other languages.
 */
function findItems(
  players: readonly PlayerSummary[],
  game: Game | undefined,
): Map<string, KitItem | undefined> {
  const spells = players.flatMap(({ buffs = [], healingAbilities = [], damageAbilities = [] }) => [
    ...buffs,
    ...healingAbilities,
    ...damageAbilities,
  ]);
  const names = new Set(players.flatMap(({ consumables }) => consumables.map((name) => name.trim())));
  names.delete("");
  const itemOf = (name: string) => {
    const numbers = new Set(
      spells.filter((spell) => spell.name.trim() === name).map(({ spellId }) => spellId),
    );
    if (numbers.size === 0) return kitItem(game, name);
    return sharedItem([...numbers].map((spellId) => kitItem(game, name, spellId)));
  };
  return new Map([...names].map((name) => [name, itemOf(name)]));
}

/** A consumable is only missing if the player could use it and has no other one in its place. */
export function restockOf(
  players: readonly PlayerSummary[],
  priceOf: (name: string, itemId: number) => number,
  game?: Game,
): Restock {
  const items = findItems(players, game);
  const raiders = players.map((player): Raider => {
    const used = new Set(player.consumables.map((name) => name.trim()));
    return {
      callings: [player.className, player.specName],
      role: kitRole(player, game),
      used,
      taken: new Set([...used].flatMap((name) => items.get(name)?.takes ?? [])),
    };
  });
  const usersOf = (name: string) => raiders.filter(({ used }) => used.has(name));
  const names = [...items.keys()].sort((a, b) => usersOf(b).length - usersOf(a).length || byWords(a, b));

  const rows = names.map((name): RestockRow => {
    const { itemId = 0, takes = [], roles, only = [], isMissed = true } = items.get(name) ?? {};
    const users = usersOf(name);
    const isFor = ({ callings, role }: Raider) =>
      isMissed &&
      (only.length === 0 || callings.some((calling) => only.includes(calling))) &&
      (roles?.includes(role) ?? users.some((user) => user.role === role));
    const lacking = raiders.filter(
      (raider) => isFor(raider) && !raider.used.has(name) && !takes.some((place) => raider.taken.has(place)),
    );
    // If the player buys this one, the others for the same place are not needed.
    for (const { taken } of lacking) for (const place of takes) taken.add(place);
    const unit = priceOf(name, itemId);
    return {
      name,
      itemId,
      used: users.length,
      missing: lacking.length,
      unit,
      restock: unit * lacking.length,
    };
  });
  return {
    rows,
    total: rows.reduce((sum, { restock }) => sum + restock, 0),
    withoutConsumables: players.filter(({ consumables }) => consumables.length === 0).map(({ name }) => name),
    withoutWorldBuffs: players.filter(({ worldBuffs }) => worldBuffs.length === 0).map(({ name }) => name),
  };
}
