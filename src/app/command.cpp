#include "command.h"

#include "failure.h"

namespace tallowick {

void binding::Arguments::fail(std::string_view key, const std::string& reason) const {
    throw Failure(
        "invalid args `" + std::string(key) + "` for command `" + std::string(command_) + "`: " + reason);
}

namespace {

// What is no JSON has no keys: commands without arguments answer all the same.
JsonValue parse_arguments(std::string_view text) {
    try {
        return read_json<JsonValue>(text);
    } catch (const JsonError&) {
        return {};
    }
}

}  // namespace

Answer answer_call(Program& program, const Command& command, std::string_view arguments) {
    try {
        return {true, command.run(program, parse_arguments(arguments))};
    } catch (const std::exception& failure) {
        return {false, write_json(std::string_view(failure.what()))};
    }
}

Answer unknown_command(std::string_view name) {
    return {false, write_json("Command " + std::string(name) + " not found")};
}

}  // namespace tallowick
