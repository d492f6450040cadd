/*
 * Tests the account code against a loopback server that plays Tallowick Cloud: sessions, the
 * Battle.net sign-in, relayed requests, web links and share codes. A test sets the fixture's
 * answer function to decide what the server says, calls the code with the fixture's store and HTTP
 * client, then checks the result and, where it matters, the stored configuration. Some of these
 * functions also check what was sent. In the sign-in tests, visit stands in for the browser at the
 * listener that BnetSignIn opens. The share code test needs neither server nor store.
 */
#include <gmock/gmock.h>

#include <atomic>

#include "app_config.h"
#include "failure_of.h"
#include "files.h"
#include "loopback_server.h"
#include "relays.h"
#include "session.h"
#include "share_codes.h"
#include "sign_in.h"

namespace tallowick {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

// Differs from the user that sign_in stores, so a test can tell whether the server's data were
// taken over.
constexpr std::string_view user = R"({"id":7,"bnetSub":"sub","battletag":"Player#1234"})";

// The order of the members matters: the store lies in the folder, and the server calls the answer
// function, which is declared before it and so is destroyed after it.
class AccountTest : public testing::Test {
protected:
    AccountTest() {
        setenv("XDG_DATA_HOME", folder.path().c_str(), 1);
        // The members exist before this body runs, so the server already has its address. The
        // blanks and slashes around it make the tests cover the tidying of a typed address, too.
        store.update_config(
            [&](AppConfig& config) { config.marketServerUrl = " " + server.address() + "// "; });
    }

    // Answers the request for the sign-in configuration itself, so a test's own function sees only
    // the requests that the test is about.
    std::string serve(const std::string& request) {
        const auto line = request.substr(0, request.find(" HTTP/"));
        if (line == "GET /api/v1/auth/config") {
            return LoopbackServer::answer(200, R"({"bnetConfigured":true,"loginUrl":"","callbackUrl":"cb"})");
        }
        return answer(line, request);
    }

    // This session names no server. The tests expect it to count for the configured one.
    void sign_in(const std::string& token) {
        store.update_config(
            [&](AppConfig& config) { config.authSession = {token, {1, "old", "Old#1", 0}, 5}; });
    }

