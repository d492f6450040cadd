#pragma once

#include <webkit2/webkit2.h>

#include <functional>
#include <string>
#include <vector>

#include "shell.h"

namespace tallowick {

constexpr const char* webViewFailure =
    "the web view of this system, WebKitGTK, does not start. Install the system's updates and restart the "
    "computer.";

// The interface's page in its web view: serves its files, carries its calls, answers and events, and keeps it
// from going anywhere else. Lives on the window's thread.
class WebPage {
public:
    WebPage(const ShellSettings& settings, std::function<void(PageCall)> called);

    GtkWidget* widget() const { return GTK_WIDGET(view_); }
    void load();
    void load_if_gone();  // after a crash
    void emit(const std::string& event, const std::string& payload);

    // Lets the page make its last calls, for a second at most, and then calls back.
    void close(std::function<void()> closed);

private:
    struct Answer {
        WebKitURISchemeRequest* call;
        std::string json;
        int status;
    };

    void serve(WebKitURISchemeRequest* request);
    void respond_with_json(WebKitURISchemeRequest* request, std::string json, int status);
    void receive(WebKitURISchemeRequest* call);
    void answer(Answer answer);
    void send(std::vector<Answer>& answers);
    void listen(WebKitURISchemeRequest* request);
    void deliver();
    bool decide(WebKitPolicyDecision* decision, WebKitPolicyDecisionType type);
    void loading(WebKitLoadEvent event);
    void tell_failure();
    void finish_closing();

    const ShellSettings& settings_;
    std::function<void(PageCall)> called_;
    WebKitWebView* view_;

    // The page hears events and answers in the order in which they came. The events of a moment go out
    // together, and the page asks for the next ones after it has heard them. For example, while it hears the
    // event 10 %, there come the answer of call A, the event 20 % and the answer of call B:
    //
    //     answers_ = {A}, events_ = 20 %, laterAnswers_ = {B}
    //     the page asks: A is sent, then 20 %, and B becomes one of answers_
    //     the page asks: B is sent
    WebKitURISchemeRequest* listener_ = nullptr;  // the page's request that waits for the next events
    std::string events_;                          // those that it has not got yet, as JSON
    bool listens_ = false;                        // whether the document has begun to ask for events
    std::vector<Answer> answers_;                 // wait until the page has heard what it was sent last
    std::vector<Answer> laterAnswers_;            // wait until it has heard events_, too
    bool committed_ = false;                      // whether a document is there
    bool isGone_ = false;                         // whether it crashed and was not loaded again
    std::function<void()> closed_;
    bool finished_ = false;
};

}  // namespace tallowick
