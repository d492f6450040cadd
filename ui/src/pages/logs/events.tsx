import { useSignal, type Signal } from "@preact/signals";
import { useEffect, useMemo } from "preact/hooks";
import type { EventPage, EventRow, FightDetail, PlayerSummary } from "../../bridge/records";
import type { SharedReport } from "../../bridge/reports";
import { formatNumber } from "../../format";
import { answer } from "../../state/answer";
import {
  downloadRawLog,
  eventsOfPage,
  isLocal,
  preview,
  readEvents,
  type EventFilter,
} from "../../state/logs/report";
import { CheckRow } from "../../widgets/field";
import { DataTable, KindPills, Section } from "../../widgets/views";
import { isMissing, Missing } from "./parts";

const types = [
  ["all", "All"],
  ["damage", "Damage"],
  ["heal", "Healing"],
  ["cast", "Casts"],
  ["aura", "Buffs / Auras"],
  ["interrupt", "Interrupts"],
  ["death", "Deaths"],
] as const;

/** After typing stops for a moment, the search starts. Rows that are out of sight are not drawn either. */
const patienceMs = 120;
/** How many matches are counted after the page's last row. */
const countedBeyond = 5000;
const beginning: EventFilter = { eventType: "all", actor: "", q: "", isWhole: false, offset: 0 };

/** The lines of the log, one page at a time. */
export function RawEvents({ report, fight }: { report: SharedReport; fight: FightDetail }) {
  const filter = useSignal(beginning);
  const showsRaw = useSignal(false);
  const page = useMemo(() => answer<EventPage | null>(null), []);
  const wanted = filter.value;
  useEffect(() => {
    const timer = setTimeout(() => void page.ask(() => readEvents(wanted)), isLocal.value ? 0 : patienceMs);
    return () => clearTimeout(timer);
  }, [wanted, fight]);
  const change = (to: Partial<EventFilter>) => (filter.value = { ...filter.value, offset: 0, ...to });

  const { rawStartLine: start, rawEndLine: end, name } = fight.summary;
  const range = wanted.isWhole
    ? "(Entire Raid Report)"
    : `(Lines ${formatNumber(start)}–${formatNumber(end || start)} for ${name})`;
  return (
    <Section
      title={isLocal.value ? "Raw Combat Log Events Explorer" : "Cloud Raw Combat Log Events Explorer"}
      aside={
        !isLocal.value && report.hasRawLog && <button onClick={downloadRawLog}>Download Raw .txt.gz</button>
      }
    >
      <p class="logs-note">
        {isLocal.value ? "Read from the log on this computer " : "Streamed directly from Cloud "}
        <code>{preview.value?.sourcePath.split("/").at(-1) ?? "raw.log.gz"}</code> {range}
      </p>
      <Filters wanted={wanted} change={change} players={fight.players} showsRaw={showsRaw} />
      {page.value && !isMissing(page) ? (
        <Page page={page.value} showsRaw={showsRaw.value} turnTo={(offset) => change({ offset })} />
      ) : (
        <Missing of={page} text="Streaming raw CLEU lines..." />
      )}
    </Section>
  );
}

interface FiltersProps {
  wanted: EventFilter;
  change: (to: Partial<EventFilter>) => void;
  players: readonly PlayerSummary[];
  showsRaw: Signal<boolean>;
}

const Filters = ({ wanted, change, players, showsRaw }: FiltersProps) => (
  <div class="logs-toolbar">
    <KindPills
      label="Kinds of events"
      options={types}
      chosen={wanted.eventType as (typeof types)[number][0]}
      onChoose={(eventType) => change({ eventType })}
    />
    <select
      class="tw-select"
      aria-label="Whose events"
      value={wanted.actor}
      onChange={(event) => change({ actor: event.currentTarget.value })}
    >
      <option value="">All Raiders & NPCs</option>
      {players.map(({ guid, name, className }) => (
        <option key={guid} value={name}>{`${name} (${className})`}</option>
      ))}
    </select>
    <input
      type="text"
      class="tw-input"
      aria-label="Text in the events"
      placeholder="Filter spell, actor, or CLEU text (e.g. Stormstrike, Crushing)..."
      value={wanted.q}
      onInput={(event) => change({ q: event.currentTarget.value })}
    />
    <span class="logs-line">
      <CheckRow checked={wanted.isWhole} onChange={(isWhole) => change({ isWhole })}>
        Entire Report
      </CheckRow>
      <CheckRow checked={showsRaw.value} onChange={(on) => (showsRaw.value = on)}>
        Raw CLEU
      </CheckRow>
    </span>
  </div>
);

