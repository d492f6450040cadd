/*
 * Finds the assignment to a global name in a Lua text and reads the table behind it without
 * running Lua. parse_lua_global_table moves the text into a Memory block; LuaReader passes over it
 * once, gathers entries on a stack shared by nested tables and copies them into the block's arena
 * when their table closes. Keys and texts are mostly views into that block, so they must not
 * outlive the LuaFile. Lookups choose between list position, linear search and hash index by what
 * slots_ holds.
 */
#include "lua.h"

#include <algorithm>
#include <array>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>
#include <functional>
#include <limits>
#include <memory_resource>
#include <utility>
#include <vector>

#include "large_pages.h"
#include "lua_escape.h"
#include "text.h"

namespace tallowick {
namespace {

// Bounds the recursion of read_value and read_table, so that deep nesting cannot exhaust the
// stack.
constexpr int deepestLevel = 200;
// Below 1 GiB, the number of entries and their positions fit into 32 bits.
constexpr std::size_t largestText = std::size_t(1) << 30;
// Up to this many entries, find compares the keys one after another and slots_ stays 0.
constexpr std::uint32_t mostWithoutIndex = 16;

// Stands in place of the number of index slots if the entries are a list. Their keys then tell their places.
constexpr std::uint32_t isList = 1;

// The order matters: read_word takes everything from `word` upwards, so digits belong to words
// too, while read_name wants exactly `word` at the start.
enum Class : unsigned char { other, blank, word, digit };

// What may end a text or change its bytes: quotes, backslashes, the end, and all that is not ASCII.
constexpr auto plainInTexts = [] {
    // Byte 0 is not plain either, so the loop in read_text stops at the 0 behind the text without
    // comparing with end_.
    std::array<bool, 256> plain{};
    for (int c = 1; c != 128; ++c) plain[c] = c != '"' && c != '\'' && c != '\\';
    return plain;
}();

constexpr auto classes = [] {
    std::array<Class, 256> classes{};
    for (const char c : {' ', '\t', '\n', '\f', '\r'}) classes[c] = blank;
    for (int c = 0; c != 128; ++c) {
        if (is_ascii_letter_or_digit(c) || c == '_') classes[c] = word;
    }
    // Comes after the letters, because the loop above has marked the digits as `word`.
    for (int c = '0'; c <= '9'; ++c) classes[c] = digit;
    return classes;
}();

Class class_of(char c) { return classes[static_cast<unsigned char>(c)]; }

// The decimal texts of the first list positions, which most lists do not pass.
constexpr std::uint32_t writtenPositions = 1000;
constexpr auto positionTexts = [] {
    std::array<std::array<char, 3>, writtenPositions> texts{};
    for (std::uint32_t number = 1; number != writtenPositions; ++number) {
        std::uint32_t rest = number;
        // Filled from the last digit to the first: 42 starts at index 1 with '2', then puts '4' at
        // index 0. There is no closing 0, so position_text has to work out the length again.
        for (int digit = number >= 100 ? 2 : number >= 10 ? 1 : 0; digit >= 0; --digit, rest /= 10) {
            texts[number][digit] = static_cast<char>('0' + rest % 10);
        }
    }
    return texts;
}();

// A double holds these powers exactly, which the single division in read_number depends on.
constexpr double powersOfTen[] = {
    1e0, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18};

double to_exponent(std::string_view text) {
    if (text.empty()) return 0;
    // from_chars accepts a minus but no plus, so a plus is removed together with the "e".
    text.remove_prefix(text.starts_with("e+") || text.starts_with("E+") ? 2 : 1);
    std::int32_t exponent = 0;
    const auto read = std::from_chars(text.data(), text.data() + text.size(), exponent);
    if (read.ec == std::errc()) return exponent;
    // The exponent does not even fit into 32 bits. A huge value of the same sign then outweighs
    // the distance between point and first digit.
    return text.starts_with('-') ? -1e18 : 1e18;
}

// A number beyond the range of a double is infinite or zero. The place of its first digit that is not 0 tells
// which.
double out_of_range(std::string_view literal) {
    const auto digits = literal.substr(0, literal.find_first_of("eE"));
    const std::int64_t point = std::min(digits.find('.'), digits.size());
    const std::int64_t first = digits.find_first_of("123456789");
    const double exponent = to_exponent(literal.substr(digits.size()));
    // For 0.001e400 the point is at 1, the first digit at 4, and 1 - 4 + 400 is positive:
    // infinite. For 1e-400 the sum is 1 - 0 - 400: zero. A leading minus moves both places alike
    // and does not change the difference.
    const double size = point - first + exponent > 0 ? std::numeric_limits<double>::infinity() : 0.0;
    return literal.starts_with('-') ? -size : size;
}

// The slot of the key's entry, or the empty one where it would stand.
std::size_t find_slot(std::span<const std::uint32_t> slots, const LuaValue* entries, std::string_view key) {
    // The mask needs a power of two as the number of slots. The search ends because index_keys
    // makes more slots than entries, so an empty one is always met.
    std::size_t slot = std::hash<std::string_view>()(key) & (slots.size() - 1);
    while (slots[slot] != 0 && entries[slots[slot] - 1].key() != key) slot = (slot + 1) & (slots.size() - 1);
    return slot;
}

}  // namespace

// Memory for all tables, and for texts with escapes. It lives as long as the file.
struct LuaFile::Memory {
    // `text` is declared before `tables`, so its size is known here; the parameter of the same
    // name has already been moved from. The first block is an estimate, and the arena asks for
    // more when it is full.
    explicit Memory(std::string text)
        : text(std::move(text)), tables(this->text.size() / 8 + 4096, large_page_memory()) {}

