import { readTable } from "../../tools/guide/tables.mjs";
import { Reply } from "./reply.mjs";

/** The game that each number in `dataEnv` stands for. */
const databases = { 1: "retail", 4: "era", 5: "burning_crusade", 15: "mists", 16: "forever" };
const games = readTable(new URL("../../data/game/games.tsv", import.meta.url));

/** Items with the letters of their games. */
const items = [
  ...readTable(new URL("../../data/game/market-items.tsv", import.meta.url)).map(
    ({ itemId, item, games }) => ({ id: itemId, name: item, letters: games }),
  ),
  ...readTable(new URL("./codex_things.tsv", import.meta.url)).map(({ id, name }) => ({
    id,
    name,
    letters: "EF",
  })),
];

/** Later games keep the items of earlier ones, except those that only WoW Forever has. */
function nameIn(game, id) {
  const earlier = games.filter(
    ({ letter, expansion }) => letter !== "F" && Number(expansion) < Number(game.expansion),
  );
  const nameFor = ({ letter }) => items.find((item) => item.id === id && item.letters.includes(letter))?.name;
  return [game, ...earlier].map(nameFor).find(Boolean);
}

/** WoW Forever has items that nobody has named yet. */
const isUnnamed = (game, id) => game.letter === "F" && Number(id) >= 270_000;

export default {
  "GET /tooltip/item/:id": ({ params: { id }, query }) => {
    const game = games.find(({ game }) => game === databases[query.get("dataEnv") ?? 1]);
    const name = game && (nameIn(game, id) ?? (isUnnamed(game, id) && `Item ${id}`));
    if (!name) return new Reply(404, { error: "Entity not found" });
    return {
      name,
      quality: 1,
      icon: "inv_misc_questionmark",
      tooltip: `<table><tr><td><b>${name}</b></td></tr></table>`,
    };
  },
};
