import { useEffect, useRef } from "preact/hooks";
import type {
  WclFinding,
  WclReportAnalysis,
  WclReportPlayer,
  WclSavedReport,
  WtfCharacter,
} from "../../bridge/records";
import { siteOf } from "../../bridge/warcraft-logs";
import { countLabel } from "../../format";
import { selected } from "../../state/clients";
import { config } from "../../state/config";
import { openInBrowser } from "../../state/machine";
import { jumpToMarket } from "../../state/page";
import { characters, isCalled } from "../../state/warcraft-logs/characters";
import * as coach from "../../state/warcraft-logs/coach";
import { openHelp } from "../../state/warcraft-logs/connection";
import { openScorecard, pageBeside, view } from "../../state/warcraft-logs/scorecard";
import { classColor } from "../../widgets/game/colors";
import { KindPills, Section } from "../../widgets/views";
import { CharacterPills } from "../logs/own-characters";
import { Figure } from "../logs/parts";
import { dayOf, oneDecimal, Percent, rounded, spaced } from "./parts";
import { PullCard } from "./pull";

const reportsShown = 6;

/** What a player did in a report, with advice for improving. */
export function ReportCoach() {
  const { analysis, input } = coach;
  const isAnalysing = analysis.loading.value;
  const submit = (event: Event) => {
    event.preventDefault();
    void coach.analyzeReport();
  };
  return (
    <>
      <Section title="Report Coach">
        <form class="logs-toolbar" onSubmit={submit}>
          <input
            type="text"
            class="tw-input wcl-wide"
            aria-label="Report"
            placeholder={`Paste any WCL report URL or code (e.g. ${siteOf(selected.value?.flavor)}/reports/aBcD1234EfGh5678)`}
            value={input}
            onInput={(event) => (input.value = event.currentTarget.value)}
          />
          <button class="primary" disabled={isAnalysing}>
            {isAnalysing ? "Analyzing Pulls..." : "Analyze Raid"}
          </button>
        </form>
        <CharacterPills
          label="Your Characters:"
          active={coach.playerName.value}
          titleOf={({ name, realm, wclCharacterId }) =>
            wclCharacterId
              ? `${name} (${realm}) — Linked to WCL #${wclCharacterId}`
              : `Detected in WTF/ (${realm})`
          }
          onChoose={chooseCharacter}
        />
        <RecentReports reports={config.value?.wclRecentReports ?? []} />
        {analysis.problem.value && (
          <p class="error-banner" role="alert">
            {analysis.problem.value}
          </p>
        )}
      </Section>
      {analysis.value ? (
        <Analysis {...analysis.value} />
      ) : (
        !analysis.problem.value && !isAnalysing && <Invitation />
      )}
    </>
  );
}

/** Analyses the open report for this character. If the character was not in that raid, its scorecard is opened. */
function chooseCharacter(character: WtfCharacter): void {
  const { name, realm, wclCharacterId } = character;
  coach.playerName.value = name;
  const { webUrl, players = [] } = coach.analysis.value ?? {};
  const player = players.find((player) => isCalled(character, player.name));
  if (webUrl && player) void coach.analyzeReport(webUrl, player.name);
  else if (wclCharacterId) openScorecard({ characterId: wclCharacterId, name, realm });
}

function RecentReports({ reports }: { reports: WclSavedReport[] }) {
  if (reports.length === 0) return null;
  const shown = coach.analysis.value?.code;
  return (
    <div class="logs-chips">
      <span class="logs-label">Recent Reports:</span>
      {reports.slice(0, reportsShown).map(({ code, title, zoneName, startTime, webUrl, playerName }) => (
        <button
          key={code}
          class={`tw-kind-pill ${code === shown ? "active" : ""}`}
          onClick={() => void coach.analyzeReport(webUrl || code, playerName)}
        >
          <b>{zoneName}</b> {title !== zoneName && `${title} • `}
          {dayOf(startTime)}
        </button>
      ))}
    </div>
  );
}

const Invitation = () => (
  <Section title="Paste a Raid Report to Diagnose Every Boss Pull">
    <p>
      Tallowick analyzes every boss kill and wipe (ignoring trash), benchmarks you against{" "}
      <b>Top-10 Same-Spec</b> logs at realistic kill times, calculates exact{" "}
      <b>90% / 95% / 99% DPS cutoffs</b>, and gives you a prioritized action plan.
    </p>
    <div class="logs-line wcl-row">
      <button onClick={() => openHelp("logging")}>How to Record & Upload Logs</button>
      {characters.value.some(({ wclCharacterId }) => wclCharacterId) && (
        <button class="primary" onClick={() => (view.value = "character")}>
          View Character Scorecard
        </button>
      )}
    </div>
  </Section>
);

const PlayerPill = ({
  player,
  isSelected,
  webUrl,
}: {
  player: WclReportPlayer;
  isSelected: boolean;
  webUrl: string;
}) => (
  <button
    class={`tw-kind-pill ${isSelected ? "active" : ""}`}
    aria-pressed={isSelected}
    disabled={coach.analysis.loading.value}
    onClick={() => void coach.analyzeReport(webUrl, player.name)}
  >
    <b style={{ color: classColor(player.className) }}>{player.name}</b> {spaced(player.spec ?? "")}
  </button>
);

