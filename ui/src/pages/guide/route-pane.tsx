import { useSignal } from "@preact/signals";
import { useEffect } from "preact/hooks";
import { character, live } from "../../state/guide/guide";
import * as progress from "../../state/guide/progress";
import type { RouteStep } from "../../state/guide/progress";
import { highestLevel, isInOrder } from "../../state/guide/settings";
import { categoryOf } from "../../state/guide/steps";
import { UndoIcon } from "../../widgets/icons";
import { typedInto } from "../../widgets/field";
import { EmptyCard } from "../../widgets/stage";
import { ClassPlan } from "./class-plan";
import { StepBadges } from "./step-card";
import { StepDetails } from "./step-details";
import { Filters, showInList, StepList } from "./step-list";

/** The step to do now, in large letters, and the next ones below it. */
export const RoutePane = () => (
  <>
    <CatchUpOffer />
    <NextStep />
    <ProgressPanel key={character.value?.id} />
    <ClassPlan />
    <Filters />
    <StepList />
  </>
);

function CatchUpOffer() {
  const isBusy = progress.catchingUp.value;
  if (!progress.hasOutgrown.value) return null;
  const level = live.value!.level;
  return (
    <section class="guide-banner">
      <div>
        <h2>
          ⚡ Level {level} Detected on Level {progress.summary.value.next?.step.targetLevel} Route Steps
        </h2>
        <p>
          Outleveled this bracket (e.g. from dungeon runs or grinding)? Smart Catch-Up fast-forwards low-XP
          filler steps while preserving <b>quests in your quest log</b>, <b>flight paths</b>,{" "}
          <b>class quests</b> and <b>latest essential skill training</b> (with 1-click Undo).
        </p>
      </div>
      <button class="primary" disabled={isBusy} onClick={() => progress.catchUp()}>
        {isBusy ? "Catching Up…" : `⚡ Catch Up to Lv ${level}`}
      </button>
    </section>
  );
}

function NextStep() {
  const { next, then, nextLevel, steps, deferred } = progress.summary.value;
  if (nextLevel) {
    const text =
      "The next steps of the guide need it. Until then, fight what lives nearby. " +
      "Already there? Type /reload in the game, and Tallowick sees it.";
    return <EmptyCard title={`Reach Level ${nextLevel}`} text={text} />;
  }
  if (!next) {
    const text =
      deferred.length > 0
        ? `You still have ${deferred.length} deferred step(s) in 'Do Later' below.`
        : "You have completed or skipped every step in this route.";
    return <EmptyCard title="🎉 All Main Route Steps Completed!" text={text} />;
  }
  const { step, position, state } = next;
  // The label contains the step. So the second half of a double click cannot press the same button for the next step.
  const about = (deed: string) => `${deed}: ${step.text}`;
  return (
    <section class="guide-next" style={{ borderLeftColor: categoryOf(step.category).color }}>
      <div class="guide-badges">
        <b>
          WHERE YOU'RE AT — STEP #{position} OF {steps.length}
        </b>
        <StepBadges step={step} isLarge />
      </div>
      <h2>{step.text}</h2>
      <StepDetails key={step.id} step={step} isCurrent />
      <div class="guide-next-actions">
        <button
          class="primary"
          aria-label={about("Mark Complete")}
          onClick={() => progress.mark(step, "done")}
        >
          Mark Complete
        </button>
        {state !== "deferred" && (
          <button aria-label={about("Do Later")} onClick={() => progress.mark(step, "deferred")}>
            Do Later
          </button>
        )}
        <button
          title={
            step.path && !isInOrder.value
              ? "Before its entrance this leaves out the whole dungeon, inside it this quest"
              : ""
          }
          aria-label={about("Skip")}
          onClick={() => progress.mark(step, "skipped")}
        >
          Skip
        </button>
        <button class="ghost" onClick={() => showInList(step)}>
          Jump ↓
        </button>
      </div>
      {then.length > 0 && (
        <ol class="guide-then" aria-label="What comes next">
          {then.map(({ step, position }) => (
            <li key={step.id}>
              <span class="guide-position">{position}.</span> {step.text}
            </li>
          ))}
        </ol>
      )}
    </section>
  );
}

