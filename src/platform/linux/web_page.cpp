#include "web_page.h"

#include <cstdlib>
#include <utility>

#include "files.h"
#include "system.h"
#include "window_thread.h"
#include "zoom.h"

namespace tallowick {

namespace {

// Local storage belongs to the origin, so this never changes.
constexpr std::string_view pageScheme = "tallowick-page";
constexpr std::string_view pageAddress = "tallowick-page://localhost/index.html";

// Where the page sends its calls and waits for events. All goes through the page's own scheme, as its files
// do. The web view's messages would come with script contexts, which it deletes after ten idle seconds, and
// now and then that crashes the program.
constexpr std::string_view callPath = "/shell/call", eventPath = "/shell/events";

// What the page finds as window.__TALLOWICK_SHELL__. A call is its name, a line feed and its arguments as
// JSON, which has no raw line feed. Events that nobody listens to yet wait for their first listener, so that
// a link which comes during start-up is heard.
constexpr const char* bridge = R"js((() => {
  const fetch = window.fetch.bind(window);
  const listeners = new Map();
  const unheard = new Map();

  // A request fails only when the page is left. The page must not take that for the answer of the core, so it
  // gets none.
  async function ask(path, body) {
    try {
      const answer = await fetch(path, { method: "POST", body });
      return { worked: answer.ok, value: await answer.json() };
    } catch {
      return new Promise(() => {});
    }
  }

  async function invoke(command, args = null) {
    const { worked, value } = await ask("/shell/call", command + "\n" + JSON.stringify(args));
    if (!worked) throw value.kind ? Object.assign(new Error(value.sentence), value) : value;
    return value;
  }

  function listen(event, callback) {
    if (!listeners.has(event)) listeners.set(event, new Set());
    const listener = (payload) => callback(payload);
    listeners.get(event).add(listener);
    for (const payload of unheard.get(event) ?? []) queueMicrotask(() => listener(payload));
    unheard.delete(event);
    return () => void listeners.get(event).delete(listener);
  }

  function deliver(event, payload) {
    if (!listeners.has(event)) {
      unheard.set(event, [...(unheard.get(event) ?? []), payload].slice(-20));
      return;
    }
    for (const listener of listeners.get(event)) {
      try { listener(payload); } catch (error) { console.error(error); }
    }
  }

  // The request is answered as soon as there are events.
  async function hear() {
    const { value } = await ask("/shell/events");
    for (const [event, payload] of value) deliver(event, payload);
    hear();
  }

  // A request that waits would keep the page from counting as loaded.
  window.addEventListener("load", () => setTimeout(hear));
  Object.defineProperty(window, "__TALLOWICK_SHELL__", { value: Object.freeze({ invoke, listen, deliver }) });
})();)js";

bool automated() { return std::getenv("TALLOWICK_AUTOMATION") != nullptr; }

// After a change of the network, open connections stay silent for ever, and pictures would wait for them.
// Setting another proxy closes them.
void close_connections(GNetworkMonitor*, gboolean, WebKitWebsiteDataManager* storage) {
    for (const auto mode : {WEBKIT_NETWORK_PROXY_MODE_NO_PROXY, WEBKIT_NETWORK_PROXY_MODE_DEFAULT})
        webkit_website_data_manager_set_network_proxy_settings(storage, mode, nullptr);
}

WebKitWebContext* make_context() {
    const fs::path data = data_home() / "tallowick" / "page";
    const fs::path cache = fs::path(g_get_user_cache_dir()) / "tallowick";
    g_autoptr(WebKitWebsiteDataManager) storage = webkit_website_data_manager_new(
        "base-data-directory", data.c_str(), "base-cache-directory", cache.c_str(), nullptr);
    auto* context = webkit_web_context_new_with_website_data_manager(storage);
    webkit_web_context_set_cache_model(context, WEBKIT_CACHE_MODEL_DOCUMENT_BROWSER);
    webkit_web_context_set_automation_allowed(context, automated());

    // Finding the network monitor takes time, and the page need not wait for it.
    on_window_thread([storage = webkit_web_context_get_website_data_manager(context)] {
        g_signal_connect(
            g_network_monitor_get_default(), "network-changed", G_CALLBACK(close_connections), storage);
    });

    auto* security = webkit_web_context_get_security_manager(context);
    webkit_security_manager_register_uri_scheme_as_secure(security, pageScheme.data());
    webkit_security_manager_register_uri_scheme_as_cors_enabled(security, pageScheme.data());
    return context;
}

