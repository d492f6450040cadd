import { useLayoutEffect, useMemo } from "preact/hooks";
import { answer, type Answer, type Question } from "../state/answer";

/**
 * Loads an answer for one part of a page: when the part is first shown, and again when one of the inputs changes. The
 * answer is forgotten when the part is removed.
 */
export function useAnswer<Value>(
  unknown: Value,
  question: Question<Value>,
  inputs: readonly unknown[],
): Answer<Value> {
  const kept = useMemo(() => answer(unknown), []);
  // Must run before the frame is drawn, or the old answer would appear for a moment.
  useLayoutEffect(() => void kept.ask(question), inputs);
  return kept;
}
