/*
 * Tests how folders on a disk, records of tracked add-ons and answers of the catalogues are
 * brought together into rows and new records. Tests at the end write real folders and call
 * scan_installed_addons, with PlayedServices answering where a web service is asked. The others
 * make their values in memory with small helpers, and many pass them through Findings and
 * list_installed and compare the rows as text. In that text `CurseForge:7` is the row of a tracked
 * add-on and `cf:7` one that was made from folders alone.
 */
#include "scan.h"

#include <gmock/gmock.h>

#include "app_config.h"
#include "catalogues/played_services.h"
#include "fingerprint.h"
#include "older_records.h"
#include "text.h"
#include "write_file.h"

namespace tallowick {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Title and folder are the same and the version is 1.0, which agrees with what `tracked` records.
// So a test sets only what is to differ.
TocInfo folder(
    std::string name, std::optional<std::uint32_t> project = {}, std::optional<std::string> partOf = {}) {
    TocInfo info;
    info.folder = info.title = std::move(name);
    info.version = "1.0";
    info.curseProjectId = project;
    info.partOf = std::move(partOf);
    return info;
}

// The first folder becomes the main one, so the list must not be empty. A folder whose version
// differs from folderVersion can count as replaced by hand.
TrackedAddon tracked(Provider provider, std::string id, std::vector<std::string> folders) {
    TrackedAddon addon;
    addon.provider = provider;
    addon.externalId = addon.name = std::move(id);
    addon.installedVersion = addon.folderVersion = "1.0";
    addon.folders = std::move(folders);
    addon.mainFolder = addon.folders.front();
    return addon;
}

// Gives a line such as `cf:7 unknown A,B,C` for each row: identifier, status and folders. The
// order of rows and folders is part of the text, so a comparison checks it too.
std::string text_of_rows(const std::vector<InstalledAddon>& rows) {
    std::string text;
    for (const auto& row : rows) {
        text += row.id + " " + std::string(text_of(row.status)) + " " + join(row.folders, ",") + "\n";
    }
    return text;
}

struct Lists {
    std::string rows;
    std::vector<TrackedAddon> recognised;
};

Lists list(std::vector<TocInfo> folders, const std::vector<TrackedAddon>& tracked = {},
    const CatalogueAnswers& answers = {}, const AppConfig& config = {}) {
    const Findings findings(std::move(folders), tracked);
    auto found = list_installed({findings, answers, config, Flavor::retail});
    // The records begin with the tracked ones that Findings has kept. Those behind them were
    // recognised in this run, and only they are returned.
    const auto recognised = found.records.begin() + findings.tracked().size();
    return {text_of_rows(found.rows), {recognised, found.records.end()}};
}

}  // namespace

TEST(Scan, MakesOneRowOfTheFoldersThatBelongTogether) {
    // A and B share project 7, and C joins them through B, which it names with a small letter.
    EXPECT_EQ(list({folder("A", 7), folder("B", 7), folder("C", {}, "b"), folder("D")}).rows,
        "cf:7 unknown A,B,C\nlocal:D unknown D\n");
    // A part whose whole is missing, or that names itself as the whole, gets a row of its own.
    EXPECT_EQ(list({folder("A"),
                       folder("a_Options", {}, "a"),
                       folder("Alone", {}, "Missing"),
                       folder("Myself", {}, "myself")})
                  .rows,
        "local:A unknown A,a_Options\nlocal:Alone unknown Alone\nlocal:Myself unknown Myself\n");
}

TEST(Scan, FoldersBelongToTheOneThatTheyNeedAndAreNamedAfter) {
    const auto needing = [](std::string name, std::vector<std::string> needs, std::string version = "1.0") {
        auto info = folder(std::move(name));
        info.needs = std::move(needs);
        info.version = std::move(version);
        return info;
    };
    // The core needs the timers, and the timers name the core as their group. Although they point
    // at each other, they must give one row that the core leads. DBM-Test has no version and
    // appears in no row.
    auto core = needing("DBM-Core", {"DBM-StatusBarTimers"}), timers = folder("DBM-StatusBarTimers");
    core.curseProjectId = 3358;
    timers.group = "DBM-Core";
    auto elvui = needing("ElvUI", {"ElvUI_Libraries"});
    elvui.projectFolders = {"ElvUI", "ElvUI_Libraries"};
    // To need a folder is not enough: Journalator needs Auctionator but is not named after it, and
    // HandyNotes_Caves has version 7 where HandyNotes has 1.0. Both stay apart.
    struct {
        std::vector<TocInfo> folders;
        std::string_view rows;
    } cases[] = {
        {{folder("LittleWigs"), needing("LittleWigs_Legion", {"LittleWigs"})},
            "local:LittleWigs unknown LittleWigs,LittleWigs_Legion\n"},
        {{core, timers, needing("DBM-GUI", {"DBM-Core"}), needing("DBM-Test", {"DBM-Core"}, "")},
            "cf:3358 unknown DBM-Core,DBM-StatusBarTimers,DBM-GUI\n"},
        {{elvui, folder("ElvUI_Libraries")}, "tukui:elvui unknown ElvUI,ElvUI_Libraries\n"},
        {{folder("Auctionator"), needing("Journalator", {"Auctionator"})},
            "local:Auctionator unknown Auctionator\nlocal:Journalator unknown Journalator\n"},
        {{folder("HandyNotes"), needing("HandyNotes_Caves", {"HandyNotes"}, "7")},  // somebody else's
            "local:HandyNotes unknown HandyNotes\nlocal:HandyNotes_Caves unknown HandyNotes_Caves\n"},
    };
    for (const auto& [folders, rows] : cases) EXPECT_EQ(list(folders).rows, rows);
}

