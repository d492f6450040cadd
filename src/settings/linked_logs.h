/*
 * Defines the characters and reports from Warcraft Logs that the settings remember, with their
 * form in JSON. AppConfig holds a list of each as plain values, so nothing here refers to a live
 * connection.
 */
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "flavor.h"

namespace tallowick {

// A character whose profile at Warcraft Logs is known.
struct WclLinkedCharacter {
    // Zero until it is set, as the number has no separate form for "unknown".
    std::uint64_t id = 0;
    std::string name;
    std::string serverName;
    std::string serverSlug;
    std::string region;
    std::string className;
    Flavor flavor = Flavor::unknown;
};

constexpr auto describe(Type<WclLinkedCharacter>) {
    return record(field<&WclLinkedCharacter::id>,
        field<&WclLinkedCharacter::name>,
        field<&WclLinkedCharacter::serverName>,
        field<&WclLinkedCharacter::serverSlug>,
        field<&WclLinkedCharacter::region>,
        field<&WclLinkedCharacter::className>,
        field<&WclLinkedCharacter::flavor>);
}

// An entry in the list of recent reports. Only the player's name can be absent; the other members
// are empty text or zero when nothing was set.
struct WclSavedReport {
    std::string code;
    std::string title;
    std::string zoneName;
    std::uint64_t startTime = 0;
    std::string webUrl;
    std::optional<std::string> playerName;
};

constexpr auto describe(Type<WclSavedReport>) {
    return record(field<&WclSavedReport::code>,
        field<&WclSavedReport::title>,
        field<&WclSavedReport::zoneName>,
        field<&WclSavedReport::startTime>,
        field<&WclSavedReport::webUrl>,
        field<&WclSavedReport::playerName>);
}

}  // namespace tallowick
