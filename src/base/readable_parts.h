#pragma once

#include <functional>

#include "json.h"

namespace tallowick {

// The largest part of a damaged document that can still be read. A word that only a newer program knows costs
// one setting, not all of them. `defaults` is the same record with nothing set, and `reads` tells whether a
// document can be read.
JsonValue readable_parts(
    const JsonValue& damaged, JsonValue defaults, const std::function<bool(const JsonValue&)>& reads);

// Whether the first has all members of the second.
bool has_members_of(const JsonValue& whole, const JsonValue& part);

}  // namespace tallowick
