import type { GuideStep } from "../../bridge/records";
import { mark } from "../../state/guide/progress";
import type { StepState } from "../../state/guide/marks";
import { categoryOf, stepCategories } from "../../state/guide/steps";
import { StepDetails } from "./step-details";

export const elementId = (step: GuideStep): string => `twg-step-${step.id}`;

/** The labels of a step: its kind and its conditions. */
export function StepBadges({ step, isLarge = false }: { step: GuideStep; isLarge?: boolean }) {
  const { label, short, color } = categoryOf(step.category);
  return (
    <>
      <span class="pill" style={{ color, borderColor: `${color}55` }}>
        {isLarge ? label : short}
      </span>
      {step.targetLevel && <span class="pill">Lv {step.targetLevel}</span>}
      {step.essential && (
        <span class="pill gold" title="Preserved during level catch-up">
          ★ Essential
        </span>
      )}
      {step.secondaryCategories.map((id) => (
        <span key={id} class="pill">
          + {id in stepCategories ? categoryOf(id).short : id}
        </span>
      ))}
      {step.conditions.map((condition) => (
        <span key={condition} class="pill warn">
          {condition}
        </span>
      ))}
      {step.noteLabel && <span class="pill">{step.noteLabel}</span>}
      <small>{step.section}</small>
    </>
  );
}

interface StepCardProps {
  step: GuideStep;
  position: number;
  state: StepState;
  isLeftOut: boolean;
  isNext: boolean;
}

/**
 * A card in the list of steps. It gets only these values, so that it is not redrawn without need: the list may have
 * hundreds of cards.
 */
export function StepCard({ step, position, state, isLeftOut, isNext }: StepCardProps) {
  const isFinished = state === "done" || state === "skipped";
  return (
    <li id={elementId(step)} class={`guide-step ${state} ${isNext ? "next" : ""}`}>
      <input
        type="checkbox"
        aria-label={`Done: ${step.text}`}
        checked={state === "done"}
        onChange={(event) => mark(step, event.currentTarget.checked ? "done" : "")}
      />
      <div class="guide-step-body">
        <div class="guide-badges">
          <StepBadges step={step} />
          {isNext && <span class="pill gold">WHAT'S NEXT</span>}
        </div>
        <p>
          <span class="guide-position">{position}.</span> {step.text}
        </p>
        {!isFinished && <StepDetails step={step} />}
      </div>
      <div class="guide-step-actions">
        {!isFinished && (
          <button class="ghost" onClick={() => mark(step, "deferred")}>
            Do later
          </button>
        )}
        {isLeftOut && <small>Left out with its quest</small>}
        {state !== "done" && !isLeftOut && (
          <button class="ghost" onClick={() => mark(step, state === "skipped" ? "" : "skipped")}>
            {state === "skipped" ? "Unskip" : "Skip"}
          </button>
        )}
      </div>
    </li>
  );
}
