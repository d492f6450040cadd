import { useSignal } from "@preact/signals";
import { useMemo } from "preact/hooks";
import type { FightDetail } from "../../bridge/records";
import { countLabel, formatAmount, formatOffsetMs } from "../../format";
import { expandedDeath, tab } from "../../state/logs/report";
import { bucketX, chart, deathLabel, deathsNear, pinX, timelineOf } from "./timeline-lines";

function openDeath(index: number): void {
  tab.value = "deaths";
  expandedDeath.value = index;
}

/** Damage and healing during the fight, with a mark for each death. */
export function TimelineChart({ fight }: { fight: FightDetail }) {
  const { timelineDps: dps, timelineHps: hps, bucketSec, deaths } = fight;
  const cursor = useSignal<number | null>(null);
  const lines = useMemo(() => timelineOf(dps, hps, bucketSec), [fight]);
  if (dps.length === 0) return null;
  const at = cursor.value === null ? null : Math.min(cursor.value, dps.length - 1);
  const peak = (values: number[]) => formatAmount(Math.max(0, ...values));
  return (
    <section class="logs-timeline" aria-label="Timeline">
      <p class="logs-legend">
        <span class="logs-dps">Raid DPS (Peak {peak(dps)}/s)</span>
        <span class="logs-hps">Raid HPS (Peak {peak(hps)}/s)</span>
        {deaths.length > 0 && <span class="logs-bad">☠ {countLabel(deaths.length, "Death")}</span>}
      </p>
      <svg viewBox={`0 0 ${chart.width} ${chart.height}`} preserveAspectRatio="none">
        <linearGradient id="logs-dps-fill" x1="0" y1="0" x2="0" y2="1">
          <stop offset="0" stop-color="#f59e0b" stop-opacity="0.32" />
          <stop offset="1" stop-color="#f59e0b" stop-opacity="0.01" />
        </linearGradient>
        <polygon points={lines.dpsArea} fill="url(#logs-dps-fill)" />
        <polyline class="logs-curve" points={lines.hps} stroke="#34d399" stroke-width="1.6" opacity="0.85" />
        <polyline class="logs-curve" points={lines.dps} stroke="#f59e0b" stroke-width="2" />
        {deaths.map((death, index) => {
          const x = pinX(death.offsetMs, lines.spanMs);
          return (
            <g key={index} class="logs-death-pin" onClick={() => openDeath(index)}>
              <title>{deathLabel(death, index)} — Click for 12s recap</title>
              <line x1={x} x2={x} y1={8} y2={chart.bottom} stroke-dasharray="3 2" />
              {/* With no length at all, the web view would draw a flat diamond in place of a dot. */}
              <path d={`M${x} 10h0.01`} />
            </g>
          );
        })}
        {at !== null && (
          <line
            class="logs-cursor"
            x1={bucketX(at, dps.length)}
            x2={bucketX(at, dps.length)}
            y1={0}
            y2={chart.bottom}
          />
        )}
      </svg>
      <input
        type="range"
        aria-label="Moment of the fight"
        min={0}
        max={dps.length - 1}
        value={at ?? 0}
        onInput={(event) => (cursor.value = Number(event.currentTarget.value))}
      />
      <p class="logs-moment">
        {at !== null ? (
          <Moment fight={fight} at={at} />
        ) : deaths.length > 0 ? (
          "Scrub timeline or click a red death pin"
        ) : (
          "Scrub timeline"
        )}
      </p>
    </section>
  );
}

/** What happened at one point of the timeline. */
function Moment({ fight, at }: { fight: FightDetail; at: number }) {
  const { timelineDps: dps, timelineHps: hps, bucketSec, deaths } = fight;
  const ms = at * bucketSec * 1000;
  return (
    <>
      <b>{formatOffsetMs(ms)}</b> · DPS {formatAmount(dps[at]!)} · HPS {formatAmount(hps[at] ?? 0)}
      {deathsNear(deaths, ms).map(([death, index]) => (
        <button key={index} class="danger" onClick={() => openDeath(index)}>
          ☠ {deathLabel(death, index)} ({formatOffsetMs(death.offsetMs)})
        </button>
      ))}
    </>
  );
}
