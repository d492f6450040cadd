import { batch, signal, type ReadonlySignal } from "@preact/signals";
import type { FailureKind } from "../bridge/records";
import { kindOf } from "../bridge/shell";
import { attempt, friendlyError } from "./toast";
import { keepUnchanged } from "./unchanged";

/** The last answer to a question. Only the newest question counts: answers to earlier ones are ignored. */
export interface Answer<Value> extends ReadonlySignal<Value> {
  /** Whether there was an answer. If so, an empty value means that there really is nothing. */
  readonly isKnown: ReadonlySignal<boolean>;
  readonly loading: ReadonlySignal<boolean>;
  /** Why the newest question failed, as a message for the player. The earlier value stays. */
  readonly problem: ReadonlySignal<string>;
  /** The kind of that failure. The page can offer help for some kinds. */
  readonly problemKind: ReadonlySignal<FailureKind | undefined>;
  /**
   * Asks a question. Never rejects. Returns whether the answer counts. The question can show a part of the answer while
   * the rest is still being loaded.
   */
  ask(question: Question<Value>): Promise<boolean>;
  /**
   * Asks the last question again, for example because the player has returned to the window. The page does not show that
   * it waits. If this fails, the earlier value stays.
   */
  renew(question: () => Promise<Value>): Promise<void>;
  /** Sets a value that is known from elsewhere. Answers to running questions are then ignored. */
  set(value: Value): void;
  /**
   * Starts again without a value, for example when another page is opened. `soFar` is what is already known about it.
   */
  forget(soFar?: Value): void;
}

export type Question<Value> = (showSoFar: (part: Value) => void) => Promise<Value>;

export function answer<Value>(unknown: Value): Answer<Value> {
  const value = signal(unknown);
  const isKnown = signal(false);
  const loading = signal(false);
  const problem = signal("");
  const problemKind = signal<FailureKind | undefined>();
  let latest = 0;

  const settle = (next: Value, isAnswer: boolean, failure?: unknown) =>
    batch(() => {
      latest++;
      value.value = next;
      isKnown.value = isAnswer;
      loading.value = false;
      problem.value = failure === undefined ? "" : friendlyError(failure);
      problemKind.value = kindOf(failure);
    });

  async function ask(question: Question<Value>): Promise<boolean> {
    const asked = ++latest;
    loading.value = true;
    problem.value = "";
    try {
      const answered = await question((part) => {
        if (asked === latest) value.value = part;
      });
      if (asked !== latest) return false;
      settle(answered, true);
      return true;
    } catch (failure) {
      if (asked === latest) settle(value.value, isKnown.value, failure ?? "");
      return false;
    }
  }

  async function renew(question: () => Promise<Value>): Promise<void> {
    const asked = latest;
    if (loading.value) return;
    const next = await question().catch(() => undefined);
    if (asked === latest && next !== undefined) settle(keepUnchanged(value.value, next), true);
  }

  const set = (next: Value) => settle(next, true);
  const forget = (soFar = unknown) => settle(soFar, false);
  return Object.assign(value, { isKnown, loading, problem, problemKind, ask, renew, set, forget });
}

const patienceMs = 300;

/** Shows what the core already has, while it asks a slow service for the rest. */
export const ownFirst =
  <Value>(read: (atOnce: boolean) => Promise<Value>): Question<Value> =>
  async (showSoFar) => {
    const whole = read(false);
    const isThere = whole.then(() => true, () => true); // prettier-ignore
    const pause = new Promise<boolean>((resolve) => setTimeout(() => resolve(false), patienceMs));
    if (!(await Promise.race([isThere, pause]))) await read(true).then(showSoFar, () => {});
    return whole;
  };

/** Asks after the player has stopped typing. A newer question replaces one that has not been asked yet. */
export function afterPause() {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  const stop = () => clearTimeout(waiting);
  const ask = <Value>(pauseMs: number, question: () => Promise<Value>): Promise<Value> => {
    stop();
    return new Promise((resolve, reject) => {
      waiting = setTimeout(() => void question().then(resolve, reject), pauseMs);
    });
  };
  return { ask, stop };
}

/**
 * Asks a question that the player just caused. A failure is shown as a message, even if another page is open by then.
 */
export const askAloud = <Value>(answer: Answer<Value>, question: Question<Value>): Promise<boolean> =>
  attempt(async () => {
    await answer.ask(question);
    if (answer.problem.value) throw answer.problem.value;
  });
