import { flavorTraits, games, packFlavors, type Game, type WowClient } from "../../bridge/records";
import { entryOf } from "../keyed";

export const packSides = [
  ["horde", "Horde"],
  ["alliance", "Alliance"],
  ["all", "Both / Neutral"],
] as const;

/** The usual word for a client's game. Also finds it for other words that authors use for the same game. */
export function packFlavorOf(flavor: string): string {
  const game =
    packFlavors.find(({ word }) => word === flavor)?.game ??
    entryOf<{ game: Game | null }>(flavorTraits, flavor)?.game;
  return (game && packFlavors.find((other) => other.game === game)?.word) ?? flavor;
}

/** Explanations for authors, who may read only this file. The import ignores them. */
const help = {
  faction: "horde, alliance, or all for both sides.",
  id: "Each step has an id of its own. Keep it when you change the step: it tells what players have done.",
  category: "accept, objectives, turn-in, travel, train, supplies or note.",
  questId:
    "The number in the quest's address on quest websites. Without it the quest is known by its name in the text.",
  targetLevel:
    'A step can have one, such as "targetLevel": 12. Who is far above it is not sent there any more.',
  locations: "A step can have them. Coordinates are percents of the zone's map, as /way takes them.",
  audience:
    'For a step that is not for everybody: "audience": { "races": ["troll"], "classes": ["hunter"] }.',
};

const section = "Valley of Trials (Lv 1–6)";

/**
 * Whether a pack's game has the old world. Cataclysm, which is expansion 4, rebuilt it: the names there are still the
 * same, but not the coordinates.
 */
export const hasOldWorld = (flavor: string): boolean =>
  packFlavors.some(({ word, game }) => word === flavor && game !== null && games[game].expansion < 4);

/** A small pack as an example. It can be imported without changes. */
export function packTemplate({ name, flavor: clientFlavor }: WowClient): object {
  const flavor = packFlavorOf(clientFlavor);
  const title = `My ${name} Leveling Pack`;
  const whereKnown = (numbers: object) => (hasOldWorld(flavor) ? numbers : {});
  const inDurotar = (name: string, coordinates: number[], purpose: string) => [
    { name, zone: "Durotar", ...whereKnown({ coordinates }), purpose },
  ];
  // Authors copy a step and only change what they understand. So the example has no fields that would be wrong in most
  // other steps.
  const step = (id: string, category: string, more: object) => ({
    id,
    category,
    secondaryCategories: [],
    chapter: "ch-opening",
    section,
    conditions: [],
    ...more,
  });
  return {
    format: "tallowick-leveling-pack",
    formatVersion: 1,
    help,
    pack: {
      id: `custom-${flavor}-pack`,
      name: title,
      tagline: "Custom questing route with in-game Tallowick Companion HUD sync",
      description:
        "Edit chapters and steps in your favorite JSON editor, then import or upload to Tallowick.",
      flavor,
      faction: "horde",
      version: "1.0.0",
      tags: [flavor, "custom", "1-60"],
      author: "",
      updatedAt: Math.floor(Date.now() / 1000), // identifies this file when it is imported again
    },
    dataset: {
      id: `custom-${flavor}-pack`,
      title,
      chapters: [{ id: "ch-opening", title: "Chapter 1: Opening Hub (Lv 1–12)" }],
      paths: [],
      steps: [
        step("custom-0001", "accept", {
          text: "Accept Your Place In The World from Kaltunk.",
          ...whereKnown({ questId: 4641 }),
          locations: inDurotar("Kaltunk", [43.3, 68.5], "Accept"),
        }),
        step("custom-0002", "turn-in", {
          secondaryCategories: ["accept"],
          text: "Turn in Your Place In The World to Gornek and accept Cutting Teeth.",
          ...whereKnown({ questIds: [4641] }),
          locations: inDurotar("Gornek", [42.1, 68.4], "Turn in"),
        }),
        step("custom-0003", "objectives", {
          text: "Kill Mottled Boars around the compound to finish Cutting Teeth.",
          ...whereKnown({ questId: 788 }),
          questObjectives: [
            {
              quest: "Cutting Teeth",
              ...whereKnown({ questId: 788 }),
              action: "complete",
              requirements: ["Slay 10 Mottled Boars"],
            },
          ],
        }),
      ],
    },
  };
}
