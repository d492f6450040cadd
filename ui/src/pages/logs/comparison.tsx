import { useSignal } from "@preact/signals";
import { useEffect, useMemo } from "preact/hooks";
import type { FightDetail, FightSummary } from "../../bridge/records";
import { formatDurationMs, formatNumber } from "../../format";
import { answer } from "../../state/answer";
import { readFight } from "../../state/logs/report";
import { classColor } from "../../widgets/game/colors";
import { DataTable, Section } from "../../widgets/views";
import { comparePlayers, otherPulls, signed } from "./compared-players";
import { Figure, Missing } from "./parts";

const outcome = ({ kill, unfinished }: FightSummary): string =>
  unfinished ? "Unfinished" : kill ? "Kill" : "Wipe";
const look = (isGood: boolean): string => (isGood ? "logs-good" : "logs-bad");

/** The differences between two pulls of the same report. */
export function PullComparison({ fight, fights }: { fight: FightDetail; fights: readonly FightSummary[] }) {
  const { summary } = fight;
  const others = otherPulls(summary, fights);
  const wished = useSignal<number | null>(null);
  const chosen = others.find(({ fightId }) => fightId === wished.value) ?? others[0];
  const other = useMemo(() => answer<FightDetail | null>(null), []);
  useEffect(() => {
    other.forget();
    if (chosen) void other.ask(() => readFight(chosen.fightId));
  }, [summary.fightId, chosen?.fightId]);

  if (!chosen) {
    return (
      <Section title="Pull-by-Pull Comparison">
        <p class="logs-note">Upload a report with at least 2 pulls to compare them side-by-side.</p>
      </Section>
    );
  }
  return (
    <Section title="Pull-by-Pull Comparison">
      <p class="logs-note logs-line">
        Current: <b>{`#${summary.fightId} ${summary.name}`}</b> ({outcome(summary)}) vs.
        <select
          class="tw-select"
          aria-label="Other pull"
          value={chosen.fightId}
          onChange={(event) => (wished.value = Number(event.currentTarget.value))}
        >
          {others.map((pull) => (
            <option key={pull.fightId} value={pull.fightId}>
              {`#${pull.fightId} ${pull.name} (${outcome(pull)} · ${formatDurationMs(pull.durationMs)})`}
            </option>
          ))}
        </select>
      </p>
      {other.value ? (
        <Compared fight={fight} other={other.value} />
      ) : (
        <Missing of={other} text="Loading comparison pull…" />
      )}
    </Section>
  );
}

function Compared({ fight, other }: { fight: FightDetail; other: FightDetail }) {
  const [now, then] = [fight.summary, other.summary];
  const rate = (label: string, current: number, before: number) => (
    <Figure
      label={label}
      value={<span class={look(current >= before)}>{signed(current - before)} /s</span>}
      note={`${formatNumber(Math.round(current))} vs ${formatNumber(Math.round(before))}`}
    />
  );
  const seconds = Math.round((now.durationMs - then.durationMs) / 1000);
  return (
    <>
      <div class="logs-figures">
        {rate("Raid DPS Delta", now.raidDps, then.raidDps)}
        {rate("Raid HPS Delta", now.raidHps, then.raidHps)}
        <Figure
          label="Duration"
          value={`${formatDurationMs(now.durationMs)} vs ${formatDurationMs(then.durationMs)}`}
          note={`${seconds}s diff`}
        />
        <Figure
          label="Deaths"
          value={
            <span class={look(now.deathsCount <= then.deathsCount)}>
              {now.deathsCount} vs {then.deathsCount}
            </span>
          }
          note={`${signed(now.deathsCount - then.deathsCount)} deaths`}
        />
      </div>
      <DataTable
        label="Players of both pulls"
        rows={comparePlayers(fight, other)}
        keyOf={({ name }) => name}
        columns={[
          { label: "Player", cell: (row) => <b style={{ color: classColor(row.className) }}>{row.name}</b> },
          { label: `Pull #${now.fightId} DPS`, right: true, cell: (row) => row.dps.toFixed(1) },
          { label: `Pull #${then.fightId} DPS`, right: true, cell: (row) => row.otherDps.toFixed(1) },
          {
            label: "Delta",
            right: true,
            cell: ({ delta }) => <b class={look(delta >= 0)}>{signed(delta)}</b>,
          },
          { label: "Deaths", right: true, cell: (row) => `${row.deaths} vs ${row.otherDeaths}` },
        ]}
      />
    </>
  );
}
