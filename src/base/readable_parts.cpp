#include "readable_parts.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace tallowick {
namespace {

// A document that reads, to which value after value is added.
struct Document {
    JsonValue whole;
    const std::function<bool(const JsonValue&)>& reads;

    bool is_sound() const { return reads(whole); }

    // Puts the value, or as much of it as can be read, into its target. Returns false if no part of it can be
    // read there.
    bool put(JsonValue& target, const JsonValue& value) {
        target = value;
        if (is_sound()) return true;
        if (value.list()) return put_elements(target, *value.list());
        return value.object() &&
               (put_members(target, *value.object(), {}) || put_but_one(target, *value.object()));
    }

    bool put_elements(JsonValue& target, const JsonValue::List& elements) {
        auto& list = target.held.emplace<JsonValue::List>();
        if (!is_sound()) return false;
        for (const auto& element : elements) {
            if (!put(list.emplace_back(), element)) list.pop_back();
        }
        return true;
    }

    bool put_members(JsonValue& target, const JsonValue::Object& members, JsonValue::Object before) {
        auto& object = target.held.emplace<JsonValue::Object>(std::move(before));
        if (!is_sound()) return false;
        for (const auto& [key, value] : members) {
            const auto known = object.find(key);
            const auto former = known == object.end() ? std::nullopt : std::optional(known->second);
            if (put(object[key], value)) continue;
            if (former) {
                object[key] = *former;
            } else {
                object.erase(key);
            }
        }
        return true;
    }

    // A record may need all of its members, so that they cannot be put one after another.
    bool put_but_one(JsonValue& target, const JsonValue::Object& members) {
        auto& object = target.held.emplace<JsonValue::Object>(members);
        for (const auto& [key, value] : members) {
            if (put(object[key], value)) return true;
            object[key] = value;
        }
        return false;
    }
};

}  // namespace

JsonValue readable_parts(
    const JsonValue& damaged, JsonValue defaults, const std::function<bool(const JsonValue&)>& reads) {
    Document document{defaults, reads};
    const auto* known = defaults.object();
    if (damaged.object() && known) {
        document.put_members(document.whole, *damaged.object(), *known);
    } else if (damaged.list() && defaults.list()) {
        document.put_elements(document.whole, *damaged.list());
    }
    return std::move(document.whole);
}

bool has_members_of(const JsonValue& whole, const JsonValue& part) {
    return part.object() && std::ranges::all_of(*part.object(), [&](const auto& member) {
        const auto* found = whole.find(member.first);
        return found && *found == member.second;
    });
}

}  // namespace tallowick
