import { useEffect } from "preact/hooks";
import type { Ranking, SpeedRuns } from "../../bridge/reports";
import { countLabel, formatDurationMs, formatNumber } from "../../format";
import { openReport } from "../../state/logs/report";
import { classesFor } from "../../state/armory/gear";
import * as ranked from "../../state/logs/rankings";
import { flavor, openCharacter } from "../../state/logs/route";
import { ParseBadge } from "../../widgets/game/badges";
import { classColor } from "../../widgets/game/colors";
import { DataTable, KindPills, Section } from "../../widgets/views";
import { callingOf, isMissing, Missing } from "./parts";

const metrics = [
  ["dps", "DPS"],
  ["hps", "HPS"],
] as const;
const mostRuns = 10;

/** The rankings of all reports for this game: the fastest kills, and the most damage and healing. */
export function BossRankings() {
  useEffect(() => {
    ranked.encounterId.value = null;
    void ranked.loadSpeedRuns();
  }, [flavor.value]);
  const { rankings, speedRuns, encounterId, className, metric } = ranked;
  useEffect(
    () => void ranked.loadRankings(),
    [flavor.value, encounterId.value, className.value, metric.value],
  );
  // The part above the rankings is drawn first, so that it does not move their buttons.
  if (!speedRuns.isKnown.value && !speedRuns.problem.value) {
    return <Missing of={rankings} text="Loading boss rankings..." />;
  }
  const { fastestRuns = [], fastestBossKills = [] } = speedRuns.value ?? {};
  return (
    <>
      {fastestRuns.length + fastestBossKills.length > 0 && (
        <Fastest runs={{ fastestRuns, fastestBossKills }} />
      )}
      <Leaderboards />
    </>
  );
}

const Fastest = ({ runs: { fastestRuns, fastestBossKills } }: { runs: SpeedRuns }) => (
  <div class="logs-columns">
    <Section title="Fastest Full Clears">
      <DataTable
        label="Fastest full clears"
        rows={fastestRuns.slice(0, mostRuns)}
        keyOf={({ code }) => code}
        onOpen={({ code }) => void openReport(code)}
        columns={[
          { label: "#", cell: ({ rank }) => `#${rank}` },
          { label: "Run", cell: ({ title }) => <b>{title}</b> },
          { label: "Zone", cell: ({ zoneName }) => zoneName },
          { label: "Time", right: true, cell: ({ durationMs }) => formatDurationMs(durationMs) },
        ]}
      />
    </Section>
    <Section title="Fastest Boss Kills">
      <DataTable
        label="Fastest boss kills"
        rows={fastestBossKills.slice(0, mostRuns)}
        keyOf={({ rank }) => rank}
        onOpen={({ reportCode, fightId }) => void openReport(reportCode, fightId)}
        columns={[
          { label: "#", cell: ({ rank }) => `#${rank}` },
          { label: "Boss", cell: ({ bossName }) => <b>{bossName}</b> },
          { label: "DPS", right: true, cell: ({ raidDps }) => formatNumber(Math.round(raidDps)) },
          { label: "Time", right: true, cell: ({ durationMs }) => formatDurationMs(durationMs) },
        ]}
      />
    </Section>
  </div>
);

function Leaderboards() {
  const { rankings, encounterId, className, metric } = ranked;
  const { encounters = [], rankings: rows = [], activeEncounterId } = rankings.value ?? {};
  const controls = (
    <div class="logs-line">
      {encounters.length > 0 && (
        <select
          class="tw-select"
          aria-label="Boss"
          value={encounterId.value ?? activeEncounterId}
          onChange={(event) => (encounterId.value = Number(event.currentTarget.value))}
        >
          {encounters.map((boss) => (
            <option key={boss.encounterId} value={boss.encounterId}>
              {`${boss.bossName} (${boss.zoneName} · ${countLabel(boss.sampleKills, "kill")})`}
            </option>
          ))}
        </select>
      )}
      <select
        class="tw-select"
        aria-label="Class"
        value={className.value}
        onChange={(event) => (ranked.chosenClass.value = event.currentTarget.value)}
      >
        <option value="">All Classes</option>
        {classesFor(flavor.value).map(({ name }) => (
          <option key={name}>{name}</option>
        ))}
      </select>
      <KindPills
        label="Metric"
        options={metrics}
        chosen={metric.value}
        onChoose={(id) => (metric.value = id)}
      />
    </div>
  );
  return (
    <Section title="Boss Parse Leaderboards" aside={controls}>
      {isMissing(rankings) && <Missing of={rankings} text="Loading boss rankings..." />}
      {rows.length > 0 ? <Rows rows={rows} /> : !isMissing(rankings) && <NoRankings />}
    </Section>
  );
}

const NoRankings = () => (
  <p class="logs-note">
    No boss kills indexed for this filter yet. Upload a raid or dungeon combat log to populate boss
    leaderboards!
  </p>
);

function Rows({ rows }: { rows: readonly Ranking[] }) {
  const metric = ranked.metric.value;
  return (
    <DataTable
      label="Rankings"
      rows={rows}
      keyOf={({ reportCode, fightId, charName, realm }) => `${reportCode} ${fightId} ${charName} ${realm}`}
      onOpen={({ reportCode, fightId }) => void openReport(reportCode, fightId)}
      columns={[
        { label: "Rank", cell: ({ rank }) => `#${rank}` },
        { label: "Parse", cell: ({ parsePct }) => <ParseBadge pct={parsePct} /> },
        {
          label: "Character",
          cell: ({ charName, realm, className }) => (
            <>
              <button
                class="tw-text-link"
                style={{ color: classColor(className) }}
                onClick={() => openCharacter(charName, realm)}
              >
                {charName}
              </button>{" "}
              <small>{realm}</small>
            </>
          ),
        },
        { label: "Spec", cell: callingOf },
        { label: "Duration", right: true, cell: ({ durationMs }) => formatDurationMs(durationMs) },
        { label: metric.toUpperCase(), right: true, cell: (row) => row[metric].toFixed(1) },
        { label: "Report", cell: ({ reportCode }) => <small class="logs-code">{reportCode}</small> },
      ]}
    />
  );
}