    // Copies bytes that are not in the file's text as they are needed, such as decoded escapes, so
    // that they live as long as the views to them.
    std::string_view keep(std::string_view text) {
        auto* copy = static_cast<char*>(tables.allocate(text.size(), 1));
        std::memcpy(copy, text.data(), text.size());
        return {copy, text.size()};
    }

    std::string text;
    std::pmr::monotonic_buffer_resource tables;
};

// Defined here because Memory is a complete type only in this file.
void LuaFile::Release::operator()(Memory* memory) const { delete memory; }

// Reads from front to back and never stops at an error: a value that cannot be read ends its table, and the
// table around it goes on from there. `at_` may look one byte past the text, where a string ends in 0.
class LuaReader {
public:
    LuaReader(LuaFile::Memory& memory, std::size_t from, std::span<const std::string_view> members)
        : memory_(memory),
          at_(memory.text.data() + from),
          end_(memory.text.data() + memory.text.size()),
          members_(members) {}

    // Null when the value is no table or the text ends directly inside this table. An unreadable
    // entry only cuts the table short.
    const LuaTable* global_table() {
        LuaValue value;
        return read_value<true>(value) && value.is_table() ? value.table_ : nullptr;
    }

private:
    void skip_blanks() {
        while (true) {
            while (class_of(*at_) == blank) ++at_;
            // Looking at the second byte is allowed: if the first is a minus, the second is at
            // worst the closing 0.
            if (at_[0] != '-' || at_[1] != '-') return;
            const void* lineEnd = std::memchr(at_, '\n', end_ - at_);
            // Stops at the line break, which the next round skips as a blank.
            at_ = lineEnd ? static_cast<const char*>(lineEnd) : end_;
        }
    }

    std::string_view read_word() {
        const char* start = at_;
        while (class_of(*at_) >= word) ++at_;
        return {start, static_cast<std::size_t>(at_ - start)};
    }

    // If `keep` is false, the same bytes are read, but nothing is stored.
    template <bool keep>
    bool read_value(LuaValue& value) {
        skip_blanks();
        if (at_ == end_) return false;
        if (*at_ == '"' || *at_ == '\'') {
            const auto text = read_text<keep>();
            value.kind_ = LuaValue::Kind::text;
            value.text_ = text.data();
            value.textSize_ = text.size();
            return true;
        }
        if (*at_ == '{') return read_table<keep>(value);
        if (*at_ == '-' || is_digit(*at_)) {
            value.kind_ = LuaValue::Kind::number;
            return read_number(value.number_);
        }
        // Words other than true and false, nil among them, make the value unreadable, and the
        // caller then ends its table.
        const auto word = read_word();
        value.kind_ = LuaValue::Kind::boolean;
        value.boolean_ = word == "true";
        return value.boolean_ || word == "false";
    }

    template <bool keep>
    std::string_view read_text() {
        const char quote = *at_++;
        const char* start = at_;
        while (plainInTexts[static_cast<unsigned char>(*at_)]) ++at_;
        // The loop stops at either kind of quote, so "it's" also takes the slower way, which
        // starts again from `start`.
        if (*at_ != quote) return read_special_text<keep>(start, quote);
        // The usual case: a view into the file's text, with nothing copied. The size is taken
        // before at_ steps over the closing quote.
        return {start, static_cast<std::size_t>(at_++ - start)};
    }