// As their `.toc` files are, in each order in which they can be found.
TEST(Scan, FindsTheMainFolderOfRealAddons) {
    const auto make =
        [](std::string name, std::optional<std::uint32_t> project, std::vector<std::string> needs) {
            auto made = folder(std::move(name), project);
            made.needs = std::move(needs);
            return made;
        };
    // The main folder stands first in each list. LittleWigs needs BigWigs and has a number of its
    // own, yet does not lead it; oUF_Layout, in the same position, does lead oUF.
    std::vector<TocInfo> addons[] = {
        {make("DBM-Core", 3358, {"DBM-StatusBarTimers"}),
            make("DBM-GUI", {}, {"DBM-Core"}),
            make("DBM-Raids-Midnight", 3358, {"DBM-Core"}),
            make("DBM-StatusBarTimers", {}, {})},
        {make("ElvUI", {}, {"ElvUI_Libraries"}),
            make("ElvUI_Libraries", {}, {}),
            make("ElvUI_Options", {}, {"ElvUI"})},
        {make("BigWigs", 2382, {}),
            make("BigWigs_Core", {}, {"BigWigs"}),
            make("BigWigs_MarchOnQuelDanas", {}, {"BigWigs"}),
            make("LittleWigs", 4383, {"BigWigs"})},
        {make("oUF_Layout", 8, {"oUF"}), make("oUF", 7, {})},  // the numbers are made up
    };
    addons[1].front().projectFolders = {"ElvUI_Libraries", "ElvUI_Options"};
    for (auto& folders : addons) {
        // A copy of the name, because the rotation puts another folder in front. With as many
        // turns as folders, each is in front once. The pointers in `all` name places in the
        // vector, so they are collected after each rotation.
        const auto main = folders.front().folder;
        for (std::size_t turn = 0; turn != folders.size(); ++turn) {
            std::ranges::rotate(folders, folders.begin() + 1);
            Folders all;
            for (const auto& one : folders) all.push_back(&one);
            EXPECT_EQ(main_folder(all, AddonParts(folders))->folder, main) << all.front()->folder;
        }
    }
}

TEST(Scan, TheMainFolderIsTheOneWithTheNumberAlsoIfItHasANewName) {
    // The record is called Wick like the first folder, but its identifier 7 is the number in the
    // second, and the number decides.
    const std::vector folders{folder("Wick"), folder("Wick_Lead", 7)};
    for (const auto provider : {Provider::curse_forge, Provider::git_hub}) {
        const TrackedAddon addon{.provider = provider, .externalId = "7", .name = "Wick"};
        EXPECT_EQ(main_folder({&folders[0], &folders[1]}, AddonParts(folders), addon)->folder, "Wick_Lead");
    }
}

TEST(Scan, APartCanNameTheNumberBeforeTheMainFolder) {
    // The part is found first and has the same number, but it needs DBM-Core, so DBM-Core leads
    // the record.
    auto part = folder("DBM-Raids", 3358);
    part.needs = {"DBM-Core"};
    const auto found = list({part, folder("DBM-Core", 3358)}).recognised;
    ASSERT_EQ(found.size(), 1);
    EXPECT_THAT(found[0].folders, ElementsAre("DBM-Core", "DBM-Raids"));
}

TEST(Scan, ACopyOfAPartIsThePlayers) {
    std::vector<TocInfo> folders{folder("Wick", 7), folder("Wick_Bars"), folder("Wick_MyBars")};
    // Both parts have the same title and need Wick, as if the player had copied Wick_Bars under
    // another name. The copy must not get into the record.
    for (auto* part : {&folders[1], &folders[2]}) part->title = "Wick Bars", part->needs = {"Wick"};
    const auto found = list(folders).recognised;
    ASSERT_EQ(found.size(), 1);
    EXPECT_THAT(found[0].folders, ElementsAre("Wick", "Wick_Bars"));
}

