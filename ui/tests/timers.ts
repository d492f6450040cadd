import { afterAll } from "vitest";

// Timers end with their page. After the last test of a file, its window is gone, but its timers would go on.
const timers: ReturnType<typeof setTimeout>[] = [];

const noted =
  <Args extends unknown[]>(start: (...args: Args) => ReturnType<typeof setTimeout>) =>
  (...args: Args) => {
    const timer = start(...args);
    timers.push(timer);
    return timer;
  };
Object.assign(globalThis, { setTimeout: noted(setTimeout), setInterval: noted(setInterval) });
afterAll(() => timers.forEach(clearTimeout));

/** Nothing has a size in these tests. */
globalThis.ResizeObserver ??= class {
  observe = () => {};
  unobserve = () => {};
  disconnect = () => {};
};
