#include "folded_search.h"

#include <algorithm>
#include <bit>

#include "byte_marks.h"
#include "text.h"

namespace tallowick {

bool FoldedSearch::found_in(std::string_view text) const {
    if (text.size() < wanted_.size()) return false;
    if (hasWideBytes && wanted_.size() + 63 <= text.size()) return found_wide(text);
    const auto same = [](char one, char lowerCase) {
        return (one >= 'A' && one <= 'Z' ? one + ('a' - 'A') : one) == lowerCase;
    };
    return std::search(text.begin(), text.end(), wanted_.begin(), wanted_.end(), same) != text.end();
}

#ifdef TALLOWICK_WIDE

// A place is compared only where the first and the last character of the wanted text both fit. The last step
// goes back to end with the text.
TALLOWICK_WIDE bool FoldedSearch::found_wide(std::string_view text) const {
    // The bit that tells the two cases of a letter apart.
    const auto fold = [](char character) { return character >= 'a' && character <= 'z' ? 0x20 : 0; };
    const auto first = _mm256_set1_epi8(wanted_.front()), foldFirst = _mm256_set1_epi8(fold(wanted_.front()));
    const auto last = _mm256_set1_epi8(wanted_.back()), foldLast = _mm256_set1_epi8(fold(wanted_.back()));
    const auto lastStep = text.size() - wanted_.size() - 63;
    for (std::size_t begin = 0;; begin = std::min(begin + 64, lastStep)) {
        const char* at = text.data() + begin;
        auto marks =
            Bytes64(at).marks(first, foldFirst) & Bytes64(at + wanted_.size() - 1).marks(last, foldLast);
        for (; marks != 0; marks &= marks - 1) {
            const auto place = begin + std::countr_zero(marks);
            if (equal_ignoring_case(text.substr(place, wanted_.size()), wanted_)) return true;
        }
        if (begin == lastStep) return false;
    }
}

#else
bool FoldedSearch::found_wide(std::string_view) const { return false; }
#endif

}  // namespace tallowick
