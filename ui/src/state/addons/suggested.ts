import githubAddons from "../../../../data/game/github-addons.tsv?raw";
import { gameOf } from "../../bridge/flavors";
import { tableByGame } from "../../bridge/game-table";
import type { Flavor } from "../../bridge/records";

interface SuggestedAddon {
  repository: string;
  /** Its main folder, if this is called neither like the repository nor like the add-on. */
  folder: string;
}

const addons = tableByGame<SuggestedAddon>(githubAddons, (cell) => ({
  repository: cell("repository"),
  folder: cell("folder"),
}));

/** The add-on of a repository on GitHub, if Tallowick suggests it for this game. */
export const suggestedAddon = (repository: string, flavor: Flavor | undefined): SuggestedAddon | undefined =>
  addons(gameOf(flavor)).find((addon) => addon.repository === repository);
