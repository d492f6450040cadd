import type { Signal } from "@preact/signals";
import { useMemo } from "preact/hooks";
import { keptHere } from "../../state/codex/route";

/** Like `useSignal`, but the value is still there after Back and Forward. */
export const useKept = <Value>(name: string, first: Value): Signal<Value> =>
  useMemo(() => keptHere(name, first), [name]);
