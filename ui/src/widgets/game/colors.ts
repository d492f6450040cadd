// Colours and words that players know from the game. Its dark colours are lighter here, because everybody must be able
// to read them on a dark page.

const plain = "#e8ecf4";
const qualities = ["#9d9d9d", plain, "#1eff00", "#3b9eff", "#c266ff", "#ff8000", "#e6cc80"];
export const qualityColor = (quality: number | null | undefined): string => qualities[quality ?? 1] ?? plain;

const classes: Record<string, string> = {
  WARRIOR: "#C69B6D",
  PALADIN: "#F48CBA",
  HUNTER: "#AAD372",
  ROGUE: "#FFF468",
  PRIEST: "#FFFFFF",
  DEATHKNIGHT: "#F0536E",
  SHAMAN: "#2A8FF4",
  MAGE: "#3FC7EB",
  WARLOCK: "#8788EE",
  MONK: "#00FF98",
  DRUID: "#FF7C0A",
  DEMONHUNTER: "#C45EE6",
  EVOKER: "#33937F",
};
const classKey = (name: string): string => name.replace(/\s/g, "").toUpperCase();
export const classColor = (name = "", unknown = "#d4a853"): string => classes[classKey(name)] ?? unknown;
/** Spells that no class owns get the colour of mages. */
export const spellColor = (className = ""): string => classColor(className, "#3fc7eb");

const parses: [from: number, color: string][] = [
  [100, "#e5cc80"],
  [99, "#e268a8"],
  [95, "#ff8000"],
  [75, "#c266ff"],
  [50, "#3b9eff"],
  [25, "#1eff00"],
];
export const parseColor = (percentile: number): string =>
  parses.find(([from]) => percentile >= from)?.[1] ?? "#8c96a8";

const slots: Record<string, string> = {
  HEAD: "Head",
  NECK: "Neck",
  SHOULDER: "Shoulder",
  CLOAK: "Back",
  CHEST: "Chest",
  ROBE: "Chest",
  BODY: "Shirt",
  TABARD: "Tabard",
  WRIST: "Wrist",
  HAND: "Hands",
  WAIST: "Waist",
  LEGS: "Legs",
  FEET: "Feet",
  FINGER: "Finger",
  TRINKET: "Trinket",
  WEAPON: "One-Hand",
  "2HWEAPON": "Two-Hand",
  WEAPONMAINHAND: "Main Hand",
  WEAPONOFFHAND: "Off Hand",
  SHIELD: "Off Hand",
  HOLDABLE: "Off Hand",
  RANGED: "Ranged",
  RANGEDRIGHT: "Ranged",
  THROWN: "Ranged",
  RELIC: "Relic",
  BAG: "Bag",
};
export const equipSlotLabel = (equipLoc = ""): string =>
  slots[equipLoc.toUpperCase().replace(/^INVTYPE_/, "")] ?? "";
