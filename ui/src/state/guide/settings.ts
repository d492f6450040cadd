import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import { isFirstGame } from "../../bridge/flavors";
import type { GuideRouteSettings } from "../../bridge/records";
import { selected } from "../clients";
import { changeCharacter, dataset, faction, live, settings } from "./guide";
import {
  defaultStart,
  isAllianceRace,
  isRaceClassAllowed,
  isRouteSettingsValid,
  normalizeSpec,
  type Faction,
} from "./playable";

/** Whether the player opened the route's settings. If there is no route yet, they are always shown. */
export const isPanelOpen = signal(false);

/** The name of the guide's game, if the player plays another one. */
export const otherGame = computed(() => dataset.value?.madeFor ?? null);

/** The race of a character for which the guide does not work: its steps would lead to enemies. */
export const strangersRace = computed(() => dataset.value?.strangersRace ?? null);

/** Whether the race comes from the game. Then the player cannot choose another one. */
export const isStranger = computed(
  () =>
    strangersRace.value !== null &&
    [live.value?.raceKey, live.value?.unknownRace].includes(strangersRace.value),
);

/**
 * Whether the guide is a leveling pack that is followed in its own order. For the official guide, the program knows
 * more about each step than its text says.
 */
export const isInOrder = computed(() => dataset.value?.isInOrder === true);

/** The official guide ends at this level. Packs can also be for games with higher levels. */
export const highestLevel = computed(() => (isInOrder.value ? 90 : 60));

/** From this level on, players of later games find better quests in the new zones than in the old world. */
const outland = 58;
export const isOver = computed(
  () => !isInOrder.value && !isFirstGame(selected.value?.flavor) && (live.value?.level ?? 0) >= outland,
);

/** Whether the guide has a route for the character. Packs have one for every race and class. */
export const hasRoute = computed(
  () => isRouteSettingsValid(settings.value) || (isInOrder.value && dataset.value!.steps.length > 0),
);

type Setting = "race" | "class" | "start" | "spec";

const nothing: GuideRouteSettings = { race: "", class: "", start: "", spec: "" };

/** The settings after a choice. It may also change or remove other settings. */
export function withSetting(
  before: GuideRouteSettings | null,
  setting: Setting,
  value: string,
  faction: Faction,
): Required<GuideRouteSettings> {
  const { race, class: playedClass, start, spec = "" } = before ?? nothing;
  const chosen = { race, class: playedClass, start, spec, [setting]: value };
  if (setting === "spec") return chosen;
  if (setting === "race" && !isRaceClassAllowed(value, playedClass, faction)) {
    return { race: value, class: "", start: "", spec: "" };
  }
  const isElsewhere = isAllianceRace(race, faction) !== isAllianceRace(chosen.race, faction);
  if (!chosen.start || isElsewhere) chosen.start = defaultStart(chosen.race, faction);
  return { ...chosen, spec: normalizeSpec(chosen.class, setting === "class" ? "" : spec) };
}

export async function choose(setting: Setting, value: string): Promise<void> {
  const chosen = withSetting(settings.value, setting, value, faction.value);
  const isStored = await changeCharacter((client, id) =>
    desktopApi.updateGuideRouteSettings(client, id, chosen),
  );
  if (isStored && setting === "start" && isRouteSettingsValid(chosen)) isPanelOpen.value = false;
}

type Note = readonly [applies: boolean, text: string];

/** Notes for a route through a region that is not the character's own. */
export function routeNotes(settings: GuideRouteSettings | null): string[] {
  if (!isRouteSettingsValid(settings) || !["tauren", "durotar"].includes(settings.start)) return [];
  const { race, class: playedClass } = settings;
  const inMulgore = settings.start === "tauren";
  const isTauren = race === "tauren";
  const isOrcOrTroll = race === "orc" || race === "troll";
  if ((isTauren && inMulgore) || (isOrcOrTroll && !inMulgore)) return [];
  const is = (...classes: string[]) => classes.includes(playedClass);
  const notes: Note[] = [
    [
      isTauren || isOrcOrTroll,
      "This route adds travel after your native starting area. Levels 1–6 still follow your race's opening quests.",
    ],
    [
      is("hunter") && isTauren && !inMulgore,
      "At level 10, return to Bloodhoof Village for Tauren pet taming and Thunder Bluff pet training, then rejoin Durotar.",
    ],
    [
      is("hunter") && !isTauren && inMulgore,
      "At level 10, return to Razor Hill for Orc/Troll pet taming and Orgrimmar pet training, then rejoin Mulgore.",
    ],
    [
      is("druid") && !inMulgore,
      "Durotar has no Druid trainer. Level 8 training waits until the level 10 Thunder Bluff & Bear Form trip.",
    ],
    [
      is("mage", "priest", "rogue") && inMulgore,
      "Bloodhoof Village has no trainer for your class. Level 8 training waits until the level 10 Thunder Bluff visit.",
    ],
    [
      is("warlock") && inMulgore,
      `Mulgore Warlocks postpone level 8 training until the level 10 Orgrimmar trip${race === "troll" ? "" : " (including Skull Rock & Voidwalker)"}.`,
    ],
    [
      is("warrior") && inMulgore,
      "Defensive Stance at level 10 requires an excursion to Far Watch Post and Thunder Ridge in Durotar.",
    ],
    [
      is("shaman") && inMulgore,
      "The level 10 Fire Totem chain requires a Barrens & Durotar excursion before returning to Mulgore.",
    ],
    [
      is("priest") && race === "troll" && inMulgore,
      "Hex of Weakness requires an additional level 10 visit to Orgrimmar before returning to Mulgore.",
    ],
    [
      is("paladin"),
      "Paladins keep a Brill hearth for level 10 training and return to Eastern Kingdoms at level 12 for Redemption.",
    ],
  ];
  return notes.filter(([applies]) => applies).map(([, text]) => text);
}
