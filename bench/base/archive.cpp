// Measures packing and unpacking of a folder, and for comparison the programs that a player would otherwise
// use.

#include "archive.h"

#include <chrono>
#include <cstdio>
#include <fstream>
#include <random>

#include "timing.h"
#include "workers.h"

using namespace tallowick;

namespace {

// Makes three folders of different shape and compares packing with zip and unpacking with bsdtar.
// The first two, many small files and one huge file, go through compare_backup; the third, a mix
// of text and textures, is packed once and then unpacked by compare_extraction. The generator has
// a fixed seed and all content comes from it, so a change in the order of the calls changes the
// files.
std::mt19937 randomness(7);
// Gives 0 to limit - 1. The limit must not be 0.
std::uint32_t below(std::uint32_t limit) { return randomness() % limit; }

// Text like the tables in add-ons: the words repeat, the numbers do not.
std::string saved_variables(std::size_t size) {
    // Made once, at the first call: 4,000 words of 3 to 11 letters. Later calls share them, so the
    // same words return across files.
    static const auto words = [] {
        std::vector<std::string> words(4000);
        for (auto& word : words)
            for (auto letters = 3 + below(9); letters > 0; --letters)
                word += static_cast<char>('a' + below(26));
        return words;
    }();
    const auto word = [] { return words[below(words.size())]; };
    std::string text;
    while (text.size() < size) {
        switch (below(3)) {
            case 0:
                text += "\t\t[\"" + word() + "\"] = " + std::to_string(below(100000)) + ",\n";
                break;
            case 1:
                text += "\t\t\t\"item:" + std::to_string(below(200000)) +
                        "::::::::80:" + std::to_string(below(1500)) + "\",\n";
                break;
            default:
                text += "\t},\n\t[\"" + word() + " - " + word() + "\"] = {\n";
        }
    }
    return text;
}

std::string texture(std::size_t size) {
    std::string bytes(size, '\0');
    for (auto& byte : bytes) byte = static_cast<char>(below(200));
    return bytes;
}

void put(const fs::path& file, const std::string& content) {
    fs::create_directories(file.parent_path());
    std::ofstream(file) << content;
}

void compare_backup(const char* name, const fs::path& folder) {
    // The archives lie beside the folder, as in many.ours.zip, so that neither program packs them
    // as well.
    const auto ours = folder.string() + ".ours.zip", theirs = folder.string() + ".theirs.zip";
    const double time = best_of(3, [&] { write_archive(ours, items_below(folder)); });
    // zip would update an archive that exists already, so the old one is removed first.
    const double other = best_of(
        3, [&] { run("rm -f " + theirs + "; cd " + folder.string() + " && zip -6 -q -r " + theirs + " ."); });
    // The factor is their time divided by ours: 2 s against 6 s prints 3.0. A size below 1 means
    // that our archive is smaller.
    std::printf("%-34s %6.2f s, zip -6 %6.2f s: %4.1f times as fast, %.3f of the size\n",
        name,
        time,
        other,
        other / time,
        double(fs::file_size(ours)) / double(fs::file_size(theirs)));
}

// Creates all folders first, one after the other, because the files are then unpacked in parallel
// and in no fixed order.
void extract_all(const Archive& archive, const fs::path& place) {
    for (const auto& entry : archive.entries())
        if (entry.is_folder()) fs::create_directories(place / entry.name);
    in_parallel(archive.entries().size(), [&](std::size_t index) {
        const auto& entry = archive.entries()[index];
        if (!entry.is_folder()) archive.extract(entry, place / entry.name);
    });
}

void compare_extraction(const fs::path& zip, const fs::path& place) {
    const auto clear = [&] { fs::remove_all(place), fs::create_directory(place); };
    double time = 0, other = 0;
    // The two take turns, so that a busy moment of the computer does not hit only one of them.
    for (int turn = 0; turn < 3; ++turn) {
        const auto once = [&](const std::function<void()>& work) {
            // Emptying the folder stays outside the measured time.
            clear();
            const auto start = std::chrono::steady_clock::now();
            work();
            return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        };
        const double own = once([&] { extract_all(Archive::open(zip), place); });
        const double tar = once([&] { run("bsdtar -xf " + zip.string() + " -C " + place.string()); });
        // The first turn sets the value. The initial 0 would otherwise remain the minimum.
        time = turn == 0 ? own : std::min(time, own);
        other = turn == 0 ? tar : std::min(other, tar);
    }
    std::printf("%-34s %6.2f s, bsdtar %6.2f s: %4.1f times as fast\n",
        "extracting an add-on archive",
        time,
        other,
        other / time);
}

}  // namespace

int main() {
    const TemporaryFolder place;
    const auto many = place.path() / "many", one = place.path() / "one", addons = place.path() / "addons";
    // Sizes from 2,000 to 77,999 bytes average about 40 KB, which makes 200 MB in 40 folders.
    for (int i = 0; i < 5000; ++i)
        put(many / "Account" / std::to_string(i % 40) / (std::to_string(i) + ".lua"),
            saved_variables(2000 + below(76'000)));
    put(one / "Account/huge.lua", saved_variables(200'000'000));
    for (int i = 0; i < 50; ++i) put(one / (std::to_string(i) + ".lua"), saved_variables(20'000));
    // 2,000 textures of 90 KB and 2,000 texts of 60 KB, 300 MB before packing.
    for (int i = 0; i < 4000; ++i)
        put(addons / std::to_string(i % 60) / std::to_string(i),
            i % 2 ? texture(90'000) : saved_variables(60'000));

    compare_backup("5,000 files, 200 MB", many);
    compare_backup("one file of 200 MB", one);
    write_archive(place.path() / "addons.zip", items_below(addons));
    std::printf("archive of %ju MB\n", fs::file_size(place.path() / "addons.zip") / 1'000'000);
    compare_extraction(place.path() / "addons.zip", place.path() / "out");
}
