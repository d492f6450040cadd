import type { ComponentChildren } from "preact";
import type { WclAbilityBreakdown, WclFightAnalysis } from "../../bridge/records";
import { formatDurationMs, formatNumber } from "../../format";
import { openInBrowser } from "../../state/machine";
import { jumpToMarket } from "../../state/page";
import { togglePull } from "../../state/warcraft-logs/coach";
import { DataTable } from "../../widgets/views";
import { oneDecimal, Percent, rounded } from "./parts";

const tagsShown = 3;
const abilitiesShown = 10;

const clock = (seconds: number): string => formatDurationMs(seconds * 1000);

/** One pull of a boss: its figures in a line. A click shows the abilities. */
export const PullCard = ({ pull, isExpanded }: { pull: WclFightAnalysis; isExpanded: boolean }) => (
  <article class="wcl-pull">
    <button class="wcl-pull-line" aria-expanded={isExpanded} onClick={() => togglePull(pull.fightId)}>
      <span class="wcl-pull-name">
        <small>#{pull.fightId}</small> <b>{pull.bossName}</b> <Outcome {...pull} />
      </span>
      <Figures {...pull} />
    </button>
    <Tags {...pull} />
    {isExpanded && <Details {...pull} />}
  </article>
);

const Outcome = ({ kill, bossPct, durationSec }: WclFightAnalysis) =>
  kill ? (
    <span class="pill ok">Kill • {clock(durationSec)}</span>
  ) : (
    <span class="pill">
      Wipe{bossPct !== null && ` (${oneDecimal(bossPct)}%)`} • {clock(durationSec)}
    </span>
  );

const Value = ({ label, children }: { label: string; children: ComponentChildren }) => (
  <span class="wcl-value">
    <small>{label}</small>
    <span>{children}</span>
  </span>
);

function Target({ dps, target90Dps }: WclFightAnalysis) {
  if (target90Dps === null) return <>—</>;
  if (dps >= target90Dps) return <span class="logs-good">✓ {target90Dps.toFixed(0)}+</span>;
  return (
    <span class="wcl-warn">
      {target90Dps.toFixed(0)} (+{(target90Dps - dps).toFixed(0)})
    </span>
  );
}

const unitOf = ({ heals }: WclFightAnalysis) => (heals ? "HPS" : "DPS");

/** A player without a rank is missing in the raid's table. That does not mean 0 damage, so a dash is shown. */
const Figures = (pull: WclFightAnalysis) => (
  <>
    <Value label={`${unitOf(pull)} (Raid)`}>
      {pull.raidRank > 0 ? `${oneDecimal(pull.dps)} (#${pull.raidRank}/${pull.raidDpsCount})` : "—"}
    </Value>
    <Value label="Parse">
      <Percent value={pull.parsePercent} text={rounded} />
    </Value>
    <Value label="90% Target">
      <Target {...pull} />
    </Value>
    <Value label="Active">
      {pull.raidRank > 0 ? (
        <span class={pull.activePct < 90 && !pull.heals ? "wcl-warn" : ""}>
          {oneDecimal(pull.activePct)}%
        </span>
      ) : (
        "—"
      )}
    </Value>
    <Value label="Misses">
      {pull.heals ? "—" : <span class={pull.missCount > 0 ? "wcl-warn" : ""}>{pull.missCount}</span>}
    </Value>
  </>
);

function Tags({ died, deathTimeSec, deathAbility, missingConsumables, pullNotes }: WclFightAnalysis) {
  if (pullNotes.length === 0 && missingConsumables.length === 0) return null;
  const more = missingConsumables.length - tagsShown;
  return (
    <div class="logs-chips">
      {died && (
        <span class="pill danger">
          Died{deathTimeSec !== null && ` @ ${clock(deathTimeSec)}`}
          {deathAbility && ` (${deathAbility})`}
        </span>
      )}
      {missingConsumables.slice(0, tagsShown).map((name) => (
        <span key={name} class="pill warn">
          Missing: {name}
        </span>
      ))}
      {more > 0 && <span class="pill warn">+{more} more missing</span>}
      {pullNotes
        .filter((note) => !note.startsWith("Died "))
        .slice(0, tagsShown)
        .map((note) => (
          <span key={note} class="pill">
            {note}
          </span>
        ))}
    </div>
  );
}

