import { signal } from "@preact/signals";

const tickMs = 30_000;
const read = () => Math.floor(Date.now() / 1000);

/**
 * The time in whole seconds since 1970. It changes every half minute, and everything that shows a time is then drawn
 * again.
 */
export const now = signal(read());

export const startClock = () => setInterval(() => (now.value = read()), tickMs);
