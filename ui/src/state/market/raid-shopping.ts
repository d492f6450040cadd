import { gameOf } from "../../bridge/flavors";
import { raidKit, raidRoles, type RaidRole } from "../raid-kit";

/** The consumables of a raider that are for sale, with the usual quantity for a week. */
export interface RaidPreset {
  id: string;
  label: string;
  items: readonly { itemId: number; name: string; quantity: number }[];
}

const forSale = (flavor: string | null | undefined) =>
  raidKit(gameOf(flavor)).filter(({ isBound }) => !isBound);

export const raidPresets = (flavor: string | null | undefined): RaidPreset[] =>
  Object.entries(raidRoles)
    .map(([id, label]) => ({
      id,
      label,
      items: forSale(flavor).flatMap(({ itemId, name, quantities }) => {
        const quantity = quantities.get(id as RaidRole);
        return quantity === undefined ? [] : [{ itemId, name, quantity }];
      }),
    }))
    .filter(({ items }) => items.length > 0);

/** The consumables of all roles. */
export const raidItems = (flavor: string | null | undefined): number[] => [
  ...new Set(forSale(flavor).map(({ itemId }) => itemId)),
];
