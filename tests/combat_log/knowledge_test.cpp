#include <gtest/gtest.h>

#include "classes.h"
#include "consumables.h"
#include "game_tables.h"

// What the engine knows about the game.
namespace tallowick {
namespace {

UnitInfo after_casting(std::initializer_list<std::string_view> spells) {
    UnitInfo player;
    for (const auto spell : spells) note_signature_spell(player, infer_class_spec(spell));
    return player;
}

TEST(Classes, FollowFromTheFirstTellingSpell) {
    struct {
        std::initializer_list<std::string_view> spells;
        std::string_view class_name, spec, role;
    } cases[] = {
        {{}, "Unknown", "", "dps"},
        {{"execute", "Execute (Rank 5)", "Attack"}, "Unknown", "", "dps"},
        {{"Execute"}, "Warrior", "Warrior", "dps"},
        {{"Execute", "Mortal Strike", "Bloodthirst"}, "Warrior", "Arms", "dps"},
        {{"Execute", "Fireball"}, "Warrior", "Fire", "dps"},
        {{"Heal", "Fireball"}, "Priest", "Holy", "healer"},
    };
    for (const auto& [spells, class_name, spec, role] : cases) {
        const auto player = after_casting(spells);
        EXPECT_EQ(player.className, class_name);
        EXPECT_EQ(player.specName, spec);
        EXPECT_EQ(player.role, role);
    }
}

TEST(Classes, TurnToTankOrHealerByDeeds) {
    struct {
        std::initializer_list<std::string_view> spells;
        FightFigures figures;  // tank spells, damage, healing, damage taken, the raid's damage
        std::string_view spec, role;
    } cases[] = {
        {{}, {0, 0, 0, 1, 1}, "Unknown", "dps"},
        {{"Sunder Armor"}, {5, 0, 0, 5, 99}, "Protection", "tank"},
        {{"Sunder Armor"}, {4, 0, 0, 5, 99}, "Warrior", "dps"},
        {{"Sunder Armor"}, {5, 0, 0, 4, 99}, "Warrior", "dps"},
        {{"Mortal Strike"}, {5, 0, 0, 5, 99}, "Arms", "tank"},
        {{"Holy Light"}, {5, 0, 9'000, 5, 99}, "Protection", "tank"},
        {{"Wrath"}, {5, 0, 0, 5, 99}, "Feral (Tank)", "tank"},
        {{"Smite"}, {0, 0, 2'000, 0, 0}, "Shadow", "dps"},
        {{"Smite"}, {0, 1'000, 2'001, 0, 0}, "Shadow", "healer"},
        {{"Smite"}, {0, 1'001, 2'001, 0, 0}, "Shadow", "dps"},
        {{"Smite"}, {0, UINT64_MAX / 2 + 2, 2'001, 0, 0}, "Shadow", "dps"},
    };
    for (const auto& [spells, figures, spec, role] : cases) {
        const auto shown = resolve_player_role(after_casting(spells), figures);
        EXPECT_EQ(shown.specName, spec);
        EXPECT_EQ(shown.role, role) << spec;
    }
}

TEST(GameTables, TellWhatIsMoreThanASpell) {
    enum { neither, consumable, worldBuff };
    struct {
        std::uint32_t spellId;
        std::string_view name;
        int origin;
        bool isSwallowed = false, savesLives = false;
    } cases[] = {
        // By their names, where the ids are new.
        {0, "Rallying Cry of the Dragonslayer", worldBuff},
        {0, "Fengus' Ferocity", worldBuff},
        {0, "Elixir of the Mongoose", consumable},
        {0, "Well Fed", consumable},
        {0, "Juju Power", consumable},
        {0, "Fire Protection Potion", consumable, false, true},
        {0, "Supreme Power", consumable},
        {0, "Major Healthstone", neither, true, true},
        {0, "Elixirof", neither},
        {0, "Arcane Intellect", neither},
        {0, "Fireball", neither},
        // By their ids, whatever the client calls them.
        {17543, "Feuerschutz", consumable, true, true},
        {10667, "Rage of Ages", consumable, true},
        {17534, "Heiltrank", consumable, true, true},
        {11732, "Erheblicher Gesundheitsstein", consumable, true, true},
        {27235, "Meisterlicher Gesundheitsstein", consumable, true, true},
        {22888, "Schlachtruf der Drachentöter", worldBuff},
        {431932, "Gehärteter Trank", consumable, true},
        {10958, "Shadow Protection", neither},  // a priest's
    };
    for (const auto& [id, name, origin, isSwallowed, savesLives] : cases) {
        const auto use = classify_spell(id, name);
        EXPECT_EQ(use.consumable, origin == consumable) << name;
        EXPECT_EQ(use.worldBuff, origin == worldBuff) << name;
        EXPECT_EQ(use.swallowed, isSwallowed) << name;
        EXPECT_EQ(use.savesLives, savesLives) << name;
    }
}

TEST(GameTables, CallConsumablesSoThatOneCanBuyThem) {
    EXPECT_EQ(name_of_consumable(17534, "Healing Potion"), "Major Healing Potion");
    EXPECT_EQ(name_of_consumable(17534, "Heiltrank"), "Heiltrank");
    EXPECT_EQ(name_of_consumable(17628, "Supreme Power"), "Supreme Power");
    EXPECT_EQ(name_of_consumable(24799, "Well Fed"), "Well Fed");
    EXPECT_EQ(name_of_consumable(1, "New Tonic"), "New Tonic");
}

TEST(GameTables, KnowBossesByIdThenByName) {
    struct {
        std::uint32_t npc_id;
        std::string_view name;
        std::uint32_t encounter;
        std::string_view zone;
    } cases[] = {
        {16028, "Mugg", 1118, "Naxxramas"},
        {645, "Rage Winterchill", 91'645, "Hyjal Summit"},
        {1567, "Corrupted Ancient", 92'667, "The Barrow Deeps"},
        {1, "Shade of Archimonde", 91'001, "Hyjal Summit"},
        {5, "Mugglesworth", 93'001, "Krol'dok Stronghold"},
    };
    for (const auto& [npc_id, name, encounter, zone] : cases) {
        const auto place = zone_for_boss(Game::era, npc_id, name);
        ASSERT_TRUE(place) << name;
        EXPECT_EQ(place->encounterId, encounter);
        EXPECT_EQ(place->zone, zone);
    }
    EXPECT_FALSE(zone_for_boss(Game::era, 0, "Elder Boar"));
    EXPECT_EQ(zone_for_boss(Game::retail, 6109, "")->zone, "Azshara");
    // Where Karazhan is, a shade is its boss, and there are no Barrow Deeps.
    EXPECT_FALSE(zone_for_boss(Game::anniversary, 16524, "Shade of Aran"));
    EXPECT_TRUE(zone_for_boss(Game::anniversary, 17968, "Archimonde"));
    EXPECT_FALSE(zone_for_boss(Game::retail, 91331, "Archimonde"));
}

}  // namespace
}  // namespace tallowick
