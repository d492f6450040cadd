// Calculates the curves and marks of a fight's timeline. These functions draw nothing.

import type { DeathRecord } from "../../bridge/records";

export const chart = { width: 680, height: 116, left: 8, right: 672, top: 12, bottom: 104 };
const width = chart.right - chart.left;

export interface Timeline {
  /** The value at the top of the chart. */
  peak: number;
  spanMs: number;
  dps: string;
  /** The curve, closed along the bottom of the chart so that it can be filled. */
  dpsArea: string;
  hps: string;
}

/** The horizontal place of one of the timeline's points. */
export const bucketX = (bucket: number, count: number): number =>
  chart.left + (count <= 1 ? 0 : (bucket / (count - 1)) * width);

export function timelineOf(dps: readonly number[], hps: readonly number[], bucketSec: number): Timeline {
  const peak = Math.max(1, ...dps, ...hps);
  const yOf = (value: number) => chart.bottom - (value / peak) * (chart.bottom - chart.top);
  const line = (values: readonly number[]) =>
    values.map((value, t) => `${bucketX(t, dps.length).toFixed(1)},${yOf(value).toFixed(1)}`).join(" ");
  const dpsLine = line(dps);
  const end = bucketX(dps.length - 1, dps.length).toFixed(1);
  return {
    peak,
    spanMs: Math.max(1000, dps.length * bucketSec * 1000),
    dps: dpsLine,
    dpsArea: `${chart.left},${chart.bottom} ${dpsLine} ${end},${chart.bottom}`,
    hps: line(hps),
  };
}

/** If a death is after the last point, its mark is at the end. */
export const pinX = (offsetMs: number, spanMs: number): number =>
  chart.left + Math.min(1, Math.max(0, offsetMs / spanMs)) * width;

export const deathLabel = (death: DeathRecord, index: number): string =>
  death.playerName ? `${death.playerName} (${death.killingAbility})` : `Death #${index + 1}`;

/** The deaths at a moment, with their indexes in the list. */
export const deathsNear = (
  deaths: readonly DeathRecord[],
  ms: number,
): [death: DeathRecord, index: number][] =>
  deaths
    .map((death, index): [DeathRecord, number] => [death, index])
    .filter(([{ offsetMs }]) => Math.abs(offsetMs - ms) <= 6000);
