import { computed, effect, signal, type Signal } from "@preact/signals";
import { codexWebPath, siteAddress } from "../../bridge/web";
import { serviceFlavor } from "../clients";
import { copyAloud } from "../clipboard";
import { choicesOfPage } from "../keyed";
import { codexEntity, goTo, type CodexEntityRef } from "../page";

/** Opens an entry. Without an entry, it goes back to the search. */
export function select(entity: CodexEntityRef | null): void {
  codexEntity.value = entity;
}

// --- Back and forward ---

/** An entry that was open, with the choices that the player made on its page. */
interface Stop {
  entity: CodexEntityRef | null;
  kept: ReturnType<typeof choicesOfPage>;
}
const isSame = (one: Stop["entity"] | undefined, other: Stop["entity"]): boolean =>
  one && other ? one.id === other.id && one.kind === other.kind && one.from === other.from : one === other;

/** The history: everything that was open, and the present position in it. */
const way = signal<{ stops: Stop[]; index: number }>({ stops: [], index: -1 });

effect(() => {
  const entity = codexEntity.value;
  const { stops, index } = way.peek();
  if (isSame(stops[index]?.entity, entity)) return;
  way.value = { stops: [...stops.slice(0, index + 1), { entity, kept: choicesOfPage() }], index: index + 1 };
});

const canGo = (step: number): boolean => way.value.stops[way.value.index + step] !== undefined;
/** The page from which the open entry was reached, if that was not the codex itself. */
export const origin = computed(() => codexEntity.value?.from);
export const canGoBack = computed(() => origin.value !== undefined || canGo(-1));
export const canGoForward = computed(() => canGo(1));

export function go(step: 1 | -1): void {
  const { stops, index } = way.value;
  if (step < 0 && origin.value) return goTo(origin.value);
  if (!canGo(step)) return;
  way.value = { stops, index: index + step };
  codexEntity.value = stops[index + step]!.entity;
}

/** A choice of the player on this page. It is still there when the player returns. */
export function keptHere<Value>(name: string, first: Value): Signal<Value> {
  const { stops, index } = way.peek();
  return stops[index]!.kept(name, first);
}

// --- The same on the web site ---

export const webAddressOf = (entity: CodexEntityRef | null): string =>
  siteAddress(codexWebPath(serviceFlavor.value, entity));

export function copyPermalink(entity: CodexEntityRef): void {
  const address = webAddressOf(entity);
  void copyAloud(address, `Copied permalink: ${address}`);
}
