#pragma once

#include <cstdint>
#include <cstring>
#include <deque>
#include <memory_resource>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

namespace tallowick {

// Stores copies of texts as long as it exists.
class TextStore {
public:
    std::string_view keep(std::string_view text) {
        if (text.empty()) return "";
        auto* copy = static_cast<char*>(room_.allocate(text.size(), 1));
        std::memcpy(copy, text.data(), text.size());
        return {copy, text.size()};
    }

private:
    std::pmr::monotonic_buffer_resource room_;
};

inline std::uint64_t hash_text(std::string_view text) {
    constexpr std::uint64_t odd = 0x9E3779B97F4A7C15;
    const auto mix = [](std::uint64_t hash) { return (hash ^ hash >> 32) * odd; };
    std::uint64_t hash = text.size(), factor = odd;
    if (text.size() < 8) {
        for (const char character : text) hash = hash * odd + static_cast<unsigned char>(character);
        return mix(hash) >> 16;
    }
    const auto add = [&](const char* at) {
        std::uint64_t eight;
        std::memcpy(&eight, at, 8);
        hash += eight * factor;
        factor += 2 * odd;
    };
    const char* last = text.data() + text.size() - 8;
    for (const char* at = text.data(); at < last; at += 8) add(at);
    add(last);  // the last step may overlap with the one before
    return mix(hash) >> 16;
}

// Finds the record for a text. When a text appears for the first time, its record is made with `Record(kept
// text, number)` and the table's other arguments. The record has everything that depends on the text alone.
// It never moves in memory.
template <class Record, class... Given>
class TextTable {
public:
    explicit TextTable(TextStore& store, Given... given) : store_(store), given_(given...) {}

    Record& operator[](std::string_view text) {
        const auto hash = hash_text(text);
        for (auto at = hash;; ++at) {
            Slot& slot = slots_[at & (slots_.size() - 1)];
            if (slot.record == nullptr) return add(slot, hash, text);
            if (slot.hash == hash && slot.record->text == text) return *slot.record;
        }
    }

    auto begin() const { return records_.begin(); }
    auto end() const { return records_.end(); }

private:
    struct Slot {
        std::uint64_t hash = 0;
        Record* record = nullptr;
    };

    Record& add(Slot& slot, std::uint64_t hash, std::string_view text) {
        const auto number = static_cast<std::uint32_t>(records_.size());
        Record& record = std::apply(
            [&](const Given&... given) -> Record& {
                return records_.emplace_back(store_.keep(text), number, given...);
            },
            given_);
        slot = {hash, &record};
        if (2 * records_.size() > slots_.size()) grow();
        return record;
    }

    void grow() {
        std::vector<Slot> larger(2 * slots_.size());
        for (const Slot& slot : slots_) {
            if (slot.record == nullptr) continue;
            auto at = slot.hash;
            while (larger[at & (larger.size() - 1)].record != nullptr) ++at;
            larger[at & (larger.size() - 1)] = slot;
        }
        slots_ = std::move(larger);
    }

    TextStore& store_;
    std::tuple<Given...> given_;
    std::deque<Record> records_;
    std::vector<Slot> slots_ = std::vector<Slot>(256);
};

// The numbers of a list's rows, found by a number that identifies the entry. Rows are counted from 1. If 0 is
// returned, the caller must add the row and set its number now.
class RowNumbers {
public:
    std::uint32_t& operator[](std::uint64_t key) {
        if (2 * count_ >= slots_.size()) grow();
        Slot& slot = find(key);
        if (slot.row == 0) {
            slot.key = key;
            ++count_;
        }
        return slot.row;
    }

private:
    struct Slot {
        std::uint64_t key = 0;
        std::uint32_t row = 0;
    };

    Slot& find(std::uint64_t key) {
        const auto hash = key * 0x9E3779B97F4A7C15;
        for (auto at = hash ^ hash >> 32;; ++at) {
            Slot& slot = slots_[at & (slots_.size() - 1)];
            if (slot.row == 0 || slot.key == key) return slot;
        }
    }

    void grow() {
        const auto smaller = std::exchange(slots_, std::vector<Slot>(2 * slots_.size()));
        for (const Slot& slot : smaller) {
            if (slot.row != 0) find(slot.key) = slot;
        }
    }

    std::vector<Slot> slots_ = std::vector<Slot>(256);
    std::size_t count_ = 0;
};

}  // namespace tallowick
