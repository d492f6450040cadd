#pragma once

#include <string>
#include <string_view>

namespace tallowick {

// Searches for a text in upper or lower case. It is fast enough for every line of a log.
class FoldedSearch {
public:
    explicit FoldedSearch(std::string_view text);

    bool is_empty() const { return lower_.empty(); }
    bool found_in(std::string_view text) const;
    bool is_all_of(std::string_view text) const { return text.size() == lower_.size() && found_in(text); }

private:
    bool stands_at(const char* text) const;
    bool found_wide(std::string_view text) const;

    std::string lower_, upper_;  // of the same size
};

}  // namespace tallowick
