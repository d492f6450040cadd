import type { ComponentChildren } from "preact";
import type { GuideQuestObjective, GuideStep } from "../../bridge/records";
import { copyAloud } from "../../state/clipboard";
import { selected } from "../../state/clients";
import { character, classKey, live, specPlan } from "../../state/guide/guide";
import {
  actionOf,
  instructionOf,
  locationLabel,
  questTrackerMacro,
  raceLabel,
  trainingLevelOf,
} from "../../state/guide/steps";
import { isInOrder } from "../../state/guide/settings";
import { openInBrowser } from "../../state/machine";
import { SkillChips, talentAt, trainingAt } from "./class-plan";

interface DetailProps {
  step: GuideStep;
}

/** Everything about a step except its sentence. For the current step, the places are shown at once. */
export function StepDetails({ step, isCurrent = false }: { step: GuideStep; isCurrent?: boolean }) {
  const ownNote = character.value?.stepNotes[step.id];
  return (
    <div class="guide-details">
      {ownNote && (
        <p>
          <b>Your note:</b> {ownNote}
        </p>
      )}
      <Training step={step} />
      <QuestPills step={step} />
      {step.cardDetails && (
        <ul>
          {step.cardDetails.map(({ label, text }) => (
            <li key={text}>
              {label && <b>{label}: </b>}
              {text}
            </li>
          ))}
        </ul>
      )}
      <Objectives step={step} />
      {step.playerNote && (
        <p>
          <b>Tip:</b> {step.playerNote}
        </p>
      )}
      <Tracker step={step} />
      {step.optionalInstructions && (
        <details>
          <summary>{step.optionalInstructions.title}</summary>
          <ol>
            {step.optionalInstructions.steps.map((text) => (
              <li key={text}>{text}</li>
            ))}
          </ol>
        </details>
      )}
      <Locations step={step} isOpen={isCurrent} />
    </div>
  );
}

function verdict(priority: string, level: string): string {
  if (priority === "skip-visit") return "⊘ SKIP TRAINER VISIT — SAVE MOUNT GOLD";
  return `${priority === "essential" ? "★ MUST TRAIN" : "● TRAIN IF PASSING TOWN"} (${level})`;
}

function Training({ step }: { step: GuideStep }) {
  const plan = specPlan.value;
  const level = trainingLevelOf(step);
  const row = plan && level && trainingAt(plan, level);
  // A pack's author sends players to the trainer for a reason, so the visit is not marked as unnecessary.
  if (!row || (isInOrder.value && row.priority === "skip-visit")) return null;
  const talent = level >= 10 && talentAt(plan, level);
  return (
    <div class="guide-box">
      <b class={`guide-verdict ${row.priority}`}>{verdict(row.priority, `${plan.shortName} Lv ${level}`)}</b>
      <small>
        {raceLabel(classKey.value)} · {plan.name}
      </small>
      <SkillChips row={row} />
      {talent && (
        <p>
          Lv {level} Talent Point: {talent.tree} —{" "}
          <b>
            {talent.talent} ({talent.points})
          </b>{" "}
          — {talent.note}
        </p>
      )}
      {row.tip && <p>💡 {row.tip}</p>}
    </div>
  );
}

/** The progress of the step's quests in the game. */
function QuestPills({ step }: DetailProps) {
  const seen = live.value;
  if (!seen) return null;
  const pills = (step.questIds ?? []).flatMap((id) => {
    if (seen.completedQuestIds.includes(id)) return [<span class="pill ok">✓ Turned In (#{id})</span>];
    const quest = seen.activeQuests.find(({ questId }) => questId === id);
    if (!quest) return [];
    const objectives = quest.objectivesText && ` — ${quest.objectivesText}`;
    return [
      <span class={quest.complete ? "pill ok" : "pill gold"}>
        {quest.complete ? "✓ Complete in Log" : "● In Quest Log"}
        {objectives}
      </span>,
    ];
  });
  return pills.length > 0 ? <div class="guide-chips">{pills}</div> : null;
}

/** If the address of a page about it is known, the name is a link to that page. */
const Named = ({ name, address }: { name: string; address?: string | null }) =>
  address ? (
    <button class="tw-text-link" title={address} onClick={() => openInBrowser(address)}>
      {name}
    </button>
  ) : (
    <b>{name}</b>
  );

interface ObjectiveProps {
  objective: GuideQuestObjective;
  badge: ComponentChildren;
}

const Objective = ({ objective, badge }: ObjectiveProps) => (
  <li class="guide-box">
    {badge} <Named name={objective.quest} address={objective.sourceUrl} />
    {instructionOf(objective) && <p>{instructionOf(objective)}</p>}
    {objective.requirements.length > 0 && (
      <ul>
        {objective.requirements.map((text) => (
          <li key={text}>{text}</li>
        ))}
      </ul>
    )}
  </li>
);

function Objectives({ step }: DetailProps) {
  const objectives = step.questObjectives ?? [];
  const wanted = objectives.filter(({ action }) => action !== "progress");
  const alongTheWay = objectives.filter(({ action }) => action === "progress");
  return (
    <>
      {step.showQuestObjectives !== false && wanted.length > 0 && (
        <ul class="guide-objectives">
          {wanted.map((objective) => {
            const [label, explanation] = actionOf(objective);
            const badge = (
              <span class={`pill ${objective.action === "complete" ? "gold" : "warn"}`} title={explanation}>
                {label}
              </span>
            );
            return <Objective key={objective.quest} objective={objective} badge={badge} />;
          })}
        </ul>
      )}
      {(step.incidentalText || alongTheWay.length > 0) && (
        <div>
          <b>Along the way:</b> {step.incidentalText}
          <ul class="guide-objectives">
            {alongTheWay.map((objective) => (
              <Objective
                key={objective.quest}
                objective={{ ...objective, instruction: null, sourceUrl: null }}
                badge={<span class="pill">ALONG THE WAY</span>}
              />
            ))}
          </ul>
        </div>
      )}
    </>
  );
}

function Tracker({ step }: DetailProps) {
  const tracker = questTrackerMacro(step, selected.value?.flavor);
  if (!tracker) return null;
  const { quests, command } = tracker;
  return (
    <div class="guide-box">
      <p>
        Update tracked quests ({quests.length} {quests.length === 1 ? "quest" : "quests"} for this leg — or
        click <b>Sync Quest Tracker</b> directly on the in-game HUD):
      </p>
      <div class="guide-chips">
        {quests.map(({ id, name }) => (
          <span key={id} class="pill">
            {name}
          </span>
        ))}
      </div>
      <button onClick={() => copyAloud(command, "Copied quest tracker command to clipboard.")}>
        Copy Tracker Script
      </button>
    </div>
  );
}

function Locations({ step, isOpen }: DetailProps & { isOpen: boolean }) {
  const locations = step.locations ?? [];
  if (!step.locationNote && locations.length === 0) return null;
  return (
    <details open={isOpen}>
      <summary>
        {step.locationSummary || "Locations & Coordinates"} ({locations.length})
      </summary>
      {step.locationNote && <p>{step.locationNote}</p>}
      <ul class="guide-locations">
        {locations.map((location) => (
          <li key={`${location.purpose} ${location.name}`}>
            {location.purpose && `${location.purpose}: `}
            <Named name={location.name} address={location.sourceUrl} /> — {locationLabel(location)}
          </li>
        ))}
      </ul>
    </details>
  );
}
