import type { ComponentChildren, JSX } from "preact";
import type { ItemEntry } from "../../bridge/codex";
import { siteAddress } from "../../bridge/web";
import { serviceFlavor as flavor } from "../../state/clients";
import { copyAloud } from "../../state/clipboard";
import { select, webAddressOf } from "../../state/codex/route";
import { chooseMarketDays, marketDays, marketPeriods } from "../../state/codex/market-days";
import { openZone, viewMode } from "../../state/codex/search";
import { openInBrowser } from "../../state/machine";
import type { CodexEntityRef } from "../../state/page";
import { qualityColor } from "../../widgets/game/colors";
import { GameIcon } from "../../widgets/game/icon";
import { ItemLink, type ItemSeed } from "../../widgets/game/item";
import { GridIcon, ListIcon } from "../../widgets/icons";
import { Segmented } from "../../widgets/segmented";
import { SpellLink } from "../../widgets/game/spell";

// --- Links ---

interface LinkProps {
  class?: string;
  title?: string;
  children: ComponentChildren;
}

/**
 * A link with an address of the web site. A plain click does what the page offers; any other click, and a page that
 * offers nothing, opens the site in the system's browser: the window itself never leaves.
 */
function OutwardLink({ address, open, ...props }: LinkProps & { address: string; open?: () => void }) {
  const follow = (event: MouseEvent) => {
    if (event.button > 1) return;
    event.preventDefault();
    const isPlain = event.button === 0 && !(event.ctrlKey || event.metaKey || event.shiftKey || event.altKey);
    if (isPlain && open) open();
    else openInBrowser(address);
  };
  return <a {...props} href={address} onClick={follow} onAuxClick={follow} />;
}

/** Leads to a page of the web site, which may be one that the codex shows, too. */
export const SiteLink = ({ path, ...props }: LinkProps & { path: string; open?: () => void }) => (
  <OutwardLink address={siteAddress(path)} {...props} />
);

export const EntityLink = ({ to, ...props }: LinkProps & { to: CodexEntityRef }) => (
  <OutwardLink address={webAddressOf(to)} open={() => select(to)} {...props} />
);

export const ZoneLink = ({ name }: { name: string }) => (
  <button class="codex-text-link" title={`Everything in ${name}`} onClick={() => openZone(name)}>
    {name}
  </button>
);

export interface ThingProps {
  kind: string;
  id: number;
  name: string;
  icon?: string | null;
  /** What a list knows of an item; its tooltip shows that until the item itself is read. */
  seed?: ItemSeed;
  size?: number;
  count?: number;
  class?: string;
  /** Stands below the name. */
  children?: ComponentChildren;
}

/** A thing of the game with its icon, its colour and its tooltip. It opens its entry. */
export function ThingLink({
  kind,
  id,
  name,
  icon = "",
  seed = {},
  size = 22,
  count = 1,
  ...props
}: ThingProps) {
  const label = (
    <span class="codex-thing-text">
      <span
        class="codex-thing-name"
        style={kind === "item" ? { color: qualityColor(seed.quality) } : undefined}
      >
        {count > 1 && `${count.toLocaleString()}× `}
        {name}
      </span>
      {props.children}
    </span>
  );
  return (
    <EntityLink to={{ kind, id }} class={`codex-thing ${kind} ${props.class ?? ""}`}>
      <Thing {...{ kind, id, name, icon, seed, size }}>{label}</Thing>
    </EntityLink>
  );
}

export function Thing({
  kind,
  id,
  name,
  icon = "",
  seed = {},
  size = 22,
  children,
}: Omit<ThingProps, "count" | "class">): JSX.Element {
  const common = { flavor: flavor.value, showIcon: size > 0, iconSize: size };
  if (kind === "item") {
    return (
      <ItemLink itemId={id} seed={{ name, icon: icon ?? "", ...seed }} {...common}>
        {children}
      </ItemLink>
    );
  }
  if (kind === "spell") {
    return (
      <SpellLink spellId={id} seedName={name} seedIcon={icon ?? ""} {...common}>
        {children}
      </SpellLink>
    );
  }
  return (
    <span class="tw-wow-trigger">
      {icon && size > 0 && <GameIcon icon={icon} size={size} />}
      {children}
    </span>
  );
}

