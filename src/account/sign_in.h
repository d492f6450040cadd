#pragma once

#include <cstdint>
#include <functional>
#include <future>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "callback_listener.h"
#include "session.h"

namespace tallowick {

struct BnetLoginStart {
    std::string authorizeUrl;
    std::string pollToken;
    std::string callbackUrl;
    std::uint32_t expiresIn = 0;
};

constexpr auto describe(Type<BnetLoginStart>) {
    return record(field<&BnetLoginStart::authorizeUrl>,
        field<&BnetLoginStart::pollToken>,
        field<&BnetLoginStart::callbackUrl>,
        field<&BnetLoginStart::expiresIn>);
}

enum class BnetLoginStatus { pending, complete, expired, error };

constexpr auto describe(Type<BnetLoginStatus>) {
    return choices<BnetLoginStatus>("pending", "complete", "expired", "error");
}

struct BnetLoginPoll {
    BnetLoginStatus status = BnetLoginStatus::pending;
    std::optional<AccountAuthStatus> auth;
    std::optional<std::string> error;
};

constexpr auto describe(Type<BnetLoginPoll>) {
    return record(field<&BnetLoginPoll::status>, field<&BnetLoginPoll::auth>, field<&BnetLoginPoll::error>);
}

// The sign-in with Battle.net that is under way, at most one. The browser brings its code back to a listener
// on this machine, or by a link that the system hands to the program; both may happen for one sign-in.
class BnetSignIn {
public:
    using SignedIn = std::function<void(const AccountAuthStatus&)>;

    // Replaces an earlier sign-in. `signedIn` is called when the listener has completed this one.
    BnetLoginStart start(AppStore& store, HttpClient& http, SignedIn signedIn);
    BnetLoginPoll poll(AppStore& store, HttpClient& http, std::string_view pollToken);
    void cancel();

    // Completes the sign-in with what a link brought. Throws a Failure with the sentence to show.
    AccountAuthStatus complete(AppStore& store, HttpClient& http, const SignInCallback& callback);

private:
    struct Pending {
        std::weak_ptr<CallbackListener> listener;  // lives, and keeps its port, as long as it waits
        std::string state;
        BnetLoginStatus status = BnetLoginStatus::pending;
        std::optional<std::string> error;
        std::uint64_t expiresAt = 0;
    };
    struct Exchange {
        std::string state, code;
        std::shared_future<AccountAuthStatus> answer;
    };

    void stop_listening();  // under the lock
    void replace_pending(std::optional<Pending> next);
    void listen(AppStore& store, HttpClient& http, const std::string& state,
        const std::shared_ptr<CallbackListener>& listener, const SignedIn& signedIn);
    void finish(const std::string& state, BnetLoginStatus status, std::optional<std::string> error);
    AccountAuthStatus exchange_once(
        AppStore& store, HttpClient& http, const std::string& state, const std::string& code);

    std::mutex lock_;  // over both members; never held while something waits
    std::optional<Pending> pending_;
    // A code works once, so whoever brings it again gets the first one's answer.
    std::optional<Exchange> exchange_;
};

}  // namespace tallowick
