#include "http.h"

#include <curl/curl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <mutex>
#include <thread>
#include <utility>

#include "large_pages.h"
#include "text.h"

namespace tallowick {
namespace {

using Cause = HttpFailure::Cause;

constexpr int mostRedirects = 10;

struct CloseFile {
    void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, CloseFile>;

// libcurl itself takes the address apart, so that both always see the same host.
struct Origin {
    std::string scheme, host, port;
    bool operator==(const Origin&) const = default;

    bool lies_in(std::string_view domain) const {
        return !domain.empty() && (host == domain || host.ends_with("." + std::string(domain)));
    }
};

Origin origin_of(const std::string& address) {
    const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> url(curl_url(), curl_url_cleanup);
    curl_url_set(url.get(), CURLUPART_URL, address.c_str(), 0);
    const auto part = [&](CURLUPart which) {
        char* text = nullptr;
        if (curl_url_get(url.get(), which, &text, CURLU_DEFAULT_PORT) != CURLUE_OK) return std::string();
        std::string copy = ascii_lower(text);
        curl_free(text);
        return copy;
    };
    return {part(CURLUPART_SCHEME), part(CURLUPART_HOST), part(CURLUPART_PORT)};
}

// A proxy that knows the outside world cannot reach services on this machine. "*" counts only when
// it stands alone.
std::string hosts_without_proxy() {
    const char* hosts = std::getenv("no_proxy");
    if (!hosts) hosts = std::getenv("NO_PROXY");
    if (!hosts) hosts = "";
    return hosts == std::string_view("*") ? "*" : "localhost,127.0.0.1,::1," + std::string(hosts);
}

// The other end of a connection confirms what it gets, also while its program is busy. Without this, what was
// sent into a dead connection looks like a question that is being worked on.
constexpr std::chrono::seconds longestUnconfirmed{30};

int watch_other_end(void*, curl_socket_t socket, curlsocktype) {
    const auto limit = static_cast<unsigned>(longestUnconfirmed / std::chrono::milliseconds(1));
    ::setsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &limit, sizeof limit);
    return CURL_SOCKOPT_OK;
}

// Words for players, at the end of a sentence; libcurl's own would name files and options.
HttpFailure failure_of(CURLcode code, bool answered) {
    struct {
        CURLcode code;
        Cause cause;
        const char* text;
    } static constexpr known[] = {
        {CURLE_URL_MALFORMAT, Cause::address, "the address cannot be used"},
        {CURLE_UNSUPPORTED_PROTOCOL, Cause::address, "the address cannot be used"},
        {CURLE_COULDNT_RESOLVE_HOST, Cause::dns, "the server was not found. Check your internet connection."},
        {CURLE_COULDNT_RESOLVE_PROXY, Cause::dns, "the proxy was not found. Check your internet connection."},
        {CURLE_COULDNT_CONNECT, Cause::connect, "the server cannot be reached right now."},
        {CURLE_OPERATION_TIMEDOUT, Cause::timeout, "the server took too long to answer."},
        {CURLE_SSL_CONNECT_ERROR, Cause::tls, "no secure connection could be made."},
        {CURLE_PEER_FAILED_VERIFICATION, Cause::tls, "the server's certificate is not valid."},
        {CURLE_ABORTED_BY_CALLBACK, Cause::cancelled, "cancelled"},
        {CURLE_WRITE_ERROR, Cause::file, "the answer could not be stored"},
        {CURLE_READ_ERROR, Cause::file, "the file to send could not be read"},
    };
    for (const auto& row : known)
        if (row.code == code) return {row.cause, answered, row.text};
    return {Cause::closed, answered, "the connection broke off."};
}

// One request on its way, redirects included. Lives on the client's thread once it is started.
class Transfer {
public:
    Transfer(HttpRequest request, const std::string& userAgent);
    ~Transfer();

    CURL* handle() const { return handle_; }
    std::future<HttpResponse> answer() { return answer_.get_future(); }

