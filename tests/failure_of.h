#pragma once

#include <functional>
#include <string>

#include "failure.h"

namespace tallowick {

// The sentence with which the action fails.
inline std::string failure_of(const std::function<void()>& action) {
    try {
        action();
    } catch (const Failure& failure) {
        return failure.what();
    }
    return "no failure";
}

}  // namespace tallowick
