#pragma once

#include <optional>
#include <string>
#include <vector>

#include "record.h"
#include "shell.h"

namespace tallowick {

struct DialogFilter {
    std::string name;
    std::vector<std::string> extensions;
};

constexpr auto describe(Type<DialogFilter>) {
    return record(
        "DialogFilter", field("name", &DialogFilter::name), field("extensions", &DialogFilter::extensions));
}

struct DialogOptions {
    bool directory = false;
    std::vector<DialogFilter> filters;
};

constexpr auto describe(Type<DialogOptions>) {
    return record("DialogOptions",
        field("directory", &DialogOptions::directory, or_default),
        field("filters", &DialogOptions::filters, or_default));
}

// What the page may ask of the window and the system, and nothing more.
std::vector<std::string> start_links(Shell& shell);
std::optional<std::string> open_dialog(Shell& shell, const DialogOptions& options);
bool notify(Shell& shell, const std::string& title, const std::string& body);
bool is_permission_granted();
std::string request_permission();
void open_url(const std::string& url);
void restart(Shell& shell);

}  // namespace tallowick
