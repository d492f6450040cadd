import { useSignal } from "@preact/signals";
import { hasCloud } from "../../../state/account";
import { orderFromTrees } from "../../../state/armory/spending";
import { levelingPlan, spentIn, summaryOf, type PlanRow } from "../../../state/armory/talents";
import { copyAloud } from "../../../state/clipboard";
import { GameIcon } from "../../../widgets/game/icon";
import { Segmented } from "../../../widgets/segmented";
import type { Panel } from "./panel";

const span = (from: number, to: number): string => (from === to ? `${from}` : `${from}–${to}`);

const rankText = ({ startRank, endRank, node }: PlanRow): string =>
  `${startRank === endRank ? "" : `${startRank}→`}${endRank}/${node.maxRank}`;

function placeText({ system }: Panel, { startStep, endStep, startLevel, endLevel }: PlanRow): string {
  if (system === "class") return `Lv ${span(startLevel, endLevel)}`;
  return startStep === endStep ? `#${startStep}` : `#${startStep}–${endStep}`;
}

/** The order in the short form that players use. */
function orderText(panel: Panel, groups: readonly PlanRow[]): string {
  const label = (row: PlanRow) => {
    if (panel.system === "class") return placeText(panel, row);
    return `${row.startStep === row.endStep ? "Pt" : "Pts"} ${span(row.startStep, row.endStep)}`;
  };
  const lines = groups.map((row) => `${label(row)}: ${row.node.name} (${rankText(row)}) [${row.treeName}]`);
  return [`${panel.frameTitle} (${summaryOf(panel.spent.trees)})`, ...lines].join("\n");
}

function subtitleOf({ system, spent, maxPoints, firstPointLevel, editable }: Panel): string {
  const count = spent.order.length;
  if (count === 0) {
    return editable
      ? "Points are recorded automatically in the exact order you click them"
      : "No custom leveling click order recorded for this snapshot";
  }
  if (system === "legacy") return `${count} / ${maxPoints} points recorded in click sequence`;
  return `Lv ${firstPointLevel} → Lv ${firstPointLevel + count - 1} (${count} pts recorded)`;
}

type Detail = "grouped" | "steps";
const details: [Detail, string][] = [
  ["grouped", "Milestones"],
  ["steps", "Every Point"],
];

/** Shows the order in which to learn the talents. */
export function OrderCard({ panel }: { panel: Panel }) {
  const detail = useSignal<Detail>("grouped");
  const { system, treeDefs, spent, firstPointLevel } = panel;
  const { steps, groups } = levelingPlan(treeDefs, spent.order, firstPointLevel);
  const rows = detail.value === "grouped" ? groups : steps;
  return (
    <section class="talent-order">
      <header>
        <div>
          <h3>{system === "legacy" ? "Legacy Point Unlock Order" : "Leveling Talent Order"}</h3>
          <small>{subtitleOf(panel)}</small>
        </div>
        {groups.length > 0 && (
          <div class="armory-actions">
            <Segmented
              label="Order detail"
              options={details}
              chosen={detail.value}
              onChoose={(id) => (detail.value = id)}
            />
            <button
              title="Copy leveling talent order to clipboard"
              onClick={() =>
                copyAloud(orderText(panel, groups), "Copied the talent order to your clipboard!")
              }
            >
              Copy Order
            </button>
          </div>
        )}
      </header>
      {spent.order.length > 1 && <PreviewBar panel={panel} />}
      {rows.length === 0 ? (
        <NoOrder panel={panel} />
      ) : (
        <ol class="talent-steps">
          {rows.map((row) => (
            <Step key={row.startStep} panel={panel} row={row} />
          ))}
        </ol>
      )}
    </section>
  );
}

function Step({ panel, row }: { panel: Panel; row: PlanRow }) {
  const { system, previewed, inspect } = panel;
  const { node, treeIdx, key, treeName, startStep, endRank } = row;
  return (
    <li class={previewed !== null && startStep > previewed ? "later" : ""}>
      <button onClick={() => inspect(treeIdx, key)}>
        <span class="talent-step-place">{placeText(panel, row)}</span>
        <GameIcon icon={node.icon} isSpell={system === "class"} size={22} />
        <span class="talent-step-name">
          {node.name} <small>{treeName}</small>
        </span>
        <span class={endRank === node.maxRank ? "talent-step-rank maxed" : "talent-step-rank"}>
          {rankText(row)}
        </span>
      </button>
    </li>
  );
}

function PreviewBar({ panel }: { panel: Panel }) {
  const { system, spent, firstPointLevel, previewed, preview } = panel;
  const count = spent.order.length;
  const last = firstPointLevel + count - 1;
  const told =
    previewed === null
      ? {
          legacy: `Scrub Unlock Progress (1–${count})`,
          class: `Preview Build by Level (Lv ${firstPointLevel}–${last})`,
        }
      : {
          legacy: `Previewing: ${previewed} / ${count} pts`,
          class: `Previewing Level ${firstPointLevel + previewed - 1}`,
        };
  return (
    <label class="talent-preview">
      <span>{told[system]}</span>
      <input
        type="range"
        min={1}
        max={count}
        value={previewed ?? count}
        onInput={(event) => {
          const points = Number(event.currentTarget.value);
          preview(points < count ? points : null);
        }}
      />
      <button disabled={previewed === null} onClick={() => preview(null)}>
        Full
      </button>
    </label>
  );
}

const invitations = {
  legacy: [
    "Click perks in the order you plan to unlock your 16 Legacy Points",
    "your unlock path saves with your shared build link",
  ],
  class: [
    "Click talents in the order you want to learn them from Level 10 onward",
    "your exact leveling sequence will be saved & shared with your public build link",
  ],
};

function NoOrder({ panel }: { panel: Panel }) {
  const { system, editable, spent, budget, change } = panel;
  if (!editable) {
    return (
      <p class="talent-hint">
        Open or fork this build in the Gear & Talent Planner to record a shareable Level 10–60 talent leveling
        order.
      </p>
    );
  }
  return (
    <>
      <p class="talent-hint">{invitations[system].slice(0, hasCloud.value ? 2 : 1).join(" — ")}.</p>
      {spentIn(spent.trees) > 0 && (
        <button onClick={() => change(orderFromTrees(budget, spent))}>✦ Generate Order from Tree</button>
      )}
    </>
  );
}
