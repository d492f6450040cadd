#include "http.h"

#include <dlfcn.h>
#include <gmock/gmock.h>
#include <netdb.h>
#include <sys/resource.h>

#include <barrier>
#include <csignal>
#include <fstream>
#include <semaphore>

#include "files.h"
#include "loopback_server.h"

using namespace tallowick;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

std::string content_of(const std::filesystem::path& file) {
    std::ifstream input(file);
    return {std::istreambuf_iterator<char>(input), {}};
}

std::binary_semaphore nameServerAnswers{0};  // released when the name server may answer for slow.invalid

std::string echo(const std::string& request) { return LoopbackServer::answer(200, request); }

HttpFailure failure_of(HttpClient& client, HttpRequest request) {
    try {
        client.send(std::move(request));
    } catch (const HttpFailure& failure) {
        return failure;
    }
    ADD_FAILURE() << "an answer arrived";
    return {HttpFailure::Cause::closed, false, ""};
}

}  // namespace

// Replaces the system's function that finds a server's address.
extern "C" int getaddrinfo(const char* name, const char* port, const addrinfo* hints, addrinfo** found) {
    if (name && name == std::string("slow.invalid")) nameServerAnswers.acquire();
    static const auto next = reinterpret_cast<decltype(&getaddrinfo)>(::dlsym(RTLD_NEXT, "getaddrinfo"));
    return next(name, port, hints, found);
}

TEST(Http, SendsWhatWasAskedAndNothingElse) {
    LoopbackServer server(echo);
    HttpClient client("Tallowick/1");
    const auto get = client.send({.url = server.address("/My Addon.zip?b=c"), .query = {{"q", "x y"}}}).body;
    EXPECT_THAT(get, StartsWith("GET /My%20Addon.zip?b=c&q=x+y HTTP/1.1\r\n"));
    EXPECT_THAT(get, HasSubstr("User-Agent: Tallowick/1\r\n"));

    const auto post = client
                          .send({.method = "POST",
                              .url = server.address(),
                              .headers = {{"user-agent", "Other"}},
                              .body = "{}"})
                          .body;
    EXPECT_THAT(post, StartsWith("POST / HTTP/1.1\r\n"));
    EXPECT_THAT(post, HasSubstr("user-agent: Other\r\n"));
    EXPECT_THAT(post, Not(HasSubstr("Tallowick")));
    EXPECT_THAT(post, Not(HasSubstr("Content-Type")));
    EXPECT_THAT(post, EndsWith("\r\n\r\n{}"));
}

