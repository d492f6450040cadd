import { computed, effect, signal } from "@preact/signals";
import { codexWebPath, siteAddress } from "../../bridge/web";
import { serviceFlavor } from "../clients";
import { copyAloud } from "../clipboard";
import { codexEntity, type CodexEntityRef } from "../page";

/** Opens an entry; nothing at all leads back to the search. */
export function select(entity: CodexEntityRef | null): void {
  codexEntity.value = entity;
}

// --- Back and forward ---

type Stop = CodexEntityRef | null;
const isSame = (one: Stop | undefined, other: Stop): boolean =>
  one && other ? one.id === other.id && one.kind === other.kind : one === other;

/** Everything that was open, however it was reached, and the place in it. */
const way = signal<{ stops: Stop[]; place: number }>({ stops: [], place: -1 });

effect(() => {
  const stop = codexEntity.value;
  const { stops, place } = way.peek();
  if (!isSame(stops[place], stop))
    way.value = { stops: [...stops.slice(0, place + 1), stop], place: place + 1 };
});

const canGo = (step: number): boolean => way.value.stops[way.value.place + step] !== undefined;
export const canGoBack = computed(() => canGo(-1));
export const canGoForward = computed(() => canGo(1));

export function go(step: 1 | -1): void {
  const { stops, place } = way.value;
  if (!canGo(step)) return;
  way.value = { stops, place: place + step };
  codexEntity.value = stops[place + step]!;
}

// --- The same on the web site ---

export const webAddressOf = (entity: CodexEntityRef | null): string =>
  siteAddress(codexWebPath(serviceFlavor.value, entity));

export function copyPermalink(entity: CodexEntityRef): void {
  const address = webAddressOf(entity);
  void copyAloud(address, `Copied permalink: ${address}`);
}
