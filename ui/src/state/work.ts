import { computed, signal, type ReadonlySignal, type Signal } from "@preact/signals";

const running = signal(0);

/** Something runs that a reload or a restart would cut off half-way. */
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

/** A store that holds what a reload would lose tells here whether there is any. Drafts outlast it. */
export const tellOfUnsaved = (isThere: () => boolean): void => void losable.push(isThere);
export const hasUnsaved = (): boolean => losable.some((isThere) => isThere());

const awayAfterMs = 600_000;
let lastTouch = performance.now();

/** The player does something in the window. */
export const touch = (): void => void (lastTouch = performance.now());
/** Nobody has used the window for a while. */
export const isLeftAlone = (): boolean => performance.now() - lastTouch > awayAfterMs;

/** The deed that came last under each mark. */
const latest = new WeakMap<ReadonlySignal<unknown>, Promise<void>>();

let goOn = (): void => {};
const windowCloses = new Promise<void>((resolve) => (goOn = resolve));
/** The window closes. What waits for its turn is asked for now: the program still does it, but hears nothing later. */
export const doAllBeforeUnload = (): void => goOn();

/**
 * Does what the player asked for. The mark is set meanwhile, for the pages. What else is asked for under the same mark is
 * done afterwards, in the order of the clicks.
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

/** Resolves as soon as the mark is off. */
export const endOf = (mark: ReadonlySignal<boolean>): Promise<void> =>
  new Promise((resolve) => {
    const dispose = mark.subscribe((isOn) => {
      if (isOn) return;
      resolve();
      queueMicrotask(() => dispose());
    });
  });

/** Resolves as soon as a reload or a restart cuts nothing off. */
export const idle = (): Promise<void> => endOf(mustNotBeInterrupted);

/** Runs the task for every item, at most `limit` at a time, in the order of the list. */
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

/** Lets tasks that come one by one wait for their turn, so that at most `limit` run at a time. */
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
