#include "classes.h"

#include <algorithm>
#include <ranges>
#include <set>
#include <unordered_map>

#include "table_by_game.h"
#include "text.h"

namespace tallowick {
namespace {

// A specialization. A row without one has what all damage dealers of the class have in common.
struct Calling {
    ClassSpecRole of;
    std::uint32_t number;  // the specialization's number in the game's description of a player, or 0
    std::uint32_t tree;    // the number of its talent tree, starting at 1, or 0
    std::string_view fights;
};

Calling read_calling(const TableLine& line) {
    return {{line["class"], line["spec"], line["role"]},
        parse_whole<std::uint32_t>(line["number"]).value_or(0),
        parse_whole<std::uint32_t>(line["tree"]).value_or(0),
        line["fights"]};
}

const TableByGame<Calling>& all_callings() {
    static const TableByGame<Calling> table("specs.tsv", read_calling);
    return table;
}

// The numbers and trees mean the same in every game that has them.
template <class Test>
const ClassSpecRole* find_in_any_game(Test is_it) {
    for (const auto game : allGames) {
        for (const auto& calling : all_callings().of(game)) {
            if (is_it(calling)) return &calling.of;
        }
    }
    return nullptr;
}

// Warcraft Logs writes "BeastMastery".
bool is_called(std::string_view name, std::string_view written) {
    constexpr auto isWritten = [](char character) { return character != ' '; };
    return std::ranges::equal(name | std::views::filter(isWritten), written | std::views::filter(isWritten));
}

// The row of the specialization, or else the row of the whole class.
const Calling* find_calling(std::optional<Game> game, std::string_view className, std::string_view specName) {
    const Calling* ofClass = nullptr;
    // A log of an expansion without a table, such as Wrath, is read with the table of Mists: it has all
    // classes that were there before.
    for (const auto& calling : all_callings().of(game.value_or(Game::mists))) {
        if (!is_called(calling.of.className, className)) continue;
        if (calling.of.specName.empty())
            ofClass = &calling;
        else if (is_called(calling.of.specName, specName))
            return &calling;
    }
    return ofClass;
}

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

// Recognises classes by the names of spells that only one class has. This works in every game.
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

// No spell has moved to another class from one game to the next, and its higher ranks have the same name.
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
    const auto is_alike = [&](const Calling& other) {
        return other.of.className == spec.className && other.of.role == spec.role;
    };
    // Retail has the most specializations
    return std::ranges::count_if(all_callings().of(Game::retail), is_alike) <= 1;
}

const ClassSpecRole* find_spec(std::uint32_t number) {
    if (number == 0) return nullptr;
    return find_in_any_game([&](const Calling& calling) { return calling.number == number; });
}

ClassSpecRole spec_of_points(std::string_view className, const TalentPoints& points) {
    const auto most = std::ranges::max_element(points);
    const auto tree = static_cast<std::uint32_t>(most - points.begin()) + 1;
    const auto* spec = *most == 0 ? nullptr : find_in_any_game([&](const Calling& calling) {
        return calling.tree == tree && calling.of.className == className;
    });
    return spec ? *spec : ClassSpecRole{className, "", ""};
}

std::string_view way_of_fighting(
    std::optional<Game> game, std::string_view className, std::string_view specName) {
    const auto* calling = find_calling(game, className, specName);
    return calling ? calling->fights : "";
}

bool is_healer(std::optional<Game> game, std::string_view className, std::string_view specName) {
    const auto* calling = find_calling(game, className, specName);
    return calling && calling->of.role == "healer";
}

bool can_heal(std::optional<Game> game, std::string_view className) {
    return std::ranges::any_of(all_callings().of(game.value_or(Game::mists)), [&](const Calling& calling) {
        return calling.of.role == "healer" && is_called(calling.of.className, className);
    });
}

}  // namespace tallowick
