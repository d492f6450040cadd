/*
 * Carries a Battle.net sign-in from a fresh random state to a stored session. `start` builds the
 * page address and leaves a listener waiting on a thread of its own. The code comes back through
 * that listener or through `complete`, and both hand it to `exchange_once`, which lets two
 * arrivals of the same code share one exchange. `poll` reads the outcome from `pending_` or, if
 * that is gone, from the stored session. `lock_` guards `pending_` and `exchange_` and is released
 * before a request to the server.
 */
#include "sign_in.h"

#include <chrono>
#include <thread>

#include "app_config.h"
#include "clock.h"
#include "digest.h"
#include "failure.h"
#include "service_answer.h"
#include "url.h"

namespace tallowick {
namespace {

constexpr std::chrono::seconds lifetime{600};
constexpr std::string_view expiredText = "Battle.net sign-in session expired.";

struct ExchangeRequest {
    std::string code;
};

constexpr auto describe(Type<ExchangeRequest>) { return record(field<&ExchangeRequest::code>); }

struct RemoteExchangeResponse {
    std::string token;
    TallowickAuthUser user;
};

constexpr auto describe(Type<RemoteExchangeResponse>) {
    return record(field<&RemoteExchangeResponse::token>, field<&RemoteExchangeResponse::user>);
}

// Exchanges the one-time code for a session and stores it.
AccountAuthStatus exchange_bnet_code(AppStore& store, HttpClient& http, std::string_view code) {
    const ServiceWording wording = {
        .unreachable = "Failed exchanging Battle.net sign-in code: {}",
        .refused = "Battle.net sign-in exchange failed",
        .invalid = "Invalid exchange response: {}",
    };
    // Read once, so that the session is stored together with the server that issued it, even if
    // the configuration changes during the request.
    const auto server = server_base_url(store);
    const auto answer = take_answer(wording, [&] {
        return http.send({.method = "POST",
            .url = server + "/api/v1/auth/exchange",
            .headers = {{"Content-Type", "application/json"}},
            .body = write_json(ExchangeRequest{std::string(code)}),
            .timeLimit = std::chrono::seconds(10)});
    });
    if (!answer.ok()) throw Failure(read_server_error(answer, wording.refused));
    const auto session = read_answer<RemoteExchangeResponse>(wording, answer);
    // `fetch_auth_status` gets no token, just the store, so the session must be in there before
    // the call below.
    store.update_config([&](AppConfig& config) {
        config.authSession = {session.token, session.user, unix_time_secs(), server};
    });
    return fetch_auth_status(store, http, false);
}

// Treats blank text like missing text, so an empty error in a link does not count as a failure.
// Text that is not blank comes back untrimmed: "  " gives nothing, " abc " stays as it is.
std::optional<std::string> present(const std::optional<std::string>& text) {
    return text && !trim(*text).empty() ? text : std::nullopt;
}

}  // namespace

BnetLoginStart BnetSignIn::start(AppStore& store, HttpClient& http, SignedIn signedIn) {
    require_server(store.read_config());
    // Made before the earlier sign-in is replaced: if this throws, that one goes on undisturbed.
    auto listener = std::make_shared<CallbackListener>();
    // This one value has two uses: the browser brings it back with the code, and the caller passes
    // it to `poll` as its token.
    const auto state = to_hex(random_bytes(24));
    replace_pending(
        Pending{.listener = listener, .state = state, .expiresAt = unix_time_secs() + lifetime.count()});
    // The thread is detached and holds `this`, `store` and `http` without owning them, so all
    // three must outlive it. The listener is copied in, because `pending_` has just a weak pointer
    // to it.
    std::thread([=, this, &store, &http] { listen(store, http, state, listener, signedIn); }).detach();
    return {server_base_url(store) + "/auth/login?app_callback=" + percent_encode(listener->address()) +
                "&state=" + percent_encode(state),
        state,
        listener->address(),
        static_cast<std::uint32_t>(lifetime.count())};
}

void BnetSignIn::listen(AppStore& store, HttpClient& http, const std::string& state,
    const std::shared_ptr<CallbackListener>& listener, const SignedIn& signedIn) {
    std::function<void()> afterPage;  // runs after the browser has received the whole page
    // Expects a callback with either an error or a code. It decides what the page says and leaves
    // the outcome in `afterPage`, so `poll` does not report the end before the browser has its
    // page.
    const auto answer = [&](const SignInCallback& callback) -> CallbackPage {
        if (callback.error) {
            afterPage = [=, this] { finish(state, BnetLoginStatus::error, callback.error); };
            return {false, "Battle.net Sign-In Cancelled", *callback.error};
        }
        try {
            const auto status = exchange_once(store, http, state, *callback.code);
            // Captures copies, because `status` and the callback are gone when this runs. `finish`
            // comes first and gives the lock back, so `signedIn` already finds the sign-in
            // complete and may call this object.
            afterPage = [=, this] {
                finish(state, BnetLoginStatus::complete, std::nullopt);
                signedIn(status);
            };
            return {true,
                "Signed in as " + (status.user ? status.user->battletag : "Battle.net Account"),
                "Tallowick is now linked to your Battle.net account. You can close this browser tab."};
        } catch (const std::exception& failure) {
            const std::string text = failure.what();
            afterPage = [=, this] { finish(state, BnetLoginStatus::error, text); };
            return {false, "Sign-In Failed", text};
        }
    };
    const auto end = listener->run(state, lifetime, answer);
    // If the listener ends in another way, for example because a link completed the sign-in, the
    // state stays as it is.
    if (end == CallbackListener::End::answered) afterPage();
    if (end == CallbackListener::End::timed_out) {
        finish(state, BnetLoginStatus::expired, "Battle.net sign-in timed out.");
    }
}

// A listener may only change the sign-in for which it was made. A finished sign-in cannot time out any more.
void BnetSignIn::finish(const std::string& state, BnetLoginStatus status, std::optional<std::string> error) {
    const std::lock_guard guard(lock_);
    if (!pending_ || pending_->state != state) return;
    // Just the timeout gives way to an earlier result. A real answer still replaces `expired`,
    // which `poll` may have set while the exchange was running.
    if (status == BnetLoginStatus::expired && pending_->status != BnetLoginStatus::pending) return;
    pending_->status = status;
    pending_->error = std::move(error);
}

AccountAuthStatus BnetSignIn::exchange_once(
    AppStore& store, HttpClient& http, const std::string& state, const std::string& code) {
    std::promise<AccountAuthStatus> promise;
    std::shared_future<AccountAuthStatus> answer;
    {
        // Looking up and registering happen under one lock, so two callers with the same code
        // cannot both become the first. The waiting below happens without it, or `poll` and
        // `finish` would be held up by the server.
        const std::lock_guard guard(lock_);
        if (exchange_ && exchange_->state == state && exchange_->code == code) {
            answer = exchange_->answer;
        } else {
            exchange_ = Exchange{state, code, promise.get_future().share()};
        }
    }
    if (answer.valid()) {
        answer.get();  // throws the first caller's error again
        return fetch_auth_status(store, http, false);
    }
    try {
        auto status = exchange_bnet_code(store, http, code);
        promise.set_value(status);
        return status;
    } catch (...) {
        // Callers that already wait hold their own copy of the future, so they get this error even
        // after the record is dropped.
        promise.set_exception(std::current_exception());
        const std::lock_guard guard(lock_);  // the player can try it again
        // Another sign-in or code may have taken the record's place during the request, and that
        // one must stay. After a success the record is kept, so that a late repeat finds it.
        if (exchange_ && exchange_->state == state && exchange_->code == code) exchange_.reset();
        throw;
    }
}

BnetLoginPoll BnetSignIn::poll(AppStore& store, HttpClient& http, std::string_view pollToken) {
    std::optional<BnetLoginPoll> answer;
    {
        const std::lock_guard guard(lock_);
        if (pending_ && pending_->state == trim(pollToken)) {
            // The last second still counts: a sign-in started at 1000 is pending at 1600 and
            // expired at 1601.
            if (pending_->status == BnetLoginStatus::pending && unix_time_secs() > pending_->expiresAt) {
                pending_->status = BnetLoginStatus::expired;
                pending_->error = expiredText;
            }
            answer = BnetLoginPoll{pending_->status, std::nullopt, pending_->error};
        }
    }
    // A completed sign-in also needs the account's data, which is fetched without the lock.
    if (answer && answer->status != BnetLoginStatus::complete) return *answer;
    auto status = fetch_auth_status(store, http, false);
    // Without a matching sign-in, the session decides: `complete` clears `pending_`, so the next
    // poll ends up here and still reports success.
    if (answer || status.loggedIn) return {BnetLoginStatus::complete, std::move(status), std::nullopt};
    return {BnetLoginStatus::expired, std::nullopt, std::string(expiredText)};
}

void BnetSignIn::cancel() { replace_pending(std::nullopt); }

void BnetSignIn::stop_listening() {
    if (!pending_) return;
    // The weak pointer is empty once the listener's thread has ended, and then there is nothing to
    // stop.
    if (const auto listener = pending_->listener.lock()) listener->stop();
}

void BnetSignIn::replace_pending(std::optional<Pending> next) {
    const std::lock_guard guard(lock_);
    // Must come before the assignment, which overwrites the pointer to the old listener.
    stop_listening();
    pending_ = std::move(next);
    exchange_.reset();
}

AccountAuthStatus BnetSignIn::complete(AppStore& store, HttpClient& http, const SignInCallback& callback) {
    const auto error = present(callback.error), state = present(callback.state),
               code = present(callback.code);
    {
        const std::lock_guard guard(lock_);
        if (error) {
            // Any web page can open such a link. Only the server can tell whether the link's state belongs to
            // this sign-in.
            if (pending_ && pending_->state == state) {
                pending_->status = BnetLoginStatus::error;
                pending_->error = error;
            }
            throw Failure(*error);
        }
        // A repeated code passes even without a running sign-in, because the first arrival may
        // have cleared `pending_` already. `exchange_once` then returns the first result.
        const bool repeated = exchange_ && exchange_->state == state && exchange_->code == code;
        // After this check `state` has a value: either it equals the one in `exchange_` or the one
        // in `pending_`. The code below relies on that.
        if (!repeated && (!state || !pending_ || pending_->state != *state)) {
            throw Failure("Battle.net sign-in state did not match active session.");
        }
        if (!repeated && unix_time_secs() > pending_->expiresAt) throw Failure(std::string(expiredText));
    }
    if (!code) throw Failure("Missing Battle.net callback code.");
    auto status = exchange_once(store, http, *state, std::string(trim(*code)));
    const std::lock_guard guard(lock_);
    // The player may have started another sign-in during the exchange; that one must go on.
    if (pending_ && pending_->state == *state) {
        stop_listening();
        pending_.reset();
    }
    return status;
}

}  // namespace tallowick
