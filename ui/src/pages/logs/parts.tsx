import type { ComponentChildren } from "preact";
import type { CoachTip, PlayerSummary } from "../../bridge/records";
import { formatUnixDateTime } from "../../format";
import type { Answer } from "../../state/answer";
import { jumpToMarket } from "../../state/page";
import { classColor } from "../../widgets/game/colors";

type Question = Pick<Answer<unknown>, "isKnown" | "problem">;

/** Stands for an answer that is not there: why, or that it is on its way. */
export const Missing = ({ of, text }: { of: Question; text: string }) => {
  const problem = of.problem.value;
  return <p class={`logs-note ${problem && "logs-bad"}`}>{problem || text}</p>;
};

export const isMissing = ({ isKnown, problem }: Question): boolean => !isKnown.value || problem.value !== "";

/** In a narrow table, the day stands over the hour. */
export const Time = ({ of }: { of: number }) => <span class="logs-time">{formatUnixDateTime(of)}</span>;

/** A number that matters, with what it is. */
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

/** Where nobody knows the specialization, its place has the class. */
export const callingOf = ({ specName, className }: Pick<PlayerSummary, "specName" | "className">) =>
  specName === className ? className : `${specName} ${className}`;

interface CoachCardProps {
  tip: CoachTip;
  /** The words of the button that leads to the market. */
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
