import consumablesTable from "../../../../data/game/consumables.tsv?raw";
import kitTable from "../../../../data/game/raid-kit.tsv?raw";
import specsTable from "../../../../data/game/specs.tsv?raw";
import { tableByGame } from "../../bridge/game-table";
import { games, type Game, type PlayerSummary } from "../../bridge/records";

/** The consumables that a raider can use in a fight. */
export interface KitItem {
  /** The item's id; 0 if several items have the same effect. */
  itemId: number;
  /** Two consumables with the same place replace each other. */
  takes: readonly string[];
  /** The roles that use it; undefined if the table does not have them. */
  roles?: readonly string[];
  /** Classes and specializations that can use it. Empty if all of them can. */
  only?: readonly string[];
  /** Whether a raider who did not use it should buy it. */
  isMissed: boolean;
}

const words = (cell: string) => cell.split(",").filter(Boolean);
const plain = (text: string) => text.trim().toLowerCase();

const kit = tableByGame(kitTable, (cell) => ({
  itemId: Number(cell("itemId")),
  name: plain(cell("item")),
  takes: words(cell("takes")),
  roles: words(cell("roles")),
  only: words(cell("only")),
  isMissed: !cell("bound"),
}));

const consumables = tableByGame(consumablesTable, (cell) => ({
  spellId: Number(cell("spellId")),
  itemId: Number.parseInt(cell("itemId")) || 0, // the first of its quality levels
  names: [plain(cell("spell")), plain(cell("item"))],
  kind: cell("kind"),
}));

/**
 * In games with two kinds of elixirs, a flask replaces both. In the others, flasks and elixirs can be used together.
 */
const flaskAlone: Record<string, readonly string[]> = { flask: ["flask"] };
const twoElixirs: Record<string, readonly string[]> = {
  flask: ["battle", "guardian"],
  "battle elixir": ["battle"],
  "guardian elixir": ["guardian"],
};
const places: Record<string, readonly string[]> = {
  food: ["food"],
  healing: ["potion"],
  potion: ["potion"],
  protection: ["potion"],
  rune: ["rune"],
  weapon: ["weapon"],
};

/** Nobody needs to buy these. Warlocks make healthstones, and the others are only used in an emergency. */
const neverMissed = ["healing", "healthstone", "protection", "utility"];

/** Finds the item for a name in a log. The number of its spell is the same in every language. */
export function kitItem(game: Game | undefined, name: string, spellId?: number): KitItem | undefined {
  const isMeant = (row: { spellId: number; names: string[] }) =>
    spellId ? row.spellId === spellId : row.names.includes(plain(name));
  const known = consumables(game).find(isMeant);
  const listed = kit(game).find((row) =>
    known?.itemId ? row.itemId === known.itemId : row.name === plain(name),
  );
  const isMissed = !known || !neverMissed.includes(known.kind);
  if (listed) return { ...listed, isMissed: isMissed && listed.isMissed };
  if (!game || !known) return undefined;
  const { itemId, kind } = known;
  const drinks = games[game].elixirs === 2 ? twoElixirs : flaskAlone;
  const takes = drinks[kind] ?? places[kind] ?? [];
  return { itemId, takes, isMissed };
}

const callings = tableByGame(specsTable, (cell) => ({
  className: cell("class"),
  specName: cell("spec"),
  fights: cell("fights"),
}));

/**
 * The role for which a raider needs consumables: "tank", "healer", "caster", "ranged" or "melee". Empty if it is not
 * clear, for example for a druid without a specialization.
 */
export function kitRole({ role, className, specName }: PlayerSummary, game: Game | undefined): string {
  if (role === "tank" || role === "healer") return role;
  const ofClass = callings(game).filter((calling) => calling.className === className);
  const calling =
    ofClass.find((one) => one.specName === specName) ?? ofClass.find((one) => one.specName === "");
  return calling?.fights ?? "";
}
