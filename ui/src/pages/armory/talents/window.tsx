import * as spending from "../../../state/armory/spending";
import { mainTree, spentIn, summaryOf, sumRanks } from "../../../state/armory/talents";
import { nodeKey, type TalentPreset } from "../../../state/armory/trees";
import { GameIcon } from "../../../widgets/game/icon";
import { Tabs } from "../../../widgets/tabs";
import { TalentGrid } from "./grid";
import { OrderCard } from "./order";
import { usePanel, type Panel, type TalentWindowProps } from "./panel";
import "./talents.css";
import { TalentTooltip } from "./tooltip";

/** The talents of a character or a build. If the title changes, a new window starts without the old one's choices. */
export const TalentWindow = (props: TalentWindowProps) => (
  <Frame key={`${props.system} ${props.frameTitle}`} {...props} />
);

function Frame(props: TalentWindowProps) {
  const panel = usePanel(props);
  return (
    <div class={`talent-window ${props.system}`} style={{ "--accent": props.accentColor }}>
      <Header panel={panel} />
      <TreeTabs panel={panel} />
      {panel.compared && <CompareStrip panel={panel} preset={panel.compared} />}
      {!panel.editable && <ImportNote panel={panel} />}
      <div class="talent-body">
        <div class="talent-tree">
          <TreeBanner panel={panel} />
          <TalentGrid panel={panel} />
        </div>
        <div class="talent-side">
          <TalentTooltip panel={panel} />
          <OrderCard panel={panel} />
        </div>
      </div>
    </div>
  );
}

function Header({ panel }: { panel: Panel }) {
  const { system, frameTitle, frameSubtitle, tree, shown, maxPoints, left, previewed, editable } = panel;
  const tooMany = spentIn(shown) - maxPoints;
  return (
    <header class="talent-head">
      <GameIcon icon={tree.icon} size={40} />
      <div class="talent-titles">
        <h2>
          {frameTitle} <span class="pill">{summaryOf(shown)}</span>
          {system === "legacy" && <span class="pill">16-Point Character Cap</span>}
        </h2>
        <p>{frameSubtitle}</p>
      </div>
      <div class="armory-actions">
        <span class={`talent-plaque ${tooMany > 0 ? "over" : left === 0 ? "capped" : ""}`}>
          {system === "legacy" ? "Legacy Points:" : "Talent Points:"}{" "}
          <b>
            {spentIn(shown)} / {maxPoints}
          </b>
          {editable && previewed === null && (tooMany > 0 ? ` (${tooMany} too many)` : ` (${left} left)`)}
        </span>
        <Presets panel={panel} />
        {editable && <UndoAndReset panel={panel} />}
      </div>
    </header>
  );
}

interface PresetChoiceProps {
  presets: readonly TalentPreset[];
  /** Shown while no preset is chosen. */
  invitation: string;
  prefix?: string;
  chosen?: TalentPreset | null;
  onChoose: (preset: TalentPreset | null) => void;
}

function PresetChoice({ presets, invitation, prefix = "", chosen = null, onChoose }: PresetChoiceProps) {
  const choose = (event: { currentTarget: HTMLSelectElement }) => {
    onChoose(presets[Number(event.currentTarget.value)] ?? null);
    if (!chosen) event.currentTarget.value = "-1";
  };
  return (
    <select aria-label={invitation} value={chosen ? presets.indexOf(chosen) : -1} onChange={choose}>
      <option value={-1}>{invitation}</option>
      {presets.map(({ label }, index) => (
        <option key={label} value={index}>
          {prefix}
          {label}
        </option>
      ))}
    </select>
  );
}

