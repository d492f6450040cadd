import type { Signal } from "@preact/signals";
import { useMemo } from "preact/hooks";
import { keptHere } from "../../state/codex/route";

/** As `useSignal`, but Back and Forward find the value again. */
export const useKept = <Value>(name: string, first: Value): Signal<Value> =>
  useMemo(() => keptHere(name, first), [name]);
