#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace tallowick {

// What the browser sends back after a sign-in.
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

// Waits on a port of this machine, which the system chooses, until the browser returns from a sign-in. It
// understands only the part of HTTP that this needs: one read and one reply for each connection, one after
// another.
class CallbackListener {
public:
    enum class End { answered, stopped, timed_out };

    CallbackListener();  // throws a Failure if no port is free
    ~CallbackListener();
    CallbackListener(const CallbackListener&) = delete;
    CallbackListener& operator=(const CallbackListener&) = delete;

    std::string address() const;  // the address to which the browser must return

    // Waits for a callback with this state that has a code or an error. Gives it to `answer`, shows the page
    // that `answer` returns, and ends. All other requests are refused, and the wait continues.
    End run(const std::string& state, std::chrono::seconds limit,
        const std::function<CallbackPage(const SignInCallback&)>& answer);

    void stop();  // ends a waiting run(); can be called from any thread

private:
    bool serve(int connection, const std::string& state,
        const std::function<CallbackPage(const SignInCallback&)>& answer);

    int socket_ = -1;
    unsigned port_ = 0;
    std::atomic<bool> stopped_ = false;
};

}  // namespace tallowick
