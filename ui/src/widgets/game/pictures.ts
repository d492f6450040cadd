import { useSignal } from "@preact/signals";

/** The address to show now, and how to go on to the next one. Other addresses begin at their first. */
export function useFirstOf(addresses: readonly string[]): [address: string | undefined, next: () => void] {
  const all = addresses.join("\n");
  const failed = useSignal({ all, count: 0 });
  const count = failed.value.all === all ? failed.value.count : 0;
  return [addresses[count], () => (failed.value = { all, count: count + 1 })];
}
