import type { ComponentChildren } from "preact";
import { copyAloud } from "../../state/clipboard";
import { chooseMarketDays, marketDays, marketPeriods } from "../../state/codex/market-days";
import { Boundary } from "../../widgets/boundary";
import { RefreshIcon } from "../../widgets/icons";
import { Segmented } from "../../widgets/segmented";

export const Waiting = ({ text }: { text: string }) => (
  <p class="codex-waiting" role="status">
    <RefreshIcon />
    {text}
  </p>
);

/** A table with the known facts about an entry. Empty facts are left out. */
export function Facts({ rows }: { rows: Record<string, ComponentChildren> }) {
  const known = Object.entries(rows).filter(([, value]) => value || value === 0);
  return (
    <dl class="codex-facts">
      {known.map(([label, value]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}

export const KindTag = ({ kind = "" }: { kind?: string }) => (
  <span class={`codex-kind ${kind}`}>{kind.toUpperCase()}</span>
);

/** The parts of a column. If one of them cannot be drawn, the others still are. */
export const Parts = ({ children }: { children: ComponentChildren[] }) => (
  <>
    {children.map((part, index) => (
      <Boundary key={index}>{part}</Boundary>
    ))}
  </>
);

/** Two columns: the entry's own data on one side, related things on the other. */
export const EntityGrid = ({ main, side }: { main: ComponentChildren; side: ComponentChildren }) => (
  <div class="tw-entity-grid">
    <div class="tw-entity-main">{main}</div>
    <aside class="tw-entity-side">{side}</aside>
  </div>
);

export const DataminedNote = () => (
  <p class="codex-datamined">Datamined from game client files — not yet confirmed in-game by a player.</p>
);

/** A button that copies a chat command for the game. */
export const CopyButton = ({
  text,
  told,
  children,
}: {
  text: string;
  told: string;
  children: ComponentChildren;
}) => <button onClick={() => copyAloud(text, told)}>{children}</button>;

/** The top of an entry's page: its name and the most important facts. Empty facts are left out. */
export const EntityHead = ({ name, subName, chips, facts }: EntityHeadProps) => (
  <header class="codex-head">
    <div class="codex-line">
      <h2>{name}</h2>
      {subName && <small>&lt;{subName}&gt;</small>}
      {chips}
    </div>
    <div class="codex-head-facts">
      {facts.filter(Boolean).map((fact, index) => (
        <span key={index}>{fact}</span>
      ))}
    </div>
  </header>
);

interface EntityHeadProps {
  name: string;
  subName?: string;
  chips?: ComponentChildren;
  facts: ComponentChildren[];
}

/** The choice of how many days of prices are shown. It is the same on all pages of the codex. */
export const MarketPeriods = () => (
  <Segmented
    label="Market timeframe"
    options={marketPeriods.map((days) => [`${days}`, `${days}d`])}
    chosen={`${marketDays.value}`}
    onChoose={(text) => chooseMarketDays(marketPeriods.find((days) => `${days}` === text)!)}
  />
);
