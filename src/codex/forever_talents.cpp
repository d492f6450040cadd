/*
 * Fits the talents that a player has learned into the trees of the class and derives the points,
 * the summary and the main tree from them. place_in_trees first gathers the learned ranks by
 * spell, then looks up the spells of each node among them. The result replaces the trees in
 * talents only if some tree has points; otherwise talents stays as it was.
 */
#include "forever_talents.h"

#include "lua_fields.h"
#include "talent_data.h"
#include "text.h"

namespace tallowick {
namespace {

struct TalentNode {
    std::int64_t tier = 0, col = 0;
    std::vector<std::int64_t> spells;  // those of all ranks, as far as they are known
};

constexpr auto describe(Type<TalentNode>) {
    return record(field<&TalentNode::tier>, field<&TalentNode::col>, field<&TalentNode::spells>(or_default));
}

struct TalentTree {
    std::string name, icon;
    std::vector<TalentNode> nodes;
};

constexpr auto describe(Type<TalentTree>) {
    return record(field<&TalentTree::name>, field<&TalentTree::icon>, field<&TalentTree::nodes>);
}

const std::vector<TalentTree>& trees_of(std::string_view className) {
    using Classes = std::map<std::string, std::vector<TalentTree>, std::less<>>;
    // Read once, on the first call, and kept until the program ends, so the returned reference
    // stays valid.
    static const auto classes = read_json<Classes>(talent_data().front().bytes);
    static const std::vector<TalentTree> none;
    const auto found = classes.find(ascii_lower(className));
    return found == classes.end() ? none : found->second;
}

// The ranks that the player has learned, by the talents' spells.
std::map<std::int64_t, std::int64_t> bought_spells(const LuaTable& trees) {
    std::map<std::int64_t, std::int64_t> ranks;
    for (const auto& tree : trees) {
        for (const auto& spell : tree.table().table("spells"))
            ranks.emplace(lua_key_number(spell.key()).value_or(0), lua_count(spell.number()));
    }
    return ranks;
}

}  // namespace

void place_in_trees(const LuaTable& trees, std::string_view className, OutgoingArmoryTalents& talents) {
    const auto bought = bought_spells(trees);
    if (bought.empty()) return;
    std::vector<OutgoingArmoryTalentTree> placed;
    // Points into placed, so it may be set only after the last tree is added: a growing vector
    // moves its elements.
    const OutgoingArmoryTalentTree* main = nullptr;
    std::vector<std::string> points;
    for (const auto& [name, icon, nodes] : trees_of(className)) {
        auto& tree = placed.emplace_back(OutgoingArmoryTalentTree{.name = name, .icon = icon});
        for (const auto& node : nodes) {
            for (const auto spell : node.spells) {
                const auto rank = bought.find(spell);
                if (rank == bought.end()) continue;
                tree.ranks[std::to_string(node.tier) + ":" + std::to_string(node.col)] = rank->second;
                tree.points += rank->second;
            }
        }
        points.push_back(std::to_string(tree.points));
    }
    // Only more points replace the main tree, so the first one wins a tie. Trees with 31, 0 and 20
    // points give the name of the first and the summary "31 / 0 / 20".
    for (const auto& tree : placed) {
        if (tree.points > (main ? main->points : 0)) main = &tree;
    }
    if (!main) return;  // none of these talents is known
    talents.specName = main->name;
    talents.summary = join(points, " / ");
    talents.trees = std::move(placed);
}

}  // namespace tallowick
