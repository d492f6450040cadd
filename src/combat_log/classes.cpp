#include "classes.h"

#include <algorithm>
#include <initializer_list>

namespace tallowick {
namespace {

struct SignatureSpells {
    ClassSpecRole of;
    std::initializer_list<std::string_view> spells;
};

// A spec named like its class says the class only.
const SignatureSpells signatureSpells[] = {
    {{"Warrior", "Arms", "dps"}, {"Mortal Strike", "Sweeping Strikes"}},
    {{"Warrior", "Fury", "dps"}, {"Bloodthirst", "Death Wish"}},
    {{"Warrior", "Protection", "tank"}, {"Concussion Blow", "Last Stand", "Shield Slam"}},
    {{"Warrior", "Warrior", "dps"},
        {"Execute", "Heroic Strike", "Revenge", "Shield Block", "Sunder Armor", "Whirlwind"}},
    {{"Paladin", "Holy", "healer"}, {"Divine Favor", "Flash of Light", "Holy Light", "Holy Shock"}},
    {{"Paladin", "Protection", "tank"}, {"Avenger's Shield", "Holy Shield"}},
    {{"Paladin", "Retribution", "dps"},
        {"Consecration",
            "Crusader Strike",
            "Exorcism",
            "Judgement",
            "Repentance",
            "Seal of Command",
            "Vengeance"}},
    {{"Hunter", "Beast Mastery", "dps"}, {"Bestial Wrath", "Intimidation"}},
    {{"Hunter", "Marksmanship", "dps"},
        {"Aimed Shot", "Arcane Shot", "Auto Shot", "Multi-Shot", "Serpent Sting", "Trueshot Aura"}},
    {{"Hunter", "Survival", "dps"}, {"Counterattack", "Wyvern Sting"}},
    {{"Rogue", "Assassination", "dps"}, {"Cold Blood", "Mutilate", "Seal Fate"}},
    {{"Rogue", "Combat", "dps"},
        {"Adrenaline Rush", "Backstab", "Blade Flurry", "Eviscerate", "Sinister Strike", "Slice and Dice"}},
    {{"Rogue", "Subtlety", "dps"}, {"Hemorrhage", "Preparation"}},
    {{"Priest", "Discipline", "healer"}, {"Power Infusion"}},
    {{"Priest", "Holy", "healer"},
        {"Flash Heal", "Greater Heal", "Heal", "Power Word: Shield", "Prayer of Healing", "Renew"}},
    {{"Priest", "Shadow", "dps"},
        {"Mind Blast", "Mind Flay", "Shadow Word: Pain", "Shadowform", "Smite", "Vampiric Embrace"}},
    {{"Shaman", "Elemental", "dps"},
        {"Chain Lightning", "Earth Shock", "Elemental Mastery", "Flame Shock", "Lightning Bolt"}},
    {{"Shaman", "Enhancement", "dps"}, {"Flurry", "Stormstrike"}},
    {{"Shaman", "Restoration", "healer"},
        {"Chain Heal", "Healing Wave", "Lesser Healing Wave", "Mana Tide Totem", "Nature's Swiftness"}},
    {{"Mage", "Arcane", "dps"}, {"Arcane Blast", "Arcane Missiles", "Arcane Power"}},
    {{"Mage", "Fire", "dps"}, {"Combustion", "Fireball", "Pyroblast", "Scorch"}},
    {{"Mage", "Frost", "dps"}, {"Frostbolt", "Ice Barrier", "Ice Block", "Winter's Chill"}},
    {{"Warlock", "Affliction", "dps"},
        {"Corruption",
            "Curse of Shadow",
            "Curse of the Elements",
            "Dark Pact",
            "Immolate",
            "Shadow Bolt",
            "Siphon Life",
            "Unstable Affliction"}},
    {{"Warlock", "Demonology", "dps"}, {"Demonic Sacrifice", "Soul Link"}},
    {{"Warlock", "Destruction", "dps"}, {"Conflagrate", "Ruin", "Shadowburn"}},
    {{"Druid", "Balance", "dps"}, {"Moonfire", "Moonkin Form", "Starfire", "Wrath"}},
    {{"Druid", "Feral", "dps"}, {"Claw", "Ferocious Bite", "Leader of the Pack", "Rake", "Shred"}},
    {{"Druid", "Feral (Tank)", "tank"}, {"Growl", "Maul", "Swipe"}},
    {{"Druid", "Restoration", "healer"},
        {"Healing Touch", "Innervate", "Regrowth", "Rejuvenation", "Swiftmend"}},
    {{"Death Knight", "Blood", "tank"}, {"Death Strike", "Heart Strike"}},
    {{"Death Knight", "Frost", "dps"}, {"Frost Strike", "Howling Blast", "Obliterate"}},
    {{"Death Knight", "Unholy", "dps"}, {"Festering Strike", "Scourge Strike"}},
    {{"Monk", "Brewmaster", "tank"}, {"Keg Smash"}},
    {{"Monk", "Mistweaver", "healer"}, {"Enveloping Mist", "Renewing Mist"}},
    {{"Monk", "Windwalker", "dps"}, {"Fists of Fury", "Rising Sun Kick"}},
    {{"Demon Hunter", "Havoc", "dps"}, {"Blade Dance", "Chaos Strike"}},
    {{"Evoker", "Devastation", "dps"}, {"Disintegrate", "Pyre"}},
};

struct NumberedSpec {
    std::uint32_t number;
    ClassSpecRole of;
};

constexpr NumberedSpec specs[] = {
    {62, {"Mage", "Arcane", "dps"}},
    {63, {"Mage", "Fire", "dps"}},
    {64, {"Mage", "Frost", "dps"}},
    {65, {"Paladin", "Holy", "healer"}},
    {66, {"Paladin", "Protection", "tank"}},
    {70, {"Paladin", "Retribution", "dps"}},
    {71, {"Warrior", "Arms", "dps"}},
    {72, {"Warrior", "Fury", "dps"}},
    {73, {"Warrior", "Protection", "tank"}},
    {102, {"Druid", "Balance", "dps"}},
    {103, {"Druid", "Feral", "dps"}},
    {104, {"Druid", "Guardian", "tank"}},
    {105, {"Druid", "Restoration", "healer"}},
    {250, {"Death Knight", "Blood", "tank"}},
    {251, {"Death Knight", "Frost", "dps"}},
    {252, {"Death Knight", "Unholy", "dps"}},
    {253, {"Hunter", "Beast Mastery", "dps"}},
    {254, {"Hunter", "Marksmanship", "dps"}},
    {255, {"Hunter", "Survival", "dps"}},
    {256, {"Priest", "Discipline", "healer"}},
    {257, {"Priest", "Holy", "healer"}},
    {258, {"Priest", "Shadow", "dps"}},
    {259, {"Rogue", "Assassination", "dps"}},
    {260, {"Rogue", "Outlaw", "dps"}},
    {261, {"Rogue", "Subtlety", "dps"}},
    {262, {"Shaman", "Elemental", "dps"}},
    {263, {"Shaman", "Enhancement", "dps"}},
    {264, {"Shaman", "Restoration", "healer"}},
    {265, {"Warlock", "Affliction", "dps"}},
    {266, {"Warlock", "Demonology", "dps"}},
    {267, {"Warlock", "Destruction", "dps"}},
    {268, {"Monk", "Brewmaster", "tank"}},
    {269, {"Monk", "Windwalker", "dps"}},
    {270, {"Monk", "Mistweaver", "healer"}},
    {577, {"Demon Hunter", "Havoc", "dps"}},
    {581, {"Demon Hunter", "Vengeance", "tank"}},
    {1467, {"Evoker", "Devastation", "dps"}},
    {1468, {"Evoker", "Preservation", "healer"}},
    {1473, {"Evoker", "Augmentation", "dps"}},
    {1480, {"Demon Hunter", "Devourer", "dps"}},
};

constexpr std::string_view tankSpells[] = {"Maul",
    "Taunt",
    "Growl",
    "Revenge",
    "Shield Slam",
    "Holy Shield",
    "Sunder Armor",
    "Shield Block",
    "Righteous Fury"};

struct SpellRanks {
    std::string_view name;
    std::initializer_list<std::uint32_t> ids;
};

// Of the classic clients, which tell a player's class by nothing else. Left out is what later clients call
// something else, and what two classes share.
const SpellRanks spellRanks[] = {
    {"Mortal Strike", {12294, 21551, 21552, 21553, 25248, 30330}},
    {"Bloodthirst", {23881, 23892, 23893, 23894, 25251, 30335}},
    {"Concussion Blow", {12809}},
    {"Last Stand", {12975}},
    {"Shield Slam", {23922, 23923, 23924, 23925, 25258, 30356}},
    {"Execute", {5308, 20658, 20660, 20661, 20662, 25234, 25236}},
    {"Heroic Strike", {78, 284, 285, 1608, 11564, 11565, 11566, 11567, 25286, 29707, 30324}},
    {"Revenge", {6572, 6574, 7379, 11600, 11601, 25288, 25269, 30357}},
    {"Shield Block", {2565}},
    {"Sunder Armor", {7386, 7405, 8380, 11596, 11597, 25225}},
    {"Whirlwind", {1680}},
    {"Divine Favor", {20216}},
    {"Flash of Light", {19750, 19939, 19940, 19941, 19942, 19943, 27137}},
    {"Holy Light", {635, 639, 647, 1026, 1042, 3472, 10328, 10329, 25292, 27135, 27136}},
    {"Holy Shock", {20473, 20929, 20930, 27174, 33072}},
    {"Avenger's Shield", {31935, 32699, 32700}},
    {"Holy Shield", {20927, 20928, 27179}},
    {"Consecration", {26573, 20116, 20922, 20923, 20924, 27173}},
    {"Crusader Strike", {35395}},
    {"Exorcism", {879, 5614, 5615, 10312, 10313, 10314, 27138}},
    {"Repentance", {20066}},
    {"Seal of Command", {20375, 20915, 20918, 20919, 20920, 27170}},
    {"Bestial Wrath", {19574}},
    {"Intimidation", {19577}},
    {"Aimed Shot", {19434, 20900, 20901, 20902, 20903, 20904, 27065}},
    {"Arcane Shot", {3044, 14281, 14282, 14283, 14284, 14285, 14286, 14287, 27019}},
    {"Auto Shot", {75}},
    {"Multi-Shot", {2643, 14288, 14289, 14290, 25294, 27021}},
    {"Serpent Sting", {1978, 13549, 13550, 13551, 13552, 13553, 13554, 13555, 25295, 27016}},
    {"Trueshot Aura", {19506, 20905, 20906, 27066}},
    {"Counterattack", {19306, 20909, 20910, 27067}},
    {"Wyvern Sting", {19386, 24132, 24133, 27068}},
    {"Cold Blood", {14177}},
    {"Mutilate", {1329, 34411, 34412, 34413}},
    {"Adrenaline Rush", {13750}},
    {"Backstab", {53, 2589, 2590, 2591, 8721, 11279, 11280, 11281, 25300, 26863}},
    {"Blade Flurry", {13877}},
    {"Eviscerate", {6760, 6761, 6762, 8623, 8624, 11299, 11300, 31016, 26865}},
    {"Sinister Strike", {1752, 1757, 1758, 1759, 1760, 8621, 11293, 11294, 26861, 26862}},
    {"Slice and Dice", {5171, 6774}},
    {"Hemorrhage", {16511, 17347, 17348, 26864}},
    {"Preparation", {14185}},
    {"Power Infusion", {10060}},
    {"Flash Heal", {2061, 9472, 9473, 9474, 10915, 10916, 10917, 25233, 25235}},
    {"Greater Heal", {2060, 10963, 10964, 10965, 25314, 25210, 25213}},
    {"Heal", {2054, 2055, 6063, 6064}},
    {"Power Word: Shield", {17, 592, 600, 3747, 6065, 6066, 10898, 10899, 10900, 10901, 25217, 25218}},
    {"Prayer of Healing", {596, 996, 10960, 10961, 25316, 25308}},
    {"Renew", {139, 6074, 6075, 6076, 6077, 6078, 10927, 10928, 10929, 25315, 25221, 25222}},
    {"Mind Blast", {8092, 8102, 8103, 8104, 8105, 8106, 10945, 10946, 10947, 25372, 25375}},
    {"Mind Flay", {15407, 17311, 17312, 17313, 17314, 18807, 25387}},
    {"Shadow Word: Pain", {589, 594, 970, 992, 2767, 10892, 10893, 10894, 25367, 25368}},
    {"Shadowform", {15473}},
    {"Smite", {585, 591, 598, 984, 1004, 6060, 10933, 10934, 25363, 25364}},
    {"Vampiric Embrace", {15286}},
    {"Chain Lightning", {421, 930, 2860, 10605, 25439, 25442}},
    {"Earth Shock", {8042, 8044, 8045, 8046, 10412, 10413, 10414, 25454}},
    {"Elemental Mastery", {16166}},
    {"Flame Shock", {8050, 8052, 8053, 10447, 10448, 29228, 25457}},
    {"Lightning Bolt", {403, 529, 548, 915, 943, 6041, 10391, 10392, 15207, 15208, 25448, 25449}},
    {"Stormstrike", {17364}},
    {"Chain Heal", {1064, 10622, 10623, 25422, 25423}},
    {"Healing Wave", {331, 332, 547, 913, 939, 959, 8005, 10395, 10396, 25357, 25391, 25396}},
    {"Lesser Healing Wave", {8008, 8010, 10466, 10467, 10468, 25420}},
    {"Mana Tide Totem", {16190, 17354, 17359}},
    {"Arcane Blast", {30451}},
    {"Arcane Missiles", {5143, 5144, 5145, 8416, 8417, 10211, 10212, 25345, 27075, 38699, 38704}},
    {"Arcane Power", {12042}},
    {"Combustion", {11129}},
    {"Fireball", {133, 143, 145, 3140, 8400, 8401, 8402, 10148, 10149, 10150, 10151, 25306, 27070, 38692}},
    {"Pyroblast", {11366, 12505, 12522, 12523, 12524, 12525, 12526, 18809, 27132, 33938}},
    {"Scorch", {2948, 8444, 8445, 8446, 10205, 10206, 10207, 27073, 27074}},
    {"Frostbolt", {116, 205, 837, 7322, 8406, 8407, 8408, 10179, 10180, 10181, 25304, 27071, 27072, 38697}},
    {"Ice Barrier", {11426, 13031, 13032, 13033, 27134, 33405}},
    {"Corruption", {172, 6222, 6223, 7648, 11671, 11672, 25311, 27216}},
    {"Curse of Shadow", {17862, 17937}},
    {"Curse of the Elements", {1490, 11721, 11722, 27228}},
    {"Dark Pact", {18220, 18937, 18938, 27265}},
    {"Immolate", {348, 707, 1094, 2941, 11665, 11667, 11668, 25309, 27215}},
    {"Shadow Bolt", {686, 695, 705, 1088, 1106, 7641, 11659, 11660, 11661, 25307, 27209}},
    {"Siphon Life", {18265, 18879, 18880, 18881, 27264, 30911}},
    {"Unstable Affliction", {30108, 30404, 30405}},
    {"Demonic Sacrifice", {18788}},
    {"Soul Link", {19028}},
    {"Conflagrate", {17962, 18930, 18931, 18932, 27266, 30912}},
    {"Shadowburn", {17877, 18867, 18868, 18869, 18870, 18871, 27263, 30546}},
    {"Moonfire", {8921, 8924, 8925, 8926, 8927, 8928, 8929, 9833, 9834, 9835, 26987, 26988}},
    {"Moonkin Form", {24858}},
    {"Starfire", {2912, 8949, 8950, 8951, 9875, 9876, 25298, 26986}},
    {"Wrath", {5176, 5177, 5178, 5179, 5180, 6780, 8905, 9912, 26984, 26985}},
    {"Claw", {1082, 3029, 5201, 9849, 9850, 27000}},
    {"Ferocious Bite", {22568, 22827, 22828, 22829, 31018, 24248}},
    {"Rake", {1822, 1823, 1824, 9904, 27003}},
    {"Shred", {5221, 6800, 8992, 9829, 9830, 27001, 27002}},
    {"Growl", {6795}},
    {"Maul", {6807, 6808, 6809, 8972, 9745, 9880, 9881, 26996}},
    {"Swipe", {779, 780, 769, 9754, 9908, 26997}},
    {"Healing Touch", {5185, 5186, 5187, 5188, 5189, 6778, 8903, 9758, 9888, 9889, 25297, 26978, 26979}},
    {"Innervate", {29166}},
    {"Regrowth", {8936, 8938, 8939, 8940, 8941, 9750, 9856, 9857, 9858, 26980}},
    {"Rejuvenation", {774, 1058, 1430, 2090, 2091, 3627, 8910, 9839, 9840, 9841, 25299, 26981, 26982}},
    {"Swiftmend", {18562}},
    {"Taunt", {355}},
    {"Righteous Fury", {25780}},
};

bool is_tanking(const FightFigures& figures) {
    return figures.tankSpellUses >= 5 && figures.damageTaken > figures.raidDamage / 20;
}

// More than twice the damage, said so that no number overflows.
bool is_healing(const FightFigures& figures) {
    return figures.healingDone > 2000 && (figures.healingDone - 1) / 2 >= figures.damageDone;
}

std::string_view tank_spec(const ClassSpecRole& player) {
    if (player.className == "Druid") return "Feral (Tank)";
    if (player.className == "Paladin") return "Protection";
    if (player.className == "Warrior" && player.specName == "Warrior") return "Protection";
    return player.specName;
}

}  // namespace

const ClassSpecRole* infer_class_spec(std::string_view spell) {
    for (const auto& [of, spells] : signatureSpells) {
        if (std::ranges::find(spells, spell) != spells.end()) return &of;
    }
    return nullptr;
}

std::string_view english_name(std::uint32_t spellId) {
    for (const auto& [name, ids] : spellRanks) {
        if (std::ranges::find(ids, spellId) != ids.end()) return name;
    }
    return {};
}

bool is_tank_spell(std::string_view spell) {
    return std::ranges::find(tankSpells, spell) != std::end(tankSpells);
}

void note_signature_spell(UnitInfo& player, const ClassSpecRole* signature) {
    if (signature == nullptr) return;
    if (player.className == "Unknown") player.className = signature->className;
    if (player.specLocked) return;
    player.specName = signature->specName;
    player.role = signature->role;
    player.specLocked = signature->specName != signature->className;
}

const ClassSpecRole* find_spec(std::uint32_t number, std::string_view flavor) {
    static constexpr ClassSpecRole olderOutlaw{"Rogue", "Combat", "dps"};
    if (number == 260 && flavor == "classic") return &olderOutlaw;
    const auto spec = std::ranges::find(specs, number, &NumberedSpec::number);
    return spec == std::end(specs) ? nullptr : &spec->of;
}

void set_spec(UnitInfo& player, const ClassSpecRole& spec) {
    player.className = spec.className;
    player.specName = spec.specName;
    player.role = spec.role;
    player.specLocked = true;
    player.described = &spec;
}

void learn_more(UnitInfo& player, const UnitInfo& later, TextStore& store) {
    if (player.name.empty()) player.name = store.keep(later.name), player.realm = store.keep(later.realm);
    if (later.described != nullptr) return set_spec(player, *later.described);
    if (player.className == "Unknown") player.className = later.className;
    if (player.specLocked || later.specName.empty()) return;
    player.specName = later.specName;
    player.role = later.role;
    player.specLocked = later.specLocked;
}

ClassSpecRole resolve_player_role(const UnitInfo& player, const FightFigures& figures) {
    ClassSpecRole shown{player.className, player.specName, player.role};
    if (shown.specName.empty()) shown.specName = shown.className;
    if (is_tanking(figures)) {
        shown.specName = tank_spec(shown);
        shown.role = "tank";
    } else if (is_healing(figures)) {
        shown.role = "healer";
    }
    return shown;
}

}  // namespace tallowick
