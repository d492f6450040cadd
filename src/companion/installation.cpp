#include "installation.h"

#include <algorithm>
#include <map>

#include "archive.h"
#include "build_info.h"
#include "build_settings.h"
#include "clock.h"
#include "companion_files.h"
#include "digest.h"
#include "failure.h"
#include "files.h"
#include "minisign.h"
#include "new_file.h"
#include "services.h"
#include "text.h"
#include "version.h"

namespace tallowick {
namespace {

constexpr std::string_view core = companionFolders[0];
constexpr std::string_view coreContents = "TallowickCompanion.toc";

// The program writes this file later. Until then the add-on loads the one that is here.
struct Stub {
    std::string_view path, text;
};
constexpr Stub stubs[] = {
    {"TallowickCompanion_Codex/TallowickCodexQueue.lua",
        "TallowickCodexQueue = TallowickCodexQueue or nil\n"},
    {"TallowickCompanion_Codex/TallowickCodexLedger.lua",
        "TallowickCodexLedger = TallowickCodexLedger or nil\n"},
};

// Older versions had the guide's files in this place.
constexpr std::string_view formerFiles[] = {
    "TallowickCompanion/TallowickGuideData.lua", "TallowickCompanion/TallowickGuideSync.lua"};

// If one of these is missing, the installation is incomplete.
constexpr std::string_view neededFiles[] = {"TallowickCompanion/TallowickCompanion.lua",
    "TallowickCompanion_Cooldowns/Cooldowns.lua",
    "TallowickCompanion_Guide/Guide.lua",
    "TallowickCompanion_Codex/Codex.lua"};

// The core's `.toc` file has the interface versions for which the add-on is made, and the modules get the
// same ones. The game does not load add-ons that it considers out of date.
constexpr std::string_view versionMark = "## Version:", interfaceMark = "## Interface:";

bool is_contents(const CompanionFile& file) { return file.name.ends_with(".toc"); }

std::optional<std::string> read_directive(std::string_view text, std::string_view mark) {
    for (const auto line : lines_of(text)) {
        const auto value = line.starts_with(mark) ? trim(line.substr(mark.size())) : "";
        if (!value.empty()) return std::string(value);
    }
    return std::nullopt;
}

std::string stamp_directive(std::string_view text, std::string_view mark, std::string_view value) {
    const auto stamp = std::string(mark) + " " + std::string(value) + "\n";
    std::string stamped;
    bool isStamped = false;
    for (const auto line : lines_of(text)) {
        if (line.starts_with(mark)) {
            stamped += stamp;
            isStamped = true;
        } else {
            stamped.append(line) += '\n';
        }
    }
    return isStamped ? stamped : stamped + stamp;
}

std::string interfaces_of(const std::vector<CompanionFile>& files) {
    const auto contents = std::ranges::find(files, coreContents, &CompanionFile::name);
    return contents == files.end() ? "" : read_directive(contents->bytes, interfaceMark).value_or("");
}

// The numbers of a list, followed by those of another list that it does not have.
std::string join_interfaces(std::string_view list, std::string_view more) {
    std::vector<std::string> joined;
    for (const auto numbers : {list, more}) {
        for (const auto number : split(numbers, ',')) {
            const std::string trimmed(trim(number));
            if (!trimmed.empty() && std::ranges::find(joined, trimmed) == joined.end())
                joined.push_back(trimmed);
        }
    }
    return join(joined, ", ");
}

// The game may be newer than the companion. So the game's own number is always added.
std::string with_interface_of(const WowClient& client, std::string_view interfaces) {
    return join_interfaces(interfaces, installed_interface(client.path, client.flavor).value_or(""));
}

std::vector<CompanionFile> own_files() {
    std::vector<CompanionFile> files;
    for (const auto& file : companion_files()) {
        const auto pieces = split(file.path.substr(1), '/');
        files.push_back({std::string(pieces[0]), std::string(pieces[1]), std::string(file.bytes)});
    }
    return files;
}

// The core's `.toc` file has the installed version, so it is written last. If an installation is interrupted,
// the old version is still there and the installation is repeated.
void write_files(std::vector<CompanionFile> files, const WowClient& client, std::string_view version) {
    const fs::path addons = client.addonsPath;
    const auto interfaces = with_interface_of(client, interfaces_of(files));
    std::ranges::stable_sort(files, {}, [](const CompanionFile& file) {
        return std::pair(is_contents(file), file.folder == core);
    });
    for (auto& file : files) {
        const auto folder = addons / file.folder;
        std::error_code error;
        fs::create_directories(folder, error);
        if (error) throw Failure("Failed creating " + file.folder + " folder: " + error.message());
        remove_unfinished_files(folder);
        if (is_contents(file)) {
            file.bytes = stamp_toc_version(stamp_directive(file.bytes, interfaceMark, interfaces), version);
        }
        error = replace_file(folder / file.name, file.bytes);
        if (error) throw Failure("Failed writing " + file.folder + "/" + file.name + ": " + error.message());
    }
    for (const auto& stub : stubs) {
        std::error_code ignored;
        if (!fs::is_regular_file(addons / stub.path, ignored)) replace_file(addons / stub.path, stub.text);
    }
    for (const auto& former : formerFiles) {
        std::error_code ignored;
        fs::remove(addons / former, ignored);
    }
}

// Adds missing interface versions to an installed companion and changes nothing else. Returns whether there
// were any. If a module cannot be written, it is tried again next time.
bool add_interfaces(const WowClient& client, std::string_view wanted) {
    bool isChanged = false;
    for (const auto& module : companionFolders) {
        const auto file = fs::path(client.addonsPath) / module / (std::string(module) + ".toc");
        const auto text = read_file(file);
        const auto named = text ? read_directive(*text, interfaceMark) : std::nullopt;
        if (!named) continue;
        const auto interfaces = join_interfaces(*named, wanted);
        if (interfaces == join_interfaces(*named, "")) continue;
        isChanged |= !replace_file(file, stamp_directive(*text, interfaceMark, interfaces));
    }
    return isChanged;
}

const ArchiveEntry* find_entry(const Archive& archive, std::string_view name) {
    const auto found = std::ranges::find(archive.entries(), name, &ArchiveEntry::name);
    return found == archive.entries().end() ? nullptr : &*found;
}

// Each line has a digest, two blanks and a path, like the output of sha256sum. Returns nothing if the
// signature is not valid.
std::map<std::string, std::string, std::less<>> read_sums(
    const Archive& archive, std::string_view releaseKey) {
    std::map<std::string, std::string, std::less<>> sums;
    const auto* list = find_entry(archive, "SHA256SUMS");
    const auto* signature = find_entry(archive, "SHA256SUMS.minisig");
    if (!list || !signature) return sums;
    const auto text = archive.read(*list);
    if (!is_signed(text, archive.read(*signature), releaseKey)) return sums;
    for (const auto line : split(text, '\n')) {
        const auto words = split_words(line);
        if (words.size() == 2) sums.emplace(words[1], words[0]);
    }
    return sums;
}

std::optional<std::vector<CompanionFile>> download(HttpClient& http, std::string_view version) {
    if (releaseKey.empty()) return std::nullopt;  // without a key, the signature could not be checked
    HttpRequest request;
    request.url = service_address(Service::downloads) + "/latest/download/TallowickCompanion.zip";
    request.query = {{"t", std::to_string(unix_time_secs())}};
    request.headers = {{"User-Agent", "Tallowick/" + std::string(version)}, {"Cache-Control", "no-cache"}};
    try {
        const auto answer = http.send(std::move(request));
        return answer.ok() ? unpack_companion(answer.body, releaseKey) : std::nullopt;
    } catch (const HttpFailure&) {
        return std::nullopt;
    }
}

}  // namespace

std::optional<std::vector<CompanionFile>> unpack_companion(
    std::string_view bytes, std::string_view releaseKey) {
    try {
        const auto archive = Archive::of_bytes(bytes);
        const auto sums = read_sums(archive, releaseKey);
        std::vector<CompanionFile> files;
        std::string version;
        bool hasGuide = false;
        for (const auto& entry : archive.entries()) {
            const auto pieces = split(entry.name, '/');
            if (pieces.size() != 2 ||
                std::ranges::find(companionFolders, pieces[0]) == companionFolders.end())
                continue;
            if (!is_plain_name(pieces[1])) continue;
            const auto sum = sums.find(entry.name);
            // Must be checked before unpacking, which could take any amount of memory.
            if (sum == sums.end()) return std::nullopt;
            auto content = archive.read(entry);
            if (sum->second != sha256_hex(content)) return std::nullopt;
            if (pieces[0] == core && pieces[1] == coreContents)
                version = read_toc_version(content).value_or("");
            hasGuide = hasGuide || pieces[0] == "TallowickCompanion_Guide";
            files.push_back({std::string(pieces[0]), std::string(pieces[1]), std::move(content)});
        }
        if (!hasGuide || !is_newer_version(programVersion, version)) return std::nullopt;
        return files;
    } catch (const DamagedArchive&) {
        return std::nullopt;
    }
}

void install_companion(HttpClient& http, const WowClient& client, std::string_view version) {
    if (const auto error = create_addons_folder(client.addonsPath))
        throw Failure("Failed creating AddOns directory: " + error.message());
    auto newer = download(http, version);
    write_files(newer ? std::move(*newer) : own_files(), client, version);
}

void write_companion_files(const WowClient& client, std::string_view version) {
    write_files(own_files(), client, version);
}

bool is_companion_installed(const WowClient& client) {
    std::error_code error;
    return fs::is_regular_file(fs::path(client.addonsPath) / core / coreContents, error);
}

void add_companion_files(FileStamps& stamps, const WowClient& client) {
    const fs::path addons = client.addonsPath;
    stamps.add(addons / core / coreContents);
    for (const auto& file : neededFiles) stamps.add(addons / file);
    stamps.add(build_info_file(client.path));
}

bool ensure_companion_current(const WowClient& client, std::string_view version) {
    if (!is_companion_installed(client)) return false;
    const fs::path addons = client.addonsPath;
    const auto contents = read_file(addons / core / coreContents).value_or("");
    const auto installed = is_utf8(contents) ? read_toc_version(contents) : std::nullopt;
    const bool complete = std::ranges::all_of(neededFiles, [&](std::string_view file) {
        std::error_code missing;
        return fs::is_regular_file(addons / file, missing);
    });
    if (complete && installed && !is_newer_version(*installed, programVersion))
        return add_interfaces(client, with_interface_of(client, interfaces_of(own_files())));
    try {
        write_companion_files(client, version);
        return true;
    } catch (const Failure&) {
        return false;
    }
}

std::optional<std::string> read_toc_version(std::string_view text) {
    return read_directive(text, versionMark);
}

std::string stamp_toc_version(std::string_view text, std::string_view version) {
    return stamp_directive(text, versionMark, version);
}

}  // namespace tallowick
