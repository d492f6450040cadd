import { readTable } from "../../tools/guide/tables.mjs";
import { Reply } from "./reply.mjs";

/** The game that each number in `dataEnv` stands for. */
const databases = { 1: "retail", 4: "era", 5: "burning_crusade", 15: "mists", 16: "forever" };

const games = readTable(new URL("../../data/game/games.tsv", import.meta.url));
const gameOf = (letter) => games.find((game) => game.letter === letter);
const classic = "EF";
const items = new Map(
  [
    ...readTable(new URL("./codex_things.tsv", import.meta.url)).map(({ id, name }) => [id, [name, classic]]),
    ...readTable(new URL("../../data/game/market-items.tsv", import.meta.url)).map((row) => [
      row.itemId,
      [row.item, row.games],
    ]),
  ].reverse(),
);

/** Later games keep the items of earlier ones. Only WoW Forever has some that no other game has. */
const isIn = (game, letters) =>
  letters.includes(game.letter) ||
  [...letters].some((letter) => letter !== "F" && Number(gameOf(letter).expansion) < Number(game.expansion));

/** WoW Forever has items that nobody has named yet. */
const unnamed = 270_000;

export default {
  "GET /tooltip/item/:id": ({ params, query }) => {
    const game = games.find(({ game }) => game === databases[query.get("dataEnv") ?? 1]);
    const [known, letters] = items.get(params.id) ?? ["", ""];
    const isUnnamed = game?.letter === "F" && Number(params.id) >= unnamed;
    const name = game && isIn(game, letters) ? known : isUnnamed && `Item ${params.id}`;
    if (!name) return new Reply(404, { error: "Entity not found" });
    return {
      name,
      quality: 1,
      icon: "inv_misc_questionmark",
      tooltip: `<table><tr><td><b>${name}</b></td></tr></table>`,
    };
  },
};
