/*
 * Writes zip archives from real files, reads them back and compares names, contents and failures.
 * Each test works in its own TemporaryFolder, so no state passes between tests. Several tests
 * write a good archive first, change single bytes at fixed places of the zip records, and hand the
 * result to Archive::of_bytes. These depend on the layout that write_archive produces. Some also
 * ask the unzip program, so that writer and reader cannot merely agree on the same mistake.
 */
#include "archive.h"

#include <gmock/gmock.h>

#include <fstream>
#include <random>
#include <thread>

using namespace tallowick;
using testing::ElementsAre;

namespace {

void put(const fs::path& file, std::string_view content) {
    fs::create_directories(file.parent_path());
    // The stream is a temporary, so the file is flushed and closed before put returns.
    std::ofstream(file) << content;
}

// Text without early repetitions, so that a large file needs many blocks.
std::string long_text(std::size_t size) {
    // The fixed seed gives the same text in every run.
    std::mt19937 random(1);
    std::string text;
    while (text.size() < size) text += "[\"" + std::to_string(random()) + "\"] = true,\n";
    text.resize(size);
    return text;
}

std::string shell(const std::string& command) {
    std::string output;
    FILE* pipe = ::popen((command + " 2>&1").c_str(), "r");
    // An int keeps the byte 0xff apart from EOF.
    for (int c; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
    ::pclose(pipe);
    return output;
}

std::vector<std::string> names_of(const Archive& archive) {
    std::vector<std::string> names;
    for (const auto& entry : archive.entries()) names.push_back(entry.name);
    return names;
}

}  // namespace

// The game may save its settings at any moment.
TEST(Archive, HoldsNoFileThatIsHalfOldAndHalfNew) {
    const TemporaryFolder place;
    const auto file = place.path() / "large.lua", zip = place.path() / "a.zip";
    // Both texts have 3,145,728 bytes, so a mixture shows only in the content, not in the size.
    const std::string one(3 << 20, '1'), two(3 << 20, '2');
    for (int turn = 0; turn < 50; ++turn) {
        ASSERT_FALSE(replace_file(file, one));
        // The jthread joins at the end of each turn, also after continue, so its write cannot run
        // into the next turn's first replace_file.
        const std::jthread game([&] { replace_file(file, two); });
        try {
            write_archive(zip, {{"large.lua", file}});
        } catch (const FileFailure&) {
            // Giving up on a file that changes is allowed; storing a mixture is not.
            continue;
        }
        const auto archive = Archive::open(zip);
        const auto text = archive.read(archive.entries()[0]);
        ASSERT_EQ(text.find_first_not_of(text[0]), text.npos);
    }
}

TEST(Archive, KeepsAFolderWholeAndOthersCanReadIt) {
    const TemporaryFolder place;
    const auto folder = place.path() / "WTF", zip = place.path() / "a.zip";
    const auto large = long_text(5'000'001);
    put(folder / "Account/B/large.lua", large);
    put(folder / "Account/é.txt", "ü");
    put(folder / "Config.wtf", "SET x \"1\"");
    put(folder / "empty", "");
    fs::create_directory(folder / "Nothing");
    // This link leads back to WTF itself. It is listed as a folder without content, since
    // following it would not end.
    fs::create_directory_symlink("../..", folder / "Account/B/up");
    // This link makes no loop, so the files of Account appear a second time below Linked.
    fs::create_directory_symlink("Account", folder / "Linked");
    // A link without a target is left out of the expected names.
    fs::create_symlink("missing", folder / "broken");

    write_archive(zip, items_below(folder));
    const auto archive = Archive::open(zip);
    EXPECT_THAT(names_of(archive),
        ElementsAre("Account/",
            "Account/B/",
            "Account/B/large.lua",
            "Account/B/up/",
            "Account/é.txt",
            "Config.wtf",
            "Linked/",
            "Linked/B/",
            "Linked/B/large.lua",
            "Linked/B/up/",
            "Linked/é.txt",
            "Nothing/",
            "empty"));
    // The indexes here and below follow the sorted list above: 2 is large.lua, 4 is é.txt, 5 is
    // Config.wtf.
    EXPECT_EQ(archive.read(archive.entries()[2]), large);
    archive.extract(archive.entries()[4], place.path() / "out");
    EXPECT_EQ(read_file(place.path() / "out"), "ü");
    EXPECT_THAT(shell("unzip -t " + zip.string()), testing::HasSubstr("No errors detected"));

    const auto bytes = read_file(zip).value();
    write_archive(zip, items_below(folder));
    EXPECT_EQ(read_file(zip), bytes) << "equal folders give equal archives";
    EXPECT_EQ(Archive::of_bytes(bytes).read(archive.entries()[5]), "SET x \"1\"");
}

TEST(Archive, AFewKilobytesCannotFillTheDisk) {
    const TemporaryFolder place;
    const auto zip = place.path() / "a.zip", source = place.path() / "source";
    put(source, "x");
    write_archive(zip, std::vector<ArchiveItem>(5000, {"x", source}));
    const auto bytes = read_file(zip).value();
    EXPECT_TRUE(Archive::of_bytes(bytes).fits_into(place.path()));

    auto large = bytes, shared = bytes;
    for (auto at = bytes.find("PK\1\2"); at != bytes.npos; at = bytes.find("PK\1\2", at + 1)) {
        // Little-endian 0xfffffffe is one less than the value that refers to a 64-bit size. 5,000
        // such entries claim about 21 TB.
        large.replace(at + 24, 4, "\xfe\xff\xff\xff");  // the size that the file claims to have
        shared.replace(at + 42, 4, 4, '\0');            // the place of its data
    }
    EXPECT_FALSE(Archive::of_bytes(large).fits_into(place.path()));
    // All entries now point to offset 0, and opening alone must refuse that, before any read.
    EXPECT_THROW(Archive::of_bytes(shared), DamagedArchive);
}

TEST(Archive, AFailedOneLeavesTheOldOne) {
    const TemporaryFolder place;
    const auto zip = place.path() / "a.zip", source = place.path() / "source";
    put(source, "x");
    put(zip, "old");
    std::vector<ArchiveItem> items(3000, {"x", source});
    // The missing file comes last, after 3,000 good items.
    items.push_back({"y", place.path() / "missing"});
    EXPECT_THROW(write_archive(zip, items), FileFailure);
    EXPECT_EQ(read_file(zip), "old");
    // The two are a.zip and source, so no partly written file stays behind.
    EXPECT_EQ(std::distance(fs::directory_iterator(place.path()), {}), 2);
}

TEST(Archive, MoreEntriesThanTheOldFormatCounts) {
    const TemporaryFolder place;
    const auto zip = place.path() / "a.zip";
    // The old count has 16 bits and ends at 65,535. Equal names are kept as separate entries.
    write_archive(zip, std::vector<ArchiveItem>(70'000, {"folder/", {}}));
    EXPECT_EQ(Archive::open(zip).entries().size(), 70'000);
    EXPECT_THAT(shell("unzip -l " + zip.string() + " | tail -1"), testing::HasSubstr("70000 files"));
}

// A widely used program writes a count of 4,465 for 70,001 files.
TEST(Archive, AnEntryBeyondTheCountIsReadToo) {
    const TemporaryFolder place;
    const auto zip = place.path() / "a.zip";
    write_archive(zip, {{"a/", {}}, {"b/", {}}, {"c/", {}}});
    auto bytes = read_file(zip).value();
    // Changes the low byte of the total count from 3 to 1, while the directory still holds three
    // entries.
    bytes[bytes.find("PK\x05\x06") + 10] = 1;
    EXPECT_THAT(names_of(Archive::of_bytes(bytes)), ElementsAre("a/", "b/", "c/"));
}

TEST(Archive, ADamagedOneIsRefusedAndNeverCrashes) {
    const TemporaryFolder place;
    put(place.path() / "f/a.txt", long_text(3000));
    put(place.path() / "f/b.txt", "b");
    const auto zip = place.path() / "a.zip";
    write_archive(zip, items_below(place.path() / "f"));
    const auto good = read_file(zip).value();

    const auto read_all = [](std::string_view bytes) {
        std::size_t size = 0;
        const auto archive = Archive::of_bytes(bytes);
        for (const auto& entry : archive.entries()) size += archive.read(entry).size();
        return size;
    };
    EXPECT_EQ(read_all(good), 3001);
    // The text in front moves all data by 19 bytes, so the stored offsets no longer count from the
    // start of the input.
    EXPECT_EQ(read_all("something before it" + good), 3001);
    // Every shorter beginning must be refused, the empty one included.
    for (std::size_t size = 0; size < good.size(); ++size)
        EXPECT_THROW(read_all(std::string_view(good).substr(0, size)), DamagedArchive) << size;
    for (std::size_t at = 0; at < good.size(); ++at) {
        auto bytes = good;
        // Inverts all eight bits of one byte. Reading may still succeed, but an exception other
        // than DamagedArchive fails the test.
        bytes[at] = static_cast<char>(bytes[at] ^ 0xff);
        try {
            read_all(bytes);
        } catch (const DamagedArchive&) {
        }
    }
}

// In the archives of some programs, the additional fields of an entry are shorter than their own size says.
TEST(Archive, AnUnknownExtraFieldMayBeCutOff) {
    const TemporaryFolder place;
    put(place.path() / "f/a", "content");
    write_archive(place.path() / "a.zip", items_below(place.path() / "f"));
    auto bytes = read_file(place.path() / "a.zip").value();
    // The field announces 9 bytes but only one follows. The length 5 is given because the text
    // contains a zero byte.
    const std::string_view extra("UT\x09\0\x03", 5);
    const auto entry = bytes.find("PK\x01\x02"), end = bytes.find("PK\x05\x06");
    bytes[entry + 30] = static_cast<char>(extra.size());
    // The directory grows by 5 bytes, so its recorded size must too. This comes before the insert,
    // which would make the position in end stale.
    bytes[end + 12] = static_cast<char>(bytes[end + 12] + extra.size());
    // The extra field belongs after the 46 fixed bytes and the one-letter name.
    bytes.insert(entry + 46 + 1, extra);
    const auto archive = Archive::of_bytes(bytes);
    EXPECT_EQ(archive.read(archive.entries().at(0)), "content");
}
