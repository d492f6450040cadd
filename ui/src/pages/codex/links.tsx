import type { ComponentChildren, JSX } from "preact";
import type { ItemEntry } from "../../bridge/codex";
import { formatNumber } from "../../format";
import { serviceFlavor as flavor } from "../../state/clients";
import { select, webAddressOf } from "../../state/codex/route";
import { openZone } from "../../state/codex/search";
import type { CodexEntityRef } from "../../state/page";
import { qualityColor } from "../../widgets/game/colors";
import { GameIcon } from "../../widgets/game/icon";
import { ItemLink, type ItemSeed } from "../../widgets/game/item";
import { SpellLink } from "../../widgets/game/spell";
import { OutwardLink, type LinkProps } from "../../widgets/links";

export const EntityLink = ({ to, ...props }: LinkProps & { to: CodexEntityRef }) => (
  <OutwardLink address={webAddressOf(to)} open={() => select(to)} {...props} />
);

export const ZoneLink = ({ name }: { name: string }) => (
  <button class="tw-text-link" title={`Everything in ${name}`} onClick={() => openZone(name)}>
    {name}
  </button>
);

interface ThingProps {
  kind: string;
  id: number;
  name: string;
  icon?: string | null;
  /** The data that a list has about an item. The tooltip shows them until the item is loaded. */
  seed?: ItemSeed;
  size?: number;
  count?: number;
  class?: string;
  /** What is shown below the entry's name. */
  children?: ComponentChildren;
}

/** A link to an entry, with its icon, colour and tooltip. */
export function ThingLink({ count = 1, children, ...thing }: ThingProps) {
  const { kind, id, name, seed } = thing;
  const color = kind === "item" ? qualityColor(seed?.quality) : undefined;
  return (
    <EntityLink to={{ kind, id }} class={`codex-thing ${kind} ${thing.class ?? ""}`}>
      <Thing {...thing}>
        <span class="codex-thing-text">
          <span class="codex-thing-name" style={{ color }}>
            {count > 1 && `${formatNumber(count)}× `}
            {name}
          </span>
          {children}
        </span>
      </Thing>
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