    // Reads the rest of a text from its first escape on.
    template <bool keep>
    std::string_view read_special_text(const char* start, char quote) {
        bool escaped = false;
        for (; *at_ != quote && at_ != end_; ++at_) {
            if (*at_ != '\\') continue;
            escaped = true;
            // The byte behind a backslash is skipped unseen, so an escaped quote does not end the
            // text.
            if (++at_ == end_) break;
        }
        const std::string_view text(start, at_ - start);
        // Without a closing quote the text reaches to the end of the file, and there is nothing to
        // step over.
        if (at_ != end_) ++at_;
        if (!keep) return text;
        // Decoding comes before the check for UTF-8, because escapes can produce bytes of their
        // own. The result is a temporary string, so it has to be copied into the arena.
        if (escaped) return memory_.keep(to_utf8(unescape(text)));
        return is_utf8(text) ? text : memory_.keep(to_utf8(text));
    }

    static std::string unescape(std::string_view text) {
        std::string plain;
        plain.reserve(text.size());
        for (const char *at = text.data(), *end = at + text.size(); at != end;) {
            // A backslash at the very end has nothing to escape and is copied like other bytes.
            const bool isEscape = *at == '\\' && at + 1 != end;
            if (isEscape) {
                at = append_lua_escape(plain, at + 1, end);
            } else {
                plain += *at++;
            }
        }
        return plain;
    }

    // Most numbers are short: digits that a double holds exactly, divided by a power of ten, round correctly.
    bool read_number(double& number) {
        const char* start = at_;
        if (*at_ == '-') ++at_;
        const char* digits = at_;
        std::uint64_t whole = 0;
        // Long runs of digits may wrap around here. That does no harm, since more than 15 digits
        // are discarded below and read again.
        for (; is_digit(*at_); ++at_) whole = whole * 10 + (*at_ - '0');
        auto count = at_ - digits;
        std::ptrdiff_t decimals = 0;
        if (*at_ == '.') {
            const char* point = at_++;
            for (; is_digit(*at_); ++at_) whole = whole * 10 + (*at_ - '0');
            decimals = at_ - point - 1;
            count += decimals;
        }
        const bool ends = *at_ != '.' && *at_ != 'e' && *at_ != 'E';
        // Up to 15 digits stay below 2^53 and are exact. A second point, an exponent or a missing
        // digit also goes the long way, from the start of the number.
        if (!ends || count == 0 || count > 15) {
            at_ = start;
            return read_long_number(number);
        }
        // 12.75 becomes 1275 with 2 decimals, and 1275 / 100 is rounded only once.
        number = static_cast<double>(whole) / powersOfTen[decimals];
        if (*start == '-') number = -number;
        return true;
    }

    bool read_long_number(double& number) {
        const char* start = at_;
        if (*at_ == '-' || *at_ == '+') ++at_;
        for (; at_ != end_; ++at_) {
            const bool isExponentSign =
                (*at_ == '+' || *at_ == '-') && at_ != start && (at_[-1] | 0x20) == 'e';
            // Collects whatever could belong to a number and leaves the judgement to
            // parse_lua_number. A sign counts only right behind an "e", so 1e-5 is taken whole,
            // but 1-5 stops before the minus.
            if (!is_digit(*at_) && *at_ != '.' && (*at_ | 0x20) != 'e' && !isExponentSign) break;
        }
        const auto read = parse_lua_number({start, static_cast<std::size_t>(at_ - start)});
        number = read.value_or(0);
        return read.has_value();
    }

    template <bool keep>
    bool read_table(LuaValue& value) {
        if (level_ == deepestLevel) return false;
        ++at_;
        ++level_;
        // Entries from here on belong to this table; those before it belong to the tables around
        // it and must stay untouched.
        const auto first = open_.size();
        std::uint32_t position = 0;
        const bool complete = read_entries<keep>(position);
        // With chosen members the outermost table may have lost entries. In {5, a = 1} with only
        // "a" kept, one position and one entry would look like a list.
        const bool keepsAll = level_ > 1 || members_.empty();
        value.kind_ = LuaValue::Kind::table;
        // A list is recognised by the counts: when as many entries had no key as are on the stack,
        // their keys are exactly 1, 2, 3 and so on.
        if (complete && keep) value.table_ = close_table(first, keepsAll && position == open_.size() - first);
        open_.erase(open_.begin() + first, open_.end());
        --level_;
        return complete;
    }

