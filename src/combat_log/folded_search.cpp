#include "folded_search.h"

#include <algorithm>
#include <bit>

#include "byte_marks.h"
#include "letters.h"
#include "text.h"

namespace tallowick {

FoldedSearch::FoldedSearch(std::string_view text) {
    for (const auto character : characters_of(text)) {
        const auto small = lower(character), capital = upper(character);
        lower_ += small;
        upper_ += capital.size() == small.size() ? capital : small;
    }
}

bool FoldedSearch::stands_at(const char* text) const {
    bool isSmall = true, isCapital = true;  // the bytes of one character
    for (std::size_t i = 0; i != lower_.size(); ++i) {
        if ((lower_[i] & 0xC0) != 0x80) isSmall = isCapital = true;
        isSmall = isSmall && text[i] == lower_[i];
        isCapital = isCapital && text[i] == upper_[i];
        if (!isSmall && !isCapital) return false;
    }
    return true;
}

bool FoldedSearch::found_in(std::string_view text) const {
    if (text.size() < lower_.size()) return false;
    if (hasWideBytes && lower_.size() + 63 <= text.size()) return found_wide(text);
    for (std::size_t begin = 0; begin + lower_.size() <= text.size(); ++begin) {
        if (stands_at(text.data() + begin)) return true;
    }
    return false;
}

#ifdef TALLOWICK_WIDE

// A position is only compared if both the first and the last character of the searched text match there. The
// last step moves back, so that it ends with the text.
TALLOWICK_WIDE bool FoldedSearch::found_wide(std::string_view text) const {
    // The bit by which upper and lower case differ.
    const char foldsFirst = lower_.front() ^ upper_.front(), foldsLast = lower_.back() ^ upper_.back();
    const auto first = _mm256_set1_epi8(lower_.front() | foldsFirst),
               foldFirst = _mm256_set1_epi8(foldsFirst);
    const auto last = _mm256_set1_epi8(lower_.back() | foldsLast), foldLast = _mm256_set1_epi8(foldsLast);
    const auto lastStep = text.size() - lower_.size() - 63;
    for (std::size_t begin = 0;; begin = std::min(begin + 64, lastStep)) {
        const char* at = text.data() + begin;
        auto marks =
            Bytes64(at).marks(first, foldFirst) & Bytes64(at + lower_.size() - 1).marks(last, foldLast);
        for (; marks != 0; marks &= marks - 1) {
            if (stands_at(at + std::countr_zero(marks))) return true;
        }
        if (begin == lastStep) return false;
    }
}

#else
bool FoldedSearch::found_wide(std::string_view) const { return false; }
#endif

}  // namespace tallowick