function Presets({ panel }: { panel: Panel }) {
  const { presets, compared, compare, editable, budget, spent, change, chooseTree } = panel;
  if (presets.length === 0) return null;
  const load = (preset: TalentPreset | null) => {
    if (!preset) return;
    const loaded = spending.loadPreset(budget, spent, preset);
    change(loaded);
    chooseTree(mainTree(loaded.trees));
  };
  return (
    <>
      <PresetChoice
        presets={presets}
        invitation="⇄ Compare Build…"
        prefix="vs. "
        chosen={compared}
        onChoose={compare}
      />
      {editable && <PresetChoice presets={presets} invitation="✦ Load Preset…" onChoose={load} />}
    </>
  );
}

/**
 * Both buttons are always drawn, also while they are disabled. Otherwise the first point would move the tree under the
 * pointer.
 */
function UndoAndReset({ panel }: { panel: Panel }) {
  const { budget, spent, change, preview, inspect, onUndo } = panel;
  const last = spending.lastLearned(budget, spent);
  const undo = () => {
    preview(null);
    if (onUndo) onUndo();
    else if (last) change(spending.unlearn(spent, last.treeIdx, last.node), true);
    if (last) inspect(last.treeIdx, nodeKey(last.node));
  };
  return (
    <>
      <button
        title={onUndo ? "Bring back the points as they were" : "Undo last spent point"}
        disabled={!last && !onUndo}
        onClick={undo}
      >
        ↶ Undo
      </button>
      <button disabled={spentIn(spent.trees) === 0} onClick={() => change(spending.resetAll(spent))}>
        Reset All
      </button>
    </>
  );
}

function TreeTabs({ panel }: { panel: Panel }) {
  const { treeDefs, treeIdx, shown, chooseTree, frameTitle } = panel;
  const tabs = treeDefs.map(({ name, role, icon }, index) => ({
    id: `${index}`,
    label: name,
    icon,
    count: (
      <>
        <small>{role}</small>
        <span class="talent-tab-points">{shown[index]!.points}</span>
      </>
    ),
  }));
  return (
    <Tabs
      look="talent-tab"
      label={`Trees of ${frameTitle}`}
      tabs={tabs}
      active={`${treeIdx}`}
      onChoose={(id) => chooseTree(Number(id))}
    />
  );
}

function TreeBanner({ panel }: { panel: Panel }) {
  const { tree, treeIdx, shown, spent, editable, change } = panel;
  return (
    <div class="talent-banner">
      <span>
        Points spent in {tree.name}: <b>{shown[treeIdx]!.points}</b>
      </span>
      {editable && spent.trees[treeIdx]!.points > 0 && (
        <button onClick={() => change(spending.resetTree(spent, treeIdx))}>✕ Reset {tree.name}</button>
      )}
    </div>
  );
}

function CompareStrip({ panel, preset }: { panel: Panel; preset: TalentPreset }) {
  const { matched, extra, missing } = spending.comparePreset(panel.shown, preset);
  return (
    <p class="talent-note">
      <span>
        Comparing vs. {preset.label}: {matched} matched · +{extra} higher · −{missing} missing
      </span>
      <button onClick={() => panel.compare(null)}>✕ Clear</button>
    </p>
  );
}

/** Some sources only have the number of points, not the talents. */
function ImportNote({ panel: { system, spent, treeIdx, isFromCompanion } }: { panel: Panel }) {
  const { points, ranks } = spent.trees[treeIdx]!;
  if (points > 0 && sumRanks(ranks) === 0) {
    return (
      <p class="talent-note">
        <span>
          Only tree point totals (<b>{points} pts</b>) were returned for this import.
          {!isFromCompanion && " Log in with Tallowick Companion to capture individual talent ranks."}
        </span>
      </p>
    );
  }
  if (system === "class" || spentIn(spent.trees) > 0) return null;
  return (
    <p class="talent-note">
      <span>
        Legacy perk allocations aren't exposed by Battle.net's API yet. You can inspect all 3 trees below or
        click <b>Clone to Gear & Talent Planner</b> above to configure and share a 16-point Legacy build.
      </span>
    </p>
  );
}
