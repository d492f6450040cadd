// Runs the core without a window, for tests and scripts. It reads one JSON object from each line and answers
// with one line.
//
//     {"command": "get_config", "arguments": {}}
//
// Calls run one after another. Events are written between the answers when they happen.
#include <iostream>
#include <mutex>

#include "commands.h"

namespace tallowick {
namespace {

struct Call {
    std::string command;
    JsonValue arguments;
};

constexpr auto describe(Type<Call>) {
    return record(field<&Call::command>, field<&Call::arguments>(or_default));
}

// There is no window, so functions that need one do nothing.
class NoWindow : public Shell {
    void emit(std::string_view, std::string) override {}
    void show() override {}
    void hide() override {}
    bool has_tray() override { return false; }
    void quit(int) override {}
    void restart() override {}
    std::vector<std::string> start_links() override { return {}; }
    std::optional<std::filesystem::path> pick_folder() override { return std::nullopt; }
    std::optional<std::filesystem::path> pick_file(const std::string&, const std::string&) override {
        return std::nullopt;
    }
    std::optional<std::filesystem::path> pick_new_file(const std::string&) override { return std::nullopt; }
    bool notify(const std::string&, const std::string&) override { return false; }
};

void print(const std::string& line) {
    static std::mutex lock;
    const std::lock_guard guard(lock);
    std::cout << line << std::endl;
}

Answer answer_line(Program& program, const std::string& line) {
    Call call;
    try {
        call = read_json<Call>(line);
    } catch (const JsonError& error) {
        return {false, write_json(std::string_view(error.what()))};
    }
    const Command* command = find_command(call.command);
    return command == nullptr ? unknown_command(call.command)
                              : answer_call(program, *command, write_json(call.arguments));
}

int drive() {
    const Events events([](std::string_view name, std::string payload) {
        print("{\"event\": " + write_json(name) + ", \"payload\": " + payload + "}");
    });
    auto& state = *new AppState;
    NoWindow shell;
    Program program{state, events, &shell};
    for (std::string line; std::getline(std::cin, line);) {
        if (line.empty()) continue;
        const auto answer = answer_line(program, line);
        print((answer.worked ? "{\"result\": " : "{\"error\": ") + answer.json + "}");
    }
    std::cout.flush();
    std::_Exit(0);
}

}  // namespace
}  // namespace tallowick

int main() { return tallowick::drive(); }