WebKitWebView* make_view(WebKitWebContext* context) {
    g_autoptr(WebKitUserContentManager) content = webkit_user_content_manager_new();
    const char* pages[] = {"tallowick-page://localhost/*", nullptr};
    g_autoptr(WebKitUserScript) script = webkit_user_script_new(bridge,
        WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
        WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START,
        pages,
        nullptr);
    webkit_user_content_manager_add_script(content, script);

    auto* view = WEBKIT_WEB_VIEW(g_object_new(WEBKIT_TYPE_WEB_VIEW,
        "web-context",
        context,
        "user-content-manager",
        content,
        "is-controlled-by-automation",
        automated(),
        nullptr));
    auto* settings = webkit_web_view_get_settings(view);
    webkit_settings_set_javascript_can_access_clipboard(settings, true);
    webkit_settings_set_enable_back_forward_navigation_gestures(settings, false);
    webkit_settings_set_enable_page_cache(settings, false);
    // The graphics card belongs to the game. Drawn without it, the page also takes 80 MB less.
    webkit_settings_set_hardware_acceleration_policy(settings, WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
    return view;
}

// A test drives the window that the player sees, not one of its own.
void hand_out_when_automated(WebKitWebContext* context, WebKitWebView* view) {
    const auto started = +[](WebKitWebContext*, WebKitAutomationSession* session, WebKitWebView* view) {
        g_signal_connect(session,
            "create-web-view",
            G_CALLBACK(+[](WebKitAutomationSession*, WebKitWebView* view) { return view; }),
            view);
    };
    g_signal_connect(context, "automation-started", G_CALLBACK(started), view);
}

// Descriptions of add-ons contain relative links. Following one would replace the interface by an empty page.
bool is_the_page(std::string_view address) {
    return address.substr(0, address.find_first_of("?#")) == pageAddress;
}

// The web view's menu only appears where there is something to copy or paste. Its other entries make no sense
// here.
gboolean hide_browser_menu(
    WebKitWebView*, WebKitContextMenu*, GdkEvent*, WebKitHitTestResult* hit, gpointer) {
    return !webkit_hit_test_result_context_is_editable(hit) &&
           !webkit_hit_test_result_context_is_selection(hit);
}

// A header that lets the web view fetch these files while the first script still runs. They only run once the
// page asks for them.
std::string early_links(const std::vector<std::string>& files) {
    std::string links;
    for (const auto& file : files) {
        const bool isScript = file.ends_with(".js");
        links += (links.empty() ? "<" : ", <") + file +
                 ">; rel=" + (isScript ? "modulepreload" : "preload; as=style");
    }
    return links;
}

void respond(WebKitURISchemeRequest* request, GBytes* bytes, std::string_view contentType,
    const ShellSettings& settings, int status = 200) {
    g_autoptr(GInputStream) stream = g_memory_input_stream_new_from_bytes(bytes);
    g_autoptr(WebKitURISchemeResponse) response =
        webkit_uri_scheme_response_new(stream, g_bytes_get_size(bytes));
    webkit_uri_scheme_response_set_content_type(response, std::string(contentType).c_str());
    webkit_uri_scheme_response_set_status(response, status, nullptr);
    SoupMessageHeaders* headers = soup_message_headers_new(SOUP_MESSAGE_HEADERS_RESPONSE);
    soup_message_headers_append(headers, "Content-Security-Policy", settings.content_security_policy.c_str());
    if (contentType.starts_with("text/html")) {
        soup_message_headers_append(headers, "Link", early_links(settings.earlyFiles).c_str());
    }
    webkit_uri_scheme_response_set_http_headers(response, headers);
    webkit_uri_scheme_request_finish_with_response(request, response);
}

GBytes* bytes_that_own(std::string text) {
    auto* kept = new std::string(std::move(text));
    return g_bytes_new_with_free_func(
        kept->data(), kept->size(), [](gpointer kept) { delete static_cast<std::string*>(kept); }, kept);
}

void refuse(WebKitURISchemeRequest* request) {
    g_autoptr(GError) error = g_error_new(G_IO_ERROR,
        G_IO_ERROR_NOT_FOUND,
        "%s is no file of the page",
        webkit_uri_scheme_request_get_path(request));
    webkit_uri_scheme_request_finish_error(request, error);
}

std::string body_of(WebKitURISchemeRequest* request) {
    g_autoptr(GInputStream) stream = webkit_uri_scheme_request_get_http_body(request);
    std::string body, piece(64 * 1024, '\0');
    while (stream) {
        const gssize count = g_input_stream_read(stream, piece.data(), piece.size(), nullptr, nullptr);
        if (count <= 0) break;
        body.append(piece, 0, size_t(count));
    }
    return body;
}

}  // namespace

