#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace tallowick {

// What the browser brings back from a sign-in.
struct SignInCallback {
    std::optional<std::string> code, state, error;
    bool operator==(const SignInCallback&) const = default;
};

// The page that the browser shows at the end.
struct CallbackPage {
    bool worked = false;
    std::string title;
    std::string message;
};

std::string render_callback_page(const CallbackPage& page);

// Waits on a port of this machine, which the system picks, for the browser's return from one sign-in. It
// speaks just enough HTTP for that: one read, one reply, one connection at a time.
class CallbackListener {
public:
    enum class End { answered, stopped, timed_out };

    CallbackListener();  // throws a Failure when no port can be had
    ~CallbackListener();
    CallbackListener(const CallbackListener&) = delete;
    CallbackListener& operator=(const CallbackListener&) = delete;

    std::string address() const;  // where the browser shall return to

    // Hands a callback with this state, and a code or an error, to `answer` and shows the page that it makes;
    // then ends. Whatever else arrives is turned away, and the wait goes on.
    End run(const std::string& state, std::chrono::seconds limit,
        const std::function<CallbackPage(const SignInCallback&)>& answer);

    void stop();  // ends run() while it waits; from any thread

private:
    bool serve(int connection, const std::string& state,
        const std::function<CallbackPage(const SignInCallback&)>& answer);

    int socket_ = -1;
    unsigned port_ = 0;
    std::atomic<bool> stopped_ = false;
};

}  // namespace tallowick
