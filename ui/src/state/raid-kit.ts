import kitTable from "../../../data/game/raid-kit.tsv?raw";
import { tableByGame } from "../bridge/game-table";

export const raidRoles = {
  melee: "Melee DPS",
  ranged: "Ranged DPS",
  caster: "Caster DPS",
  healer: "Healer",
  tank: "Tank",
};
export type RaidRole = keyof typeof raidRoles;

/** What raiders of each role bring. */
export const raidKit = tableByGame(kitTable, (cell) => ({
  itemId: Number(cell("itemId")),
  name: cell("item"),
  /** It cannot be sold. */
  isBound: cell("bound") !== "",
  /** The classes and specializations that can use it. Empty if all of them can. */
  only: cell("only").split(",").filter(Boolean),
  /**
   * The usual quantity for a week. It is 0 for what some bring in place of another item or in addition. Roles that do not
   * use the item are missing.
   */
  quantities: new Map(
    (Object.keys(raidRoles) as RaidRole[])
      .filter((role) => cell(role) !== "")
      .map((role) => [role, Number(cell(role))]),
  ),
}));
export type KitRow = ReturnType<typeof raidKit>[number];
