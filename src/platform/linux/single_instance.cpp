#include "single_instance.h"

#include <glib-unix.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <chrono>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <thread>
#include <utility>

#include "shell.h"
#include "system.h"

// The first instance listens on a socket that lives only as long as it does: an abstract one leaves no file
// behind that a crash could make stale. Its name comes from the user and the settings folder. Anybody on the
// machine could take or reach such a name, so both sides ask the system who the other is.
//
// A later start sends its arguments, each ended by a zero byte, after the desktop's startup id, and closes
// its side; the answer is one byte.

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

bool same_user(int connection) {
    ucred peer{};
    socklen_t size = sizeof peer;
    return getsockopt(connection, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == getuid();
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

enum class Outcome { handed_over, nobody_there, not_heard };

Outcome hand_over(const Address& address, const std::string& message) {
    const int connection = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    set_patience(connection, 10);
    Outcome outcome = Outcome::not_heard;
    if (connect(connection, reinterpret_cast<const sockaddr*>(&address.name), address.size) == 0) {
        char answer = 0;
        if (!same_user(connection)) {
            outcome = Outcome::nobody_there;
        } else if (send_all(connection, message) && shutdown(connection, SHUT_WR) == 0) {
            // If the other instance is too busy to answer in time, it still has the message.
            const ssize_t received = recv(connection, &answer, 1, 0);
            if (received > 0 || (received < 0 && errno == EAGAIN)) outcome = Outcome::handed_over;
        }
    }
    close(connection);
    return outcome;
}

void hear(int connection, const std::function<void(std::vector<std::string>, std::string)>& started_again) {
    if (!same_user(connection)) return;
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
        const Outcome outcome = hand_over(address, message);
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

void let_later_starts_wait() {
    if (listening != 0) g_source_remove(std::exchange(listening, 0));
}

}  // namespace tallowick
