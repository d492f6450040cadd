import gameRaces from "../../../../data/game/races.tsv?raw";
import data from "../../../../data/guide/playable.json";
import { gameOf } from "../../bridge/flavors";
import { tableByGame } from "../../bridge/game-table";
import type { GuideRouteSettings } from "../../bridge/records";
import { entryOf } from "../keyed";

// Who can be played, and where they start. The core and the companion in the game use the same table.

interface Race {
  id: string;
  /** Where it starts, for each faction that it can belong to. */
  homes: Partial<Record<string, string>>;
  classes: string[];
  /** Classes that it can play on one faction only, by the faction that lacks them. */
  withheld?: Partial<Record<string, string>>;
}

const races: Race[] = data.races;
const raceOf = (id: string) => races.find((race) => race.id === id);
const idsOf = (side: string) => races.filter(({ homes }) => side in homes).map(({ id }) => id);

export const playableClasses = data.classes.map(({ id }) => id);

/** The faction of a guide: "horde", "alliance" or "all". */
export type Faction = string;

export function racesOf(faction: Faction): string[] {
  if (faction === "all") return [...new Set([...idsOf("horde"), ...idsOf("alliance")])];
  return idsOf(faction === "alliance" ? faction : "horde");
}

/** The faction of a race. If both factions have the race, it is the guide's. */
const sideOf = (race: string, faction: Faction): string => {
  const sides = Object.keys(raceOf(race)?.homes ?? {});
  return sides.length === 1 ? sides[0]! : faction === "alliance" ? faction : "horde";
};

export const isAllianceRace = (race: string, faction: Faction): boolean =>
  race !== "" && sideOf(race, faction) === "alliance";

export const startsOf = (race: string, faction: Faction): string[] =>
  data.starts.filter(({ side }) => side === sideOf(race, faction)).map(({ id }) => id);

export const defaultStart = (race: string, faction: Faction): string =>
  raceOf(race)?.homes[sideOf(race, faction)] ?? "durotar";

export const startTitle = (start: string): string | undefined =>
  data.starts.find(({ id }) => id === start)?.title;

export function isRaceClassAllowed(race: string, playedClass: string, faction: Faction = ""): boolean {
  const { classes = [], withheld = {} } = raceOf(race) ?? {};
  return classes.includes(playedClass) && entryOf(withheld, faction) !== playedClass;
}

const peopleOf = tableByGame(gameRaces, (cell) => ({
  race: cell("race").toLowerCase().replace(" ", ""),
  classes: cell("classes"), // none, because the table does not have this game
}));

/** Whether the client's game has the race, and this class of it. True if the game is unknown. */
export function isPlayedIn(flavor: string | undefined, race: string, playedClass = ""): boolean {
  const people = peopleOf(gameOf(flavor));
  const fits = ({ race: other, classes }: (typeof people)[number]) =>
    other === race && (!classes || !playedClass || classes.split(", ").includes(playedClass));
  return people.length === 0 || people.some(fits);
}

/** The chosen spec if the class has a choice, else its default. */
export function normalizeSpec(playedClass: string, spec = ""): string {
  const specs = data.classes.find(({ id }) => id === playedClass.toLowerCase())?.specs ?? [""];
  return specs.find((one) => one === spec.toLowerCase()) ?? specs[0]!;
}

/** Whether the settings are complete enough for a route. */
export function isRouteSettingsValid(settings: GuideRouteSettings | null): settings is GuideRouteSettings {
  if (!settings || !isRaceClassAllowed(settings.race, settings.class)) return false;
  const { race, class: playedClass, start } = settings;
  const isForHorde = racesOf("horde").includes(race) && isRaceClassAllowed(race, playedClass, "horde");
  if (!isForHorde) return !!start.trim();
  return data.starts.some(({ id, side }) => id === start && side in raceOf(race)!.homes);
}
