/*
 * Checks how the contents of an add-on's folder become the numbers by which CurseForge's catalogue
 * knows it. The first tests cover the hash of one text and the search for file names in XML. The
 * folder tests write small add-ons below a TemporaryFolder and compare the result with
 * fingerprint_of, which builds the expected number from the contents that must count. One test
 * asks KnownFingerprints again after each change on the disk and expects what a new computation
 * gives.
 */
#include "fingerprint.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "known_fingerprints.h"
#include "write_file.h"

namespace tallowick {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Hashes each content, sorts the hashes as numbers, joins their decimal digits without a separator
// and hashes that text. Because of the sorting, callers may list the contents in any order. A
// content that is listed twice counts twice.
std::uint32_t fingerprint_of(std::vector<std::string_view> contents) {
    std::vector<std::uint32_t> hashes;
    for (const auto bytes : contents) hashes.push_back(curseforge_file_hash(bytes));
    std::sort(hashes.begin(), hashes.end());
    std::string digits;
    for (const auto hash : hashes) digits += std::to_string(hash);
    return curseforge_file_hash(digits);
}

}  // namespace

TEST(Fingerprint, HashesWhatIsNoWhiteSpace) {
    EXPECT_EQ(curseforge_file_hash("abc"), 1621425345u);
    // Tabs, spaces and line ends are left out before hashing, so this text is again "abc" and must
    // give the same number.
    EXPECT_EQ(curseforge_file_hash("\ta b\r\nc "), 1621425345u);
    EXPECT_EQ(curseforge_file_hash(""), 1540447798u);
    EXPECT_EQ(curseforge_file_hash(" \r\n"), 1540447798u);
}

