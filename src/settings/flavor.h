#pragma once

#include "record.h"

namespace tallowick {

// The versions of the game that exist side by side. Each has its own folder, add-ons and settings.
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
