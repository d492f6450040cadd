import type { ComponentChildren } from "preact";
import { useEffect } from "preact/hooks";
import { normalizeFlavor } from "../../bridge/flavors";
import type { MarketPrice } from "../../bridge/records";
import { serviceFlavor } from "../../state/clients";
import { cachedCodexItem, loadCodexItem } from "../../state/codex/entries";
import { oldPriceOf, priceOf } from "../../state/market/price-of";
import { equipSlotLabel, qualityColor } from "./colors";
import { Hoverable } from "./hover";
import { GameIcon } from "./icon";
import { SeenPrice } from "./price";
import { Line, RequiredLevel, Tooltip, TooltipHead, TooltipLines } from "./tooltip";

/** What the game's tooltip shows of an item. */
const unknownItem = {
  name: "",
  quality: 1,
  icon: "",
  itemLevel: 0,
  reqLevel: 0,
  typeLabel: "",
  subtypeLabel: "",
  equipLoc: "",
  sellCopper: 0,
};
type ItemFacts = typeof unknownItem;

/**
 * What the page already knows of an item. Gear of a character has its tooltip with it, in the language of that player's
 * game.
 */
export type ItemSeed = Partial<ItemFacts> & {
  marketCopper?: number | null;
  tooltipLines?: readonly string[];
};

/** Takes each fact from the codex, or from the page if the codex does not have it. */
function factsOf(id: number, flavor: string | undefined, seed: ItemSeed): ItemFacts {
  const entry = cachedCodexItem(id, flavor);
  const facts = Object.entries(unknownItem).map(([key, unknown]) => {
    const fact = key as keyof ItemFacts;
    return [key, entry?.[fact] ?? seed[fact] ?? unknown];
  });
  const item = Object.fromEntries(facts) as ItemFacts;
  return { ...item, name: item.name || `Item #${id}` };
}

function Facts({ item, children }: { item: ItemFacts; children?: ComponentChildren }) {
  const { equipLoc, typeLabel, subtypeLabel, reqLevel } = item;
  const kind = equipSlotLabel(equipLoc) || typeLabel;
  return (
    <>
      <Line left={kind} right={subtypeLabel !== kind && subtypeLabel} />
      <RequiredLevel level={reqLevel} />
      {children}
    </>
  );
}

function Price({
  label,
  copper,
  old = null,
  look = "",
}: {
  label: string;
  copper: number | null | undefined;
  old?: MarketPrice | null;
  look?: string;
}) {
  if (!copper || copper <= 0) return null;
  return (
    <div class={`tw-wow-sell-row ${look}`}>
      {label} <SeenPrice copper={copper} old={old} />
    </div>
  );
}

/** An item with its tooltip's text, drawn as a part of the page. */
export function ItemDetailCard(item: ItemFacts & { tooltipLines: readonly string[] }) {
  const color = qualityColor(item.quality);
  return (
    <Tooltip look="detail" icon={item} color={color} border="66">
      <TooltipHead name={item.name} color={color} itemLevel={item.itemLevel} />
      <TooltipLines lines={item.tooltipLines} name={item.name}>
        <Facts item={item}>
          <p class="tw-wow-note">
            Hover or loot this item with Tallowick Companion installed to crowdsource live stats & tooltip
            lines.
          </p>
        </Facts>
      </TooltipLines>
      <Price label="Sell Price:" copper={item.sellCopper} />
    </Tooltip>
  );
}

interface ItemProps {
  itemId: number;
  flavor?: string;
  seed?: ItemSeed;
}

function ItemTooltip({ itemId, flavor, seed = {} }: ItemProps) {
  const entry = cachedCodexItem(itemId, flavor);
  const item = factsOf(itemId, flavor, seed);
  const color = qualityColor(item.quality);
  const inCodex = seed.marketCopper ?? entry?.market?.latestCopper;
  const isOwnGame = !flavor || normalizeFlavor(flavor) === serviceFlavor.value;
  return (
    <Tooltip look="float" icon={item} color={color} border="88">
      <TooltipHead name={item.name} color={color} itemLevel={item.itemLevel} />
      <TooltipLines lines={entry?.tooltipLines ?? seed.tooltipLines} name={item.name}>
        <Facts item={item}>
          {entry === undefined && <p class="tw-wow-note">Loading in-game tooltip…</p>}
        </Facts>
      </TooltipLines>
      <div class="tw-wow-price-footer">
        <Price label="Sell Price:" copper={item.sellCopper} />
        <Price
          label="AH Buyout:"
          copper={isOwnGame ? priceOf(itemId, inCodex) : inCodex}
          old={isOwnGame ? oldPriceOf(itemId) : null}
          look="ah-row"
        />
      </div>
    </Tooltip>
  );
}

interface ItemLinkProps extends ItemProps {
  showIcon?: boolean;
  iconSize?: number;
  className?: string;
  /** What is drawn below the item's name, beside the icon. */
  below?: ComponentChildren;
  /** The name that the page shows, if that is not the codex's one. */
  label?: string;
  /** What is drawn in place of the item's name. */
  children?: ComponentChildren;
}

/** The name of an item, or the given children. The item's tooltip appears beside the pointer. */
export function ItemLink({
  showIcon,
  iconSize = 24,
  className,
  below,
  label,
  children,
  ...props
}: ItemLinkProps) {
  const { itemId, flavor, seed = {} } = props;
  const { name, quality, icon } = factsOf(itemId, flavor, seed);
  const isToldEnough = seed.icon && seed.name && !seed.name.startsWith("Item #");
  const load = () => {
    if (!cachedCodexItem(itemId, flavor) && !seed.tooltipLines?.length) void loadCodexItem(itemId, flavor);
  };
  useEffect(() => {
    if (!isToldEnough) load();
  }, [itemId, flavor]);
  return (
    <Hoverable card={() => <ItemTooltip {...props} />} onEnter={load} className={className}>
      {showIcon && <GameIcon icon={icon} quality={quality} size={iconSize} />}
      {children ?? (
        <span class="tw-wow-trigger-text">
          <span class="tw-wow-trigger-name" style={{ color: qualityColor(quality) }}>
            {label ?? name}
          </span>
          {below}
        </span>
      )}
    </Hoverable>
  );
}