TEST(Scan, AnAddonWhoseMainFolderCameWithALaterOneWasNotReplacedByHand) {
    auto voice = tracked(Provider::curse_forge, "7", {"Voice"}),
         suite = tracked(Provider::curse_forge, "8", {"Suite", "Voice"});
    voice.installedFileId = "70";
    voice.change = "1";
    // The folder Voice has version 2.0 now, while its own record says 1.0. Suite has the greater
    // change number, contains Voice and brought 2.0, which explains the difference, so file 70
    // stays known. Without the record of Suite, Voice counts as replaced and the file is
    // forgotten.
    suite.folderVersion = "2.0";
    suite.change = "2";
    auto folders = std::vector{folder("Suite", 8), folder("Voice", 7)};
    for (auto& one : folders) one.version = "2.0";
    const auto installed_file = [&](const std::vector<TrackedAddon>& records) {
        return Findings(folders, records).tracked().front().installedFileId;
    };
    EXPECT_EQ(installed_file({voice, suite}), "70");
    EXPECT_EQ(installed_file({voice}), std::nullopt);
}

TEST(Scan, KnownAddonsHaveTheirNamesBeforeACatalogueAnswers) {
    const auto name = [](TocInfo main, const std::vector<TrackedAddon>& tracked) {
        const Findings findings({std::move(main)}, tracked);
        return list_installed({findings, {}, {}, Flavor::retail}).rows.front().name;
    };
    auto core = folder("DBM-Core", 3358), lantern = folder("LanternPanel", 7);
    core.title = "<DBM Core> Main Core";
    lantern.title = "Lantern Panel v1.0";
    auto older = tracked(Provider::curse_forge, "3358", {"DBM-Core"});
    // This record holds only the raw title from the `.toc` file, so the known name may replace it.
    // A name that differs from the title, as further below, is kept.
    older.name = core.title;
    EXPECT_EQ(name(core, {}), "Deadly Boss Mods (DBM)");
    EXPECT_EQ(name(core, {older}), "Deadly Boss Mods (DBM)");
    // The version 1.0 is cut off the end of the title. With the folder called 1.0 nothing would be
    // left, so it keeps its whole title.
    EXPECT_EQ(name(lantern, {}), "Lantern Panel");
    EXPECT_EQ(name(folder("1.0"), {}), "1.0");
    older.name = "DBM of the catalogue";
    EXPECT_EQ(name(core, {older}), "DBM of the catalogue");
}

TEST(Scan, FoldersOfATrackedProjectJoinItsRow) {
    CatalogueAnswers answers;
    // The keys are folder names in small letters. A_Data comes from a file of project 7, which is
    // tracked with A alone, so it joins that row.
    answers.matches["a_data"] = {7, 70, "A 1.0"};
    answers.matches["b_data"] = {8, 80, "B 1.0", 1, {"B", "B_Data"}};  // the player has changed B itself
    // B is tracked on GitHub, though the match for B_Data names project 8. The record wins, so
    // there is neither a second row nor a new record.
    const auto lists = list({folder("A"), folder("A_Data"), folder("B"), folder("B_Data", {}, "B")},
        {tracked(Provider::curse_forge, "7", {"A"}), tracked(Provider::git_hub, "me/b", {"B"})},
        answers);
    EXPECT_EQ(lists.rows, "CurseForge:7 unknown A,A_Data\nGitHub:me/b unknown B,B_Data\n");
    EXPECT_THAT(lists.recognised, IsEmpty());

    auto gui = folder("DBM-GUI");  // the player has unpacked the main folder again
    gui.needs = {"DBM-Core"};
    EXPECT_EQ(
        list({folder("DBM-Core", 3358), gui}, {tracked(Provider::curse_forge, "3358", {"DBM-GUI"})}).rows,
        "CurseForge:3358 unknown DBM-GUI,DBM-Core\n");

    // The player's own folder with a copied number was first taken for the add-on. The newest file no longer
    // has the options.
    answers.matches = {{"a", {7, 70, "A 1.0", 1, {"A"}, false}}};
    // Only A is in the newest file, but A_Options stays with it because it calls itself a part of
    // A. The record of project 7 passes to A, and Tally is listed on its own.
    answers.foldersOf[7] = {"a"};
    EXPECT_EQ(list({folder("Tally", 7), folder("A", 7), folder("A_Options", {}, "A")},
                  {tracked(Provider::curse_forge, "7", {"Tally"})},
                  answers)
                  .rows,
        "CurseForge:7 unknown A,A_Options\nLocal:Tally unknown Tally\n");
}

