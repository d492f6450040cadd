// Runs the core without a window, for tests and scripts. It reads one JSON object from each line and answers
// with one line.
//
//     {"command": "get_config", "arguments": {}}
//
// Calls run one after another. A call with an "id" does not wait for the others, as in the window, and its
// answer has the same "id". Events are written between the answers when they happen.
#include <atomic>
#include <functional>
#include <iostream>
#include <mutex>
#include <thread>

#include "commands.h"
#include "queue.h"

namespace tallowick {
namespace {

struct Call {
    std::string command;
    JsonValue arguments;
    JsonValue id;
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
    void announce(const std::string&) override {}
};

void print(const std::string& line) {
    static std::mutex lock;
    const std::lock_guard guard(lock);
    std::cout << line << std::endl;
}

// Answers the calls of a script.
class Driver {
public:
    void take(const std::string& line) {
        Call call;
        try {
            call = read_json<Call>(line);
        } catch (const JsonError& error) {
            return in_turn([this, told = write_json(std::string_view(error.what()))] {
                print_answer({false, told}, {});
            });
        }
        const Command* command = find_command(call.command);
        const auto run = [this, command, call] {
            print_answer(command == nullptr ? unknown_command(call.command)
                                            : answer_call(program_, *command, write_json(call.arguments)),
                call.id);
        };
        if (call.id == JsonValue()) return in_turn(run);
        if (command == nullptr || command->mode == now) return run();
        std::thread(counted(run)).detach();
    }

    void wait_for_all() {
        for (int count = running_; count != 0; count = running_) running_.wait(count);
    }

private:
    static void print_answer(const Answer& answer, const JsonValue& id) {
        const auto mark = id == JsonValue() ? "" : "\"id\": " + write_json(id) + ", ";
        print("{" + mark + (answer.worked ? "\"result\": " : "\"error\": ") + answer.json + "}");
    }

    std::function<void()> counted(std::function<void()> job) {
        ++running_;
        return [this, job = std::move(job)] {
            job();
            --running_;
            running_.notify_one();
        };
    }
    void in_turn(std::function<void()> job) { queue_.add(counted(std::move(job))); }

    const Events events_{[](std::string_view name, std::string payload) {
        print("{\"event\": " + write_json(name) + ", \"payload\": " + payload + "}");
    }};
    AppState state_;
    NoWindow shell_;
    Program program_{state_, events_, &shell_};
    Queue queue_;
    std::atomic<int> running_ = 0;
};

int drive() {
    auto& driver = *new Driver;  // never destroyed, because background threads may still use it
    for (std::string line; std::getline(std::cin, line);) {
        if (!line.empty()) driver.take(line);
    }
    driver.wait_for_all();
    std::cout.flush();
    std::_Exit(0);
}

}  // namespace
}  // namespace tallowick

int main() { return tallowick::drive(); }
