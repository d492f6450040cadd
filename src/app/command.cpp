/*
 * Runs one command and turns its result, or the sentence of a Failure or other std::exception,
 * into an Answer. answer_call lets the command finish before it emits events about damaged files
 * and an ended session. So a call also reports what it came upon itself, even if it failed.
 */
#include "command.h"

#include "background.h"
#include "core_commands.h"
#include "damaged_files.h"

namespace tallowick {

// Serves both a required key that is missing and a value that does not fit its type, so each such
// error names the key and the command.
void binding::Arguments::fail(std::string_view key, const std::string& reason) const {
    throw Failure(
        "invalid args `" + std::string(key) + "` for command `" + std::string(command_) + "`: " + reason);
}

namespace {

struct ToldFailure {
    std::string sentence;
    Failure::Kind kind = Failure::Kind::other;
};
constexpr auto describe(Type<ToldFailure>) {
    return record(field<&ToldFailure::sentence>, field<&ToldFailure::kind>);
}

// Any command may find a damaged file.
void tell_of_kept_files(const Events& events) {
    for (const auto& file : take_kept_files())
        events.emit(fileKept,
            "A damaged file was found: what could be read of it is in use, and the file itself is kept as " +
                file.native() + ".");
    for (const auto& file : take_closed_files())
        events.emit(fileKept,
            "Tallowick cannot open " + file.native() +
                " and goes on without what is in it. The file stays as it is: does it belong to another "
                "user?");
}

Answer run_to_its_end(Program& program, const Command& command, std::string_view arguments) {
    try {
        // Text that is not JSON has no keys. Commands without arguments work all the same.
        const auto given = try_read_json<JsonValue>(arguments).value_or(JsonValue{});
        return {true, command.run(program, given)};
    } catch (const Failure& failure) {
        // A kind such as offline is answered with a record of sentence and kind, while other gives
        // the bare sentence as a JSON string.
        if (failure.kind != Failure::Kind::other)
            return {false, write_json(ToldFailure{failure.what(), failure.kind}), failure.what()};
        return {false, write_json(std::string_view(failure.what())), failure.what()};
    } catch (const std::exception& failure) {
        return {false, write_json(std::string_view(failure.what())), failure.what()};
    }
}

// Any command may be the first to find out that the session has ended.
void tell_of_ended_session(Program& program) {
    if (!take_refusal()) return;
    // This asks over HTTP, and a `now` command that waited for it would hold up those after it.
    // The task keeps references, so state and events must outlive it.
    in_background([&state = program.state, &events = program.events] {
        events.emit(signedIn, fetch_auth_status(state.store, state.http_client, true));
    });
}

}  // namespace

Answer answer_call(Program& program, const Command& command, std::string_view arguments) {
    auto answer = run_to_its_end(program, command, arguments);
    tell_of_kept_files(program.events);
    tell_of_ended_session(program);
    return answer;
}

Answer unknown_command(std::string_view name) {
    return {false, write_json("Command " + std::string(name) + " not found")};
}

}  // namespace tallowick