    // False when the text ends inside the table, or when a key in brackets is no key. `position` counts the
    // entries without a key.
    template <bool keep>
    bool read_entries(std::uint32_t& position) {
        while (true) {
            skip_blanks();
            if (at_ == end_) return false;
            if (*at_ == ',' || *at_ == ';') {
                ++at_;
                continue;
            }
            if (*at_ == '}') {
                ++at_;
                return true;
            }
            std::string_view key;
            if (*at_ == '[') {
                if (!read_key<keep>(key)) return false;
            } else if (!read_name(key)) {
                key = position_text<keep>(++position);
            }
            LuaValue value;
            value.key_ = key.data();
            value.keySize_ = key.size();
            // Only the outermost table is filtered. Values that are not wanted are still read to
            // find their end, but take no space in the arena.
            const bool isWanted = keep && (level_ > 1 || is_member(key));
            if (!(isWanted ? read_value<true>(value) : read_value<false>(value))) {
                // Otherwise {a = 1, nil} would have one position and one entry and pass for a
                // list. With 0, the counts agree only for an empty table, which close_table
                // handles first.
                position = 0;  // the entry that failed may have been counted
                return true;
            }
            // Pushed only after its value is read, because a nested table uses the same stack
            // meanwhile and clears its part when it closes.
            if (isWanted) open_.push_back(value);
        }
    }

    bool is_member(std::string_view key) const {
        return members_.empty() || std::ranges::find(members_, key) != members_.end();
    }

    template <bool keep>
    bool read_key(std::string_view& key) {
        ++at_;
        skip_blanks();
        if (at_ == end_) return false;
        if (*at_ == '"' || *at_ == '\'') {
            key = read_text<keep>();
        } else if (!read_number_key<keep>(key)) {
            return false;
        }
        // A missing bracket or equals sign is tolerated; only the end of the text makes the key
        // fail.
        return skip_optional(']') && skip_optional('=');
    }

    template <bool keep>
    bool read_number_key(std::string_view& key) {
        const char* start = at_;
        double number = 0;
        if (!read_number(number)) return false;
        key = {start, static_cast<std::size_t>(at_ - start)};
        // A key such as 42 is already in the form that list positions have, so the text itself can
        // serve. 042, 1e3 and 2.7 are rewritten as 42, 1000 and 2, so that equal numbers give
        // equal keys.
        const bool isPlain =
            key.size() <= 15 && std::ranges::all_of(key, is_digit) && (key[0] != '0' || key == "0");
        if (isPlain || !keep) return true;
        // Enough for 64 bits: the longest result, with its minus, has 20 characters.
        char text[24];
        const auto written = std::to_chars(text, std::end(text), to_whole(number));
        key = memory_.keep({text, written.ptr});
        return true;
    }

    bool skip_optional(char c) {
        skip_blanks();
        if (at_ == end_) return false;
        if (*at_ == c) ++at_;
        return true;
    }

    // A word is a key only when "=" follows; otherwise it is read again as a value.
    bool read_name(std::string_view& key) {
        if (class_of(*at_) != word) return false;
        const char* start = at_;
        key = read_word();
        skip_blanks();
        if (*at_ == '=') {
            ++at_;
            return true;
        }
        // In {true, false} the words are values, so reading goes back to the start of the word.
        at_ = start;
        return false;
    }

    template <bool keep>
    std::string_view position_text(std::uint32_t position) {
        if (!keep) return {};
        if (position < writtenPositions) {
            // Must agree with the way positionTexts was filled.
            const std::size_t size = position >= 100 ? 3 : position >= 10 ? 2 : 1;
            return {positionTexts[position].data(), size};
        }
        return memory_.keep(std::to_string(position));
    }

    const LuaTable* close_table(std::size_t first, bool isList);
    void drop_repeated_keys(std::size_t first);
    void index_keys(std::size_t first);

