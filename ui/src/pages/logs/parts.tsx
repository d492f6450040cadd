import type { ComponentChildren } from "preact";
import type { CoachTip, PlayerSummary } from "../../bridge/records";
import { formatUnixDateTime } from "../../format";
import type { Answer } from "../../state/answer";
import { jumpToMarket } from "../../state/page";
import { classColor } from "../../widgets/game/colors";

type Question = Pick<Answer<unknown>, "isKnown" | "problem">;

/** Shown in place of an answer: that it is being loaded, or why it failed. */
export const Missing = ({ of, text }: { of: Question; text: string }) => {
  const problem = of.problem.value;
  return <p class={`logs-note ${problem && "logs-bad"}`}>{problem || text}</p>;
};

export const isMissing = ({ isKnown, problem }: Question): boolean => !isKnown.value || problem.value !== "";

/** If the table is narrow, the day is above the time. */
export const Time = ({ of }: { of: number }) => <span class="logs-time">{formatUnixDateTime(of)}</span>;

/** An important number with its name. */
export const Figure = ({
  label,
  value,
  note,
}: {
  label: string;
  value: ComponentChildren;
  note?: string;
}) => (
  <div class="logs-figure">
    <span>{label}</span>
    <b>{value}</b>
    {note && <small>{note}</small>}
  </div>
);

export const PlayerName = ({ name, className }: Pick<PlayerSummary, "name" | "className">) => (
  <b style={{ color: classColor(className) }}>{name}</b>
);

/** If the specialization is not known, the class is shown. */
export const callingOf = ({ specName, className }: Pick<PlayerSummary, "specName" | "className">) =>
  specName === className ? className : `${specName} ${className}`;

interface CoachCardProps {
  tip: CoachTip;
  /** The text of the button that opens the market. */
  offer: (item: string) => string;
}

export const CoachCard = ({ tip, offer }: CoachCardProps) => (
  <article class={`logs-tip ${tip.severity}`}>
    <header>
      <span class="pill">{tip.category}</span>
      <b>{tip.title}</b>
    </header>
    <p>{tip.detail}</p>
    {tip.marketQuery && (
      <button onClick={() => jumpToMarket(tip.marketQuery!)}>{offer(tip.marketQuery)}</button>
    )}
  </article>
);
