#pragma once

#include <string>
#include <string_view>

namespace tallowick {

// Looks for a text whatever the case of its ASCII letters, fast enough for every line of a log.
class FoldedSearch {
public:
    explicit FoldedSearch(std::string lowerCaseText) : wanted_(std::move(lowerCaseText)) {}

    bool is_empty() const { return wanted_.empty(); }
    bool found_in(std::string_view text) const;

private:
    bool found_wide(std::string_view text) const;

    std::string wanted_;
};

}  // namespace tallowick
