import type { JSX } from "preact";
import type { FightDetail } from "../../bridge/records";
import type { SharedReport } from "../../bridge/reports";
import { formatAmount, formatDurationMs } from "../../format";
import { tab, type FightTab } from "../../state/logs/report";
import { ParseBadge } from "../../widgets/game/badges";
import { PageTabs } from "../../widgets/tabs";
import { Section } from "../../widgets/views";
import { Buffs } from "./buffs";
import { Casts } from "./casts";
import { PullComparison } from "./comparison";
import { Deaths } from "./deaths";
import { RawEvents } from "./events";
import { Meter } from "./meter";
import { CoachCard, Figure, PlayerName } from "./parts";
import { PullChooser } from "./pulls";
import { EncounterReplay } from "./replay";
import { TimelineChart } from "./timeline";

interface FightProps {
  report: SharedReport;
  fight: FightDetail;
}

function Summary({ fight: { summary, players, coachTips } }: FightProps) {
  return (
    <>
      <Section title={`Encounter Overview — ${summary.name} (${formatDurationMs(summary.durationMs)})`}>
        <div class="logs-figures">
          <Figure label="Raid DPS" value={`${formatAmount(summary.raidDps)}/s`} />
          <Figure label="Raid HPS" value={`${formatAmount(summary.raidHps)}/s`} />
          <Figure label="Total Damage" value={formatAmount(summary.totalDamage)} />
          <Figure
            label="Deaths"
            value={
              <span class={summary.deathsCount > 0 ? "logs-bad" : "logs-good"}>{summary.deathsCount}</span>
            }
          />
        </div>
        <h3>Top Damage Done</h3>
        <ul class="logs-top">
          {players.slice(0, 6).map((player) => (
            <li key={player.guid}>
              {typeof player.parsePct === "number" && <ParseBadge pct={player.parsePct} />}
              <PlayerName {...player} />
              <small>{player.specName}</small>
              <span>
                {player.dps.toFixed(1)} DPS ({formatAmount(player.damageDone)})
              </span>
            </li>
          ))}
        </ul>
      </Section>
      <Section title="Raid Coach Highlights">
        {coachTips.slice(0, 4).map((tip, index) => (
          <CoachCard key={index} tip={tip} offer={(item) => `Check ${item} in AH Market`} />
        ))}
        {coachTips.length === 0 && <p class="logs-note">Nothing to improve was found in this pull.</p>}
      </Section>
    </>
  );
}

const Coach = ({ fight }: FightProps) => (
  <Section title="Automated Raid Coach Analysis">
    {fight.coachTips.map((tip, index) => (
      <CoachCard key={index} tip={tip} offer={(item) => `View ${item} Price in AH Market`} />
    ))}
    {fight.coachTips.length === 0 && <p class="logs-note">Nothing to improve was found in this pull.</p>}
  </Section>
);

const tabs: {
  id: FightTab;
  label: (fight: FightDetail) => string;
  draw: (props: FightProps) => JSX.Element;
}[] = [
  { id: "summary", label: () => "Summary", draw: Summary },
  { id: "damage", label: () => "Damage Done", draw: (props) => <Meter kind="damage" {...props} /> },
  { id: "healing", label: () => "Healing", draw: (props) => <Meter kind="healing" {...props} /> },
  { id: "taken", label: () => "Damage Taken", draw: (props) => <Meter kind="taken" {...props} /> },
  {
    id: "deaths",
    label: ({ deaths }) => `Deaths (${deaths.length})`,
    draw: ({ fight }) => <Deaths fight={fight} />,
  },
  {
    id: "replay",
    label: () => "Replay & Map",
    draw: ({ report, fight }) => (
      <EncounterReplay key={fight.summary.fightId} report={report} fight={fight} />
    ),
  },
  {
    id: "compare",
    label: () => "Compare Pulls",
    draw: ({ report, fight }) => <PullComparison fight={fight} fights={report.fights} />,
  },
  {
    id: "buffs",
    label: () => "Buffs & Consumables",
    draw: ({ report, fight }) => <Buffs report={report} fight={fight} />,
  },
  { id: "casts", label: () => "Casts & Interrupts", draw: ({ fight }) => <Casts fight={fight} /> },
  {
    id: "events",
    label: () => "Raw Events",
    draw: ({ report, fight }) => <RawEvents key={fight.summary.fightId} report={report} fight={fight} />,
  },
  { id: "coach", label: ({ coachTips }) => `Raid Coach (${coachTips.length})`, draw: Coach },
];

/**
 * The page of one pull, with its timeline and all results of the analysis. If the next pull is late, this one is hidden but
 * keeps its room, so that the page stays where the player has scrolled it.
 */
export function FightBreakdown({ isLate, ...props }: FightProps & { isLate: boolean }) {
  const shown = tabs.find(({ id }) => id === tab.value)!;
  return (
    <div class={`logs-breakdown ${isLate ? "late" : ""}`}>
      <TimelineChart key={props.fight.summary.fightId} fight={props.fight} />
      <PageTabs
        look="logs-tab"
        label="Fight"
        tabs={tabs.map(({ id, label }) => ({ id, label: label(props.fight) }))}
        active={tab.value}
        onChoose={(id) => (tab.value = id)}
      >
        {isLate && <p class="logs-late">Loading fight breakdown...</p>}
        <PullChooser fights={props.report.fights} />
      </PageTabs>
      <div class="logs-fight">
        <shown.draw {...props} />
      </div>
    </div>
  );
}