TEST(Scan, APluginWithAnIdentifierOfItsOwnIsNotTrackedWithTheAddon) {
    // The first row shows all that belongs to A, but its record leaves out what has an identifier
    // of its own: A_Plugin with project 8 and A_Skin with the WoWInterface number 5. Once A is
    // tracked, the skin has a separate row.
    auto skin = folder("A_Skin", {}, "A");
    skin.wowiId = "5";
    const auto lists = list({folder("A", 7), folder("A_Options", {}, "A"), folder("A_Plugin", 8, "A"), skin});
    EXPECT_EQ(lists.rows, "cf:7 unknown A,A_Options,A_Plugin,A_Skin\ncf:8 unknown A_Plugin\n");
    ASSERT_EQ(lists.recognised.size(), 2u);
    EXPECT_THAT(lists.recognised[0].folders, ElementsAre("A", "A_Options"));
    EXPECT_THAT(lists.recognised[1].folders, ElementsAre("A_Plugin"));
    const auto later = list({folder("A", 7), skin}, {tracked(Provider::curse_forge, "7", {"A"})});
    EXPECT_EQ(later.rows, "CurseForge:7 unknown A\nwowi:5 unknown A_Skin\n");
}

TEST(Scan, FindsTheVersionInATagThatTheVersionBeforeStored) {
    auto addon = tracked(Provider::git_hub, "me/a", {"A"});
    // The tag contains two versions. The one between the slash and the plus sign is taken,
    // together with its v.
    addon.installedVersion = "bundle/v12.13.0+v1.1.5";
    EXPECT_EQ(with_older_records({addon}, {}).front().installedVersion, "v12.13.0");
}

TEST(Scan, WhatLacksAFolderThatItNeedsIsNotUpToDate) {
    auto options = folder("A_Options");
    // `a` finds the folder A in spite of the small letter. SomebodyElses is missing too, but it is
    // not in the record, so it is no reason for an update.
    options.needs = {"a", "SomebodyElses"};
    CatalogueAnswers answers;
    answers.newest[{Provider::git_hub, "me/a"}] = {"1.0"};
    answers.mods[7].latestFilesIndexes = {{.gameVersion = "12.1.0", .fileId = 70, .filename = "A-1.0.zip"}};
    auto onCurseForge = tracked(Provider::curse_forge, "7", {"A", "A_Options"});
    onCurseForge.installedFileId = "70";
    for (const auto& addon : {tracked(Provider::git_hub, "me/a", {"A", "A_Options"}), onCurseForge}) {
        // Takes the word between the first and the last space, for example from `GitHub:me/a
        // up_to_date A,A_Options`. This needs a single row, and an identifier and folders without
        // spaces.
        const auto status = [&](std::vector<TocInfo> folders) {
            const auto rows = list(std::move(folders), {addon}, answers).rows;
            return rows.substr(rows.find(' ') + 1, rows.rfind(' ') - rows.find(' ') - 1);
        };
        EXPECT_EQ(status({folder("A"), options}), "up_to_date");
        // If only the folder with the options is missing, the add-on works, so it needs no repair.
        EXPECT_EQ(status({folder("A")}), "up_to_date");
        // The version is the newest, but the folder that the options need is gone, so the add-on
        // is offered again.
        EXPECT_EQ(status({options}), "update_available");
        auto misnamed = folder("A");
        misnamed.rightName = "B";  // in the form in which its author packs it
        // The record from CurseForge has a file identifier and stays up to date in spite of the
        // name. The one from GitHub has none, so it gets an update.
        EXPECT_EQ(status({misnamed}), addon.installedFileId ? "up_to_date" : "update_available");
    }
}

TEST(Scan, SaysWhyTheGameDoesNotLoadAnAddon) {
    auto elvui = folder("ElvUI"), gatherer = folder("Gatherer-master"), timers = folder("Timers");
    // Blizzard_Calendar comes with the game and is not reported, though it is not among the
    // folders. ElvUI_Libraries belongs to the project, so its absence makes the row an update even
    // though 1.0 is the newest version.
    elvui.needs = {"Blizzard_Calendar", "ElvUI_Libraries"};
    elvui.projectFolders = {"ElvUI", "ElvUI_Libraries"};
    gatherer.rightName = "Gatherer";
    timers.needs = {"elvui"};
    CatalogueAnswers answers;
    answers.newest[{Provider::tuk_ui, "elvui"}] = {"1.0"};
    const Findings findings({elvui, gatherer, timers}, {});
    std::string faults;
    for (const auto& row : list_installed({findings, answers, AppConfig(), Flavor::retail}).rows)
        faults +=
            row.name + " " + std::string(text_of(row.status)) + ": " + row.fault.value_or("fine") + "\n";
    EXPECT_EQ(faults,
        "ElvUI update_available: Needs ElvUI_Libraries\n"
        "Gatherer-master unknown: Its folder must be called Gatherer\n"
        "Timers unknown: fine\n");
}

