import { useEffect } from "preact/hooks";
import type { WclBossRanking, WclCharacterProfile, WclReportRef } from "../../bridge/records";
import { countLabel, formatDurationMs, formatNumber } from "../../format";
import { openInBrowser } from "../../state/machine";
import { characters } from "../../state/warcraft-logs/characters";
import { analyzeReport, playerName } from "../../state/warcraft-logs/coach";
import * as scorecard from "../../state/warcraft-logs/scorecard";
import { classColor } from "../../widgets/game/colors";
import { Section } from "../../widgets/views";
import { CharacterPills } from "../logs/own-characters";
import { Figure } from "../logs/parts";
import { dayOf, floored, oneDecimal, Percent, spaced } from "./parts";

/** A character's results at every boss of a zone, and how much is missing to the next percentile. */
export function CharacterScorecard() {
  const { profile, shownProfile } = scorecard;
  useEffect(scorecard.openFirst, [characters.value]);
  return (
    <>
      <Section title="Character Scorecard">
        <LookupForm />
        <CharacterPills
          label="Detected Characters:"
          active={shownProfile.value?.name ?? ""}
          onChoose={(character) => void scorecard.loadCharacter(character)}
        />
        {profile.problem.value && (
          <div class="error-banner" role="alert">
            {profile.problem.value}
            <div class="wcl-row">
              <button onClick={() => (scorecard.view.value = "report")}>
                Paste a Raid Report to Auto-Link Character →
              </button>
            </div>
          </div>
        )}
      </Section>
      {shownProfile.value && <Profile {...shownProfile.value} />}
    </>
  );
}

function LookupForm() {
  const { lookup, profile, shownProfile, type, loadProfile } = scorecard;
  const { name, realm, zoneId } = lookup.value;
  const zones = shownProfile.value?.availableZones ?? [];
  const isLoading = profile.loading.value;
  const submit = (event: Event) => {
    event.preventDefault();
    void loadProfile();
  };
  return (
    <form class="logs-toolbar" onSubmit={submit}>
      <input
        type="text"
        class="tw-input wcl-wide"
        aria-label="Character"
        placeholder="Character Name or WCL Character URL / ID"
        value={name}
        onInput={(event) => type({ name: event.currentTarget.value })}
      />
      <input
        type="text"
        class="tw-input"
        aria-label="Realm"
        placeholder="Realm (e.g. PvP)"
        value={realm}
        onInput={(event) => type({ realm: event.currentTarget.value })}
      />
      <select
        class="tw-select"
        aria-label="Region"
        value={scorecard.region}
        onChange={(event) => type({ region: event.currentTarget.value })}
      >
        {scorecard.regions.map((id) => (
          <option key={id} value={id}>
            {id.toUpperCase()}
          </option>
        ))}
      </select>
      {zones.length > 0 && (
        <select
          class="tw-select"
          aria-label="Zone"
          value={zoneId ?? ""}
          onChange={(event) => void loadProfile({ zoneId: Number(event.currentTarget.value) })}
        >
          {zones.map(({ id, name, encounterCount }) => (
            <option key={id} value={id}>{`${name} (${encounterCount})`}</option>
          ))}
        </select>
      )}
      <button class="primary" disabled={isLoading}>
        {isLoading ? "Loading..." : "Load Parses"}
      </button>
    </form>
  );
}

function Profile(profile: WclCharacterProfile) {
  const { id, name, className, level, serverName, region, zoneName, bosses, recentReports } = profile;
  const { difficulty } = profile;
  const missing = profile.rankingsHidden ? "This character's rankings are hidden." : profile.refusal;
  const unit = profile.heals ? "HPS" : "DPS";
  return (
    <>
      <Section
        title={
          <>
            <span style={{ color: classColor(className) }}>{name}</span>{" "}
            <span class="pill">{`${serverName} (${region})`}</span>{" "}
            {zoneName && <span class="pill">{zoneName}</span>}{" "}
            {difficulty && <span class="pill">{difficulty}</span>}{" "}
            <small>{`Level ${level} ${spaced(className)} • WCL ID #${id}`}</small>
          </>
        }
        aside={
          <div class="logs-line">
            <button
              title="Link this character to your Warcraft Logs account via Battle.net sync"
              onClick={() => openInBrowser(profile.claimUrl)}
            >
              Claim on WCL
            </button>
            <button onClick={() => openInBrowser(profile.webUrl)}>WCL Profile</button>
          </div>
        }
      >
        {missing ? <p class="logs-note">{missing}</p> : <Averages {...profile} />}
        {profile.gaps && <p class="logs-note wcl-row">{profile.gaps}</p>}
      </Section>
      {!missing && (
        <Section
          title={`${zoneName} — Boss Scorecard & 90%+ Targets`}
          aside={<small>Exact {unit} gap to your next percentile tier</small>}
        >
          <div class="wcl-bosses">
            {bosses.map((boss) => (
              <BossCard key={boss.encounterId} boss={boss} unit={unit} />
            ))}
          </div>
        </Section>
      )}
      {recentReports.length > 0 && <RecentRaids name={name} reports={recentReports} />}
    </>
  );
}