type Drawer = "later" | "position" | null;

function ProgressPanel() {
  const { done, skipped, deferred, steps, percent } = progress.summary.value;
  const drawer = useSignal<Drawer>(null);
  const toggle = (wanted: Drawer) => (drawer.value = drawer.value === wanted ? null : wanted);
  const { undo = [], redo = [] } = character.value!;
  return (
    <section class="guide-progress">
      <div class="guide-progress-line">
        <span>
          <b>{percent}% Complete</b>{" "}
          <small>
            {done} done • {skipped} skipped • {deferred.length} do later • {steps.length} total steps
          </small>
        </span>
        <button disabled={undo.length === 0} onClick={progress.undo}>
          <UndoIcon /> Undo
        </button>
        <button disabled={redo.length === 0} onClick={progress.redo}>
          ↷ Redo
        </button>
        <button aria-expanded={drawer.value === "later"} onClick={() => toggle("later")}>
          Do Later ({deferred.length})
        </button>
        <button aria-expanded={drawer.value === "position"} onClick={() => toggle("position")}>
          Set Position ▾
        </button>
      </div>
      <progress max={100} value={percent} aria-label="Route" />
      {drawer.value === "position" && <Position />}
      {drawer.value === "later" && <Deferred steps={deferred} />}
    </section>
  );
}

/** Helps if the character is not where the guide thinks it is. */
function Position() {
  const { steps, next } = progress.summary.value;
  const chosen = useSignal("");
  const level = useSignal("");
  const current = (next ?? steps.at(-1))?.step.id ?? "";
  useEffect(() => void (chosen.value = current), [current, steps.length]);
  const submit = (work: () => unknown) => (event: Event) => {
    event.preventDefault();
    work();
  };
  return (
    <div class="guide-position-forms">
      <form onSubmit={submit(() => progress.setActiveStep(chosen.value))}>
        <select
          aria-label="Active step"
          value={chosen.value}
          onChange={(event) => (chosen.value = event.currentTarget.value)}
        >
          {steps.map(({ step, position }) => (
            <option key={step.id} value={step.id}>
              {position}. {step.targetLevel && `[Lv ${step.targetLevel}] `}
              {step.text}
            </option>
          ))}
        </select>
        <button>Set Active Step</button>
      </form>
      <form noValidate onSubmit={submit(() => progress.catchUpTo(level.value))}>
        <label for="guide-level">Catch Up Lv:</label>
        <input
          id="guide-level"
          type="number"
          min={2}
          max={highestLevel.value}
          title="Fast-forward route to match a character level while keeping essential unlocks & active quests"
          value={level}
          onInput={(event) => (level.value = event.currentTarget.value)}
        />
        <button disabled={progress.catchingUp.value}>⚡ Catch Up</button>
      </form>
    </div>
  );
}

function Deferred({ steps }: { steps: RouteStep[] }) {
  if (steps.length === 0) {
    return (
      <p class="guide-note">
        Nothing set aside. Click <b>Do Later</b> on any step to park it here while keeping the main route
        moving.
      </p>
    );
  }
  return (
    <ul class="guide-deferred">
      {steps.map((row) => (
        <DeferredStep key={row.step.id} {...row} />
      ))}
    </ul>
  );
}

function DeferredStep({ step, position }: RouteStep) {
  const save = (event: Event) => {
    event.preventDefault();
    void progress.saveNote(step.id);
  };
  return (
    <li>
      <div>
        <b>
          #{position} · {step.text}
        </b>{" "}
        <small>{step.section}</small>
      </div>
      <div class="guide-next-actions">
        <button class="primary" onClick={() => progress.mark(step, "")}>
          Resume
        </button>
        <button onClick={() => progress.mark(step, "done")}>Complete</button>
        <button onClick={() => progress.mark(step, "skipped")}>Skip</button>
        <form onSubmit={save}>
          <input
            type="text"
            aria-label="Personal note"
            placeholder="Personal note (e.g. Need group, return at 26)..."
            maxLength={500}
            {...typedInto(progress.noteOn(step.id), "note")}
          />
          <button>Save Note</button>
        </form>
      </div>
    </li>
  );
}