TEST(Scan, TrackedAddonsKeepTheirFolders) {
    // `a` is the folder A, so the project number 7 in it starts no second add-on. Part is neither
    // added to the record nor given a row. Deleted stays in the list, but add-on 9, of which no
    // folder is left, has no row.
    auto installed = tracked(Provider::git_hub, "me/a", {"a", "Deleted"});
    installed.installedFileId = "1.0";
    const auto lists = list({folder("A", 7), folder("Part", {}, "A"), folder("Other")},
        {installed, tracked(Provider::curse_forge, "9", {"Gone"})});
    EXPECT_EQ(lists.rows, "GitHub:me/a unknown a,Deleted\nlocal:Other unknown Other\n");
    EXPECT_THAT(lists.recognised, IsEmpty());
}

TEST(Scan, WhatIsLeftOfAnAddonIsNoAddonOfItsOwn) {
    // Meter itself is missing. The two folders that are named after it stay together under the
    // first of them; Timers only needs it and stands alone.
    auto first = folder("Meter_Streamer"), second = folder("Meter_Threat"), other = folder("Timers");
    first.needs = second.needs = other.needs = {"Meter"};
    EXPECT_EQ(list({first, second, other}).rows,
        "local:Meter_Streamer unknown Meter_Streamer,Meter_Threat\nlocal:Timers unknown Timers\n");
    // Two add-ons share a folder, and the player has renamed one of them.
    const auto map = tracked(Provider::curse_forge, "7", {"Map", "Fonts"});
    const auto bags = tracked(Provider::curse_forge, "8", {"Bags", "Fonts"});
    // The main folder of Map is gone, so its record gives no row and Fonts stays with Bags. In the
    // next check just the shared folder is left, which is not enough to show project 7.
    EXPECT_EQ(list({folder("Bags"), folder("Fonts")}, {map, bags}).rows, "CurseForge:8 unknown Bags,Fonts\n");
    EXPECT_EQ(list({folder("Fonts")}, {map}).rows, "local:Fonts unknown Fonts\n");
}

TEST(Scan, KnowsElvUIByNameAndWoWInterfaceFoldersByTheirNumber) {
    // W has a number in two catalogues. CurseForge comes first by default and has given no answer,
    // so the status is unknown. With the other preference WoWInterface decides, where 1.1 is newer
    // than 1.0, and the update moves to the top. ElvUI stays with its own catalogue both times.
    auto wowi = folder("W", 7);
    wowi.wowiId = "55";
    CatalogueAnswers answers;
    answers.newest[{Provider::tuk_ui, "elvui"}] = {"1.0", ""};
    answers.newest[{Provider::wow_interface, "55"}] = {"1.1", "page"};
    EXPECT_EQ(
        list({folder("ELVUI"), wowi}, {}, answers).rows, "tukui:elvui up_to_date ELVUI\ncf:7 unknown W\n");
    AppConfig config;
    config.preferredProvider = Provider::wow_interface;
    const auto lists = list({folder("ELVUI"), wowi}, {}, answers, config);
    EXPECT_EQ(lists.rows, "wowi:55 update_available W\ntukui:elvui up_to_date ELVUI\n");
    EXPECT_THAT(lists.recognised, IsEmpty());
}

TEST(Scan, TheFoldersOfOneFileGoTogetherToThePreferredCatalogue) {
    auto bags = folder("Bags", 7);
    bags.wowiId = "55";
    CatalogueAnswers answers;
    // Bags and Library were found in the same file, 4712, so they go together, though only Bags
    // has the number 55. Other's file contains a Library as well but does not get this one.
    for (const auto* name : {"bags", "library"})
        answers.matches[name] = {7, 4712, "Bags 1.0", 1, {"Bags", "Library"}};
    answers.matches["other"] = {8, 4713, "Other 1.0", 1, {"Other", "Library"}};
    AppConfig config;
    config.preferredProvider = Provider::wow_interface;
    EXPECT_EQ(list({bags, folder("Library"), folder("Other")}, {}, answers, config).rows,
        "wowi:55 unknown Bags,Library\ncf:8 unknown Other\n");
    // With a notice instead of a version WoWInterface has nothing to offer, so both folders go
    // back to CurseForge in spite of the preference.
    answers.newest[{Provider::wow_interface, "55"}] = {.notice = "No build for this game"};
    EXPECT_EQ(list({bags, folder("Library"), folder("Other")}, {}, answers, config).rows,
        "cf:7 unknown Bags,Library\ncf:8 unknown Other\n");
}

TEST(Scan, ALibraryIsOfAllWhoseFilesHaveIt) {
    CatalogueAnswers answers;
    answers.matches["bags"] = {7, 70, "Bags 1.0", 1, {"Bags", "Library"}};
    answers.matches["library"] = {7, 70, "Bags 1.0", 1, {"Bags", "Library"}};
    answers.matches["map"] = {8, 80, "Map 1.0", 1, {"Map", "Library"}};
    const auto bags = tracked(Provider::curse_forge, "7", {"Bags", "Library"});
    // The folder Library was matched to the file of Bags, but the file of Map has one too. Map's
    // record must list it whether Bags is already tracked or recognised in the same run.
    for (const auto& known : {std::vector<TrackedAddon>(), {bags}}) {
        const auto lists = list({folder("Bags"), folder("Library"), folder("Map")}, known, answers);
        EXPECT_THAT(lists.recognised.back().folders, ElementsAre("Map", "Library"));
    }
}

