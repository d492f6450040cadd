#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace tallowick {

// The user's folders. An empty path when the system names none; nothing is created.
std::filesystem::path home_folder();
std::filesystem::path config_home();       // settings, roaming with the user where the system does that
std::filesystem::path data_home();         // data that stays on this machine
std::filesystem::path downloads_folder();  // where browsers save

// Turns a secret into bytes that only this user on this machine can turn back, and back. Returns nullopt for
// bytes that were changed or come from another user or machine. Protecting throws std::system_error if no key
// can be saved.
std::string protect_secret(std::string_view secret);
std::optional<std::string> unprotect_secret(std::string_view protectedBytes);

// The file that starts this program. The answer stays that of the first call, since an update moves the file
// away.
const std::filesystem::path& program_path();

// How a start ended, for whoever started this process: an update stays only when it has drawn its window.
enum class StartReport : char { drawn = '+', handedOver = '=', closed = '-' };
void report_start(StartReport report);  // only the first report counts

struct Process {
    int id = 0;
    std::string name;
    std::vector<std::string> arguments;  // the program's own path or name first; empty when not ours to read
};

std::vector<Process> running_processes();

// The folder that an environment variable of another process names, as a path that works here: processes in a
// container see other folders. Empty if there is no such variable, or the process belongs to another user.
std::filesystem::path folder_named_to(const Process& process, std::string_view variable);

// Prepares drawing and memory for this process. Must be called first, before there is a second thread.
void prepare_process();

// The program file that this name starts in a terminal, with all links followed. Returns nullopt if there is
// none.
std::optional<std::filesystem::path> find_program(std::string_view name);

// Starts a program and does not wait for it. The environment is added to our own. Throws std::system_error
// when the program cannot be started.
void start_program(const std::filesystem::path& program, const std::vector<std::string>& arguments = {},
    const std::map<std::string, std::string>& environment = {});

// Whether any program has the file open for writing. Some disks only tell whether it is open at all.
bool is_open_for_writing(const std::filesystem::path& file);

// Gives this thread, and threads that it starts later, the lowest priority on the machine.
void yield_to_other_programs();

// Whether it is an address of the web, of mail or of a telephone. The page may open no others.
bool is_outside_address(const std::string& address);

// Opens an address with the program that the user chose for its kind. Throws std::runtime_error with the
// reason when that does not work, mostly because there is none.
void open_address(const std::string& address);

// Shows the file or folder selected in the file manager, or at least the folder that holds it. Throws
// std::runtime_error when neither works.
void reveal_file(const std::filesystem::path& path);

std::string machine_name();  // may be empty
std::string os_name();       // "Linux"
std::string architecture();  // "x86_64"

}  // namespace tallowick