    TemporaryFolder folder;
    AppStore store{folder.path()};
    HttpClient http{"Tallowick/0.1.0"};
    std::function<std::string(const std::string& line, const std::string& request)> answer =
        [](const auto&, const auto&) { return LoopbackServer::answer(404, ""); };
    LoopbackServer server{[this](const std::string& request) { return serve(request); }};
};

TEST_F(AccountTest, FollowsWhatTheServerSaysOfTheSession) {
    EXPECT_EQ(server_base_url(store), server.address());
    sign_in("t");
    answer = [](const auto&, const auto& request) {
        EXPECT_THAT(request, HasSubstr("Authorization: Bearer t\r\n"));
        return LoopbackServer::answer(200, user);
    };
    EXPECT_EQ(fetch_auth_status(store, http, true).user->battletag, "Player#1234");
    // The user was replaced, but the time of the sign-in is kept.
    EXPECT_EQ(store.read_config().authSession->loggedInAt, 5u);

    // A server error says nothing about the token, so the session stays. Only the 401 after it
    // removes the session.
    answer = [](const auto&, const auto&) { return LoopbackServer::answer(500, ""); };
    EXPECT_TRUE(fetch_auth_status(store, http, true).loggedIn);
    answer = [](const auto&, const auto&) { return LoopbackServer::answer(401, ""); };
    EXPECT_FALSE(fetch_auth_status(store, http, true).loggedIn);
    EXPECT_FALSE(store.read_config().authSession);
}

TEST_F(AccountTest, TakesASessionToItsOwnServerOnly) {
    store.update_config([](AppConfig& config) {
        config.authSession = {"t", {1, "sub", "Player#1", 0}, 5, "https://one.example/api"};
    });
    const auto goes_to = [&](const std::string& address) {
        // Changes only the configured server, while the stored session keeps its own.
        store.update_config([&](AppConfig& config) { config.marketServerUrl = address; });
        return session_token(store) == "t" && current_session(store)->user.id == 1;
    };
    // Capitals in scheme and host, the default port 443, blanks and trailing slashes make no
    // difference.
    for (const auto* same : {"https://one.example/api", " HTTPS://One.Example:443/api// "})
        EXPECT_TRUE(goes_to(same)) << same;
    // Another scheme, path, port or host does, even where the address begins with the same text.
    for (const auto* other : {"http://one.example/api",
             "https://one.example",
             "https://one.example:8/api",
             "https://one.example.evil/api",
             "one.example",
             ""})
        EXPECT_FALSE(goes_to(other)) << other;
    // A mismatch hides the session but does not delete it, so it can be used again at its own
    // server.
    EXPECT_TRUE(goes_to("https://one.example/api/"));
}

TEST_F(AccountTest, KeepsASessionThatBeganWhileTheOldOneWasChecked) {
    sign_in("old");
    // The stored session changes while the request with the old token is under way. So the 401 is
    // about a token that is no longer stored, and it must not sign the player out.
    answer = [this](const auto&, const auto&) {
        sign_in("new");
        return LoopbackServer::answer(401, "");
    };
    EXPECT_TRUE(fetch_auth_status(store, http, true).loggedIn);
    EXPECT_EQ(store.read_config().authSession->token, "new");
}

TEST_F(AccountTest, SignsOutWhateverTheServerSays) {
    sign_in("t");
    answer = [](const auto& line, const auto&) {
        EXPECT_EQ(line, "POST /api/v1/auth/logout");
        // This is not even an HTTP answer, yet the logout must neither throw nor leave the player
        // signed in.
        return std::string("nonsense");
    };
    EXPECT_FALSE(logout_tallowick_account(store, http).loggedIn);
}

// Plays the browser: sends one request to the listener and returns the answer.
std::string visit(HttpClient& http, const std::string& address) {
    try {
        return http.send({.url = address}).body;
    } catch (const HttpFailure&) {
        return "no answer";
    }
}

// Whether the listener at this address ends within a few seconds.
bool is_refused_in_time(HttpClient& http, const std::string& address) {
    // If every try runs into its time limit, 20 of them at 200 ms take about 4 seconds.
    for (int tries = 0; tries < 20; ++tries) {
        try {
            http.send({.url = address, .timeLimit = std::chrono::milliseconds(200)});
        } catch (const HttpFailure& failure) {
            // A time-out can mean that the socket still listens but nobody serves it, so only a
            // failure to connect proves the end.
            if (failure.cause == HttpFailure::Cause::connect) return true;
        }
    }
    return false;
}

TEST_F(AccountTest, SignsInThroughTheListener) {
    answer = [](const auto& line, const auto& request) {
        EXPECT_EQ(line, "POST /api/v1/auth/exchange");
        // The browser brings +a+b+ as the code. Decoding turns each plus into a blank, and
        // trimming leaves "a b".
        EXPECT_THAT(request, HasSubstr(R"({"code":"a b"})"));
        return LoopbackServer::answer(200, R"({"token":"fresh","user":)" + std::string(user) + "}");
    };
    // A promise takes only one value, so the callback must not come twice.
    std::promise<AccountAuthStatus> told;
    BnetSignIn signIn;
    const auto start = signIn.start(store, http, [&](const auto& status) { told.set_value(status); });
    EXPECT_EQ(start.pollToken.size(), 48u);
    EXPECT_THAT(start.authorizeUrl, HasSubstr("/auth/login?app_callback=http%3A%2F%2F127.0.0.1%3A"));
    EXPECT_EQ(signIn.poll(store, http, " " + start.pollToken).status, BnetLoginStatus::pending);

    // Neither a request without a code nor one with a foreign state ends the sign-in: the right
    // one after them still succeeds.
    EXPECT_EQ(visit(http, start.callbackUrl + "?state=" + start.pollToken), "no answer");
    EXPECT_THAT(visit(http, start.callbackUrl + "?code=stolen&state=forged"), HasSubstr("State Mismatch"));
    EXPECT_THAT(visit(http, start.callbackUrl + "?code=+a+b+&state=" + start.pollToken),
        HasSubstr("Signed in as Player#1234"));
    // Waits until the callback has run; poll and the store are checked after that.
    EXPECT_TRUE(told.get_future().get().loggedIn);
    EXPECT_EQ(signIn.poll(store, http, start.pollToken).status, BnetLoginStatus::complete);
    EXPECT_EQ(store.read_config().authSession->token, "fresh");
    EXPECT_TRUE(is_refused_in_time(http, start.callbackUrl)) << "the browser's next request waits for ever";
}

TEST_F(AccountTest, ExchangesACodeOnceHoweverOftenALinkBringsIt) {
    std::atomic<int> exchanges = 0;
    answer = [&](const auto&, const auto&) {
        // Only the first exchange fails, and the count shows how many calls reached the server.
        if (++exchanges == 1) return LoopbackServer::answer(400, R"({"error":"Try again <now>."})");
        return LoopbackServer::answer(200, R"({"token":"fresh","user":)" + std::string(user) + "}");
    };
    BnetSignIn signIn;
    const auto start = signIn.start(store, http, [](const auto&) {});
    const auto complete = [&](const SignInCallback& callback) {
        return failure_of([&] { signIn.complete(store, http, callback); });
    };
    const SignInCallback callback{"code", start.pollToken, std::nullopt};
    EXPECT_EQ(
        complete({"code", "forged", std::nullopt}), "Battle.net sign-in state did not match active session.");
    EXPECT_EQ(complete({"code", std::nullopt, std::nullopt}),
        "Battle.net sign-in state did not match active session.");
    // An error without a state has its text passed on, but the sign-in stays pending.
    EXPECT_EQ(complete({std::nullopt, std::nullopt, "Call 555-1234"}), "Call 555-1234");
    EXPECT_EQ(signIn.poll(store, http, start.pollToken).status, BnetLoginStatus::pending);
    // A refused exchange leaves the sign-in open as well, so the same code can be tried again.
    EXPECT_EQ(complete(callback), "Try again <now>.");
    EXPECT_EQ(signIn.poll(store, http, start.pollToken).status, BnetLoginStatus::pending);

    // Two threads bring the same code at once. Both must succeed, and so must a third call after
    // them, with a single exchange for all three. Together with the one that failed before, that
    // makes 2.
    auto twin = std::async(std::launch::async, [&] { return complete(callback); });
    EXPECT_EQ(complete(callback), "no failure");
    EXPECT_EQ(twin.get(), "no failure");
    EXPECT_EQ(complete(callback), "no failure");
    EXPECT_EQ(exchanges, 2);
    // Cancelling forgets even a finished sign-in, so its state no longer matches.
    signIn.cancel();
    EXPECT_EQ(complete(callback), "Battle.net sign-in state did not match active session.");
}

TEST_F(AccountTest, ASecondStartEndsTheFirst) {
    BnetSignIn signIn;
    const auto first = signIn.start(store, http, [](const auto&) {});
    const auto second = signIn.start(store, http, [](const auto&) {});
    EXPECT_EQ(signIn.poll(store, http, first.pollToken).error, "Battle.net sign-in session expired.");
    // The error wins over the code that comes with it. The page shows it escaped, while poll
    // returns the plain text.
    EXPECT_THAT(visit(http, second.callbackUrl + "?error=%3Cno%3E&code=1&state=" + second.pollToken),
        HasSubstr("&lt;no&gt;"));
    // Does not assume that poll knows the outcome as soon as the page has arrived.
    while (signIn.poll(store, http, second.pollToken).status == BnetLoginStatus::pending)
        std::this_thread::yield();
    EXPECT_EQ(signIn.poll(store, http, second.pollToken).error, "<no>");
}

TEST_F(AccountTest, RelaysWithTheSessionAndItsOwnWords) {
    answer = [](const auto& line, const auto& request) {
        if (contains(line, "refused")) return LoopbackServer::answer(403, R"({"error":"Not yours."})");
        if (contains(line, "broken")) return LoopbackServer::answer(502, "<html>");
        if (contains(line, "empty")) return LoopbackServer::answer(204, "");
        // The first two escapes are halves of surrogate pairs without their partners, and each
        // becomes U+FFFD. The last two belong together and become one character.
        if (contains(line, "cut"))
            return LoopbackServer::answer(200, R"("Go \ud83d and \udca9\ud83d\udca9")");
        // Echoes the request line and adds a t if the session's token came along, so the results
        // below show both.
        return LoopbackServer::answer(200, write_json(line + (contains(request, "Bearer t") ? " t" : "")));
    };
    EXPECT_EQ(*codex_fetch_json(store, http, "/a?b=1").text(), "GET /a?b=1");
    EXPECT_EQ(*codex_fetch_json(store, http, "/cut").text(), "Go \uFFFD and \uFFFD\U0001F4A9");
    sign_in(" t ");
    // The method is trimmed and put in capitals. PATCH, in the next case, goes out as GET.
    EXPECT_EQ(*server_api_request(store, http, " post ", "/a", JsonValue{}).text(), "POST /a t");
    EXPECT_EQ(*server_api_request(store, http, "PATCH", "/a", std::nullopt).text(), "GET /a t");

    struct {
        std::string path, sentence;
    } cases[] = {
        {"a", "The server path must begin with a slash (/)."},
        {"/refused", "Not yours."},
        {"/broken", "Tallowick Cloud returned HTTP 502"},
        {"/empty", "Invalid answer from Tallowick Cloud: EOF"},
    };
    // The empty 204 answer is expected to fail as JSON that ends too early, not to count as
    // success. Only the start of each sentence is compared.
    for (const auto& [path, sentence] : cases) {
        EXPECT_THAT(failure_of([&] { logs_fetch_json(store, http, path); }), StartsWith(sentence)) << path;
    }
}

TEST_F(AccountTest, TellsARefusalFromWhatCanBeTriedAgain) {
    using enum Failure::Kind;
    // 401 and 429 are in the 4xx range like the refusals, but count as other: a new sign-in or a
    // pause can change the outcome.
    const std::pair<int, Failure::Kind> cases[] = {{400, refused},
        {401, other},
        {403, refused},
        {404, missing},
        {413, refused},
        {429, other},
        {503, other}};
    for (const auto& [status, kind] : cases) {
        answer = [&](const auto&, const auto&) { return LoopbackServer::answer(status, ""); };
        try {
            logs_fetch_json(store, http, "/");
            ADD_FAILURE() << status;
        } catch (const Failure& failure) {
            EXPECT_EQ(failure.kind, kind) << status;
        }
    }
}

TEST_F(AccountTest, LinksToTheWebSiteSignedInWhereItCan) {
    answer = [](const auto&, const auto&) { return LoopbackServer::answer(200, R"({"code":"a+/="})"); };
    const auto page = [&](std::optional<std::string> path) {
        // Cuts off the server's address, so the cases compare only what follows it.
        return get_authenticated_web_url(store, http, path).substr(server.address().size());
    };
    EXPECT_EQ(page(std::nullopt), "/");
    // A full address of another site is not used; the link leads to the start page instead.
    EXPECT_EQ(page("https://elsewhere.example"), "/");
    sign_in("t");
    // The path already has a query, so the code is joined with an ampersand. Its plus, slash and
    // equals sign are escaped, because a bare plus in a query can be read as a blank.
    EXPECT_EQ(page(" /a?b=1 "), "/a?b=1&auth_code=a%2B%2F%3D");
    // If the server gives no code, the link is still returned, only without signing in.
    answer = [](const auto&, const auto&) { return LoopbackServer::answer(500, ""); };
    EXPECT_EQ(page("/a"), "/a");
}

TEST(ShareCodes, ReadWhatTheyWriteAndSayWhatIsWrong) {
    const ExportedAddonPack pack{
        1, Flavor::retail, "A", std::nullopt, {{Provider::tuk_ui, "elvui", "ElvUI"}}};
    const auto code = encode_addon_share_code(pack);
    // Skipping 4 characters drops the prefix TW1:, so that blanks and line breaks can be put
    // around both parts. Encoding the parsed pack must give the same code again.
    EXPECT_EQ(encode_addon_share_code(parse_addon_pack(" TW1: \n" + code.substr(4) + "\n")), code);
    // An unknown member is ignored, and a pack may be plain JSON without the prefix.
    EXPECT_EQ(parse_addon_pack(R"({"version":2,"flavor":"retail","addons":[],"more":1})").version, 2u);

    constexpr auto damaged = "That share code looks incomplete or damaged. Try copying it again.";
    constexpr auto unreadable = "That share code could not be read. Make sure you copied the full code.";
    constexpr auto unknown =
        "Could not read that share code. Paste a valid Tallowick share code and try again.";
    // Capitals count: the prefix tw1: is not recognised, and Retail is not accepted as the flavor
    // retail.
    const std::pair<std::string, std::string> cases[] = {
        {code.substr(0, code.size() - 1), damaged},
        {"TW1:{}", damaged},
        {"TW1:", unreadable},
        {"TW1:e30=", unreadable},
        {"tw1:e30=", unknown},
        {"", unknown},
        {R"({"version":1,"flavor":"Retail","addons":[]})", unknown},
    };
    for (const auto& [text, sentence] : cases) {
        EXPECT_EQ(failure_of([&] { parse_addon_pack(text); }), sentence) << text;
    }
}

}  // namespace
}  // namespace tallowick