TEST(Scan, ComparesWithTheNewestFileOfCurseForge) {
    CatalogueAnswers answers;
    answers.versionType = 517;
    CfMod mod{.id = 7, .name = "Seven", .slug = "seven"};
    mod.allowModDistribution = false;
    mod.latestFilesIndexes = {{"12.0.1", 4712, "Seven-1.1.zip", 1, 517}};
    answers.mods[7] = mod;

    auto byFile = tracked(Provider::curse_forge, "7", {"A"});
    const auto status = [&](const TrackedAddon& addon) {
        const Findings findings({folder("A")}, {addon});
        const AppConfig config;
        return list_installed({findings, answers, config, Flavor::retail}).rows.front();
    };
    // The file identifiers decide here and not the versions: 4712 is the newest file, so 4711
    // means an update.
    byFile.installedFileId = "4712";
    EXPECT_EQ(status(byFile).status, AddonStatus::up_to_date);
    byFile.installedFileId = "4711";
    EXPECT_EQ(status(byFile).status, AddonStatus::update_available);
    // The project does not allow its distribution, so the row carries the page from which the
    // player can download the file by hand.
    EXPECT_EQ(status(byFile).manualDownloadUrl, "https://www.curseforge.com/wow/addons/seven/download/4712");
    // Pinning changes the status only. The newest file is still looked up and named.
    byFile.pinned = true;
    EXPECT_EQ(status(byFile).status, AddonStatus::pinned);
    EXPECT_EQ(status(byFile).latestFileId, "4712");

    // The match tells which file the folder came from, so it is up to date although its `.toc`
    // file says 1.0. The record takes the file's name, Seven 1.1, as the version.
    answers.matches["a"] = {7, 4712, "Seven 1.1"};
    const auto lists = list({folder("A")}, {}, answers);
    EXPECT_EQ(lists.rows, "cf:7 up_to_date A\n");
    ASSERT_EQ(lists.recognised.size(), 1u);
    EXPECT_EQ(lists.recognised[0].installedFileId, "4712");
    EXPECT_EQ(lists.recognised[0].installedVersion, "Seven 1.1");

    auto blank = folder("A", 7);
    // With neither a version nor a known file there is nothing to compare, so the status is
    // unknown and not an update.
    blank.version = "";
    answers.matches.clear();
    EXPECT_EQ(list({blank}, {}, answers).rows, "cf:7 unknown A\n");
}

TEST(Scan, MatchesVersionsInFileNames) {
    // A leading v, spaces around the version and a doubled .zip do not matter, and 1.2 is enough
    // for 1.2.3. Nothing is left of a lone `v`, and that must match no file.
    struct {
        std::string_view version, file;
        bool matches;
    } cases[] = {
        {"V1.2.3", "MyAddon-1.2.3.zip", true},
        {" v1.2.3 ", "v1.2.3.zip.zip", true},
        {"1.2", "MyAddon-1.2.3.zip", true},
        {"2.0", "MyAddon-1.2.3.zip", false},
        {"v", "v.zip", false},
    };
    for (const auto& [version, file, matches] : cases)
        EXPECT_EQ(matches_zip_asset(version, file), matches) << version;
}

TEST(Scan, TellsVersionsApartThatBeginAlike) {
    // Here a version must stand in the name as a whole, which is stricter than matches_zip_asset.
    // Of 4.17.2, the text 4.17 is only the beginning, 17.2 only the end, and 7.2 even starts
    // inside a number.
    EXPECT_TRUE(names_version("v4.17", "Bartender4-4.17.zip"));
    EXPECT_TRUE(names_version("#Details.14012.161", "Details.14012.161.zip"));
    for (const auto* version : {"4.17", "17.2", "7.2", ""})
        EXPECT_FALSE(names_version(version, "Bartender4-4.17.2.zip")) << version;
}

