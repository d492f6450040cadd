#pragma once

#include <span>
#include <string_view>

#include "command.h"

namespace tallowick {

std::span<const Command> all_commands();

// The events for the page, with the types of their content.
struct KnownEvent {
    template <class Payload>
    constexpr KnownEvent(const Event<Payload>& event) : name(event.name), payload(&shape_of<Payload>) {}

    std::string_view name;
    const Shape* payload;
};

std::span<const KnownEvent> all_events();

// The command with this name; nullptr if there is none.
const Command* find_command(std::string_view name);

}  // namespace tallowick
