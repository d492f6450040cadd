import type { WowClient } from "../../bridge/records";

/** The flavors that a pack can be for, in the words of the server. */
export const packFlavors = [
  ["forever", "WoW Forever"],
  ["classic_era", "Classic Era"],
  ["anniversary", "Anniversary"],
  ["tbc", "Burning Crusade"],
  ["wrath", "Wrath Classic"],
  ["cata", "Cataclysm Classic"],
  ["mists", "Mists Classic"],
  ["retail", "Retail"],
] as const;

const ofClients: Record<string, string> = {
  classic_anniversary: "anniversary",
  classic: "mists",
  classic_ptr: "mists",
  retail_ptr: "retail",
  retail_beta: "retail",
};
export const packFlavorOf = (flavor: string): string => ofClients[flavor] ?? flavor;

const section = "Valley of Trials (Lv 1–6)";
const inDurotar = (name: string, coordinates: number[], purpose: string) => [
  { name, zone: "Durotar", coordinates, purpose },
];

/** A small pack to begin with: it can be imported as it is. */
export function packTemplate({ name, flavor: clientFlavor }: WowClient): object {
  const flavor = packFlavorOf(clientFlavor);
  const title = `My ${name} Leveling Pack`;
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
      updatedAt: Math.floor(Date.now() / 1000), // tells this file from others when it is imported again
    },
    dataset: {
      id: `custom-${flavor}-pack`,
      title,
      chapters: [{ id: "ch-opening", title: "Chapter 1: Opening Hub (Lv 1–12)" }],
      paths: [],
      steps: [
        step("custom-0001", "accept", {
          text: "Accept Your Place In The World from Kaltunk.",
          questId: 4641,
          targetLevel: 1,
          locations: inDurotar("Kaltunk", [43.3, 68.5], "Accept"),
        }),
        step("custom-0002", "turn-in", {
          secondaryCategories: ["accept"],
          text: "Turn in Your Place In The World to Gornek and accept Cutting Teeth.",
          questIds: [4641],
          targetLevel: 1,
          locations: inDurotar("Gornek", [42.1, 68.4], "Turn in"),
        }),
        step("custom-0003", "objectives", {
          text: "Kill Mottled Boars around the compound to finish Cutting Teeth.",
          questId: 788,
          targetLevel: 2,
          questObjectives: [
            {
              quest: "Cutting Teeth",
              questId: 788,
              action: "complete",
              requirements: ["Slay 10 Mottled Boars"],
            },
          ],
        }),
      ],
    },
  };
}
