// Calculates where every unit was in a fight, for the replay. Everything that does not change during the replay is
// calculated only once.

import type { ReplayActorSample, ReplayBounds, ReplayFrame } from "../../bridge/records";
import { classColor } from "../../widgets/game/colors";

export const canvas = { width: 760, height: 430, margin: 38 };
export type View = "room" | "dungeon";

export interface Point {
  x: number;
  y: number;
}

/** A unit in one frame. */
export interface Actor extends Point {
  /** Units with the same name are different ones, for example a boss's guards. */
  key: string;
  sample: ReplayActorSample;
  /** Set if the position is from a moment before. The log only has a unit's position when it attacks or is hit. */
  isPast?: boolean;
}

export interface Death extends Point {
  name: string;
  frame: number;
  offsetMs: number;
}

interface Frame {
  offsetMs: number;
  actors: readonly Actor[];
}

export interface Replay {
  frames: readonly Frame[];
  /** The centre of the raid in each frame; empty if no raider has a position. */
  centres: readonly (Point | null)[];
  deaths: readonly Death[];
}

/**
 * Turns the game's coordinates into places on the canvas, with north at the top. The dungeon's map shows a larger area.
 */
function projection(bounds: ReplayBounds, view: View): (place: Point) => Point {
  const padding = view === "dungeon" ? 0.14 : 0.08;
  const axis = (least: number, most: number, size: number) => {
    const room = Math.max(10, most - least) * padding;
    const begin = least - room;
    const length = Math.max(1, most + room - begin);
    return (value: number) => ((value - begin) / length) * (size - 2 * canvas.margin);
  };
  const xOf = axis(bounds.minX, bounds.maxX, canvas.width);
  const height = canvas.height - 2 * canvas.margin;
  const yOf = axis(bounds.minY, bounds.maxY, canvas.height);
  return ({ x, y }) => ({ x: canvas.margin + xOf(x), y: canvas.margin + height - yOf(y) });
}

const middle = (points: readonly Point[]): Point | null =>
  points.length === 0
    ? null
    : {
        x: points.reduce((sum, { x }) => sum + x, 0) / points.length,
        y: points.reduce((sum, { y }) => sum + y, 0) / points.length,
      };

/** If the log has no newer position for so long, the unit stays at the last one. */
const rememberedFrames = 5;

/** Adds units to a frame that were seen shortly before it, unless they died. */
function withThePast(frames: readonly Frame[]): Frame[] {
  const seen = new Map<string, { actor: Actor; frame: number }>();
  return frames.map(({ offsetMs, actors }, frame) => {
    for (const actor of actors) seen.set(actor.key, { actor, frame });
    const past = [...seen.values()]
      .filter((last) => last.frame < frame && last.frame >= frame - rememberedFrames)
      .filter(({ actor }) => actor.sample.hpPct > 0)
      .map(({ actor }) => ({ ...actor, isPast: true }));
    return { offsetMs, actors: [...past, ...actors] };
  });
}

/** Units that died. Each is marked only once, even if it is revived and dies again. */
function deathsIn(frames: readonly Frame[]): Death[] {
  const seenAlive = new Set<string>();
  const dead = new Set<string>();
  return frames.flatMap(({ offsetMs, actors }, frame) =>
    actors.flatMap(({ key, x, y, sample }): Death[] => {
      if (sample.isBoss) return [];
      if (sample.hpPct > 0) seenAlive.add(key);
      const hasDied = sample.hpPct <= 0 && seenAlive.has(key) && !dead.has(key);
      if (!hasDied) return [];
      dead.add(key);
      return [{ name: sample.actorName, frame, offsetMs, x, y }];
    }),
  );
}

export function replayOf(frames: readonly ReplayFrame[], bounds: ReplayBounds, view: View): Replay {
  const project = projection(bounds, view);
  const projected = frames.map(({ offsetMs, samples }) => ({
    offsetMs,
    actors: samples.map((sample) => ({
      ...project(sample),
      key: `${sample.isBoss ? `boss ${sample.enemy ?? ""}` : "raid"} ${sample.actorName}`,
      sample,
    })),
  }));
  const known = withThePast(projected);
  const centres = known.map(({ actors }) => middle(actors.filter(({ sample }) => !sample.isBoss)));
  return { frames: known, centres, deaths: deathsIn(projected) };
}

const trailLength = 12;

interface Trail {
  key: string;
  color: string;
  isBoss: boolean;
  points: string;
}

/** The paths on which the units reached their positions in a frame. */
export function trailsTo({ frames }: Replay, frame: number, view: View): Trail[] {
  const ways = new Map<string, Actor[]>();
  for (const { actors } of frames.slice(
    view === "dungeon" ? 0 : Math.max(0, frame - trailLength),
    frame + 1,
  )) {
    for (const actor of actors.filter(({ isPast }) => !isPast)) {
      const way = ways.get(actor.key);
      if (way) way.push(actor);
      else ways.set(actor.key, [actor]);
    }
  }
  return [...ways]
    .filter(([, way]) => way.length > 1)
    .map(([key, way]) => ({
      key,
      color: actorColor(way[0]!.sample),
      isBoss: way[0]!.sample.isBoss,
      points: pointsOf(way),
    }));
}

export const pointsOf = (points: readonly (Point | null)[]): string =>
  points.flatMap((point) => (point ? [`${point.x.toFixed(1)},${point.y.toFixed(1)}`] : [])).join(" ");

export const actorColor = ({ isBoss, className }: ReplayActorSample): string =>
  isBoss ? "#ef4444" : classColor(className, "#93c5fd");

export const actorRadius = ({ isBoss, role }: ReplayActorSample): number =>
  isBoss ? 11 : role === "tank" ? 7.5 : 6;

/** The time between two frames in milliseconds. */
export const stepMs = (speed: number): number => Math.max(120, Math.round(700 / speed));

/** The time since the start, in minutes and whole seconds. */
export function clock(offsetMs: number): string {
  const seconds = Math.floor(offsetMs / 1000);
  return `${Math.floor(seconds / 60)}:${`${seconds % 60}`.padStart(2, "0")}`;
}
