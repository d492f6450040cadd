import { useEffect } from "preact/hooks";
import type { ReportRow } from "../../bridge/reports";
import { countLabel, formatDurationMs, formatFileSize } from "../../format";
import { userId } from "../../state/account";
import { openReport } from "../../state/logs/report";
import * as list from "../../state/logs/reports";
import { flavor } from "../../state/logs/route";
import { guilds } from "../../state/logs/choice";
import { DataTable, KindPills, Section } from "../../widgets/views";
import { isMissing, Missing, Time } from "./parts";

const scopes = [
  ["public", "Public"],
  ["guild", "Guild"],
  ["mine", "My Reports"],
] as const;

/** The search starts so many milliseconds after the last key. */
const patienceMs = 100;

/** The list of reports on the server. */
export function ReportList() {
  const { query, scope, guildFilter, reports } = list;
  useEffect(() => {
    const timer = setTimeout(list.loadReports, patienceMs);
    return () => clearTimeout(timer);
  }, [flavor.value, query.value, scope.value, guildFilter.value, userId.value]);
  const controls = (
    <div class="logs-line">
      {scope.value === "guild" && guilds.value.length > 1 && (
        <select
          class="tw-select"
          aria-label="Guild"
          value={guildFilter.value ?? ""}
          onChange={(event) => (guildFilter.value = Number(event.currentTarget.value) || null)}
        >
          <option value="">All My Guilds</option>
          {guilds.value.map(({ id, name }) => (
            <option key={id} value={id}>{`<${name}>`}</option>
          ))}
        </select>
      )}
      <KindPills label="Whose reports" options={scopes} chosen={scope.value} onChoose={list.chooseScope} />
      <button onClick={list.loadReports}>Refresh</button>
    </div>
  );
  return (
    <Section title="Raid & Dungeon Reports" aside={controls}>
      <div class="logs-reports">
        {isMissing(reports) && <Missing of={reports} text="Loading combat reports..." />}
        {reports.value.length > 0 ? <Rows rows={reports.value} /> : !isMissing(reports) && <NoReports />}
      </div>
    </Section>
  );
}

const NoReports = () => (
  <p class="logs-note">
    No combat reports uploaded for this filter yet. Upload a <code>WoWCombatLog.txt</code> above to publish
    the first raid report & boss rankings!
  </p>
);

const Rows = ({ rows }: { rows: readonly ReportRow[] }) => (
  <DataTable
    label="Reports"
    rows={rows}
    keyOf={({ code }) => code}
    onOpen={({ code }) => void openReport(code)}
    columns={[
      { label: "Report", cell: (row) => <ReportName row={row} /> },
      {
        label: "Zone / Raid",
        cell: ({ zoneName, realm }) => (
          <>
            <span class="pill">{zoneName}</span> <small>{realm}</small>
          </>
        ),
      },
      {
        label: "Bosses",
        cell: ({ bossKills, wipes }) => (
          <>
            <span class="logs-good">{countLabel(bossKills, "Kill")}</span>
            {wipes > 0 && ` · ${countLabel(wipes, "Wipe")}`}
          </>
        ),
      },
      { label: "Players", right: true, cell: ({ playerCount }) => playerCount },
      { label: "Duration", right: true, cell: ({ durationMs }) => formatDurationMs(durationMs) },
      { label: "Uploaded", right: true, cell: ({ createdAt }) => <Time of={createdAt} /> },
    ]}
  />
);

function ReportName({ row }: { row: ReportRow }) {
  const { title, code, visibility, guildName, hasRawLog, rawGzBytes = 0 } = row;
  const stored = `Archived raw log stored in Cloud${rawGzBytes > 0 ? ` (${formatFileSize(rawGzBytes)} .gz)` : ""}`;
  return (
    <span class="logs-chips">
      <b>{title}</b> <small>#{code}</small>
      {visibility === "private" && <span class="pill warn">Private</span>}
      {visibility === "guild" && <span class="pill gold">Guild{guildName && `: <${guildName}>`}</span>}
      {hasRawLog && (
        <span class="pill" title={stored}>
          Cloud Raw
        </span>
      )}
    </span>
  );
}
