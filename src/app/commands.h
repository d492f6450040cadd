#pragma once

#include <span>
#include <string_view>

#include "command.h"

namespace tallowick {

std::span<const Command> all_commands();

// The command of that name, nullptr when there is none.
const Command* find_command(std::string_view name);

}  // namespace tallowick
