#pragma once

#include "lua.h"
#include "sync_records.h"

// Compares an entry of the companion's tables with what was known of it.
namespace tallowick {

template <class Value>
Value& entry_of(Known<Value>& known, std::string_view key) {
    const auto found = known.find(key);
    return found != known.end() ? found->second : known.emplace(key, Value{}).first->second;
}

std::int64_t entry_id(const LuaValue& entry);      // 0 if it has none
std::uint64_t change_time(const LuaTable& entry);  // 1 if it has none

// The keys and values of a table, without values of 0 or less.
Amounts positive_amounts(const LuaTable& table);

// Stores the entry's time and content, and returns whether they are new. If the old content is not known, the
// time decides: an entry that is older than the known one is an old copy.
bool is_news(const LuaValue& entry, std::string hash, KnownTimes& times, KnownTexts& hashes);

}  // namespace tallowick
