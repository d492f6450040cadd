import { signal, useSignal } from "@preact/signals";
import { useEffect } from "preact/hooks";
import type { GuideStep } from "../../bridge/records";
import { character, dataset } from "../../state/guide/guide";
import * as progress from "../../state/guide/progress";
import type { PathGroup, RouteStep } from "../../state/guide/progress";
import { isInOrder } from "../../state/guide/settings";
import { stepCategories } from "../../state/guide/steps";
import { SearchInput } from "../../widgets/field";
import { LongList } from "../../widgets/long-list";
import { Segmented } from "../../widgets/segmented";
import { EmptyCard } from "../../widgets/stage";
import { KindPills } from "../../widgets/views";
import { elementId, StepCard } from "./step-card";

const chapterLabels: Record<string, string> = {
  opening: "1–22 Opening",
  "level-30": "22–30",
  "level-35": "30–35",
  "level-40": "35–40",
  "level-45": "40–45",
  "level-50": "45–50",
  "level-55": "50–55",
  "level-60": "55–60 · Hyjal",
};

const categories = Object.entries(stepCategories).map(([id, { short }]) => [id, short] as const);

export function Filters() {
  const { query, finished, category, chapter } = progress;
  const chapters = dataset.value?.chapters ?? [];
  return (
    <div class="guide-filters">
      <SearchInput
        text={query}
        label="Search the route"
        placeholder="Search steps, quests, NPCs, or zones…"
        clearTitle="Clear"
      />
      {chapters.length > 1 && (
        <select
          aria-label="Levels"
          value={chapter}
          onChange={(event) => (progress.chosenChapter.value = event.currentTarget.value)}
        >
          <option value="all">{isInOrder.value ? "All Chapters" : "All Brackets (1–60)"}</option>
          {chapters.map(({ id, title }) => (
            <option key={id} value={id} title={title}>
              {chapterLabels[id] ?? title}
            </option>
          ))}
        </select>
      )}
      <div class="guide-finished">
        <small>Completed:</small>
        <Segmented
          label="Completed steps"
          options={progress.finishedChoices}
          chosen={finished.value}
          onChoose={(id) => (finished.value = id)}
        />
      </div>
      <KindPills
        label="Categories"
        options={[["all", "All Categories"], ...categories]}
        chosen={category.value}
        onChoose={(id) => (category.value = category.value === id ? "all" : id)}
      />
    </div>
  );
}

/**
 * The step to which the list should scroll. It is a new object each time, so that the player can go to the same step
 * twice.
 */
const wanted = signal<{ step: GuideStep } | null>(null);

export function showInList(step: GuideStep): void {
  progress.clearFilters();
  wanted.value = { step };
}

const isGroup = (row: RouteStep | PathGroup): row is PathGroup => "path" in row;

export function StepList() {
  const closed = useSignal<ReadonlySet<string>>(new Set());
  const { next } = progress.summary.value;
  const sought = wanted.value?.step;
  const rows = progress.listed.value.flatMap((row) => {
    if (!isGroup(row)) return [row];
    const isOpen = !closed.value.has(row.path.id) || row.steps.some(({ step }) => step === sought);
    return isOpen ? [row, ...row.steps] : [row];
  });
  useEffect(() => {
    if (!sought) return;
    document.getElementById(elementId(sought))?.scrollIntoView({ behavior: "smooth", block: "center" });
  }, [wanted.value]);
  const toggle = ({ path }: PathGroup) => {
    const left = new Set(closed.value);
    if (!left.delete(path.id)) left.add(path.id);
    wanted.value = null;
    closed.value = left;
  };

  if (rows.length === 0) {
    const text = (
      <>
        Adjust your search query, category filter, or switch <b>Completed</b> visibility to <b>All</b>.
      </>
    );
    return <EmptyCard title="No matching steps visible" text={text} />;
  }
  return (
    <LongList
      class="guide-steps"
      rows={rows}
      wanted={character.value?.id ?? ""}
      rowHeight={96}
      reach={rows.findIndex((row) => !isGroup(row) && row.step === sought) + 1}
    >
      {(row) =>
        isGroup(row) ? (
          <PathHeader key={row.key} group={row} isOpen={!closed.value.has(row.path.id)} onToggle={toggle} />
        ) : (
          <StepCard key={row.step.id} {...row} isNext={row === next} />
        )
      }
    </LongList>
  );
}

interface PathHeaderProps {
  group: PathGroup;
  isOpen: boolean;
  onToggle: (group: PathGroup) => void;
}

function PathHeader({ group, isOpen, onToggle }: PathHeaderProps) {
  const { path, steps } = group;
  const remaining = steps.filter(({ state }) => !state).length;
  return (
    <li class="guide-path">
      <button aria-expanded={isOpen} onClick={() => onToggle(group)}>
        <b>
          {isOpen ? "▾" : "▸"} {path.title}
        </b>
        <span class="pill">
          Steps {steps[0]!.position}–{steps.at(-1)!.position} · {remaining} remaining
        </span>
      </button>
      <p class="guide-note">{path.description}</p>
    </li>
  );
}
