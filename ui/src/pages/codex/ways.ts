import type { MapPin, SpawnZone } from "../../bridge/codex";
import { wayTo } from "../../widgets/game/pins";
import { byWords } from "../../words";

// Finds the places of a thing. These functions draw nothing.

interface Spot {
  zoneName?: string;
  x: number;
  y: number;
  seenCount?: number;
}

export const isPlaced = ({ x, y }: Spot): boolean => x > 0 && y > 0;
export const placeText = ({ x, y }: Spot): string => `${x.toFixed(1)}, ${y.toFixed(1)}`;

/** All places where it was seen, or the single place in its record. */
export const spotsOf = ({ spawns = [], zoneName, x, y }: Spot & { spawns?: Spot[] }) =>
  spawns.length > 0 ? spawns : [{ zoneName, x, y }];

const waysAtMost = 6;

/** The chat commands that set waypoints for a thing in the game. */
export const wayMacro = (label: string, zone: string, spots: readonly Spot[]): string =>
  spots
    .filter(isPlaced)
    .slice(0, waysAtMost)
    .map((spot) => wayTo(spot.zoneName || zone, spot, label))
    .join("\n");

const plainPin = {
  subName: "",
  category: "npc",
  rank: 0,
  faction: "",
  minLevel: 0,
  maxLevel: 0,
  seenCount: 1,
};
type Thing = Pick<MapPin, "kind" | "id" | "name"> & Partial<MapPin>;

/** One pin for each place of a thing, by zone. */
export function pinsByZone(things: readonly { thing: Thing; spots: readonly Spot[] }[]): SpawnZone[] {
  const zones = new Map<string, MapPin[]>();
  for (const { thing, spots } of things) {
    for (const spot of spots.filter(isPlaced)) {
      const { zoneName = "", x, y } = spot;
      const seenCount = spot.seenCount || thing.seenCount || 1;
      const pins = zones.get(zoneName) ?? [];
      zones.set(zoneName, pins);
      pins.push({ ...plainPin, ...thing, x, y, seenCount });
    }
  }
  return [...zones].map(([zoneName, pins]) => ({ zoneName, areaId: 0, pins }));
}

/** Two sightings that are this close count as one place. */
const nearby = 0.25;
const around = [-1, 0, 1];

/**
 * Returns a function that tells whether a pin is new. The map is divided into squares, so that only the nine squares
 * around a pin must be searched.
 */
function sightings() {
  const squares = new Map<string, MapPin[]>();
  return (pin: MapPin): boolean => {
    const [column, row] = [Math.floor(pin.x / nearby), Math.floor(pin.y / nearby)];
    const square = (right: number, down: number) => `${pin.kind}:${pin.id}:${column + right}:${row + down}`;
    const isNear = ({ x, y }: MapPin) => Math.abs(x - pin.x) <= nearby && Math.abs(y - pin.y) <= nearby;
    if (around.some((right) => around.some((down) => squares.get(square(right, down))?.some(isNear))))
      return false;
    squares.set(square(0, 0), [...(squares.get(square(0, 0)) ?? []), pin]);
    return true;
  };
}

/**
 * The pins of each zone by name. The zone with the most pins comes first. If a thing was seen several times at one
 * place, it has one pin.
 */
export function gatherSpawns(zones: readonly SpawnZone[]): SpawnZone[] {
  const groups = new Map<string, { zone: SpawnZone; isNew: (pin: MapPin) => boolean }>();
  for (const { zoneName = "", areaId, pins = [] } of zones) {
    const name = zoneName.trim();
    const placed = pins.filter(isPlaced);
    if (!name || placed.length === 0) continue;
    const key = name.toLowerCase();
    const group = groups.get(key) ?? { zone: { zoneName: name, areaId: 0, pins: [] }, isNew: sightings() };
    groups.set(key, group);
    group.zone.areaId ||= areaId;
    group.zone.pins.push(...placed.filter(group.isNew));
  }
  return [...groups.values()]
    .map(({ zone }) => zone)
    .sort((one, other) => other.pins.length - one.pins.length || byWords(one.zoneName, other.zoneName));
}