WebPage::WebPage(const ShellSettings& settings, std::function<void(PageCall)> called)
    : settings_(settings), called_(std::move(called)) {
    WebKitWebContext* context = make_context();  // lives as long as the process
    const auto serve =
        +[](WebKitURISchemeRequest* request, gpointer page) { static_cast<WebPage*>(page)->serve(request); };
    webkit_web_context_register_uri_scheme(context, pageScheme.data(), serve, this, nullptr);

    view_ = make_view(context);
    GdkRGBA background;
    if (gdk_rgba_parse(&background, settings.background.c_str())) {
        webkit_web_view_set_background_color(view_, &background);
    }
    if (automated()) hand_out_when_automated(context, view_);

    const auto decide = +[](WebKitWebView*,
                             WebKitPolicyDecision* decision,
                             WebKitPolicyDecisionType type,
                             WebPage* page) -> gboolean { return page->decide(decision, type); };
    g_signal_connect(view_, "decide-policy", G_CALLBACK(decide), this);
    const auto loading = +[](WebKitWebView*, WebKitLoadEvent event, WebPage* page) { page->loading(event); };
    g_signal_connect(view_, "load-changed", G_CALLBACK(loading), this);
    // A page that crashed is loaded again. If it crashed before it showed anything, it may do so again and
    // again. So it waits until the player asks for the window.
    const auto crashed = +[](WebKitWebView*, WebKitWebProcessTerminationReason, WebPage* page) {
        page->isGone_ = !page->committed_;
        if (page->isGone_) return page->tell_failure();
        page->loading(
            WEBKIT_LOAD_STARTED);  // the web view says so later, and events would be lost until then
        page->load();
    };
    g_signal_connect(view_, "web-process-terminated", G_CALLBACK(crashed), this);
    g_signal_connect(view_, "context-menu", G_CALLBACK(hide_browser_menu), nullptr);
    follow_zoom(view_);
}

void WebPage::load() { webkit_web_view_load_uri(view_, pageAddress.data()); }

// Otherwise the window would only stay black.
void WebPage::tell_failure() {
    on_window_thread([this] {
        if (gtk_widget_get_mapped(widget()))
            show_failure("Tallowick cannot show its window: " + std::string(webViewFailure));
    });
}

void WebPage::load_if_gone() {
    if (std::exchange(isGone_, false)) load();
}

void WebPage::serve(WebKitURISchemeRequest* request) {
    const std::string path = webkit_uri_scheme_request_get_path(request);
    // Only scripts can post. A picture in an add-on's description could name these addresses, too.
    if (webkit_uri_scheme_request_get_http_method(request) == std::string_view("POST")) {
        if (path == callPath) return receive(request);
        if (path == eventPath) return listen(request);
    }
    if (const auto file = settings_.page_file(path)) {
        g_autoptr(GBytes) bytes = g_bytes_new_static(file->bytes.data(), file->bytes.size());
        return respond(request, bytes, file->contentType, settings_);
    }
    refuse(request);
}

