import { useSignal } from "@preact/signals";

/**
 * Returns the first address, and a function that goes on to the next one after a picture failed to load. If the list
 * changes, it starts again at its first address.
 */
export function useFirstOf(addresses: readonly string[]): [address: string | undefined, next: () => void] {
  const all = addresses.join("\n");
  const failed = useSignal({ all, count: 0 });
  const count = failed.value.all === all ? failed.value.count : 0;
  return [addresses[count], () => (failed.value = { all, count: count + 1 })];
}
