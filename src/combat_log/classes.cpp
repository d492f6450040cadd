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
