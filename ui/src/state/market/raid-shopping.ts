import table from "../../../../data/game/raid-shopping.tsv?raw";
import { gameOf } from "../../bridge/flavors";
import { tableByGame } from "../../bridge/game-table";

/**
 * The consumables of a raider, with the usual quantity for a week. If several can replace each other, only one of them
 * has a quantity, and the others have 0.
 */
export interface RaidPreset {
  id: string;
  label: string;
  items: readonly { itemId: number; name: string; quantity: number }[];
}

const roles = {
  melee: "Melee DPS",
  ranged: "Ranged DPS",
  caster: "Caster DPS",
  healer: "Healer",
  tank: "Tank",
};

const kit = tableByGame(table, (cell) => ({
  itemId: Number(cell("itemId")),
  name: cell("item"),
  quantities: Object.fromEntries(Object.keys(roles).map((role) => [role, cell(role)])),
}));

export const raidPresets = (flavor: string | null | undefined): RaidPreset[] =>
  Object.entries(roles)
    .map(([id, label]) => ({
      id,
      label,
      items: kit(gameOf(flavor)).flatMap(({ itemId, name, quantities }) =>
        quantities[id] ? { itemId, name, quantity: Number(quantities[id]) } : [],
      ),
    }))
    .filter(({ items }) => items.length > 0);

/** The consumables of all roles. */
export const raidItems = (flavor: string | null | undefined): number[] => [
  ...new Set(kit(gameOf(flavor)).map(({ itemId }) => itemId)),
];
