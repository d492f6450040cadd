#include "callback_listener.h"

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>

#include "failure.h"
#include "files.h"
#include "text.h"
#include "url.h"

namespace tallowick {
namespace {

bool wait_for(int socket, std::chrono::milliseconds limit) {
    pollfd wanted{socket, POLLIN, 0};
    return ::poll(&wanted, 1, static_cast<int>(std::max<std::int64_t>(limit.count(), 0))) > 0;
}

std::string read_once(int connection) {
    std::array<char, 8192> buffer;
    if (!wait_for(connection, std::chrono::seconds(4))) return {};
    const auto count = ::recv(connection, buffer.data(), buffer.size(), 0);
    return to_utf8({buffer.data(), static_cast<std::size_t>(std::max<ssize_t>(count, 0))});
}

void reply(int connection, std::string_view status, std::string_view rest = "") {
    const std::string text =
        "HTTP/1.1 " + std::string(status) + "\r\n" + std::string(rest) + "Connection: close\r\n\r\n";
    (void)!::send(connection, text.data(), text.size(), MSG_NOSIGNAL);
}

void reply_page(int connection, const CallbackPage& shown) {
    const std::string page = render_callback_page(shown);
    const std::string text = "HTTP/1.1 200 OK\r\nContent-Type: text/html; charset=utf-8\r\nContent-Length: " +
                             std::to_string(page.size()) +
                             "\r\nCache-Control: no-store\r\nConnection: close\r\n\r\n" + page;
    (void)!::send(connection, text.data(), text.size(), MSG_NOSIGNAL);
}

std::string request_target(std::string_view request) {
    const auto words = split_words(request.substr(0, request.find('\n')));
    return words.size() < 2 ? "/" : std::string(words[1]);
}

SignInCallback read_callback(const Url& url) {
    SignInCallback callback;
    for (const auto& [key, value] : url.query_pairs()) {
        const auto text = trim(value);
        if (text.empty()) continue;
        if (key == "state") callback.state = text;
        if (key == "code") callback.code = text;
        // The protocol's word if the player refuses the sign-in.
        if (key == "error")
            callback.error = text == "access_denied" ? "The sign-in was cancelled in the browser." : text;
    }
    return callback;
}

}  // namespace

std::string render_callback_page(const CallbackPage& page) {
    const std::string accent = page.worked ? "#34d399" : "#f87171";
    const std::string title = escape_html(page.title);
    return "<!doctype html><html lang=\"en\"><head><meta charset=\"utf-8\"/><title>Tallowick — " + title +
           "</title><style>"
           "body{margin:0;min-height:100vh;display:grid;place-items:center;font-family:-apple-system,"
           "BlinkMacSystemFont,'Segoe UI',Roboto,sans-serif;background:#09090b;color:#f4f4f5}"
           ".card{max-width:430px;padding:30px 26px;border-radius:14px;background:#111218;border:1px solid "
           "rgba(255,255,255,.1);text-align:center;box-shadow:0 20px 50px rgba(0,0,0,.6)}"
           ".pill{display:inline-block;padding:4px "
           "12px;border-radius:999px;font-size:12px;font-weight:700;color:" +
           accent + ";border:1px solid " + accent + "55;background:" + accent +
           "18;margin-bottom:14px}"
           "h1{margin:0 0 10px;font-size:21px}"
           "p{margin:0;color:#a1a1aa;font-size:14px;line-height:1.55}"
           "</style></head><body><div class=\"card\"><div class=\"pill\">" +
           (page.worked ? "Tallowick Connected" : "Sign-In Error") + "</div><h1>" + title + "</h1><p>" +
           escape_html(page.message) + "</p></div>" +
           (page.worked
                   ? "<script>setTimeout(function(){ try { window.close(); } catch (_) {} }, 900);</script>"
                   : "") +
           "</body></html>";
}

CallbackListener::CallbackListener() {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    auto* generic = reinterpret_cast<sockaddr*>(&address);
    socket_ = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (socket_ < 0 || ::bind(socket_, generic, size) != 0 || ::listen(socket_, 16) != 0) {
        const Failure failure("Failed binding local OAuth callback listener: " + last_error().message());
        ::close(socket_);
        throw failure;
    }
    if (::getsockname(socket_, generic, &size) != 0) {
        const Failure failure("Failed reading local callback port: " + last_error().message());
        ::close(socket_);
        throw failure;
    }
    port_ = ntohs(address.sin_port);
}

CallbackListener::~CallbackListener() { ::close(socket_); }

std::string CallbackListener::address() const {
    return "http://127.0.0.1:" + std::to_string(port_) + "/auth/callback";
}

void CallbackListener::stop() {
    stopped_ = true;
    ::shutdown(socket_, SHUT_RDWR);  // interrupts the wait for a connection
}

CallbackListener::End CallbackListener::run(const std::string& state, std::chrono::seconds limit,
    const std::function<CallbackPage(const SignInCallback&)>& answer) {
    using Clock = std::chrono::steady_clock;
    const auto deadline = Clock::now() + limit;
    for (;;) {
        const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(deadline - Clock::now());
        const int connection =
            wait_for(socket_, left) ? ::accept4(socket_, nullptr, nullptr, SOCK_CLOEXEC) : -1;
        if (stopped_) {
            ::close(connection);
            return End::stopped;
        }
        if (connection < 0) return End::timed_out;
        const bool answered = serve(connection, state, answer);
        ::close(connection);
        if (answered) return End::answered;
    }
}

bool CallbackListener::serve(int connection, const std::string& state,
    const std::function<CallbackPage(const SignInCallback&)>& answer) {
    const auto request = read_once(connection);
    if (request.empty()) return false;
    const auto target = request_target(request);
    if (!target.starts_with("/auth/callback")) {
        reply(connection, target.starts_with("/favicon.ico") ? "204 No Content" : "404 Not Found");
        return false;
    }
    const auto url = parse_url("http://127.0.0.1" + target);
    if (!url) return false;

    const auto callback = read_callback(*url);
    if (callback.state != state) {
        reply_page(connection,
            {false,
                "State Mismatch",
                "This Battle.net sign-in callback did not match the active Tallowick session. Please start "
                "sign-in "
                "again from Tallowick."});
        return false;
    }
    if (!callback.code && !callback.error) return false;
    reply_page(connection, answer(callback));
    return true;
}

}  // namespace tallowick
