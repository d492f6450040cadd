import { useSignal } from "@preact/signals";
import { useEffect } from "preact/hooks";
import type { SharedReport, Visibility } from "../../bridge/reports";
import { countLabel, formatDurationMs, formatFileSize, formatRaidTime } from "../../format";
import { hasCloud, loggedIn } from "../../state/account";
import * as report from "../../state/logs/report";
import { openReportList, route } from "../../state/logs/route";
import { askToDelete, setSharing } from "../../state/logs/sharing";
import { publishPreview, uploading } from "../../state/logs/upload";
import { Boundary } from "../../widgets/boundary";
import { FightBreakdown } from "./fight";
import { Missing } from "./parts";
import { Pulls } from "./pulls";
import { SharingList } from "./sharing-list";

/** The page of a report: where it is stored, who can see it, and its pulls. */
export function ReportPage() {
  const shown = report.overview.value;
  return (
    <>
      <div class="logs-report-bar">
        <button class="ghost" onClick={openReportList}>
          ← All Reports
        </button>
        {shown && (report.isLocal.value ? <LocalActions /> : <SharedActions shown={shown} />)}
      </div>
      {shown ? (
        <Boundary>
          <Body shown={shown} />
        </Boundary>
      ) : (
        <Missing of={report.overview} text={`Loading report ${route.value.reportCode}...`} />
      )}
    </>
  );
}

function LocalActions() {
  const toPublish = loggedIn.value ? "Publish to Cloud & Web" : "Sign in to Publish to Cloud";
  const label = report.preview.value?.code ? "Open Published Report" : toPublish;
  return (
    <>
      <span class="pill warn">Local Offline Preview</span>
      {hasCloud.value && (
        <button class="primary" disabled={uploading.value} onClick={publishPreview}>
          {uploading.value ? "Publishing to Cloud..." : label}
        </button>
      )}
    </>
  );
}

const looks: Record<Visibility, string> = { private: "warn", guild: "gold", public: "ok" };

function describeVisibility({ visibility = "public", guildName }: SharedReport): string {
  if (visibility === "guild") return guildName ? `Guild: <${guildName}>` : "Guild";
  return visibility === "private" ? "Private" : "Public";
}

function SharedActions({ shown }: { shown: SharedReport }) {
  const { code, visibility = "public", hasRawLog, rawGzBytes } = shown;
  return (
    <>
      <span class="pill">Code: {code}</span>
      <span class={`pill ${looks[visibility]}`}>{describeVisibility(shown)}</span>
      {hasRawLog && (
        <>
          <span class="pill">Cloud Raw Log{rawGzBytes > 0 && ` (${formatFileSize(rawGzBytes)})`}</span>
          <button onClick={report.downloadRawLog}>Download Raw (.txt.gz)</button>
        </>
      )}
      <button onClick={report.openWebView}>Open Web View</button>
      <button onClick={report.shareLink}>Share Link</button>
      {report.isMine.value && <OwnerActions shown={shown} />}
    </>
  );
}

const OwnerActions = ({ shown }: { shown: SharedReport }) => (
  <>
    <SharingList
      label="Who may see the report"
      sharing={report.sharingIn(shown)}
      onChoose={async (sharing) => {
        await setSharing(sharing);
        return report.sharingIn(report.overview.value ?? shown);
      }}
    />
    <button class="danger" onClick={() => askToDelete(shown)}>
      Delete
    </button>
  </>
);

/** The last fight can be seen for so long. Usually the next one is loaded by then. */
const patienceMs = 150;

/** Whether the page has waited for the chosen fight for a while. */
function useLateness(): boolean {
  const { loading } = report.fight;
  const isLate = useSignal(false);
  useEffect(() => {
    isLate.value = false;
    if (!loading.value) return;
    const timer = setTimeout(() => (isLate.value = true), patienceMs);
    return () => clearTimeout(timer);
  }, [loading.value]);
  return loading.value && isLate.value;
}

function Body({ shown }: { shown: SharedReport }) {
  const fight = report.fight.problem.value ? null : report.fight.value;
  const isLate = useLateness();
  const { title, zoneName, realm, startedAt, bossKills, wipes, participants, durationMs } = shown;
  return (
    <>
      <section class="tw-section-card logs-report-head">
        <h2>{title}</h2>
        <p>
          <span class="pill">{zoneName}</span> {realm}
          {startedAt > 0 && ` · ${formatRaidTime(startedAt)}`}
        </p>
        <p class="logs-note">
          {countLabel(bossKills, "Boss Kill")} • {countLabel(wipes, "Wipe")} •{" "}
          {countLabel(participants.length, "Raider")} • Duration {formatDurationMs(durationMs)}
        </p>
        <Pulls report={shown} />
      </section>
      {fight ? (
        <Boundary>
          <FightBreakdown report={shown} fight={fight} isLate={isLate} />
        </Boundary>
      ) : (
        <Missing
          of={report.fight}
          text={shown.fights.length > 0 ? "Loading fight breakdown..." : "There is no fight in this report."}
        />
      )}
    </>
  );
}
