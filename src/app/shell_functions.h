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
    return record(field<&DialogFilter::name>, field<&DialogFilter::extensions>);
}

struct DialogOptions {
    bool directory = false;
    std::vector<DialogFilter> filters;
};

constexpr auto describe(Type<DialogOptions>) {
    return record(field<&DialogOptions::directory>(or_default), field<&DialogOptions::filters>(or_default));
}

// All functions of the window and the system that the page can use.
std::optional<std::string> open_dialog(Shell& shell, const DialogOptions& options);
// The content of the file that the player chooses.
std::optional<std::string> open_text(Shell& shell, const DialogFilter& filter);
// Lets the player choose where to save a text, perhaps under another name. Returns false if it was not saved.
bool save_text(Shell& shell, const std::string& name, const std::string& text);
bool is_permission_granted();
std::string request_permission();
void open_url(const std::string& url);

}  // namespace tallowick
