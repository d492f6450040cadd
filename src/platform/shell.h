#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "page_file.h"

namespace tallowick {

// One call of the page: a name and its arguments as JSON text. It is answered once, from any thread, with the
// result or the error as JSON text.
struct PageCall {
    std::string command;
    std::string arguments;
    std::function<void(bool worked, std::string json)> answer;
};

// What happens at the window. Each is called on the window's thread and must return at once.
struct ShellEvents {
    std::function<void(PageCall)> called;
    std::function<void()> close_requested;  // the program answers with hide() or quit()
    std::function<void(std::vector<std::string> arguments)> started_again;  // the arguments of a second start
    std::function<void(std::string item)> tray_chosen;
    // After quit() or restart(): the page has made its last calls. The program finishes what it was asked
    // before and then calls `leave`, from any thread, which ends the process.
    std::function<void(std::function<void()> leave)> page_closed;
};

struct TrayItem {
    std::string id;
    std::string text;
};

struct ShellSettings {
    std::string title;
    std::string icon = "/icon.png";      // a page file, for the window, the tray and the desktop's menu
    std::string background = "#09090b";  // the page's background, shown until the page has drawn
    int width = 0, height = 0;
    int smallestWidth = 0, smallestHeight = 0;
    std::string content_security_policy;
    std::function<std::optional<PageFile>(std::string_view path)> page_file;  // "/index.html" and the rest
    std::vector<std::string> earlyFiles;  // scripts and styles that the page will need: it gets them sooner
    std::string trayTooltip;
    std::vector<TrayItem> trayItems;
    std::vector<std::string> linkSchemes;
};

// The window, its tray icon and what belongs to them. Every function may be called from any thread.
class Shell {
public:
    virtual ~Shell() = default;

    virtual void emit(std::string_view event, std::string payload) = 0;  // to the page; payload is JSON text
    virtual void show() = 0;            // brings the window to the front, with the focus
    virtual void hide() = 0;            // minimises the window if no icon is shown
    virtual bool has_tray() = 0;        // a click on its icon brings the window forward
    virtual void quit(int status) = 0;  // returns at once; lets the page save, then `page_closed` and the end
    virtual void restart() = 0;         // the same, then starts the program again

    virtual std::vector<std::string> start_links() = 0;  // links of this start; empty from the second call on
    virtual std::optional<std::filesystem::path> pick_folder() = 0;
    virtual std::optional<std::filesystem::path> pick_file(
        const std::string& filterName, const std::string& extension) = 0;
    // Asks where a new file shall be saved, and also before another file is replaced.
    virtual std::optional<std::filesystem::path> pick_new_file(const std::string& name) = 0;
    virtual bool notify(const std::string& title, const std::string& body) = 0;
    virtual void announce(const std::string& text) = 0;  // to a screen reader
};

// How long the program may take to end after its window was closed. A later start waits as long.
constexpr std::chrono::minutes longestEnd{5};

// Hands the arguments to a running instance of the same user. False when there is none: this process is the
// first. Throws a Failure that names the running instance if the player has started another copy than that.
bool hand_over_to_running_instance(const std::vector<std::string>& arguments);

// Opens the window and runs until quit. `ready` receives the shell before the page loads.
int run_shell(const ShellSettings& settings, const std::vector<std::string>& arguments, ShellEvents events,
    const std::function<void(Shell&)>& ready);

// Tells the player why there is no window, and waits until that is read. Without a display it does nothing.
void show_failure(const std::string& sentence);

}  // namespace tallowick
