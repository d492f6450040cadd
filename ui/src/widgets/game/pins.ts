// Decides which pins a zone's map shows, and where. These functions draw nothing. Places are percentages of the map.
import type { MapPin } from "../../bridge/codex";
import { chatText, levelRange } from "../../format";

export type { MapPin };

export interface SpawnPoint {
  zoneName: string;
  x: number;
  y: number;
  seenCount: number;
}

interface PinKind {
  glyph: string;
  class: string;
  label: string;
}

const npc: PinKind = { glyph: "●", class: "is-npc", label: "NPC" };
const kinds: Record<string, PinKind> = {
  quest: { glyph: "!", class: "is-quest", label: "Quest Giver" },
  boss: { glyph: "☠", class: "is-boss", label: "Boss" },
  rare: { glyph: "★", class: "is-rare", label: "Rare" },
  vendor: { glyph: "$", class: "is-vendor", label: "Vendor" },
  object: { glyph: "◆", class: "is-object", label: "World Object / Node" },
};
export const mapPinKind = (category: string): PinKind => kinds[category] ?? npc;

/** Places where one thing was seen. The first place is highlighted. */
const pinsOfSpawns = (spawns: readonly SpawnPoint[], name: string): MapPin[] =>
  spawns.map(({ x, y, seenCount }, index) => ({
    kind: "npc",
    id: index + 1,
    name,
    subName: "",
    category: index === 0 ? "quest" : "npc",
    rank: 0,
    faction: "",
    minLevel: 0,
    maxLevel: 0,
    x,
    y,
    seenCount,
  }));

/** What a map shows: either the things of a zone, or all places where one thing was seen, perhaps in several zones. */
export interface MapContent {
  zoneName: string;
  pins: readonly MapPin[];
  spawns?: readonly SpawnPoint[];
  /** The place of the one thing, used if no other place is known. */
  fallbackX?: number;
  fallbackY?: number;
  /** The name of the one thing. */
  singleLabel?: string;
}

export const zonesOf = ({ zoneName, spawns = [] }: MapContent): string[] =>
  [...new Set([zoneName, ...spawns.map((spawn) => spawn.zoneName)])].filter(Boolean);

export function pinsOf(content: MapContent, zone: string) {
  const { zoneName, pins, spawns = [], fallbackX: x = 0, fallbackY: y = 0, singleLabel } = content;
  const fallback = x > 0 && y > 0 ? [{ zoneName, x, y, seenCount: 1 }] : [];
  const seen = pinsOfSpawns(spawns.length > 0 ? spawns : fallback, singleLabel || zoneName);
  const all = pins.length > 0 ? pins : seen;
  const seenHere = spawns.filter((spawn) => spawn.zoneName === zone);
  return {
    all,
    inZone: spawns.length > 0 ? pinsOfSpawns(seenHere, singleLabel || zone) : all,
    /** Pins that the page gave lead to entries of the codex. Other pins only mark places. */
    areEntries: pins.length > 0 && spawns.length === 0 && !singleLabel,
  };
}

const isPlaced = ({ x, y }: MapPin): boolean => x > 0 && y > 0;
const isRareOrBoss = ({ category, rank }: MapPin): boolean =>
  ["boss", "rare"].includes(category) || rank >= 2;

export type PinFilter = "all" | "quest" | "boss_rare" | "vendor" | "object" | "npc";

const filters: [id: PinFilter, label: string, holds: (pin: MapPin) => boolean][] = [
  ["all", "All", () => true],
  ["quest", "! Quests", ({ category }) => category === "quest"],
  ["boss_rare", "★ Rares & Bosses", isRareOrBoss],
  ["vendor", "$ Vendors", ({ category }) => category === "vendor"],
  ["object", "◆ Nodes & Chests", ({ category }) => category === "object"],
  ["npc", "● NPCs", ({ category }) => mapPinKind(category) === npc],
];

