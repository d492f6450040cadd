#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <future>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "url.h"

namespace tallowick {

using HttpHeaders = std::vector<std::pair<std::string, std::string>>;

struct HttpRequest {
    std::string method = "GET";
    std::string url;
    QueryPairs query = {};     // appended to the address, encoded like a form
    HttpHeaders headers = {};  // replace the client's own of the same name
    std::string network = {};  // the domain whose hosts may all have the credentials
    std::string body = {};
    std::filesystem::path bodyFile = {};  // sent instead of `body`

    // Where the body of a 2xx answer goes instead of into HttpResponse::body; others always go there. A file
    // that did not arrive whole is removed.
    std::filesystem::path saveTo = {};
    std::uint64_t mostInMemory = 0;  // a body up to this length stays in HttpResponse::body all the same

    // Called after each arrived piece of a 2xx answer with the bytes so far and, when announced, the whole
    // length. Runs on the client's own thread: every other transfer waits for it.
    std::function<void(std::uint64_t received, std::optional<std::uint64_t> length)> progress = {};

    // Asked before each piece of `bodyFile` is sent: the most bytes a second from now on, 0 for no limit.
    // Runs on the client's own thread, too.
    std::function<std::uint64_t()> sendLimit = {};

    std::chrono::seconds connectLimit{20};
    std::chrono::seconds silenceLimit{90};  // the longest time with less than 100 bytes a second
    // The same after all of `bodyFile` was sent, for a service that works on it before it answers. A
    // connection whose other end is gone breaks off earlier.
    std::optional<std::chrono::seconds> workLimit = {};
    std::optional<std::chrono::milliseconds> timeLimit = {};  // for the whole exchange, none by default
    std::uint64_t largestBody = 128 << 20;                    // in bytes; a longer one breaks off
};

struct HttpResponse {
    int status = 0;
    HttpHeaders headers;
    std::string body;

    bool ok() const { return status >= 200 && status <= 299; }
    // The first header of that name, without regard to letter case.
    std::optional<std::string> header(std::string_view name) const;
    // What the server's clock said, in seconds since 1970.
    std::optional<std::uint64_t> date() const;
};

// Thrown if no usable answer arrived. The text is the cause, to be put behind a sentence. It never contains
// the address, which may have a secret in it.
class HttpFailure : public std::runtime_error {
public:
    enum class Cause { address, dns, connect, tls, timeout, closed, redirects, length, file, cancelled };

    HttpFailure(Cause cause, bool answered, const std::string& text)
        : std::runtime_error(text), cause(cause), answered(answered) {}

    Cause cause;
    bool answered;  // the status had arrived, only the body broke off
};

// All requests of the program go through one client, which keeps connections open for the next. Redirects are
// followed; credentials are not sent on to another host, unless it belongs to the request's network. Safe to
// use from any thread.
class HttpClient {
public:
    explicit HttpClient(std::string userAgent);
    ~HttpClient();  // cancels what is still under way

    // Waits for the answer. Any status is an answer; throws HttpFailure when none arrives whole.
    HttpResponse send(HttpRequest request) { return start(std::move(request)).get(); }

    // Returns at once, so that several requests are under way together; `get()` then answers like `send`.
    std::future<HttpResponse> start(HttpRequest request);

private:
    class Loop;
    std::unique_ptr<Loop> loop_;
};

}  // namespace tallowick
