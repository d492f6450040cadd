/*
 * Keeps one pair for each distinct subject in a plain list, in the order of their first
 * appearance. A subject thus needs only equality, and each addition searches from the front.
 */
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

namespace tallowick {

// Adds up numbers by key, and finds the key with the highest sum.
template <class Subject>
class Counts {
public:
    void add(const Subject& subject, std::uint64_t more) {
        const auto known = std::ranges::find(counts_, subject, &std::pair<Subject, std::uint64_t>::first);
        if (known == counts_.end())
            counts_.push_back({subject, more});
        else
            known->second += more;
    }

    std::pair<Subject, std::uint64_t> most() const {
        // The first of equal sums wins. Without any entries, the result is a default subject with
        // 0.
        const auto most = std::ranges::max_element(counts_, {}, &std::pair<Subject, std::uint64_t>::second);
        return most == counts_.end() ? std::pair<Subject, std::uint64_t>() : *most;
    }

private:
    std::vector<std::pair<Subject, std::uint64_t>> counts_;
};

}  // namespace tallowick
