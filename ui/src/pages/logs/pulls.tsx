import { useSignal } from "@preact/signals";
import { Fragment } from "preact";
import type { FightSummary } from "../../bridge/records";
import { eveningsOf, type SharedReport } from "../../bridge/reports";
import { formatDurationMs, formatRaidDay } from "../../format";
import * as report from "../../state/logs/report";
import { route } from "../../state/logs/route";
import { CheckRow } from "../../widgets/field";

const looksOfPulls = {
  trash: ["•", ""],
  unfinished: ["…", ""],
  kill: ["✓", "logs-good"],
  wipe: ["✕", "logs-bad"],
} as const;

const lookOf = ({ isBoss, kill, unfinished }: FightSummary) =>
  looksOfPulls[!isBoss ? "trash" : unfinished ? "unfinished" : kill ? "kill" : "wipe"];

/** All pulls of a report, by evening. */
export function Pulls({ report: { fights, startedAt } }: { report: SharedReport }) {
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

/** Leads to the other boss pulls from a bar that stays in sight. */
export function PullChooser({ fights }: { fights: FightSummary[] }) {
  const chosen = route.value.fightId;
  const bosses = fights.filter(({ isBoss, fightId }) => isBoss || fightId === chosen);
  const offered = bosses.length > 1 ? bosses : fights;
  const at = offered.findIndex(({ fightId }) => fightId === chosen);
  const step = (by: number, label: string, sign: string) => {
    const next = offered[at + by];
    return (
      <button
        aria-label={label}
        title={label}
        disabled={!next}
        onClick={() => report.openFight(next!.fightId)}
      >
        {sign}
      </button>
    );
  };
  if (offered.length < 2) return null;
  return (
    <span class="logs-pull-chooser">
      {step(-1, "Previous pull", "‹")}
      <select
        aria-label="Pull"
        value={chosen ?? ""}
        onChange={(event) => report.openFight(Number(event.currentTarget.value))}
      >
        {offered.map((fight) => (
          <option key={fight.fightId} value={fight.fightId}>
            {lookOf(fight)[0]} {fight.name} {formatDurationMs(fight.durationMs)}
          </option>
        ))}
      </select>
      {step(1, "Next pull", "›")}
    </span>
  );
}
