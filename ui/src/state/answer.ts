import { batch, signal, type ReadonlySignal } from "@preact/signals";
import { kindOf } from "../bridge/shell";
import { attempt, friendlyError } from "./toast";

/** What was last answered. Only the latest question counts: an answer to an earlier one is dropped when it comes. */
export interface Answer<Value> extends ReadonlySignal<Value> {
  /** There was an answer, so that an empty one is the truth. */
  readonly isKnown: ReadonlySignal<boolean>;
  readonly loading: ReadonlySignal<boolean>;
  /** Why the latest question found no answer, in words for the player. What was known before stays. */
  readonly problem: ReadonlySignal<string>;
  /** The latest question found no answer because nobody could be reached. */
  readonly isOffline: ReadonlySignal<boolean>;
  /**
   * Never rejects. Says whether an answer came that counts. The question may show a part of its answer while the rest is
   * on its way.
   */
  ask(question: Question<Value>): Promise<boolean>;
  /** Takes what is known from elsewhere. Questions under way are out of date. */
  set(value: Value): void;
  /** Begins anew, as for something else that is opened. What is certain of it already can be shown meanwhile. */
  forget(soFar?: Value): void;
}

export type Question<Value> = (showSoFar: (part: Value) => void) => Promise<Value>;

export function answer<Value>(unknown: Value): Answer<Value> {
  const value = signal(unknown);
  const isKnown = signal(false);
  const loading = signal(false);
  const problem = signal("");
  const isOffline = signal(false);
  let latest = 0;

  const settle = (next: Value, isAnswer: boolean, failure?: unknown) =>
    batch(() => {
      latest++;
      value.value = next;
      isKnown.value = isAnswer;
      loading.value = false;
      problem.value = failure === undefined ? "" : friendlyError(failure);
      isOffline.value = kindOf(failure) === "offline";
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

  const set = (next: Value) => settle(next, true);
  const forget = (soFar = unknown) => settle(soFar, false);
  return Object.assign(value, { isKnown, loading, problem, isOffline, ask, set, forget });
}

const patienceMs = 300;

/** What is known here is shown while a slow service is asked for the rest. */
export const ownFirst =
  <Value>(read: (atOnce: boolean) => Promise<Value>): Question<Value> =>
  async (showSoFar) => {
    const whole = read(false);
    const isThere = whole.then(() => true, () => true); // prettier-ignore
    const pause = new Promise<boolean>((resolve) => setTimeout(() => resolve(false), patienceMs));
    if (!(await Promise.race([isThere, pause]))) await read(true).then(showSoFar, () => {});
    return whole;
  };

/** Waits until typing has paused. What is typed meanwhile takes the question's place, which then is never asked. */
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

/** Asks for what the player just wished for: a failure is told in the toast, whatever page is open by then. */
export const askAloud = <Value>(answer: Answer<Value>, question: Question<Value>): Promise<boolean> =>
  attempt(async () => {
    await answer.ask(question);
    if (answer.problem.value) throw answer.problem.value;
  });
