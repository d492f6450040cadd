#include "single_instance.h"

#include <glib-unix.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <chrono>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <thread>
#include <utility>

#include "failure.h"
#include "files.h"
#include "shell.h"
#include "starter.h"
#include "system.h"

// The first instance listens on a socket that lives only as long as it does: an abstract one leaves no file
// behind that a crash could make stale. Its name comes from the user and the settings folder. Anybody on the
// machine could take or reach such a name, so both sides ask the system who the other is.
//
// A later start sends its arguments, each ended by a zero byte, after the desktop's startup id, and closes
// its side; the answer is one byte. If the later start sends nothing, the connection is closed without an
// answer. While the first instance is ending, it does neither.

namespace tallowick {

namespace {

int listeningSocket = -1;
guint listening = 0;  // its source in the window thread's loop

struct Address {
    sockaddr_un name{};
    socklen_t size = 0;
};

Address address_of_instance() {
    const std::string about = config_home().string() + ":" + std::to_string(getuid());
    g_autofree char* digest = g_compute_checksum_for_string(G_CHECKSUM_SHA256, about.c_str(), -1);
    const std::string name = std::string("tallowick-") + digest;

    Address address;
    address.name.sun_family = AF_UNIX;
    // A zero byte in front makes it abstract.
    std::memcpy(address.name.sun_path + 1, name.data(), name.size());
    address.size = socklen_t(offsetof(sockaddr_un, sun_path) + 1 + name.size());
    return address;
}

// The id of the process at the other end. Returns nothing if it belongs to another user.
std::optional<pid_t> peer_of(int connection) {
    ucred peer{};
    socklen_t size = sizeof peer;
    const bool isKnown = getsockopt(connection, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0;
    return isKnown && peer.uid == getuid() ? std::optional(peer.pid) : std::nullopt;
}

void set_patience(int connection, int seconds) {
    const timeval patience{seconds, 0};
    setsockopt(connection, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    setsockopt(connection, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);
}

bool send_all(int connection, std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t sent = send(connection, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        if (sent <= 0) return false;
        bytes.remove_prefix(size_t(sent));
    }
    return true;
}

std::string receive_all(int connection) {
    std::string bytes;
    char buffer[4096];
    for (ssize_t size; (size = recv(connection, buffer, sizeof buffer, 0)) > 0 && bytes.size() < (1 << 20);) {
        bytes.append(buffer, size_t(size));
    }
    return bytes;
}

// The program file of a running instance, if it is another copy than this one: in another folder, or replaced
// by a newly unpacked release since it was started.
std::optional<fs::path> other_copy(pid_t running) {
    const auto process = "/proc/" + std::to_string(running);
    std::error_code error;
    std::string file = fs::read_symlink(process + "/exe", error);
    if (error) return std::nullopt;
    constexpr std::string_view gone = " (deleted)";  // the system adds this if there is no such file any more
    if (file.ends_with(gone)) file.resize(file.size() - gone.size());
    const auto starter = folder_named_to({.id = running}, starterVariable);
    const auto path = starter.empty() ? fs::path(file) : "/" / starter.lexically_relative(process + "/root");
    const bool isReplaced = !fs::equivalent(process + "/exe", file, error) && !error;
    return isReplaced || path != program_path() ? std::optional(path) : std::nullopt;
}

// An instance that is ending answers nothing until it has finished what the player asked for. After a minute
// without a report, an update would count as broken, so it is left for the next start.
ssize_t wait_for_answer(int connection) {
    const auto end = std::chrono::steady_clock::now() + longestEnd;
    for (char answer = 0;; report_start(StartReport::handedOver)) {
        const ssize_t received = recv(connection, &answer, 1, 0);
        if (received >= 0 || errno != EAGAIN || std::chrono::steady_clock::now() > end) return received;
    }
}

enum class Outcome { handed_over, nobody_there, not_heard };

struct Socket {
    ~Socket() { close(number); }
    const int number = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
};

Outcome hand_over(const Address& address, const std::string& message, bool isForAnyCopy) {
    const Socket connection;
    set_patience(connection.number, 10);
    if (connect(connection.number, reinterpret_cast<const sockaddr*>(&address.name), address.size) != 0)
        return Outcome::not_heard;
    const auto running = peer_of(connection.number);
    if (!running) return Outcome::nobody_there;
    const auto other = isForAnyCopy ? std::nullopt : other_copy(*running);
    const bool isSent = other || send_all(connection.number, message);
    if (!isSent || shutdown(connection.number, SHUT_WR) != 0) return Outcome::not_heard;

    const ssize_t received = wait_for_answer(connection.number);
    if (other && received == 0) {
        report_start(StartReport::handedOver);  // else a waiting update would count as broken
        throw Failure(
            "Another copy of Tallowick is still running: " + other->string() +
            "\n\nClose it first, or choose \"Quit Tallowick\" in the menu of its tray icon. Then start "
            "this one again.");
    }
    // If the other instance is too busy to answer in time, it still has the message.
    const bool isBusy = received < 0 && errno == EAGAIN;
    return received > 0 || isBusy ? Outcome::handed_over : Outcome::not_heard;
}

void hear(int connection, const std::function<void(std::vector<std::string>, std::string)>& started_again) {
    if (!peer_of(connection)) return;
    set_patience(connection, 1);
    const std::string message = receive_all(connection);
    if (message.empty() || message.back() != '\0') return;

    std::vector<std::string> texts;
    for (size_t at = 0; at < message.size(); at += texts.back().size() + 1)
        texts.emplace_back(message.c_str() + at);
    const std::string startupId = texts.front();
    texts.erase(texts.begin());
    started_again(std::move(texts), startupId);
    send_all(connection, "!");
}

std::string own_startup_id() {
    for (const char* variable : {"XDG_ACTIVATION_TOKEN", "DESKTOP_STARTUP_ID"}) {
        if (const char* id = std::getenv(variable)) return id;
    }
    return "";
}

}  // namespace

bool hand_over_to_running_instance(const std::vector<std::string>& arguments) {
    const Address address = address_of_instance();
    std::string message = own_startup_id() + '\0';
    for (const auto& argument : arguments) message += argument + '\0';
    // The desktop opens links with the copy that it knows. Without a link, the player wants this copy.
    const bool isForAnyCopy = arguments.size() > 1;

    // The other instance may end between the two attempts, and then this process is the first. Or it has just
    // started and does not listen yet.
    for (int attempt = 0; attempt < 100; ++attempt) {
        const int listener = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
        if (bind(listener, reinterpret_cast<const sockaddr*>(&address.name), address.size) == 0 &&
            listen(listener, 16) == 0) {
            listeningSocket = listener;
            return false;
        }
        close(listener);
        const Outcome outcome = hand_over(address, message, isForAnyCopy);
        if (outcome != Outcome::not_heard) return outcome == Outcome::handed_over;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return false;
}

void hear_later_starts(std::function<void(std::vector<std::string>, std::string)> started_again) {
    if (listeningSocket < 0) return;
    using Callback = decltype(started_again);
    const auto ready = +[](int listener, GIOCondition, gpointer callback) -> gboolean {
        const int connection = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
        if (connection < 0) return G_SOURCE_CONTINUE;
        hear(connection, *static_cast<Callback*>(callback));
        close(connection);
        return G_SOURCE_CONTINUE;
    };
    listening = g_unix_fd_add(listeningSocket, G_IO_IN, ready, new Callback(std::move(started_again)));
}

void let_later_starts_wait(std::function<void()> waits) {
    if (listening == 0) return;
    g_source_remove(std::exchange(listening, 0));
    using Callback = decltype(waits);
    const auto ready = +[](int, GIOCondition, gpointer waits) -> gboolean {
        (*static_cast<Callback*>(waits))();
        return G_SOURCE_REMOVE;
    };
    g_unix_fd_add(listeningSocket, G_IO_IN, ready, new Callback(std::move(waits)));
}

}  // namespace tallowick