TEST(Fingerprint, FindsTheFilesThatXmlLoads) {
    struct {
        std::string_view xml;
        std::vector<std::string_view> files;
    } cases[] = {
        {R"(<Ui><Script file="a.lua"/><include FILE = 'b.xml' /></Ui>)", {"a.lua", "b.xml"}},
        {"<Script\n\tname='x'\n\tfile='a.lua'>", {"a.lua"}},
        {R"(<Script file="old.lua" file="new.lua"/>)", {"new.lua"}},
        {R"(<Script file="a>b.lua"/><Script file="c.lua"/>)", {"a>b.lua", "c.lua"}},
        {R"(<Scripts file="a.lua"/><Frame file="b.lua"/><Script>file="c.lua"</Script>)", {}},
        {R"(<Script <Script file="a.lua"/>)", {"a.lua"}},
        {R"(<Script file=""/><Script file="a.lua)", {}},
    };
    // The cases fix these rules: tags and attributes match in any case and with both kinds of
    // quotes, the last of two file attributes wins, and a ">" inside quotes does not end the tag.
    // Names such as Scripts or Frame do not load files, and neither does an empty or unclosed
    // value.
    for (const auto& [xml, files] : cases) EXPECT_EQ(referenced_files(xml), files) << xml;

    std::string hostile;
    // Each piece starts a tag that never ends. A search that ran from each of the 200,000 starts
    // to the end of the text would need quadratic time.
    for (int i = 0; i != 200'000; ++i) hostile += "<Script file ";
    EXPECT_TRUE(referenced_files(hostile).empty());  // the time may only grow with the length of the text
}

TEST(Fingerprint, CountsEachLoadedFileOnceWhereverAndHoweverItIsNamed) {
    const TemporaryFolder addons;
    const auto folder = addons.path() / "MyAddon";
    // Mixes what such a list may contain: comments, backslashes, spaces at the end, a leading
    // slash, names in another case than on the disk, a missing file and "libs", which is a folder.
    const std::string_view toc =
        "## Title: Mine\n# a comment\nLibs\\LibStub\\LibStub.lua  \r\n/core.lua\nUI.xml\nmissing.lua\nlibs\n";
    // The first path leaves the folder and enters it again, so it means the core.lua that the list
    // has already named and must not count twice.
    const std::string_view xml = R"(<Ui><Script file="..\MyAddon\core.lua"/><Script file="x.lua"/></Ui>)";
    write_file(folder / "MyAddon.TOC", toc);
    write_file(folder / "libs/libstub/LibStub.lua", "stub");
    write_file(folder / "core.lua", "core");
    write_file(folder / "ui.xml", xml);
    write_file(folder / "x.lua", "core");  // the same content in another file counts again
    // Nothing names this file, yet its content is among those expected below.
    write_file(folder / "Bindings.XML", "<Bindings/>");
    write_file(folder / "readme.txt", "never loaded");
    write_file(folder / "MyAddon.toc.bak", "nor this");
    EXPECT_THAT(compute_folder_fingerprint(folder).numbers,
        ElementsAre(fingerprint_of({toc, "stub", "core", xml, "core", "<Bindings/>"})));

    const auto empty = addons.path() / "Empty";
    // A list in a folder further down does not make the outer folder an add-on, so there is no
    // number at all.
    write_file(empty / "inside/Inside.toc", "");
    EXPECT_THAT(compute_folder_fingerprint(empty).numbers, IsEmpty());
}

TEST(Fingerprint, HasTwoNumbersWhereTheCatalogueMayCountFewerFiles) {
    const TemporaryFolder addons;
    const auto folder = addons.path() / "MyAddon";
    const std::string_view toc = "ui.xml\n", other = "old.lua\n";
    const std::string_view xml =
        R"(<Script file="a.lua"/><!-- <Script file="b.lua"/> --><Script file="c.lua"/><Include file="..\x.xml"/>)";
    write_file(folder / "myaddon_Vanilla.toc", toc);
    write_file(folder / "Other.toc", other);
    write_file(folder / "ui.xml", xml);
    for (const char* name : {"a", "b", "c", "old"}) write_file(folder / (std::string(name) + ".lua"), name);
    write_file(addons.path() / "x.xml", "x");
    // The order matters here. The first number counts everything, the second leaves out Other.toc
    // with its old.lua, the script inside the XML comment and x.xml, which lies outside the
    // add-on's folder.
    EXPECT_THAT(compute_folder_fingerprint(folder).numbers,
        ElementsAre(fingerprint_of({toc, other, xml, "a", "b", "c", "old", "x"}),
            fingerprint_of({toc, xml, "a", "c"})));
}

TEST(Fingerprint, IsComputedAgainWhenAFileChanges) {
    const TemporaryFolder addons;
    const auto folder = addons.path() / "A";
    write_file(folder / "A.toc", "Code/a.lua\nCode/b.lua");
    write_file(folder / "Code/a.lua", "old");
    // As if the files had not changed for a while.
    KnownFingerprints known([] { return std::time(nullptr) + 60; });
    // Compares the remembered numbers with new ones, then returns only when the next write is sure
    // to get a later file time. Without the wait, a change within the same step of the clock could
    // look like no change.
    const auto expect_right = [&] {
        EXPECT_EQ(known.of(folder), compute_folder_fingerprint(folder).numbers);
        // The system's clock for files moves in steps. So the test waits until the next change gets another
        // time.
        const auto clock = addons.path() / "clock";
        write_file(clock, "");
        const auto before = fs::last_write_time(clock);
        while (fs::last_write_time(clock) == before) write_file(clock, "");
    };
    expect_right();
    write_file(folder / "Code/a.lua", "new");
    expect_right();
    // The list names Code/b.lua, which did not exist until now. So the remembered result must also
    // depend on files that were missing, and on names that differ only in case.
    write_file(folder / "Code/B.lua", "it was missing");
    expect_right();
    fs::remove(folder / "Code/a.lua");
    expect_right();
}

TEST(Fingerprint, ReadsNothingOutsideTheAddonsFolder) {
    const TemporaryFolder game;
    const auto folder = game.path() / "AddOns/Foo";
    // The first two paths lead out of AddOns. AddOns2 begins with the same letters, so comparing
    // only the beginning of the path would let it pass. The third stays inside AddOns and must be
    // found as OTHER/Shared.lua.
    std::string toc = "..\\..\\secret.lua\n../../AddOns2/secret.lua\n../Other/shared.lua\n";
    // More steps up than the folder is deep still end at the root, so this path would reach a file
    // of the system.
    for (int i = 0; i != 14; ++i) toc += "..\\";
    toc += "proc\\self\\pagemap\n";
    // With the 1,000 files below, comparing each missing name with the whole folder would take
    // about 50 million comparisons.
    for (int i = 0; i != 50'000; ++i) toc += "missing" + std::to_string(i) + ".lua\n";
    for (int i = 0; i != 1'000; ++i) write_file(folder / ("there" + std::to_string(i)), "");
    write_file(folder / "Foo.toc", toc);
    write_file(game.path() / "secret.lua", "secret");
    write_file(game.path() / "AddOns2/secret.lua", "secret");
    write_file(game.path() / "AddOns/OTHER/Shared.lua", "shared");
    // Only the first number is compared, because shared.lua lies outside Foo and a second number
    // without it may follow.
    EXPECT_EQ(compute_folder_fingerprint(folder).numbers.at(0), fingerprint_of({toc, "shared"}));
}

TEST(Fingerprint, AByteOrderMarkHidesTheFirstFile) {
    // The three bytes of the mark stick to the first name, so no file matches it and first.lua
    // does not count. The expected text has other white space than the written one, which changes
    // nothing because the hash skips it.
    const TemporaryFolder addons;
    write_file(addons.path() / "A.toc",
        "\xEF\xBB\xBF"
        "first.lua\nsecond.lua\n");
    write_file(addons.path() / "first.lua", "first");
    write_file(addons.path() / "second.lua", "second");
    EXPECT_THAT(compute_folder_fingerprint(addons.path()).numbers,
        ElementsAre(fingerprint_of({"\xEF\xBB\xBF"
                                    "first.lua second.lua",
            "second"})));
}

}  // namespace tallowick
