// Runs the core without a window, for tests and scripts. It reads one JSON object from each line and answers
// with one line.
//
//     {"command": "get_config", "arguments": {}}
//
// Calls run one after another. A call with an "id" runs beside the others, as in the window, and its answer
// has the same "id". Events are written between the answers when they happen.
#include <atomic>
#include <iostream>
#include <mutex>
#include <thread>

#include "commands.h"

namespace tallowick {
namespace {

struct Call {
    std::string command;
    JsonValue arguments;
    std::optional<std::uint64_t> id;
};

constexpr auto describe(Type<Call>) {
    return record(field<&Call::command>, field<&Call::arguments>(or_default), field<&Call::id>(or_default));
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

void print_answer(const Answer& answer, std::optional<std::uint64_t> id = {}) {
    const auto mark = id ? "\"id\": " + std::to_string(*id) + ", " : "";
    print("{" + mark + (answer.worked ? "\"result\": " : "\"error\": ") + answer.json + "}");
}

// Answers the calls of a script.
class Driver {
public:
    void answer(const std::string& line) {
        Call call;
        try {
            call = read_json<Call>(line);
        } catch (const JsonError& error) {
            return print_answer({false, write_json(std::string_view(error.what()))});
        }
        const Command* command = find_command(call.command);
        if (command == nullptr) return print_answer(unknown_command(call.command), call.id);
        const auto run = [this, command, call] {
            print_answer(answer_call(program_, *command, write_json(call.arguments)), call.id);
        };
        if (!call.id || command->mode == now) return run();
        ++running_;
        std::thread([this, run] {
            run();
            --running_;
            running_.notify_one();
        }).detach();
    }

    void wait_for_all() {
        for (int count = running_; count != 0; count = running_) running_.wait(count);
    }

private:
    const Events events_{[](std::string_view name, std::string payload) {
        print("{\"event\": " + write_json(name) + ", \"payload\": " + payload + "}");
    }};
    AppState state_;
    NoWindow shell_;
    Program program_{state_, events_, &shell_};
    std::atomic<int> running_ = 0;
};

int drive() {
    auto& driver = *new Driver;  // never destroyed, because background threads may still use it
    for (std::string line; std::getline(std::cin, line);) {
        if (!line.empty()) driver.answer(line);
    }
    driver.wait_for_all();
    std::cout.flush();
    std::_Exit(0);
}

}  // namespace
}  // namespace tallowick

int main() { return tallowick::drive(); }
