// Where everybody stood in a fight, as the replay draws it: plain data in, plain data out. All that does not change
// while it plays is worked out once.

import type { ReplayActorSample, ReplayBounds, ReplayFrame } from "../../bridge/records";
import { classColor } from "../../widgets/game/colors";

export const canvas = { width: 760, height: 430, margin: 38 };
export type View = "room" | "dungeon";

export interface Point {
  x: number;
  y: number;
}

/** One unit in one frame. */
export interface Actor extends Point {
  /** Bosses and others of the same name are different units, and so are the boss's guards. */
  key: string;
  sample: ReplayActorSample;
  /** It was seen a little earlier: the log tells a unit's place only when it is hit or strikes. */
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
  /** The middle of the raid in each frame; nothing where nobody of it was seen. */
  centres: readonly (Point | null)[];
  deaths: readonly Death[];
}

/** From places of the game to places on the canvas, north up. The dungeon is seen from further away. */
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

/** So long everybody stays where they were seen last. */
const rememberedFrames = 5;

/** Adds to each frame who was seen shortly before, unless it was their end. */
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

/** Who was seen alive and then dead. Each is only marked once, however often they are revived. */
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

/** The ways that lead to where everybody stands in a frame. */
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

/** Between two frames, in milliseconds. */
export const stepMs = (speed: number): number => Math.max(120, Math.round(700 / speed));

/** Minutes and whole seconds that have passed. */
export function clock(offsetMs: number): string {
  const seconds = Math.floor(offsetMs / 1000);
  return `${Math.floor(seconds / 60)}:${`${seconds % 60}`.padStart(2, "0")}`;
}
