#include "market_catalogue.h"

#include <algorithm>
#include <unordered_map>

#include "app_config.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::size_t staples = 53;

constexpr CatalogueItem catalogue[] = {
    {"Arcanite Bar", "Cooldowns & Mats", 12360},
    {"Arcane Crystal", "Cooldowns & Mats", 12363},
    {"Thorium Bar", "Cooldowns & Mats", 12359},
    {"Mooncloth", "Cooldowns & Mats", 14342},
    {"Felcloth", "Cooldowns & Mats", 14256},
    {"Cured Rugged Hide", "Cooldowns & Mats", 15407},
    {"Rugged Hide", "Cooldowns & Mats", 8171},
    {"Refined Deeprock Salt", "Cooldowns & Mats", 15409},
    {"Deeprock Salt", "Cooldowns & Mats", 8150},
    {"Essence of Earth", "Cooldowns & Mats", 7076},
    {"Essence of Fire", "Cooldowns & Mats", 7078},
    {"Essence of Water", "Cooldowns & Mats", 7080},
    {"Essence of Air", "Cooldowns & Mats", 7082},
    {"Essence of Undeath", "Cooldowns & Mats", 12808},
    {"Living Essence", "Cooldowns & Mats", 12803},
    {"Elemental Fire", "Cooldowns & Mats", 7068},
    {"Heart of Fire", "Cooldowns & Mats", 7077},
    {"Righteous Orb", "Cooldowns & Mats", 12811},
    {"Large Brilliant Shard", "Cooldowns & Mats", 14344},
    {"Greater Eternal Essence", "Cooldowns & Mats", 16203},
    {"Black Lotus", "Herbs & Flasks", 13468},
    {"Dreamfoil", "Herbs & Flasks", 13463},
    {"Mountain Silversage", "Herbs & Flasks", 13465},
    {"Plaguebloom", "Herbs & Flasks", 13466},
    {"Icecap", "Herbs & Flasks", 13467},
    {"Golden Sansam", "Herbs & Flasks", 13464},
    {"Gromsblood", "Herbs & Flasks", 8846},
    {"Flask of the Titans", "Herbs & Flasks", 13510},
    {"Flask of Distilled Wisdom", "Herbs & Flasks", 13511},
    {"Flask of Supreme Power", "Herbs & Flasks", 13512},
    {"Elixir of the Mongoose", "Consumables", 13452},
    {"Elixir of Giants", "Consumables", 9206},
    {"Greater Arcane Elixir", "Consumables", 13454},
    {"Mageblood Potion", "Consumables", 20007},
    {"Major Mana Potion", "Consumables", 13444},
    {"Major Healing Potion", "Consumables", 13446},
    {"Dark Rune", "Consumables", 20520},
    {"Greater Fire Protection Potion", "Consumables", 13457},
    {"Greater Nature Protection Potion", "Consumables", 13458},
    {"Greater Shadow Protection Potion", "Consumables", 13459},
    {"Greater Frost Protection Potion", "Consumables", 13456},
    {"Limited Invulnerability Potion", "Consumables", 3387},
    {"Free Action Potion", "Consumables", 5634},
    {"Juju Power", "Consumables", 12451},
    {"Juju Might", "Consumables", 12460},
    {"Winterfall Firewater", "Consumables", 12820},
    {"Runn Tum Tuber Surprise", "Consumables", 18254},
    {"Smoked Desert Dumplings", "Consumables", 20452},
    {"Nightfin Soup", "Consumables", 13931},
    {"Brilliant Wizard Oil", "Consumables", 20749},
    {"Brilliant Mana Oil", "Consumables", 20748},
    {"Dense Sharpening Stone", "Consumables", 12404},
    {"Elemental Sharpening Stone", "Consumables", 18262},
    {"Thorium Ore", "Mining & Bars", 10620},
    {"Mithril Ore", "Mining & Bars", 3858},
    {"Mithril Bar", "Mining & Bars", 3860},
    {"Truesilver Ore", "Mining & Bars", 7911},
    {"Truesilver Bar", "Mining & Bars", 6037},
    {"Dark Iron Ore", "Mining & Bars", 11370},
    {"Dark Iron Bar", "Mining & Bars", 11371},
    {"Dense Stone", "Mining & Bars", 12365},
    {"Solid Stone", "Mining & Bars", 7912},
    {"Blue Sapphire", "Mining & Bars", 12361},
    {"Large Opal", "Mining & Bars", 12799},
    {"Huge Emerald", "Mining & Bars", 12364},
    {"Azerothian Diamond", "Mining & Bars", 12800},
    {"Runecloth", "Cloth & Leather", 14047},
    {"Mageweave Cloth", "Cloth & Leather", 4338},
    {"Silk Cloth", "Cloth & Leather", 4306},
    {"Rugged Leather", "Cloth & Leather", 8170},
    {"Thick Leather", "Cloth & Leather", 4304},
    {"Devilsaur Leather", "Cloth & Leather", 15417},
    {"Black Dragonscale", "Cloth & Leather", 15416},
    {"Blue Dragonscale", "Cloth & Leather", 15415},
    {"Illusion Dust", "Enchanting", 16204},
    {"Dream Dust", "Enchanting", 11176},
    {"Large Radiant Shard", "Enchanting", 11178},
    {"Nexus Crystal", "Enchanting", 20725},
    {"Small Brilliant Shard", "Enchanting", 14343},
    {"Lesser Eternal Essence", "Enchanting", 16202},
    {"Elemental Earth", "Cooldowns & Mats", 7067},
    {"Elemental Water", "Cooldowns & Mats", 7070},
    {"Elemental Air", "Cooldowns & Mats", 7069},
    {"Core of Earth", "Cooldowns & Mats", 7075},
    {"Globe of Water", "Cooldowns & Mats", 7079},
    {"Powerful Mojo", "Cooldowns & Mats", 12804},
    {"Guardian Stone", "Cooldowns & Mats", 12809},
    {"Fiery Core", "Cooldowns & Mats", 17010},
    {"Lava Core", "Cooldowns & Mats", 17011},
    {"Core Leather", "Cooldowns & Mats", 17012},
    {"Frozen Rune", "Cooldowns & Mats", 22682},
    {"Souldarite", "Cooldowns & Mats", 19774},
    {"Bloodvine", "Herbs & Flasks", 19726},
    {"Sungrass", "Herbs & Flasks", 8838},
    {"Blindweed", "Herbs & Flasks", 8839},
    {"Ghost Mushroom", "Herbs & Flasks", 8845},
    {"Arthas' Tears", "Herbs & Flasks", 8836},
    {"Stonescale Eel", "Herbs & Flasks", 13422},
    {"Stonescale Oil", "Herbs & Flasks", 13423},
    {"Raw Nightfin Snapper", "Consumables", 13759},
    {"Winter Squid", "Consumables", 13755},
    {"Grilled Squid", "Consumables", 13928},
    {"Mighty Rage Potion", "Consumables", 13442},
    {"Restorative Potion", "Consumables", 9030},
    {"Greater Arcane Protection Potion", "Consumables", 13461},
    {"Greater Stoneshield Potion", "Consumables", 13455},
    {"Elixir of Superior Defense", "Consumables", 13445},
    {"Elixir of Fortitude", "Consumables", 3825},
    {"Major Troll's Blood Potion", "Consumables", 20004},
    {"Goblin Sapper Charge", "Consumables", 10646},
    {"Thorium Grenade", "Consumables", 15993},
    {"Dense Dynamite", "Consumables", 18641},
    {"Juju Guile", "Consumables", 12458},
    {"Juju Chill", "Consumables", 12457},
    {"Juju Ember", "Consumables", 12455},
    {"Edgemaster's Handguards", "BoE & Gear", 14551},
    {"Lionheart Helm", "BoE & Gear", 12640},
    {"Bottomless Bag", "BoE & Gear", 14156},
    {"Runecloth Bag", "BoE & Gear", 14046},
    {"Mooncloth Bag", "BoE & Gear", 14155},
};

}  // namespace

std::span<const CatalogueItem> market_catalogue() { return catalogue; }
std::span<const CatalogueItem> staple_items() { return std::span(catalogue).first<staples>(); }

const CatalogueItem* find_catalogue_item(std::uint32_t itemId) {
    static const auto byId = [] {
        std::unordered_map<std::uint32_t, const CatalogueItem*> byId;
        for (const auto& item : catalogue) byId.emplace(item.itemId, &item);
        return byId;
    }();
    const auto found = byId.find(itemId);
    return found == byId.end() ? nullptr : found->second;
}

std::optional<std::uint32_t> find_catalogue_name(std::string_view name) {
    const auto found = std::ranges::find_if(
        catalogue, [&](const CatalogueItem& item) { return equal_ignoring_case(item.name, name); });
    if (found == std::end(catalogue)) return std::nullopt;
    return found->itemId;
}

std::vector<MarketListItem> get_market_catalog() {
    std::vector<MarketListItem> items;
    for (const auto& item : catalogue) {
        items.push_back({item.itemId, std::string(item.name), std::string(item.category)});
    }
    return items;
}

}  // namespace tallowick
