/*
 * Lists the programs that the player added to Heroic and starts them through its addresses. The
 * library gives the names and executables, and a settings file for each program adds the prefix
 * and arguments. Missing files or values become empty texts.
 */
#include "launcher.h"
#include "record.h"
#include "url.h"

namespace tallowick {
namespace {

// A program that the player added to Heroic.
struct HeroicProgram {
    struct Install {
        std::string executable;
    };
    std::string app_name;
    Install install;
};
constexpr auto describe(Type<HeroicProgram::Install>) {
    return record(field<&HeroicProgram::Install::executable>(mayBeNull));
}
constexpr auto describe(Type<HeroicProgram>) {
    return record(field<&HeroicProgram::app_name>, field<&HeroicProgram::install>(mayBeNull));
}

struct HeroicLibrary {
    std::vector<HeroicProgram> games;
};
constexpr auto describe(Type<HeroicLibrary>) { return record(field<&HeroicLibrary::games>(mayBeNull)); }

std::string text_in(const JsonValue* settings, const char* key) {
    const auto* value = settings ? settings->find(key) : nullptr;
    return value && value->text() ? *value->text() : std::string();
}

std::vector<LauncherEntry> entries(const LauncherFolders& folders) {
    const auto heroic = folders.config / "heroic";
    const auto library = read_file(heroic / "sideload_apps/library.json").value_or("");
    std::vector<LauncherEntry> entries;
    // Looping over a member of the temporary library keeps the whole library alive until the loop
    // ends.
    for (const auto& [name, install] :
        try_read_json<HeroicLibrary>(library).value_or(HeroicLibrary()).games) {
        // The name becomes a part of the settings file's path, so it must not lead to another
        // folder.
        if (!is_plain_name(name)) continue;
        // The file of a program's settings has them under the program's name, beside other data.
        const auto file = read_file(heroic / "GamesConfig" / (name + ".json")).value_or("");
        const auto all = try_read_json<JsonValue>(file).value_or(JsonValue());
        // An executable chosen in the settings takes the place of the library's.
        const auto chosen = text_in(all.find(name), "targetExe");
        entries.push_back({.prefix = text_in(all.find(name), "winePrefix"),
            .command = (chosen.empty() ? install.executable : chosen) + " " +
                       text_in(all.find(name), "launcherArgs"),
            .key = name});
    }
    return entries;
}

std::vector<std::string> arguments(
    const LauncherFolders&, const LauncherEntry& entry, const WindowsProgram&) {
    // The address must stay last, because start gives the last argument to the desktop if it does
    // not find Heroic. Encoding keeps an "&" in the name from ending the parameter.
    return {"--no-gui", "heroic://launch?appName=" + percent_encode(entry.key) + "&runner=sideload"};
}

}  // namespace

const Launcher heroic = {"Heroic", "heroic", "com.heroicgameslauncher.hgl", {}, entries, arguments};

}  // namespace tallowick