    LuaFile::Memory& memory_;
    const char* at_;
    const char* end_;
    // Names to keep from the outermost table; an empty span keeps all of them.
    std::span<const std::string_view> members_;
    // 1 inside the outermost table, where the choice of members applies.
    int level_ = 0;
    std::vector<LuaValue> open_;        // the entries of all tables that are being read, the innermost last
    std::vector<std::uint32_t> slots_;  // the index of the table that is being closed
};

// Puts the entries behind each other in the file's memory, and their index behind them.
const LuaTable* LuaReader::close_table(std::size_t first, bool isList) {
    // Empty tables share one object, so a table that was kept never has a null pointer.
    if (open_.size() == first) return &LuaTable::none;
    slots_.clear();
    // Both ways drop repeated keys, so the entries can be counted only afterwards. A list needs
    // neither, as its keys are all different.
    if (!isList) open_.size() - first <= mostWithoutIndex ? drop_repeated_keys(first) : index_keys(first);

    const std::size_t count = open_.size() - first;
    const std::size_t entrySize = count * sizeof(LuaValue), indexSize = slots_.size() * sizeof(slots_[0]);
    // One block holds the header, the entries and the slots in this order; LuaTable::find relies
    // on the slots starting where the entries end.
    auto* memory = static_cast<std::byte*>(
        memory_.tables.allocate(sizeof(LuaTable) + entrySize + indexSize, alignof(LuaValue)));
    auto* table = new (memory) LuaTable;
    table->size_ = count;
    // The parameter hides the constant of the same name, but true becomes 1, which is its value. A
    // real index cannot be mistaken for it, as the smallest has 32 slots.
    table->slots_ = isList ? isList : slots_.size();
    std::memcpy(memory + sizeof(LuaTable), &open_[first], entrySize);
    if (indexSize) std::memcpy(memory + sizeof(LuaTable) + entrySize, slots_.data(), indexSize);
    return table;
}

// Of equal keys the last value counts. Keys are only compared if their sizes, first and last bytes are equal,
// which is rare.
void LuaReader::drop_repeated_keys(std::size_t first) {
    std::uint64_t seen = 0;
    auto kept = open_.begin() + first;
    for (auto entry = kept; entry != open_.end(); ++entry) {
        const auto key = entry->key();
        const unsigned ends = key.empty() ? 0 : key.front() * 5 + key.back() * 11 + key.size();
        const std::uint64_t mark = std::uint64_t(1) << ends % 64;
        auto same = kept;
        // `seen` has 64 bits, one of which is chosen by the key. A clear bit proves that the key
        // is new; a set one may be a coincidence and needs the search.
        if (seen & mark) {
            same = std::find_if(open_.begin() + first, kept, [&](auto& other) { return other.key() == key; });
        }
        seen |= mark;
        *same = *entry;
        // The later entry takes the earlier one's place: a = 1, b = 2, a = 3 leaves a = 3, b = 2.
        // Only a new key moves `kept` on.
        if (same == kept) ++kept;
    }
    open_.erase(kept, open_.end());
}

// Open addressing: a slot holds the entry's number counted from 1, or 0.
void LuaReader::index_keys(std::size_t first) {
    // At most about two thirds of the slots are used, which keeps the searches short: 17 entries
    // give 25, rounded up to 32.
    slots_.assign(std::bit_ceil((open_.size() - first) * 3 / 2), 0);
    const LuaValue* entries = &open_[first];
    std::uint32_t kept = 0;
    for (auto entry = open_.begin() + first; entry != open_.end(); ++entry) {
        const auto slot = find_slot(slots_, entries, entry->key());
        if (slots_[slot] == 0) slots_[slot] = ++kept;
        // Moves the entries together in place. `kept` never passes the entry being read, so
        // nothing unread is overwritten.
        open_[first + slots_[slot] - 1] = *entry;
    }
    open_.erase(open_.begin() + first + kept, open_.end());
}

const LuaTable LuaTable::none;

const LuaValue* LuaTable::find(std::string_view key) const {
    if (slots_ == isList) {
        // Positions start at 1 and have no leading zeros, so "0" and "01" are not found, and the
        // subtraction below cannot go before the first entry.
        if (key.empty() || key[0] < '1' || key[0] > '9') return nullptr;
        const auto position = parse_whole<std::uint32_t>(key);
        // In a list of three, "3" gives the entry at begin() + 2, and "4" gives nullptr.
        return position && *position <= size_ ? begin() + *position - 1 : nullptr;
    }
    if (slots_ == 0) {
        const auto* found =
            std::find_if(begin(), end(), [&](const LuaValue& entry) { return entry.key() == key; });
        return found == end() ? nullptr : found;
    }
    const std::span slots(reinterpret_cast<const std::uint32_t*>(end()), slots_);
    // Searches with the same function that built the index; the number 0 means that the key is
    // absent.
    const auto number = slots[find_slot(slots, begin(), key)];
    return number ? begin() + number - 1 : nullptr;
}

// Missing keys and values of another kind give the empty table, so lookups can be chained without
// checks between them.
const LuaTable& LuaTable::table(std::string_view key) const {
    const auto* value = find(key);
    return value ? value->table() : none;
}

// An empty result can mean a missing key, another kind of value or an empty text; find tells them
// apart.
std::string_view LuaTable::text(std::string_view key) const {
    const auto* value = find(key);
    return value ? value->text() : std::string_view();
}

std::optional<double> LuaTable::number(std::string_view key) const {
    const auto* value = find(key);
    return value ? value->number() : std::nullopt;
}

std::optional<bool> LuaTable::boolean(std::string_view key) const {
    const auto* value = find(key);
    return value ? value->boolean() : std::nullopt;
}

const LuaTable& LuaValue::table() const { return is_table() ? *table_ : LuaTable::none; }

std::string_view LuaValue::text() const {
    return is_text() ? std::string_view(text_, textSize_) : std::string_view();
}

// Numbers are not converted from texts: "5" in quotes gives no number.
std::optional<double> LuaValue::number() const {
    if (kind_ != Kind::number) return std::nullopt;
    return number_;
}

std::optional<bool> LuaValue::boolean() const {
    if (kind_ != Kind::boolean) return std::nullopt;
    return boolean_;
}

std::optional<LuaFile> parse_lua_global_table(
    std::string text, std::string_view name, std::span<const std::string_view> members) {
    const auto found = text.find(name);
    // The equals sign is searched only behind the name, and only if the name was found.
    const auto assigned = found == text.npos ? found : text.find('=', found + name.size());
    if (assigned == text.npos || text.size() >= largestText) return std::nullopt;
    LuaFile file;
    // The text must be in its final place before the reader takes pointers into it. `assigned` is
    // an offset, so it stays right after the move.
    file.memory_.reset(new LuaFile::Memory(std::move(text)));
    file.table_ = LuaReader(*file.memory_, assigned + 1, members).global_table();
    if (!file.table_) return std::nullopt;
    return file;
}

std::optional<double> parse_lua_number(std::string_view literal) {
    if (literal.starts_with('+')) literal.remove_prefix(1);
    double number = 0;
    const auto* end = literal.data() + literal.size();
    const auto read = std::from_chars(literal.data(), end, number);
    // Characters left over make the whole literal invalid. A number out of range is no error here,
    // but becomes infinite or zero below.
    if (read.ec == std::errc::invalid_argument || read.ptr != end) return std::nullopt;
    return read.ec == std::errc() ? number : out_of_range(literal);
}

// Returns the text in double quotes. Tabs become spaces, line breaks become \n, and other control
// characters are left out.
std::string escape_lua_string(std::string_view text) {
    std::string escaped = "\"";
    for (std::size_t i = 0; i != text.size(); ++i) {
        const auto byte = static_cast<unsigned char>(text[i]);
        const bool isControl = byte < 0x20 || byte == 0x7F;
        const bool isHighControl =  // U+0080 to U+009F
            byte == 0xC2 && i + 1 != text.size() && static_cast<unsigned char>(text[i + 1]) < 0xA0;
        if (byte == '\t') escaped += ' ';
        if (byte == '\n') escaped += "\\n";
        // Adds only the backslash; the character itself follows with the last line of the loop.
        if (byte == '"' || byte == '\\') escaped += '\\';
        // These characters take two bytes, and the second must be skipped as well.
        if (isHighControl) ++i;
        if (!isControl && !isHighControl) escaped += text[i];
    }
    return escaped + '"';
}

std::int64_t to_whole(double number) {
    constexpr double limit = 9223372036854775808.0;
    if (std::isnan(number)) return 0;
    // The limit is 2^63, one more than the largest whole number, which a double cannot hold
    // exactly; hence >= here. The lower limit fits exactly, hence < below. Without these checks
    // the cast would be undefined.
    if (number >= limit) return std::numeric_limits<std::int64_t>::max();
    if (number < -limit) return std::numeric_limits<std::int64_t>::min();
    // Cuts off the fraction towards zero: 2.7 gives 2, and -2.7 gives -2.
    return static_cast<std::int64_t>(number);
}

}  // namespace tallowick
