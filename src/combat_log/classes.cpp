#include "classes.h"

#include <algorithm>
#include <set>
#include <unordered_map>

#include "table_by_game.h"
#include "text.h"

namespace tallowick {
namespace {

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
    {1482, {"Mage", "", ""}},
    {1484, {"Druid", "", ""}},
    {1485, {"Hunter", "", ""}},
    {1486, {"Paladin", "", ""}},
    {1487, {"Priest", "", ""}},
    {1488, {"Rogue", "", ""}},
    {1489, {"Shaman", "", ""}},
    {1490, {"Warlock", "", ""}},
    {1491, {"Warrior", "", ""}},
};

struct Tree {
    std::string_view specName;
    std::string_view role;
};

struct TalentTrees {
    std::string_view className;
    std::array<Tree, 3> trees;
};

constexpr TalentTrees talentTrees[] = {
    {"Warrior", {{{"Arms", "dps"}, {"Fury", "dps"}, {"Protection", "tank"}}}},
    {"Paladin", {{{"Holy", "healer"}, {"Protection", "tank"}, {"Retribution", "dps"}}}},
    {"Hunter", {{{"Beast Mastery", "dps"}, {"Marksmanship", "dps"}, {"Survival", "dps"}}}},
    {"Rogue", {{{"Assassination", "dps"}, {"Combat", "dps"}, {"Subtlety", "dps"}}}},
    {"Priest", {{{"Discipline", "healer"}, {"Holy", "healer"}, {"Shadow", "dps"}}}},
    {"Shaman", {{{"Elemental", "dps"}, {"Enhancement", "dps"}, {"Restoration", "healer"}}}},
    {"Mage", {{{"Arcane", "dps"}, {"Fire", "dps"}, {"Frost", "dps"}}}},
    {"Warlock", {{{"Affliction", "dps"}, {"Demonology", "dps"}, {"Destruction", "dps"}}}},
    {"Druid", {{{"Balance", "dps"}, {"Feral", "dps"}, {"Restoration", "healer"}}}},
    {"Death Knight", {{{"Blood", "tank"}, {"Frost", "dps"}, {"Unholy", "dps"}}}},
};

struct ClassSpell {
    std::uint32_t id;
    std::string_view name;
    const ClassSpecRole* tells;
    const ClassSpecRole* classAlone;
};

ClassSpell read_class_spell(const TableLine& line) {
    static std::set<ClassSpecRole> kept;
    const auto keep = [](const ClassSpecRole& told) { return &*kept.insert(told).first; };
    return {parse_whole<std::uint32_t>(line["spellId"]).value_or(0),
        line["name"],
        keep({line["class"], line["spec"], line["role"]}),
        keep({line["class"], "", ""})};
}

void sort_by_id(std::vector<ClassSpell>& spells) { std::ranges::sort(spells, {}, &ClassSpell::id); }

const TableByGame<ClassSpell>& class_spells() {
    static const TableByGame<ClassSpell> table("class-spells.tsv", read_class_spell, sort_by_id);
    return table;
}

const ClassSpell* find_spell(Game game, std::uint32_t id) {
    const auto spells = class_spells().of(game);
    const auto found = std::ranges::lower_bound(spells, id, {}, &ClassSpell::id);
    return found != spells.end() && found->id == id ? &*found : nullptr;
}

// By the names of spells that only one class has, whatever the game.
std::unordered_map<std::string_view, const ClassSpecRole*> find_classes_of_names() {
    std::unordered_map<std::string_view, const ClassSpecRole*> classes;
    for (const auto game : allGames) {
        for (const auto& spell : class_spells().of(game)) {
            auto& known = classes.try_emplace(spell.name, spell.classAlone).first->second;
            if (known != spell.classAlone) known = nullptr;
        }
    }
    return classes;
}

// No spell has changed its class from one game to the next, and its higher ranks are called alike.
const ClassSpecRole* who_casts_anywhere(std::uint32_t spellId, std::string_view name) {
    for (const auto game : allGames) {
        if (const auto* spell = find_spell(game, spellId)) return spell->classAlone;
    }
    static const auto classes = find_classes_of_names();
    const auto known = classes.find(name);
    return known == classes.end() ? nullptr : known->second;
}

}  // namespace

const ClassSpecRole* who_casts(std::optional<Game> game, std::uint32_t spellId, std::string_view name) {
    if (!game) return who_casts_anywhere(spellId, name);
    const auto* spell = find_spell(*game, spellId);
    return spell ? spell->tells : nullptr;
}

std::vector<ClassSpecRole> callings_of(std::optional<Game> game, std::string_view className) {
    std::vector<ClassSpecRole> callings;
    if (className.empty()) return callings;
    for (const auto& spell : class_spells().of(game)) {
        const auto& told = *spell.tells;
        if (told.className == className && std::ranges::find(callings, told) == callings.end())
            callings.push_back(told);
    }
    return callings;
}

bool is_only_one_for_role(const ClassSpecRole& spec) {
    return std::ranges::count_if(specs, [&](const NumberedSpec& other) {
        return other.of.className == spec.className && other.of.role == spec.role;
    }) <= 1;
}

const ClassSpecRole* find_spec(std::uint32_t number) {
    const auto spec = std::ranges::find(specs, number, &NumberedSpec::number);
    return spec == std::end(specs) ? nullptr : &spec->of;
}

ClassSpecRole spec_of_points(std::string_view className, const TalentPoints& points) {
    const auto most = std::ranges::max_element(points);
    const auto known = std::ranges::find(talentTrees, className, &TalentTrees::className);
    if (*most == 0 || known == std::end(talentTrees)) return {className, "", ""};
    const auto& tree = known->trees[most - points.begin()];
    return {className, tree.specName, tree.role};
}

}  // namespace tallowick
