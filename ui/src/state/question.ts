import { computed, signal } from "@preact/signals";
import * as overlays from "./overlays";

export interface Question {
  title: string;
  text: string;
  /** The label of the button that does it. */
  answer: string;
  run: () => unknown;
  /** A second button, for what most players want instead. The first one is then not marked as dangerous. */
  instead?: { answer: string; run: () => unknown };
}

const asked = signal<readonly Question[]>([]);
/**
 * The question that is asked before something is done that the player may not want. Further questions wait until this
 * one is answered.
 */
export const question = computed(() => asked.value[0]);

export function askFirst(another: Question): void {
  asked.value = [...asked.value, another];
  if (asked.value.length === 1) open();
}

function open(): void {
  overlays.open("question", () => {
    asked.value = asked.value.slice(1);
    if (question.value) open();
  });
}

export function agree(choice: Pick<Question, "run"> | undefined = question.value): void {
  overlays.close("question");
  choice?.run();
}
