import { useSignal } from "@preact/signals";
import { Fragment } from "preact";
import { useEffect } from "preact/hooks";
import type { FightDetail, FightSummary } from "../../bridge/records";
import { eveningsOf, type SharedReport, type Sharing, type Visibility } from "../../bridge/reports";
import { countLabel, formatDurationMs, formatFileSize, formatRaidDay, formatRaidTime } from "../../format";
import { loggedIn } from "../../state/account";
import * as report from "../../state/logs/report";
import { openReportList, route } from "../../state/logs/route";
import { guilds, publishPreview, uploading } from "../../state/logs/sharing";
import { Boundary } from "../../widgets/boundary";
import { CheckRow } from "../../widgets/field";
import { FightBreakdown } from "./fight";
import { Missing } from "./parts";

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
      <button class="primary" disabled={uploading.value} onClick={publishPreview}>
        {uploading.value ? "Publishing to Cloud..." : label}
      </button>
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

const choiceOf = ({ visibility = "public", guildId }: Partial<Sharing>): string =>
  visibility === "guild" ? `guild:${guildId}` : visibility;

async function chooseSharing(list: HTMLSelectElement): Promise<void> {
  const [visibility, id] = list.value.split(":");
  await report.setSharing({ visibility: visibility as Visibility, guildId: id ? Number(id) : null });
  list.value = choiceOf(report.overview.value ?? {}); // if the change failed, the old choice returns
}

function OwnerActions({ shown }: { shown: SharedReport }) {
  return (
    <>
      <select
        class="tw-select"
        aria-label="Who may see the report"
        value={choiceOf(shown)}
        onChange={(event) => chooseSharing(event.currentTarget)}
      >
        <option value="public">Share: Public</option>
        {guilds.value.map(({ id, name }) => (
          <option key={id} value={`guild:${id}`}>{`Share: Guild <${name}>`}</option>
        ))}
        <option value="private">Share: Private</option>
      </select>
      <button class="danger" onClick={() => report.askToDelete(shown)}>
        Delete
      </button>
    </>
  );
}

/**
 * The last fight stays on the screen for so long. Usually the next one is loaded by then, and the page does not jump.
 */
const patienceMs = 150;

/** The chosen fight. Undefined if the page must first wait for it. */
function useFight(): FightDetail | null {
  const { value: fight, loading, problem } = report.fight;
  const isLate = useSignal(false);
  useEffect(() => {
    isLate.value = false;
    if (!loading.value) return;
    const timer = setTimeout(() => (isLate.value = true), patienceMs);
    return () => clearTimeout(timer);
  }, [loading.value]);
  return problem.value || (loading.value && isLate.value) ? null : fight;
}

function Body({ shown }: { shown: SharedReport }) {
  const fight = useFight();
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
          <FightBreakdown report={shown} fight={fight} />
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

const looksOfPulls = {
  trash: ["•", ""],
  unfinished: ["…", ""],
  kill: ["✓", "logs-good"],
  wipe: ["✕", "logs-bad"],
} as const;

const lookOf = ({ isBoss, kill, unfinished }: FightSummary) =>
  looksOfPulls[!isBoss ? "trash" : unfinished ? "unfinished" : kill ? "kill" : "wipe"];

function Pulls({ report: { fights, startedAt } }: { report: SharedReport }) {
  const showsTrash = useSignal(false);
  const evenings = eveningsOf(fights);
  const bosses = fights.filter(({ isBoss }) => isBoss);
  const hasBoth = bosses.length > 0 && bosses.length < fights.length;
  const isShown = ({ isBoss }: FightSummary) => isBoss || showsTrash.value || bosses.length === 0;
  return (
    <>
      {hasBoth && (
        <CheckRow checked={showsTrash.value} onChange={(on) => (showsTrash.value = on)}>
          Show Trash Pulls
        </CheckRow>
      )}
      <div class="tw-kind-pills" role="group" aria-label="Pulls">
        {evenings.map((evening) => (
          <Fragment key={evening[0]!.fightId}>
            {evenings.length > 1 && evening.some(isShown) && (
              <span class="logs-day">{formatRaidDay(startedAt + evening[0]!.startOffsetMs / 1000)}</span>
            )}
            {evening.filter(isShown).map((fight) => (
              <Pull key={fight.fightId} fight={fight} />
            ))}
          </Fragment>
        ))}
      </div>
    </>
  );
}

function Pull({ fight }: { fight: FightSummary }) {
  const isChosen = fight.fightId === route.value.fightId;
  const [mark, look] = lookOf(fight);
  return (
    <button
      class={`tw-kind-pill ${isChosen ? "active" : ""}`}
      aria-pressed={isChosen}
      onClick={() => report.openFight(fight.fightId)}
    >
      <span class={look}>{mark}</span> {fight.name}{" "}
      <small>
        {formatDurationMs(fight.durationMs)}
        {fight.unfinished && " · unfinished"}
      </small>
    </button>
  );
}
