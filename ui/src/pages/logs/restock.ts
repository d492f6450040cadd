// Which consumables a raid used and what it lacked: plain data in, plain data out.

import type { PlayerSummary } from "../../bridge/records";
import { byWords } from "../../words";

export interface RestockRow {
  name: string;
  used: number;
  missing: number;
  /** Of one piece, in copper; 0 where the market does not know it. */
  unit: number;
  restock: number;
}

export interface Restock {
  rows: RestockRow[];
  total: number;
  withoutConsumables: string[];
  withoutWorldBuffs: string[];
}

export function restockOf(players: readonly PlayerSummary[], priceOf: (name: string) => number): Restock {
  const used = new Map<string, number>();
  for (const { consumables } of players) {
    for (const name of new Set(consumables.map((text) => text.trim()).filter(Boolean))) {
      used.set(name, (used.get(name) ?? 0) + 1);
    }
  }
  const rows = [...used].map(([name, count]) => {
    const missing = players.length - count;
    const unit = priceOf(name);
    return { name, used: count, missing, unit, restock: unit * missing };
  });
  rows.sort((a, b) => b.used - a.used || byWords(a.name, b.name));
  return {
    rows,
    total: rows.reduce((sum, { restock }) => sum + restock, 0),
    withoutConsumables: players.filter(({ consumables }) => consumables.length === 0).map(({ name }) => name),
    withoutWorldBuffs: players.filter(({ worldBuffs }) => worldBuffs.length === 0).map(({ name }) => name),
  };
}
