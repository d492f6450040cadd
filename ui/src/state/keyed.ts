import { signal, type Signal } from "@preact/signals";

/** One of a kind for each key, made when it is first asked for. */
export function byKey<Kept>(make: (key: string) => Kept): (key: string) => Kept {
  const kept = new Map<string, Kept>();
  return (key) => {
    const known = kept.get(key) ?? make(key);
    kept.set(key, known);
    return known;
  };
}

/** One signal for each key, so that a change redraws only what shows that key. */
export const keyed = <Value>(initial: Value): ((key: string) => Signal<Value>) =>
  byKey(() => signal(initial));

/** What a player has chosen on a page, each by its name, for as long as somebody keeps it. */
export function choicesOfPage() {
  const kept = new Map<string, Signal<any>>();
  return <Value>(name: string, first: Value): Signal<Value> => {
    const known = kept.get(name) ?? signal(first);
    kept.set(name, known);
    return known;
  };
}

/** What a table has under a key from outside: never what every object has, such as "constructor". */
export const entryOf = <Value>(table: Readonly<Record<string, Value>>, key: string): Value | undefined =>
  Object.hasOwn(table, key) ? table[key] : undefined;

const randomLetters = () => Math.random().toString(36).slice(2, 6).padEnd(4, "0");

/** "list-mb1x0c3k-7f2q": nothing else has this name. */
export const newId = (kind: string): string => `${kind}-${Date.now().toString(36)}-${randomLetters()}`;