    void prepare();
    // Returns true if the answer is a redirect, and the transfer has to run again.
    bool redirected();
    void finish(CURLcode code);
    void fail(const HttpFailure& failure);

private:
    void set_body();
    std::size_t read_body(char* buffer, std::size_t room);
    void limit_sending(std::uint64_t limit);
    std::uint64_t send_limit() const { return request_.sendLimit ? request_.sendLimit() : 0; }
    void read_header(std::string_view line);
    bool take_piece(std::string_view piece);
    bool store(std::string_view piece);
    bool write(std::string_view bytes);
    bool open_target();
    bool is_redirect() const;
    std::optional<std::uint64_t> length() const;

    HttpRequest request_;
    HttpResponse response_;
    std::promise<HttpResponse> answer_;
    std::exception_ptr thrown_;  // thrown while a piece was taken; the caller gets it
    CURL* handle_ = curl_easy_init();
    curl_slist* headers_ = nullptr;
    File input_, output_;
    std::uint64_t sendLimit_ = 0;
    curl_off_t bodySize_ = 0;
    bool createdTarget_ = false;
    std::uint64_t received_ = 0;
    int redirects_ = 0;
    const std::chrono::steady_clock::time_point begin_ = std::chrono::steady_clock::now();
};

Transfer::Transfer(HttpRequest request, const std::string& userAgent) : request_(std::move(request)) {
    const auto own = [](const auto& header) { return equal_ignoring_case(header.first, "User-Agent"); };
    if (std::none_of(request_.headers.begin(), request_.headers.end(), own))
        request_.headers.emplace_back("User-Agent", userAgent);
    request_.url = replace_all(request_.url, " ", "%20");  // services name files as people did
    if (request_.query.empty()) return;
    const auto fragment = std::min(request_.url.size(), request_.url.find('#'));
    const char* joint = request_.url.find('?') < fragment ? "&" : "?";
    request_.url.insert(fragment, joint + form_encode(request_.query));
}

Transfer::~Transfer() {
    curl_easy_cleanup(handle_);
    curl_slist_free_all(headers_);
}

void Transfer::prepare() {
    response_ = {};
    received_ = 0;
    curl_easy_reset(handle_);
    const auto set = [this](CURLoption option, auto value) { curl_easy_setopt(handle_, option, value); };
    set(CURLOPT_PRIVATE, this);
    set(CURLOPT_URL, request_.url.c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    // By default libcurl asks an address without a scheme over plain HTTP.
    set(CURLOPT_DEFAULT_PROTOCOL, "none");
    set(CURLOPT_NOSIGNAL, 1L);
    // By default a request that was given up holds all others until the name server answers.
    set(CURLOPT_QUICK_EXIT, 1L);
    set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
    set(CURLOPT_ACCEPT_ENCODING, "");
    // After the machine has slept or changed its network, open connections are silent for ever. Only those of
    // HTTP/1.1 end with the request that meets the silence; one of HTTP/2 would spoil all later ones, too.
    set(CURLOPT_HTTP_VERSION, static_cast<long>(CURL_HTTP_VERSION_1_1));
    set(CURLOPT_MAXAGE_CONN, 15L);
    set(CURLOPT_CONNECTTIMEOUT, static_cast<long>(request_.connectLimit.count()));
    set(CURLOPT_LOW_SPEED_LIMIT, 100L);  // bytes a second, which the slowest line carries
    set(CURLOPT_LOW_SPEED_TIME, static_cast<long>(request_.silenceLimit.count()));
    if (request_.workLimit) {
        set(CURLOPT_FRESH_CONNECT, 1L);  // an open connection is not watched
        set(CURLOPT_SOCKOPTFUNCTION, watch_other_end);
        set(CURLOPT_TCP_KEEPALIVE, 1L);
        set(CURLOPT_TCP_KEEPIDLE, static_cast<long>(longestUnconfirmed.count() / 2));
        set(CURLOPT_TCP_KEEPINTVL, 5L);
    }
    if (request_.timeLimit) {
        const auto left = *request_.timeLimit - (std::chrono::steady_clock::now() - begin_);
        set(CURLOPT_TIMEOUT_MS, std::max(1L, static_cast<long>(left / std::chrono::milliseconds(1))));
    }
    set(CURLOPT_NOPROXY, hosts_without_proxy().c_str());

    curl_slist_free_all(headers_);
    // Empty headers remove those that libcurl adds to a body by itself.
    headers_ = curl_slist_append(nullptr, "Expect:");
    headers_ = curl_slist_append(headers_, "Content-Type:");
    for (const auto& [name, value] : request_.headers) {
        const auto line = value.empty() ? name + ";" : name + ": " + value;
        // Text behind a line break would become another header.
        const bool broken = line.find_first_of("\r\n") != line.npos;
        if (broken) throw HttpFailure(Cause::address, false, "a header cannot be used");
        headers_ = curl_slist_append(headers_, line.c_str());
    }
    set(CURLOPT_HTTPHEADER, headers_);
    set_body();

    set(CURLOPT_HEADERDATA, this);
    set(
        CURLOPT_HEADERFUNCTION, +[](char* data, std::size_t, std::size_t size, void* self) {
            static_cast<Transfer*>(self)->read_header({data, size});
            return size;
        });
    set(CURLOPT_WRITEDATA, this);
    set(
        CURLOPT_WRITEFUNCTION, +[](char* data, std::size_t, std::size_t size, void* self) {
            return static_cast<Transfer*>(self)->take_piece({data, size}) ? size : std::size_t(0);
        });
}

void Transfer::set_body() {
    if (request_.method == "HEAD") {
        curl_easy_setopt(handle_, CURLOPT_NOBODY, 1L);
        return;
    }
    curl_off_t size = static_cast<curl_off_t>(request_.body.size());
    if (!request_.bodyFile.empty()) {
        std::error_code missing;
        size = static_cast<curl_off_t>(std::filesystem::file_size(request_.bodyFile, missing));
        input_.reset(std::fopen(request_.bodyFile.c_str(), "rbe"));
        if (!input_ || missing) throw failure_of(CURLE_READ_ERROR, false);
        curl_easy_setopt(handle_, CURLOPT_POST, 1L);
        bodySize_ = size;
        sendLimit_ = 0;
        limit_sending(send_limit());
        curl_easy_setopt(handle_, CURLOPT_READDATA, this);
        curl_easy_setopt(handle_, CURLOPT_SEEKDATA, input_.get());
        curl_easy_setopt(
            handle_, CURLOPT_SEEKFUNCTION, +[](void* file, curl_off_t offset, int origin) {
                return std::fseek(static_cast<std::FILE*>(file), offset, origin) == 0 ? CURL_SEEKFUNC_OK
                                                                                      : CURL_SEEKFUNC_FAIL;
            });
        curl_easy_setopt(
            handle_, CURLOPT_READFUNCTION, +[](char* buffer, std::size_t, std::size_t room, void* self) {
                return static_cast<Transfer*>(self)->read_body(buffer, room);
            });
    } else if (size > 0 || (request_.method != "GET" && request_.method != "DELETE")) {
        curl_easy_setopt(handle_, CURLOPT_POSTFIELDS, request_.body.c_str());
    }
    curl_easy_setopt(handle_, CURLOPT_POSTFIELDSIZE_LARGE, size);
    curl_easy_setopt(handle_, CURLOPT_CUSTOMREQUEST, request_.method.c_str());
}

std::size_t Transfer::read_body(char* buffer, std::size_t room) {
    const auto read = std::fread(buffer, 1, room, input_.get());
    const bool isEnd = read < room || ::ftello(input_.get()) >= bodySize_;
    limit_sending(isEnd ? 0 : send_limit());  // otherwise libcurl would also wait before it reads the answer
    if (isEnd && request_.workLimit)
        curl_easy_setopt(handle_, CURLOPT_LOW_SPEED_TIME, static_cast<long>(request_.workLimit->count()));
    return std::ferror(input_.get()) ? std::size_t(CURL_READFUNC_ABORT) : read;
}

// libcurl may measure anew after each call, so only a new limit is passed on.
void Transfer::limit_sending(std::uint64_t limit) {
    if (limit == std::exchange(sendLimit_, limit)) return;
    curl_easy_setopt(handle_, CURLOPT_MAX_SEND_SPEED_LARGE, static_cast<curl_off_t>(limit));
}

void Transfer::read_header(std::string_view line) {
    if (line.starts_with("HTTP/")) {
        // There can be several status lines: after an interim answer, or after the answer of a proxy.
        response_.headers.clear();
        long status = 0;
        curl_easy_getinfo(handle_, CURLINFO_RESPONSE_CODE, &status);
        response_.status = static_cast<int>(status);
        return;
    }
    const auto colon = line.find(':');
    if (colon == line.npos) return;
    response_.headers.emplace_back(trim_ascii(line.substr(0, colon)), trim_ascii(line.substr(colon + 1)));
}

// Takes a piece of the answer's body. False stops the transfer.
bool Transfer::take_piece(std::string_view piece) {
    if (is_redirect()) return true;
    try {
        received_ += piece.size();
        if (std::max(received_, length().value_or(0)) > request_.largestBody)
            throw HttpFailure(Cause::length, true, "the answer is too long");
        if (!store(piece)) return false;
        if (request_.progress && response_.ok()) request_.progress(received_, length());
        return true;
    } catch (...) {
        thrown_ = std::current_exception();
        return false;
    }
}

bool Transfer::store(std::string_view piece) {
    const bool mayBeSaved = response_.ok() && !request_.saveTo.empty();
    if (mayBeSaved && std::max(received_, length().value_or(0)) > request_.mostInMemory)
        return (output_ || open_target()) && write(piece);
    // Room for all of it at once, which costs nothing until it is filled; growing would copy a large body
    // often.
    if (response_.body.empty()) {
        response_.body.reserve(std::min(length().value_or(request_.mostInMemory), request_.largestBody));
        prefer_large_pages(response_.body.data(), response_.body.capacity());
    }
    response_.body.append(piece);
    return true;
}

bool Transfer::write(std::string_view bytes) {
    return std::fwrite(bytes.data(), 1, bytes.size(), output_.get()) == bytes.size();
}

// Opens the target file and first writes the bytes that were kept in memory until now.
bool Transfer::open_target() {
    output_.reset(std::fopen(request_.saveTo.c_str(), "wbe"));
    createdTarget_ = output_ != nullptr;
    return createdTarget_ && write(std::exchange(response_.body, {}));
}

// A compressed answer announces the length before it is unpacked, which says nothing of the
// bytes counted here.
std::optional<std::uint64_t> Transfer::length() const {
    curl_off_t length = -1;
    curl_easy_getinfo(handle_, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
    if (length < 0 || response_.header("Content-Encoding")) return std::nullopt;
    return static_cast<std::uint64_t>(length);
}

bool Transfer::is_redirect() const {
    constexpr int statuses[] = {301, 302, 303, 307, 308};
    return std::count(std::begin(statuses), std::end(statuses), response_.status) > 0 &&
           response_.header("Location").has_value();
}

bool Transfer::redirected() {
    if (!is_redirect()) return false;
    char* target = nullptr;
    curl_easy_getinfo(handle_, CURLINFO_REDIRECT_URL, &target);
    if (!target) return false;
    if (++redirects_ > mostRedirects) throw HttpFailure(Cause::redirects, true, "too many redirects");

    const std::string next = target;
    const auto here = origin_of(request_.url), there = origin_of(next);
    const bool sameNetwork = there.scheme == here.scheme && there.lies_in(request_.network);
    if (there != here && !sameNetwork) {
        std::erase_if(request_.headers, [](const auto& header) {
            constexpr std::string_view secrets[] = {"Authorization", "x-api-key", "Cookie"};
            return has_ignoring_case(secrets, header.first);
        });
    }
    const bool becomesGet = response_.status == 303 || (response_.status < 303 && request_.method == "POST");
    if (becomesGet && request_.method != "HEAD") {
        request_.method = "GET";
        request_.body.clear();
        request_.bodyFile.clear();
        std::erase_if(request_.headers, [](const auto& header) {
            return equal_ignoring_case(header.first, "Content-Type") ||
                   equal_ignoring_case(header.first, "Content-Encoding");
        });
    }
    request_.url = next;
    return true;
}

void Transfer::finish(CURLcode code) {
    if (code != CURLE_OK) return fail(failure_of(code, response_.status >= 200));
    const bool isSaved =
        response_.ok() && !request_.saveTo.empty() && (output_ || request_.mostInMemory == 0);
    const bool stored = !isSaved || ((output_ || open_target()) && std::fclose(output_.release()) == 0);
    if (!stored) return fail(failure_of(CURLE_WRITE_ERROR, true));
    answer_.set_value(std::move(response_));
}

void Transfer::fail(const HttpFailure& failure) {
    if (createdTarget_) {
        output_.reset();
        std::error_code ignored;
        std::filesystem::remove(request_.saveTo, ignored);
    }
    answer_.set_exception(thrown_ ? thrown_ : std::make_exception_ptr(failure));
}

}  // namespace

std::optional<std::string> HttpResponse::header(std::string_view name) const {
    for (const auto& [key, value] : headers)
        if (equal_ignoring_case(key, name)) return value;
    return std::nullopt;
}

std::optional<std::uint64_t> HttpResponse::date() const {
    const auto time = curl_getdate(header("Date").value_or("").c_str(), nullptr);
    return time < 0 ? std::nullopt : std::optional(static_cast<std::uint64_t>(time));
}

// The one thread that talks to libcurl; everyone else hands it transfers and waits.
class HttpClient::Loop {
public:
    explicit Loop(std::string userAgent) : userAgent_(std::move(userAgent)) {
        curl_multi_setopt(multi_, CURLMOPT_MAXCONNECTS, 32L);
        thread_ = std::jthread([this](std::stop_token stop) { run(stop); });
    }

    ~Loop() {
        thread_.request_stop();
        curl_multi_wakeup(multi_);
        thread_.join();
        curl_multi_cleanup(multi_);
    }

    std::future<HttpResponse> add(HttpRequest request) {
        auto transfer = std::make_unique<Transfer>(std::move(request), userAgent_);
        auto answer = transfer->answer();
        {
            const std::lock_guard guard(lock_);
            arrived_.push_back(std::move(transfer));
        }
        curl_multi_wakeup(multi_);
        return answer;
    }

private:
    void run(std::stop_token stop) {
        while (!stop.stop_requested()) {
            take_arrived();
            int running = 0;
            curl_multi_perform(multi_, &running);
            take_finished();
            curl_multi_poll(multi_, nullptr, 0, 60'000, nullptr);
        }
        take_arrived();
        while (!running_.empty()) end(running_.begin()->first, CURLE_ABORTED_BY_CALLBACK);
    }

    void take_arrived() {
        std::vector<std::unique_ptr<Transfer>> arrived;
        {
            const std::lock_guard guard(lock_);
            arrived.swap(arrived_);
        }
        for (auto& transfer : arrived) begin(std::move(transfer));
    }

    void begin(std::unique_ptr<Transfer> transfer) {
        try {
            transfer->prepare();
        } catch (const HttpFailure& failure) {
            return transfer->fail(failure);
        }
        CURL* handle = transfer->handle();
        running_[handle] = std::move(transfer);
        curl_multi_add_handle(multi_, handle);
    }

    void take_finished() {
        int left = 0;
        while (const CURLMsg* message = curl_multi_info_read(multi_, &left))
            if (message->msg == CURLMSG_DONE) end(message->easy_handle, message->data.result);
    }

    void end(CURL* handle, CURLcode code) {
        curl_multi_remove_handle(multi_, handle);
        auto transfer = std::move(running_.extract(handle).mapped());
        try {
            if (code == CURLE_OK && transfer->redirected()) return begin(std::move(transfer));
        } catch (const HttpFailure& failure) {
            return transfer->fail(failure);
        }
        transfer->finish(code);
    }

    const std::string userAgent_;
    CURLM* multi_ = curl_multi_init();
    std::map<CURL*, std::unique_ptr<Transfer>> running_;  // the thread's own
    std::mutex lock_;
    std::vector<std::unique_ptr<Transfer>> arrived_;  // guarded by lock_
    std::jthread thread_;
};

HttpClient::HttpClient(std::string userAgent) {
    static const bool ready = curl_global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
    if (!ready) throw std::runtime_error("libcurl cannot be started");
    loop_ = std::make_unique<Loop>(std::move(userAgent));
}

HttpClient::~HttpClient() = default;

std::future<HttpResponse> HttpClient::start(HttpRequest request) { return loop_->add(std::move(request)); }

}  // namespace tallowick
