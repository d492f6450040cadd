#pragma once

#include <gmock/gmock.h>

#include <cstdlib>

#include "discovery.h"
#include "write_file.h"

namespace tallowick {

// A home folder with a Wine prefix. The prefix's drive D: is another disk.
class PlayersHome : public testing::Test {
protected:
    PlayersHome() {
        for (const auto* name : {"WINEPREFIX", "XDG_CONFIG_HOME", "XDG_DATA_HOME"}) ::unsetenv(name);
        ::setenv("HOME", home.path().c_str(), 1);
        make_prefix(prefix);
        fs::create_directories(home.path() / "disk");
        fs::create_symlink(home.path() / "disk", prefix / "dosdevices/d:");
    }

    static void make_prefix(const fs::path& folder) {
        fs::create_directories(folder / "dosdevices");
        fs::create_directories(folder / "drive_c");
        fs::create_symlink("../drive_c", folder / "dosdevices/c:");
        fs::create_symlink("/", folder / "dosdevices/z:");
    }

    static std::vector<std::string> names(const std::vector<WowClient>& clients) {
        std::vector<std::string> names;
        for (const auto& client : clients) names.push_back(client.name);
        return names;
    }

    const TemporaryFolder home;
    const fs::path prefix = home.path() / "Games/battlenet";
};

// The file in which Battle.net lists the installed games.
constexpr auto productDatabase = "drive_c/ProgramData/Battle.net/Agent/product.db";

// The content of that file, with the game in this folder.
inline std::string product_database(const std::string& windowsPath) {
    const auto field = [](char number, const std::string& value) {
        return std::string{static_cast<char>(number << 3 | 2), static_cast<char>(value.size())} + value;
    };
    const auto settings = field(1, windowsPath) + field(2, "eu");
    return field(1, field(1, "wow") + field(2, "wow") + field(3, settings));
}

}  // namespace tallowick
