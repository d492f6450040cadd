/*
 * Checks the game data behind four lookups: what kind of spell something is, what a consumable is
 * called, which consumables displace each other, and which encounter and zone a boss belongs to.
 * The cases pass a Game along with ids and names, because the same id or name can have another
 * answer in another game. Expectations are literals written here, so a change to the data alone
 * can fail a test. The tests share no state and can run in any order.
 */
#include <gtest/gtest.h>

#include "consumables.h"
#include "game_tables.h"

// The program's data about the game.
namespace tallowick {
namespace {

TEST(GameTables, TellWhatIsMoreThanASpell) {
    // One value instead of two flags, so that a case cannot claim to be a consumable and a world
    // buff at once. The loop turns it back into both flags, and neither expects both to be false.
    enum { neither, consumable, worldBuff };
    struct {
        std::uint32_t spellId;
        std::string_view name;
        int origin;
        // Rows that leave these out expect false for both and run as Game::era. The members are
        // filled by position, so a row has to write out both flags before it can name another
        // game.
        bool isSwallowed = false, savesLives = false;
        Game game = Game::era;
    } cases[] = {
        // Recognised by their names, because the ids are new.
        {0, "Rallying Cry of the Dragonslayer", worldBuff},
        {0, "Fengus' Ferocity", worldBuff},
        {0, "Elixir of the Mongoose", consumable},
        {0, "Well Fed", consumable},
        {0, "Juju Power", consumable},
        {0, "Fire Protection Potion", consumable, false, true},
        {0, "Supreme Power", consumable},
        {0, "Major Healthstone", neither, true, true},
        {0, "Elixirof", neither},
        {11730, "Create Healthstone (Major)", neither},
        {0, "Arcane Intellect", neither},
        {0, "Fireball", neither},
        // Recognised by their ids, whatever the client's language is.
        {17543, "Feuerschutz", consumable, true, true},
        {10667, "Rage of Ages", consumable, true},
        {17534, "Heiltrank", consumable, true, true},
        {11732, "Erheblicher Gesundheitsstein", consumable, true, true},
        {27235, "Meisterlicher Gesundheitsstein", consumable, true, true, Game::burning_crusade},
        {22888, "Schlachtruf der Drachentöter", worldBuff},
        {22888, "Schlachtruf der Drachentöter", neither, false, false, Game::forever},  // no help in its
                                                                                        // raids
        {0, "Rallying Cry of the Dragonslayer", neither, false, false, Game::forever},
        {1284618, "Satt", consumable, false, false, Game::retail},
        {1278929, "Hearty Harandar Celebration", neither, false, false, Game::retail},  // it only serves the
                                                                                        // food
        {431932, "Gehärteter Trank", consumable, true, false, Game::retail},
        {17534, "Heiltrank", consumable, true, true, Game::retail},
        {10958, "Shadow Protection", neither},  // a priest's
    };
    for (const auto& [id, name, origin, isSwallowed, savesLives, game] : cases) {
        // The flags do not follow from the origin: "Major Healthstone", known by name only, is
        // expected to be swallowed and to save lives without being a consumable, while id 11732 is
        // expected to be all three.
        const auto use = classify_spell(game, id, name);
        EXPECT_EQ(use.consumable, origin == consumable) << name;
        EXPECT_EQ(use.worldBuff, origin == worldBuff) << name;
        EXPECT_EQ(use.swallowed, isSwallowed) << name;
        EXPECT_EQ(use.savesLives, savesLives) << name;
    }
}

TEST(GameTables, CallConsumablesSoThatOneCanBuyThem) {
    // The id decides and the given name is only a fallback: 17531 comes with a German name here
    // and still gives "Major Mana Potion".
    EXPECT_EQ(name_of_consumable(Game::era, 17534, "Healing Potion"), "Major Healing Potion");
    EXPECT_EQ(name_of_consumable(Game::era, 17531, "Mana wiederherstellen"), "Major Mana Potion");
    EXPECT_EQ(name_of_consumable(Game::era, 17628, "Supreme Power"), "Supreme Power");
    EXPECT_EQ(name_of_consumable(Game::era, 18192, "Increased Agility"), "Grilled Squid");
    // A general buff name gives way to the food that causes it. The next check passes the same id
    // and name for another game and gets the name back.
    EXPECT_EQ(name_of_consumable(Game::era, 24799, "Well Fed"), "Smoked Desert Dumplings");
    // Several items have this effect.
    EXPECT_EQ(name_of_consumable(Game::burning_crusade, 24799, "Well Fed"), "Well Fed");
    // Nothing better is found for id 1, so the name comes back unchanged.
    EXPECT_EQ(name_of_consumable(Game::era, 1, "New Tonic"), "New Tonic");
}

TEST(GameTables, KnowWhatNobodyHasTwice) {
    // Asks in both orders, so a row that expects true also proves that the answer does not depend
    // on the order.
    const auto excluded = [](Game game, std::uint32_t one, std::uint32_t two) {
        // The results are dereferenced without a check, so a new row may only use ids that are
        // known for its game.
        return exclude_each_other(*find_consumable(game, one), *find_consumable(game, two)) &&
               exclude_each_other(*find_consumable(game, two), *find_consumable(game, one));
    };
    // These are spell ids, as classify_spell takes them above, not item ids. A failing row prints
    // the two numbers, to be looked up here.
    constexpr std::uint32_t relentlessAssault = 28520, supremePower = 17628, titans = 17626, mongoose = 17538,
                            majorAgility = 28497, majorDefense = 28502, haste = 28507, destruction = 28508,
                            healingPotion = 17534, healthstone = 11732, jujuPower = 16323, jujuMight = 16329,
                            giants = 11405, firewater = 17038, zanza = 24382, scorpok = 10669,
                            nightfin = 18194, mageblood = 24363, rum = 25804, dumplings = 24799;
    using enum Game;
    // Exclusion belongs to the pair, not to similar names: jujuPower excludes giants and jujuMight
    // excludes firewater, yet the two go together.
    const struct {
        Game game;
        std::uint32_t one, two;
        bool exclude;
    } cases[] = {
        {burning_crusade, relentlessAssault, mongoose, true},
        {burning_crusade, majorAgility, mongoose, true},
        {burning_crusade, majorAgility, majorDefense, false},
        {burning_crusade, haste, destruction, true},
        {era, supremePower, titans, true},
        {era, supremePower, mongoose, false},
        {era, jujuPower, giants, true},
        {era, jujuMight, firewater, true},
        {era, jujuPower, jujuMight, false},
        {era, zanza, scorpok, true},
        {era, nightfin, mageblood, false},  // both are called "Mana Regeneration"
        {era, nightfin, dumplings, true},
        {era, rum, dumplings, false},
        {era, healingPotion, healthstone, false},
    };
    for (const auto& [game, one, two, exclude] : cases)
        EXPECT_EQ(excluded(game, one, two), exclude) << one << ' ' << two;
}

TEST(GameTables, KnowBossesByIdThenByName) {
    struct {
        // Empty where the game is unknown. The lookup still has to answer then: 645 gives
        // encounter 91'645 with Game::era and without a game.
        std::optional<Game> game;
        std::uint32_t npc_id;
        std::string_view name;
        std::uint32_t encounter;
        std::string_view zone;
    } cases[] = {
        {Game::forever, 16028, "Mugg", 1118, "Naxxramas"},
        {Game::era, 645, "Rage Winterchill", 91'645, "Hyjal Summit"},
        {{}, 645, "Rage Winterchill", 91'645, "Hyjal Summit"},
        {Game::forever, 1567, "Corrupted Ancient", 92'667, "The Barrow Deeps"},
        {Game::forever, 5, "Mugglesworth", 93'001, "Krol'dok Stronghold"},
        {Game::forever, 259867, "Frostheuler", 3491, "The Barrow Deeps"},
        {{}, 259867, "Chillhowl", 3491, "The Barrow Deeps"},
        {Game::forever, 250078, "Nythus the Dreambound", 3348, "Hyjal Summit"},
        {Game::forever, 246020, "Shade of the Archmage", 141'020, "City of Dalaran"},
    };
    // Two rows show that the id outweighs the name: 259867 gives encounter 3491 both for
    // "Frostheuler" and for "Chillhowl".
    for (const auto& [game, npc_id, name, encounter, zone] : cases) {
        const auto place = zone_for_boss(game, npc_id, name);
        // This has to be an ASSERT because place is dereferenced next. A boss that is not found
        // thus ends the test and skips the rows after it.
        ASSERT_TRUE(place) << name;
        EXPECT_EQ(place->encounterId, encounter);
        EXPECT_EQ(place->zone, zone);
    }
    EXPECT_FALSE(zone_for_boss(Game::era, 0, "Elder Boar"));
    // The name is empty, so the id alone has to find the zone.
    EXPECT_EQ(zone_for_boss(Game::retail, 6109, "")->zone, "Azshara");
    EXPECT_TRUE(zone_for_boss(Game::mists, 72057, "Ordos"));
    EXPECT_FALSE(zone_for_boss(Game::forever, 17968, "Archimonde")) << "others live on its Hyjal Summit";
    for (const auto game : {Game::era, Game::forever})
        EXPECT_FALSE(zone_for_boss(game, 5709, "Shade of Eranikus")) << "of the Sunken Temple";
    EXPECT_FALSE(zone_for_boss(Game::burning_crusade, 16524, "Shade of Aran"));
    // The same id and name find nothing for Game::forever above, so the game has to take part in
    // the lookup.
    EXPECT_TRUE(zone_for_boss(Game::burning_crusade, 17968, "Archimonde"));
    EXPECT_FALSE(zone_for_boss(Game::retail, 91331, "Archimonde"));
}

}  // namespace
}  // namespace tallowick