void WebPage::respond_with_json(WebKitURISchemeRequest* request, std::string json, int status) {
    g_autoptr(GBytes) bytes = bytes_that_own(std::move(json));
    respond(request, bytes, "application/json", settings_, status);
}

void WebPage::receive(WebKitURISchemeRequest* request) {
    const std::string text = body_of(request);
    const auto lineEnd = text.find('\n');
    if (lineEnd == text.npos) return refuse(request);

    // The answer may come from any thread and long after. The request is finished on the window's thread.
    const auto answer = [this, request = WEBKIT_URI_SCHEME_REQUEST(g_object_ref(request))](
                            bool worked, std::string json) {
        on_window_thread([this, request, worked, json = std::move(json)]() mutable {
            this->answer({request, std::move(json), worked ? 200 : 500});
        });
    };
    called_({text.substr(0, lineEnd), text.substr(lineEnd + 1), answer});
}

// The page hears the events that came before an answer first: else the last progress of a download that
// failed would stay on the screen.
void WebPage::answer(Answer answer) {
    auto& answers = listens_ && !events_.empty() ? laterAnswers_ : answers_;
    answers.push_back(std::move(answer));
    if (listener_ || !listens_) send(answers_);
}

void WebPage::send(std::vector<Answer>& answers) {
    for (auto& [request, json, status] : std::exchange(answers, {})) {
        respond_with_json(request, std::move(json), status);
        g_object_unref(request);
    }
}

void WebPage::emit(const std::string& event, const std::string& payload) {
    events_ += (events_.empty() ? "[\"" : ",[\"") + event + "\"," + payload + "]";
    deliver();
}

void WebPage::listen(WebKitURISchemeRequest* request) {
    g_set_object(&listener_, request);
    listens_ = true;
    send(answers_);
    answers_.swap(laterAnswers_);
    deliver();
}

void WebPage::deliver() {
    if (!listener_ || events_.empty()) return;
    respond_with_json(listener_, "[" + std::exchange(events_, {}) + "]", 200);
    g_clear_object(&listener_);
}

void WebPage::loading(WebKitLoadEvent event) {
    if (event != WEBKIT_LOAD_STARTED && event != WEBKIT_LOAD_COMMITTED) return;
    committed_ = event == WEBKIT_LOAD_COMMITTED;
    // Events wait for the new document. The old one may have asked for them until it was replaced.
    g_clear_object(&listener_);
    listens_ = false;
    send(answers_);
    send(laterAnswers_);
}

bool WebPage::decide(WebKitPolicyDecision* decision, WebKitPolicyDecisionType type) {
    if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) return false;
    auto* action =
        webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
    const std::string address = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
    if (type == WEBKIT_POLICY_DECISION_TYPE_NAVIGATION_ACTION && is_the_page(address)) return false;

    webkit_policy_decision_ignore(decision);
    if (is_outside_address(address)) {
        try {
            open_address(address);
        } catch (const std::exception& error) {
            g_warning("%s: %s", address.c_str(), error.what());
        }
    }
    return true;
}

// webkit_web_view_try_close() would give the page 50 ms: a busy one could not save any more.
void WebPage::close(std::function<void()> closed) {
    if (closed_) return;
    closed_ = std::move(closed);
    const auto finish = +[](GObject* view, GAsyncResult* result, gpointer page) {
        // The answer is never freed, because its script context would go with it: see callPath. Closing takes
        // longer than ten seconds when an update is in its last step.
        webkit_web_view_evaluate_javascript_finish(WEBKIT_WEB_VIEW(view), result, nullptr);
        static_cast<WebPage*>(page)->finish_closing();
    };
    constexpr const char* script = "dispatchEvent(new Event('beforeunload')), null";
    webkit_web_view_evaluate_javascript(view_, script, -1, nullptr, nullptr, nullptr, finish, this);
    on_window_thread_after(1000, [this] { finish_closing(); });
}

void WebPage::finish_closing() {
    if (!std::exchange(finished_, true)) closed_();
}

}  // namespace tallowick
