// Compares two pulls. These functions draw nothing.

import type { FightDetail, FightSummary } from "../../bridge/records";
import { formatNumber } from "../../format";

/**
 * The other pulls for a comparison, those against the same enemy first. Comparing a boss with weaker enemies is not
 * useful.
 */
export function otherPulls(current: FightSummary, fights: readonly FightSummary[]): FightSummary[] {
  const likeness = ({ name, isBoss }: FightSummary) =>
    name === current.name ? 2 : Number(isBoss === current.isBoss);
  return fights
    .filter(({ fightId }) => fightId !== current.fightId)
    .sort((one, other) => likeness(other) - likeness(one));
}

interface ComparedPlayer {
  name: string;
  className: string;
  dps: number;
  otherDps: number;
  delta: number;
  deaths: number;
  otherDeaths: number;
}

const mostPlayers = 25;

/** All players of both pulls. The one with the greatest change comes first. */
export function comparePlayers(current: FightDetail, other: FightDetail): ComparedPlayer[] {
  const names = new Set([...current.players, ...other.players].map(({ name }) => name));
  const rows = [...names].map((name) => {
    const now = current.players.find((player) => player.name === name);
    const then = other.players.find((player) => player.name === name);
    const dps = now?.dps ?? 0;
    const otherDps = then?.dps ?? 0;
    return {
      name,
      className: (now ?? then)!.className,
      dps,
      otherDps,
      delta: dps - otherDps,
      deaths: now?.deaths ?? 0,
      otherDeaths: then?.deaths ?? 0,
    };
  });
  return rows.sort((a, b) => Math.abs(b.delta) - Math.abs(a.delta)).slice(0, mostPlayers);
}

/** Writes "+1,204", "-17" or "0". */
export const signed = (value: number): string =>
  `${Math.round(value) > 0 ? "+" : ""}${formatNumber(Math.round(value))}`;
