#pragma once

#include <string>

#include "flavors.h"
#include "record.h"

namespace tallowick {

// One flavor folder of a game installation; most commands act on one.
struct WowClient {
    std::string id;  // the same text as addonsPath
    std::string name;
    Flavor flavor = Flavor::unknown;
    std::string flavorDir;
    std::string path;
    std::string addonsPath;
    bool manual = false;  // found under a folder that the player added
};

constexpr auto describe(Type<WowClient>) {
    return record("WowClient",
        field("id", &WowClient::id),
        field("name", &WowClient::name),
        field("flavor", &WowClient::flavor),
        field("flavorDir", &WowClient::flavorDir),
        field("path", &WowClient::path),
        field("addonsPath", &WowClient::addonsPath),
        field("manual", &WowClient::manual));
}

}  // namespace tallowick
