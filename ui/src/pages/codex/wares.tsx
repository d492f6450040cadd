import type { VendorItem } from "../../bridge/codex";
import { select } from "../../state/codex/route";
import { oldPriceOf, priceOf } from "../../state/market/price-of";
import { SeenPrice } from "../../widgets/game/price";
import type { Column } from "../../widgets/views";
import { ThingLink } from "./links";

type Ware = Omit<VendorItem, "priceCopper"> & { subtypeLabel?: string };

function Worth({ itemId, marketCopper }: Ware) {
  const copper = priceOf(itemId, marketCopper);
  return copper > 0 ? <SeenPrice copper={copper} old={oldPriceOf(itemId)} /> : <>—</>;
}

/** The first columns of all tables with items. */
export const itemColumn: Column<Ware> = {
  label: "Item",
  cell: ({ itemId, itemName, ...seed }) => (
    <ThingLink kind="item" id={itemId} name={itemName} icon={seed.icon} seed={seed} size={26} />
  ),
};
export const typeColumn: Column<Ware> = {
  label: "Type",
  cell: ({ subtypeLabel, typeLabel }) => subtypeLabel || typeLabel,
};
export const marketColumn: Column<Ware> = {
  label: "AH Value",
  right: true,
  cell: (ware) => <Worth {...ware} />,
};
export const openItem = ({ itemId }: { itemId: number }) => select({ kind: "item", id: itemId });

/** How often something was found. */
export const DropShare = ({ pct, samples }: { pct: number; samples?: string }) => (
  <>
    <b class="codex-gold">{pct.toFixed(1)}%</b> {samples && <small>({samples})</small>}
  </>
);