export function shownPins(pins: readonly MapPin[], filter: PinFilter): MapPin[] {
  const holds = filters.find(([id]) => id === filter)![2];
  return pins.filter((pin) => isPlaced(pin) && holds(pin));
}

/**
 * The filters that match some of the pins, with the number of pins. Each pin counts only for the first filter that
 * matches.
 */
export function pinFilters(pins: readonly MapPin[]): [id: PinFilter, label: string][] {
  const placed = pins.filter(isPlaced);
  const [all, ...groups] = filters;
  const groupOf = (pin: MapPin) => groups.find(([, , holds]) => holds(pin));
  const counted = groups.map((group) => ({
    group,
    count: placed.filter((pin) => groupOf(pin) === group).length,
  }));
  return [{ group: all!, count: placed.length }, ...counted.filter(({ count }) => count > 0)].map(
    ({ group: [id, label], count }) => [id, `${label} (${count})`],
  );
}

const clamp = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value));

export const pinPlace = ({ x, y }: MapPin) => ({ left: `${clamp(x, 2, 98)}%`, top: `${clamp(y, 3, 97)}%` });

/** A map with at least so many pins draws them as dots. */
export const crowd = 400;

/** The pins of each kind as one SVG path that consists of dots. */
export function dotsByKind(pins: readonly MapPin[]): [look: string, dots: string][] {
  const lines = new Map<string, string[]>();
  for (const { x, y, category } of pins) {
    const look = mapPinKind(category).class;
    const dots = lines.get(look) ?? [];
    lines.set(look, dots);
    dots.push(`M${x} ${y}h.01`); // the web view draws a line without any length in a wrong size
  }
  return [...lines].map(([look, dots]) => [look, dots.join("")]);
}

/** The pin under the pointer: the nearest one, if it is not farther away than the size of a dot. */
export function pinAt(pins: readonly MapPin[], { x, y }: Point): MapPin | null {
  let nearest: MapPin | null = null;
  let least = 1.2;
  for (const pin of pins) {
    const distance = Math.hypot(pin.x - x, pin.y - y);
    if (distance >= least) continue;
    nearest = pin;
    least = distance;
  }
  return nearest;
}

/** A pin's label is on the side that has more room. */
export const calloutPlace = ({ x, y }: MapPin) => ({
  left: `${x > 62 ? Math.max(8, x - 32) : Math.min(68, x + 3)}%`,
  top: `${y > 72 ? Math.max(6, y - 22) : Math.min(78, y + 4)}%`,
});

export interface Point {
  x: number;
  y: number;
}

/** Turns fractions of the map's width and height into a place in percent. */
export const onMap = (across: number, down: number): Point => ({
  x: clamp(across * 100, 0, 100),
  y: clamp(down * 100, 0, 100),
});

export const coordinates = ({ x, y }: Point): string => `${x.toFixed(1)}, ${y.toFixed(1)}`;

export function aboutPin(pin: MapPin): string {
  const { category, minLevel, maxLevel } = pin;
  return [
    mapPinKind(category).label,
    maxLevel > 0 && `Lv ${levelRange(minLevel, maxLevel)}`,
    `(${coordinates(pin)})`,
  ]
    .filter(Boolean)
    .join(" · ");
}

/** The chat command that sets a waypoint in the game. */
export const wayTo = (zone: string, { x, y }: Point, name = ""): string =>
  ["/way", chatText(zone), x.toFixed(1), y.toFixed(1), chatText(name)].filter(Boolean).join(" ");

/** The chat commands for several pins, to be copied together, and the message that tells the player what was copied. */
export function waysTo(zone: string, pins: readonly MapPin[]): { text: string; report: string } {
  const first = pins.slice(0, 8);
  const text = first.map((pin) => wayTo(zone, pin, pin.name)).join("\n");
  return { text, report: first.length === 1 ? text : `${first.length} /way pins in ${zone}` };
}
