import { signal } from "@preact/signals";
import type { MarketSnapshot } from "../../bridge/records";
import { ageOfPrice, countLabel, formatCopper } from "../../format";
import { selected } from "../../state/clients";
import { isUnnamed } from "../../state/market/names";
import { raidPresets } from "../../state/market/raid-shopping";
import { OldPricesInSum } from "../../widgets/game/badges";
import { ItemLink } from "../../widgets/game/item";
import { CopperPrice } from "../../widgets/game/price";
import { EmptyCard } from "../../widgets/stage";
import { DataTable, KindPills } from "../../widgets/views";
import { shoppingRows, type ShoppingRow } from "./shopping";
import { CodexLink } from "./trends";

const presetId = signal("melee");
/** Quantities that the player has changed, by preset and item. */
const changed = signal<Readonly<Record<string, number>>>({});

/** The costs of the week's raids at today's prices. */
export function RaidShopping({ market }: { market: MarketSnapshot }) {
  const presets = raidPresets(selected.value?.flavor);
  const preset = presets.find(({ id }) => id === presetId.value) ?? presets[0];
  if (!preset) {
    return (
      <EmptyCard
        title="No Shopping List for This Client Yet"
        text="Watchlist and your own lists price whatever you take along."
      />
    );
  }
  const rows = shoppingRows(preset, changed.value, market.items).map(withOwnName);
  const total = rows.reduce((sum, { subtotal }) => sum + subtotal, 0);
  const dips = rows.filter(({ isDip }) => isDip).length;
  const unknown = rows.filter(({ unit, quantity }) => unit === 0 && quantity > 0).length;
  const reset = () => {
    const others = Object.entries(changed.value).filter(([key]) => !key.startsWith(`${preset.id}:`));
    changed.value = Object.fromEntries(others);
  };
  return (
    <>
      <div class="market-line">
        <KindPills
          label="Role"
          options={presets.map(({ id, label }) => [id, label] as const)}
          chosen={preset.id}
          onChoose={(id) => (presetId.value = id)}
        />
        <button class="ghost" onClick={reset}>
          Reset Quantities
        </button>
      </div>
      <section class="card market-total">
        <span>
          Estimated Weekly Raid Cost ({preset.label} • {market.activeRealm})
        </span>
        <strong>
          <CopperPrice copper={total} />
        </strong>
        {unknown > 0 && (
          <span class="pill warn">Without {countLabel(unknown, "item")} that nobody has a price for</span>
        )}
        <OldPricesInSum of={rows.flatMap(({ subtotal, trend }) => (subtotal > 0 && trend ? [trend] : []))} />
        {dips > 0 && <span class="pill ok">{countLabel(dips, "item")} on dip — stock up now</span>}
      </section>
      <DataTable
        label="Raid shopping list"
        rows={rows}
        keyOf={({ itemId }) => itemId}
        columns={[
          { label: "Item", cell: (row) => <ShoppingItem row={row} /> },
          {
            label: "Price",
            right: true,
            cell: ({ unit }) => (unit > 0 ? <CopperPrice copper={unit} /> : "—"),
          },
          {
            label: "Quantity",
            cell: (row) => <Quantity preset={preset.id} row={row} />,
          },
          {
            label: "Subtotal",
            right: true,
            cell: ({ subtotal, quantity }) =>
              subtotal > 0 ? <CopperPrice copper={subtotal} /> : quantity > 0 ? "—" : "0g",
          },
          { label: "Signal", cell: (row) => <Advice {...row} /> },
        ]}
      />
    </>
  );
}

function Quantity({ preset, row: { itemId, name, quantity } }: { preset: string; row: ShoppingRow }) {
  const change = (step: number) =>
    (changed.value = { ...changed.value, [`${preset}:${itemId}`]: Math.max(0, quantity + step) });
  return (
    <span class="market-stepper">
      <button aria-label={`One ${name} less`} onClick={() => change(-1)}>
        −
      </button>
      <b>{quantity}</b>
      <button aria-label={`One ${name} more`} onClick={() => change(1)}>
        +
      </button>
    </span>
  );
}

/** The list has English names. If the item is for sale, the market has the name in the player's language. */
const withOwnName = (row: ShoppingRow): ShoppingRow =>
  row.trend && !isUnnamed(row.trend.name) ? { ...row, name: row.trend.name } : row;

const ShoppingItem = ({ row: { itemId, name, unit, trend } }: { row: ShoppingRow }) => (
  <ItemLink
    itemId={itemId}
    flavor={selected.value?.flavor ?? "forever"}
    seed={{ name, marketCopper: unit }}
    label={name}
    showIcon
    iconSize={34}
    below={
      <small>
        {trend ? `30d avg: ${formatCopper(trend.avg30dCopper)}` : "Not in recent scan"}
        {trend?.isOld && ` • Seen ${ageOfPrice(trend)}`}
        <CodexLink itemId={itemId} />
      </small>
    }
  />
);

function Advice({ isDip, quantity, trend }: ShoppingRow) {
  if (isDip) return <span class="pill ok">Buy Dip</span>;
  return trend?.signal === "sell" && quantity > 0 ? <span class="pill danger">High</span> : null;
}