TEST(Scan, AnOlderReleaseIsNoUpdate) {
    // The parts are compared as numbers: 10 is greater than 6, so 9.10 is newer than 9.6. A
    // missing part counts as 0, so 9.6 equals 9.6.0.
    struct {
        const char *installed, *release;
        AddonStatus status;
    } constexpr cases[] = {
        {"9.6.1", "9.5", AddonStatus::up_to_date},
        {"9.6", "9.10", AddonStatus::update_available},
        {"v9.10", "9.6", AddonStatus::up_to_date},
        {"9.6", "9.6.0", AddonStatus::up_to_date},
        {"9.6b", "9.5", AddonStatus::update_available},  // it is not clear which version is newer
        {"", "9.5", AddonStatus::update_available},
    };
    for (const auto& [installed, release, status] : cases) {
        InstalledAddon row{
            .provider = Provider::wow_interface, .externalId = "5", .installedVersion = installed};
        CatalogueAnswers answers;
        answers.newest[{Provider::wow_interface, "5"}] = {release};
        check_newest_version(row, std::nullopt, answers);
        EXPECT_EQ(row.status, status) << installed << " " << release;
        // If the catalogue's own name for the installed version is known, only the same text is up
        // to date. No case above has two equal texts, so here even 9.6 and 9.6.0 differ.
        check_newest_version(row, installed, answers);  // the catalogue's name for the version
        EXPECT_EQ(row.status == AddonStatus::up_to_date, std::string(installed) == release) << installed;

        // The version now has to be found in a file name such as Bars4-v9.5.zip, where the 4 is
        // not part of it. The results must be the same as in the table.
        answers.mods[5].latestFilesIndexes = {
            {.gameVersion = "12.0.1", .fileId = 50, .filename = std::string("Bars4-v") + release + ".zip"}};
        check_curseforge(row, std::nullopt, ReleaseChannel::release, Flavor::retail, answers);
        EXPECT_EQ(row.status, status) << installed << " " << release;
    }
}

TEST(Scan, SortsByStatusAndName) {
    std::vector<InstalledAddon> rows(4);
    // The status counts first: updates, then what is up to date, then the unknown. Among the
    // updates beta comes before Zed, which a comparison of bytes would turn round, as capital
    // letters are smaller.
    rows[0].name = "alpha", rows[0].status = AddonStatus::unknown;
    rows[1].name = "Zed", rows[1].status = AddonStatus::update_available;
    rows[2].name = "Alpha", rows[2].status = AddonStatus::up_to_date;
    rows[3].name = "beta", rows[3].status = AddonStatus::update_available;
    sort_installed(rows);
    std::vector<std::string> names;
    for (const auto& row : rows) names.push_back(row.name);
    EXPECT_THAT(names, ElementsAre("beta", "Zed", "Alpha", "alpha"));
}

TEST(Scan, AdoptionTakesNothingFromTrackedAddons) {
    auto pinned = tracked(Provider::curse_forge, "7", {"A"});
    pinned.pinned = true;
    pinned.installedFileId = "70";
    std::vector<TrackedAddon> list{pinned, tracked(Provider::git_hub, "me/b", {"B"})};
    // Project 7 is known and gains only A_New, since `a` is its own A and `b` belongs to another
    // record. The single folder of project 8 is tracked already, so nothing is left to adopt.
    // Project 9 is new.
    adopt_recognised(list,
        {tracked(Provider::curse_forge, "7", {"a", "A_New", "b"}),
            tracked(Provider::curse_forge, "8", {"B"}),
            tracked(Provider::curse_forge, "9", {"C"})},
        std::vector(list));
    ASSERT_EQ(list.size(), 3u);
    EXPECT_TRUE(list[0].pinned);
    EXPECT_EQ(list[0].installedFileId, "70");
    EXPECT_THAT(list[0].folders, ElementsAre("A", "A_New"));
    EXPECT_THAT(list[1].folders, ElementsAre("B"));
    EXPECT_EQ(list[2].externalId, "9");
}

TEST(Scan, FindsTheProjectAndTheFileThatFoldersCameFrom) {
    const TemporaryFolder home;
    const auto addons = home.path() / "AddOns";
    write_file(addons / "A/A.toc", "## X-Curse-Project-ID: 7");
    write_file(addons / "B/B.toc", "## X-Curse-Project-ID: 7\n## Title: 1, as it was for years");
    // Builds a match in the form of the service's answer. The fingerprints are computed from the
    // folders on disk, so the scan arrives at the same numbers.
    const auto match = [&](int project, int file, const std::vector<std::string>& folders) {
        std::string modules;
        for (const auto& folder : folders) {
            const auto fingerprint = compute_folder_fingerprint(addons / folder).numbers.at(0);
            modules += (modules.empty() ? "" : ",") + ("{\"name\": \"" + folder + "\", \"fingerprint\": ") +
                       std::to_string(fingerprint) + "}";
        }
        return "{\"id\": " + std::to_string(project) + ", \"file\": {\"id\": " + std::to_string(file) +
               R"(, "modId": 7, "displayName": "", "fileName": "", "releaseType": 1, "fileDate": "", "modules": [)" +
               modules + "]}}";
    };
    AppStore store(home.path());
    HttpClient http("test");
    Catalogues catalogues{store, http};
    KnownFingerprints fingerprints;
    const WowClient client{.flavor = Flavor::retail, .addonsPath = addons};
    // File 70 contains both folders and 71 only B; project 8 has both as well, but the `.toc`
    // files name 7. The three texts are in ascending order, so next_permutation goes through all
    // six orders, and the result must be the same in each.
    std::vector<std::string> matches = {
        match(7, 70, {"A", "B"}), match(7, 71, {"B"}), match(8, 80, {"A", "B"})};
    do {
        PlayedServices::get().play({{"GET /curseforge_keys",
                                        LoopbackServer::answer(200, R"({"token": "key"})")},
            {"POST /curseforge/v1/fingerprints",
                LoopbackServer::answer(200, R"({"data": {"exactMatches": [)" + join(matches, ",") + "]}}")}});
        scan_installed_addons(store, catalogues, fingerprints, client, true);
        const auto tracked = store.tracked_addons_for_client(client.addonsPath);
        ASSERT_EQ(tracked.size(), 1u);
        EXPECT_EQ(tracked[0].externalId + " " + tracked[0].installedFileId.value_or(""), "7 70");
        // Otherwise the next round would find the record of this one and prove nothing about its
        // own order.
        fs::remove(store.state_path);
    } while (std::next_permutation(matches.begin(), matches.end()));
}

