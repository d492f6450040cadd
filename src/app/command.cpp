#include "command.h"

#include "failure.h"

namespace tallowick {

Shell& commands::shell_of(Program& program) {
    if (program.shell == nullptr) throw Failure("This needs the Tallowick window.");
    return *program.shell;
}

void commands::Arguments::fail(std::string_view key, const std::string& reason) const {
    throw Failure(
        "invalid args `" + std::string(key) + "` for command `" + std::string(command_) + "`: " + reason);
}

Answer answer_call(Program& program, const Command& command, std::string_view arguments) {
    try {
        return {true, command.run(program, read_json<JsonValue>(arguments))};
    } catch (const std::exception& failure) {
        return {false, write_json(std::string_view(failure.what()))};
    }
}

Answer unknown_command(std::string_view name) {
    return {false, write_json("Command " + std::string(name) + " not found")};
}

}  // namespace tallowick
