import { signal } from "@preact/signals";

const tickMs = 30_000;
const read = () => Math.floor(Date.now() / 1000);

/** In whole seconds since 1970. It goes on in steps of half a minute, and what tells a time by it is drawn again. */
export const now = signal(read());

export const startClock = () => setInterval(() => (now.value = read()), tickMs);