/** What lists of items tell of one, as far as its tooltip needs it. */
export const seedOf = <Entry extends ItemSeed>({
  quality,
  icon,
  itemLevel,
  reqLevel,
  typeLabel,
  subtypeLabel,
  marketCopper,
}: Entry): ItemSeed => ({
  ...{ quality: quality ?? 1, icon: icon ?? "", itemLevel: itemLevel ?? 0, reqLevel: reqLevel ?? 0 },
  ...{ typeLabel: typeLabel ?? "", subtypeLabel: subtypeLabel ?? "", marketCopper },
});

// --- Facts ---

/** What is known of an entry, line by line. Facts that are nothing are left out. */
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

export const KindTag = ({ kind }: { kind: string }) => (
  <span class={`codex-kind ${kind}`}>{kind.toUpperCase()}</span>
);

/** Two columns: what the entry is, and what belongs to it. */
export const EntityGrid = ({ main, side }: { main: ComponentChildren; side: ComponentChildren }) => (
  <div class="tw-entity-grid">
    <div class="tw-entity-main">{main}</div>
    <aside class="tw-entity-side">{side}</aside>
  </div>
);

export const DataminedNote = () => (
  <p class="codex-datamined">Datamined from game client files — not yet confirmed in-game by a player.</p>
);

/** A button that copies a line for the game. */
export const CopyButton = ({
  text,
  told,
  children,
}: {
  text: string;
  told: string;
  children: ComponentChildren;
}) => <button onClick={() => copyAloud(text, told)}>{children}</button>;

/** The top of an entry's page: its name, and line by line what matters first. Facts that are nothing are left out. */
export const EntityHead = ({ name, subName, chips, facts }: EntityHeadProps) => (
  <header class="codex-head">
    <div class="codex-line">
      <h2>{name}</h2>
      {subName && <small>&lt;{subName}&gt;</small>}
      {chips}
    </div>
    <div class="codex-head-facts">
      {facts.filter(Boolean).map((fact, place) => (
        <span key={place}>{fact}</span>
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

/** Items that a quest, a zone or a guide gives. */
export const ItemPills = ({ items }: { items: ItemEntry[] }) => (
  <div class="codex-pills">
    {items.map((item) => (
      <ThingLink
        key={item.id}
        class="codex-pill"
        kind="item"
        id={item.id}
        name={item.name}
        icon={item.icon}
        seed={item}
        size={30}
      >
        <small>
          {item.subtypeLabel || item.typeLabel}
          {item.itemLevel > 0 && ` · iLvl ${item.itemLevel}`}
        </small>
      </ThingLink>
    ))}
  </div>
);

const views = [
  ["cards", "Rich card view", GridIcon],
  ["list", "Simple list view", ListIcon],
] as const;

export const ViewToggle = () => (
  <div class="segmented" role="group" aria-label="View mode">
    {views.map(([mode, title, Icon]) => {
      const isChosen = viewMode.value === mode;
      return (
        <button
          key={mode}
          class={`seg-btn ${isChosen ? "active" : ""}`}
          title={title}
          aria-label={title}
          aria-pressed={isChosen}
          onClick={() => (viewMode.value = mode)}
        >
          <Icon />
        </button>
      );
    })}
  </div>
);

/** How many days of prices are shown, everywhere in the codex. */
export const MarketPeriods = () => (
  <Segmented
    label="Market timeframe"
    options={marketPeriods.map((days) => [`${days}`, `${days}d`])}
    chosen={`${marketDays.value}`}
    onChoose={(text) => chooseMarketDays(marketPeriods.find((days) => `${days}` === text)!)}
  />
);
