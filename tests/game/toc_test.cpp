/*
 * Checks how an addon's `.toc` text becomes its title, version and ids, and how a folder of addons
 * becomes a sorted list. The first tests give text or file names straight to the parser, the
 * cleaner and the chooser. The last one writes real files to a temporary folder and goes through
 * all of these together.
 */
#include "toc.h"

#include <gmock/gmock.h>

#include "write_file.h"

namespace tallowick {

using testing::ElementsAre;

TEST(Toc, ReadsItsDirectives) {
    // The first `Version` wins, whatever its case and spacing. `Notes` lacks a colon and `# ##`
    // begins a plain comment, so both give nothing.
    const auto info = parse_toc(
        "\uFEFF## Title: |cff33ff99My|r Addon|T Interface\\Icons\\X:0|t\r\n"
        "##  VERSION :  1.2 \n## Version: 3\n## Notes Something\n# ## Author: nobody\n"
        "## X-Curse-Project-ID: +1234\n## X-Wowi-ID:\n## Interface: 110007\ncore.lua\n",
        "MyAddon");
    EXPECT_EQ(info.title, "My Addon");
    EXPECT_EQ(info.version, "1.2");
    EXPECT_EQ(info.notes, "");
    EXPECT_EQ(info.author, "");
    EXPECT_EQ(info.curseProjectId, 1234);
    EXPECT_EQ(info.wowiId, std::nullopt);
    EXPECT_EQ(info.interface, "110007");

    EXPECT_EQ(parse_toc("## Title: |cff00ff00|r", "Folder").title, "Folder");
    // 4294967296 is 2^32, one more than 32 bits can hold. Such an id must be dropped, not wrapped
    // around to 0.
    for (const auto* id : {"-1234", "12a4", "4294967296", "", "+"}) {
        EXPECT_EQ(parse_toc("## X-Curse-Project-ID: " + std::string(id), "A").curseProjectId, std::nullopt)
            << id;
    }
}

TEST(Toc, CleansTextsOfTheGamesCodes) {
    // Codes are removed in one pass: the `|T` and `|t` that are left once the colour is gone are
    // not taken for a texture. A colour with seven digits instead of eight stays as text.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"|T|cff00ff00x|t", "|Tx|t"},  // the texture's code is inside the colour's
        {"a |Tb|t|Tc|t d", "a  d"},
        {"|cff00ff0 x|r|", "|cff00ff0 x|"},
        {"|T", "|T"},
    };
    for (const auto& [text, cleaned] : cases) EXPECT_EQ(clean_toc_text(text), cleaned);
}

TEST(Toc, ChoosesTheFileMeantForTheFlavor) {
    struct {
        std::vector<std::string> files;
        Flavor flavor;
        std::string_view chosen;
    } cases[] = {
        {{"My.toc", "My_Mainline.toc"}, Flavor::retail, "My_Mainline.toc"},
        {{"My.toc", "My_Mainline.toc"}, Flavor::classic_era, "My.toc"},
        {{"My-Cata.toc", "My.toc", "My_Classic.toc"}, Flavor::classic, "My-Cata.toc"},
        {{"My.toc", "My_mainline.TOC"}, Flavor::retail, "My_mainline.TOC"},
        {{"Core.toc", "my.toc"}, Flavor::forever, "my.toc"},
        {{"My.toc", "My_Mainline.toc", "My_Forever.toc", "My_Camelot.toc"},
            Flavor::forever,
            "My_Camelot.toc"},
        {{"My.toc", "My_Mainline.toc", "My-Forever.toc"}, Flavor::forever, "My-Forever.toc"},
        {{"My.toc", "My_Mainline.toc", "My_Vanilla.toc"}, Flavor::forever, "My_Mainline.toc"},
        {{"Core.toc", "Other.toc"}, Flavor::retail, "Core.toc"},
        // For these games, BigWigs and Auctionator have no `.toc` file of their own.
        {{"My.toc", "My_TBC.toc", "My_Vanilla.toc", "My_Wrath.toc"}, Flavor::classic, "My.toc"},
        {{"My.toc", "My_Cata.toc", "My_Vanilla.toc", "My_Wrath.toc"}, Flavor::classic_anniversary, "My.toc"},
        {{"My.toc", "My_Classic.toc"}, Flavor::classic_anniversary, "My_Classic.toc"},
    };
    for (const auto& [files, flavor, chosen] : cases) EXPECT_EQ(choose_toc(files, "My", flavor), chosen);
}

TEST(Toc, ReadsWhatAnAddonNeedsAsTheGameDoes) {
    for (const std::string word : {"Dependencies", "Dependency", "Deps", "dep", "RequiredDeps"})
        EXPECT_THAT(parse_toc("## " + word + ": Ace3, LibStub", "My").needs, ElementsAre("Ace3", "LibStub"));
    EXPECT_THAT(parse_toc("## OptionalDeps: Ace3", "My").needs, ElementsAre());
}

TEST(Toc, ListsAddonFoldersByTitle) {
    const TemporaryFolder addons;
    write_file(addons.path() / "Zeta/Zeta.toc", "## Title: alpha");
    write_file(addons.path() / "My/My_Mainline.toc", "## Title: Zed\n## Version:");
    write_file(addons.path() / "My/My.toc", "## Title: Other\n## Version: 7\n## X-Curse-Project-ID: 42");
    write_file(addons.path() / "Bare/core.lua", "");
    // One byte above the limit, so the folder is missing from the list.
    write_file(addons.path() / "Huge/Huge.toc", std::string(largestToc + 1, ' '));
    write_file(addons.path() / ".git/x.toc", "");
    write_file(addons.path() / "Blizzard_Debug/Blizzard_Debug.toc", "");
    write_file(addons.path() / "Blizzard/Blizzard.toc", "");

    const auto found = scan_addon_folders(addons.path(), Flavor::retail);
    std::vector<std::string> folders;
    for (const auto& info : found) folders.push_back(info.folder);
    // Sorted by alpha, Blizzard and Zed without regard to case. Blizzard has no title and goes by
    // its folder's name; the prefix `Blizzard_`, with the underscore, is what hides a folder.
    ASSERT_THAT(folders, ElementsAre("Zeta", "Blizzard", "My"));
    EXPECT_EQ(found[2].title, "Zed");
    // The chosen `My_Mainline.toc` has an empty version and no project id, so both come from
    // `My.toc`, while the title stays Zed.
    EXPECT_EQ(found[2].version, "7");
    EXPECT_EQ(found[2].curseProjectId, 42);
    EXPECT_EQ(found[2].rightName, std::nullopt);
    write_file(addons.path() / "My-main/My_Mainline.toc", "");
    write_file(addons.path() / "My-main/My.toc", "");
    EXPECT_EQ(read_addon_folder(addons.path() / "My-main", Flavor::retail).value().rightName, "My");
    write_file(addons.path() / "Cell-main/Cell_TBC.toc", "");
    write_file(addons.path() / "Cell-main/Cell_Mists.toc", "");
    // Neither file is meant for retail, yet the name they share without their suffixes is enough
    // to tell what the folder should be called.
    EXPECT_EQ(read_addon_folder(addons.path() / "Cell-main", Flavor::retail).value().rightName, "Cell");
    EXPECT_TRUE(scan_addon_folders(addons.path() / "missing", Flavor::retail).empty());
}

}  // namespace tallowick
