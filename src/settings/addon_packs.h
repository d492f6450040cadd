#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "flavor.h"
#include "tracked_addons.h"

namespace tallowick {

// An add-on in a list that players share.
struct ExportedAddonEntry {
    Provider provider = Provider::local;
    std::string externalId;
    std::string name;
};

constexpr auto describe(Type<ExportedAddonEntry>) {
    return record(field<&ExportedAddonEntry::provider>,
        field<&ExportedAddonEntry::externalId>,
        field<&ExportedAddonEntry::name>);
}

// A list of add-ons with a name. The player keeps it, and may have published it or downloaded it from the
// server.
struct CustomAddonPack {
    std::string id;
    std::string name;
    std::string tagline;
    Flavor flavor = Flavor::unknown;
    std::vector<ExportedAddonEntry> addons;
    std::optional<std::string> serverId;
    std::optional<std::string> author;
    std::optional<std::string> version;
    std::vector<std::string> tags;
    std::optional<std::uint64_t> downloads;
    std::optional<std::uint64_t> updatedAt;
};

constexpr auto describe(Type<CustomAddonPack>) {
    return record(field<&CustomAddonPack::id>,
        field<&CustomAddonPack::name>,
        field<&CustomAddonPack::tagline>(or_default),
        field<&CustomAddonPack::flavor>,
        field<&CustomAddonPack::addons>,
        field<&CustomAddonPack::serverId>(left_out),
        field<&CustomAddonPack::author>(left_out),
        field<&CustomAddonPack::version>(left_out),
        field<&CustomAddonPack::tags>(or_default | left_out),
        field<&CustomAddonPack::downloads>(left_out),
        field<&CustomAddonPack::updatedAt>(left_out));
}

}  // namespace tallowick
