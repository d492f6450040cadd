import type { ComponentChildren, JSX } from "preact";
import type { ItemEntry } from "../../bridge/codex";
import { siteAddress } from "../../bridge/web";
import { serviceFlavor as flavor } from "../../state/clients";
import { select, webAddressOf } from "../../state/codex/route";
import { openZone } from "../../state/codex/search";
import { openInBrowser } from "../../state/machine";
import type { CodexEntityRef } from "../../state/page";
import { qualityColor } from "../../widgets/game/colors";
import { GameIcon } from "../../widgets/game/icon";
import { ItemLink, type ItemSeed } from "../../widgets/game/item";
import { SpellLink } from "../../widgets/game/spell";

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
