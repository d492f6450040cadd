import { computed, signal, type ReadonlySignal, type Signal } from "@preact/signals";

const running = signal(0);

/** Whether something is running that a reload or restart would interrupt. */
export const mustNotBeInterrupted = computed(() => running.value > 0);

export async function uninterrupted<Result>(work: () => Promise<Result>): Promise<Result> {
  running.value++;
  try {
    return await work();
  } finally {
    running.value--;
  }
}

const losable: (() => boolean)[] = [];

/**
 * Stores with unsaved data register here, so that a reload can check them. Drafts need not, because they are stored.
 */
export const tellOfUnsaved = (isThere: () => boolean): void => void losable.push(isThere);
export const hasUnsaved = (): boolean => losable.some((isThere) => isThere());

const awayAfterMs = 600_000;
let lastTouch = performance.now();

/** Called when the player does something in the window. */
export const touch = (): void => void (lastTouch = performance.now());
/** Whether nobody has used the window for a while. */
export const isLeftAlone = (): boolean => performance.now() - lastTouch > awayAfterMs;

/** The last action for each mark. */
const latest = new WeakMap<ReadonlySignal<unknown>, Promise<void>>();

let goOn = (): void => {};
const windowCloses = new Promise<void>((resolve) => (goOn = resolve));
/**
 * Called when the window closes. All waiting actions are started now: the program still carries them out, but nobody
 * hears the result.
 */
export const doAllBeforeUnload = (): void => goOn();

/**
 * Does what the player asked for. `mark` is set while that is running, so that pages can show it. Further actions with
 * the same mark wait and then run in the order of the clicks.
 */
export const during = <Mark extends boolean | string, Result>(
  mark: Signal<Mark>,
  running: Mark,
  work: () => Promise<Result>,
): Promise<Result> =>
  uninterrupted(async () => {
    const before = latest.get(mark);
    let end = (): void => {};
    const own = new Promise<void>((resolve) => (end = resolve));
    latest.set(mark, own);
    if (before) await Promise.race([before, windowCloses]);
    const resting = mark.peek();
    mark.value = running;
    try {
      return await work();
    } finally {
      mark.value = resting;
      if (latest.get(mark) === own) latest.delete(mark);
      end();
    }
  });

/** Resolves as soon as the mark is no longer set. */
export const endOf = (mark: ReadonlySignal<boolean>): Promise<void> =>
  new Promise((resolve) => {
    const dispose = mark.subscribe((isOn) => {
      if (isOn) return;
      resolve();
      queueMicrotask(() => dispose());
    });
  });

/** Resolves as soon as a reload or restart would interrupt nothing. */
export const idle = (): Promise<void> => endOf(mustNotBeInterrupted);

/** Runs the task for every item, in the order of the list and with at most `limit` at a time. */
export async function runWithConcurrency<Item>(
  items: readonly Item[],
  limit: number,
  task: (item: Item) => Promise<void>,
): Promise<void> {
  const queue = items.values();
  const worker = async () => {
    for (const item of queue) await task(item);
  };
  await Promise.all(Array.from({ length: Math.min(limit, items.length) }, worker));
}

/** Returns a function that runs tasks with at most `limit` at a time. Further tasks wait. */
export function atMost(limit: number) {
  const waiting: (() => void)[] = [];
  let free = limit;
  return async <Result>(task: () => Promise<Result>): Promise<Result> => {
    if (free > 0) free--;
    else await new Promise<void>((go) => waiting.push(go));
    try {
      return await task();
    } finally {
      const next = waiting.shift();
      if (next) next();
      else free++;
    }
  };
}
