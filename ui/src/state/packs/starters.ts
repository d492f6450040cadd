import { inGame, type ByGame } from "../../bridge/flavors";
import type { ExportedAddonEntry, Flavor } from "../../bridge/records";
import { suggestedAddon } from "../addons/suggested";

export interface PackAddon extends ExportedAddonEntry {
  role: string;
}

export interface StarterPack {
  id: string;
  name: string;
  tagline: string;
  badge: string;
  flavors: Flavor[];
  addons: PackAddon[];
}

const everyGame: Flavor[] = ["retail", "classic", "classic_era", "classic_anniversary", "forever"];

const github = (externalId: string, name: string, role: string): PackAddon => ({
  provider: "git_hub",
  externalId,
  name,
  role,
});

const bossMod = github("DeadlyBossMods/DeadlyBossMods", "Deadly Boss Mods (DBM)", "Boss timers & alerts");
const dungeons = github("DeadlyBossMods/DBM-Dungeons", "DBM Dungeons", "Dungeon timers");
const raids = (repository: string, name: string) =>
  github(`DeadlyBossMods/${repository}`, `DBM ${name} Raids`, "Raid timers");

/** The boss mod itself only knows the raids of Retail. For the other bosses of a game, it needs these parts. */
const bossParts: ByGame<readonly PackAddon[]> = {
  retail: [dungeons],
  mists: [dungeons, raids("DBM-MoP", "Pandaria")],
  burning_crusade: [dungeons, raids("DBM-BurningCrusade", "Burning Crusade")],
  era: [dungeons, raids("DBM-Vanilla", "Classic")],
  forever: [dungeons, raids("DBM-Vanilla", "Classic")],
};

const packs: StarterPack[] = [
  {
    id: "mplus-raiding",
    name: "Mythic+ & Raiding Essentials",
    tagline: "Boss timers, dungeon alerts, nameplates, and M+ score tracking for endgame groups.",
    badge: "Endgame",
    flavors: ["retail", "retail_ptr", "retail_beta"],
    addons: [
      github("BigWigsMods/BigWigs", "BigWigs Bossmods", "Raid boss timers"),
      github("BigWigsMods/LittleWigs", "LittleWigs", "Dungeon & M+ boss alerts"),
      github("Tercioo/Plater-Nameplates", "Plater Nameplates", "Threat, castbars & debuffs"),
      github("RaiderIO/raiderio-addon", "Raider.IO", "M+ score & raid progress"),
    ],
  },
  {
    id: "classic-leveling",
    name: "Leveling Essentials",
    tagline: "Essential quest markers, clean bags, and boss alerts on your way up.",
    badge: "Leveling",
    flavors: ["classic", "classic_era", "classic_anniversary", "forever"],
    addons: [
      github("Questie/Questie", "Questie", "Map quest markers & objectives"),
      bossMod,
      github("Cidan/BetterBags", "BetterBags", "Categorized all-in-one bags"),
      github("tullamods/Dominos", "Dominos", "Lightweight action bars"),
      github("tullamods/OmniCC", "OmniCC", "Numeric cooldown text"),
    ],
  },
  {
    id: "minimalist-ui",
    name: "Clean Minimalist UI",
    tagline:
      "Complete dark UI overhaul with ElvUI, crisp nameplates, categorized bags, and silent Lua error capture.",
    badge: "Full UI",
    flavors: everyGame,
    addons: [
      { provider: "tuk_ui", externalId: "elvui", name: "ElvUI", role: "Complete modern UI suite" },
      github("Tercioo/Plater-Nameplates", "Plater Nameplates", "Customizable nameplates"),
      github("Cidan/BetterBags", "BetterBags", "Categorized inventory"),
      github("funkydude/BugSack", "BugSack", "Silent Lua error sack"),
      github("funkydude/BasicChatMods", "BasicChatMods", "Clean chat copy & URLs"),
    ],
  },
  {
    id: "combat-qol",
    name: "Combat & Quality of Life",
    tagline: "Modular Blizzard-friendly upgrade with boss warnings, action bars, and CVar tuning.",
    badge: "All Flavors",
    flavors: everyGame,
    addons: [
      bossMod,
      github("Nevcairiel/Bartender4", "Bartender4", "Flexible action bars"),
      github("tullamods/tullaRange", "tullaRange", "Out-of-range button tinting"),
      github("Legacy-of-Sylvanaar/prat-3-0", "Prat 3.0", "Enhanced chat & history"),
      github("Stanzilla/AdvancedInterfaceOptions", "AdvancedInterfaceOptions", "Hidden WoW CVar settings"),
    ],
  },
];

/** The packs that Tallowick suggests to new players of this game. */
export function starterPacksFor(flavor: Flavor): StarterPack[] {
  const withParts = (addon: PackAddon) =>
    addon === bossMod ? [bossMod, ...(inGame(bossParts, flavor) ?? [])] : addon;
  const isMade = ({ provider, externalId }: PackAddon) =>
    provider !== "git_hub" || suggestedAddon(externalId, flavor) !== undefined;
  return packs
    .filter(({ flavors }) => flavors.includes(flavor))
    .map((pack) => ({ ...pack, addons: pack.addons.flatMap(withParts).filter(isMade) }));
}
