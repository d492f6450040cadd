#include "system.h"

#include <fcntl.h>
#include <gdk/gdkx.h>
#include <malloc.h>
#include <pwd.h>
#include <signal.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/utsname.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <charconv>
#include <cstdlib>
#include <system_error>
#include <thread>

#include "desktop_call.h"
#include "files.h"
#include "starter.h"
#include "text.h"
#include "url.h"
#include "window_thread.h"

namespace tallowick {

namespace {

// Relative paths in these variables are ignored, as the standard for them says.
fs::path folder_from(const char* variable, const char* belowHome) {
    const char* value = std::getenv(variable);
    if (value && *value == '/') return value;
    const fs::path base = home_folder();
    return base.empty() ? base : base / belowHome;
}

// The window is drawn without the graphics card. These keep GTK and the web view from starting its driver,
// which takes as long as all the rest, and from looking for the card, which loads the driver as well. The
// value shows that the program set them, and not the player. Programs that are started from here, such as the
// game, must not inherit it.
constexpr std::string_view cardVariable = "WEBKIT_WEB_RENDER_DEVICE_FILE";
constexpr std::array withoutDriver = {"GDK_GL", "WEBKIT_DISABLE_DMABUF_RENDERER", cardVariable.data()};
constexpr std::string_view forOurselves = "disable for Tallowick";  // GTK reads each word of it as an option

std::atomic<int> waitingStarter = -1;  // a socket
bool starterKnowsClosed = false;

std::vector<std::string> environment_with(const std::map<std::string, std::string>& additions) {
    std::vector<std::string> result;
    for (char** entry = environ; *entry; ++entry) {
        const std::string_view text = *entry;
        const size_t nameEnd = text.find('=');
        if (text.substr(nameEnd + 1) == forOurselves) continue;
        if (!additions.contains(std::string(text.substr(0, nameEnd)))) result.emplace_back(text);
    }
    for (const auto& [name, value] : additions) result.push_back(name + "=" + value);
    return result;
}

std::vector<char*> pointers(std::vector<std::string>& texts) {
    std::vector<char*> result;
    for (auto& text : texts) result.push_back(text.data());
    result.push_back(nullptr);
    return result;
}

[[noreturn]] void fail(GError* error) {
    const bool noProgram = g_error_matches(error, G_IO_ERROR, G_IO_ERROR_NOT_SUPPORTED);
    const std::string reason = noProgram ? "no program opens such addresses" : error->message;
    g_clear_error(&error);
    throw std::runtime_error(reason);
}

std::string address_of(const fs::path& path) {
    GError* error = nullptr;
    g_autofree char* address = g_filename_to_uri(path.c_str(), nullptr, &error);
    if (!address) fail(error);
    return address;
}

// For programs that are started from here. With a window, those that are open already come forward, because
// the context tells the desktop of the player's last click. Belongs to the window's thread.
GAppLaunchContext* launch_context() {
    auto* display = gdk_display_get_default();
    auto* context = display ? G_APP_LAUNCH_CONTEXT(gdk_display_get_app_launch_context(display))
                            : g_app_launch_context_new();
    for (const char* variable : withoutDriver) {
        const char* value = std::getenv(variable);
        if (value && value == forOurselves) g_app_launch_context_unsetenv(context, variable);
    }
    return context;
}

// Lets the file manager come forward on Wayland. X11 needs none.
std::string file_manager_token() {
    std::string token;
    run_on_window_thread([&] {
        auto* display = gdk_display_get_default();
        if (!display || GDK_IS_X11_DISPLAY(display)) return;
        g_autoptr(GAppInfo) fileManager =
            g_app_info_create_from_commandline("any", nullptr, G_APP_INFO_CREATE_NONE, nullptr);
        g_autoptr(GAppLaunchContext) context = launch_context();
        g_autofree char* id = g_app_launch_context_get_startup_notify_id(context, fileManager, nullptr);
        if (id) token = id;
    });
    return token;
}

bool file_manager_shows(const fs::path& path) {
    const std::string address = address_of(path);
    const char* addresses[] = {address.c_str(), nullptr};
    return call_desktop("org.freedesktop.FileManager1",
        "/org/freedesktop/FileManager1",
        "ShowItems",
        g_variant_new("(^ass)", addresses, file_manager_token().c_str()));
}

// Whether one of the player's processes has a file of this name open.
bool is_open(const fs::path& name) {
    for (const auto& process : running_processes()) {
        for (const auto& file : entries_of("/proc/" + std::to_string(process.id) + "/fd")) {
            std::error_code closed;
            if (fs::read_symlink(file.path(), closed).filename() == name) return true;
        }
    }
    return false;
}

}  // namespace

fs::path home_folder() {
    if (const char* home = std::getenv("HOME"); home && *home) return home;
    const passwd* user = getpwuid(getuid());
    return user && user->pw_dir ? user->pw_dir : "";
}

fs::path config_home() { return folder_from("XDG_CONFIG_HOME", ".config"); }

fs::path data_home() { return folder_from("XDG_DATA_HOME", ".local/share"); }

fs::path downloads_folder() {
    if (const char* folder = g_get_user_special_dir(G_USER_DIRECTORY_DOWNLOAD)) return folder;
    const fs::path base = home_folder();
    return base.empty() ? base : base / "Downloads";
}

const fs::path& program_path() {
    static const fs::path path = [] {
        const char* starter = std::getenv(starterVariable);
        return starter ? fs::path(starter) : fs::read_symlink("/proc/self/exe");
    }();
    return path;
}

void report_start(StartReport report) {
    const int starter = waitingStarter.exchange(-1);
    if (starter < 0) return;
    if (report != StartReport::closed || starterKnowsClosed) ::send(starter, &report, 1, MSG_NOSIGNAL);
    ::close(starter);
}

std::vector<Process> running_processes() {
    std::vector<Process> processes;
    std::error_code error;
    for (fs::directory_iterator entry("/proc", error), end; !error && entry != end; entry.increment(error)) {
        const std::string id = entry->path().filename();
        Process process;
        if (std::from_chars(id.data(), id.data() + id.size(), process.id).ec != std::errc()) continue;
        const auto name = read_file(entry->path() / "comm");
        if (!name) continue;  // the process has ended meanwhile
        process.name = trim_ascii(*name);
        const std::string arguments = read_file(entry->path() / "cmdline").value_or("");
        for (const auto argument : split(arguments, '\0')) process.arguments.emplace_back(argument);
        process.arguments.pop_back();  // each is ended by a zero byte
        processes.push_back(std::move(process));
    }
    return processes;
}

fs::path folder_named_to(const Process& process, std::string_view variable) {
    const fs::path folder = "/proc/" + std::to_string(process.id);
    const auto environment = read_file(folder / "environ").value_or("");
    for (const auto entry : split(environment, '\0')) {
        if (!entry.starts_with(variable) || !entry.substr(variable.size()).starts_with("=/")) continue;
        return folder / "root" / entry.substr(variable.size() + 2);
    }
    return {};
}

void prepare_process() {
    program_path();
    if (const char* number = std::getenv(reportVariable)) {
        waitingStarter = std::atoi(number);
        starterKnowsClosed = std::string_view(number).ends_with(knowsClosed);
        ::fcntl(waitingStarter, F_SETFD, FD_CLOEXEC);
    }
    for (const char* variable : {starterVariable, reportVariable})
        unsetenv(variable);  // programs that are started later must not see them
    // On Wayland the page has to find the card, or it stays empty where screens differ in scale.
    const bool onWayland = std::getenv("WAYLAND_DISPLAY") != nullptr;
    std::map<std::string, std::string> additions;
    for (const char* variable : withoutDriver) {
        const char* value = std::getenv(variable);
        const bool isOfPlayer = value && value != forOurselves;
        if (!isOfPlayer && (!onWayland || variable != cardVariable))
            additions.emplace(variable, forOurselves);
    }
    // setenv() would free the list of variables, and the web view's library has started a thread before
    // main() that may just be reading it. So the old list stays, and a new one takes its place.
    auto& texts = *new std::vector(environment_with(additions));
    environ = (new std::vector(pointers(texts)))->data();
    // The allocator learns from large blocks to keep up to 64 MB for each thread that there ever was. With
    // fixed limits it gives them back, and nothing was measured to be slower.
    mallopt(M_ARENA_MAX, 8);
    mallopt(M_TRIM_THRESHOLD, 1 << 20);
    mallopt(M_MMAP_THRESHOLD, 4 << 20);
}

std::optional<fs::path> find_program(std::string_view name) {
    g_autofree char* path = g_find_program_in_path(std::string(name).c_str());
    return path ? std::optional(canonical_or_same(path)) : std::nullopt;
}

void start_program(const fs::path& program, const std::vector<std::string>& arguments,
    const std::map<std::string, std::string>& environment) {
    std::vector<std::string> words{program.string()};
    words.insert(words.end(), arguments.begin(), arguments.end());
    auto variables = environment_with(environment);

    // A session of its own, so that the program outlives ours, and signals as a fresh program expects them.
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t signals;
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&attributes, &signals);
    sigaddset(&signals, SIGPIPE);
    posix_spawnattr_setsigdefault(&attributes, &signals);
    posix_spawnattr_setflags(
        &attributes, POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

    pid_t id = 0;
    const int error = posix_spawnp(
        &id, words[0].c_str(), nullptr, &attributes, pointers(words).data(), pointers(variables).data());
    posix_spawnattr_destroy(&attributes);
    if (error != 0) throw std::system_error(error, std::generic_category(), program.string());
    std::thread([id] { waitpid(id, nullptr, 0); }).detach();  // or it would stay behind as a zombie
}

// The system grants a lease for reading only while nobody could write. Should somebody wish to before it is
// given back, it tells us with a signal: one that nobody needs to handle. It grants none for files of other
// users, which all are on some disks of Windows.
bool is_open_for_writing(const fs::path& path) {
    {
        const OpenFile file(path, O_RDONLY);
        if (file.number < 0) return false;
        ::fcntl(file.number, F_SETSIG, SIGURG);
        const bool granted = ::fcntl(file.number, F_SETLEASE, F_RDLCK) == 0;
        if (!granted && errno == EAGAIN) return true;
        ::fcntl(file.number, F_SETLEASE, F_UNLCK);
        if (granted) return false;
    }
    return is_open(path.filename());
}

void yield_to_other_programs() { ::setpriority(PRIO_PROCESS, static_cast<id_t>(::gettid()), 19); }

bool is_outside_address(const std::string& address) {
    const auto url = parse_url(address);
    constexpr std::array schemes = {"http", "https", "mailto", "tel"};
    return url && std::ranges::find(schemes, url->scheme) != schemes.end();
}

void open_address(const std::string& address) {
    GError* error = nullptr;
    run_on_window_thread([&] {
        g_autoptr(GAppLaunchContext) context = launch_context();
        g_app_info_launch_default_for_uri(address.c_str(), context, &error);
    });
    if (error) fail(error);
}

void reveal_file(const fs::path& path) {
    const fs::path whole = fs::absolute(path);
    if (!fs::exists(whole)) {
        const auto error = std::make_error_code(std::errc::no_such_file_or_directory);
        throw fs::filesystem_error("cannot show", whole, error);
    }
    if (file_manager_shows(whole)) return;
    open_address(address_of(fs::is_directory(whole) ? whole : whole.parent_path()));
}

std::string machine_name() {
    char name[256] = {};
    return gethostname(name, sizeof name - 1) == 0 ? name : "";
}

std::string os_name() { return "Linux"; }

std::string architecture() {
    utsname system;
    return uname(&system) == 0 ? system.machine : "";
}

}  // namespace tallowick
