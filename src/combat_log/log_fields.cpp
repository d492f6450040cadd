#include "log_fields.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "byte_marks.h"
#include "log_text.h"

namespace tallowick {

void split_log_fields(std::string_view event, LogFields& fields, std::size_t ahead) {
    fields.text_ = event;
    fields.ahead_ = ahead;
    fields.ends_[0] = UINT32_MAX;  // the first field begins at 0
    fields.count_ = fields.block_ = 0;
    fields.finished_ = false;
    fields.careful_ = !hasWideBytes;
    fields.inQuotes_ = fields.afterQuotes_ = false;
    fields.afterComma_ = true;
}

void LogFields::split_up_to(std::size_t index) {
    if (!careful_) split_blocks(index);
    while (careful_ && !finished_ && count_ <= index) split_with_care();
}

#ifdef TALLOWICK_WIDE

// If quotes only surround whole fields and there are no brackets, all commas of 64 bytes are found at once.
// The end of the text counts as a comma.
TALLOWICK_WIDE void LogFields::split_blocks(std::size_t index) {
    const auto comma = _mm256_set1_epi8(','), quote = _mm256_set1_epi8('"');
    const auto round = _mm256_set1_epi8('('), square = _mm256_set1_epi8('[');
    std::uint64_t inside = inQuotes_, afterComma = afterComma_, afterQuotes = afterQuotes_;
    while (!finished_ && count_ <= index + ahead_) {
        const char* at = text_.data() + block_;
        const auto left = text_.size() - block_;
        std::uint64_t endMark = 0;
        std::size_t seen = 0;
        char copy[64];
        if (left < 64) {
            endMark = std::uint64_t{1} << left;
            if (block_ != 0 && left != 0) {
                seen = 64 - left;  // the last step moves back, so that it ends with the text
                at -= seen;
            } else {
                std::memset(copy, 0, sizeof copy);
                std::memcpy(copy, at, left);
                at = copy;
            }
        }
        const Bytes64 bytes(at, seen);
        const auto quotes = bytes.marks(quote);
        const auto quoted = marks_between(quotes) ^ -inside;
        const auto closing = quotes & ~quoted;
        auto commas = (bytes.marks(comma) | endMark) & ~quoted;
        const auto unusual = (quotes & quoted & ~(commas << 1 | afterComma)) |
                             ((closing << 1 | afterQuotes) & ~commas) | (endMark & quoted) |
                             ((bytes.marks(round) | bytes.marks(square)) & ~quoted);
        if (unusual) {
            careful_ = true;
            return;
        }
        inside = quoted >> 63;
        afterComma = commas >> 63;
        afterQuotes = closing >> 63;

        // Always writes four places in each step, even if fewer are needed. A loop that stops at the last
        // comma is slower, because the processor cannot predict its end.
        const std::size_t found = std::popcount(commas);
        if (ends_.size() < count_ + 80) ends_.resize(2 * ends_.size());
        auto* end = ends_.data() + count_ + 1;
        for (std::size_t step = 0; step < found; step += 4) {
            for (int i = 0; i != 4; ++i, commas &= commas - 1) {
                *end++ = static_cast<std::uint32_t>(block_ + _tzcnt_u64(commas));
            }
        }
        count_ += found;
        finished_ = endMark != 0;
        block_ += 64;
    }
    inQuotes_ = inside;
    afterComma_ = afterComma;
    afterQuotes_ = afterQuotes;
}

#else
void LogFields::split_blocks(std::size_t) {}
#endif

void LogFields::split_with_care() {
    std::size_t end = ends_[count_] + 1;
    if (text_.substr(end).starts_with('"')) {
        end = text_.find(',', end + 1 + without_quotes(text_.substr(end)).size());
    } else {
        for (int depth = 0; end != text_.size() && (depth != 0 || text_[end] != ','); ++end) {
            const char character = text_[end];
            if (character == '(' || character == '[') ++depth;
            if ((character == ')' || character == ']') && depth > 0) --depth;
        }
    }
    finished_ = end >= text_.size();
    if (ends_.size() < count_ + 2) ends_.resize(2 * ends_.size());
    ends_[++count_] = static_cast<std::uint32_t>(std::min(end, text_.size()));
}

// Reads up to the closing quote. Two quotes in a row do not close the field.
std::string_view LogFields::without_quotes(std::string_view written) {
    auto end = written.find('"', 1);
    while (end != written.npos && written.substr(end).starts_with("\"\"")) end = written.find('"', end + 2);
    return written.substr(1, end - 1);
}

}  // namespace tallowick
