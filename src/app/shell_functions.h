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

// What the page may ask of the window and the system, and nothing more.
std::optional<std::string> open_dialog(Shell& shell, const DialogOptions& options);
// What is in the file that the player chooses.
std::optional<std::string> open_text(Shell& shell, const DialogFilter& filter);
// Lets the player choose where a text is kept, under this name or another one. False when it is not kept.
bool save_text(Shell& shell, const std::string& name, const std::string& text);
bool is_permission_granted();
std::string request_permission();
void open_url(const std::string& url);

}  // namespace tallowick
