#include "program.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <iostream>
#include <map>
#include <mutex>
#include <thread>

#include "app_config.h"
#include "auto_sync.h"
#include "background.h"
#include "commands.h"
#include "core_commands.h"
#include "discovery.h"
#include "failure.h"
#include "guide_files.h"
#include "installer.h"
#include "links.h"
#include "new_file.h"
#include "queue.h"
#include "settings_restore.h"
#include "system.h"
#include "url.h"
#include "window.h"

namespace tallowick {
namespace {

// How long a closed page may take to store an answer and to ask for what follows from it.
constexpr std::chrono::milliseconds pagesTime{200};

// Counts the running commands for which the program waits after its window was closed.
class UnfinishedCommands {
public:
    void add(Mode mode) {
        const std::lock_guard guard(lock_);
        ++counts_[mode];
    }
    void remove(Mode mode) {
        const std::lock_guard guard(lock_);
        --counts_[mode];
        removed_.notify_all();
    }
    bool has(Mode mode) {
        const std::lock_guard guard(lock_);
        return counts_[mode] != 0;
    }
    // Returns whether the `lasting` ones have ended.
    bool wait() {
        const auto begin = std::chrono::steady_clock::now();
        std::unique_lock guard(lock_);
        removed_.wait_until(
            guard, begin + patience, [this] { return counts_[finished] + counts_[lasting] == 0; });
        return removed_.wait_until(guard, begin + longestEnd, [this] { return counts_[lasting] == 0; });
    }
    static constexpr std::chrono::seconds patience{10};

private:
    std::mutex lock_;
    std::condition_variable removed_;
    std::map<Mode, int> counts_;
};

// Everything that the window reports goes through one queue. So each call, click and start finds the results
// of those before it.
class RunningProgram {
public:
    RunningProgram(AppState& state, const ShellSettings& settings)
        : state_(state), linkSchemes_(settings.linkSchemes) {}

    ShellEvents events() {
        return {
            .called = [this](PageCall call) { queue_.add([this, call = std::move(call)] { answer(call); }); },
            .close_requested = [this] { queue_.add([this] { close_window(); }); },
            .started_again =
                [this](std::vector<std::string> arguments) {
                    queue_.add([this, arguments = std::move(arguments)] { take_over(arguments); });
                },
            .tray_chosen =
                [this](std::string item) { queue_.add([this, item = std::move(item)] { choose(item); }); },
            .page_closed =
                [this](std::function<void()> leave) {
                    isClosed_ = true;
                    queue_.add([this, leave = std::move(leave)] {
                        // The queue goes on meanwhile, because the page still hears answers and may ask for
                        // what follows from them.
                        in_background([this, leave] { finish_and(leave); });
                    });
                },
        };
    }

    void start(Shell& shell) {
        program_.shell = &shell;
        tell_what_was_not_done();
        in_background([this] { state_.store.protect_plain_secrets(); });
        in_background([this] { finish_interrupted_work(); });
        start_update_clock(state_.store, events_);
        start_auto_sync(state_.market, events_);
    }

private:
    void finish_and(const std::function<void()>& leave) {
        // It may take too long, or the player may switch off the computer meanwhile.
        if (unfinished_.has(lasting) && !hasFailed_) keep_for_next_start("Tallowick was ended too early.");
        if (unfinished_.wait() && !hasFailed_) forget_for_next_start();
        queue_.add([leave] {
            // If an update is in its last step, it is completed first.
            const auto held = hold_addon_folders(UnfinishedCommands::patience);
            page_has_closed();
            leave();
        });
    }

    void keep_for_next_start(const std::string& failure) {
        replace_file(
            notDone_, "What you asked for before you closed the window could not be finished: " + failure);
    }
    void forget_for_next_start() {
        std::error_code ignored;
        fs::remove(notDone_, ignored);
    }
    void tell_what_was_not_done() {
        const auto sentence = read_file(notDone_);
        if (sentence) events_.emit(notDone, *sentence);
        forget_for_next_start();
    }

    // The last process may have been killed at any moment, so interrupted work is cleaned up.
    void finish_interrupted_work() {
        for (const auto* folder : {"", "backups", "rollback", "leveling_packs"})
            remove_unfinished_files(state_.store.app_data_dir() / folder);
        for (const auto& client : discover_wow_clients(state_.store)) {
            finish_interrupted_restore(client);
            remove_unfinished_files(companion_guide_folder(client));
        }
    }

    void answer(const PageCall& call) {
        const Command* command = find_command(call.command);
        const auto run = [this, command, call] {
            auto answer = answer_call(program_, *command, call.arguments);
            if (isClosed_ && command->mode == lasting && !answer.worked) {
                hasFailed_ = true;
                keep_for_next_start(answer.failure);
            }
            call.answer(answer.worked, std::move(answer.json));
        };
        if (command == nullptr) return call.answer(false, unknown_command(call.command).json);
        if (command->mode == now) return run();
        if (command->mode == started) return std::thread(run).detach();
        unfinished_.add(command->mode);
        std::thread([this, run, mode = command->mode] {
            run();
            std::this_thread::sleep_for(pagesTime);
            unfinished_.remove(mode);
        }).detach();
    }

    // Without a tray icon, the player could not open a hidden window again.
    void close_window() {
        const bool hide = state_.store.read_config().closeToTray && program_.shell->has_tray();
        if (hide) return program_.shell->hide();
        program_.shell->quit(0);
    }

    void choose(const std::string& item) {
        if (item == "tray_quit") return program_.shell->quit(0);
        program_.shell->show();
        if (item == "tray_check") events_.emit(checkFromTray, nullptr);
    }

    void take_over(const std::vector<std::string>& arguments) {
        const auto links = links_among(arguments, linkSchemes_);
        if (!links.empty()) events_.emit(linksOpened, links);
        program_.shell->show();
        for (const auto& link : links) {
            if (parse_auth_callback_url(link)) in_background([this, link] { sign_in(link); });
            if (const auto install = parse_deeplink(link)) events_.emit(installLink, *install);
        }
    }

    // The page is told about a successful sign-in. A failed one is reported where it was started.
    void sign_in(const std::string& link) {
        handle_auth_deeplink_url(
            state_.store, state_.http_client, state_.pending_bnet_login, *program_.shell, events_, link);
    }

    AppState& state_;
    std::vector<std::string> linkSchemes_;
    const Events events_{[this](std::string_view name, std::string payload) {
        program_.shell->emit(name, std::move(payload));
    }};
    Program program_{state_, events_};
    Queue queue_;
    UnfinishedCommands unfinished_;
    std::atomic<bool> isClosed_ = false, hasFailed_ = false;  // the window, and something after that
    const fs::path notDone_ = state_.store.app_data_dir() / "not_done.txt";
};

}  // namespace

int run(const std::vector<std::string>& arguments, std::span<const EmbeddedFile> pageFiles) {
    prepare_process();
    const char* failed = "";
    try {
        if (hand_over_to_running_instance(arguments)) {
            report_start(StartReport::handedOver);
            return 0;
        }
        failed = "Failed to initialize Tallowick state: ";
        // Commands may still be running when the process ends. So the objects that they use are never
        // destroyed.
        auto& state = *new AppState;
        const auto settings = main_window(pageFiles);
        auto& program = *new RunningProgram(state, settings);
        failed = "error while building Tallowick: ";
        return run_shell(settings, arguments, program.events(), [&](Shell& shell) { program.start(shell); });
    } catch (const std::exception& failure) {
        const auto sentence = failed + std::string(failure.what());
        std::cerr << sentence << '\n';
        show_failure(sentence);
        return 101;
    }
}

}  // namespace tallowick