interface PageProps {
  page: EventPage;
  showsRaw: boolean;
  turnTo: (offset: number) => void;
}

const firstScreen = 30;

/** Draws the visible rows first, and all others a moment later. */
function useRows(page: EventPage): readonly EventRow[] {
  const seen = useSignal<EventPage | null>(null);
  useEffect(() => {
    const timer = setTimeout(() => (seen.value = page), patienceMs);
    return () => clearTimeout(timer);
  }, [page]);
  return seen.value === page ? page.events : page.events.slice(0, firstScreen);
}

function Page({ page, showsRaw, turnTo }: PageProps) {
  const rows = useRows(page);
  if (!page.hasRawLog) {
    return (
      <p class="logs-note">
        This report was uploaded as a summary-only log without a Cloud <code>raw.log.gz</code> archive. All
        new Desktop & Web uploads automatically include the compressed raw combat log for full Cloud Raw
        Events viewing!
      </p>
    );
  }
  const { offset, events, totalMatched } = page;
  if (events.length === 0) {
    return <p class="logs-note">No raw combat log events matched your current filters.</p>;
  }
  const end = offset + events.length;
  const isMore = totalMatched >= offset + eventsOfPage + countedBeyond;
  return (
    <>
      <div class="logs-pager">
        <span>
          Showing {formatNumber(offset + 1)}–{formatNumber(end)} of {formatNumber(totalMatched)}
          {isMore && "+"} matching events
        </span>
        <button disabled={offset === 0} onClick={() => turnTo(Math.max(0, offset - eventsOfPage))}>
          ← Prev {eventsOfPage}
        </button>
        <button disabled={end >= totalMatched} onClick={() => turnTo(offset + eventsOfPage)}>
          Next {eventsOfPage} →
        </button>
      </div>
      <div class="logs-events">
        <DataTable
          label="Events"
          rows={rows}
          keyOf={({ lineNo }) => lineNo}
          below={({ rawLine }) => showsRaw && <code>{rawLine}</code>}
          columns={columns}
        />
      </div>
    </>
  );
}

/**
 * Writes "20:08:29.018". The log's text also has the date before it and the difference to UTC after it, which are left
 * out.
 */
const clockOf = (timestamp: string): string => /\d+:\d+:\d+\.\d{3}/.exec(timestamp)?.[0] ?? timestamp;

const columns = [
  { label: "Line", cell: ({ lineNo }: EventRow) => <small>#{lineNo}</small> },
  {
    label: "Time",
    cell: ({ timestamp }: EventRow) => (
      <span class="logs-clock" title={timestamp}>
        {clockOf(timestamp)}
      </span>
    ),
  },
  { label: "Subevent", cell: ({ subevent }: EventRow) => <span class="pill">{subevent}</span> },
  {
    label: "Source → Target",
    cell: ({ sourceName, destName }: EventRow) =>
      `${sourceName || "Environment"}${destName ? ` → ${destName}` : ""}`,
  },
  {
    label: "Ability / Spell",
    cell: ({ spellName, spellId }: EventRow) => (
      <>
        {spellName || "—"} {spellId > 1 && <small>#{spellId}</small>}
      </>
    ),
  },
  {
    label: "Amount / Detail",
    cell: ({ detail }: EventRow) => <span class="logs-clock">{detail || "—"}</span>,
  },
];
