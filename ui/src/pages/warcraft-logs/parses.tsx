import { useEffect } from "preact/hooks";
import { formatNumber } from "../../format";
import { selected, selectedId } from "../../state/clients";
import * as connection from "../../state/warcraft-logs/connection";
import { openClient, view } from "../../state/warcraft-logs/scorecard";
import { Segmented } from "../../widgets/segmented";
import { StageHeader, StageTabs } from "../../widgets/stage";
import { CombatLogsBrowser } from "../logs/browser";
import { ReportCoach } from "./coach";
import { CharacterScorecard } from "./scorecard";
import { SetupCard } from "./setup";
import "./warcraft-logs.css";

const modes = [
  ["native", "Tallowick Logs"],
  ["wcl", "External WCL Import"],
] as const;

const ModeSwitch = () => (
  <Segmented
    label="Whose logs"
    options={modes}
    chosen={connection.mode.value}
    onChoose={(mode) => (connection.mode.value = mode)}
  />
);

/** All pages about a player's results: our own logs and reports, and those of Warcraft Logs. */
export function ParsesView() {
  useEffect(() => void openClient(), [selectedId.value]);
  if (connection.mode.value === "wcl") return <WarcraftLogs />;
  return (
    <CombatLogsBrowser>
      <ModeSwitch />
    </CombatLogsBrowser>
  );
}

const views = [
  { id: "report", label: "Report Coach" },
  { id: "character", label: "Character Scorecard" },
] as const;

function WarcraftLogs() {
  const { needsSetup, status } = connection;
  const help = () => connection.openHelp(needsSetup.value ? "api" : "coaching");
  const isAsking = status.loading.value && !status.value;
  return (
    <>
      <StageHeader
        title="External Warcraft Logs Import"
        hasTabs={!needsSetup.value}
        subtitle={
          <>
            Import external Warcraft Logs v2 reports & character profiles for <b>{selected.value?.name}</b>
          </>
        }
      >
        {!isAsking && <ConnectionPill />}
        <button title="Setup Guide, In-Game Logging & Character Claiming Help" onClick={help}>
          (?) Setup & Guide
        </button>
        <ModeSwitch />
      </StageHeader>
      {!needsSetup.value && (
        <StageTabs
          label="Warcraft Logs"
          tabs={views}
          active={view.value}
          onChoose={(id) => (view.value = id)}
        />
      )}
      <div class="stage-content logs-page">
        {isAsking && <p class="logs-note">Connecting to Warcraft Logs...</p>}
        {!isAsking && needsSetup.value && <SetupCard />}
        {!needsSetup.value && connection.problem.value && <NoConnection />}
        {!needsSetup.value && (view.value === "report" ? <ReportCoach /> : <CharacterScorecard />)}
      </div>
    </>
  );
}

const NoConnection = () => (
  <div class="error-banner" role="alert">
    {connection.problem.value}
    <div class="wcl-row">
      <button disabled={connection.status.loading.value} onClick={connection.checkConnection}>
        Try again
      </button>
    </div>
  </div>
);

function ConnectionPill() {
  const { needsSetup, pointsLeft, problem, rankingPointsLeft, status } = connection;
  if (needsSetup.value) return <span class="pill warn">Setup Required</span>;
  if (problem.value) return <span class="pill warn">Not Connected</span>;
  const { source, limitPerHour, pointsSpentThisHour, pointsResetInSec } = status.value!;
  const from = source === "env" ? "WCL_CLIENT_ID env var" : "saved credentials";
  const spent = Math.round(pointsSpentThisHour ?? 0);
  const title = limitPerHour
    ? `Using ${from} (${spent} / ${limitPerHour} pts used this hour)`
    : "Warcraft Logs v2 API connected";
  const isSpent = pointsLeft.value === 0 || rankingPointsLeft.value === 0;
  return (
    <span class="pill ok" title={title}>
      WCL Connected
      {pointsLeft.value !== null && ` • ${formatNumber(pointsLeft.value)} pts left`}
      {rankingPointsLeft.value !== null && ` • ${formatNumber(rankingPointsLeft.value)} for rankings`}
      {isSpent && pointsResetInSec && `, back in ${Math.ceil(pointsResetInSec / 60)} min`}
    </span>
  );
}