function Details(pull: WclFightAnalysis) {
  const { top1Dps, top1Player, target95Dps, target99Dps, offTargetDamagePct, topBenchmarkOffTargetPct } =
    pull;
  const unit = unitOf(pull);
  const comparison = [
    top1Dps !== null && `#1 Benchmark: ${oneDecimal(top1Dps)} ${unit}${top1Player ? ` (${top1Player})` : ""}`,
    target95Dps !== null && `95%: ${target95Dps.toFixed(0)} ${unit}`,
    target99Dps !== null && `99%: ${target99Dps.toFixed(0)} ${unit}`,
    !pull.heals &&
      `Off-Target / Cleave: ${offTargetDamagePct.toFixed(0)}%` +
        (topBenchmarkOffTargetPct === null
          ? ""
          : ` (Top Benchmark: ${topBenchmarkOffTargetPct.toFixed(0)}%)`),
  ];
  return (
    <div class="wcl-details">
      <div class="logs-line">
        <span>{comparison.filter(Boolean).join(" • ")}</span>
        <button onClick={() => openInBrowser(pull.fightWebUrl)}>Inspect Pull on WCL</button>
      </div>
      <Abilities rows={pull.abilities.slice(0, abilitiesShown)} output={pull.heals ? "Healing" : "Damage"} />
      {pull.missingConsumables.length > 0 && (
        <div class="logs-chips">
          <span class="logs-label">Missing vs. #1 Benchmark on This Pull:</span>
          {pull.missingConsumables.map((name) => (
            <Missing key={name} name={name} item={pull.marketItems[name]} />
          ))}
        </div>
      )}
    </div>
  );
}

/** Only items that somebody sells have a price. */
const Missing = ({ name, item }: { name: string; item: string | undefined }) =>
  item ? (
    <button onClick={() => jumpToMarket(item)}>Price {item} →</button>
  ) : (
    <span class="pill">{name}</span>
  );

/** The player's own figure, and the best log's in brackets. */
const beside = (own: string, top: string | undefined): string =>
  top === undefined ? own : `${own} (${top})`;

const Abilities = ({ rows, output }: { rows: WclAbilityBreakdown[]; output: string }) => (
  <DataTable
    label="Abilities"
    rows={rows}
    keyOf={({ abilityId }) => abilityId}
    columns={[
      { label: "Ability", cell: ({ name }) => <b>{name}</b> },
      { label: output, right: true, cell: ({ total }) => formatNumber(total) },
      {
        label: "Share (vs #1)",
        right: true,
        cell: ({ sharePct, topBenchmarkSharePct: top }) =>
          beside(`${oneDecimal(sharePct)}%`, top === null ? undefined : `${top.toFixed(0)}%`),
      },
      {
        label: "Casts / CPM (vs #1)",
        right: true,
        cell: ({ casts, cpm, topBenchmarkCpm: top }) =>
          beside(`${casts} (${oneDecimal(cpm)})`, top === null ? undefined : oneDecimal(top)),
      },
      {
        label: "Hits / Ticks",
        right: true,
        cell: ({ hits, ticks, ticksPerCast }) =>
          ticks > 0
            ? beside(`${ticks} ticks`, ticksPerCast === null ? undefined : `${ticksPerCast.toFixed(2)}/cast`)
            : `${hits} hits`,
      },
      {
        label: "Crit %",
        right: true,
        cell: ({ critPct }) => (critPct > 0 ? `${oneDecimal(critPct)}%` : "—"),
      },
      {
        label: "Misses",
        right: true,
        cell: ({ misses }) => (misses > 0 ? <b class="wcl-warn">{misses}</b> : misses),
      },
      { label: "Targets", cell: ({ targetsSummary }) => targetsSummary || "—" },
    ]}
  />
);
