import { signal } from "@preact/signals";
import * as overlays from "./overlays";

export interface Question {
  title: string;
  text: string;
  /** What the button says that does it. */
  answer: string;
  run: () => unknown;
}

/** What is asked before something is gone for good. */
export const question = signal<Question | null>(null);

export function askFirst(asked: Question): void {
  question.value = asked;
  overlays.open("question");
}

export function agree(): void {
  overlays.close("question");
  question.value?.run();
}
