import type { GuideStep } from "../../bridge/records";
import { entryOf } from "../keyed";

// The steps that the player has marked.

export type StepState = "done" | "skipped" | "deferred" | "";
export type Progress = Readonly<Record<string, string>>; // a StepState by the step's id

/**
 * The state that the page shows for a step: its own, or one that follows from other steps. Empty if the step is open.
 */
export function guideStepState(progress: Progress, step: GuideStep): StepState {
  const stateOf = (id: string) => entryOf(progress, id) as StepState | undefined;
  const own = stateOf(step.id);
  if (own !== undefined) return own;
  const next = step.questTracking && step.orderBefore ? stateOf(step.orderBefore) : undefined;
  if (next === "done" || next === "skipped") return next;
  const sources = (step.completionFrom ?? []).map(stateOf);
  if (sources.length === 0 || sources.some((state) => !state)) return "";
  if (sources.includes("deferred")) return "deferred";
  return sources.every((state) => state === "done") ? "done" : "skipped";
}

/**
 * The progress after a change of a step. Without a state, the step is opened again, together with the steps from which
 * its state follows.
 */
export function withStepState(progress: Progress, step: GuideStep, state: StepState): Record<string, string> {
  if (state) return { ...progress, [step.id]: state };
  const reopened = new Set([step.id, ...(step.completionFrom ?? [])]);
  return Object.fromEntries(Object.entries(progress).filter(([id]) => !reopened.has(id)));
}
