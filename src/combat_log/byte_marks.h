#pragma once

#include <cstdint>

// Checks 64 bytes at once. The game itself requires a processor with AVX2. For other processors, and because
// it is easier to read, everything is also there as plain code that checks one character after another.
#if defined(__x86_64__) && defined(__GNUC__)
#include <immintrin.h>

#define TALLOWICK_WIDE [[gnu::target("avx2,bmi,popcnt,pclmul")]]

namespace tallowick {

inline const bool hasWideBytes =
    __builtin_cpu_supports("avx2") && __builtin_cpu_supports("bmi") && __builtin_cpu_supports("pclmul");

// Turns marks of quotes into marks of all characters between opening and closing quotes.
TALLOWICK_WIDE inline std::uint64_t marks_between(std::uint64_t quotes) {
    const auto all = _mm_set1_epi8(-1);
    return _mm_cvtsi128_si64(_mm_clmulepi64_si128(_mm_cvtsi64_si128(quotes), all, 0));
}

struct Bytes64 {
    __m256i low, high;
    std::size_t seen;  // the first bytes, which were already marked in the step before and get no marks now

    TALLOWICK_WIDE explicit Bytes64(const char* text, std::size_t seen = 0)
        : low(_mm256_loadu_si256(reinterpret_cast<const __m256i*>(text))),
          high(_mm256_loadu_si256(reinterpret_cast<const __m256i*>(text) + 1)),
          seen(seen) {}

    // One bit for each byte that is this character.
    TALLOWICK_WIDE std::uint64_t marks(__m256i wanted) const {
        return join(_mm256_cmpeq_epi8(low, wanted), _mm256_cmpeq_epi8(high, wanted));
    }

    // One bit for each byte that is this character after some bits of every byte were set. So upper and lower
    // case are equal.
    TALLOWICK_WIDE std::uint64_t marks(__m256i wanted, __m256i set) const {
        return join(_mm256_cmpeq_epi8(_mm256_or_si256(low, set), wanted),
            _mm256_cmpeq_epi8(_mm256_or_si256(high, set), wanted));
    }

    TALLOWICK_WIDE std::uint64_t join(__m256i low, __m256i high) const {
        const auto upper = static_cast<std::uint32_t>(_mm256_movemask_epi8(high));
        return (std::uint64_t{upper} << 32 | static_cast<std::uint32_t>(_mm256_movemask_epi8(low))) >> seen;
    }
};

}  // namespace tallowick
#else
namespace tallowick {
inline constexpr bool hasWideBytes = false;
}
#endif
