/*
 * Turns small Lua tables into Codex records, spool batches and armory characters and compares the
 * outcome with exact values. The Codex cases parse a table, collect its records with a
 * FileSyncCursor and compare their JSON as a whole, so field order and left-out fields count too.
 * The cursor carries what was reported before from one call to the next, so the order of calls
 * matters. The armory cases build a character from the first entry of a table, or offer several
 * states in turn against one shared record of known times.
 */
#include <gmock/gmock.h>

#include "armory.h"
#include "clock.h"
#include "sightings.h"
#include "spool.h"

namespace tallowick {
namespace {

using testing::ElementsAre;

LuaFile read(const std::string& table) { return parse_lua_global_table("X = " + table, "X").value(); }

CodexRecords collect(const std::string& codex, FileSyncCursor& cursor) {
    CodexRecords found;
    // The parsed file is a temporary that ends with this statement, so the records must own their
    // texts.
    collect_codex_records(*read(codex), cursor, found);
    return found;
}

template <class Record>
std::string json_of(const std::vector<Record>& records) {
    return write_json(records);
}

}  // namespace

// An id comes from the key unless the entry has its own: "+5" gives 5, while x, "-5" and an own id
// of 0 drop the entry. Only the object with id 0 still gets a fixed number. Fractions are cut
// towards zero, so a reward of 7.9 becomes 7 and half a reagent vanishes. Numbers written as text
// are passed over: minL = "7" gives way to minLvl = 9.
TEST(CodexRecords, AreReadFromTheCompanionsTables) {
    // Class 4, subclass 6 becomes Armor and Shields when the game gave no labels. Tooltip lines
    // follow their numeric keys, so [9] comes before [10] although it is written later; blank
    // lines and the key x are left out. A doubled or half-translated block line shrinks to "40
    // Block".
    struct {
        std::string codex, json;
        std::string (*list)(const CodexRecords& found);
    } cases[] = {
        {R"({ items = { ["2589"] = { name = "Linen Cloth", quality = 1, ilvl = 5, rlvl = 0, cls = 7, sub = 5,
             type = "Tradeskill", subType = " Cloth ", equipLoc = "", icon = "132889", sell = 13,
             lines = { "Crafting Reagent" } }, x = { name = "Y" }, [7] = { id = 0, name = "Z" } } })",
            R"([{"id":2589,"name":"Linen Cloth","quality":1,"ilvl":5,"rlvl":0,"itemClass":7,"itemSubclass":5,)"
            R"("typeLabel":"Tradeskill","subtypeLabel":"Cloth","icon":"132889","sellCopper":13,)"
            R"("tooltipLines":["Crafting Reagent"]}])",
            [](const CodexRecords& found) { return json_of(found.items); }},
        {R"({ items = { { name = "Buckler", cls = 4, sub = 6, lines = { "40 Block Block", "+5 Block" } },
             { name = "Щит", cls = 4, sub = 6, lines = { "Блоки)"
         "\xD1"  // half a letter
         R"(ование: 40 Block" } } } })",
            R"([{"id":1,"name":"Buckler","itemClass":4,"itemSubclass":6,"typeLabel":"Armor",)"
            R"("subtypeLabel":"Shields","tooltipLines":["40 Block","+5 Block"]},)"
            R"({"id":2,"name":"Щит","itemClass":4,"itemSubclass":6,"typeLabel":"Armor",)"
            R"("subtypeLabel":"Shields","tooltipLines":["40 Block"]}])",
            [](const CodexRecords& found) { return json_of(found.items); }},
        {R"({ quests = { ["+5"] = { name = "Q", rewards = { 5, 0, -3, 7.9, "8" }, qlvl = -1.5, xp = "7" } } })",
            R"([{"id":5,"name":"Q","questLevel":-1,"rewardItems":[5,7]}])",
            [](const CodexRecords& found) { return json_of(found.quests); }},
        {R"({ spells = { ["9"] = { name = "S", lines = { "a", "  ", "c", x = "d", [10] = "j", [9] = "i" } } } })",
            R"([{"id":9,"name":"S","tooltipLines":["a","c","i","j"]}])",
            [](const CodexRecords& found) { return json_of(found.spells); }},
        {R"({ recipes = { ["3"] = { name = "R", outId = -5, reagents = { ["2589"] = 2, ["10"] = 1,
             ["9"] = 0.5 } } } })",
            R"([{"spellId":3,"name":"R","outputItemId":0,"outputCount":1,"reagents":{"10":1,"2589":2}}])",
            [](const CodexRecords& found) { return json_of(found.recipes); }},
        {R"({ zoneMaps = { abc = { zone = "Durotar", tiles = { 101, 0, 103 } }, b = { zone = "B", tiles = { 0 } } } })",
            R"([{"zone":"Durotar","uiMapId":0,"layerWidth":1002,"layerHeight":668,"tileWidth":256,)"
            R"("tileHeight":256,"tiles":[101,103]}])",
            [](const CodexRecords& found) { return json_of(found.zoneMaps); }},
        {R"({ npcs = { ["448"] = { name = "Wolf", kills = 2, minL = "7", minLvl = 9, zone = "Greenvale", x = 45,
             y = 62.7, vendor = { ["117"] = 0, ["159"] = 25 }, casts = { ["133"] = 1, ["61"] = 1, ["0"] = 1 },
             teaches = { ["+7"] = 10 }, currencyCosts = { ["2589"] = { ["20558"] = 2.5, abc = 3 } } },
             ["-5"] = { name = "None" } } })",
            R"([{"id":448,"name":"Wolf","minLevel":9,"zone":"Greenvale","x":45.0,"y":62.7,)"
            R"("spawns":[{"zone":"Greenvale","x":45.0,"y":62.7,"count":1}],"killDelta":2,"questKillDelta":0,)"
            R"("vendorPrices":{"159":25},"casts":[61,133],"teaches":{"7":10},)"
            R"("currencyCosts":{"2589":{"20558":2}}}])",
            [](const CodexRecords& found) { return json_of(found.npcs); }},
        {R"({ objects = { ["n:copper vein"] = { id = 0, name = " Copper Vein ", opens = 1, x = 1e999 } } })",
            R"([{"id":937305986,"name":"Copper Vein","openDelta":1,"questOpenDelta":0}])",
            [](const CodexRecords& found) { return json_of(found.objects); }},
    };
    for (const auto& [codex, json, list] : cases) {
        FileSyncCursor cursor;
        EXPECT_EQ(list(collect(codex, cursor)), json);
        // The same table with the same cursor: nothing has grown, so nothing may be reported.
        EXPECT_TRUE(collect(codex, cursor).empty()) << codex;
    }
}

