import { useSignal } from "@preact/signals";
import type { GuideLevelTraining, GuideSpecPlan, GuideTalentBracket } from "../../bridge/records";
import { classKey, classPlan, specPlan } from "../../state/guide/guide";
import { currentLevel } from "../../state/guide/progress";
import { choose } from "../../state/guide/settings";
import { raceLabel } from "../../state/guide/steps";
import { CheckRow } from "../../widgets/field";
import { Segmented } from "../../widgets/segmented";
import { Tabs } from "../../widgets/tabs";
import { Section } from "../../widgets/views";

const between = (level: number, least: number, most: number) => Math.min(most, Math.max(least, level));
/** Trainers teach something new at every second level. */
const nextTraining = (level: number) => between(level + (level % 2), 2, 60);

export const talentAt = ({ talents }: GuideSpecPlan, level: number): GuideTalentBracket | undefined =>
  talents.find(({ startLevel, endLevel }) => startLevel <= level && level <= endLevel);

export const trainingAt = ({ training }: GuideSpecPlan, level: number): GuideLevelTraining | undefined =>
  training.find((row) => row.level === level);

function skillsInShort({ priority, train }: GuideLevelTraining): string {
  if (priority === "skip-visit") return "⊘ Skip Trainer Visit (Save Gold)";
  return `${train.slice(0, 2).join(", ")}${train.length > 2 ? ` +${train.length - 2}` : ""}`;
}

/** What the character should learn now, in one line. A click shows the whole plan below it. */
export function ClassPlan() {
  const isOpen = useSignal(false);
  const plan = specPlan.value;
  if (!plan) return null;
  const level = currentLevel.value;
  const talent = talentAt(plan, between(level, 10, 60));
  const training = trainingAt(plan, nextTraining(level));
  const specs = classPlan.value?.specs ?? [];
  return (
    <section class="guide-plan">
      <div class="guide-plan-line">
        <b>
          ⚔ {raceLabel(classKey.value)}: {plan.name}
        </b>
        {specs.length > 1 && (
          <Segmented
            label="Leveling spec"
            options={specs.map(({ id, shortName }) => [id, shortName])}
            chosen={plan.id}
            onChoose={(id) => choose("spec", id)}
          />
        )}
        {talent && (
          <span>
            <small>{level < 10 ? "Lv 10 First Talent:" : `Lv ${between(level, 10, 60)} Talent:`}</small>{" "}
            {talent.tree} — {talent.talent} ({talent.points})
          </span>
        )}
        {training && (
          <span>
            <small>Lv {training.level} Skills:</small> {skillsInShort(training)}
          </span>
        )}
        <button
          class="ghost"
          title="View opinionated leveling spec, 10–60 talents, and 2–60 gold-saving skill training plan"
          aria-expanded={isOpen.value}
          onClick={() => (isOpen.value = !isOpen.value)}
        >
          {isOpen.value ? "Hide 1–60 Class Plan ▴" : "1–60 Skills & Talents ▾"}
        </button>
      </div>
      {isOpen.value && <WholePlan plan={plan} level={level} />}
    </section>
  );
}

const tabs = [
  { id: "skills", label: "Gold-Saver Skills (Lv 2–60)" },
  { id: "talents", label: "Talent Roadmap (Lv 10–60)" },
  { id: "guide", label: "Rotation, Weapons & Gold Rules" },
] as const;

interface PlanProps {
  plan: GuideSpecPlan;
  level: number;
}

function WholePlan({ plan, level }: PlanProps) {
  const tab = useSignal<(typeof tabs)[number]["id"]>("skills");
  const Pane = { skills: Skills, talents: Talents, guide: Advice }[tab.value];
  return (
    <div class="guide-plan-whole">
      <Tabs
        look="stage-tab"
        label="Class plan"
        tabs={tabs.filter(({ id }) => id !== "talents" || plan.talents.length > 0)}
        active={tab.value}
        onChoose={(id) => (tab.value = id)}
      />
      <Pane plan={plan} level={level} />
    </div>
  );
}

const verdicts: Record<string, string> = { "skip-visit": "⊘ Skip Visit", essential: "★ Must Train" };

function Skills({ plan, level }: PlanProps) {
  const showAll = useSignal(false);
  const rows = plan.training.filter((row) => showAll.value || row.level >= Math.max(2, level - 2));
  return (
    <>
      <CheckRow checked={showAll.value} onChange={(checked) => (showAll.value = checked)}>
        Show All Levels (2–60)
      </CheckRow>
      <ul class="guide-plan-rows">
        {rows.map((row) => (
          <li key={row.level} class={row.level === nextTraining(level) ? "current" : ""}>
            <b>Lv {row.level}</b>
            <span class={`guide-verdict ${row.priority}`}>{verdicts[row.priority] ?? "● If In Town"}</span>
            <div>
              <SkillChips row={row} />
              {row.train.length === 0 && (
                <span>
                  Save travel time & mount gold — no worthwhile {plan.shortName} upgrades unlock at Level{" "}
                  {row.level}.
                </span>
              )}
              {row.tip && <p class="guide-note">💡 {row.tip}</p>}
            </div>
          </li>
        ))}
      </ul>
    </>
  );
}

/** What to learn from the trainer, and what to skip. */
export const SkillChips = ({ row }: { row: GuideLevelTraining }) => (
  <span class="guide-chips">
    {row.train.map((skill) => (
      <span key={skill} class="pill ok">
        ✓ {skill}
      </span>
    ))}
    {row.skip.map((skill) => (
      <span key={skill} class="pill">
        ⊘ Skip: {skill}
      </span>
    ))}
  </span>
);

function lookOf({ startLevel, endLevel }: GuideTalentBracket, level: number): string {
  if (endLevel < level) return "past";
  return startLevel <= level ? "current" : "";
}

const Talents = ({ plan, level }: PlanProps) => (
  <ul class="guide-plan-rows">
    {plan.talents.map((row) => (
      <li key={row.startLevel} class={lookOf(row, level)}>
        <b>Lv {row.startLevel === row.endLevel ? row.startLevel : `${row.startLevel}–${row.endLevel}`}</b>
        <span>{row.tree}</span>
        <div>
          <b>
            {row.talent} ({row.points})
          </b>{" "}
          {lookOf(row, level) === "current" && <span class="pill gold">CURRENT POINT</span>} — {row.note}
        </div>
      </li>
    ))}
  </ul>
);

const Advice = ({ plan }: PlanProps) => (
  <div class="guide-advice">
    <Section title={`Why ${plan.name} (${plan.roleTag})`}>{plan.whyThisSpec}</Section>
    <Section title="Leveling Rotation & Pull Rhythm">{plan.rotationSummary}</Section>
    <Section title="1–60 Weapon & Stat Progression">{plan.weaponProgression}</Section>
    <Section title="Mount Gold Optimization Rules">
      <ul>
        {plan.goldRules.map((rule) => (
          <li key={rule}>{rule}</li>
        ))}
      </ul>
    </Section>
  </div>
);
