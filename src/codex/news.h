#pragma once

#include "lua.h"
#include "sync_records.h"

// How an entry of the companion's tables is held against what was known of it.
namespace tallowick {

template <class Value>
Value& entry_of(Known<Value>& known, std::string_view key) {
    const auto found = known.find(key);
    return found != known.end() ? found->second : known.emplace(key, Value{}).first->second;
}

std::int64_t entry_id(const LuaValue& entry);      // 0 when it has none
std::uint64_t change_time(const LuaTable& entry);  // 1 when it has none

// The entries of a table whose value is above 0, by their keys.
Amounts positive_amounts(const LuaTable& table);

// Notes the entry's time and content; tells whether they are news. Where the content was not known, the time
// decides; what is older than that is an old copy.
bool is_news(const LuaValue& entry, std::string hash, KnownTimes& times, KnownTexts& hashes);

}  // namespace tallowick
