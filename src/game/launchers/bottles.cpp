#include "launcher.h"
#include "yaml.h"

namespace tallowick {
namespace {

std::vector<LauncherEntry> entries(const LauncherFolders& folders) {
    const auto data = folders.data / "bottles";
    std::vector<fs::path> parents = {data / "bottles"};
    const auto settings = read_file(data / "data.yml").value_or("");
    if (const auto own = yaml_text(settings, {"custom_bottles_path"})) parents.push_back(folder_named(*own));

    std::vector<LauncherEntry> entries;
    for (const auto& parent : parents) {
        for (const auto& child : folders.list(parent)) {
            // If the player moved a bottle, only a small file with its new path is left here.
            const auto sign = read_file(child.path() / "placeholder.yml").value_or("");
            const fs::path bottle = yaml_text(sign, {"Path"}).value_or(child.path());
            if (folders.silent.hold(bottle)) continue;
            const auto name = yaml_text(read_file(bottle / "bottle.yml").value_or(""), {"Name"});
            if (name) entries.push_back({.prefix = bottle, .key = *name, .startsAny = true});
        }
    }
    return entries;
}

std::vector<std::string> arguments(
    const LauncherFolders&, const LauncherEntry& entry, const WindowsProgram& program) {
    return {"run", "-b", entry.key, "-e", program.path, "--", program.argument};
}

}  // namespace

const Launcher bottles = {
    "Bottles", "bottles-cli", "com.usebottles.bottles", "bottles-cli", entries, arguments};

}  // namespace tallowick