TEST(Scan, SnapshotsThatCannotBeOpenedHideNoAddon) {
    const TemporaryFolder home;
    write_file(home.path() / "AddOns/A/A.toc", "");
    // The link points to itself, so opening it fails with an error, unlike a folder that is merely
    // missing. The add-on has to be listed all the same.
    fs::create_symlink("rollback", home.path() / "rollback");  // leads nowhere
    AppStore store(home.path());
    HttpClient http("test");
    Catalogues catalogues{store, http};
    KnownFingerprints fingerprints;
    const WowClient client{.flavor = Flavor::retail, .addonsPath = home.path() / "AddOns"};
    EXPECT_EQ(scan_installed_addons(store, catalogues, fingerprints, client, false).size(), 1u);
}

TEST(Scan, AsksTheCataloguesAndTracksWhatTheyRecognise) {
    const TemporaryFolder home;
    const auto addons = home.path() / "AddOns";
    for (int i = 0; i != 41; ++i) {  // one more than a single request can contain
        const auto name = "Addon" + std::to_string(i);
        write_file(addons / name / (name + ".toc"), "## Version: " + name);
    }
    // The file has the same bytes as that of Addon3. The match names the module Addon3, so only
    // the folder with this name may be tracked.
    write_file(addons / "Copy/Copy.toc", "## Version: Addon3");
    const auto fingerprint = std::to_string(compute_folder_fingerprint(addons / "Addon3").numbers.at(0));
    auto& services = PlayedServices::get();
    services.play({
        {"GET /curseforge_keys", LoopbackServer::answer(200, R"({"token": "key"})")},
        {"POST /curseforge/v1/fingerprints",
            LoopbackServer::answer(200,
                R"({"data": {"exactMatches": [{"id": 7, "file": {"id": 70, "modId": 7,
                "displayName": "Seven", "fileName": "s.zip", "releaseType": 1, "fileDate": "",
                "modules": [{"name": "Addon3", "fingerprint": )" +
                    fingerprint + "}]}}]}}")},
        {"POST /curseforge/v1/mods", LoopbackServer::answer(500, "")},
    });
    AppStore store(home.path());
    HttpClient http("test");
    Catalogues catalogues{store, http};
    KnownFingerprints fingerprints;
    const WowClient client{.flavor = Flavor::retail, .addonsPath = addons};

    const auto rows = scan_installed_addons(store, catalogues, fingerprints, client, true);
    EXPECT_EQ(rows.size(), 42u);  // the copy belongs to the player
    // With at most 40 in a request, the folders need two. The request for the details fails with
    // 500, which must not cost the record that the fingerprints have given.
    EXPECT_EQ(services.requests("POST /curseforge/v1/fingerprints").size(), 2u);
    EXPECT_EQ(services.requests("POST /curseforge/v1/mods").size(), 1u);
    const auto kept = store.tracked_addons_for_client(client.addonsPath);
    ASSERT_EQ(kept.size(), 1u);
    EXPECT_EQ(kept[0].installedFileId, "70");
    EXPECT_THAT(kept[0].folders, ElementsAre("Addon3"));

    services.play({{"POST /curseforge/v1/mods",
        LoopbackServer::answer(200,
            R"({"data": [{"id": 7, "name": "Seven", "slug": "seven", "logo": {"thumbnailUrl": "7.png"}}]})")}});
    scan_installed_addons(store, catalogues, fingerprints, client, true);
    // The last argument is false now, and the picture must still be there, kept from the scan
    // before.
    const auto nextStart = scan_installed_addons(store, catalogues, fingerprints, client, false);
    EXPECT_EQ(
        std::ranges::count(nextStart, std::optional<std::string>("7.png"), &InstalledAddon::thumbnailUrl), 1);
}

}  // namespace tallowick
