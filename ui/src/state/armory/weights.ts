import { inGame, type ByGame } from "../../bridge/flavors";
import { readStoredJson, store } from "../../bridge/storage";
import { statKeys, statSet, tenths, type StatKey, type StatSet } from "../item-stats";
import { otherWeight, powerWeight } from "./stats";

// How much each statistic is worth to a specialization. Players can change the weights. They are stored on this
// computer.

interface StatWeightPreset {
  id: string;
  className: string;
  label: string;
  weights: StatSet;
}

/**
 * Calculates the weights that a preset does not have. Haste and similar statistics are worth as much as critical
 * strikes. With one more point of weapon skill, a fighter misses a boss 0.6% less and loses less damage to glancing
 * blows.
 */
function wholeSet(told: Partial<StatSet>): StatSet {
  const set = statSet(told);
  const other = otherWeight(set);
  const weaponSkill = powerWeight(set) > 0 ? tenths(0.6 * set.hitPct + 0.7 * set.critPct) : 0;
  return statSet({ weaponSkill, hastePct: other, masteryPct: other, versatilityPct: other, ...told });
}

const preset = (
  id: string,
  className: string,
  label: string,
  weights: Partial<StatSet>,
): StatWeightPreset => ({
  id,
  className,
  label,
  weights: wholeSet(weights),
});

const statWeightPresets: readonly StatWeightPreset[] = [
  preset("warrior_fury", "Warrior", "Fury / Arms DPS", { strength: 2, agility: 1.1, attackPower: 1, critPct: 24, hitPct: 22, stamina: 0.3 }),
  preset("warrior_prot", "Warrior", "Protection Tank", { stamina: 2.2, defense: 2.4, dodgePct: 16, parryPct: 18, blockPct: 10, strength: 1, agility: 1.4, hitPct: 14, armor: 0.08 }),
  preset("paladin_holy", "Paladin", "Holy Healer", { healingPower: 1, spellPower: 0.35, intellect: 1.2, mp5: 3.4, spellCritPct: 16, stamina: 0.25 }),
  preset("paladin_ret", "Paladin", "Retribution DPS", { strength: 2, agility: 0.9, attackPower: 1, critPct: 20, hitPct: 18, spellPower: 0.5, intellect: 0.4 }),
  preset("paladin_prot", "Paladin", "Protection Tank", { stamina: 2.2, defense: 2, spellPower: 0.9, blockPct: 10, dodgePct: 14, parryPct: 14, armor: 0.08 }),
  preset("hunter_dps", "Hunter", "Marks / BM DPS", { agility: 2.5, attackPower: 1, critPct: 26, hitPct: 24, intellect: 0.4, mp5: 0.8, stamina: 0.2 }),
  preset("rogue_dps", "Rogue", "Combat / Assassination", { agility: 2.1, strength: 1, attackPower: 1, critPct: 24, hitPct: 26, stamina: 0.2 }),
  preset("priest_holy", "Priest", "Holy / Disc Healer", { healingPower: 1, intellect: 1.1, spirit: 1.2, mp5: 3.6, spellCritPct: 11, stamina: 0.25 }),
  preset("priest_shadow", "Priest", "Shadow DPS", { spellPower: 1, spellCritPct: 9, hitPct: 16, intellect: 0.6, spirit: 0.3, mp5: 1.2, stamina: 0.2 }),
  preset("shaman_ele", "Shaman", "Elemental DPS", { spellPower: 1, spellCritPct: 13, hitPct: 17, intellect: 0.65, mp5: 1.4, stamina: 0.2 }),
  preset("shaman_enh", "Shaman", "Enhancement DPS", { strength: 2, agility: 1.1, attackPower: 1, critPct: 21, hitPct: 20, spellPower: 0.35 }),
  preset("shaman_resto", "Shaman", "Restoration Healer", { healingPower: 1, mp5: 3.8, intellect: 1, spellCritPct: 12, spirit: 0.5, stamina: 0.25 }),
  preset("mage_dps", "Mage", "Fire / Frost DPS", { spellPower: 1, spellCritPct: 14, hitPct: 18, intellect: 0.55, spirit: 0.15, mp5: 0.8, stamina: 0.15 }),
  preset("warlock_dps", "Warlock", "Affliction / Destro", { spellPower: 1, spellCritPct: 11, hitPct: 16, intellect: 0.45, stamina: 0.4, spirit: 0.1 }),
  preset("druid_feral", "Druid", "Feral Cat / Bear", { strength: 2, agility: 2, attackPower: 1, critPct: 20, hitPct: 18, stamina: 1.1, armor: 0.05 }),
  preset("druid_balance", "Druid", "Balance DPS", { spellPower: 1, spellCritPct: 13, hitPct: 16, intellect: 0.6, mp5: 1.5 }),
  preset("druid_resto", "Druid", "Restoration Healer", { healingPower: 1, mp5: 3.5, spirit: 1.1, intellect: 0.9, spellCritPct: 8, stamina: 0.2 }),
]; // prettier-ignore

/** Some classes and specializations have no weights. They use those of a similar one. */
const likeness: Record<string, string> = {
  "death knight": "warrior_fury",
  "death knight blood": "warrior_prot",
  monk: "rogue_dps",
  "monk mistweaver": "priest_holy",
  "demon hunter": "rogue_dps",
  evoker: "mage_dps",
  "evoker preservation": "priest_holy",
};

/** Statistics that no gear of a game has. They are not shown for that game. */
const unknownIn: ByGame<readonly StatKey[]> = {
  era: ["hastePct", "masteryPct", "versatilityPct"],
  forever: ["masteryPct", "versatilityPct"],
  burning_crusade: ["weaponSkill", "masteryPct", "versatilityPct"],
  mists: ["weaponSkill", "versatilityPct", "healingPower", "mp5", "defense", "blockPct"],
  retail: [
    "weaponSkill",
    "spirit",
    "attackPower",
    "healingPower",
    "hitPct",
    "mp5",
    "defense",
    "dodgePct",
    "parryPct",
    "blockPct",
  ],
};
export const weighedIn = (flavor: string) =>
  statKeys.filter(([key]) => !inGame(unknownIn, flavor)?.includes(key));

/** The preset that is chosen first: the one that has the specialization in its name, else the first of the class. */
export function firstPresetFor(className: string, specName = ""): StatWeightPreset {
  const [own, spec] = [className, specName].map((name) => name.trim().toLowerCase());
  const alike = likeness[`${own} ${spec}`] ?? likeness[own!];
  const [word] = (spec || "?").split(" ");
  const presets = weightPresetsFor(className);
  const isMeant = ({ id, label }: StatWeightPreset) =>
    alike ? id === alike : label.toLowerCase().includes(word!);
  return presets.find(isMeant) ?? presets[0]!;
}

/** The presets of the class, or all presets if it has none. */
export function weightPresetsFor(className: string): readonly StatWeightPreset[] {
  const own = statWeightPresets.filter(
    (known) => known.className.toLowerCase() === className.trim().toLowerCase(),
  );
  return own.length > 0 ? own : statWeightPresets;
}

const storageKey = "tw_armory_stat_weights_v1";

const storedWeights = () => (readStoredJson(storageKey) ?? {}) as Record<string, Partial<StatSet>>;

export function loadStatWeights(id: string): StatSet | null {
  const stored = storedWeights()[id];
  return stored ? wholeSet(stored) : null;
}

/** If the browser stores nothing, the weights are lost with the page. */
export const saveStatWeights = (id: string, weights: StatSet) =>
  store(storageKey, JSON.stringify({ ...storedWeights(), [id]: weights }));
