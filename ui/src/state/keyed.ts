import { signal, type Signal } from "@preact/signals";

/** One signal for each key, so that a change redraws only what shows that key. */
export function keyed<Value>(initial: Value): (key: string) => Signal<Value> {
  const signals = new Map<string, Signal<Value>>();
  return (key) => {
    const known = signals.get(key) ?? signal(initial);
    signals.set(key, known);
    return known;
  };
}
