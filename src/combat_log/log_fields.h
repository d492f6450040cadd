#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "log_text.h"

namespace tallowick {

// The fields of one event text, split only as far as somebody asks. Reading the next event reuses the room.
class LogFields {
public:
    bool has(std::size_t index) {
        if (index >= count_ && !finished_) split_up_to(index);
        return index < count_;
    }

    // The field, empty when there is none.
    std::string_view operator[](std::size_t index) { return has(index) ? field(index) : std::string_view(); }

    std::optional<std::string_view> find(std::size_t index) {
        return has(index) ? std::optional(field(index)) : std::nullopt;
    }

    // Two fields that follow each other, as they are written.
    std::string_view pair(std::size_t index) {
        if (!has(index + 1)) return {};
        const auto begin = ends_[index] + 1;
        return {text_.data() + begin, ends_[index + 2] - begin};
    }

    std::string_view text() const { return text_; }  // all of them

    friend void split_log_fields(std::string_view event, LogFields& fields, std::size_t ahead);

private:
    std::string_view field(std::size_t index) const {
        const auto begin = ends_[index] + 1;
        const std::string_view written(text_.data() + begin, ends_[index + 1] - begin);
        if (!written.starts_with('"')) return trimmed(written);
        return careful_ ? without_quotes(written) : written.substr(1, written.size() - 2);
    }
    static std::string_view without_quotes(std::string_view written);

    void split_up_to(std::size_t index);
    void split_blocks(std::size_t index);
    void split_with_care();

    std::string_view text_;
    std::size_t ahead_ = 0;
    std::vector<std::uint32_t> ends_ =
        std::vector<std::uint32_t>(128);  // the comma before each field, and after
    std::size_t count_ = 0;
    bool finished_ = true;
    bool careful_ = false;  // something unusual was met: the rest is split character by character

    // What the next 64 bytes must know of those before them.
    std::size_t block_ = 0;
    bool inQuotes_ = false;
    bool afterComma_ = true;
    bool afterQuotes_ = false;
};

// Commas separate fields, but not inside quotes or brackets. Quotes are taken off; other fields are trimmed.
// With `ahead`, so many are split at once behind the one that is asked for, which is faster for whoever wants
// most of them.
void split_log_fields(std::string_view event, LogFields& fields, std::size_t ahead = 0);

}  // namespace tallowick