function Analysis(report: WclReportAnalysis) {
  const { title, zoneName, startTime, code, webUrl, players, selectedPlayer, compared, findings } = report;
  const { wclCharacterId: characterId, name, className, spec, server } = selectedPlayer;
  const showScorecard = (characterId: number) =>
    openScorecard({ characterId, page: pageBeside(webUrl, characterId), name, realm: server ?? "" });
  const aside = (
    <div class="logs-line">
      {characterId && <button onClick={() => showScorecard(characterId)}>Character Scorecard →</button>}
      <button onClick={() => openInBrowser(webUrl)}>Open on WCL</button>
    </div>
  );
  return (
    <>
      <Section
        title={
          <>
            {zoneName} <span class="pill">{title}</span>{" "}
            <small>
              {dayOf(startTime)} • Code {code}
            </small>
          </>
        }
        aside={aside}
      >
        <div class="logs-chips">
          <span class="logs-label">Analyzing Player:</span>
          {players.map((player) => (
            <PlayerPill
              key={player.id}
              player={player}
              isSelected={player.id === selectedPlayer.id}
              webUrl={webUrl}
            />
          ))}
        </div>
        <KeyFigures {...report} />
        {report.gaps && <p class="logs-note wcl-row">{report.gaps}</p>}
      </Section>
      <Section
        title={
          <>
            Action Plan to 90%+ for <span style={{ color: classColor(className) }}>{name}</span>
          </>
        }
        aside={
          <small>
            {compared
              ? spaced(["Benchmarked against live #1–#10", spec, className, "logs"].filter(Boolean).join(" "))
              : "Not compared with other logs"}
          </small>
        }
      >
        {findings.map((finding) => (
          <Finding key={finding.category} {...finding} />
        ))}
      </Section>
      <Pulls {...report} />
    </>
  );
}

const KeyFigures = (report: WclReportAnalysis) => {
  const { bestKillParse, avgKillParse, killsCount, wipesCount, totalMisses, totalDeaths } = report;
  return (
    <div class="logs-figures">
      <Figure label="Best Kill Parse" value={<Percent value={bestKillParse} text={rounded} />} />
      <Figure label="Avg Kill Parse" value={<Percent value={avgKillParse} text={oneDecimal} />} />
      <Figure
        label="Boss Pulls (No Trash)"
        value={`${countLabel(killsCount, "Kill")} • ${countLabel(wipesCount, "Wipe")}`}
      />
      <Figure
        label="Full Misses"
        value={<span class={totalMisses >= 6 ? "wcl-warn" : ""}>{totalMisses}</span>}
      />
      <Figure
        label="Player Deaths"
        value={<span class={totalDeaths > 0 ? "logs-bad" : "logs-good"}>{totalDeaths}</span>}
      />
    </div>
  );
};

const impacts: Record<string, string> = { high: "High Impact", medium: "Medium Impact", note: "Note" };

/** In these texts, backticks mark what the player must type, and asterisks mark important words. */
const Marked = ({ text }: { text: string }) =>
  text
    .split(/(`[^`]+`|\*[^*]+\*)/)
    .map((piece, index) =>
      piece.startsWith("`") ? (
        <code key={index}>{piece.slice(1, -1)}</code>
      ) : /^\*.+\*$/.test(piece) ? (
        <em key={index}>{piece.slice(1, -1)}</em>
      ) : (
        piece
      ),
    );

const Finding = ({
  severity,
  category,
  title,
  estimatedDpsGain,
  detail,
  action,
  marketSearchTerms,
}: WclFinding) => (
  <article class={`logs-tip ${severity}`}>
    <header>
      <span class="pill">{impacts[severity] ?? "Strength"}</span>
      <span class="pill">{category}</span>
      <b>{title}</b>
      {estimatedDpsGain && <span class="pill gold">{estimatedDpsGain}</span>}
    </header>
    <p>{detail}</p>
    <p>
      {severity !== "note" && <b>Fix:</b>} <Marked text={action} />
    </p>
    {marketSearchTerms.length > 0 && (
      <div class="logs-chips wcl-row">
        <span class="logs-label">Check AH Prices in Market:</span>
        {marketSearchTerms.map((term) => (
          <button key={term} onClick={() => jumpToMarket(term)}>
            {term} →
          </button>
        ))}
      </div>
    )}
  </article>
);

function Pulls({ pulls, killsCount, wipesCount, linkedFightId }: WclReportAnalysis) {
  const filters = [
    ["all", `All (${pulls.length})`],
    ["kills", `Kills (${killsCount})`],
    ["wipes", `Wipes (${wipesCount})`],
  ] as const;
  const { pullFilter, shownPulls, expandedPull } = coach;
  const linked = useRef<HTMLDivElement>(null);
  const isLinkedOpen = expandedPull.value === linkedFightId;
  useEffect(() => {
    if (isLinkedOpen) linked.current?.scrollIntoView({ block: "nearest" });
  }, [isLinkedOpen, pulls]);
  return (
    <Section
      title="Boss-by-Boss Pull Breakdown"
      aside={
        <KindPills
          label="Pulls"
          options={filters}
          chosen={pullFilter.value}
          onChoose={(filter) => (pullFilter.value = filter)}
        />
      }
    >
      {shownPulls.value.map((pull) => (
        <div key={pull.fightId} ref={pull.fightId === linkedFightId ? linked : null}>
          <PullCard pull={pull} isExpanded={pull.fightId === expandedPull.value} />
        </div>
      ))}
    </Section>
  );
}
