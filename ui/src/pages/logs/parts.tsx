import type { ComponentChildren } from "preact";
import type { CoachTip, PlayerSummary } from "../../bridge/records";
import { jumpToMarket } from "../../state/page";
import { classColor } from "../../widgets/game/colors";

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
