import consumablesTable from "../../../../data/game/consumables.tsv?raw";
import kitTable from "../../../../data/game/raid-kit.tsv?raw";
import specsTable from "../../../../data/game/specs.tsv?raw";
import { tableByGame } from "../../bridge/game-table";
import { games, type Game, type PlayerSummary } from "../../bridge/records";

/** What a raider can bring to a fight. */
export interface KitItem {
  /** 0 where many items do the same. */
  itemId: number;
  /** Two that take the same place replace each other. */
  takes: readonly string[];
  /** Who uses it; undefined where nobody has listed it. */
  roles?: readonly string[];
  /** The classes and specializations that alone have a use for it; none where nothing rules the others out. */
  only?: readonly string[];
  /** Whether a raider who went without it should buy it. */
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
  itemId: Number.parseInt(cell("itemId")) || 0, // the first of several qualities
  names: [plain(cell("spell")), plain(cell("item"))],
  kind: cell("kind"),
}));

/** Where a game has two kinds of elixirs, a flask takes the place of both. In the others they add up. */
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

/** Nobody has to buy these: warlocks make healthstones, and the others are only used when they are needed. */
const neverMissed = ["healing", "healthstone", "protection", "utility"];

/** The item that a log calls by this name. The spell's number tells it in every language. */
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
 * For whom a raider's consumables are made: "tank", "healer", "caster", "ranged" or "melee". Empty if nothing tells it, as
 * of a druid without a specialization.
 */
export function kitRole({ role, className, specName }: PlayerSummary, game: Game | undefined): string {
  if (role === "tank" || role === "healer") return role;
  const ofClass = callings(game).filter((calling) => calling.className === className);
  const calling =
    ofClass.find((one) => one.specName === specName) ?? ofClass.find((one) => one.specName === "");
  return calling?.fights ?? "";
}
