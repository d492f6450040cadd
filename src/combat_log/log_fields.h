#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "log_text.h"

namespace tallowick {

// The fields of an event's text. The text is only split as far as fields are needed. The next event uses the
// same memory.
class LogFields {
public:
    bool has(std::size_t index) {
        if (index >= count_ && !finished_) split_up_to(index);
        return index < count_;
    }

    // The field; empty if there is none.
    std::string_view operator[](std::size_t index) { return has(index) ? field(index) : std::string_view(); }

    std::optional<std::string_view> find(std::size_t index) {
        return has(index) ? std::optional(field(index)) : std::nullopt;
    }

    // Two neighbouring fields, exactly as they are in the text.
    std::string_view pair(std::size_t index) {
        if (!has(index + 1)) return {};
        const auto begin = ends_[index] + 1;
        return {text_.data() + begin, ends_[index + 2] - begin};
    }

    std::string_view text() const { return text_; }  // all fields as one text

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
        std::vector<std::uint32_t>(128);  // the positions of the commas before and after each field
    std::size_t count_ = 0;
    bool finished_ = true;
    // The text has something unusual, so the rest is split one character after another.
    bool careful_ = false;

    // What must be known about earlier bytes when the next 64 are checked.
    std::size_t block_ = 0;
    bool inQuotes_ = false;
    bool afterComma_ = true;
    bool afterQuotes_ = false;
};

// Commas separate fields, except inside quotes or brackets. Quotes are removed, and other fields are trimmed.
// With `ahead`, so many further fields are split at the same time. That is faster if most of them are needed.
void split_log_fields(std::string_view event, LogFields& fields, std::size_t ahead = 0);

}  // namespace tallowick
