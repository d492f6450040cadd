import { quests } from "./quests.mjs";

// Abilities that classes learn from quests and not from a trainer: the level, and the last quests. Players who cannot
// do any of these quests learn the ability in another way.
const lesson = (name, ability, level, ...quests) => ({ class: name, ability, level, quests });

export const lessons = [
  lesson("druid", "Bear Form", 10, 6002, 94638),
  lesson("druid", "Cure Poison", 14, 6130),
  lesson("druid", "Aquatic Form", 16, 31),
  lesson("druid", "the Great Cat Spirit's blessing", 20, 98362),
  lesson("hunter", "Beast Training", 10, 6081, 6089, 94050),
  lesson("paladin", "Redemption", 12, 94441),
  lesson("paladin", "the Warhorse", 40, 94971),
  lesson("priest", "Touch of Weakness", 10, 5658, 5660, 5661, 5662, 5663),
  lesson("priest", "Hex of Weakness", 10, 5652, 5654, 5655, 5656, 5657),
  lesson("priest", "Dark Sacrifice", 20, 5644, 5646, 5679),
  lesson("priest", "Shadowguard", 20, 5642, 5643, 5680),
  lesson("rogue", "Poisons", 20, 2480),
  lesson("shaman", "the earth totem", 4, 1518, 1521, 92468),
  lesson("shaman", "the fire totem", 10, 1527, 97257),
  lesson("shaman", "the water totem", 20, 96),
  lesson("shaman", "the air totem", 30, 1531, 1532),
  lesson("warlock", "the Imp", 1, 1470, 1485),
  lesson("warlock", "the Voidwalker", 10, 1471, 1504),
  lesson("warlock", "the Succubus", 20, 1474, 1513),
  lesson("warlock", "the Felhunter", 30, 1795),
  lesson("warlock", "the Felsteed", 40, 4490),
  lesson("warrior", "Defensive Stance", 10, 1498, 1819, 94003),
  lesson("warrior", "Berserker Stance", 30, 1719),
];

// All quests that lead to an ability, and the last ones of them.
export function chainOf({ quests: ends }) {
  const chain = new Set(ends);
  for (const id of chain)
    for (const one of [...quests.get(id).any, ...quests.get(id).all]) if (quests.has(one)) chain.add(one);
  return { ends, quests: chain };
}
