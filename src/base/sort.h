#pragma once

#include <algorithm>
#include <utility>
#include <vector>

namespace tallowick {

// Sorts by a key that is made once for each element. Elements with equal keys keep their order.
template <class Element, class MakeKey>
void sort_by(std::vector<Element>& elements, MakeKey make_key) {
    using Keyed = std::pair<decltype(make_key(elements.front())), Element>;
    std::vector<Keyed> keyed;
    keyed.reserve(elements.size());
    for (auto& element : elements) {
        auto key = make_key(element);
        keyed.emplace_back(std::move(key), std::move(element));
    }
    std::stable_sort(keyed.begin(), keyed.end(), [](const Keyed& one, const Keyed& other) {
        return one.first < other.first;
    });
    std::transform(
        keyed.begin(), keyed.end(), elements.begin(), [](Keyed& pair) { return std::move(pair.second); });
}

}  // namespace tallowick