TEST(Http, FilesGoUpAndComeDown) {
    LoopbackServer server([](const std::string& request) {
        return LoopbackServer::answer(
            request.starts_with("PUT") ? 200 : 404, request.substr(request.find("\r\n\r\n") + 4));
    });
    HttpClient client("x");
    const TemporaryFolder folder;
    const auto up = folder.path() / "up", down = folder.path() / "down";
    const std::string content(300'000, 'a');
    std::ofstream(up) << content;
    std::filesystem::remove(down);

    std::uint64_t received = 0;
    const auto stored = client.send({.method = "PUT",
        .url = server.address(),
        .bodyFile = up,
        .saveTo = down,
        .progress = [&](auto bytes, auto length) {
            EXPECT_GT(bytes, received);
            EXPECT_EQ(length, content.size());
            received = bytes;
        }});
    EXPECT_EQ(stored.body, "");
    EXPECT_EQ(received, content.size());
    EXPECT_EQ(content_of(down), content);

    std::filesystem::remove(down);
    EXPECT_EQ(
        client.send({.method = "POST", .url = server.address(), .body = "why", .saveTo = down}).body, "why");
    EXPECT_FALSE(std::filesystem::exists(down));
}

// The game needs the line at first. Without a limit, the rest is sent at once.
TEST(Http, SendsAsFastAsItMayAtEachMoment) {
    LoopbackServer server([](const std::string&) { return LoopbackServer::answer(200, ""); });
    HttpClient client("tests");
    const TemporaryFolder folder;
    const auto file = folder.path() / "slow";
    std::ofstream(file) << std::string(20'000'000, 'a');
    const auto begin = std::chrono::steady_clock::now();
    const auto seconds = [&] {
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
    };
    std::uint64_t asked = 0;
    double limited = 0;
    client.send({.method = "POST", .url = server.address(), .bodyFile = file, .sendLimit = [&] {
                     const bool isLimited = ++asked <= 10;
                     if (isLimited) limited = seconds();
                     return isLimited ? std::uint64_t(500'000) : 0;
                 }});
    EXPECT_GT(limited, 0.5);
    EXPECT_LT(seconds(), 20);  // it would be 40
}

TEST(Http, OnlyWhatIsTooLargeForMemoryGoesIntoAFile) {
    const std::string content(300'000, 'a');
    LoopbackServer announced([&](const std::string&) { return LoopbackServer::answer(200, content); });
    LoopbackServer endless([&](const std::string&) { return "HTTP/1.1 200 X\r\n\r\n" + content; });
    HttpClient client("x");
    const TemporaryFolder folder;
    const auto down = folder.path() / "large";
    for (auto* server : {&announced, &endless}) {
        std::filesystem::remove(down);
        const auto get = [&](std::uint64_t most) {
            return client.send({.url = server->address(), .saveTo = down, .mostInMemory = most}).body;
        };
        EXPECT_EQ(get(content.size()), content);
        EXPECT_FALSE(std::filesystem::exists(down));
        EXPECT_EQ(get(content.size() - 1), "");
        EXPECT_EQ(content_of(down), content);
    }
}

TEST(Http, CredentialsStayWithTheHostTheyWereMeantFor) {
    LoopbackServer other(echo);
    LoopbackServer first([&](const std::string& request) {
        if (request.starts_with("GET /near")) return echo(request);
        const auto target = request.starts_with("POST /near") ? std::string("/near") : other.address("/far");
        return LoopbackServer::answer(302, "moved", "Location: " + target + "\r\n");
    });
    HttpClient client("x");
    const HttpHeaders headers = {{"Authorization", "Bearer 1"}, {"X-Api-Key", "2"}, {"Accept", "a/b"}};

    const auto near =
        client.send({.method = "POST", .url = first.address("/near"), .headers = headers, .body = "{}"}).body;
    EXPECT_THAT(near, StartsWith("GET /near"));
    EXPECT_THAT(near, HasSubstr("Bearer 1"));
    EXPECT_THAT(near, HasSubstr("X-Api-Key: 2"));

    const auto far = client.send({.url = first.address("/start"), .headers = headers}).body;
    EXPECT_THAT(far, StartsWith("GET /far"));
    EXPECT_THAT(far, HasSubstr("Accept: a/b"));
    EXPECT_THAT(far, Not(HasSubstr("Bearer 1")));
    EXPECT_THAT(far, Not(HasSubstr("X-Api-Key")));

    const auto within = [&](const char* network) {
        return client.send({.url = first.address("/start"), .headers = headers, .network = network}).body;
    };
    EXPECT_THAT(within("127.0.0.1"), HasSubstr("X-Api-Key: 2"));
    EXPECT_THAT(within("0.0.1"), HasSubstr("X-Api-Key: 2"));
    for (const auto* other : {"7.0.0.1", "localhost", "."}) {
        EXPECT_THAT(within(other), Not(HasSubstr("X-Api-Key"))) << other;
    }
}

TEST(Http, ReachesTheHostsThatNeedNoProxy) {
    LoopbackServer proxy(echo);
    ::setenv("http_proxy", proxy.address().c_str(), 1);
    HttpClient client("x");
    const auto uses_proxy = [&] {
        try {
            return client.send({.url = "http://near.invalid/"}).ok();
        } catch (const HttpFailure&) {
            return false;
        }
    };
    EXPECT_TRUE(uses_proxy());
    const std::pair<const char*, const char*> settings[] = {
        {"no_proxy", "far.invalid,near.invalid"}, {"NO_PROXY", "near.invalid"}, {"no_proxy", "*"}};
    for (const auto& [name, hosts] : settings) {
        ::setenv(name, hosts, 1);
        EXPECT_FALSE(uses_proxy()) << name << hosts;
        ::unsetenv(name);
    }
    ::unsetenv("http_proxy");
}

TEST(Http, RequestsOfASearchAreUnderWayTogether) {
    std::barrier all(10);  // answers only after all requests have arrived
    LoopbackServer server([&](const std::string& request) {
        all.arrive_and_wait();
        return echo(request);
    });
    HttpClient client("x");
    std::vector<std::future<HttpResponse>> answers;
    for (int i = 0; i < 10; ++i) answers.push_back(client.start({.url = server.address()}));
    for (auto& answer : answers) EXPECT_TRUE(answer.get().ok());
}

TEST(Http, FailuresSayWhatHappened) {
    using Cause = HttpFailure::Cause;
    std::string answer;
    LoopbackServer server([&](const std::string&) { return answer; });
    HttpClient client("x");
    int closedPort = 0;
    {
        LoopbackServer gone(echo);
        closedPort = std::stoi(gone.address().substr(17));
    }
    struct {
        std::string url, answer;
        Cause cause;
        bool answered;
        const char* text;
    } cases[] = {
        {"http://tallowick.invalid/", "", Cause::dns, false, "not found. Check your internet connection"},
        {"http://127.0.0.1:" + std::to_string(closedPort), "", Cause::connect, false, "cannot be reached"},
        {"file:///etc/passwd", "", Cause::address, false, "address"},
        {"", "", Cause::address, false, "address"},
        {server.address().substr(7), "", Cause::address, false, "address"},  // without "http://"
        {server.address(), "", Cause::closed, false, "broke off"},
        {server.address(),
            "HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nhalf",
            Cause::closed,
            true,
            "broke off"},
        {server.address(),
            LoopbackServer::answer(302, "", "Location: /\r\n"),
            Cause::redirects,
            true,
            "redirects"},
    };
    for (const auto& row : cases) {
        answer = row.answer;
        const auto failure = failure_of(client, {.url = row.url});
        EXPECT_EQ(failure.cause, row.cause) << row.url << row.answer << failure.what();
        EXPECT_EQ(failure.answered, row.answered) << row.url << row.answer;
        EXPECT_THAT(failure.what(), HasSubstr(row.text));
    }
}

TEST(Http, AKeyWithALineBreakBecomesNoSecondHeader) {
    LoopbackServer server(echo);
    HttpClient client("x");
    const HttpHeaders headers = {{"x-api-key", "1\r\nCookie: 2"}};
    EXPECT_EQ(
        failure_of(client, {.url = server.address(), .headers = headers}).cause, HttpFailure::Cause::address);
}

TEST(Http, NobodyWaitsForASilentServerForEver) {
    std::promise<void> tested;
    auto silence = tested.get_future().share();
    LoopbackServer server([&](const std::string&) {
        silence.wait();
        return std::string();
    });
    auto client = std::make_unique<HttpClient>("x");
    const auto late =
        failure_of(*client, {.url = server.address(), .timeLimit = std::chrono::milliseconds(20)});
    EXPECT_EQ(late.cause, HttpFailure::Cause::timeout);
    EXPECT_THAT(late.what(), HasSubstr("too long"));

    auto abandoned = client->start({.url = server.address()});
    client.reset();
    EXPECT_THROW(abandoned.get(), HttpFailure);
    tested.set_value();
}

// One server works on what it got. The other one takes nothing more, as after a change of the network.
TEST(Http, AServerMayWorkLongerThanALineMayBeSilent) {
    const TemporaryFolder folder;
    const auto file = folder.path() / "long";
    std::ofstream(file) << 'a';
    std::filesystem::resize_file(file, 64 << 20);  // more than the system takes for a connection
    const auto upload = [&](const std::string& url) {
        return HttpRequest{.method = "POST",
            .url = url,
            .bodyFile = file,
            .silenceLimit = std::chrono::seconds(1),
            .workLimit = std::chrono::seconds(60)};
    };
    std::promise<void> given;
    std::promise<void> got;
    LoopbackServer worker([&](const std::string&) {
        got.set_value();
        given.get_future().wait();
        return LoopbackServer::answer(200, "done");
    });
    const Listener deaf;
    HttpClient client("x");
    auto answer = client.start(upload(worker.address()));
    got.get_future().wait();
    EXPECT_EQ(failure_of(client, upload(deaf.address())).cause, HttpFailure::Cause::timeout);
    given.set_value();
    EXPECT_EQ(answer.get().body, "done");
}

TEST(Http, ASilentConnectionServesNobodyElse) {
    std::promise<std::string> greeting;
    LoopbackServer server([&](const std::string& request) {
        greeting.set_value(request);
        return std::string();
    });
    HttpClient client("x");
    const auto address = "https" + server.address().substr(4);
    failure_of(client, {.url = address, .timeLimit = std::chrono::milliseconds(500)});
    // The list of offered protocols only has this one, because HTTP/2 would use the same connection for
    // several requests.
    EXPECT_THAT(greeting.get_future().get(), HasSubstr(std::string("\0\x09\x08http/1.1", 11)));
}

TEST(Http, ASlowNameServerHoldsUpNobody) {
    HttpClient client("x");
    const auto lost =
        client.start({.url = "http://slow.invalid/", .timeLimit = std::chrono::milliseconds(20)});
    const auto ended = lost.wait_for(std::chrono::seconds(10));
    nameServerAnswers.release();
    EXPECT_EQ(ended, std::future_status::ready);
}

TEST(Http, AnAnswerBreaksOffWhereItIsTooLong) {
    LoopbackServer server(
        [](const std::string&) { return LoopbackServer::answer(200, std::string(10, 'x')); });
    HttpClient client("x");
    EXPECT_EQ(client.send({.url = server.address(), .largestBody = 10}).body.size(), 10u);
    const auto failure = failure_of(client, {.url = server.address(), .largestBody = 9});
    EXPECT_EQ(failure.cause, HttpFailure::Cause::length);
    EXPECT_STREQ(failure.what(), "the answer is too long");

    LoopbackServer large(
        [](const std::string&) { return "HTTP/1.1 200 X\r\nContent-Length: 200000000\r\n\r\nx"; });
    EXPECT_STREQ(failure_of(client, {.url = large.address()}).what(), "the answer is too long");
}

TEST(Http, AFileThatDoesNotFitOnTheDiskIsRemoved) {
    LoopbackServer server([](const std::string&) { return LoopbackServer::answer(200, "longer than that"); });
    HttpClient client("x");
    const TemporaryFolder folder;
    const auto down = folder.path() / "full";
    ::signal(SIGXFSZ, SIG_IGN);
    rlimit before;
    ::getrlimit(RLIMIT_FSIZE, &before);
    const rlimit small = {4, before.rlim_max};
    ::setrlimit(RLIMIT_FSIZE, &small);
    const auto failure = failure_of(client, {.url = server.address(), .saveTo = down});
    ::setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(failure.cause, HttpFailure::Cause::file);
    EXPECT_FALSE(std::filesystem::exists(down));
}

TEST(Http, WhatTheCallersOwnFunctionThrowsComesBack) {
    LoopbackServer server(echo);
    HttpClient client("x");
    EXPECT_THROW(client.send({.url = server.address(),
                     .progress = [](auto, auto) { throw std::out_of_range("full"); }}),
        std::out_of_range);
}
