#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// Saved variables are Lua source: tables, texts, numbers, true and false. They are read here as data and
// never run.
namespace tallowick {

class LuaTable;

// A value and the key under which its table holds it. List entries have the keys "1", "2" and so on; whole
// numbers as keys are their decimal text.
class LuaValue {
public:
    std::string_view key() const { return {key_, keySize_}; }

    const LuaTable& table() const;  // the empty one when this is none
    std::string_view text() const;  // empty when this is none
    std::optional<double> number() const;
    std::optional<bool> boolean() const;
    bool is_table() const { return kind_ == Kind::table; }
    bool is_text() const { return kind_ == Kind::text; }

private:
    friend class LuaTable;
    friend class LuaReader;
    enum class Kind : std::uint32_t { table, text, number, boolean };

    const char* key_;
    union {
        const LuaTable* table_;
        const char* text_;
        double number_;
        bool boolean_;
    };
    std::uint32_t keySize_;
    std::uint32_t textSize_ : 30;
    Kind kind_ : 2;
};

// The entries of a table, each key once, in the file's order.
class LuaTable {
public:
    const LuaValue* begin() const { return reinterpret_cast<const LuaValue*>(this + 1); }
    const LuaValue* end() const { return begin() + size_; }
    std::size_t size() const { return size_; }
    bool empty() const { return size_ == 0; }

    const LuaValue* find(std::string_view key) const;  // nullptr when there is none

    // The value under the key, as LuaValue gives it; a missing one counts as one of another kind.
    const LuaTable& table(std::string_view key) const;
    std::string_view text(std::string_view key) const;
    std::optional<double> number(std::string_view key) const;
    std::optional<bool> boolean(std::string_view key) const;

private:
    friend class LuaValue;
    friend class LuaReader;
    static const LuaTable none;

    std::uint32_t size_ = 0;
    std::uint32_t slots_ = 0;  // of the index behind the entries; see lua.cpp
};

// A table that was read from a file, with the file's text: the values point into it.
class LuaFile {
public:
    const LuaTable& operator*() const { return *table_; }
    const LuaTable* operator->() const { return table_; }

private:
    friend class LuaReader;
    friend std::optional<LuaFile> parse_lua_global_table(
        std::string text, std::string_view name, std::span<const std::string_view> members);
    struct Memory;
    struct Release {
        void operator()(Memory* memory) const;
    };

    std::unique_ptr<Memory, Release> memory_;
    const LuaTable* table_ = nullptr;
};

// The table that the text assigns to a global name: what follows the name's first occurrence and the next
// "=". With `members`, only these entries of it are kept; the others are passed over. A text that breaks off
// or is damaged keeps what comes before. Nothing when no table can be read.
std::optional<LuaFile> parse_lua_global_table(
    std::string text, std::string_view name, std::span<const std::string_view> members = {});

// A number as Lua writes it; beyond the range of its type it is infinite or zero. Nothing for any other text.
std::optional<double> parse_lua_number(std::string_view literal);

// The text as a Lua string with its quotes. Control characters do not get through.
std::string escape_lua_string(std::string_view text);

// Without the fraction, within the limits of the type; not-a-number is 0.
std::int64_t to_whole(double number);

}  // namespace tallowick
