// Measures what a player with many add-ons has to wait for, and how long other programs take for the same
// work.

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <random>
#include <thread>

#include "../../tests/loopback_server.h"
#include "fingerprint.h"
#include "install.h"
#include "installer.h"
#include "rollback_snapshots.h"
#include "scan.h"
#include "timing.h"
#include "workers.h"

using namespace tallowick;

namespace {

// Builds folders of made-up add-ons below a temporary folder and times fingerprints, scans,
// installs, updates and downloads on them, mostly beside a program such as cat, bsdtar or curl
// doing similar work. main picks the measurements; the two local ones share one folder of 500
// add-ons, and the remote ones need an Outside that is alive, because it answers their requests.
// The texts and textures draw from this one generator with a fixed seed, so what a measurement
// packs also depends on which measurements ran before it.
std::mt19937 randomness(7);

// Text like the code of add-ons: indented lines in which the same names appear again and again.
std::string lua(std::size_t size) {
    static const std::string names[] = {
        "frame", "db.profile", "L[\"Show\"]", "UnitHealth", "tooltip", "self.bars"};
    // The 6 has to stay the number of names above; a larger one would read past the end of the
    // array.
    const auto name = [] { return names[randomness() % 6]; };
    std::string text;
    // The last line is added whole, so the text ends up to one line longer than the size.
    while (text.size() < size) {
        text += std::string(4 * (randomness() % 4), ' ') + "local value" +
                std::to_string(randomness() % 10000) + " = " + name() + "(" + name() + ", " +
                std::to_string(randomness()) + ")\r\n";
    }
    return text;
}

void put(const fs::path& file, const std::string& content) {
    fs::create_directories(file.parent_path());
    // The temporary stream closes at the end of the statement, so the content is written out
    // before anyone reads the file. Binary mode keeps the line ends as they are.
    std::ofstream(file, std::ios::binary) << content;
}

// Makes Addon0, Addon1 and so on, each with its files below Modules and three .toc files of equal
// content. With 500 add-ons, 48 files and 10,000 bytes this gives 240 MB of Lua.
void make_addons(const fs::path& folder, int count, int files, std::size_t size) {
    for (int i = 0; i != count; ++i) {
        const auto name = "Addon" + std::to_string(i);
        std::string toc = "## Interface: 120001, 50503\n## Title: |cff33ff99" + name + "|r\n## Version: 1." +
                          std::to_string(i) + "\n## Author: Someone\n## Notes: Does things\n\n";
        for (int file = 0; file != files; ++file) {
            toc += "Modules\\File" + std::to_string(file) + ".lua\r\n";
            put(folder / name / "Modules" / ("File" + std::to_string(file) + ".lua"), lua(size));
        }
        // For Addon0 these are Addon0.toc, Addon0_Mainline.toc and Addon0_Mists.toc.
        for (const auto* suffix : {"", "_Mainline", "_Mists"})
            put(folder / name / (name + suffix + ".toc"), toc);
    }
}

void measure_fingerprints(const fs::path& addons) {
    std::vector<fs::path> folders(fs::directory_iterator(addons), {});
    const auto ours = best_of(9,
        [&] { in_parallel(folders.size(), [&](std::size_t i) { compute_folder_fingerprint(folders[i]); }); });
    // The yardstick only reads the bytes and throws them away, without computing anything from
    // them.
    const auto cat =
        best_of(9, [&] { run("find " + addons.native() + " -type f -exec cat {} + > /dev/null"); });
    // Lives outside the timed work, so later rounds can use what the first one left in it. Created
    // inside, it would start empty each time.
    KnownFingerprints known;
    const auto again =
        best_of(9, [&] { in_parallel(folders.size(), [&](std::size_t i) { known.of(folders[i]); }); });
    // The counts in the label are fixed text. They have to change together with the call of
    // make_addons in main.
    std::printf("fingerprints of 500 add-ons, 240 MB: %.3f s, again %.3f s, cat %.3f s\n", ours, again, cat);
}

// Records the add-ons from first up to but not including end as installed from one provider. The
// range 0 to 250 covers Addon0 to Addon249.
void track(AppStore& store, const WowClient& client, Provider provider, int first, int end) {
    store.update_state([&](PersistedState& state) {
        for (int i = first; i != end; ++i) {
            const auto id = std::to_string(i);
            // For number 5, GitHub gets the id owner/addon5 and other providers get 5. The folder
            // is Addon5 in both cases, which has to match the names from make_addons.
            client_list(state, client.addonsPath)
                .push_back({.provider = provider,
                    .externalId = provider == Provider::git_hub ? "owner/addon" + id : id,
                    .installedFileId = id,
                    .folders = {"Addon" + id}});
        }
    });
}

// Expects that home/AddOns has been filled already. Only the state in the store is added here.
void measure_scan(const fs::path& home) {
    AppStore store(home);
    HttpClient http("bench");
    Catalogues catalogues{store, http};
    KnownFingerprints fingerprints;
    const WowClient client{.flavor = Flavor::retail, .addonsPath = home / "AddOns"};
    track(store, client, Provider::curse_forge, 0, 250);
    // The last argument is false here and true in measure_remote_scan. main runs this one before
    // Outside has pointed the services at its own server.
    const auto time =
        best_of(15, [&] { scan_installed_addons(store, catalogues, fingerprints, client, false); });
    std::printf("scan of 500 add-ons, half of them tracked: %.1f ms\n", 1000 * time);
}

// Bytes from 0 to 199 in random order hold about 7.6 bits each, so packing saves less than a
// twentieth. This stands for files that hardly shrink.
std::string texture(std::size_t size) {
    std::string bytes(size, '\0');
    for (auto& byte : bytes) byte = static_cast<char>(randomness() % 200);
    return bytes;
}

void measure_install(const fs::path& place) {
    make_addons(place / "source", 1, 60, 30'000);
    for (int i = 0; i != 4000; ++i) {
        // File 61 goes to Part1/61. Even numbers become textures and odd ones text, which makes
        // 2,000 files of 100 KB and 2,000 of 40 KB, about 280 MB before packing.
        const auto file = place / "source/Addon0" / ("Part" + std::to_string(i % 60)) / std::to_string(i);
        put(file, i % 2 == 0 ? texture(100'000) : lua(40'000));
    }
    const auto zip = place / "addon.zip", addons = place / "AddOns", other = place / "bsdtar";
    write_archive(zip, items_below(place / "source"));
    AppStore store(place);
    // Opens the archive anew in each round, so reading its list of entries counts too. The local
    // archive has to outlive the call, which gets only a pointer to it.
    const auto install = [&] {
        const auto archive = Archive::open(zip);
        change_addon_folders(store, addons, {.archive = &archive, .plan = plan_install(archive.entries())});
    };
    const auto first = best_of(5, install, [&] { fs::remove_all(addons); });
    // Needs the add-on that the rounds above left behind. The extra file is not in the archive, so
    // the installed folder differs from what is about to be installed.
    const auto update = best_of(5, install, [&] { put(addons / "Addon0/Edited.lua", ""); });
    const auto bsdtar = best_of(
        5,
        [&] { run("bsdtar -xf " + zip.native() + " -C " + other.native()); },
        [&] { fs::remove_all(other), fs::create_directories(other); });
    std::printf("installing %ju MB, 4,000 files: %.2f s, over an older version %.2f s, bsdtar %.2f s\n",
        fs::file_size(zip) / 1'000'000,
        first,
        update,
        bsdtar);
    // Works on the add-on that the last update left in place, so it has to come after the
    // installs.
    const auto snapshot = best_of(5, [&] { keep_taken(store, addons, {.snapshot = "snapshot.zip"}); });
    // The old zip1.zip has to go before each round, because zip would otherwise update the
    // existing archive instead of writing a new one.
    const auto zip1 = best_of(
        2,
        [&] { run("cd " + addons.native() + " && zip -1 -q -r ../zip1.zip Addon0"); },
        [&] { fs::remove(place / "zip1.zip"); });
    std::printf("its rollback snapshot: %.2f s, zip -1 %.2f s\n", snapshot, zip1);
}

// Stand-ins for the catalogues. Each answer takes 100 ms. CurseForge has one add-on; `archive` is its newest
// file.
class Outside {
public:
    // Writes a file that gives each service an address on this server, and names it in the
    // environment. The service's name is the start of the path, by which answer can tell the
    // services apart.
    explicit Outside(const fs::path& place) {
        std::map<std::string, std::string> services;
        for (const std::string name :
            {"curseforge", "curseforge_keys", "github_api", "wowinterface", "tukui"}) {
            services[name] = address("/" + name);
        }
        put(place / "services.json", write_json(services));
        ::setenv("TALLOWICK_SERVICES", (place / "services.json").c_str(), 1);
    }

    std::string address(std::string_view path) const { return server_.address(path); }

    // Sent as it is at the time of the request, so a measurement has to set it before it
    // downloads.
    std::string archive;

private:
    std::string answer(const std::string& request) const {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        // Looks only at the request line. A path that is missing gives npos, which is never less
        // than the other position, and one that first appears in a header comes after the line
        // end; both count as no.
        const auto has = [&](const char* path) { return request.find(path) < request.find('\n'); };
        if (has("/archive")) return LoopbackServer::answer(200, archive);
        // The order matters: /v1/mods/7/files/9 also contains /v1/mods/7, so the file is tested
        // first. The space in "/v1/mods " matches only a path that ends there. Whatever is left
        // gets an empty list.
        return LoopbackServer::answer(200,
            has("/curseforge_keys") ? R"({"token": "key"})"
            : has("/fingerprints/") ? R"({"data": {"exactMatches": []}})"
            : has("/files/9")       ? "{\"data\": " + file_ + "}"
            : has("/v1/mods/7")     ? "{\"data\": " + project_ + "}"
            : has("/v1/mods ")      ? "{\"data\": [" + project_ + "]}"
            : has("/github_api/")   ? R"({"tag_name": "2", "html_url": "", "assets": [
                {"name": "a.zip", "browser_download_url": "a"}]})"
                                    : R"({"data": []})");
    }

    // Members are initialized in this order, and it has to stay: file_ needs the server's address
    // and project_ contains file_. The handler keeps a pointer to this object, so it must not be
    // copied or moved.
    LoopbackServer server_{[this](const std::string& request) { return answer(request); }};
    const std::string file_ = R"({"id": 9, "modId": 7, "displayName": "2", "fileName": "a.zip",
        "releaseType": 1, "fileDate": "", "downloadUrl": ")" +
                              address("/archive") + R"("})";
    const std::string project_ = R"({"id": 7, "name": "Addon", "slug": "addon", "latestFilesIndexes": [
        {"gameVersion": "12.1.5", "fileId": 9, "filename": "a.zip", "releaseType": 1, "gameVersionTypeId": 517}],
        "latestFiles": [)" + file_ +
                                 "]}";
};

