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

// The running sign-in with Battle.net; there is never more than one. The browser returns its code either to a
// listener on this machine or through a link that the system gives to the program. Both may happen for the
// same sign-in.
class BnetSignIn {
public:
    using SignedIn = std::function<void(const AccountAuthStatus&)>;

    // Replaces an earlier sign-in. `signedIn` is called after the listener has completed this one.
    BnetLoginStart start(AppStore& store, HttpClient& http, SignedIn signedIn);
    BnetLoginPoll poll(AppStore& store, HttpClient& http, std::string_view pollToken);
    void cancel();

    // Completes the sign-in with the data from a link. Throws a Failure with the message for the player.
    AccountAuthStatus complete(AppStore& store, HttpClient& http, const SignInCallback& callback);

private:
    struct Pending {
        std::weak_ptr<CallbackListener> listener;  // exists, and keeps its port, as long as it is waiting
        std::string state;
        BnetLoginStatus status = BnetLoginStatus::pending;
        std::optional<std::string> error;
        std::uint64_t expiresAt = 0;
    };
    struct Exchange {
        std::string state, code;
        std::shared_future<AccountAuthStatus> answer;
    };

    void stop_listening();  // call this while the lock is held
    void replace_pending(std::optional<Pending> next);
    void listen(AppStore& store, HttpClient& http, const std::string& state,
        const std::shared_ptr<CallbackListener>& listener, const SignedIn& signedIn);
    void finish(const std::string& state, BnetLoginStatus status, std::optional<std::string> error);
    AccountAuthStatus exchange_once(
        AppStore& store, HttpClient& http, const std::string& state, const std::string& code);

    std::mutex lock_;  // guards both members; never locked while something is waiting
    std::optional<Pending> pending_;
    // A code only works once. So if it arrives a second time, the first one's result is returned.
    std::optional<Exchange> exchange_;
};

}  // namespace tallowick