// The first collection sets the base. Kills going from 10 to 14 are told as 4, and only the new
// cast 2 is listed. A counter that falls, here from 14 to 3, is counted from zero, so the last
// delta is 3 and not -11.
TEST(CodexRecords, OfACreatureTellOnlyWhatHasGrown) {
    FileSyncCursor cursor;
    collect(R"({ npcs = { ["7"] = { name = "Wolf", kills = 10, casts = { ["1"] = 1 } } } })", cursor);
    EXPECT_EQ(json_of(collect(
                  R"({ npcs = { ["7"] = { name = "Wolf", kills = 14, casts = { ["2"] = 1 } } } })", cursor)
                      .npcs),
        R"([{"id":7,"name":"Wolf","killDelta":4,"questKillDelta":0,"casts":[2]}])");
    // The companion has started a new file.
    EXPECT_EQ(collect(R"({ npcs = { ["7"] = { name = "Wolf", kills = 3 } } })", cursor).npcs[0].killDelta, 3);
}

// One creature with 64 places is collected 64 times from an unchanged table. Fewer than 64 sent
// places would mean that some never had their turn, more would mean repeats.
TEST(CodexRecords, EveryPlaceGetsItsTurn) {
    std::string spawns;
    for (int cell = 1; cell <= 64; ++cell)
        spawns += "{ zone = \"Durotar\", x = " + std::to_string(cell) + ", y = 5 },";
    FileSyncCursor cursor;
    std::size_t sent = 0;
    for (int run = 0; run != 64; ++run) {
        // Gives each run another digest: run 5 gets "005" and run 37 gets "25", from 37 / 16 = 2
        // and 37 % 16 = 5.
        cursor.lastFileSha256 = (run < 16 ? "0" : "") + std::string(1, "0123456789abcdef"[run / 16 % 16]) +
                                std::string(1, "0123456789abcdef"[run % 16]);
        for (const auto& npc : collect("{ npcs = { [\"7\"] = { spawns = {" + spawns + "} } } }", cursor).npcs)
            sent += npc.spawns.size();
    }
    EXPECT_EQ(sent, 64u);
    // Cells are half a unit wide and the nearest is taken: 45.25 * 2 = 90.5 becomes 91, 62.7 * 2 =
    // 125.4 becomes 125.
    EXPECT_EQ(spawn_cell_key(" Greenvale ", 45.25, 62.7), "greenvale:91:125");
}

