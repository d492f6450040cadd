#pragma once

#include <functional>

#include "json.h"

namespace tallowick {

// What is left of a document that does not read as a whole when as little as possible is taken out of it: a
// word that a newer program wrote costs its own setting, not all of them. `defaults` is the same record with
// nothing set, and `reads` tells whether a document can be read.
JsonValue readable_parts(
    const JsonValue& damaged, JsonValue defaults, const std::function<bool(const JsonValue&)>& reads);

// Whether the first has all members of the second.
bool has_members_of(const JsonValue& whole, const JsonValue& part);

}  // namespace tallowick
