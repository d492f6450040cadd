/*
 * Checks how the names in a .zip archive become a plan of add-on folders, subfolders and files, or
 * a refusal with a message for the player. The tests need no real archive: entries_named makes
 * entries from names alone, and refusal turns the Failure of plan_install into its text. The cases
 * cover wrapping folders, differing case and separators, files that do not belong to an add-on,
 * and paths that must not be written.
 */
#include "install_plan.h"

#include <gmock/gmock.h>

#include "failure.h"

namespace tallowick {
namespace {

using testing::ElementsAre;

std::vector<ArchiveEntry> entries_named(const std::vector<std::string>& names) {
    std::vector<ArchiveEntry> entries;
    for (const auto& name : names) entries.push_back({.name = name});
    return entries;
}

// Returns the message of the refusal, or an empty text if the plan succeeds. So a comparison with
// "" tells whether an archive is accepted, whatever the message says.
std::string refusal(const std::vector<std::string>& names) {
    try {
        plan_install(entries_named(names));
        return "";
    } catch (const Failure& failure) {
        return failure.what();
    }
}

}  // namespace

TEST(InstallPlan, FindsTheAddonFolders) {
    struct {
        std::vector<std::string> entries, addons;
    } cases[] = {
        {{"MyAddon/MyAddon.toc", "MyAddon/core.lua"}, {"MyAddon"}},
        {{"Pack-1.2/My/My.toc", "Pack-1.2/My_Options/x.lua", "Pack-1.2/README.md"}, {"My", "My_Options"}},
        {{"a/b/My/My.toc", "a/b/My/x.lua"}, {"My"}},
        {{"Pack-1.2/My/My.toc", "README.md"}, {"My"}},
        {{"My\\My.TOC", "My/Libs/"}, {"My"}},
        {{"My/My.toc", "Empty/", "loose.txt"}, {"Empty", "My"}},
        // An archive that a player sends to a friend. The settings in it must not be installed.
        {{"Interface/AddOns/A/A.toc", "Interface/AddOns/B/B.toc", "WTF/Config.wtf"}, {"A", "B"}},
        {{"_retail_/interface/addons/A/A.toc", "_retail_/WTF/Account/ME/SavedVariables/A.lua"}, {"A"}},
        {{"AddOns/A/A.toc", "AddOns/B_Sounds/1.ogg", "WTF/Account/ME/SavedVariables/A.lua"},
            {"A", "B_Sounds"}},
        // The additional files that a Mac writes.
        {{"Pack/My/My.toc", "__MACOSX/Pack/My/._My.toc", "Pack/.git/x", "Pack/__MACOSX/x", ".DS_Store"},
            {"My"}},
        {{"My/My.toc", "my/core.lua", "MY/"}, {"My"}},
        // The game only loads folders that have the same name as their `.toc` file.
        {{"My-Bars-main/", "My-Bars-main/My-Bars.toc", "My-Bars-main/Libs/x.toc"}, {"My-Bars"}},
        {{"Cell-main/Cell_Mists.toc", "Cell-main/Cell_TBC.toc"}, {"Cell"}},
        {{"Atlas-Classic-main/Atlas-Classic.toc"}, {"Atlas-Classic"}},
        {{"My/My.toc", "My-old/My.toc"}, {"My", "My-old"}},
        {{"My-Bars/My-Bars_Vanilla.toc", "My-Bars/My.toc"}, {"My-Bars"}},
        // A forgotten file beside the folder.
        {{"My.toc", "My.lua", "My/My.toc", "My/My.lua"}, {"My"}},
        {{"Old.toc", "My/My_Vanilla.toc"}, {"My"}},
    };
    // The expected folders are in order of name, so "Empty" comes before "My" although the archive
    // has it later. A folder is renamed after its .toc file, as Cell-main becomes Cell, but My-old
    // keeps its name because My is already taken by another folder.
    for (const auto& [names, addons] : cases) EXPECT_EQ(plan_install(entries_named(names)).addons, addons);
}

TEST(InstallPlan, TargetsStayInsideTheirAddon) {
    // The entries need a variable of their own because the plan's files point into this list, as
    // the last check shows. The list must therefore live as long as the plan is used.
    const auto entries = entries_named({"Pack/My/",
        "Pack/My/My.toc",
        "Pack/my/Libs\\A.lua",
        "Pack/My/libs/a.lua",
        "Pack/My/./.hidden/x",
        "Pack/readme.txt"});
    const auto plan = plan_install(entries);
    // Each folder comes before those inside it, so they can be created in this order. The wrapping
    // folder Pack and the "." step are gone, and both spellings of Libs are one folder.
    EXPECT_THAT(plan.folders, ElementsAre("My", "My/.hidden", "My/Libs"));
    std::vector<std::string> files;
    for (const auto& file : plan.files) files.push_back(file.path);
    EXPECT_THAT(files, ElementsAre("My/My.toc", "My/Libs/A.lua", "My/.hidden/x"));
    EXPECT_EQ(plan.files[1].entry, &entries[3]);  // the later content, with the first spelling of the name
}

TEST(InstallPlan, LeavesOutWhatVersionControlStores) {
    const auto entries = entries_named(
        {"My/My.toc", "My/.git/HEAD", "My/Libs/Lib/.git", "My/Media/.SVN/entries", "My/.gitignore", ".hg/x"});
    std::vector<std::string> files;
    for (const auto& file : plan_install(entries).files) files.push_back(file.path);
    // Only whole names count, in any case: .SVN goes, while .gitignore stays. Under Libs/Lib, .git
    // is a file rather than a folder and is left out as well.
    EXPECT_THAT(files, ElementsAre("My/My.toc", "My/.gitignore"));
}

TEST(InstallPlan, RefusesWhatIsUnsafeOrNoAddon) {
    // Each name comes beside a valid add-on, so nothing but the name can cause the refusal.
    // Backslashes count as separators, and a drive letter is refused even without a slash after
    // it.
    for (const std::string name :
        {"/x", "\\x", "\\\\host\\x", "C:\\x", "c:x", "../x", "My/../../x", "My\\..\\..\\x"}) {
        EXPECT_EQ(refusal({"My/My.toc", name}),
            "This .zip archive contains unsafe file paths and cannot be installed.")
            << name;
    }
    // The length of 5 keeps the zero byte and the x after it. Without it, the text would end at
    // "My/", which is an acceptable name.
    EXPECT_NE(refusal({"My/My.toc", std::string("My/\0x", 5)}), "");
    std::string endless = "My";
    while (endless.size() < 0xffff) endless += "/a";
    EXPECT_NE(refusal({"My/My.toc", endless}), "");
    // These 200 characters are "My" and 99 steps of "/a". So deep nesting is refused long before
    // the path is as long as the one above.
    EXPECT_NE(refusal({"My/My.toc", endless.substr(0, 200)}), "");
    // A step up is allowed as long as the path stays inside the add-on. This one means My/b.
    EXPECT_EQ(refusal({"My/My.toc", "My/./a/../b"}), "");
    const std::string noAddon = "This .zip file doesn't appear to be a valid World of Warcraft addon.";
    EXPECT_EQ(refusal({}), noAddon);
    EXPECT_EQ(refusal({"My.toc", "My/core.lua"}), noAddon);
    EXPECT_EQ(refusal({"__MACOSX/My/My.toc"}), noAddon);
    // The message names the two places in order of name, not in the order of the archive.
    EXPECT_EQ(refusal({"_retail_/Interface/AddOns/A/A.toc", "_classic_/Interface/AddOns/A/A.toc"}),
        "This .zip file has addons in several folders, such as '_classic_/Interface/AddOns' and "
        "'_retail_/Interface/AddOns'. Unpack it and install only what you need.");
    // A .toc file at the top with others further down means that somebody packed the folder's
    // content. This differs from a forgotten My.toc beside a complete My/My.toc, which is accepted
    // above.
    for (const auto* inside : {"Core/My_Core.toc", "Libs/Bars/Bars.toc", "Bars/Bars.toc"}) {
        EXPECT_EQ(refusal({"My.toc", "My.lua", inside}),
            "This .zip file has what is in an addon's folder, but not the folder itself.");
    }
    EXPECT_EQ(refusal({"Pack/a:b/x.toc"}), "Could not find any addon folders inside the .zip archive.");
}

}  // namespace tallowick