TEST(CodexSpool, UnitesWhatTwoRunsHaveFound) {
    // With one shared cursor, the second table would be read as a change of the first and not
    // count in full.
    FileSyncCursor one, other;
    SpooledFlavorBatch batch;
    merge_into_spool(batch,
        "Everlook",
        collect(
            R"({ npcs = { ["7"] = { name = "Frang", kills = 5, minL = 10, maxL = 11, drops = { ["9"] = 2 },
        x = 10.0, y = 5, zone = "Durotar", casts = { ["1"] = 1, ["3"] = 1 }, teaches = { ["78"] = 100 }, vendor = { ["4"] = 9 } } },
        items = { [2] = { name = "Axe", quality = 3, lines = { "Sharp" } } } })",
            one));
    merge_into_spool(batch,
        "Other",
        collect(R"({ npcs = { ["7"] = { name = "Frang", kills = 3, minL = 12, maxL = 9, drops = { ["9"] = 1 },
        x = 10.5, y = 5.5, zone = "durotar", casts = { ["2"] = 1 }, teaches = { ["78"] = 0 } } },
        items = { [2] = { name = "Axe", quality = 0 } } })",
            other));
    EXPECT_EQ(batch.realm, "Everlook");
    // The later value wins even when it is 0, but the tooltip that the second table lacks is kept.
    EXPECT_EQ(
        write_json(batch.items.at("2")), R"({"id":2,"name":"Axe","quality":0,"tooltipLines":["Sharp"]})");
    // Deltas are added, 5 + 3 kills and 2 + 1 drops, and casts are united. The levels take the
    // smallest minimum and the largest maximum. The later position wins, yet half a unit away it
    // makes no second spawn. A 0 under teaches does not wipe out the known 100.
    EXPECT_EQ(write_json(batch.npcs.at("7")),
        R"({"id":7,"name":"Frang","minLevel":10,"maxLevel":11,"zone":"durotar","x":10.5,"y":5.5,)"
        R"("spawns":[{"zone":"Durotar","x":10.0,"y":5.0,"count":1}],"killDelta":8,"questKillDelta":0,)"
        R"("dropDeltas":{"9":3},"vendorPrices":{"4":9},"casts":[1,2,3],"teaches":{"78":100}})");
}

TEST(Armory, ReadsCharacters) {
    // The realm is a fallback for entries whose key names none.
    const auto character = [](const std::string& table, const std::optional<std::string>& realm = {}) {
        const auto file = read(table);
        return build_armory_character(*file->begin(), realm);
    };
    const auto plain = character(R"({ ["Stormrage - Aela"] = {} })");
    EXPECT_EQ(write_json(*plain).substr(0, 91),
        R"({"name":"Aela","realm":"Stormrage","talents":{"specName":"","summary":"","trees":[]},"stats)");
    const auto full = character(
        R"({ ["PvP - Alda Storm"] = { class = "death_knight", race = "Night Elf", level = 60, armory = {
        level = 0, equipment = { { slot = 13, id = 5 }, { slot = 2, id = 4, q = 9 }, { slot = 0, id = 1 } },
        stats = { health = 5230.9, critPct = 1e999 }, professions = { [2] = { name = "B" }, [10] = { name = "C" }, [1] = { name = "A" } },
        reputations = { { name = "Orgrimmar", barMin = -3000 } }, recipes = { Cooking = { items = { { name = "Egg" } } }, Empty = {} } } } })");
    ASSERT_TRUE(full);
    EXPECT_EQ(full->name + "/" + full->realm, "Alda Storm/PvP");
    EXPECT_EQ(full->className, "Death Knight");
    EXPECT_EQ(full->faction, "Alliance");
    // The armory's level 0 counts as unknown, and the outer 60 does not step in for it.
    EXPECT_EQ(full->level, std::nullopt);
    // Slot 2 comes first although it is written second, and its quality 9 is lowered to 7. Slot 0
    // is dropped.
    EXPECT_EQ(full->equipment[0].quality, 7);
    EXPECT_EQ(full->equipment.size(), 2u);
    EXPECT_EQ(full->stats.health, 5230);
    EXPECT_EQ(full->stats.critPct, 0);
    // Sorted as numbers the keys run 1, 2, 10. Sorted as text, 10 would precede 2 and this would
    // be B.
    EXPECT_EQ(full->professions[2].name, "C");
    EXPECT_EQ(full->reputations[0].standingId, 4);
    EXPECT_EQ(full->recipes.size(), 1u);
    for (const auto* nobody :
        {R"({ ["Everlook - Unknown"] = {} })", R"({ X = {} })", R"({ [" - Aela"] = {} })"})
        EXPECT_FALSE(character(nobody)) << nobody;
    EXPECT_EQ(character(R"({ X = { name = "Aela" } })", "Everlook")->realm, "Everlook");
    const auto german = character(R"({ ["Venoxis - Elodwen"] = { class = "MAGE", race = "Scourge",
        armory = { className = "Magier", classFile = "MAGE", raceName = "Untoter", equipment = { { slot = 1, id = 5,
        type = "Rüstung", subType = "Stoff", cls = 4, sub = 1 } } } } })");
    // The game's tokens MAGE and Scourge decide, not the German names beside them.
    EXPECT_EQ(*german->race + " " + *german->className, "Undead Mage");
    EXPECT_EQ(german->equipment[0].typeLabel + " " + german->equipment[0].subtypeLabel, "Armor Cloth");
    const auto korean = character(R"({ ["아즈샤라 - 마에"] = { race = "MagharOrc",
        armory = { raceName = "마그하르 오크" } } })");
    EXPECT_EQ(*korean->race + ", " + *korean->faction, "Mag'har Orc, Horde");
    const auto spanish = character(R"({ ["Crepúsculo - Nube"] = { race = "Skyborne",
        armory = { raceName = "Hijo del cielo" } } })");
    EXPECT_EQ(spanish->race, "Skyborne");
    EXPECT_EQ(spanish->faction, std::nullopt);  // the race belongs to both
}