const Averages = ({ bestAvg, medianAvg, allStarsRank, allStarsPercent, bosses }: WclCharacterProfile) => (
  <div class="logs-figures">
    <Figure label="Best Perf. Avg" value={<Percent value={bestAvg} text={oneDecimal} />} />
    <Figure label="Median Perf. Avg" value={<Percent value={medianAvg} text={oneDecimal} />} />
    <Figure
      label="All-Stars"
      value={
        allStarsRank === null
          ? "—"
          : `Rank #${formatNumber(allStarsRank)} (${oneDecimal(allStarsPercent ?? 0)}%)`
      }
    />
    <Figure
      label="Bosses Ranked"
      value={`${bosses.filter(({ totalKills }) => totalKills > 0).length} / ${bosses.length}`}
    />
  </div>
);

function BossCard({ boss, unit }: { boss: WclBossRanking; unit: string }) {
  const { encounterName, totalKills, fastestKillMs, spec, rankPercent, medianPercent, bestDps, target90Dps } =
    boss;
  const record = [
    countLabel(totalKills, "kill"),
    fastestKillMs !== null && `Best ${formatDurationMs(fastestKillMs)}`,
    spaced(spec ?? ""),
  ];
  return (
    <article class="wcl-boss">
      <header>
        <b>{encounterName}</b>
        <Percent value={rankPercent} text={floored} />
      </header>
      <small>{totalKills > 0 ? record.filter(Boolean).join(" • ") : "No ranked kills yet"}</small>
      <dl>
        <dt>Best {unit}</dt>
        <dd>{bestDps > 0 ? oneDecimal(bestDps) : "—"}</dd>
        <dt>Median</dt>
        <dd>
          <Percent value={medianPercent} text={floored} />
        </dd>
        <dt>90% Cutoff</dt>
        <dd>{target90Dps === null ? "—" : `${target90Dps.toFixed(0)} ${unit}`}</dd>
      </dl>
      <Gap boss={boss} unit={unit} />
    </article>
  );
}

function Gap({ boss, unit }: { boss: WclBossRanking; unit: string }) {
  const { rankPercent, nextTierLabel, dpsToNextTier } = boss;
  if (nextTierLabel && dpsToNextTier !== null)
    return (
      <p class="wcl-warn">
        <b>
          +{oneDecimal(dpsToNextTier)} {unit}
        </b>{" "}
        needed for {nextTierLabel}%
      </p>
    );
  return rankPercent !== null && rankPercent >= 99 ? (
    <p class="logs-good">99%+ Top Bracket Achieved</p>
  ) : null;
}

function RecentRaids({ name, reports }: { name: string; reports: WclReportRef[] }) {
  const coachRaid = (webUrl: string) => {
    playerName.value = name;
    scorecard.view.value = "report";
    void analyzeReport(webUrl, name);
  };
  return (
    <Section
      title={`Recent Raid Logs Featuring ${name}`}
      aside={<small>Click any report to run full pull-by-pull coaching</small>}
    >
      {reports.map(({ code, title, zoneName, startTime, webUrl }) => (
        <div key={code} class="wcl-report">
          <b>{zoneName}</b> <span class="pill">{title}</span>
          <small>
            {dayOf(startTime)} • {code}
          </small>
          <span class="spacer" />
          <button onClick={() => openInBrowser(webUrl)}>WCL</button>
          <button class="primary" onClick={() => coachRaid(webUrl)}>
            Coach This Raid →
          </button>
        </div>
      ))}
    </Section>
  );
}
