#include "command.h"

#include "failure.h"

namespace tallowick {

void binding::Arguments::fail(std::string_view key, const std::string& reason) const {
    throw Failure(
        "invalid args `" + std::string(key) + "` for command `" + std::string(command_) + "`: " + reason);
}

Answer answer_call(Program& program, const Command& command, std::string_view arguments) {
    try {
        // What is no JSON has no keys: commands without arguments answer all the same.
        const auto given = try_read_json<JsonValue>(arguments).value_or(JsonValue{});
        return {true, command.run(program, given)};
    } catch (const std::exception& failure) {
        return {false, write_json(std::string_view(failure.what()))};
    }
}

Answer unknown_command(std::string_view name) {
    return {false, write_json("Command " + std::string(name) + " not found")};
}

}  // namespace tallowick
