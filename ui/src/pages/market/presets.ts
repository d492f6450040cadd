/** What a raider takes along, with the usual quantity for a week. */
export interface RaidPreset {
  id: string;
  label: string;
  items: readonly (readonly [itemId: number, name: string, quantity: number])[];
}

export const raidPresets: readonly RaidPreset[] = [
  {
    id: "melee",
    label: "Melee DPS",
    items: [
      [13452, "Elixir of the Mongoose", 4],
      [12451, "Juju Power", 4],
      [12460, "Juju Might", 4],
      [12820, "Winterfall Firewater", 4],
      [20452, "Smoked Desert Dumplings", 5],
      [18262, "Elemental Sharpening Stone", 2],
      [3387, "Limited Invulnerability Potion", 3],
      [5634, "Free Action Potion", 2],
      [13457, "Greater Fire Protection Potion", 2],
      [13458, "Greater Nature Protection Potion", 2],
      [13459, "Greater Shadow Protection Potion", 2],
    ],
  },
  {
    id: "caster",
    label: "Caster DPS",
    items: [
      [13512, "Flask of Supreme Power", 1],
      [13454, "Greater Arcane Elixir", 4],
      [20749, "Brilliant Wizard Oil", 1],
      [13444, "Major Mana Potion", 10],
      [20520, "Dark Rune", 5],
      [18254, "Runn Tum Tuber Surprise", 5],
      [20007, "Mageblood Potion", 2],
      [3387, "Limited Invulnerability Potion", 2],
      [13457, "Greater Fire Protection Potion", 2],
      [13459, "Greater Shadow Protection Potion", 2],
    ],
  },
  {
    id: "healer",
    label: "Healer",
    items: [
      [13511, "Flask of Distilled Wisdom", 1],
      [20007, "Mageblood Potion", 4],
      [13444, "Major Mana Potion", 15],
      [20520, "Dark Rune", 8],
      [20748, "Brilliant Mana Oil", 1],
      [13931, "Nightfin Soup", 6],
      [13457, "Greater Fire Protection Potion", 2],
      [13458, "Greater Nature Protection Potion", 2],
      [13459, "Greater Shadow Protection Potion", 2],
    ],
  },
  {
    id: "tank",
    label: "Tank",
    items: [
      [13510, "Flask of the Titans", 1],
      [13452, "Elixir of the Mongoose", 4],
      [9206, "Elixir of Giants", 4],
      [12820, "Winterfall Firewater", 4],
      [20452, "Smoked Desert Dumplings", 5],
      [12404, "Dense Sharpening Stone", 2],
      [13446, "Major Healing Potion", 5],
      [3387, "Limited Invulnerability Potion", 3],
      [13457, "Greater Fire Protection Potion", 3],
      [13458, "Greater Nature Protection Potion", 2],
      [13459, "Greater Shadow Protection Potion", 2],
    ],
  },
];
