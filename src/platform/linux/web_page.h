#pragma once

#include <webkit2/webkit2.h>

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "shell.h"

namespace tallowick {

// The interface's page in its web view: serves its files, carries its calls, answers and events, and keeps it
// from going anywhere else. Lives on the window's thread.
class WebPage {
public:
    WebPage(const ShellSettings& settings, std::function<void(PageCall)> called);

    GtkWidget* widget() const { return GTK_WIDGET(view_); }
    void load();
    void emit(const std::string& event, const std::string& payload);

    // Lets the page make its last calls, for a second at most, and then calls back.
    void close(std::function<void()> closed);

private:
    void serve(WebKitURISchemeRequest* request);
    void receive(JSCValue* message, WebKitScriptMessageReply* reply);
    void answer(int call, bool worked, std::string json);
    bool decide(WebKitPolicyDecision* decision, WebKitPolicyDecisionType type);
    void loading(WebKitLoadEvent event);
    void run(const std::string& script);
    void finish_closing();

    const ShellSettings& settings_;
    std::function<void(PageCall)> called_;
    WebKitWebView* view_;

    struct Asker {
        JSCContext* context;
        WebKitScriptMessageReply* reply;
    };
    std::unordered_map<int, Asker> unanswered_;  // by the number of the call
    int lastCall_ = 0;
    std::unordered_map<std::string, std::string> largeAnswers_;  // fetched once each, by their path
    bool listening_ = false;            // whether a document is there that events can reach
    std::vector<std::string> waiting_;  // events for the document that is loading
    std::function<void()> closed_;
    bool finished_ = false;
};

}  // namespace tallowick
