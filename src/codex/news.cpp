/*
 * Reads ids, times and amounts from the companion's entries and decides from stored times and
 * digests whether an entry has to be reported again.
 */
#include "news.h"

#include <algorithm>

#include "lua_fields.h"

namespace tallowick {

std::int64_t entry_id(const LuaValue& entry) {
    const auto id = entry.table().number("id");
    return id ? to_whole(*id) : lua_key_number(entry.key()).value_or(0);
}

std::uint64_t change_time(const LuaTable& entry) {
    return static_cast<std::uint64_t>(std::max<std::int64_t>(1, lua_count(entry.number("ts"))));
}

Amounts positive_amounts(const LuaTable& table) {
    Amounts amounts;
    for (const auto& entry : table) {
        const auto amount = lua_count(entry.number());
        if (amount > 0) amounts.emplace(entry.key(), amount);
    }
    return amounts;
}

bool is_news(const LuaValue& entry, std::string hash, KnownTimes& times, KnownTexts& hashes) {
    auto& knownTime = entry_of(times, entry.key());
    auto& knownHash = entry_of(hashes, entry.key());
    const auto time = change_time(entry.table());
    // An undated entry has time 1 and skips this check. With a known time of 50, a copy from 40
    // returns before anything is stored, so later comparisons still use 50.
    if (time > 1 && time < knownTime) return false;
    const bool isNews = knownHash.empty() ? time > knownTime : hash != knownHash;
    knownTime = time;
    knownHash = std::move(hash);
    return isNews;
}

}  // namespace tallowick
