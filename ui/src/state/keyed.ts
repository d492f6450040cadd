import { signal, type Signal } from "@preact/signals";

/** Returns a function that makes one value for each key, when it is first needed. */
export function byKey<Kept>(make: (key: string) => Kept): (key: string) => Kept {
  const kept = new Map<string, Kept>();
  return (key) => {
    const known = kept.get(key) ?? make(key);
    kept.set(key, known);
    return known;
  };
}

/** One signal for each key. So a change only redraws the parts that show this key. */
export const keyed = <Value>(initial: Value): ((key: string) => Signal<Value>) =>
  byKey(() => signal(initial));

/** The choices that a player made on a page, by name. They exist as long as somebody keeps this object. */
export function choicesOfPage() {
  const kept = new Map<string, Signal<any>>();
  return <Value>(name: string, first: Value): Signal<Value> => {
    const known = kept.get(name) ?? signal(first);
    kept.set(name, known);
    return known;
  };
}

/**
 * Reads an entry of a table whose key comes from outside. Properties that every object has, such as "constructor", do
 * not count.
 */
export const entryOf = <Value>(table: Readonly<Record<string, Value>>, key: string): Value | undefined =>
  Object.hasOwn(table, key) ? table[key] : undefined;

const randomLetters = () => Math.random().toString(36).slice(2, 6).padEnd(4, "0");

/** Makes a name that nothing else has, such as "list-mb1x0c3k-7f2q". */
export const newId = (kind: string): string => `${kind}-${Date.now().toString(36)}-${randomLetters()}`;
