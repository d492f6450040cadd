import consumablesTable from "../../../../data/game/consumables.tsv?raw";
import specsTable from "../../../../data/game/specs.tsv?raw";
import { tableByGame } from "../../bridge/game-table";
import { type Game, type PlayerSummary, usualKinds } from "../../bridge/records";
import { type KitRow, raidKit, type RaidRole } from "../../state/raid-kit";

const plain = (text: string) => text.trim().toLowerCase();
const words = (cell: string) => cell.split(",").filter(Boolean);

const consumables = tableByGame(consumablesTable, (cell) => ({
  spellId: Number(cell("spellId")),
  kind: cell("kind"),
  /** Two consumables that take the same place replace each other. */
  takes: words(cell("takes")),
  itemIds: words(cell("itemId")).map(Number),
  /** If several items have the same effect, the table names none of them. */
  isOneItem: cell("item") !== "",
  names: [plain(cell("spell")), plain(cell("item"))],
}));
export type Consumable = ReturnType<typeof consumables>[number];

/**
 * Finds what was used by the number of its spell, which is the same in every language. Without a number, and as long as
 * nobody knows that of an item, the English name has to do.
 */
export function findConsumable(game: Game | undefined, name: string, spellId = 0): Consumable | undefined {
  const rows = consumables(game);
  return (
    rows.find((row) => spellId !== 0 && row.spellId === spellId) ??
    rows.find((row) => (spellId === 0 || row.spellId === 0) && row.names.includes(plain(name)))
  );
}

export interface Raider {
  role: RaidRole | undefined;
  /** The class and the specialization. */
  callings: readonly string[];
}

const isFor = ({ quantities, only }: KitRow, { role, callings }: Raider) =>
  role !== undefined &&
  quantities.has(role) &&
  (only.length === 0 || callings.some((calling) => only.includes(calling)));

/** An item of the kit that a raider can buy, and what it does. */
export interface KitItem extends Consumable {
  itemId: number;
  name: string;
}

/** Whether one takes the other's place. */
export const replaces = (one: Consumable, other: Consumable): boolean =>
  one.takes.some((place) => other.takes.includes(place));

/** Whether a log in any language tells who used it. Foods share their buffs, and oils are on the weapon. */
const isVisible = ({ spellId, kind }: Consumable) => spellId !== 0 || kind === "food" || kind === "weapon";

/**
 * What raiders like this one buy, as far as a log shows that or what they have in its place. The usual ones of those that
 * replace each other come first.
 */
export function kitFor(game: Game | undefined, raider: Raider): KitItem[] {
  const rows = raidKit(game).filter((row) => !row.isBound && isFor(row, raider));
  const isUsual = ({ quantities }: KitRow) => Number(quantities.get(raider.role!)! > 0);
  const kit = rows
    .sort((a, b) => isUsual(b) - isUsual(a))
    .flatMap(({ itemId, name }) => {
      const known = consumables(game).find(({ itemIds }) => itemIds.includes(itemId));
      return known && usualKinds.includes(known.kind) ? [{ ...known, itemId, name }] : [];
    });
  const hidden = kit.filter((item) => !isVisible(item));
  return kit.filter((item) => isVisible(item) && !hidden.some((other) => replaces(other, item)));
}

const callings = tableByGame(specsTable, (cell) => ({
  className: cell("class"),
  specName: cell("spec"),
  fights: cell("fights"),
}));

/** The role for which a raider needs consumables. Not all logs tell it, for example of a druid without a specialization. */
export function kitRole(
  { role, className, specName }: PlayerSummary,
  game: Game | undefined,
): RaidRole | undefined {
  if (role === "tank" || role === "healer") return role;
  const ofClass = callings(game).filter((calling) => calling.className === className);
  const calling =
    ofClass.find((one) => one.specName === specName) ?? ofClass.find((one) => one.specName === "");
  return (calling?.fights || undefined) as RaidRole | undefined;
}
