#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace tallowick {

// Walks over saved variables and reads only what the caller asks for, where lua.h would make tables of a
// hundred megabytes. There are no errors: a value that cannot be read is nullopt or is skipped, and every
// loop ends at the end of the text. The texts are bytes as the game wrote them; each lives until the next one
// is read.
class LuaCursor {
public:
    explicit LuaCursor(const std::string& text, std::size_t from = 0)
        : at_(text.data() + from), end_(text.data() + text.size()) {}

    std::optional<std::string_view> read_lua_string();  // in quotes, with all escapes, or in long brackets
    std::optional<std::uint64_t> read_lua_number();     // rounded; nothing when it is below zero

    bool at_string() const { return *at_ == '"' || *at_ == '\'' || is_lua_long_bracket(); }
    bool at_table() const { return *at_ == '{'; }

    // Calls `read(key)` for each entry of the next table; entries of a list have no key. If `read` returns
    // false, it has read nothing, and the entry's value is skipped. If the next value is no table, it is
    // skipped, and this returns false.
    template <class Read>
    bool read_lua_table(Read read) {
        if (!enter_lua_table()) {
            skip_lua_value();
            return false;
        }
        read_lua_entries(read);
        return true;
    }

    // The same in two steps, for several readers that share one long table. Returns false if the next entry
    // begins at `until` or behind it, true at the table's end.
    bool enter_lua_table() {
        skip_lua_space();
        return at_table() && ++at_;
    }
    template <class Read>
    bool read_lua_entries(Read read, const char* until = nullptr) {
        while (next_entry()) {
            const char* start = at_;
            if (until && start >= until) return false;
            const auto key = at_string() ? std::nullopt : read_lua_key();
            skip_lua_space();
            if (!read(key)) skip_lua_value();
            if (at_ == start) ++at_;  // a bracket without an end, for one, is neither key nor value
        }
        return true;
    }
    const char* place() const { return at_; }
    void go_to(const char* place) { at_ = place; }

    // Adds the entries of a table whose keys and values are numbers to the list.
    void read_lua_number_list(std::vector<std::pair<std::uint32_t, std::uint64_t>>& list);

private:
    void skip_lua_space() {  // and comments
        if (static_cast<unsigned char>(*at_) <= ' ' || *at_ == '-') skip_blanks();
    }
    bool is_lua_long_bracket() const;
    std::optional<std::string_view> read_lua_long_bracket();
    std::optional<std::string_view> read_lua_key();  // with the "=" behind it
    void skip_lua_value();
    bool next_entry();
    void skip_blanks();
    void skip_line();
    void skip_table();
    template <class Unescape>
    std::string_view read_quoted(Unescape unescape);
    std::string_view key_text(std::uint64_t number);

    const char* at_;
    const char* end_;  // a 0 stands there, as behind every std::string
    std::string text_;
    char digits_[20] = {};
    std::vector<bool> unclosed_;  // by the number of "=": no such long bracket ends behind this place
};

// A cursor before the value that the text assigns to this global name at the beginning of a line.
std::optional<LuaCursor> find_lua_global_table(const std::string& text, std::string_view name);

}  // namespace tallowick
