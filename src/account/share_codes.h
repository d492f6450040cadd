#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "addon_packs.h"

namespace tallowick {

// A list of add-ons in the form in which players share it. It has enough data to find the same add-ons again.
struct ExportedAddonPack {
    std::uint32_t version = 1;
    Flavor flavor = Flavor::unknown;
    std::optional<std::string> name;
    std::optional<std::string> tagline;
    std::vector<ExportedAddonEntry> addons;
};

constexpr auto describe(Type<ExportedAddonPack>) {
    return record(field<&ExportedAddonPack::version>,
        field<&ExportedAddonPack::flavor>,
        field<&ExportedAddonPack::name>,
        field<&ExportedAddonPack::tagline>,
        field<&ExportedAddonPack::addons>);
}

// The code is "TW1:", followed by the list's JSON in Base64.
std::string encode_addon_share_code(const ExportedAddonPack& pack);

// Reads a share code, or the plain JSON of a list.
ExportedAddonPack parse_addon_pack(const std::string& payload);

}  // namespace tallowick
