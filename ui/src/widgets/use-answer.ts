import { useLayoutEffect, useMemo } from "preact/hooks";
import { answer, type Answer, type Question } from "../state/answer";

/**
 * What a part of a page asks for by itself: when it is shown, and again when one of the inputs changes. It is forgotten
 * with the part.
 */
export function useAnswer<Value>(
  unknown: Value,
  question: Question<Value>,
  inputs: readonly unknown[],
): Answer<Value> {
  const kept = useMemo(() => answer(unknown), []);
  useLayoutEffect(() => void kept.ask(question), inputs); // before the frame is drawn, so that no old answer shows
  return kept;
}
