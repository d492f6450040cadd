#pragma once

#include "record.h"

namespace tallowick {

// The kinds of the game, each with a folder, add-ons and settings of its own.
enum class Flavor {
    retail,
    classic,
    classic_era,
    classic_anniversary,
    forever,
    retail_ptr,
    retail_beta,
    classic_ptr,
    unknown,
};

constexpr auto describe(Type<Flavor>) {
    return choices<Flavor>("retail",
        "classic",
        "classic_era",
        "classic_anniversary",
        "forever",
        "retail_ptr",
        "retail_beta",
        "classic_ptr",
        "unknown");
}

}  // namespace tallowick