TEST(Armory, GivesTheTalentsOfWowForeverTheirPlacesInItsTrees) {
    const auto file = read(R"({ ["PvP - Alda Storm"] = { class = "DRUID", armory = { talents = {
        specName = "Tree 1", summary = "3", trees = { { name = "Tree 1", points = 3, ranks = { ["600:300"] = 2 },
        spells = { ["16815"] = 2, ["1223081"] = 3, ["1328617"] = 1 } } } } } } })");
    const auto talents = build_armory_character(*file->begin(), {})->talents;
    // The single tree in the file is divided by spell id: ranks 2 + 3 fall into the first tree, 1
    // into the second, none into the third. The first has the most points and names the
    // specialization.
    EXPECT_EQ(talents.specName + " " + talents.summary, "Balance 5 / 1 / 0");
    EXPECT_EQ(talents.trees[0].ranks, (Amounts{{"0:1", 2}, {"0:2", 3}}));  // Improved Wrath and Genesis
    EXPECT_EQ(talents.trees[1].ranks, (Amounts{{"3:1", 1}}));              // Lacerate, a new talent
}

// If settings are copied to another account, they contain old states of its characters.
TEST(Armory, IsNotSetBackByCopies) {
    FileSyncCursor original, copy;
    // Shared by both cursors, so a state from one file can hold back an older one from the other.
    KnownTimes newest;
    // Is never cleared, so back() still shows the earlier state when a read adds nothing.
    std::vector<OutgoingArmoryCharacter> found;
    const auto read = [&](FileSyncCursor& cursor, int level, int time) {
        const auto file = parse_lua_global_table(
            "X = { [\"Everlook - Aela\"] = { armory = { level = " + std::to_string(level) +
                ", updatedAt = " + std::to_string(time) + " } } }",
            "X");
        const auto are_ours = [](const LuaTable&) { return true; };
        collect_armory_characters(**file, std::nullopt, are_ours, cursor, newest, found);
        return found.back().level;
    };
    EXPECT_EQ(read(original, 21, 200), 21);
    EXPECT_EQ(read(copy, 20, 100), 21);
    EXPECT_EQ(read(original, 22, 300), 22);
    EXPECT_EQ(read(original, 21, 200), 22);                    // a restored backup
    // A known time ahead of the clock must not block new states, or the character would be stuck
    // at level 22.
    newest["Everlook - Aela"] = unix_time_secs() + 1'000'000;  // recorded while the clock was ahead
    EXPECT_EQ(read(original, 23, 400), 23);
}

}  // namespace tallowick