void measure_remote_scan(const fs::path& home) {
    make_addons(home / "AddOns", 300, 5, 5'000);
    AppStore store(home);
    const WowClient client{.flavor = Flavor::retail, .addonsPath = home / "AddOns"};
    track(store, client, Provider::git_hub, 0, 20);
    // Together with the 20 above, Addon0 to Addon199 are tracked, which leaves 100 of the 300
    // unknown.
    track(store, client, Provider::curse_forge, 20, 200);
    const auto time = best_of(3, [&] {
        // Client, catalogues and fingerprints are new in each round, so no round profits from
        // answers that an earlier one kept in them. The store stays.
        HttpClient http("bench");
        Catalogues catalogues{store, http};
        KnownFingerprints fingerprints;
        scan_installed_addons(store, catalogues, fingerprints, client, true);
    });
    std::printf("remote scan of 300 add-ons, 20 from GitHub, 100 not tracked: %.2f s\n", time);
}

// Updates all add-ons in the same way as the page: first a check, then eight updates at a time.
void measure_update_all(Outside& outside, const fs::path& home) {
    make_addons(home / "source", 1, 60, 30'000);
    write_archive(home / "a.zip", items_below(home / "source"));
    outside.archive = *read_file(home / "a.zip");

    constexpr std::size_t count = 100;
    std::vector<WowClient> clients(count);  // so that each add-on has a folder of its own
    for (std::size_t i = 0; i != count; ++i) {
        clients[i].addonsPath = home / "clients" / std::to_string(i);
        fs::create_directories(clients[i].addonsPath);
    }
    AppStore store(home);
    const Events events([](std::string_view, std::string) {});
    const WowClient checked{.flavor = Flavor::retail, .addonsPath = home / "AddOns"};
    make_addons(home / "AddOns", 8, 1, 100);
    // Outside knows only project 7, so only Addon7 is tracked, and eight add-ons are needed to
    // have one of that number. Its installed file is recorded as 7, while the newest one is 9.
    track(store, checked, Provider::curse_forge, 7, 8);
    HttpClient http("bench");
    std::optional<Catalogues> catalogues;
    // Runs before a round of updates and gives it fresh catalogues that have just been through a
    // scan. The updates dereference them, so they cannot run without it.
    const auto check = [&] {
        KnownFingerprints fingerprints;
        catalogues.reset();
        catalogues.emplace(store, http);
        scan_installed_addons(store, *catalogues, fingerprints, checked, true);
    };
    const auto update = [&](std::size_t i) {
        install_addon(store, *catalogues, events, clients[i], {Provider::curse_forge, "7", "9"});
    };
    // Eight at a time, like --parallel-max 8 and xargs -P 8 below, to keep the comparison even.
    const auto ours = best_of(3, [&] { in_parallel(count, update, 8); }, check);
    // curl itself expands [1-100] into a hundred addresses and puts the number in place of #1,
    // giving 1.zip to 100.zip. The number follows a question mark, so the server still finds the
    // path.
    const auto fetch = [&](const char* path) {
        run("cd " + home.native() + " && curl -s -Z --parallel-immediate --parallel-max 8 -o '#1.zip' '" +
            outside.address(path) + "?[1-100]' 2>/dev/null");
    };
    // Makes two requests for each add-on, first the file's record and then the archive. The second
    // overwrites the first under the same name, so bsdtar finds archives.
    const auto others = best_of(3, [&] {
        fetch("/curseforge/v1/mods/7/files/9");
        fetch("/archive");
        run("cd " + home.native() +
            " && seq 100 | xargs -P 8 -I{} sh -c 'mkdir -p x{} && bsdtar -xf {}.zip -C x{}'");
    });
    std::printf("updating 100 add-ons of 1.8 MB: %.2f s, curl -Z and bsdtar %.2f s\n", ours, others);
}

void measure_download(Outside& outside) {
    outside.archive.assign(185'000'000, 'x');
    HttpClient http("bench");
    // The limit of 512 MB leaves room for the body of 185 MB. Both times include the 100 ms that
    // the server waits before it answers.
    const auto ours =
        best_of(5, [&] { http.send({.url = outside.address("/archive"), .largestBody = 512 << 20}); });
    const auto curl = best_of(5, [&] { run("curl -s -o /dev/null " + outside.address("/archive")); });
    std::printf("downloading 185 MB: %.2f s, curl %.2f s\n", ours, curl);
}

}  // namespace

// Measures everything, or only what its argument names.
int main(int count, char** arguments) {
    // Without an argument, count is 1 and arguments[1] is not looked at. An unknown name measures
    // nothing.
    const auto wanted = [&](std::string_view name) { return count == 1 || arguments[1] == name; };
    const TemporaryFolder place;
    if (wanted("local")) {
        make_addons(place.path() / "many/AddOns", 500, 48, 10'000);
        measure_fingerprints(place.path() / "many/AddOns");
        measure_scan(place.path() / "many");
        fs::remove_all(place.path() / "many");
    }
    if (wanted("install")) measure_install(place.path() / "one");
    Outside outside(place.path());
    if (wanted("remote")) measure_remote_scan(place.path() / "remote");
    if (wanted("updates")) measure_update_all(outside, place.path() / "updates");
    if (wanted("download")) measure_download(outside);
}
